// The signs before the items of a list: balls, squares, arrowheads, ticks.
#pragma once

#include "print/place.h"

namespace reading {

// The models know none of them and read "@", "Ml", "p>" or nothing. `blobs` are those of the line.
void read_list_sign(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs);

} // namespace reading
