// Lines and words follow their blocks.
//
// A block names its lines (firstLine, lineCount), a line names its words. Whoever moves, drops or joins blocks calls
// FollowBlocks afterwards: it brings both tables into the order of the blocks and drops what no block names.
#pragma once

#include "DECOMP/context.h"

namespace decomp {

void FollowBlocks(Context &);

// Block i gets the lines of block j as well.
void TakeLines(Context &, int i, int j);

// Drops removed blocks and those without area.
void DropEmptyBlocks(Context &);

// The words of a block, line by line.
std::vector<RECT> WordsOf(const Context &, const Block &);

} // namespace decomp
