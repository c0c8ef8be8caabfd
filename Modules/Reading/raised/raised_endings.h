// The endings of 1st, 2nd, 3rd and 4th, small and above the line: there the models take them for signs, "15%" and "3\"".
#pragma once

#include "print/place.h"

namespace reading {

// read() is given a place, and reads letters of all kinds. `blobs` are those of the line.
void read_raised_endings(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                         const ReadFigures &read);

} // namespace reading
