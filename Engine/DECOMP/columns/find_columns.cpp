// From the words of a page to what stands side by side on it. Each search adds to Context::alleys or Context::areas, and knows
// what those before it have found.
#include "DECOMP/columns/searches.h"

namespace decomp {

namespace {

constexpr Step SEARCHES[] = {
    // white that parts texts
    STEP(FindAlleys),             // columns of prose
    STEP(FindAlleysBetweenRules), // tables side by side, each under lines of its own
    STEP(FindSidesOfPanels), // text on a tall dark panel and text beside it, though the steps see both black on white
    STEP(FindAlleysAtFolds), // the pages of a leaflet
    STEP(FindSideColumns),   // rows of labels and a column beside them that is read for itself
    STEP(FindLists),         // lists of the same columns, as names, streets and telephone numbers; each is read across
    STEP(FindAlleysOfIndexes), // columns of one width whose lines end in numbers
    STEP(FindQuotations),      // large lines across an alley's place
    STEP(FindTextBoxes),       // in frames that other text runs around

    // all other columns side by side
    STEP(DecideColumnPairs), // alleys where they are read down, areas where they are read across
    STEP(FindAlleysInForms), // single lines far apart, where nothing else is known yet

    // lists and tables
    STEP(FindFigures), STEP(FindPrices), STEP(FindAnswers), STEP(FindTerms), STEP(FindContents), STEP(FindStatements),
    STEP(FindCentredCells), STEP(FindRowsAroundLines), STEP(FindTablesBelowHeads),
    STEP(EndAlleysAtTables), // and go on below them
};

} // namespace

std::span<const Step> ColumnSearches() { return SEARCHES; }

void FindColumns(Context &c) { RunSteps(c, SEARCHES); }

} // namespace decomp
