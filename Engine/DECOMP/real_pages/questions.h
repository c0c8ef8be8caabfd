// Questions and their answers, each of several lines.
//
// Both begin anew on the same line, again and again, with white above them. A question is read to its end before its answer,
// so they are the cells of a table, whatever else stands on the page.
#pragma once

#include <vector>

#include "DECOMP/real_pages/column_pairs.h"

namespace decomp {

// Where they begin, from top to bottom; empty for other columns.
std::vector<int> QuestionsIn(const Context &, const ColumnPair &);

} // namespace decomp
