// Small figures below the line, as in H2O and CO2: there the models take them for commas, or see nothing.
#pragma once

#include "print/place.h"

namespace reading {

// read() is given a place, and reads figures only. `blobs` are those of the line.
void read_lowered_figures(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                          const ReadFigures &read);

} // namespace reading
