// Lines in which words of two scripts stand side by side, such as "USB" in a Russian letter.
#pragma once

#include <span>

#include "readers/reader.h"

namespace reading {

// Whether there are letters other than Latin ones.
bool has_other_script(std::span<const Character> word);

// A line as the model of one script and that of another read it: of each word the surer reading goes to `line`. Words that
// both readings have in one script stay as they are.
void choose_scripts(CharacterLine &line, const CharacterLine &other);

} // namespace reading
