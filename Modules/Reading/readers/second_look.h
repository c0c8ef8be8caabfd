// Small and very large letters that the models doubt are read a second time, at a common size. What stays in doubt is read once
// more from a softer picture: grey and coloured print comes in dots out of fax machines and copiers, and its letters fray. The
// surer reading of each line counts.
#pragma once

#include "readers/reader.h"

namespace reading {

// `read` is what was read of each picture at first.
void look_again(Reader &reader, std::span<const Picture *const> pictures, std::span<const int> letterHeights,
                const ReadingMode &mode, const StopTest &stop, std::vector<std::vector<CharacterLine>> &read);

} // namespace reading
