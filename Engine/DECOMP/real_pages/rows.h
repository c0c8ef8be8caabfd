// Rows of words, their fields, and the white that rows leave free below each other.
//
// All steps that tell tables, columns and prose by their words ask here, so they agree on what stands on one level and
// where a gap is. How wide a space may be, and how much white makes a gap, each of them knows itself.
#pragma once

#include <vector>

#include "rects.h"

namespace decomp {

using Words = std::vector<RECT>;

RECT HullOf(const Words &);

// From top to bottom, each from left to right. A word belongs to the row when its middle lies above all bottoms there.
std::vector<Words> RowsOf(Words words);

// They share more than `share` hundredths of the lower one's height.
bool StandLevel(const RECT &, const RECT &, int share = 75);

// How many of a hundred lines have their like beside them, on the side with fewer lines.
int LevelLines(const std::vector<RECT> &, const std::vector<RECT> &);

struct Span {
    int left, right;
    int width() const { return right - left; }
};

struct Row {
    RECT rect{};
    std::vector<Span> fields; // from left to right

    std::vector<Span> gaps(int least) const
    {
        std::vector<Span> found;
        for (size_t f = 1; f < fields.size(); ++f)
            if (const Span gap = {fields[f - 1].right, fields[f].left}; gap.width() >= least)
                found.push_back(gap);
        return found;
    }
};

// Words of a row that stand no farther apart than a space.
std::vector<Span> FieldsOf(const Words &row, int space);

// What a row leaves free of gaps, in pieces as wide as `least` or wider.
std::vector<Span> FreeOf(const std::vector<Span> &gaps, const std::vector<Span> &fields, int least);

} // namespace decomp
