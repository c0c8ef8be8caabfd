#pragma once

#include "document.h"

// The columns of a table: their right edges. Rows may join some of them into one cell.
class TableColumns {
public:
    explicit TableColumns(const std::vector<TableRow> &rows);
    size_t count() const { return edges_.size(); }
    // Of those that end at or left of an edge.
    size_t up_to(int edge) const;
    const std::vector<int> &edges() const { return edges_; } // twips

private:
    std::vector<int> edges_;
};
