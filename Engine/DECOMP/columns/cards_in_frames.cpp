// Cards side by side and below each other whose frames touch, or nearly do, as catalogue cards, labels and vouchers have them.
//
// Ruling lines are found as if they went over the whole sheet, and look like those of a table. A table's cells hold a line or
// two, and ruled_tables.cpp knows it; what it has left is read card by card.
#include <array>

#include "DECOMP/columns/searches.h"
#include "Ground/stop_point.h"
#include "IMG/image_calls.h"
#include "qvkit/kernels.h"

namespace decomp {

namespace {

constexpr int NEAR = 20; // a twentieth of an inch by which lines may miss each other
constexpr int GAP = 1;   // inches at most between two frames

class Frames {
public:
    explicit Frames(const Context &c) : c_(c), near_(c.unit / NEAR), gap_(c.unit / GAP) {}

    std::vector<RECT> cards() const
    {
        std::vector<RECT> frames;
        for (const RuleLine &top : c_.horizontalRules) {
            stop_point();
            add_below(top, frames);
        }
        std::vector<Row> rows = level(std::move(frames));
        std::vector<RECT> cards;
        for (const Row &row : rows)
            if (std::any_of(rows.begin(), rows.end(),
                            [&](const Row &other) { return follows(row, other) || follows(other, row); }))
                cards.insert(cards.end(), row.begin(), row.end());
        return cards;
    }

private:
    using Row = std::vector<RECT>; // from left to right

    // Two and more that begin and end level. Those of columns do so by chance, but hardly once more further down.
    std::vector<Row> level(std::vector<RECT> frames) const
    {
        std::sort(frames.begin(), frames.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
        std::vector<Row> rows;
        for (const RECT &frame : frames) {
            const auto row = std::find_if(rows.begin(), rows.end(), [&](const Row &r) {
                return Near(r[0].top, frame.top, near_) && Near(r[0].bottom, frame.bottom, near_);
            });
            (row == rows.end() ? rows.emplace_back() : *row).push_back(frame);
        }
        std::erase_if(rows, [](const Row &row) { return row.size() < 2; });
        for (Row &row : rows)
            std::sort(row.begin(), row.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
        return rows;
    }

    // Close below, card by card.
    bool follows(const Row &lower, const Row &upper) const
    {
        return std::count_if(lower.begin(), lower.end(), [&](const RECT &card) {
                   return std::any_of(upper.begin(), upper.end(), [&](const RECT &above) {
                       return Near(above.left, card.left, near_) && Near(above.right, card.right, near_) &&
                              card.top > above.bottom && card.top - above.bottom < gap_;
                   });
               }) > 1;
    }

    // Between neighbouring upright lines that begin at this one, or cross it.
    void add_below(const RuleLine &top, std::vector<RECT> &frames) const
    {
        constexpr int LEAST = 2; // half an inch, of a card
        std::vector<const RuleLine *> sides;
        for (const RuleLine &v : c_.verticalRules)
            if (v.y1 < top.y + near_ && v.y2 > top.y + c_.unit / LEAST && v.x > top.x1 - near_ && v.x < top.x2 + near_)
                sides.push_back(&v);
        std::sort(sides.begin(), sides.end(), [](const RuleLine *a, const RuleLine *b) { return a->x < b->x; });
        for (size_t i = 1; i < sides.size(); ++i) {
            const RuleLine &left = *sides[i - 1], &right = *sides[i];
            const RuleLine *bottom = line_below(top, left.x, right.x);
            if (!bottom || right.x - left.x < c_.unit / LEAST || bottom->y - top.y < c_.unit / LEAST ||
                std::min(left.y2, right.y2) < bottom->y - near_)
                continue;
            const auto half = [](const RuleLine &r) { return r.thickness / 2 + 1; };
            frames.push_back({std::max(left.x1, left.x2) + half(left), std::max(top.y1, top.y2) + half(top),
                              std::min(right.x1, right.x2) - half(right),
                              std::min(bottom->y1, bottom->y2) - half(*bottom)});
        }
    }

    const RuleLine *line_below(const RuleLine &top, int left, int right) const
    {
        const RuleLine *found = nullptr;
        for (const RuleLine &h : c_.horizontalRules)
            if (h.y > top.y && h.x1 < left + near_ && h.x2 > right - near_ && (!found || h.y < found->y))
                found = &h;
        return found;
    }

    const Context &c_;
    const int near_, gap_;
};

// Whether white parts the frames of two neighbours: the cells of a table share their lines, or have them close together.
bool are_framed_apart(const BitmapView &page, const Context &c, const RECT &left, const RECT &right)
{
    constexpr int LEAST = 40; // a fortieth of an inch
    const int near = c.unit / NEAR, from = left.right - near, end = right.left + near;
    int apart = 0, rows = 0;
    for (int y = std::max(left.top, right.top) + near; y < std::min(left.bottom, right.bottom) - near; y += near) {
        std::array<RUN, 16> runs;
        const int count = GetLineRuns(page.line(y), runs.data(), int(runs.size()), from, end);
        ++rows;
        apart += count > 1 && LEAST * (runs[size_t(count) - 1].start - runs[0].end) > c.unit;
    }
    return 2 * apart > rows;
}

// Cards side by side in one table are its cells, unless each has a frame of its own and there is nothing else in it.
bool are_cells(const Context &c, const RECT &table, const std::vector<RECT> &cards)
{
    constexpr int ALL = 80; // hundredths of the table
    std::vector<RECT> inside;
    std::copy_if(cards.begin(), cards.end(), std::back_inserter(inside),
                 [&](const RECT &card) { return Overlap(table, card); });
    int64_t area = 0;
    bool beside = false, apart = true;
    const LockedPixels page(c.image);
    for (size_t i = 0; i < inside.size(); ++i) {
        area += Area(inside[i]);
        if (i && OverlapDown(inside[i - 1], inside[i]) && !OverlapAcross(inside[i - 1], inside[i])) {
            beside = true;
            apart = apart && are_framed_apart(page, c, inside[i - 1], inside[i]);
        }
    }
    return beside && !(apart && 100 * area > ALL * Area(table));
}

} // namespace

void FindFramedCards(Context &c)
{
    std::vector<RECT> cards = Frames(c).cards();
    for (int i = 0; i < c.blockCount; ++i)
        if (const RECT &table = c.blocks[i].rect; c.blocks[i].active == GRIDDED && are_cells(c, table, cards))
            std::erase_if(cards, [&](const RECT &card) { return Overlap(table, card); });
    DropBlocks(c, [&](const Block &b) { // tables of one column
        return b.active == GRIDDED &&
               std::any_of(cards.begin(), cards.end(), [&](const RECT &card) { return Overlap(b.rect, card); });
    });
    SetAreas(c, CARDS, cards);
}

} // namespace decomp
