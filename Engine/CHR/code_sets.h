// Code sets: the built-in ones, which are columns of the character table, and those of set files.
//
// code_sets() -> the sets known now; find_set(name) -> number of a set; make_set(number) -> a set ready for use.
#pragma once

#include <memory>
#include <vector>

#include "CHR/characters.h"

namespace chr {

struct CodeSetList {
    std::vector<CODEPAGEINFO> sets; // by number
    std::vector<uint32_t> order;    // in which they are listed for hosts
};

std::shared_ptr<const CodeSetList> code_sets();
ZOVERR load_code_sets(); // with those of the set files beside the library
void drop_loaded_sets();

constexpr uint32_t NO_SET = UINT32_MAX;
uint32_t find_set(const CodeSetList &list, const char *name);

// Keeps its descriptor alive.
struct OwnedSet : EXPORTSET {
    std::shared_ptr<const CodeSetList> list;
};
using ExportSet = std::shared_ptr<const EXPORTSET>;

ExportSet no_set(); // has no characters
ZOVERR make_set(uint32_t number, OwnedSet &set);

// Place of the character that a value stands for; CHR_COUNT none.
uint16_t character_of(const EXPORTSET &set, uint16_t value);

// Value of a character in a set. Where the set lacks it, ZOV_CHR_NO_EQUIVALENT and the value of a stand-in: the plain
// letter, else the missing symbol, else some common sign.
ZOVERR value_of(const EXPORTSET &set, uint16_t index, uint16_t &value);
ZOVERR built_in_value_of(uint32_t set, uint16_t index, uint16_t &value);

// Character of a byte in a Windows or DOS code page, also when the table lacks it; 0 none.
char16_t from_code_page(uint32_t codePage, uint8_t byte);

} // namespace chr
