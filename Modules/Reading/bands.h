// What is read of a band, a few lines of a text: all of it in one thread, up to the corrections of its lines.
#pragma once

#include "texts.h"

namespace reading {

std::vector<ReadLine> read_band(Reader &reader, const Text &zone, const Band &band, const ReadingMode &mode,
                                const Manner &manner, const StopTest &stop);

} // namespace reading
