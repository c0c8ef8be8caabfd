// Letters that a line strikes out: they would fall to pieces with the line gone.
#pragma once

#include "lines/ink.h"

namespace reading {

// What lines covered of their strokes. `lines`: runs that were taken out of the ink; `rest`: those that stay, row by row.
std::vector<Run> strokes_under_lines(std::vector<Run> lines, std::span<const Run> rest);

} // namespace reading
