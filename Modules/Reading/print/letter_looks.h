// Whether ink looks like the letter that it was read as, in any typeface.
#pragma once

#include <optional>

#include "print/print_shape.h"

namespace reading {

// How far a shape is from the likest look of a letter, as difference() tells it; nothing where its looks are not known.
// Large letters of common typefaces are 5 to 40 away, of fancy ones seldom more than 60.
std::optional<float> distance_from_looks(const PrintShape &shape, char32_t letter);

} // namespace reading
