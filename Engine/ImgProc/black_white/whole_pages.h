// Whole pages in black and white, cut in one way or another, and the letters on them.
#pragma once

#include <vector>

#include "ImgProc/black_white/line_converter.h"
#include "img.h"

constexpr int SMALL_PRINT = 60; // of its letters side by side are an inch

LineConversion conversion_of(const CImage *image, int mode, int brightness);

struct FoundOnPage {
    bool faintPrint;  // most cells lack the contrast of ordinary print
    bool partlyFaint; // others do not, but may have nothing but dark marks
    std::vector<uint8_t> grounds;
    PaperPattern pattern;
    std::vector<CutCell> palePage; // its cells, if it has pale print
};

FoundOnPage convert_once(CImage *image, const LineConversion &, CImage *out);
// A threshold for each cell; without any, `out` stays as it is.
void convert_on_grounds(CImage *image, LineConversion, std::vector<uint8_t> grounds, CImage *out);
void convert_faint(CImage *image, LineConversion, int brightness, CImage *out);

// Dashes are none: bolder ones would pass for letters in a line.
std::vector<RECT> find_letters(CImage *page);
