// The words of a result, by their first objects; one more stands for the end.
#pragma once

#include <vector>

#include "qvkit/vote.h"

namespace voting {

class Words {
public:
    explicit Words(const CVoteRes &result);

    uint32_t count() const { return uint32_t(starts_.size() - 1); }
    uint32_t first(uint32_t word) const { return starts_[word]; }
    uint32_t end(uint32_t word) const { return starts_[word + 1]; }
    uint32_t size(uint32_t word) const { return end(word) - first(word); }
    uint32_t of(uint32_t object) const { return ofObject_[object]; }

private:
    std::vector<uint32_t> starts_, ofObject_;
};

} // namespace voting
