// Underscores that were not read, in links and the names of functions.
//
// On an underline they are taken out with it and leave what looks like a space; the networks overlook those that lie deep.
#pragma once

#include "place.h"

namespace reading {

// `blobs` are those of the line, `rules` the underlines that were taken out of the ink; the page has them still.
void read_underscores(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                      const std::vector<Box> &rules, const Bitmap &page);

} // namespace reading
