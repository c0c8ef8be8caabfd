// The white around a drawing, up to the next text. All that stands in it belongs to a chart: names, numbers, legend.
#pragma once

#include "ATMTXT/drawings/ink_cells.h"
#include "ATMTXT/drawings/names.h"

namespace atm {

class Surroundings {
public:
    // `ink` is all that is printed, pale areas included. No chart reaches over `others`, as photographs, nor to one of the
    // `drawings` that text keeps apart from it.
    Surroundings(const Cells &ink, const Names &names, const std::vector<RECT> &drawings,
                 const std::vector<RECT> &others, int inch);

    // The drawing with what stands around it.
    RECT with(const RECT &drawing) const;
    bool is_free(const RECT &block) const; // of text and of `others`

private:
    struct Side;
    bool grow(RECT &block, const Side &side) const;

    Cells ink_;
    std::vector<RECT> drawings_{}, barred_{}, phrases_{}; // cells
    const int inch_;                                      // cells
};

} // namespace atm
