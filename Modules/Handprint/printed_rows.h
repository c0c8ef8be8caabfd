// The boxes and combs that a form prints for digits, whose lines the digits touch and cross.
//
// find_printed_rows(ink, resolution) looks for level lines with teeth at equal distances: boxes side by side, with or
// without a gap, closed or open at the top, and combs. The lines may be broken, as pale ones are.
// erase_rows(ink, rows) takes them out; strokes that cross them stay whole.
#pragma once

#include <vector>

#include "pix.h"

namespace handprint {

struct PrintedRow {
    float left, pitch; // of the first box; from one to the next
    float gap;         // between boxes; 0: neighbours share a side
    int boxes;
    int top, bottom; // the middle of their level lines; boxes that are open end where their sides do
    int teeth;       // where the sides between boxes end
    int thickness;
    bool isClosed; // at the top

    float right() const { return left + pitch * float(boxes) - gap; }
    int box_of(float x) const { return int((x - left + gap / 2) / pitch + 1) - 1; } // may lie outside
};

// Of ink whose lines are level. Rows from top to bottom.
std::vector<PrintedRow> find_printed_rows(Pix *ink, int resolution);
// Where their lines are thicker in another picture of the same ink.
void measure_thickness(Pix *ink, std::vector<PrintedRow> &rows, int resolution);
void erase_rows(Pix *ink, const std::vector<PrintedRow> &rows);

// The long lines on which people write; false: there are none.
bool erase_rules(Pix *ink, int resolution);

// How far lines sink on their way to the right, for each pixel.
float slope_of_lines(Pix *ink, int resolution);

} // namespace handprint
