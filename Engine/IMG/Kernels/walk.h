// The walk around a region, along its pixel edges, with the region on the right-hand side.
//
// A region's type tells which pixels belong to it and whether pixels that only share a corner are joined. What lies
// outside the bounds never belongs to it. Steps along a line are taken at once, up to the corner where the walk turns.
//
// The path is told each step, with the corner reached, and ends the walk by answering false:
//   up(x, y), down(x, y), right(from x, to x, y), left(from x, to x, y)
#pragma once

#include "IMG/Kernels/bits.h"
#include "zovtypes.h"

struct BlackRegion {
    static constexpr bool OVER_CORNERS = true;
    static bool holds(const uint8_t *line, int32_t x) { return bits::is_black(line, x); }
};

struct WhiteRegion {
    static constexpr bool OVER_CORNERS = false;
    static bool holds(const uint8_t *line, int32_t x) { return !bits::is_black(line, x); }
};

struct ValueRegion { // 8-bit pixels of one value
    static constexpr bool OVER_CORNERS = true;
    bool holds(const uint8_t *line, int32_t x) const { return line[x] == value; }
    uint8_t value;
};

template <class Region>
class RegionWalk {
public:
    RegionWalk(const uint8_t *bits, int32_t stride, const RECT &bounds, Region region = {})
        : bits_(bits), stride_(stride), bounds_(bounds), region_(region)
    {
    }

    // Passes the left edge of pixel (x0, y0) and ends when a step up comes back there. False when the path ended it,
    // or at once when that edge is no border of the region: the walk would never come back.
    template <class Path>
    bool run(const int32_t x0, const int32_t y0, Path &&path) const
    {
        if (!borders(x0, y0))
            return false;
        int32_t x = x0, y = y0;
        for (bool climbing = true;;) {
            // The next line on the way, and its pixels on both sides of the edge walked.
            const int32_t next = climbing ? y - 1 : y;
            const bool exists = next >= bounds_.top && next < bounds_.bottom;
            const uint8_t *line = bits::line_at(bits_, next, stride_);
            const bool west = exists && x > bounds_.left && region_.holds(line, x - 1);
            const bool east = exists && x < bounds_.right && region_.holds(line, x);
            const bool inner = climbing ? east : west, outer = climbing ? west : east;

            if (outer || !inner) {
                const bool toLeft = climbing == (Region::OVER_CORNERS ? outer : inner);
                const int32_t from = x;
                x = toLeft ? left_end(x, y, climbing) : right_end(x, y, climbing);
                if (!(toLeft ? path.left(from, x, y) : path.right(from, x, y)))
                    return false;
            }
            y += climbing ? -1 : 1;
            if (!(climbing ? path.up(x, y) : path.down(x, y)))
                return false;
            if (climbing && x == x0 && y == y0)
                return true;
        }
    }

private:
    bool borders(int32_t x, int32_t y) const
    {
        if (x < bounds_.left || x >= bounds_.right || y < bounds_.top || y >= bounds_.bottom)
            return false;
        const uint8_t *line = bits::line_at(bits_, y, stride_);
        return region_.holds(line, x) && (x == bounds_.left || !region_.holds(line, x - 1));
    }

    // Rightwards the region lies below, leftwards above. The walk turns where it ends or where the line on the other
    // side begins to belong to it; when both happen at one corner, only a region joined over corners goes on there.
    int32_t right_end(int32_t x, int32_t y, bool &climbing) const
    {
        const uint8_t *below = bits::line_at(bits_, y, stride_);
        const uint8_t *above = y > bounds_.top ? below - stride_ : nullptr;
        for (; x < bounds_.right; x++) {
            const bool ends = !region_.holds(below, x), meets = above && region_.holds(above, x);
            if (ends || meets) {
                climbing = meets && (Region::OVER_CORNERS || !ends);
                return x;
            }
        }
        climbing = false;
        return x;
    }

    int32_t left_end(int32_t x, int32_t y, bool &climbing) const
    {
        const uint8_t *above = bits::line_at(bits_, y - 1, stride_);
        const uint8_t *below = y < bounds_.bottom ? above + stride_ : nullptr;
        for (; x > bounds_.left; x--) {
            const bool ends = !region_.holds(above, x - 1), meets = below && region_.holds(below, x - 1);
            if (ends || meets) {
                climbing = !(meets && (Region::OVER_CORNERS || !ends));
                return x;
            }
        }
        climbing = true;
        return x;
    }

    const uint8_t *bits_;
    int32_t stride_;
    RECT bounds_;
    Region region_;
};
