// What the models say, in characters that a letter can hold.
//
// The Greek model knows all accents of old print and sees them in today's, which has but one; the Dutch one has a single
// character for ij; the Romanian one takes the commas below letters for cedillas now and then.
#pragma once

#include <string_view>

#include "readers/reader.h"

namespace reading {

// The languages are names of models, joined by +.
void use_known_letters(CharacterLine &line, std::string_view languages);

// The characters that this makes others of, or that stand beside the library's table: first and last of each group.
constexpr char32_t MORE_LETTERS[][2] = {{U'Ĳ', U'ĳ'}, {U'Ș', U'ț'}, {0x1F00, 0x1FFE}, {U'№', U'№'}, {U'≤', U'≥'}};

// The same of a single character.
std::u32string known_letters(char32_t character);

} // namespace reading
