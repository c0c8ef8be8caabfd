// How wide the cells of a table are in a document, and the letters in them.
#pragma once

#include <climits>

#include "table_columns.h"

class FittedTable {
public:
    static constexpr int CELL_GAP = 70; // between a cell's edge and its text, twips

    // No wider than `room`, twips: where it has to be, its letters are smaller.
    explicit FittedTable(const TextBlock &block, int room = INT_MAX);

    // Right edges of a row's cells. Those of one column differ a little from row to row on a scanned page.
    std::vector<int> edges(const TableRow &row) const;

    // One for all: sizes of single numbers are hard to measure.
    int size() const { return size_; }
    bool has_smaller_letters() const { return hasSmallerLetters_; } // than on the page

    // What a cell of that width has left beside its widest text.
    int spare_room(const std::vector<TextParagraph> &cell, int cellWidth) const;

    // Of a paragraph in a cell of that width, so that it takes as many lines as on the page; per cent.
    int letter_width(const TextParagraph &paragraph, int cellWidth) const;

    // Of a row, which grows with its text; twips.
    int height(const TableRow &row) const;

private:
    void fit(const TextBlock &block, int room);

    const TableColumns columns_;
    const int letterWidth_;
    int size_;
    bool hasSmallerLetters_ = false;
    std::vector<int> common_; // the right edges of the columns
};
