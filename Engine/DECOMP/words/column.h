// A column: the lines that some words make, and whether they are running text.
//
// Running text fills its column: most of its lines reach from one side to the other, those of lists and addresses end anywhere.
// Steps that treat the two differently ask here, so that none takes for a table what another takes for a paragraph. From the
// surest sign to the weakest:
//   Column::prose     a paragraph with many words on each line; labels fill their column, too, where they are alike
//   IsParagraph       four lines and more, half of them full
//   FillColumn        the same of any number of lines
//   MayBeDialogue     six lines and more, a third of them full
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
int CountFullLines(const std::vector<RECT> &lines, int column);

bool FillColumn(const std::vector<RECT> &lines, int column); // but for the last one
bool IsParagraph(const std::vector<RECT> &lines, int column);
bool MayBeDialogue(const std::vector<RECT> &lines, int column);

// The width of a column whose sides are not known yet: few of its lines are longer.
int WidthOfUsualLine(const std::vector<RECT> &lines);

// Columns of prose are seldom narrower. Where many lines leave the white beside them free, half of it will do.
constexpr int PROSE = 150; // hundredths of an inch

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
    bool centred() const; // ragged on both sides, around a common middle
    bool prose() const;
    bool is_paragraph() const { return IsParagraph(lines, Width(rect)); }
    bool is_filled() const { return FillColumn(lines, Width(rect)); }
};

} // namespace decomp
