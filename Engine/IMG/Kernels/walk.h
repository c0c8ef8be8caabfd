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
    static constexpr bool OverCorners = true;
    static bool holds(const uint8_t *line, int32_t x) { return bits::is_black(line, x); }
};

struct WhiteRegion {
    static constexpr bool OverCorners = false;
    static bool holds(const uint8_t *line, int32_t x) { return !bits::is_black(line, x); }
};

struct ValueRegion { // 8-bit pixels of one value
    static constexpr bool OverCorners = true;
    bool holds(const uint8_t *line, int32_t x) const { return line[x] == value; }
    uint8_t value;
};

template <class Region>
class RegionWalk {
public:
    RegionWalk(const uint8_t *bits, int32_t stride, const RECT &bounds, Region region = {})
        : m_bits(bits), m_stride(stride), m_bounds(bounds), m_region(region)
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
            const bool exists = next >= m_bounds.top && next < m_bounds.bottom;
            const uint8_t *line = bits::line_at(m_bits, next, m_stride);
            const bool west = exists && x > m_bounds.left && m_region.holds(line, x - 1);
            const bool east = exists && x < m_bounds.right && m_region.holds(line, x);
            const bool inner = climbing ? east : west, outer = climbing ? west : east;

            if (outer || !inner) {
                const bool to_left = climbing == (Region::OverCorners ? outer : inner);
                const int32_t from = x;
                x = to_left ? left_end(x, y, climbing) : right_end(x, y, climbing);
                if (!(to_left ? path.left(from, x, y) : path.right(from, x, y)))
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
        if (x < m_bounds.left || x >= m_bounds.right || y < m_bounds.top || y >= m_bounds.bottom)
            return false;
        const uint8_t *line = bits::line_at(m_bits, y, m_stride);
        return m_region.holds(line, x) && (x == m_bounds.left || !m_region.holds(line, x - 1));
    }

    // Rightwards the region lies below, leftwards above. The walk turns where it ends or where the line on the other
    // side begins to belong to it; when both happen at one corner, only a region joined over corners goes on there.
    int32_t right_end(int32_t x, int32_t y, bool &climbing) const
    {
        const uint8_t *below = bits::line_at(m_bits, y, m_stride);
        const uint8_t *above = y > m_bounds.top ? below - m_stride : nullptr;
        for (; x < m_bounds.right; x++) {
            const bool ends = !m_region.holds(below, x), meets = above && m_region.holds(above, x);
            if (ends || meets) {
                climbing = meets && (Region::OverCorners || !ends);
                return x;
            }
        }
        climbing = false;
        return x;
    }

    int32_t left_end(int32_t x, int32_t y, bool &climbing) const
    {
        const uint8_t *above = bits::line_at(m_bits, y - 1, m_stride);
        const uint8_t *below = y < m_bounds.bottom ? above + m_stride : nullptr;
        for (; x > m_bounds.left; x--) {
            const bool ends = !m_region.holds(above, x - 1), meets = below && m_region.holds(below, x - 1);
            if (ends || meets) {
                climbing = !(meets && (Region::OverCorners || !ends));
                return x;
            }
        }
        climbing = true;
        return x;
    }

    const uint8_t *m_bits;
    int32_t m_stride;
    RECT m_bounds;
    Region m_region;
};
