// The characters of a font as small grey pictures, to compare printed ones with.
//
// All are drawn to the same scale and on the same baseline, so that a comma differs from an apostrophe and a c from a C.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "blobs.h"

namespace matrix {

constexpr int COLUMNS = 16, ROWS = 24;
constexpr float WIDTH = 1.2f, ABOVE = 1.15f, BELOW = 0.35f; // of the picture around the baseline, in capitals
using Picture = std::array<float, COLUMNS * ROWS>;

// How a line is set.
struct Scale {
    float capital;  // height of a capital in pixels
    float baseline; // below the top of the zone
};

// The mean is 0 and the length 1, so that the product of two pictures tells how alike they are. shiftX and shiftY in
// cells of the picture.
Picture draw(const zones::Blob &ink, const Scale &scale, float shiftX = 0, float shiftY = 0);

struct Glyph {
    char16_t unicode;
    float height, bottom; // in capitals; bottom below the baseline
    Picture picture;
};

struct Font {
    float pitch = 0; // from one character to the next, in capitals
    std::vector<Glyph> glyphs;
};

// ocr.shapes holds several fonts one after the other: the pitch as a float, the number of characters (32 bits), and for each its
// code (16 bits), height and bottom as floats, and its picture in signed bytes.
constexpr float PICTURE_STEP = 1 / 127.0f;
constexpr size_t FEWEST_GLYPHS = 3; // the likeliest are compared twice
std::vector<Font> load_fonts(const std::string &file);

} // namespace matrix
