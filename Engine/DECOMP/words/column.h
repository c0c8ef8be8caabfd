// A column: the lines that some words make, and whether they are running text.
//
// Running text fills its column: most of its lines reach from one side to the other, those of lists and addresses end anywhere.
// Steps that treat the two differently ask here, so that none takes for a table what another takes for a paragraph.
#pragma once

#include <algorithm>
#include <vector>

#include "DECOMP/words/rows.h"
#include "medians.h"
#include "rects.h"

namespace decomp {

// Lines that are set even leave nothing at their ends, others less than the next word needs.
constexpr int FULL_LINE = 82; // per cent of the column's width
inline bool IsFullLine(int width, int column) { return 100 * width > FULL_LINE * column; }

inline int CountFullLines(const std::vector<RECT> &lines, int column)
{
    return int(std::count_if(lines.begin(), lines.end(), [&](const RECT &r) { return IsFullLine(Width(r), column); }));
}

// Half of the lines are full at least, but for the last one.
inline bool FillColumn(const std::vector<RECT> &lines, int column)
{
    return 2 * CountFullLines(lines, column) >= std::ssize(lines) - 1;
}

// Half of the lines begin below each other. Labels that end at their values do not.
inline bool BeginTogether(const std::vector<RECT> &lines, int near)
{
    std::vector<int> starts;
    for (const RECT &line : lines)
        starts.push_back(line.left);
    const int usual = median(starts);
    return 2 * std::count_if(starts.begin(), starts.end(), [&](int x) { return std::abs(x - usual) <= near; }) >=
           std::ssize(lines);
}

struct Column {
    RECT rect{};
    std::vector<RECT> lines;

    explicit Column(const Words &);
    int count() const { return int(lines.size()); }
    int pitch() const;       // from one line to the next
    int line_height() const; // of a usual line
    int mean_width() const;
    bool centred() const;     // ragged on both sides, around a common middle
    bool prose() const;       // many words on each line, and most lines full
    bool mostly_full() const; // half of the lines at least, but for the last one
};

} // namespace decomp
