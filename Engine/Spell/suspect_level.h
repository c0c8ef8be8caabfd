// Which letters of a page stay marked as suspect after its words were checked and corrected.
#pragma once

#include <span>

#include "zovtypes.h"

namespace spell {

// 0 none; 1 single letters, of suspect words; 2, 3 and 4 suspect words and more and more letters. Any other level changes
// nothing but the marks of words with a doubtful letter.
void apply_suspect_level(std::span<LETTER> letters, uint32_t level, bool checks);

} // namespace spell
