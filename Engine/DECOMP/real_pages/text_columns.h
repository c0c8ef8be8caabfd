// A column of words and its lines.
#pragma once

#include <vector>

#include "DECOMP/real_pages/rows.h"

namespace decomp {

struct Column {
    RECT rect{};
    std::vector<RECT> lines;
    int inner = 0; // the widest white in it, where labels and their values are one column

    explicit Column(const Words &);
    int count() const { return int(lines.size()); }
    int pitch() const;       // from one line to the next
    int line_height() const; // of a usual line
    int mean_width() const;
    bool prose() const { return count() >= 4 && mostly_full(); }
    bool mostly_full() const; // half of the lines at least, but for the last one
};

} // namespace decomp
