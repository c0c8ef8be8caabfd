/*
 * Loads a module and binds its entries, undoing the load if one is lacking, and gives modules a
 * name by which to open a file.
 */
#include "IMF/format_module.h"

#include <string>
#include <utility>

#include "Platform/library.h"

FormatModule::Result FormatModule::bind(const char *file, std::initializer_list<NamedEntry> entries)
{
    release();
    if (ZovLoadModule((platform::home_folder() + file).c_str(), &module_) != ZOV_OK)
        return MISSING;
    if (bind_entries(module_, entries) != ZOV_OK) {
        release();
        return LACKS_ENTRY;
    }
    return BOUND;
}

// The caller's memory is open once for all: whoever closes it ends it.
ModuleFile::ModuleFile(ByteFile &file, const std::string &path) : name_(path)
{
    // Otherwise the name becomes "*address,size" of the copy in contents_, so this object must
    // live as long as a module uses that name.
    if (!path.empty() && path[0] != '*')
        return;
    contents_.resize(file.size());
    file.seek(0);
    file.read(contents_.data(), contents_.size());
    name_ =
        "*" + std::to_string(reinterpret_cast<uintptr_t>(contents_.data())) + "," + std::to_string(contents_.size());
}

void FormatModule::release()
{
    if (module_)
        ZovFreeModule(std::exchange(module_, nullptr));
}
