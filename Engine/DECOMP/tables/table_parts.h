// What the searches for tables ask each other.
#pragma once

#include <optional>

#include "DECOMP/ink/ink.h"
#include "DECOMP/tables/tables.h"

class CTable;

namespace decomp {

void PartNeighbourTables(Context &);                          // ruled_neighbours.cpp
std::vector<KnownArea> TablesOfPicturedRows(const Context &); // pictured_rows.cpp

// Width of a ruling line as tables have it.
uint8_t BorderWidth(const Context &, const RuleWay &, int thickness);

// The block is a table of one cell. False when memory is short.
bool AddCells(Context &, Block &);

// Cuts the block's table along the marked rules. The number of cells, 0 when too many rules do not fit.
int BuildRuleCells(Context &, const Block &);

// Words in and close around a block, by their tops.
std::vector<RECT> WordsAround(const Context &, const RECT &block);

struct ColumnGap {
    int left, right;
};
struct ColumnGaps {
    std::vector<ColumnGap> gaps; // from left to right, in page pixels
    bool table = false;
    std::vector<int> textColumns; // where columns of prose are to be cut
};
ColumnGaps FindColumnGaps(const Context &, const Block &, const std::vector<RECT> &words);
// Those that the rows of a table leave free and its head as well, when it has a word or more for each column: columns_of_head.cpp.
std::vector<ColumnGap> GapsBelowHead(const Context &, const Block &, const std::vector<RECT> &words);
// Between figures in most rows, where nothing else has told them: columns_of_figures.cpp.
void AddGapsBetweenFigures(const Block &, const std::vector<RECT> &words, std::vector<ColumnGap> &);
// Cuts the block's table where a line of words begins a row: table_rows.cpp.
void SplitTableRows(const Context &, const Block &, const std::vector<RECT> &words, const std::vector<ColumnGap> &);
// Where the rows begin whose names have their figures halfway down; empty for other tables: rows_around_figures.cpp.
std::vector<int> RowsAroundFigures(const Block &, const std::vector<RECT> &words, const std::vector<ColumnGap> &);
// Dots between two words of a line, as they lead to page numbers and prices.
bool HasLeader(const Context &, const RECT &space);

// The middle between two lines on one level, when each text of an area stands above or below one of them: the heads of
// two tables that stand side by side. -1 for none. text_beside_tables.cpp
int BetweenHeads(const Context &, const RECT &area, const std::vector<RECT> &texts);

// Where other text begins below a table or ends above it, in the rows of some blocks. Nothing when they belong together.
// DECOMP/tables/table_ends.cpp
struct TableEnd {
    int y;         // of the lower part
    bool below;    // the table, else above it
    int other = 0; // where another table begins, behind its heading; 0 for none
};
std::optional<TableEnd> FindTableEnd(const Context &, const std::vector<int> &blocks);

// Whether rows that are surely read across take most of an area's width: then all of it is read so. whole_lists.cpp
bool IsTakenByRows(const Context &, const RECT &area);

// Gives the block a table, or refines the one that it has, by the words in it. Without `allowed` only what looks like
// a table becomes one.
ZOVERR AnalyseBlockTable(Context &, Block &, bool allowed);

} // namespace decomp
