// Where a text layer and the recognised text have words in the same place.
#pragma once

#include <vector>

#include "vote.h"

namespace voting {

// The words of a result, by their first objects; one more stands for the end.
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

// Words that hang together by links of their characters, such as "and the" and "andthe"; words without any, by their boxes.
// Both lists ascend.
struct Place {
    std::vector<uint32_t> layer, read;
};

struct Places {
    std::vector<Place> places;
    std::vector<uint32_t> ofLayer, ofRead; // of each word
};

Places find_places(const CVoteSync &sync, const Words &layer, const Words &read);

} // namespace voting
