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
    float enlarged() const { return m_enlarged; }
    Box page() const { return {0, 0, m_width, m_height}; }
    const uint8_t *line(int y) const { return &m_pixels[size_t(y) * size_t(m_width)]; }

private:
    int m_width = 0, m_height = 0;
    float m_enlarged = 1;
    std::vector<uint8_t> m_pixels;
};

// A part of the page, line by line; ink is 0.
struct ShadedText {
    Box area; // in pixels of the shades
    std::vector<uint8_t> pixels;
};

// The given blobs of the ink on white. Of the other blobs and the rules nothing is left.
ShadedText draw_shaded(const Shades &shades, const Ink &ink, std::span<const uint32_t> blobs,
                       const std::vector<Box> &rules);

} // namespace core
