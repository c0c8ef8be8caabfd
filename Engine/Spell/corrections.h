// Other readings of a misread word, of which a dictionary must know one.
//
// They come from the letters' own alternatives, or from the table of confusions. Letters with less than `leastDoubt`
// stay as they were read.
#pragma once

#include <functional>
#include <span>
#include <string>

#include "Spell/confusions.h"

class CZone;

namespace spell {

// Letters that a correction puts in the place of others.
struct Correction {
    size_t place, taken;
    std::u16string given;
};

// `accept` sees the whole word as it would be, without the hyphens that divide it, and ends the search with true.
using Accept = std::function<bool(const std::u16string &word)>;

// `letters` are those of the word, one for each character of `word`. The new word is as long. Null zone: any character
// may stand there.
bool correct_by_alternatives(std::span<const LETTER> letters, uint8_t leastDoubt, const CZone *zone,
                             std::u16string &word, const Accept &accept);
bool correct_by_confusion(std::span<const LETTER> letters, uint8_t leastDoubt, const CZone &zone,
                          const std::u16string &word, int32_t recognitionModule, const Confusions &table,
                          const Accept &accept, Correction &correction);

} // namespace spell
