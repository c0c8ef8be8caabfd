#include "IMF/format_module.h"

#include <string>
#include <utility>

#include "Platform/library.h"

FormatModule::Result FormatModule::bind(const char *file, std::initializer_list<Entry> entries)
{
    release();
    if (ZovLoadModule((platform::home_folder() + file).c_str(), &module_) != ZOV_OK)
        return MISSING;
    for (const Entry &entry : entries) {
        if (ZovGetModuleprocaddr(module_, entry.name, entry.address) != ZOV_OK) {
            release();
            return LACKS_ENTRY;
        }
    }
    return BOUND;
}

void FormatModule::release()
{
    if (module_)
        ZovFreeModule(std::exchange(module_, nullptr));
}
