// Sets of offsets by which the zones of a form may be moved, and what most of several sets agree on.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "zovtypes.h"

constexpr int FARTHEST_SHIFT = 100; // pixels in any direction

// Pixels, or offsets, as lines of bits; the first is the highest.
using BitLines = std::vector<uint64_t>;

class OffsetSet {
public:
    static constexpr int SIDE = 2 * FARTHEST_SHIFT + 1;
    static constexpr int WORDS = (SIDE + 63) / 64; // of a line: the offsets across, for one down

    OffsetSet() : lines(std::size_t(SIDE) * WORDS) {}

    // All from left to right and top to bottom, the last ones included.
    void add(const RECT &offsets);
    bool holds(POINT offset) const;
    std::vector<POINT> points() const;

    BitLines lines;
};

// Those in either set.
OffsetSet operator|(OffsetSet a, const OffsetSet &b);

// Marks the bits `from` to `to` - 1 of a line of a set.
void mark_bits(uint64_t *line, int from, int to);

class OffsetVotes {
public:
    void add(const OffsetSet &set);
    // Those of the candidates that lie in most sets.
    OffsetSet leaders(OffsetSet candidates) const;
    int of(POINT offset) const; // in how many sets it lies

private:
    std::vector<OffsetSet> counts_; // set i has bit i of every offset's number
};
