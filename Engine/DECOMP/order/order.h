// Which text is read before which.
#pragma once

#include <vector>

#include "DECOMP/page/page.h"

namespace decomp {

// Sections of a page: what stands above the end of one is read before what stands below it, in every column.

struct SectionEnd {
    RECT line{};          // across the texts
    bool columns = false; // side by side above it and below it: an alley between them goes on
};

// `fifth` is a fifth of an inch.
std::vector<SectionEnd> EndsOfSections(const std::vector<RECT> &texts, const std::vector<RECT> &pictures, int fifth);

// A headline and the columns that it stands over though it is shorter than they are wide: nothing stands beside it, and they
// begin level below it. Empty for any other text. `texts` may hold pictures, too.
RECT HeadedColumns(const RECT &headline, const std::vector<RECT> &texts, int fifth);

// What stands across several columns may head the text below it, or merely interrupt columns that go on behind it: a quotation,
// an advertisement.

// Where columns pause, from the last lines above to the first ones below.
std::vector<RECT> FindInterruptions(const Context &, const std::vector<Block> &);

// How a text begins and ends, and how well it goes on in another.
//
// A sentence that breaks off at the end of a full line goes on with a small letter and without an indent; behind a short last
// line and a full stop a paragraph begins.

struct TextEnds {
    enum Fill { FULL, NEARLY_FULL, SHORT, UNKNOWN };
    enum Begin { CAPITAL, QUOTE, SMALL, INDENTED };

    Fill lastLine = UNKNOWN;
    Begin begin = CAPITAL; // or a tall small letter
    bool stop = false;     // at the end
};

TextEnds EndsOf(const Context &, const std::vector<RECT> &lines);

// Above 0 where one text goes on in the other more often than not: the logarithm of how much more often texts with these ends
// follow each other than stand elsewhere on a page.
double GoesOn(const TextEnds &, const TextEnds &next);

// How the words of a page follow each other when the blocks of a layout are read one after the other.
//
// Two layouts of a page are as good as one when it is the same, wherever the edges of their blocks lie.

class WordOrder {
public:
    // The words are in pixels of the page, of which `scale` make one of the target's.
    WordOrder(const Context &layout, const PageWords &words, double scale);

    // Hundredths of the text behind which another word is read, or that only one of the two reads at all.
    double difference(const WordOrder &other) const;

private:
    std::vector<int> next_, widths_; // of the halves of the words, from row to row
};

// ---- flowing_order.cpp ----
void ReadOnInColumns(Context &); // where they run around inserts

// ---- zone_columns.cpp ----
// Of a page, PutInReadingOrder orders what stands in each frame by itself (frames.cpp) and the rest in columns. There,
// it is found first where columns end (column_ends.cpp, sections.cpp), then which of any two texts comes before the other
// (column_order.cpp). Zones that a host or another engine made have an order of their own: DECOMP/order/zone_columns.cpp.
struct OrderPage {
    int pageWidth, pageHeight;
    int shortUnit; // a fifth of an inch
    int bandUnit;  // a quarter of an inch
    const std::vector<Alley> *alleys = nullptr;
    const std::vector<RECT> *interruptions = nullptr; // white and texts that columns go on behind
    bool oneBlock = false; // the parts of a block, which has neither running lines nor inserts
};
// Sorts the blocks of such zones into reading order and numbers them from 1; drops what is absorbed.
void OrderZones(std::vector<Block> &blocks, const OrderPage &);

// ---- column_order.cpp ----
// For the blocks of a page: column_order.cpp. A text of subKind BOX_TOP stands for a frame with what it holds.
void OrderInColumns(std::vector<Block> &blocks, const OrderPage &);

// ---- frames.cpp ----
// The same, with what stands in a frame read together: frames.cpp.
void OrderWithFrames(std::vector<Block> &blocks, const OrderPage &);

// ---- order_of_page.cpp ----
void PutInReadingOrder(Context &);
int BlockReadBefore(const Context &, const RECT &); // after which a text that has no block yet is read, -1 for none

} // namespace decomp
