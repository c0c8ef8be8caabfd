// The page in its own shades of grey.
//
// Thin strokes fade in a black-and-white page: the bar of an e goes, and the models read c. So where the page has
// shades they get these, but only of the text that is to be read: everything else around it is white.
#pragma once

#include "ink.h"

namespace core {

class Shades {
public:
    Shades() = default; // of a page that has none
    // Copies lines of bytes. `enlarged` is the width of the black-and-white page over that of the lines.
    Shades(int width, int height, const uint8_t *lines, int64_t bytesPerLine, float enlarged);

    bool empty() const { return m_pixels.empty(); }
    // The part of the black-and-white page that a blob's box touches with its soft edges.
    Box around(const Box &box) const;
    // Pixels [left, right) of a line of the black-and-white page.
    void read(int y, int left, int right, uint8_t *out) const;

private:
    int m_width = 0, m_height = 0;
    float m_enlarged = 1;
    std::vector<uint8_t> m_pixels;
};

// The area with the given blobs of the ink on white, line by line; ink is 0. Of the other blobs and the rules nothing
// is left.
std::vector<uint8_t> draw_shaded(const Shades &shades, const Ink &ink, std::span<const uint32_t> blobs,
                                 const std::vector<Box> &rules, const Box &area);

} // namespace core
