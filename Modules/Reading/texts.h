// From the ink of a zone to texts that can be read: what is no letter is taken out, and the rest stands in lines.
#pragma once

#include "around_text/around_text.h"
#include "lines/lines.h"
#include "print/zones.h"

namespace reading {

// A zone, or a column of a table.
struct Text {
    size_t job;
    bool isTable;
    const Bitmap *page; // with all that was taken out of the ink
    const Shades *shades;
    Ink ink;
    std::vector<Box> rules, removed; // underlines; they, the sides of cells and the dots of leaders
    std::vector<TextLine> lines;
    std::vector<Band> bands;
    std::vector<std::vector<ReadLine>> read; // for each band
};

// What is no letter, and is taken out of a zone before it is read.
struct Others {
    std::vector<Leader> leaders;
    std::vector<TickBox> boxes;
};

// Of all zones. `others` has one for each of them.
std::vector<Text> texts_of(const PageToRead &whole, const Manner &manner, std::vector<Others> &others);

// Some of its blobs, in shades of grey where the page has them.
Picture draw(const Text &text, std::span<const uint32_t> blobs);

// No text is in them.
bool is_crowd_of_specks(const Ink &ink, std::span<const uint32_t> blobs);

} // namespace reading
