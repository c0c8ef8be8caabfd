#include "ATMTXT/converter_library.h"

#include <cstring>
#include <mutex>

#include "Platform/library.h"
#include "Platform/locks.h"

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

struct Last {
    platform::Mutex mutex;
    std::string path;
    std::shared_ptr<Library> library;

    void release()
    {
        library.reset();
        path.clear();
    }
};

// Never destroyed: while the process ends, nothing is unloaded any more.
Last &last()
{
    static Last &only = *new Last;
    return only;
}

} // namespace

ZOVERR find_converter(const std::string &path, const char *function, ConverterEntry &entry)
{
    Last &kept = last();
    const std::lock_guard lock(kept.mutex);
    if (path != kept.path) {
        kept.release();
        HDYNMODULE module = nullptr;
        if (ZovLoadModule(path.c_str(), &module) != ZOV_OK)
            return ZovSetError(ZOV_TXT_ENTRIES, 0, path.c_str());
        kept.library = std::shared_ptr<Library>(new Library{module}); // clang 14 cannot make_shared it
        kept.path = path;
    }
    void *address = nullptr;
    if (ZovGetModuleprocaddr(kept.library->module, function, &address) != ZOV_OK)
        return ZovSetError(ZOV_TXT_ENTRIES, 0, path.c_str());
    if (std::strcmp(function, "WFWto") == 0)
        kept.library->cleanup =
            reinterpret_cast<void (*)()>(platform::library_entry(kept.library->module, "WFWCleanup"));
    entry = ConverterEntry(kept.library, address);
    return ZOV_OK;
}

void release_converter()
{
    const std::lock_guard lock(last().mutex);
    last().release();
}
