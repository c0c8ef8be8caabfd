// Streams behind the small handles of the file layer.
//
// Numbers are not used again soon, so that a handle that was closed twice closes nobody else's stream.
#include "FileMan/file_handles.h"

#include <map>
#include <mutex>

#include "Ground/file_manager.h"
#include "Platform/locks.h"
#include "fm.h"

namespace {

struct Handles {
    platform::WholeMutex mutex;
    std::map<uint32_t, std::shared_ptr<CFMStream>> streams;
    uint32_t last = FileManager::FIRST_HANDLE - 1;
};

Handles &handles()
{
    static Handles &all = *new Handles;
    return all;
}

} // namespace

uint32_t FMAddStream(std::shared_ptr<CFMStream> stream)
{
    Handles &all = handles();
    const std::lock_guard guard(all.mutex);
    do
        all.last = std::max(all.last + 1, FileManager::FIRST_HANDLE);
    while (all.streams.count(all.last));
    all.streams[all.last] = std::move(stream);
    return all.last;
}

std::shared_ptr<CFMStream> FMStreamOf(uint32_t handle)
{
    Handles &all = handles();
    const std::lock_guard guard(all.mutex);
    const auto stream = all.streams.find(handle);
    return stream == all.streams.end() ? nullptr : stream->second;
}

// Streams close outside the lock: a compound file may have much to write.
void FMRemoveStream(uint32_t handle)
{
    Handles &all = handles();
    const std::shared_ptr<CFMStream> stream = FMStreamOf(handle);
    const std::lock_guard guard(all.mutex);
    all.streams.erase(handle);
}

void FMRemoveStreams()
{
    Handles &all = handles();
    std::map<uint32_t, std::shared_ptr<CFMStream>> streams;
    const std::lock_guard guard(all.mutex);
    streams.swap(all.streams);
}

ZOVERR memory_of_handle(uint32_t handle, void **data, uint32_t *size)
{
    const std::shared_ptr<CFMStream> stream = FMStreamOf(handle);
    uint8_t *bytes = nullptr;
    uint32_t count = 0;
    if (!stream || stream->GetMemFilePtr(bytes, count) != FM_OK)
        return ZOV_FILE_ACCESS;
    *data = bytes;
    *size = count;
    return ZOV_OK;
}

ZOVERR move_into_element(const char *element, const char *file)
{
    switch (CFMStream::Move(element, file)) {
    case FM_OK: return ZOV_OK;
    case FM_NOT_FOUND: return ZOV_FILE_NOT_FOUND;
    case FM_ACCESS_DENIED:
    case FM_SHARE_VIOLATION: return ZOV_FILE_ACCESS;
    case FM_FULL: return ZOV_FILE_DISK_FULL;
    default: return ZOV_FILE_WRITE;
    }
}
