// Small rotations by two shears: first the columns move up or down, then the lines left or right.
//
// Nothing is resampled, so black and white pages keep their edges. Where the amount of a shear changes, characters are
// cut; mend_steps moves their far parts back by a pixel.
#pragma once

#include "pixel_rows.h"

#include <vector>

// A plain copy of a bitmap with the first line first.
class Bitmap : public BitmapView {
public:
    Bitmap(int width, int height, int bits_per_line);
    Bitmap(const Bitmap &other) : BitmapView(other), m_bytes(other.m_bytes) { bits = m_bytes.data(); }
    Bitmap(Bitmap &&) = default;

private:
    std::vector<uint8_t> m_bytes;
};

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

// A 1-bit page with lines and columns exchanged.
Bitmap transpose(const BitmapView &from);
void transpose(const BitmapView &from, const BitmapView &to);
