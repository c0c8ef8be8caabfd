// The file-manager module: when it lies beside the library, every file that the library opens by name is a stream of
// the file manager. Pages, zones and results can then lie in compound files ("job.stg|page 1").
//
// The entries have the arguments and answers of the functions of the same names in zovfile.h.
#include <string>

#include "fm.h"
#include "zovfile.h"

#define ENTRY extern "C" QV_EXPORT

namespace {

ZOVERR status(_FM_ERROR code, ZOVERR other)
{
    switch (code) {
    case FM_OK: return ZOV_OK;
    case FM_NOT_FOUND: return ZOV_FILE_NOT_FOUND;
    case FM_ACCESS_DENIED:
    case FM_SHARE_VIOLATION:
    case FM_LOCK_VIOLATION: return ZOV_FILE_ACCESS;
    case FM_READ_FAILED: return ZOV_FILE_READ;
    case FM_WRITE_FAILED: return ZOV_FILE_WRITE;
    case FM_SEEK_FAILED: return ZOV_FILE_SEEK;
    case FM_NO_MEMORY: return ZOV_FILE_NO_MEMORY;
    case FM_FULL: return ZOV_FILE_DISK_FULL;
    default: return other;
    }
}

// `call` gets the stream and answers a code of the file manager.
template <class Call>
ZOVERR with_stream(uint32_t handle, ZOVERR other, Call call)
{
    const std::shared_ptr<CFMStream> stream = FMStreamOf(handle);
    return stream ? status(call(*stream), other) : other;
}

bool exists(const char *name)
{
    bool answer = false;
    return CFMStream::IsExistingStream(name, answer) == FM_OK && answer;
}

ZOVERR remove_one(const char *name)
{
    const ZOVERR code = status(CFMStream::Remove(name), ZOV_FILE_WRITE);
    return code == ZOV_FILE_NOT_FOUND ? ZOV_OK : code;
}

// All that match in one folder or storage.
ZOVERR remove_matches(const std::string &pattern)
{
    const size_t split = pattern.find_last_of("/\\|") + 1;
    const std::string folder = split ? pattern.substr(0, split) : "./";
    CFMStorage storage;
    ZOVERR answer = status(storage.Open(folder.c_str(), FM_READ_WRITE | FM_DENY_NONE), ZOV_FILE_WRITE);
    if (answer != ZOV_OK)
        return answer == ZOV_FILE_NOT_FOUND ? ZOV_OK : answer;
    char name[ZOV_FILE_NAME_SIZE];
    uint16_t kind;
    bool found;
    auto code = storage.EnumFirstElement(pattern.c_str() + split, name, sizeof name, kind, found);
    for (; code == FM_OK && found; code = storage.EnumNextElement(name, sizeof name, kind, found))
        if (kind == FM_STREAM)
            if (const ZOVERR failure = remove_one((folder + name).c_str()))
                answer = failure;
    return answer;
}

} // namespace

// An existing file is not emptied.
ENTRY ZOVERR ZovOpen(const char *name, int32_t mode, uint32_t *handle)
{
    const bool mayCreate = mode == ZOV_WRITE_CREATE || mode == ZOV_READ_WRITE_CREATE;
    const uint32_t access = mode == ZOV_READ ? FM_READ : mode == ZOV_WRITE_CREATE ? FM_WRITE : FM_READ_WRITE;
    const uint32_t create = mayCreate && !exists(name) ? FM_CREATE : 0;
    const auto stream = std::make_shared<CFMStream>();
    const _FM_ERROR code = stream->Open(name, FM_DENY_NONE | FM_DIRECT | access | create);
    if (code == FM_OK)
        *handle = FMAddStream(stream);
    return status(code, ZOV_FILE_OPEN);
}

ENTRY ZOVERR ZovOpenAtOffset(uint32_t handle, int32_t offset, uint32_t *view)
{
    return with_stream(handle, ZOV_FILE_OPEN, [&](CFMStream &stream) {
        uint32_t before, there;
        const auto target = std::make_shared<CFMStream>();
        _FM_ERROR code = stream.Tell(before);
        if (code == FM_OK && (code = stream.Seek(offset, 0, there)) == FM_OK) {
            code = stream.OpenAtOffset(*target);
            stream.Seek(int32_t(before), 0, there);
        }
        if (code == FM_OK)
            *view = FMAddStream(target);
        return code;
    });
}

ENTRY ZOVERR ZovRead(uint32_t handle, void *buffer, uint32_t count, uint32_t *done)
{
    return with_stream(handle, ZOV_FILE_READ, [&](CFMStream &stream) { return stream.Read(buffer, count, *done); });
}

ENTRY ZOVERR ZovWrite(uint32_t handle, const void *data, uint32_t count, uint32_t *done)
{
    return with_stream(handle, ZOV_FILE_WRITE, [&](CFMStream &stream) { return stream.Write(data, count, *done); });
}

ENTRY ZOVERR ZovSeek(uint32_t handle, int32_t offset, int32_t origin)
{
    return with_stream(handle, ZOV_FILE_SEEK, [&](CFMStream &stream) {
        uint32_t position;
        return origin < 0 || origin > 2 ? FM_SEEK_FAILED : stream.Seek(offset, uint32_t(origin), position);
    });
}

ENTRY ZOVERR ZovTell(uint32_t handle, uint32_t *position)
{
    return with_stream(handle, ZOV_FILE_TELL, [&](CFMStream &stream) { return stream.Tell(*position); });
}

ENTRY ZOVERR ZovClose(uint32_t handle)
{
    const ZOVERR code = with_stream(handle, ZOV_FILE_WRITE, [](CFMStream &stream) { return stream.Close(); });
    FMRemoveStream(handle);
    return code;
}

ENTRY ZOVERR ZovGetFileSize(uint32_t handle, uint32_t *size)
{
    return with_stream(handle, ZOV_FILE_SEEK, [&](CFMStream &stream) { return stream.GetStreamSize(*size); });
}

// "*" and "?" may be part of a name: a file of exactly that name is the one that is meant.
ENTRY ZOVERR ZovRemove(const char *name)
{
    const std::string pattern = name;
    return pattern.find_first_of("*?") == std::string::npos || exists(name) ? remove_one(name)
                                                                            : remove_matches(pattern);
}

ENTRY int32_t ZovIsFileExist(const char *name)
{
    bool isStorage = false;
    return exists(name) || (CFMStorage::IsExistingStorage(name, isStorage) == FM_OK && isStorage);
}

// Whether a file can hold storages.
ENTRY ZOVERR ZovIsStorageFile(const char *name)
{
    bool answer = false;
    const ZOVERR code =
        status(CFMStorage::IsItCompoundStorage((std::string(name) + '|').c_str(), answer), ZOV_FILE_OPEN);
    return code != ZOV_OK || answer ? code : ZOV_FILE_NO_MATCH;
}

ENTRY ZOVERR ZovSetPagesToSaveArray(int32_t *) { return ZOV_NOT_LOADED; }

// The name of an image as seen from the file that names it.
ENTRY ZOVERR ZovUpdateImageFilename(uint32_t handle, const char *source, char *name, size_t size)
{
    return with_stream(handle, ZOV_FILE_ACCESS, [&](CFMStream &stream) {
        char from[4096];
        const _FM_ERROR code = stream.GetStreamName(from, sizeof from);
        return code != FM_OK ? code : CFMStream::GetFullPathFromRelative(from, source, name, int(size));
    });
}

ENTRY void FileManQuit() { FMRemoveStreams(); }
