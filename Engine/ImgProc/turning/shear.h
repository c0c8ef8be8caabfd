// Small rotations by two shears: first the columns move up or down, then the lines left or right.
//
// Nothing is resampled, so black and white pages keep their edges. Where the amount of a shear changes, characters are
// cut; mend_steps moves their far parts back by a pixel.
#pragma once

#include <vector>

#include "ImgProc/owned_bitmap.h"

// Columns (lines) at which the amount changes, ascending.
using ShearSteps = std::vector<int>;

struct ColumnRange {
    int first, end;
};

// Both shear by a over b; b > 0. Only the columns of the range move, uncovered pixels take the fill byte.
ShearSteps shear_columns(const BitmapView &from, const BitmapView &to, int depth, ColumnRange range, int a, int b,
                         uint8_t fill);
ShearSteps shear_rows(const BitmapView &from, const BitmapView &to, int depth, ColumnRange range, int a, int b,
                      uint8_t fill);

// Mends the characters of a 1-bit page that the steps between its lines cut. Reads `sheared`, writes `mended`, which
// holds the same page; `toward` is 1 when the parts below a step have to move right, -1 for left.
void mend_steps(const BitmapView &sheared, const BitmapView &mended, const ShearSteps &steps, int toward, int budget);
