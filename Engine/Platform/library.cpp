// Modules through the system's dynamic linker.
#include "Platform/library.h"

#include <dlfcn.h>
#include <limits.h>
#include <link.h>
#include <mutex>
#include <stdlib.h>
#include <thread>

#include "Platform/forks.h"
#include "Platform/locks.h"

namespace platform {
namespace {

link_map *map_of_address(const void *address)
{
    Dl_info info;
    void *map = nullptr;
    return dladdr1(address, &info, &map, RTLD_DL_LINKMAP) ? static_cast<link_map *>(map) : nullptr;
}

link_map *map_of_library(void *library)
{
    link_map *map = nullptr;
    return library && dlinfo(library, RTLD_DI_LINKMAP, &map) == 0 ? map : nullptr;
}

// The program's own entry in the linker's list has an empty name.
const char *path_of(const link_map *map) { return map && *map->l_name ? map->l_name : "/proc/self/exe"; }

std::string full_path(const char *path)
{
    char resolved[PATH_MAX];
    return realpath(path, resolved) ? resolved : path;
}

// A host may have named the library relative to a folder that it leaves later, so look at once.
__attribute__((constructor)) void remember_own_file() { own_file(); }

struct Loader {
    RecursiveMutex mutex; // a module may load others as it starts
    std::thread::id only; // this one may, once the program ends
};

Loader &the_loader()
{
    static Loader &loader = *new Loader;
    return loader;
}

} // namespace

const std::string &own_file()
{
    static const std::string &path = // never destroyed: a host may still call while the process ends
        *new std::string(full_path(path_of(map_of_address(reinterpret_cast<void *>(&own_file)))));
    return path;
}

const std::string &home_folder()
{
    static const std::string &folder = *new std::string(own_file().substr(0, own_file().rfind('/') + 1));
    return folder;
}

std::string program_folder()
{
    const std::string program = full_path("/proc/self/exe");
    return program.substr(0, program.rfind('/') + 1);
}

void let_no_other_thread_load()
{
    Loader &loader = the_loader();
    const std::lock_guard lock(loader.mutex);
    loader.only = std::this_thread::get_id();
}

void *open_library(const char *path, std::string &why)
{
    const Undivided loading;
    Loader &loader = the_loader();
    const std::lock_guard lock(loader.mutex);
    if (loader.only != std::thread::id() && loader.only != std::this_thread::get_id()) {
        why = "the program ends";
        return nullptr;
    }
    void *library = dlopen(path, RTLD_NOW | RTLD_LOCAL);
    if (!library)
        why = dlerror();
    return library;
}

void close_library(void *library) { dlclose(library); }

void *loaded_library(const char *path)
{
    void *library = dlopen(path, RTLD_NOW | RTLD_NOLOAD);
    if (library)
        dlclose(library); // only the reference that the question added
    return library;
}

void *own_library()
{
    static void *const library = [] {
        const link_map *map = map_of_address(reinterpret_cast<void *>(&own_library));
        return dlopen(map && *map->l_name ? map->l_name : nullptr, RTLD_NOW);
    }();
    return library;
}

bool is_own_library(void *library)
{
    return library && map_of_library(library) == map_of_address(reinterpret_cast<void *>(&own_library));
}

void *library_entry(void *library, const char *name)
{
    void *address = dlsym(library, name);
    return address && map_of_address(address) == map_of_library(library) ? address : nullptr;
}

std::string library_file(void *library)
{
    const link_map *map = map_of_library(library);
    return map ? full_path(path_of(map)) : std::string();
}

} // namespace platform
