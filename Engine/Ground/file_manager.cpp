// Binding the file-manager module.
#include "Ground/file_manager.h"

#include <atomic>
#include <string>

#include "Ground/entry_table.h"
#include "Platform/files.h"
#include "Platform/library.h"

namespace {

HDYNMODULE module = nullptr;
FileManager entries;
std::atomic<const FileManager *> active{nullptr};

bool find_entries()
{
    return bind_entries(module, {{"ZovOpen", &entries.open},
                                 {"ZovOpenAtOffset", &entries.openAtOffset},
                                 {"ZovRead", &entries.read},
                                 {"ZovWrite", &entries.write},
                                 {"ZovSeek", &entries.seek},
                                 {"ZovTell", &entries.tell},
                                 {"ZovClose", &entries.close},
                                 {"ZovRemove", &entries.remove},
                                 {"ZovGetFileSize", &entries.size},
                                 {"ZovSetPagesToSaveArray", &entries.setPagesToSave},
                                 {"ZovUpdateImageFilename", &entries.updateImageName},
                                 {"ZovIsStorageFile", &entries.isStorageFile},
                                 {"ZovIsFileExist", &entries.exists},
                                 {"FileManQuit", &entries.quit}}) == ZOV_OK;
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
    if (!find_entries()) {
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
