#include "Vote/word_bounds.h"

namespace voting {

Words::Words(const CVoteRes &result)
{
    bool ended = true;
    for (uint32_t i = 0; i < result.GetObjNum(); ++i) {
        if (ended)
            starts_.push_back(i);
        ofObject_.push_back(uint32_t(starts_.size() - 1));
        ended = result[i].flags & (VOTE_WORD_END | VOTE_LINE_END);
    }
    starts_.push_back(result.GetObjNum());
}

} // namespace voting
