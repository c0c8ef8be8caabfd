#include "table_columns.h"

#include <algorithm>
#include <cstdlib>

namespace {

bool same_edge(int a, int b) { return std::abs(a - b) < 100; } // twips

} // namespace

TableColumns::TableColumns(const std::vector<TableRow> &rows)
{
    for (const TableRow &row : rows) {
        int edge = 0;
        for (int width : row.widths)
            edges_.push_back(edge += width);
    }
    std::sort(edges_.begin(), edges_.end());
    edges_.erase(std::unique(edges_.begin(), edges_.end(), same_edge), edges_.end());
}

size_t TableColumns::up_to(int edge) const
{
    return size_t(std::count_if(edges_.begin(), edges_.end(), [=](int e) { return e < edge || same_edge(e, edge); }));
}
