#include "converter_library.h"

#include <mutex>

namespace {

std::mutex mutex;
std::string loaded_path;
HDYNMODULE loaded = nullptr;

void release()
{
    if (loaded)
        ZovFreeModule(loaded);
    loaded = nullptr;
    loaded_path.clear();
}

} // namespace

ZOVERR converter_entry(const std::string &path, const char *entry, void **address)
{
    const std::lock_guard lock(mutex);
    *address = nullptr;
    if (path != loaded_path) {
        release();
        if (ZovLoadModule(path.c_str(), &loaded) != ZOV_OK) {
            loaded = nullptr;
            return ZovSetError(ZOV_TXT_ENTRIES, 0, path.c_str());
        }
        loaded_path = path;
    }
    if (ZovGetModuleprocaddr(loaded, entry, address) != ZOV_OK)
        return ZovSetError(ZOV_TXT_ENTRIES, 0, path.c_str());
    return ZOV_OK;
}

void release_converter()
{
    const std::lock_guard lock(mutex);
    release();
}
