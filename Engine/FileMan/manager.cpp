#include "FileMan/manager.h"

#include "FileMan/errors.h"
#include "FileMan/file_handles.h"
#include "Ground/file_manager.h"
#include "fm.h"

CFMManager::CFMManager()
{
    platform::in_every_child([] { Instance().elements.BeginChild(); });
}

CFMManager &CFMManager::Instance()
{
    static CFMManager &manager = *new CFMManager;
    return manager;
}

void CFMManager::Init()
{
    const std::lock_guard guard(globalLock);
    isStarted_ = true;
    FileManager::streams = {memory_of_handle, move_into_element};
}

// What is still open in compound files is committed; its owners may close it later.
void CFMManager::Quit()
{
    const std::lock_guard guard(globalLock);
    if (!isStarted_)
        return;
    isStarted_ = false;
    CFMError first;
    for (CFileHandle *const element : elements.OpenElements())
        try {
            if (&element->backEnd == &CompoundFiles())
                element->backEnd.Commit(*element);
        } catch (CFMError &error) {
            first.SetError(error);
        }
    elements.Clear();
    blocks.Clear();
    if (first.get_m_Id() != FM_OK)
        first.ThrowError();
}

CFMFile &CFMManager::GetFileWorker(uint32_t kind, CFMError &record)
{
    if (!isStarted_)
        Fail(record, FM_INTERNAL, "CFMManager::GetFileWorker");
    switch (kind & 0xF) {
    case FM_PLAIN: return PlainFiles();
    case FM_COMPOUND: return CompoundFiles();
    case FM_MEMORY: return MemoryFiles();
    default: Fail(record, FM_INVALID_NAME, "CFMManager::GetFileWorker");
    }
}

CFMFile &CFMManager::BackEnd(const CFMPath &path, uint32_t mode, CFMError &record)
{
    CFMFile &medium = GetFileWorker(path.Kind(), record);
    if (mode & FM_TRANSACTED)
        return TransactedFiles();
    const bool isInCopy = path.IsStream() && mode & FM_IN_COPY;
    if (mode & FM_COPY_ON_WRITE || (isInCopy && (path.Medium() == FM_MEMORY || HasCopiedAncestor(path))))
        return CopyOnWriteFiles();
    return medium;
}

void CFMManager::AddStream(CFMStreamExcp *stream)
{
    const std::lock_guard guard(streamsMutex_);
    streams_[reinterpret_cast<uintptr_t>(stream)] = stream;
}

void CFMManager::RemoveStream(CFMStreamExcp *stream)
{
    const std::lock_guard guard(streamsMutex_);
    streams_.erase(reinterpret_cast<uintptr_t>(stream));
}

CFMStreamExcp *CFMManager::FindStream(uint64_t address)
{
    const std::lock_guard guard(streamsMutex_);
    const auto stream = streams_.find(address);
    return stream == streams_.end() ? nullptr : stream->second;
}

_FM_ERROR FMInit()
{
    return code_of(FM_START_FAILED, [] { CFMManager::Instance().Init(); });
}

_FM_ERROR FMQuit()
{
    return code_of(FM_STOP_FAILED, [] { CFMManager::Instance().Quit(); });
}
