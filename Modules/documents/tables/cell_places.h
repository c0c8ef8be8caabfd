// Where the text of a table's cells stands on the page, for documents that look like it. All lengths are twips.
#pragma once

#include "document.h"

// Whether most cells of a table have their text in the middle of their row. The table begins at `top`.
bool fills_rows_in_middle(const std::vector<TableRow> &rows, int top);

// Between the upper edge of a row, which is at `top`, and the text of a cell; 0 unknown.
int space_above(const std::vector<TextParagraph> &cell, int top);

int lines_in(const std::vector<TextParagraph> &cell);

// Of the lines of a row that is as high as on the page, per cent of single ones of that size in points.
int line_height_in(const TableRow &row, int size);

// How far the text of a column's cells stands from their edges, where it stands on that side.
struct CellSpaces {
    int left, right;
    bool operator==(const CellSpaces &) const = default;
};

// Of each column of a table that begins at `left`. Rows that join columns have no part in it.
std::vector<CellSpaces> spaces_in_columns(const std::vector<TableRow> &rows, int left);
