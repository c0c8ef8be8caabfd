// Binding the file-manager module.
#include "Ground/file_manager.h"

#include <atomic>
#include <string>

#include "Platform/files.h"
#include "Platform/library.h"

namespace {

HDYNMODULE module = nullptr;
FileManager entries;
std::atomic<const FileManager *> active{nullptr};

bool bind_entries()
{
    return ZovBindEntry(module, "ZovOpen", entries.open) == ZOV_OK &&
           ZovBindEntry(module, "ZovOpenAtOffset", entries.openAtOffset) == ZOV_OK &&
           ZovBindEntry(module, "ZovRead", entries.read) == ZOV_OK &&
           ZovBindEntry(module, "ZovWrite", entries.write) == ZOV_OK &&
           ZovBindEntry(module, "ZovSeek", entries.seek) == ZOV_OK &&
           ZovBindEntry(module, "ZovTell", entries.tell) == ZOV_OK &&
           ZovBindEntry(module, "ZovClose", entries.close) == ZOV_OK &&
           ZovBindEntry(module, "ZovRemove", entries.remove) == ZOV_OK &&
           ZovBindEntry(module, "ZovGetFileSize", entries.size) == ZOV_OK &&
           ZovBindEntry(module, "ZovSetPagesToSaveArray", entries.setPagesToSave) == ZOV_OK &&
           ZovBindEntry(module, "ZovUpdateImageFilename", entries.updateImageName) == ZOV_OK &&
           ZovBindEntry(module, "ZovIsStorageFile", entries.isStorageFile) == ZOV_OK &&
           ZovBindEntry(module, "ZovIsFileExist", entries.exists) == ZOV_OK &&
           ZovBindEntry(module, "FileManQuit", entries.quit) == ZOV_OK;
}

} // namespace

FileManager::Streams FileManager::streams;

const FileManager *FileManager::loaded() { return active.load(std::memory_order_acquire); }

void FileManager::load()
{
    std::string path = platform::home_folder() + "QV" ZOV_MODULE_FILEMAN;
    if (!platform::can_access(path, platform::EXISTS) || ZovLoadModule(path.c_str(), &module) != ZOV_OK) {
        ZovTrace(TRACE_LINE + TRACE_DETAIL, "No file-manager module\n");
        return;
    }
    if (!bind_entries()) {
        ZovFreeModule(module);
        return;
    }
    ZovTrace(TRACE_LINE + TRACE_DETAIL, "File-manager module loaded\n");
    active.store(&entries, std::memory_order_release);
}

void FileManager::unload()
{
    if (!active.exchange(nullptr))
        return;
    entries.quit();
    ZovFreeModule(module);
}
