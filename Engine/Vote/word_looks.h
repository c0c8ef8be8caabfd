// What two readings of a word tell without a dictionary.
#pragma once

#include "Vote/text.h"

namespace voting {

// A letter with less doubt was read surely.
constexpr uint8_t SURE = 16;

// Numbers, and names such as "800G" and "block.top": dictionaries say nothing about them.
bool is_code(Codes word);

// A word that has few letters of what was read is another one, or noise.
bool are_alike(Codes a, Codes b);

// An engine that never doubts says nothing by it.
bool has_doubts(const CVoteRes &result);

} // namespace voting
