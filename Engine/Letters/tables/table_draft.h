// A table while it grows over the text of a region: its cells, and what text each of them holds.
//
// All places are those of the page; the CTable inside counts from its own corner. The reference of a cell is the index
// of its CellText, which tells what the tests on a finished table ask for.
#pragma once

#include <memory>

#include "Letters/tables/text_page.h"
#include "img.h"

namespace letters {

// Styles of splitters. The upper ones are gone once the table is done.
enum : uint8_t {
    ON_RULE = 0x01,
    CLOSING = 0x10,   // ends the table's body or its head
    SHORT_RULE = 0x20 // a ruling line lies there and does not span the table
};

struct CellText {
    int rightmost = -1, top = -1, lowest = -1; // blocks
    int lines = 0, letters = 0, alphabetic = 0, separators = 0;
    int unit = 0;             // mean of the blocks'
    int removedSplitters = 0; // by text that runs across columns
};

struct Row {
    int block;
    int open;                // blocks that reach this one's top, itself included
    int64_t heights, widths; // of these
};

struct Splitter {
    int at; // a height, or the x of one between columns
    uint8_t style;
};

class TableDraft {
public:
    TableDraft(const TextPage &page, const RECT &area);

    // ---- cells ----
    const std::vector<CELL_INFO> &cells() const { return table->Cells(); }
    int cell_at(int x, int y); // -1 outside
    int cell_of(const RECT &block) { return cell_at(block.left, (block.top + block.bottom) / 2); }
    RECT place_of(int cell) const;
    CellText *text_of(int cell); // null without text
    CellText &new_text(int cell);
    // Texts of cells that no block runs across, each once.
    std::vector<const CellText *> counted_texts() const;

    // ---- splitters: one pixel wide, and as long as the table unless cells are selected ----
    void select(const RECT &);
    void select_none() { table->EndSelection(); }
    bool split_across(int y, uint8_t style) { return split(false, y - area.top, style); }
    bool split_down(int x, uint8_t style) { return split(true, x - area.left, style); }
    std::vector<Splitter> rows_from_below();
    void resize(const RECT &); // the table, and its area

    // ---- places for splitters: table_rules.cpp ----
    enum Preference { LOWER, UPPER, MIDDLE };
    Splitter place_between(int top, int bottom, Preference); // at a ruling line, if there is one
    Splitter place_between_columns(int left, int right, const RECT &beside) const;
    void split_at_vertical_rules(bool onlyWhereTheyRun);
    enum Reach { ANY, SPANNING, PARTIAL };
    int split_at_horizontal_rules(int top, int bottom, Reach);
    bool spans(const Rule &, const RECT &, int slack) const;

    const TextPage &page;
    RECT area;   // of the table
    RECT text{}; // of the blocks that it holds
    std::unique_ptr<CTable> table;

    std::vector<Row> rows; // one for each block in the area, from the top
    size_t anchor = 0;     // the row where most text stands side by side
    int columns = 0;
    int64_t ruleCover = 0; // length of the vertical rules inside
    bool ruledGrid = false;
    int headEnd = 0;
    bool numbers = true; // some cells hold numbers

    const int columnGap, rowMargin; // an eighth and a sixteenth of an inch

private:
    bool draws_edge(const Rule &, bool vertical); // table_rules.cpp

    // table_draft.cpp
    bool split(bool vertical, int position, uint8_t style);
    static int32_t copy_text(void *draft, int32_t reference);

    std::vector<CellText> texts_;
};

// ---- the parts of the work; each answers false when there is no table ----
bool find_columns(TableDraft &);  // table_tests.cpp
bool lay_out_cells(TableDraft &); // cell_layout.cpp
void split_rows(TableDraft &);    // row_splits.cpp
bool is_plausible(TableDraft &);  // table_tests.cpp
bool has_leaders(const TableDraft &);
bool is_framed_text(const TableDraft &, const std::vector<RECT> &boxes);
bool is_too_sparse(TableDraft &);

} // namespace letters
