// Lines and words follow their blocks.
//
// A block names its lines (firstLine, lineCount), a line names its words. Whoever moves, drops or joins blocks calls
// FollowBlocks afterwards: it brings both tables into the order of the blocks and drops what no block names.
#pragma once

#include "DECOMP/page/context.h"

namespace decomp {

void FollowBlocks(Context &);

// These have called it.
void DropEmptyBlocks(Context &); // removed blocks and those without area
void DeleteBlock(Context &, int i);
void ReindexBlocks(Context &); // sorts blocks by seq and top

void TakeLines(Context &, int i, int j);                   // block i gets the lines of block j as well
std::vector<RECT> WordsOf(const Context &, const Block &); // line by line

// Edges put where the lines are.
void BlockTopFromLines(Context &, int i);
void BlockBottomFromLines(Context &, int i);
void BlockLeftFromLines(Context &, int i);
void BlockRightFromLines(Context &, int i);

// The blocks with their lines and words as they were, for a step that tries something.
class SavedBlocks {
public:
    explicit SavedBlocks(const Context &c)
        : blocks_(c.blocks.begin(), c.blocks.begin() + c.blockCount), leading_(c.firstWorking), segments_(c.segments),
          lines_(c.lines)
    {
    }

    const std::vector<Block> &blocks() const { return blocks_; }

    void restore(Context &c) const
    {
        std::copy(blocks_.begin(), blocks_.end(), c.blocks.begin());
        c.blockCount = int(blocks_.size());
        c.firstWorking = leading_;
        c.segments = segments_;
        c.lines = lines_;
    }

private:
    std::vector<Block> blocks_;
    int leading_;
    Records<Segment> segments_;
    Records<TextLine> lines_;
};

} // namespace decomp
