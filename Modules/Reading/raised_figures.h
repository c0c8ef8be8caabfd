// Small figures above the line: squares, cubes, and references to notes.
//
// Beside letters the models take them for signs, "m?" and "Award®"; alone and large they read them well.
#pragma once

#include <functional>
#include <vector>

#include "place.h"

namespace reading {

// read() is given a place, and reads figures only.
void read_raised_figures(std::vector<PlacedLetter> &line,
                         const std::function<std::vector<PlacedLetter>(const Box &)> &read);

} // namespace reading
