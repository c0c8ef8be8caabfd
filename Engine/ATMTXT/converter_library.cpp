#include "ATMTXT/converter_library.h"

#include <cstring>
#include <mutex>

#include "Platform/forks.h"
#include "Platform/library.h"

namespace {

struct Library {
    explicit Library(HDYNMODULE loaded) : module(loaded) {}
    Library(const Library &) = delete;
    Library &operator=(const Library &) = delete;

    const HDYNMODULE module;
    void (*cleanup)() = nullptr;

    ~Library()
    {
        if (cleanup)
            cleanup();
        ZovFreeModule(module);
    }
};

platform::FreeInChildren<std::mutex> mutex;
std::string loadedPath;
std::shared_ptr<Library> loaded;

void release()
{
    loaded.reset();
    loadedPath.clear();
}

} // namespace

ZOVERR find_converter(const std::string &path, const char *function, ConverterEntry &entry)
{
    const std::lock_guard lock(mutex);
    if (path != loadedPath) {
        release();
        HDYNMODULE module = nullptr;
        if (ZovLoadModule(path.c_str(), &module) != ZOV_OK)
            return ZovSetError(ZOV_TXT_ENTRIES, 0, path.c_str());
        loaded = std::shared_ptr<Library>(new Library{module}); // clang 14 cannot make_shared it
        loadedPath = path;
    }
    void *address = nullptr;
    if (ZovGetModuleprocaddr(loaded->module, function, &address) != ZOV_OK)
        return ZovSetError(ZOV_TXT_ENTRIES, 0, path.c_str());
    if (std::strcmp(function, "WFWto") == 0)
        loaded->cleanup = reinterpret_cast<void (*)()>(platform::library_entry(loaded->module, "WFWCleanup"));
    entry = ConverterEntry(loaded, address);
    return ZOV_OK;
}

void release_converter()
{
    const std::lock_guard lock(mutex);
    release();
}
