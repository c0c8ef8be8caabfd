// The paper that a page was printed on, by its size.
#pragma once

#include "atm.h"

namespace icf {

struct Paper {
    bool landscape = false;
    int width = 0, height = 0; // as it lies, twips
};

// The smallest paper that holds a page of this size in twips; A4 when none does.
Paper find_paper(int width, int height);

// By its number in the host's output parameters.
Paper paper_of(int number, bool landscape);

constexpr int FITTING_PAPER = 19; // asks for one that all pages fit on

} // namespace icf
