// Full stops and commas that would get lost: 14.40 came out as 1440.
#pragma once

#include "lines/lines.h"
#include "print/place.h"

namespace reading {

// Those of thin type, of coarse scans and beside a title are no larger than specks, and in no line yet.
void find_small_stops(const Ink &ink, std::vector<TextLine> &lines);

// Those that the models overlooked between two figures, commas also where they touch a one. `blobs` are those of the line.
void read_overlooked_stops(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                           const ReadFigures &read);

// 15.22 came out as 15822 in type that sets its letters far apart.
void read_stops_taken_for_figures(std::vector<PlacedLetter> &line, const ReadFigures &read);

} // namespace reading
