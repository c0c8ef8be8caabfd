// The dictionaries that are installed: those of the system, and any beside this module.
#pragma once

#include <string>
#include <vector>

#include "spmodule.h"

struct DictionaryFiles {
    std::string words, affixes; // paths
    SPLANGREC record;
};

// Those that are there now. By language, the one named after the language's own country first.
std::vector<DictionaryFiles> installed_dictionaries();

// Any one, by the path of its .dic or .aff file; its language is UINT32_MAX when the name does not tell it.
DictionaryFiles dictionary_at(const std::string &path);
