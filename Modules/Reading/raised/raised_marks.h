// Small figures and daggers above the line: squares, cubes, and references to notes, behind a word and before a note.
//
// Beside letters the models take figures for signs, "m?" and "Award®"; alone and large they read them well. Daggers they know
// nowhere.
#pragma once

#include <functional>
#include <vector>

#include "print/place.h"

namespace reading {

// read() is given a place, and reads figures only.
void read_raised_marks(std::vector<PlacedLetter> &line, const ReadFigures &read);

} // namespace reading
