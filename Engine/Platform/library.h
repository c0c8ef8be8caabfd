// Loadable modules, and where the library itself lies.
#pragma once

#include <string>

namespace platform {

// The file that this code is in: the library, or a program that was linked with its objects.
const std::string &own_file();
// Its folder, with "/" at the end.
const std::string &home_folder();
// The host program's, with "/" at the end.
std::string program_folder();

// Null when the file cannot be loaded; `why` then says why.
void *open_library(const char *path, std::string &why);
void close_library(void *library);
// For the end of the program: the linker starts this library anew for a module that is loaded after it has ended. Waits for
// what is just being loaded.
void let_no_other_thread_load();
// Null when no module of this path is loaded. The answer needs no closing.
void *loaded_library(const char *path);
void *own_library();
bool is_own_library(void *library); // also while the process ends, when nothing can be opened any more

// Null when the module itself lacks the entry: one that only a library beneath it has does not count.
void *library_entry(void *library, const char *name);
// Empty for an unknown handle.
std::string library_file(void *library);

} // namespace platform
