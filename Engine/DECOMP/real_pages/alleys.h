// Alleys: white that runs down between two columns of prose.
//
// They are found once, from the words of the page, before anything is smeared or joined, and no step closes one again:
// smearing leaves them white, no table from words lies across one, and a block that still does is cut there. How many
// rounds of smearing a page takes differs from scan to scan; where its lines end does not.
#pragma once

#include <vector>

#include "rects.h"

namespace decomp {

struct Context;
class ReducedBitmap;

struct Alley {
    RECT rect{};
    int wordHeight = 0;   // beside it
    bool sideBar = false; // which ends without the column beside it
    bool sparse = false;  // single lines stand beside it, far apart: one on either side is enough to be cut
};

std::vector<Alley> FindAlleys(const Context &); // from Context::words

// Between tables that stand side by side, each under lines of its own: ruled_alleys.cpp.
std::vector<Alley> AlleysBetweenRules(const Context &);

// Between boxes with text that stand side by side, as in a diagram: there, too.
std::vector<Alley> AlleysBetweenBoxes(const Context &); // that ruling lines form
std::vector<Alley> AlleysBetweenBoxes(const Context &, std::vector<RECT> boxes);

// Of two columns that quotations or pictures interrupt, where only a few lines stand between these: alleys_in_line.cpp.
std::vector<Alley> AlleysInLine(const Context &);

// Of two columns of single lines far apart, as a form has them, where nothing else is known yet: sparse_columns.cpp.
std::vector<Alley> AlleysBetweenSparseColumns(const Context &);

// Text on a tall dark panel and text beside it never belong together, though the steps see both black on white.
std::vector<Alley> SidesOfPanels(const Context &);

// The tables that stand across both columns beside an alley, and its parts above and below them: tables_across.cpp.
std::vector<RECT> TablesAcross(const Context &, const RECT &alley);
std::vector<RECT> WithoutTablesAcross(const Context &, const RECT &alley);

// The white at the folds of a leaflet: fold_alleys.cpp.
std::vector<Alley> AlleysAtFolds(const Context &);

// As far as text goes on beside it on both sides.
RECT WithWhiteAboveAndBelow(const Context &, const RECT &strip);

// One that is known in part becomes longer.
void AddAlley(std::vector<Alley> &, const Alley &);

// The longest alley with a third of an inch of the rectangle on either side. Null for none.
const Alley *AlleyAcross(const Context &, const RECT &);

void KeepAlleysWhite(const Context &, ReducedBitmap &);

} // namespace decomp
