// The word lists that the spell modules beside the library serve.
#pragma once

#include <string>
#include <vector>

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

} // namespace spell
