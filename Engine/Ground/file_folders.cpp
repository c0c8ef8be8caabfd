// Files by their names: removing, asking, searching; the library's folder and the one for temporary files.
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "Ground/file_layer.h"
#include "Ground/file_manager.h"
#include "Ground/guard.h"
#include "Ground/text.h"
#include "Platform/files.h"
#include "Platform/library.h"
#include "Platform/locks.h"
#include "zovfile.h"

namespace {

struct Search {
    std::vector<std::string> names;
    size_t next = 0;
};

struct Searches {
    platform::Mutex mutex;
    std::map<int32_t, Search> running;
    int32_t lastNumber = 0;
};

Searches &searches()
{
    static Searches &all = *new Searches;
    return all;
}

ZOVERR remove_one(const std::string &name)
{
    if (platform::remove_file(name) == 0)
        return ZOV_OK;
    ZOVERR code = platform::file_error(ZOV_FILE_WRITE);
    return code == ZOV_FILE_NOT_FOUND ? ZOV_OK : code;
}

ZOVERR remove_file(const std::string &name)
{
    if (name[0] == '*') {
        const bool isPattern = name.find('/') != std::string::npos || platform::can_access(name, platform::EXISTS);
        if (remove_memory_file(name) || !isPattern)
            return ZOV_OK;
    }
    if (const FileManager *manager = FileManager::loaded())
        return manager->remove(name.c_str());
    // "*" and "?" may be part of a name here: a file of exactly that name is the one that is meant.
    if (!platform::has_wildcard(name) || platform::can_access(name, platform::EXISTS))
        return remove_one(name);
    std::string folder = name.substr(0, name.rfind('/') + 1);
    ZOVERR failure = ZOV_OK;
    for (const std::string &match : platform::find_files(name))
        if (ZOVERR code = remove_one(folder + match))
            failure = code;
    return failure;
}

} // namespace

ZOVERR ZovRemove(const char *name)
{
    return name ? guarded([&] { return remove_file(name); }) : ZOV_NULL_POINTER;
}

ZOVERR ZovAccess(const char *name, int32_t *mode)
{
    if (!name || !mode)
        return ZOV_NULL_POINTER;
    return guarded([&] {
        const FileManager *manager = FileManager::loaded();
        bool can = manager ? manager->exists(name) == 1 : platform::can_access(platform::existing_name(name), *mode);
        *mode = can ? 0 : -1;
        return ZOV_OK;
    });
}

ZOVERR ZovFindFirst(const char *pattern, int32_t *search, char name[ZOV_FILE_NAME_SIZE])
{
    if (!pattern || !search || !name)
        return ZOV_NULL_POINTER;
    *search = 0;
    return guarded([&]() -> ZOVERR {
        std::vector<std::string> names = platform::find_files(pattern);
        if (names.empty())
            return ZOV_FILE_NO_MATCH;
        Searches &all = searches();
        std::lock_guard lock(all.mutex);
        copy_text(name, ZOV_FILE_NAME_SIZE, names.front().c_str());
        *search = ++all.lastNumber;
        all.running[*search] = {std::move(names), 1};
        return ZOV_OK;
    });
}

ZOVERR ZovFindNext(int32_t search, char name[ZOV_FILE_NAME_SIZE])
{
    Searches &all = searches();
    std::lock_guard lock(all.mutex);
    auto found = all.running.find(search);
    if (found == all.running.end() || found->second.next == found->second.names.size())
        return ZOV_FILE_NO_MATCH;
    copy_text(name, ZOV_FILE_NAME_SIZE, found->second.names[found->second.next++].c_str());
    return ZOV_OK;
}

ZOVERR ZovFindClose(int32_t search)
{
    Searches &all = searches();
    std::lock_guard lock(all.mutex);
    return all.running.erase(search) ? ZOV_OK : ZOV_FILE_NO_MATCH;
}

ZOVERR ZovSetPagesToSaveArray(int32_t *pages)
{
    const FileManager *manager = FileManager::loaded();
    return manager ? manager->setPagesToSave(pages) : ZOV_NOT_LOADED;
}

ZOVERR ZovUpdateImageFilename(uint32_t handle, const char *source, char *name, size_t size)
{
    if (const FileManager *manager = FileManager::loaded())
        return manager->updateImageName(handle, source, name, size);
    if (!source || !name)
        return ZOV_NULL_POINTER;
    copy_text(name, size, source);
    return ZOV_OK;
}

ZOVERR ZovGetHomePath(char *buffer, size_t size) { return ZovTraceGetHomeFolder(buffer, size); }

ZOVERR ZovGetTmpPath(char *buffer, size_t size)
{
    constexpr size_t LEAST = 5;
    ZovTrace(TRACE_LINE, "ZovGetTmpPath(LPSTR = %p, int = %zu);\n", buffer, size);
    if (!buffer || size < LEAST)
        return ZOV_PARAMETER;
    return guarded([&] {
        copy_text(buffer, size, platform::temporary_folder().c_str());
        ZovTrace(TRACE_LINE, "  *pTmpPath=%s\n", buffer);
        return ZOV_OK;
    });
}

ZOVERR ZovGetTmpFileName(const char *folder, const char *prefix, const char *extension, char *name, size_t size)
{
    constexpr int MOST_NAMES = 9998;
    if (!prefix || !name || !size)
        return ZOV_PARAMETER;
    return guarded([&]() -> ZOVERR {
        std::string start = (folder ? folder : platform::temporary_folder()) + prefix;
        for (int number = 1; number <= MOST_NAMES; ++number) {
            std::string candidate = start + std::to_string(number) + (extension ? extension : "");
            if (candidate.size() < size && !platform::can_access(candidate, platform::EXISTS)) {
                copy_text(name, size, candidate.c_str());
                return ZOV_OK;
            }
        }
        return ZovSetError(ZOV_FILE_NO_TEMP_NAME, 0, start.c_str());
    });
}
