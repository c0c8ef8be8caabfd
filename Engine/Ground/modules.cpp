// Loadable modules, and the resolver through which engines find the functions that they call back.
//
// The library's rooms can be asked for as if they were modules of their own: their names lead to the library
// itself. A module that an abandoned call may still be inside is never unloaded.
#include <string>

#include "Ground/guard.h"
#include "Ground/job_worker.h"
#include "Ground/text.h"
#include "Platform/ascii.h"
#include "Platform/files.h"
#include "Platform/library.h"
#include "zovcore.h"

namespace {

constexpr char PREFIX[] = "QV";

std::string base_name(const std::string &path) { return path.substr(path.rfind('/') + 1); }

// An entry with a second name that no linker takes.
const char *linked_name(const char *entry)
{
    return std::strcmp(entry, "_SpellGetSuspectWordNum@8") ? entry : "SpellGetRejectWordNum";
}

// Whether a file name means the library itself.
bool is_own_name(const std::string &file)
{
    std::string name = base_name(file);
    for (const char *room :
         {ZOV_ROOM_IMF, ZOV_ROOM_API, ZOV_ROOM_IMG, ZOV_ROOM_CHR, ZOV_ROOM_DECOMP, ZOV_ROOM_TXT, ZOV_ROOM_SPELL})
        if (ascii::same(name, PREFIX + std::string(room)))
            return true;
    return ascii::same(name, "libqvkit.so") || ascii::same(name, base_name(platform::own_file()));
}

// Modules are loaded by their full path, never by the linker's search.
std::string full_name(const std::string &file)
{
    return platform::existing_name(file.find('/') == std::string::npos ? platform::home_folder() + file : file);
}

ZOVERR load(const std::string &file, HDYNMODULE *module)
{
    ZovTrace(TRACE_LINE + TRACE_DETAIL, "ZovLoadModule(LPSTR lpDllName=%s, HDYNMODULE *pModulehandle=%p);\n",
             file.c_str(), module);
    std::string why;
    *module = is_own_name(file) ? platform::own_library() : platform::open_library(full_name(file).c_str(), why);
    if (!*module) {
        ZovTrace(TRACE_LINE + TRACE_DETAIL, "error: %x, %s\n", ZOV_MODULE_LOAD, why.c_str());
        return ZovSetError(ZOV_MODULE_LOAD, 0, file.c_str());
    }
    ZovTrace(TRACE_LINE + TRACE_DETAIL, "\t*pModulehandle=%p\n", *module);
    return ZovSetError(ZOV_OK, 0, "");
}

ZOVERR find_loaded(const std::string &file, HDYNMODULE *module)
{
    *module = is_own_name(file) ? platform::own_library() : platform::loaded_library(full_name(file).c_str());
    return *module ? ZOV_OK : ZovSetError(ZOV_MODULE_NOT_FOUND, 0, file.c_str());
}

} // namespace

ZOVERR ZovLoadModule(const char *file, HDYNMODULE *module)
{
    if (!file || !module)
        return ZOV_NULL_POINTER;
    return guarded([&] { return load(file, module); });
}

ZOVERR ZovLoadInternalModule(const char *name, HDYNMODULE *module)
{
    if (!name || !module)
        return ZOV_NULL_POINTER;
    return guarded([&] {
        const std::string &home = platform::home_folder();
        ZOVERR code = load(home + PREFIX + name, module);
        return code == ZOV_OK ? code : load(home + name, module);
    });
}

ZOVERR ZovGetModuleprocaddr(HDYNMODULE module, const char *entry, void **address)
{
    if (!entry || !address)
        return ZOV_NULL_POINTER;
    ZovTrace(TRACE_LINE + TRACE_DETAIL,
             "ZovGetModuleprocaddr(HDYNMODULE Modulehandle=%p,LPSTR lpProcName=%s, void far * far "
             "*ppModuleEntry=%p);\n",
             module, entry, address);
    *address = module ? platform::library_entry(module, linked_name(entry)) : nullptr;
    if (*address)
        return ZOV_OK;
    ZovTrace(TRACE_LINE + TRACE_DETAIL, "\terror *ppModuleEntry=%x\n", 0);
    return ZovSetError(ZOV_ENTRY_MISSING, 0, entry);
}

ZOVERR ZovGetModuleprocaddrOrd(HDYNMODULE module, uint16_t ordinal, void **address)
{
    if (!address)
        return ZOV_NULL_POINTER;
    return guarded([&] {
        *address = module ? platform::library_entry(module, ("ord_" + std::to_string(ordinal)).c_str()) : nullptr;
        return *address ? ZOV_OK : ZovSetError(ZOV_ENTRY_MISSING, 0, "Ordinal Number");
    });
}

ZOVERR ZovFreeModule(HDYNMODULE module)
{
    ZovTrace(TRACE_LINE + TRACE_DETAIL, "ZovFreeModule(HDYNMODULE Modulehandle=%p)\n", module);
    if (module && !platform::is_own_library(module) && !abandoned_jobs())
        platform::close_library(module);
    return ZOV_OK;
}

int32_t ZovGetModuleFileName(HDYNMODULE module, char *buffer, size_t size)
{
    std::string name = platform::library_file(module);
    copy_text(buffer, size, name.c_str());
    return static_cast<int32_t>(name.size());
}

ZOVERR ZovGetModuleHandle(const char *file, HDYNMODULE *module)
{
    if (!file || !module)
        return ZOV_NULL_POINTER;
    return guarded([&] { return find_loaded(file, module); });
}

ZOVERR ZovGetInternalModuleHandle(const char *name, HDYNMODULE *module)
{
    if (!name || !module)
        return ZOV_NULL_POINTER;
    return guarded([&] { return find_loaded(platform::home_folder() + PREFIX + name, module); });
}

ZOVERR ZovGetAddr(const char *module, const char *entry, void **address)
{
    if (!module || !entry || !address)
        return ZOV_NULL_POINTER;
    *address = nullptr;
    return guarded([&] {
        HDYNMODULE library = nullptr;
        std::string file = ascii::same(module, ZOV_CORE_LIBRARY) ? module : PREFIX + std::string(module);
        ZOVERR code = find_loaded(file, &library);
        return code == ZOV_OK ? ZovGetModuleprocaddr(library, entry, address) : code;
    });
}
