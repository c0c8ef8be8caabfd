#include "ATMTXT/converter_library.h"

#include <mutex>

namespace {

std::mutex mutex;
std::string loadedPath;
std::shared_ptr<void> loaded;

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
        loaded.reset(module, ZovFreeModule);
        loadedPath = path;
    }
    void *address = nullptr;
    if (ZovGetModuleprocaddr(loaded.get(), function, &address) != ZOV_OK)
        return ZovSetError(ZOV_TXT_ENTRIES, 0, path.c_str());
    entry = ConverterEntry(loaded, address);
    return ZOV_OK;
}

void release_converter()
{
    const std::lock_guard lock(mutex);
    release();
}
