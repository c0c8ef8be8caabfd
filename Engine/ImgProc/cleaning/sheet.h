// A page as it came from the scanner, for the steps that look for what dust and cups left on it.
#pragma once

#include <algorithm>
#include <vector>

#include "IMG/pixel_rows.h"
#include "qvkit/kernels.h"
#include "zovtypes.h"

struct Sheet {
    BitmapView pixels;
    int depth; // 1, 8 or 24 bits
    SIZE resolution;

    int length(bool lying) const { return lying ? pixels.width : pixels.height; }
    int width(bool lying) const { return lying ? pixels.height : pixels.width; }
    int dpi_along(bool lying) const { return lying ? resolution.cx : resolution.cy; }
    int dpi_across(bool lying) const { return lying ? resolution.cy : resolution.cx; }
};

constexpr auto lighter = [](uint8_t a, uint8_t b) { return std::max(a, b); };
constexpr auto darker = [](uint8_t a, uint8_t b) { return std::min(a, b); };

// Reads lines of a grey or coloured page as grey ones.
class GreyLines {
public:
    explicit GreyLines(const Sheet &sheet) : sheet_(sheet), line_(size_t(sheet.pixels.width)) {}

    const uint8_t *operator()(int y)
    {
        if (sheet_.depth == 8)
            return sheet_.pixels.line(y);
        RgbToGrayLine(sheet_.pixels.line(y), line_.data(), int32_t(line_.size()), 77, 150, 29);
        return line_.data();
    }

private:
    const Sheet &sheet_;
    std::vector<uint8_t> line_;
};
