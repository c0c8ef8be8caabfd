// Thin dark lines that run exactly along the scan, or across it: a grain of dust draws such lines, and so do rules on a sheet that
// lies quite straight.
//
// A sheet is looked at in bands. The lightest pixel in a band at one place is paper, so that print hides no line, and is none.
#pragma once

#include <vector>

#include "ImgProc/cleaning/sheet.h"
#include "ImgProc/page_for_reading.h"

std::vector<ScanLine> find_scan_lines(const Sheet &sheet, bool lying);
