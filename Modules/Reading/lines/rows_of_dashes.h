// Flat strokes close to each other: the rules that tills and typewriters draw with hyphens or equal signs.
#pragma once

#include "lines/ink.h"

namespace reading {

// The blobs of each row from left to right. Single signs are rows, too.
std::vector<std::vector<uint32_t>> rows_of_dashes(const Ink &ink);

} // namespace reading
