// The lines between the rows of a table.
//
// Thin or grey lines break up in a scan, and only pieces of them were found, now here, now there. Pieces that always lie in the same
// columns are meant to be there: above a sum, for instance.

#include <algorithm>
#include <set>

#include "atm.h"
#include "rules.h"
#include "tables/table_columns.h"

namespace {

using Columns = std::vector<bool>; // whether a line runs along each

// What was found along the upper or lower edges of a row's cells.
void collect(const TableRow &row, ATM_RULE side, const TableColumns &columns, Columns &found)
{
    int edge = 0;
    for (size_t i = 0; i < std::min(row.rules.size(), row.widths.size()); ++i) {
        const size_t from = columns.up_to(edge), to = columns.up_to(edge += row.widths[i]);
        if (row.rules[i] & side)
            std::fill(found.begin() + std::ptrdiff_t(std::min(from, to)), found.begin() + std::ptrdiff_t(to), true);
    }
}

void draw(TableRow &row, ATM_RULE side)
{
    for (int &rules : row.rules)
        rules |= side;
}

} // namespace

void mend_row_lines(std::vector<TableRow> &rows)
{
    const TableColumns columns(rows);
    std::vector<Columns> lines(rows.size() + 1, Columns(columns.count()));
    for (size_t row = 0; row < rows.size(); ++row) {
        collect(rows[row], ATM_RULE_TOP, columns, lines[row]);
        collect(rows[row], ATM_RULE_BOTTOM, columns, lines[row + 1]);
    }
    const auto found = [](const Columns &line) { return std::count(line.begin(), line.end(), true); };
    std::set<Columns> pieces;
    size_t some = 0;
    for (const Columns &line : lines) {
        some += found(line) > 0;
        if (found(line) > 0 && size_t(found(line)) < line.size())
            pieces.insert(line);
    }
    if (pieces.size() < 2)
        return;
    for (size_t i = 0; i < lines.size(); ++i) {
        const bool edge = i == 0 || i == rows.size();
        if (!found(lines[i]) && (edge || 2 * some <= lines.size()))
            continue;
        if (i < rows.size())
            draw(rows[i], ATM_RULE_TOP);
        if (i > 0)
            draw(rows[i - 1], ATM_RULE_BOTTOM);
    }
}
