// Fives and zeros are told by their white, which leads out of them.
#pragma once

#include <optional>

#include "print/zones.h"
#include "shapes/page_shades.h"

namespace reading {

// 5 or 0, where the white tells one of them.
std::optional<size_t> open_figure(const PageToRead &page, const Box &figure);

} // namespace reading
