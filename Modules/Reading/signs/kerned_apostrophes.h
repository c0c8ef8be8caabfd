// Apostrophes that a typeface moves close above the letter beside them: "moon’s" came out as "moons".
#pragma once

#include "print/place.h"

namespace reading {

// The models overlook them, and their ink goes to that letter. `blobs` are those of the line.
void read_kerned_apostrophes(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs);

} // namespace reading
