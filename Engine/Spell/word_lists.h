// The word lists that the spell modules beside the library serve.
#pragma once

#include <string>
#include <vector>

#include "Platform/library.h"
#include "spmodule.h"

namespace spell {

struct WordList {
    std::string module; // path
    SPLANGREC record;
};

// Modules that cannot be loaded or lack their entries are left out.
std::vector<WordList> find_word_lists();

// The module that opens dictionary files.
std::string file_module();

// False when a loaded module lacks the entry.
template <class Function>
bool bind(void *module, const char *entry, Function *&pointer)
{
    pointer = reinterpret_cast<Function *>(platform::library_entry(module, entry));
    return pointer;
}

} // namespace spell
