// Exponents of numbers and units: "10³" is not 103, nor "m²" a word.
//
// A character stands for the first three only. Others, and a minus up there, keep the look of a figure on the line: these are
// doubtful, as the amount is another one.
#pragma once

#include <functional>

#include "print/place.h"

namespace reading {

// read() is given a place, and reads figures only.
void read_exponents(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                    const ReadFigures &read);

} // namespace reading
