// Ink beside a figure that the models took for nothing: an amount may have one more figure, or another sign.
#pragma once

#include "print/place.h"

namespace reading {

// `blobs` are those of the line.
void doubt_figures_beside_overlooked_ink(std::vector<PlacedLetter> &line, const Ink &ink,
                                         const std::vector<uint32_t> &blobs);

} // namespace reading
