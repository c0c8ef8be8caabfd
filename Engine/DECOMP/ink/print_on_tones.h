// Lines of print on what is toned all over: then it is a shaded box or a panel, and no photograph.
#pragma once

#include "DECOMP/ink/shade_cells.h"
#include "DECOMP/page/page.h"

namespace decomp {

// A page in shades.
struct ShadedPage {
    CImage *page;
    double scale; // of Context::image
    bool isDots;  // the shades are those of dots in black and white
};

// `cells`: of the page's shades, where the area is.
bool HoldsPrint(const Context &, const ShadedPage &, const RECT &area, const ShadeCells &, const RECT &cells);

// A soft shade beside a photograph may reach into a line of text, whose letters no edge cuts. What is left of the photograph then;
// empty when that is less than half: the shade was all.
RECT WithoutCutLines(const Context &, const ShadedPage &, const RECT &photograph);

} // namespace decomp
