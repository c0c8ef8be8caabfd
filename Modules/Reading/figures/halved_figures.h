// A figure that is read as two: 31.36 came out as 31.236.
#pragma once

#include "print/place.h"

namespace reading {

// `blobs` are those of the line.
void read_halved_figures(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                         const ReadFigures &read);

} // namespace reading
