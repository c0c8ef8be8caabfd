// Fives and zeros are told by their white, which leads out of them.
#pragma once

#include <optional>

#include "figures/page_shades.h"

namespace reading {

// 5 or 0, where the white tells one of them.
std::optional<size_t> open_figure(const PageToRead &page, const Box &figure);

} // namespace reading
