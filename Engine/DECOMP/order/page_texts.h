// The texts of a page that is to be put in order, and how they lie to each other.
#pragma once

#include "DECOMP/order/order.h"

namespace decomp {

struct PageTexts {
    PageTexts(const std::vector<Block> &, const OrderPage &);

    // Blocks may touch, and lie in each other's way by a little.
    bool across(const RECT &a, const RECT &b) const;
    // Whether words are a few over a headline: low, close to it, and apart from the text above them.
    bool introduces(const RECT &words, const RECT &headline) const;
    // Where columns pause and go on.
    bool is_interruption(const RECT &) const;
    // From one row to another in a column, without the pictures and quotations that interrupt it.
    int white_between(int top, int bottom, const RECT &column) const;

    const int slack, shortUnit; // a twentieth and a fifth of an inch
    std::vector<Block> texts, pictures;
    std::vector<Block> shadows;  // at the edges of the sheet; they part no columns, and come last
    std::vector<Block> inserts;  // advertisements and quotations that interrupt columns
    std::vector<Block> openings; // a few words over a headline
    std::vector<RECT> rules;     // over more than two inches
    std::vector<RECT> interruptions;

private:
    std::vector<Block> take(bool (PageTexts::*is)(const Block &) const);
    bool interrupts(const Block &) const;
    bool is_insert(const Block &) const;
    bool opens_headline(const Block &) const;
    bool stands_beside(const RECT &, const RECT &) const;
};

// Lines across which no column goes on: column_ends.cpp. The folds of a sheet are added to the alleys.
std::vector<RECT> FindEndsOfColumns(const PageTexts &, const OrderPage &, std::vector<Alley> &);

} // namespace decomp
