// Signs that stand for a value in a table: a dash, two dots, and the bar of a timetable for a train that does not stop. The models
// overlook what has no letters beside it.
#pragma once

#include <string_view>

#include "print/place.h"

namespace reading {

// Each is a line of its own. `isRuled`: beside the column run ruling lines, whose pieces look like bars.
std::vector<std::vector<PlacedLetter>> take_out_cell_signs(Ink &column, bool isRuled, std::string_view allowed,
                                                           int resolution);

} // namespace reading
