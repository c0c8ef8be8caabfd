// Small and very large letters that the models doubt are read a second time, at a common size; the surer reading of each
// line counts.
#pragma once

#include "reader.h"

namespace reading {

// `lines` is what was read at first.
std::vector<CharacterLine> look_again(Reader &reader, const Picture &picture, std::vector<CharacterLine> lines,
                                      ReadingMode mode, int letterHeight, const StopTest &stop);
std::vector<CharacterLine> read_carefully(Reader &reader, const Picture &picture, ReadingMode mode, int letterHeight,
                                          const StopTest &stop);

} // namespace reading
