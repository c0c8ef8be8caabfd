// A drawing grows at its four sides, over white that is no wider than between the parts of a chart, and never into text.
#include "ATMTXT/drawings/surroundings.h"

#include <algorithm>

#include "rects.h"

namespace atm {

namespace {

bool meets(const std::vector<RECT> &places, const RECT &area)
{
    return std::any_of(places.begin(), places.end(), [&](const RECT &place) { return Overlap(place, area); });
}

} // namespace

struct Surroundings::Side {
    int32_t RECT::*edge, RECT::*opposite;
    int step;
};

Surroundings::Surroundings(const Cells &ink, const Names &names, const std::vector<RECT> &drawings,
                           const std::vector<RECT> &others, int inch)
    : ink_(ink), inch_(inch)
{
    for (const RECT &drawing : drawings)
        drawings_.push_back(ink_.of_page(drawing));
    const auto fill = [&](const RECT &cells, Ink kind) {
        each_cell(Intersect(cells, ink_.all()), [&](int x, int y) { ink_.at(x, y) = kind; });
    };
    for (const RECT &name : names.names()) // print may be paler than the black-and-white page shows
        fill(ink_.of_page(name), Ink::FREE);
    for (const std::vector<RECT> *places : {&names.texts(), &others}) {
        for (const RECT &place : *places) {
            barred_.push_back(ink_.of_page(place));
            fill(Widened(barred_.back(), 1), Ink::NONE);
        }
    }
    for (const RECT &phrase : names.phrases())
        phrases_.push_back(ink_.of_page(phrase));
}

bool Surroundings::is_free(const RECT &block) const { return !meets(barred_, ink_.of_page(block)); }

// Captions stand farther from a chart than the names of its axes, are wider than it, or begin where it does.
bool Surroundings::grow(RECT &block, const Side &side) const
{
    constexpr int WIDEST_ACROSS = 1, WIDEST_DOWN_SHARE = 2, BEFORE_PHRASE_SHARE = 9; // inches, and parts of one
    const bool isAcross = side.edge == &RECT::left || side.edge == &RECT::right;
    const int widest = isAcross ? WIDEST_ACROSS * inch_ : inch_ / WIDEST_DOWN_SHARE;
    const auto is_apart = [&](const RECT &other) { // text stands between them
        return !Overlap(other, block) && meets(barred_, Hull(other, block));
    };
    const auto is_caption = [&](const RECT &phrase) {
        return !isAcross && (phrase.left <= block.left + 1 || phrase.right > block.right + 1);
    };
    RECT next = block;
    bool grown = false;
    for (int white = 0; white <= widest; ++white) {
        RECT line = next;
        line.*side.opposite = next.*side.edge;
        next.*side.edge += side.step;
        line.*side.edge = next.*side.edge;
        const bool isClose = isAcross || BEFORE_PHRASE_SHARE * white <= inch_;
        if (!Contains(ink_.all(), line) || meets(barred_, line) ||
            std::any_of(drawings_.begin(), drawings_.end(),
                        [&](const RECT &other) { return Overlap(other, line) && is_apart(other); }) ||
            std::any_of(phrases_.begin(), phrases_.end(),
                        [&](const RECT &phrase) { return Overlap(phrase, line) && (!isClose || is_caption(phrase)); }))
            break;
        if (ink_.has_ink(line)) {
            block = next;
            grown = true;
            white = -1;
        }
    }
    return grown;
}

RECT Surroundings::with(const RECT &drawing) const
{
    constexpr Side SIDES[] = {{&RECT::left, &RECT::right, -1},
                              {&RECT::right, &RECT::left, 1},
                              {&RECT::top, &RECT::bottom, -1},
                              {&RECT::bottom, &RECT::top, 1}};
    RECT block = ink_.of_page(drawing);
    for (bool grows = true; grows;) {
        grows = false;
        for (const Side &side : SIDES)
            grows |= grow(block, side);
    }
    return Hull(drawing, ink_.on_page(block));
}

} // namespace atm
