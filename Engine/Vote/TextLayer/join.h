// The text layer of a PDF page: put in order, and joined with what was recognised.
#pragma once

#include "Vote/voting.h"

namespace voting {

// `underlines` may be null. Throws voteerr and tagZOVERR.
void join_text_layer(HIMG image, HCHK check, PDFINFO *info, const Letters &layer, const Letters &recognised,
                     const RECT *underlines, int32_t underlineCount, Letters &merged);

} // namespace voting
