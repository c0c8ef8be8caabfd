#pragma once

#include <string>

// To the library a name that begins with "*" is a file in memory, and a shell hands on a pattern that no file matches.
inline std::string on_disk(const char *name) { return (*name == '*' ? "./" : "") + std::string(name); }
