// A part of a 1-bit page whose pixels are worked on 64 at a time.
//
// Beyond its sides there is nothing: no black that grows into it, and no white that black shrinks from.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "IMG/pixel_rows.h"
#include "img.h"

// Calls step(by) for steps that add up to a distance: each may be as long as what was reached before, so it takes few.
template <class Step>
void in_steps(int distance, int longest, Step step)
{
    for (int reached = 0; reached < distance;) {
        const int by = std::min({reached + 1, distance - reached, longest});
        step(by);
        reached += by;
    }
}

inline int count_black(uint64_t word) { return int(bits_in_bytes(word) * 0x0101010101010101 >> 56); }

class BitPlane {
public:
    BitPlane() : BitPlane(0, 0) {}
    BitPlane(int width, int height)
        : width(width), height(height), words((width + 63) / 64), all_(size_t(words + 1) * size_t(height) + 1)
    {
    }
    // The left side of the area is that of a byte.
    BitPlane(const BitmapView &page, const RECT &area);

    // The leftmost pixel is the highest bit of the first word. White words lie before and behind.
    uint64_t *line(int y) { return all_.data() + size_t(y) * size_t(words + 1) + 1; }
    const uint64_t *line(int y) const { return all_.data() + size_t(y) * size_t(words + 1) + 1; }

    bool is_black(int x, int y) const { return line(y)[x / 64] << x % 64 >> 63; }
    void fill(const RECT &area);

    BitPlane &operator&=(const BitPlane &other);
    BitPlane &operator|=(const BitPlane &other);
    BitPlane without(const BitPlane &other) const;

    BitPlane grown(int by) const;
    BitPlane shrunk(int by) const;
    // With the white between black to its left and right, or above and below it, no further apart.
    BitPlane closed(int gap) const;

    // Some rows, with none of the others around them.
    BitPlane rows(int top, int bottom, int margin) const;
    RECT bounds() const;
    // From the first black pixel of a line to the last; start and end are the same where there is none.
    RUN outermost(int y) const;
    int count(int y) const;
    int64_t count() const;
    std::unique_ptr<CImage> image(int resolution) const;

    int width, height, words;

private:
    void invert();
    // Each pixel becomes black that has black up to `by` before it, or behind it where that is negative.
    void spread_across(int by);
    void spread_down(int by);

    std::vector<uint64_t> all_;
};
