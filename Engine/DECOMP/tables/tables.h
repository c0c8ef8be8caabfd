// What is a table, and which are its cells.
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

// ---- ruled_neighbours.cpp ----
void PartNeighbourTables(Context &);

// ---- pictured_rows.cpp ----
std::vector<CellTable> TablesOfPicturedRows(const Context &);

// ---- open_tables.cpp ----
void FindOpenTables(Context &);

// ---- whole_lists.cpp ----
void KeepListsWhole(Context &); // and columns of contents, until
void ReleaseLists(Context &);

// ---- table_passes.cpp ----
void DemoteTables(Context &);      // those without ruling lines are text
void MarkGriddedBlocks(Context &); // Block::prev
ZOVERR RunTablePasses(Context &, bool oneZone, bool force);

} // namespace decomp
