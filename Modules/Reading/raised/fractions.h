// One half, one quarter and the like, as wide as a letter or two.
#pragma once

#include <functional>

#include "print/place.h"

namespace reading {

// The models know none of them and read "%" or "12". `blobs` are those of the line; read(box) tells the figures that stand
// in a box by themselves, readPart(box) those that touch others.
void read_fractions(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                    const ReadFigures &read, const ReadFigures &readPart);

} // namespace reading
