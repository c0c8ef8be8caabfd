// Columns that stand side by side, and how they are read.
//
// They are found from the words of the page alone (page_words.h), before anything is joined, so they do not change with the
// blocks of a scan: words with white between them that runs down over two rows and more.
#pragma once

#include <vector>

#include "DECOMP/real_pages/read_across.h"

namespace decomp {

struct Context;

struct ColumnPair {
    Column left, right;
    PairMeasures measures{}; // what the rule is asked with, and learns from
    float across = 0;        // its answer
};

// Finds all pairs of the page (Context::pairs) and asks of each whether it is read across (read_across.h). Where that is
// sure, its rows are among Context::readAcross, or the white between the two is an alley. What is left open the later steps
// decide.
void DecideColumnPairs(Context &);

// The white between two columns that are read down, as far as it reaches above and below them: column_white.cpp.
RECT WhiteBetween(const Context &, const ColumnPair &);

} // namespace decomp
