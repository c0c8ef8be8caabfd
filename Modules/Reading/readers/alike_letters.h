// Letters that are the same ink in two scripts, as those of "СНТ" and "CHT" are, and letters that only one of them has.
#pragma once

#include <span>

#include "readers/reader.h"

namespace reading {

// What two models read of one word.
struct TwoScripts {
    std::span<const Character> latin, other;
};

bool looks_alike(const TwoScripts &word);

// The Latin reading in letters of the other script; empty where that has not all of them. One model may read the shared letters
// of "ΕΚΤ" better than the other.
CharacterLine in_other_script(const TwoScripts &word);

// Names and units that are Latin in every language, though their letters look alike: "HP", and "32 MB".
bool is_latin_name(std::span<const Character> word);
bool is_latin_unit(std::span<const Character> word);

// Which reading has a letter that is not in the other script, where that one has a letter that is in both. A model takes a
// letter that it lacks for one that it knows; one that is in both scripts, both models would have read.
enum class OwnLetter { NONE, LATIN, OTHER };
OwnLetter own_letter(const TwoScripts &word);

} // namespace reading
