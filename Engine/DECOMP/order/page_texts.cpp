// Advertisements and quotations interrupt columns, and a few words may stand over a headline: neither is part of a column.
#include "DECOMP/order/page_texts.h"

#include "DECOMP/order/order.h"

namespace decomp {

namespace {

constexpr int LEAST_HEIGHT = 12; // pixels at 300 dpi; what is lower is no text
constexpr int LONG_RULE = 10;    // fifths of an inch
constexpr int HIGH_LETTERS = 3;  // fifths of an inch: a line of a headline

// What copies show of a fold or of the lid in a corner of the sheet, and dust at its edges.
bool is_shadow(const RECT &r, const OrderPage &page)
{
    constexpr int NEAR = 10;     // a tenth of a fifth of an inch, to the edge
    constexpr int NARROWEST = 3; // fifths of an inch: what is as wide and as high may be the text of a cropped page
    const int near = page.shortUnit / NEAR;
    const bool atSide = r.left <= near || r.right >= page.pageWidth - near,
               atEnd = r.top <= near || r.bottom >= page.pageHeight - near;
    const auto [narrow, wide] = std::minmax({Width(r), Height(r)});
    if (page.titles &&
        std::any_of(page.titles->begin(), page.titles->end(), [&](const RECT &title) { return SameRect(title, r); }))
        return false;
    return (atSide && atEnd && narrow <= NARROWEST * page.shortUnit) || ((atSide || atEnd) && wide <= page.shortUnit);
}

} // namespace

PageTexts::PageTexts(const std::vector<Block> &blocks, const OrderPage &page)
    : slack(page.shortUnit / 4), shortUnit(page.shortUnit)
{
    const int lowest = std::min(LEAST_HEIGHT, shortUnit / 5);
    for (const Block &b : blocks) {
        if (IsHorizontalRule(b) && Width(b.rect) > LONG_RULE * shortUnit)
            rules.push_back(b.rect);
        const bool speck = !IsPicture(b) && Height(b.rect) < lowest;
        if (b.type == RULE || b.type == BOX || speck)
            continue;
        if (!page.oneBlock && !IsPicture(b) && is_shadow(b.rect, page))
            shadows.push_back(b);
        else
            (IsPicture(b) || b.type == CAPTION ? pictures : texts).push_back(b);
    }
    if (page.oneBlock)
        return;
    if (page.interruptions)
        interruptions = *page.interruptions;
    std::erase_if(rules, [&](const RECT &rule) { return is_interruption(rule); });
    const std::vector<Block> known = take(&PageTexts::interrupts);
    inserts = take(&PageTexts::is_insert);
    inserts.insert(inserts.end(), known.begin(), known.end());
    openings = take(&PageTexts::opens_headline);
}

std::vector<Block> PageTexts::take(bool (PageTexts::*is)(const Block &) const)
{
    std::vector<Block> taken, rest;
    for (const Block &b : texts)
        ((this->*is)(b) ? taken : rest).push_back(b);
    texts = std::move(rest);
    return taken;
}

bool PageTexts::across(const RECT &a, const RECT &b) const
{
    const int most = std::min({shortUnit, Width(a) / 4, Width(b) / 4}); // that two columns overlap
    return std::min(a.right, b.right) - std::max(a.left, b.left) > most;
}

bool PageTexts::introduces(const RECT &words, const RECT &headline) const
{
    const int gap = headline.top - words.bottom;
    return gap >= 0 && gap <= shortUnit && std::max(Height(words), Height(headline)) <= HIGH_LETTERS * shortUnit &&
           2 * Width(words) <= Width(headline) && Near(words.left, headline.left, shortUnit);
}

int PageTexts::white_between(int top, int bottom, const RECT &column) const
{
    int white = bottom - top;
    for (const std::vector<Block> *blocks : {&pictures, &inserts})
        for (const Block &b : *blocks)
            if (const int common = std::min(int(b.rect.bottom), bottom) - std::max(int(b.rect.top), top);
                across(b.rect, column) && common > 0)
                white -= common + shortUnit; // with the room around it
    return white;
}

bool PageTexts::opens_headline(const Block &words) const
{
    const RECT &w = words.rect;
    const auto opened = std::find_if(texts.begin(), texts.end(), [&](const Block &b) { return introduces(w, b.rect); });
    if (opened == texts.end())
        return false;
    const RECT above = {w.left, w.top - (opened->rect.top - w.bottom) - shortUnit, w.right, w.top};
    const auto shares_line = [&](const RECT &r) { // as a date on the right does
        return r.left >= w.right && OverlapDown(r, w) && Height(r) < 2 * Height(w) && across(r, opened->rect);
    };
    return std::none_of(texts.begin(), texts.end(),
                        [&](const Block &b) { return Overlap(b.rect, above) || shares_line(b.rect); });
}

bool PageTexts::stands_beside(const RECT &a, const RECT &b) const
{
    constexpr int CLOSE = 2; // fifths of an inch
    return 2 * (std::min(a.bottom, b.bottom) - std::max(a.top, b.top)) >= Height(b) &&
           std::max(a.left - b.right, b.left - a.right) < CLOSE * shortUnit;
}

bool PageTexts::interrupts(const Block &text) const { return is_interruption(text.rect); }

bool PageTexts::is_interruption(const RECT &r) const
{
    constexpr int COMMON = 75; // hundredths of the narrower one's width
    const int near = 2 * slack;
    return std::any_of(interruptions.begin(), interruptions.end(), [&](const RECT &pause) {
        const int common = std::min(pause.right, r.right) - std::max(pause.left, r.left);
        return 100 * common > COMMON * std::min(Width(pause), Width(r)) && r.top > pause.top - near &&
               r.bottom < pause.bottom + near;
    });
}

// A frame on which two columns end, or words between two columns that run around them.
bool PageTexts::is_insert(const Block &insert) const
{
    constexpr int HIGHEST = 8;      // fifths of an inch, without a frame
    constexpr int AROUND_FRAME = 3; // fifths of an inch: there is more room than around words
    const bool frame = insert.subKind == BOX_TOP;
    const RECT &r = insert.rect;
    std::vector<RECT> beside;
    for (const Block &t : texts)
        if (&t != &insert && stands_beside(t.rect, r) &&
            (t.rect.left < r.left - shortUnit || t.rect.right > r.right + shortUnit))
            beside.push_back(t.rect);
    if (beside.empty() || (!frame && Height(r) > HIGHEST * shortUnit))
        return false;
    const int near = frame ? AROUND_FRAME * shortUnit : shortUnit;
    const auto ends_at_rule = [&](const RECT &t) { // as the article above a headline does
        return std::any_of(rules.begin(), rules.end(), [&](const RECT &rule) {
            return OverlapAcross(rule, t) && OverlapAcross(rule, r) &&
                   rule.bottom > std::min(t.bottom, r.bottom) - slack && rule.top < std::max(t.top, r.top) + slack;
        });
    };
    const auto touches = [&](const RECT &t) {
        return across(t, r) && (Near(t.bottom, r.top, near) || Near(t.top, r.bottom, near)) &&
               (frame || !ends_at_rule(t));
    };
    const auto goes_around = [&](const RECT &column) { // narrower there, with one side where it was
        return std::any_of(beside.begin(), beside.end(), [&](const RECT &t) {
            return across(t, column) &&
                   (Near(t.left, column.left, shortUnit) || Near(t.right, column.right, shortUnit));
        });
    };
    for (const Block &left : texts)
        for (const Block &right : texts)
            if (const RECT &a = left.rect, &b = right.rect; a.right <= b.left + slack && OverlapDown(a, b) &&
                                                            touches(a) && touches(b) &&
                                                            (frame || (a.left < r.left - shortUnit && goes_around(a)) ||
                                                             (b.right > r.right + shortUnit && goes_around(b))))
                return true;
    return false;
}

} // namespace decomp
