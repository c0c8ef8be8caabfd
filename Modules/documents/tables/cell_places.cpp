#include "cell_places.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <numeric>
#include <utility>

#include "measures/letter_widths.h"

namespace {

constexpr int TWIPS_PER_POINT = 20;

} // namespace

int space_above(const std::vector<TextParagraph> &cell, int top)
{
    if (cell.empty() || !cell.front().place.lines)
        return 0;
    const int size = cell.front().size() * TWIPS_PER_POINT;
    return std::max(cell.front().place.baseline + (BELOW_BASELINE - SINGLE_LINE) * size / 100 - top, 0);
}

bool fills_rows_in_middle(const std::vector<TableRow> &rows, int top)
{
    int in = 0, out = 0;
    for (const TableRow &row : rows) {
        for (const auto &cell : row.cells) {
            if (cell.empty() || !cell.back().place.lines)
                continue;
            const int size = cell.back().size() * TWIPS_PER_POINT, space = space_above(cell, top),
                      below = top + row.height - cell.back().place.lastBaseline - size * BELOW_BASELINE / 100;
            ++(std::abs(space - below) < (space + below) / 2 + size / 4 ? in : out);
        }
        top += row.height;
    }
    return in > out;
}

int lines_in(const std::vector<TextParagraph> &cell)
{
    return std::accumulate(cell.begin(), cell.end(), 0, [](int lines, const TextParagraph &paragraph) {
        return lines + std::max(paragraph.place.lines, 1);
    });
}

// Typed rows stand nearer to each other than the document's fonts want it, and a row grows with its text.
int line_height_in(const TableRow &row, int size)
{
    constexpr int LOWEST = 70, SINGLE = 100;
    int most = 1;
    for (const auto &cell : row.cells)
        most = std::max(most, lines_in(cell));
    const int needed = most * size * TWIPS_PER_POINT * SINGLE_LINE / 100;
    return row.height ? std::clamp(row.height * SINGLE / std::max(needed, 1), LOWEST, SINGLE) : SINGLE;
}

std::vector<CellSpaces> spaces_in_columns(const std::vector<TableRow> &rows, int left)
{
    std::vector<CellSpaces> spaces;
    for (const TableRow &row : rows)
        spaces.resize(std::max(spaces.size(), row.cells.size()), {INT_MAX, INT_MAX});
    for (const TableRow &row : rows) {
        int edge = left;
        for (size_t i = 0; row.cells.size() == spaces.size() && i < std::min(row.cells.size(), row.widths.size());
             ++i) {
            const int start = std::exchange(edge, edge + row.widths[i]);
            for (const TextParagraph &paragraph : row.cells[i]) {
                if (!paragraph.place.lines)
                    continue;
                if (paragraph.alignment == RIGHT)
                    spaces[i].right = std::clamp(edge - paragraph.place.right, 0, spaces[i].right);
                else if (paragraph.alignment != CENTRE)
                    spaces[i].left = std::clamp(paragraph.place.left - start, 0, spaces[i].left);
            }
        }
    }
    for (auto &[before, behind] : spaces) {
        before = before == INT_MAX ? 0 : before;
        behind = behind == INT_MAX ? 0 : behind;
    }
    return spaces;
}
