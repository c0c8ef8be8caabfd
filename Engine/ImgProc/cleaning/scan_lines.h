// Thin dark lines that run exactly along the scan, or across it: a grain of dust draws such lines, and so do rules on a sheet that
// lies quite straight.
//
// A sheet is looked at in bands. The lightest pixel in a band at one place is paper, so that print hides no line, and is none.
#pragma once

#include <vector>

#include "IMG/pixel_rows.h"
#include "ImgProc/page_for_reading.h"

struct Sheet {
    BitmapView pixels;
    int depth; // 1, 8 or 24 bits
    SIZE resolution;

    int length(bool lying) const { return lying ? pixels.width : pixels.height; }
    int width(bool lying) const { return lying ? pixels.height : pixels.width; }
    int dpi_along(bool lying) const { return lying ? resolution.cx : resolution.cy; }
    int dpi_across(bool lying) const { return lying ? resolution.cy : resolution.cx; }
};

std::vector<ScanLine> find_scan_lines(const Sheet &sheet, bool lying);
