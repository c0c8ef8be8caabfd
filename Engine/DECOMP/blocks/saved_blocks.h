// Blocks with their words and lines as they were, for steps that try something and may have to take it back.
#pragma once

#include "DECOMP/context.h"

namespace decomp {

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
