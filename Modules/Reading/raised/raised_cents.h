// The cents of a price, small and above the line: the models expect all figures on it, read "9%" or "20", and lead the ink of some
// to others. So the figures on the line and the cents are read by themselves.
#pragma once

#include "print/place.h"

namespace reading {

// read() is given a place, and reads letters of all kinds. `blobs` are those of the line.
void read_raised_cents(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                       const ReadFigures &read);

} // namespace reading
