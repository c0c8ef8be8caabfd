// Answer fields of any shape: circles, ovals, boxes with round corners, brackets.
//
//   if (const std::optional<Outline> usual = usual_of(find_untouched(zone)))
//       fields = find_fields(zone, *usual);
//
// The fields of a form are alike. Those that no pen has touched show the outline; the others are found by it, whatever was
// drawn into them or across them.
#pragma once

#include <optional>

#include "blobs.h"
#include "zone_reader.h"

namespace zones {

struct Outline {
    Place place;
    PixPtr line;   // as large as the place
    bool isClosed; // no brackets
};

struct Field {
    Place outer;
    Place inner;   // without the outline
    PixPtr inside; // as large as `inner`; null for all of it
    int room;      // pixels that a mark could have there
};

std::vector<Outline> find_untouched(const Zone &zone);
// Whether a frame, or an outline as large as its picture, has corners.
bool is_square(Pix *outline);
// Letters have close neighbours.
bool stands_free(const Place &place, const std::vector<Blob> &blobs, int resolution);
// What those have in common that are alike and cover most.
std::optional<Outline> usual_of(const std::vector<Outline> &outlines);
std::vector<Field> find_fields(const Zone &zone, const Outline &outline);

} // namespace zones
