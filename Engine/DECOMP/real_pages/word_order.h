// How the words of a page follow each other when the blocks of a layout are read one after the other.
//
// Two layouts of a page are as good as one when it is the same, wherever the edges of their blocks lie.
#pragma once

#include <vector>

#include "DECOMP/context.h"

namespace decomp {

class WordOrder {
public:
    // The words are in pixels of the page, of which `scale` make one of the target's.
    WordOrder(const Context &layout, const PageWords &words, double scale);

    // Hundredths of the text behind which another word is read, or that only one of the two reads at all.
    double difference(const WordOrder &other) const;

private:
    std::vector<int> next_, widths_; // of the halves of the words, from row to row
};

} // namespace decomp
