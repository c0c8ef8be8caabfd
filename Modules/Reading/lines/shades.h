// The page in its own shades of grey.
//
// Thin strokes fade in a black-and-white page: the bar of an e goes, and the models read c. So where the page has
// shades they get these, but only of the text that is to be read: everything else around it is white.
#pragma once

#include "lines/ink.h"

namespace reading {

class Shades {
public:
    Shades() = default; // of a page that has none
    // The lines of bytes must stay. `enlarged` is the width of the black-and-white page over that of the lines.
    Shades(int width, int height, const uint8_t *lines, int64_t bytesPerLine, float enlarged);

    bool empty() const { return !lines_; }
    float enlarged() const { return enlarged_; }
    Box page() const { return {0, 0, width_, height_}; }
    const uint8_t *line(int y) const { return lines_ + y * bytesPerLine_; }
    bool operator==(const Shades &other) const; // by what they show

private:
    int width_ = 0, height_ = 0;
    float enlarged_ = 1;
    const uint8_t *lines_ = nullptr;
    int64_t bytesPerLine_ = 0;
};

// A part of the page, line by line; ink is 0.
struct ShadedText {
    Box area; // in pixels of the shades
    std::vector<uint8_t> pixels;
};

// The given blobs of the ink on white. Of the other blobs and the rules nothing is left.
ShadedText draw_shaded(const Shades &shades, const Ink &ink, std::span<const uint32_t> blobs,
                       const std::vector<Box> &rules);

} // namespace reading
