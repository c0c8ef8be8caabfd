// What the lines of a column have in common.
#include "DECOMP/words/words.h"
#include "measures.h"
#include "medians.h"

namespace decomp {

int CountFullLines(const std::vector<RECT> &lines, int column)
{
    return int(std::count_if(lines.begin(), lines.end(), [&](const RECT &r) { return IsFullLine(Width(r), column); }));
}

bool FillColumn(const std::vector<RECT> &lines, int column)
{
    return 2 * CountFullLines(lines, column) >= std::ssize(lines) - 1;
}

bool IsParagraph(const std::vector<RECT> &lines, int column)
{
    constexpr int FEWEST_LINES = 4;
    return std::ssize(lines) >= FEWEST_LINES && FillColumn(lines, column);
}

bool MayBeDialogue(const std::vector<RECT> &lines, int column)
{
    constexpr int FEWEST_LINES = 6;
    return std::ssize(lines) >= FEWEST_LINES && 3 * CountFullLines(lines, column) > std::ssize(lines);
}

int WidthOfUsualLine(const std::vector<RECT> &lines)
{
    constexpr int SHORTER = 75; // of a hundred lines
    std::vector<int> widths;
    for (const RECT &line : lines)
        widths.push_back(Width(line));
    return value_at(widths, widths.size() * SHORTER / 100);
}

Column::Column(const Words &words) : rect(HullOf(words))
{
    for (const Words &line : RowsOf(words))
        lines.push_back(HullOf(line));
}

int Column::pitch() const
{
    std::vector<int> steps;
    for (size_t l = 1; l < lines.size(); ++l)
        steps.push_back(lines[l].top - lines[l - 1].top);
    return median(steps);
}

int Column::line_height() const { return UsualHeight(lines); }

int Column::mean_width() const
{
    int64_t sum = 0;
    for (const RECT &line : lines)
        sum += Width(line);
    return int(Quotient(sum, count()));
}

bool Column::centred() const
{
    constexpr int RAGGED = 5;          // hundredths of the column's width
    constexpr int OFF = 25, SLACK = 2; // hundredths of what is ragged, and pixels
    std::vector<int> left, right, off;
    for (const RECT &line : lines) {
        left.push_back(line.left - rect.left);
        right.push_back(rect.right - line.right);
        off.push_back(std::abs(left.back() - right.back()));
    }
    const int ragged = std::min(median(left), median(right));
    return count() >= 2 && 100 * ragged > RAGGED * Width(rect) && 100 * (median(off) - SLACK) < OFF * ragged;
}

bool Column::prose() const
{
    constexpr int NARROWEST = 12; // heights of a line
    return Width(rect) > NARROWEST * line_height() && is_paragraph();
}

} // namespace decomp
