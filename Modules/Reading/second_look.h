// Small and very large letters that the models doubt are read a second time, at a common size; the surer reading of each
// line counts.
#pragma once

#include "reader.h"

namespace reading {

std::vector<CharacterLine> read_carefully(Reader &reader, const Picture &picture, ReadingMode mode, int letterHeight,
                                          const StopTest &stop);

} // namespace reading
