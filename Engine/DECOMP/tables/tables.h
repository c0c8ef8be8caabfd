// What is a table, and which are its cells.
//
// Tables come from ruling lines (ruled_tables.cpp), from lines that lie across only and from what the words of the page have told
// (open_tables.cpp), and from rows of words that leave the same gaps free (tables_of_words.cpp). Then every block that is large
// enough is tried as one (table_passes.cpp): ruling lines give cells (cells_of_rules.cpp), white gaps between the words columns
// (table_columns.cpp), lines of words rows (table_rows.cpp), and both cut what the ruling lines left whole (table_structure.cpp).
//
// A rule about what a column holds, as figures or dates, stands beside columns_of_figures.cpp, and FindColumnGaps asks it; one
// about rows beside rows_around_figures.cpp, for SplitTableRows.
//
// What only the words of the whole page show is found before all this, by the searches in the room of columns (columns/searches.h):
// ledgers and payrolls (tables_of_figures.cpp), timetables, orders and others whose cells hold several lines (centred_cells.cpp,
// rows_around_lines.cpp), lists.
#pragma once

#include "DECOMP/page/page.h"

namespace decomp {

// ---- text_beside_tables.cpp ----
bool TableNeighbourCuts(Context &); // true when a table was rebuilt

// ---- tables_of_words.cpp ----
void TablesFromWords(Context &);

// ---- tables_of_questions.cpp ----
void TablesOfQuestions(Context &);

// ---- ruled_tables.cpp ----
void TakeRuledTables(Context &);  // leading blocks, unless the only one is text in columns
void MergeRuledBlocks(Context &); // text between the same rules is one block

// ---- open_tables.cpp ----
void FindOpenTables(Context &);

// ---- whole_lists.cpp ----
void KeepListsWhole(Context &); // and columns of contents, until
void ReleaseLists(Context &);

// ---- table_passes.cpp ----
void DemoteTables(Context &);      // those without ruling lines are text
void MarkGriddedBlocks(Context &); // Block::gridded
ZOVERR RunTablePasses(Context &, bool oneZone, bool force);

} // namespace decomp
