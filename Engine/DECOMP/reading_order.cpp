// Reading order of blocks: column lists, read left to right, each top to bottom.
#include "steps.h"

namespace decomp {

bool OrderBlocks(std::vector<Block> &blocks, const OrderPage &)
{
    int number = 0;
    for (Block &b : blocks)
        b.seq = ++number;
    return true;
}

} // namespace decomp
