// Which text is read before which.
//
// PutInReadingOrder (order_of_page.cpp) numbers the blocks of a page. What stands in a frame is ordered by itself
// (frames.cpp), and so is each card of a catalogue (rows_of_cards.cpp), the rest in columns: first it is found where these end
// (column_ends.cpp, sections.cpp, interruptions.cpp), then which of any two texts comes before the other (column_order.cpp).
// ReadOnInColumns looks once more, when all blocks are settled, at columns that run around inserts: there the sentences tell.
//
// OrderZones is for zones that a host or another engine made (zones.cpp). They have no words to ask, and an order of their
// own, in the files zone_….cpp.
#pragma once

#include <vector>

#include "DECOMP/page/page.h"

namespace decomp {

// ---- order_of_page.cpp ----
void PutInReadingOrder(Context &);
int BlockReadBefore(const Context &, const RECT &); // after which a text that has no block yet is read, -1 for none

// ---- flowing_order.cpp ----
void ReadOnInColumns(Context &);

// ---- frames.cpp, column_order.cpp, zone_columns.cpp ----
struct OrderPage {
    int pageWidth, pageHeight;
    int shortUnit; // a fifth of an inch
    int bandUnit;  // a quarter of an inch
    const std::vector<Alley> *alleys = nullptr;
    const std::vector<RECT> *interruptions = nullptr; // white and texts that columns go on behind
    bool oneBlock = false;                     // the parts of a block, which has neither running lines nor inserts
    const std::vector<RECT> *titles = nullptr; // at the upper edge of the sheet, which are no shadows
    const std::vector<RECT> *decks = nullptr;  // come before the columns that begin beside them
};
// Each sorts blocks into reading order and numbers them from 1.
void OrderWithFrames(std::vector<Block> &blocks, const OrderPage &);
void OrderInColumns(std::vector<Block> &blocks,
                    const OrderPage &); // a text of subKind BOX_TOP is a frame with what it holds
void OrderZones(std::vector<Block> &blocks, const OrderPage &); // drops what is absorbed

// ---- sections.cpp ----
// What stands above the end of a section is read before what stands below it, in every column.
struct SectionEnd {
    RECT line{};          // across the texts
    bool columns = false; // side by side above it and below it: an alley between them goes on
};
// `fifth` is a fifth of an inch, here and below.
std::vector<SectionEnd> EndsOfSections(const std::vector<RECT> &texts, const std::vector<RECT> &pictures, int fifth);

// ---- headed_columns.cpp ----
// A headline and the columns that it stands over though it is shorter than they are wide: nothing stands beside it, and they
// begin level below it. Empty for any other text. `texts` may hold pictures, too.
RECT HeadedColumns(const RECT &headline, const std::vector<RECT> &texts, int fifth);

// ---- interruptions.cpp ----
// Where columns pause and go on behind what stands across them, from the last lines above to the first ones below.
std::vector<RECT> FindInterruptions(const Context &, const std::vector<Block> &);

// ---- rows_of_cards.cpp ----
void OrderWithCards(std::vector<Block> &blocks, const std::vector<RECT> &cards, const OrderPage &);

// ---- text_flow.cpp ----
struct TextEnds { // how a text begins and ends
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

// ---- word_order.cpp ----
// How the words of a page follow each other when the blocks of a layout are read one after the other. Two layouts of a page are
// as good as one when it is the same, wherever the edges of their blocks lie.
class WordOrder {
public:
    // The words are in pixels of the page, of which `scale` make one of the target's.
    WordOrder(const Context &layout, const PageWords &words, double scale);

    // Hundredths of the text behind which another word is read, or that only one of the two reads at all.
    double difference(const WordOrder &other) const;
    int64_t read() const; // words, by their widths

private:
    std::vector<int> next_, widths_; // of the halves of the words, from row to row
};

} // namespace decomp
