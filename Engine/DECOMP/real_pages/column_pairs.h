// Columns that stand side by side, and how they are read.
//
// They are found from the words of the page alone (page_words.h), before anything is joined, so they do not change with the
// blocks of a scan: words with white between them that runs down over two rows and more.
#pragma once

#include <vector>

#include "DECOMP/real_pages/text_columns.h"

namespace decomp {

struct Context;

struct ColumnPair {
    Column left, right;
    float across = 0; // read_across.h

    int white() const { return right.rect.left - left.rect.right; }
    RECT area() const { return Hull(left.rect, right.rect); }
};

// The narrowest white first: labels that are read with their values are one column for what stands beside them.
std::vector<ColumnPair> JudgeColumnPairs(const Context &);

// How two columns of a block are read: as the page's columns there are, else as the rule tells. Above 0 across.
float HowRead(const Context &, const Column &left, const Column &right);

// Where a pair is read across, its rows are among Context::rows, else the white between the two is an alley.
void DecideColumnPairs(Context &);

} // namespace decomp
