// Columns inside a block, as an advertisement has them between its headline and its coupon.
//
// Set close together, they were joined by the smearing. Their gutter shows all the same: white over many lines, with
// text on both sides. The block falls into what stands above the gutter, left and right of it, and below, and each part
// may hold a gutter again. This runs on blocks in reading order, so the parts are read in the place of the block.
//
// Shorter blocks may be texts side by side as well: side_by_side.cpp.
#include <climits>

#include "DECOMP/columns/columns.h"
#include "DECOMP/order/order.h"
#include "DECOMP/texts/texts.h"
#include "Ground/stop_point.h"
#include "img.h"

namespace decomp {

namespace {

// Cuts a rectangle of the reduced page, on which pictures are white.
class Divider {
public:
    explicit Divider(const Context &context) : c_(context), ux_(c_.unit / c_.reduceX), uy_(c_.unit / c_.reduceY) {}

    // The parts of a block in reading order; one when it is whole.
    std::vector<RECT> parts_of(const Block &b)
    {
        divide(Intersect(reduced(b.rect), c_.reduced.rect()));
        return std::move(parts_);
    }

private:
    bool ink(int x, int y) const { return c_.reduced.row(y)[x / 8] & 0x80 >> x % 8; }
    int row_ink(const RECT &area, int y) const { return CountInk(c_.reduced, {area.left, y, area.right, y + 1}); }
    RECT reduced(const RECT &r) const
    {
        return {r.left / c_.reduceX, r.top / c_.reduceY, (r.right + c_.reduceX - 1) / c_.reduceX,
                (r.bottom + c_.reduceY - 1) / c_.reduceY};
    }

    void divide(const RECT &area)
    {
        const RECT gutter = find_gutter(area);
        if (Empty(gutter) || parts_figures_from_names(area, gutter))
            return add_rows(area);
        const int slack = uy_ / 12; // letters reach into the next line
        const int top = gutter.top == area.top ? area.top : lightest_row(area, gutter.top, 0, slack);
        const int bottom = gutter.bottom == area.bottom ? area.bottom : lightest_row(area, gutter.bottom, slack, 0);
        divided_ = true;
        divide({area.left, area.top, area.right, top});
        add_column({area.left, top, gutter.left, bottom});
        add_column({gutter.right, top, area.right, bottom});
        divide({area.left, bottom, area.right, area.bottom});
    }

    bool parts_figures_from_names(const RECT &area, const RECT &gutter) const
    {
        enum Kind { WORDS, FIGURES_OR_CAPITALS, AMOUNTS };
        const auto kind_of = [&](const RECT &side) {
            const Column column(c_.words.in(ToPage(c_, side)));
            if (column.lines.empty() || !AreFigures(c_, column))
                return WORDS;
            return HavePoints(CountLetters(c_, column)) ? AMOUNTS : FIGURES_OR_CAPITALS;
        };
        return kind_of({area.left, gutter.top, gutter.left, gutter.bottom}) !=
               kind_of({gutter.right, gutter.top, area.right, gutter.bottom});
    }

    // Text over the whole width, without the frame around it. Large letters may be no ink of the reduced page, so no
    // more than the width of a frame is cut off.
    void add_rows(const RECT &area)
    {
        const int dashes = uy_ / 18, frame = ux_ / 6; // height of a dashed line, width of a frame
        RECT text = with_stops(without_margins(area), area);
        if (Height(text) <= dashes)
            return;
        if (text.left - area.left > frame)
            text.left = area.left;
        if (area.right - text.right > frame)
            text.right = area.right;
        parts_.push_back(ToPage(c_, text));
    }

    // Full stops and commas are no ink of the reduced page.
    RECT with_stops(const RECT &text, const RECT &area) const
    {
        const int stop = ux_ / 30;
        return Intersect(Widened(text, stop, 0), area);
    }

    // ---- gutters ----

    // The highest white strip with text on either side.
    RECT find_gutter(const RECT &area) const
    {
        constexpr int LOWEST = 75; // hundredths of an inch
        // Two words stand as far apart, but not in many lines.
        const int wide = std::max(ux_ / 18, c_.words.least_gutter() / c_.reduceX);
        std::vector<int> height(size_t(std::max(Width(area), 0))); // of the strip that ends in this row
        int highest = uy_ * LOWEST / 100;
        RECT best{};
        for (int y = area.top; y <= area.bottom; ++y) {
            int white = 0; // pixels from x to the right
            for (int x = area.right - 1; x >= area.left; --x) {
                white = ink(x, y) ? 0 : white + 1;
                int &h = height[size_t(x - area.left)];
                if (white >= wide && y < area.bottom) {
                    ++h;
                    continue;
                }
                if (h > highest) {
                    const RECT strip = widened({x, y - h, x + wide, y}, area);
                    if (has_text({area.left, strip.top, strip.left, strip.bottom}) &&
                        has_text({strip.right, strip.top, area.right, strip.bottom})) {
                        highest = h;
                        best = strip;
                    }
                }
                h = 0;
            }
        }
        return best;
    }

    RECT widened(RECT strip, const RECT &area) const
    {
        if (strip.left > area.left)
            strip.left = LastInk(c_.reduced, {area.left, strip.top, strip.left, strip.bottom});
        if (strip.right < area.right)
            strip.right = FirstInk(c_.reduced, {strip.right, strip.top, area.right, strip.bottom});
        return strip;
    }

    // An inch wide and filled from top to bottom. Once a block has shown that it holds columns, short lines will do:
    // elsewhere they are those of a list.
    bool has_text(const RECT &side) const
    {
        constexpr int FILLED = 80; // hundredths of its height
        if (Width(side) < ux_)
            return false;
        const RECT text = without_margins(side);
        if (Width(text) < ux_ || 100 * Height(text) < FILLED * Height(side))
            return false;
        const int least = divided_ ? 0 : Width(text) / 4; // ink in a row
        int rows = 0;
        for (int y = text.top; y < text.bottom; ++y)
            rows += row_ink(text, y) > least;
        return 2 * rows >= Height(text);
    }

    RECT without_margins(RECT r) const
    {
        while (r.top < r.bottom && !row_ink(r, r.top))
            ++r.top;
        while (r.top < r.bottom && !row_ink(r, r.bottom - 1))
            --r.bottom;
        if (r.top >= r.bottom)
            return {};
        return {FirstInk(c_.reduced, r), r.top, LastInk(c_.reduced, r), r.bottom};
    }

    // ---- columns ----

    // Beside a picture a column is narrower than above and below it.
    void add_column(const RECT &area)
    {
        const int near = uy_ / 10;
        for (int i = 0; i < c_.blockCount; ++i)
            if (const RECT picture = reduced(c_.blocks[i].rect); IsPicture(c_.blocks[i]) && Overlap(picture, area)) {
                const int above = lightest_row(area, picture.top, near, 0);
                if (reaches(area, picture, area.top, above))
                    return add_both(area, above);
                const int below = lightest_row(area, picture.bottom, 0, near);
                if (reaches(area, picture, below, area.bottom))
                    return add_both(area, below);
            }
        if (const RECT text = without_margins(area); !Empty(text))
            parts_.push_back(ToPage(c_, with_stops(text, area)));
    }

    // Between two rows, text stands above or below the picture.
    bool reaches(const RECT &area, const RECT &picture, int top, int bottom) const
    {
        return top < bottom && bottom - top < Height(area) &&
               AnyInk(c_.reduced, Intersect(area, {picture.left, top, picture.right, bottom}));
    }

    void add_both(const RECT &area, int y)
    {
        add_column({area.left, area.top, area.right, y});
        add_column({area.left, y, area.right, area.bottom});
    }

    // The row with the least ink near another one, the nearest of several.
    int lightest_row(const RECT &area, int row, int up, int down) const
    {
        int best = row, least = INT_MAX;
        for (int distance = 0; distance <= std::max(up, down); ++distance)
            for (const int y : {row - std::min(distance, up), row + std::min(distance, down)})
                if (const int ink = row_ink(area, y); ink < least) {
                    best = y;
                    least = ink;
                }
        return std::clamp(best, int(area.top), int(area.bottom));
    }

    const Context &c_;
    const int ux_, uy_; // an inch in reduced pixels
    bool divided_ = false;
    std::vector<RECT> parts_; // in pixels of the page
};

bool may_hold_columns(const Context &c, const Block &b)
{
    constexpr int FEWEST_LINES = 12;
    constexpr int NARROWEST = 2; // inches
    return IsTextLike(b) && !b.table && !b.passFlags && b.lineCount >= FEWEST_LINES &&
           Width(b.rect) >= NARROWEST * c.unit;
}

// A table may be text side by side as well, unless ruling lines make it one.
bool may_stand_side_by_side(const Block &b)
{
    constexpr int FEWEST_LINES = 2;
    return IsTextLike(b) && !b.passFlags && b.active != GRIDDED && b.lineCount >= FEWEST_LINES;
}

// Of the addresses at the foot of a letter two alone look like labels with their values; with the others beside them they are
// columns.
std::vector<RECT> columns_in_row(const Context &c, const Block &b)
{
    constexpr int MOST_LINES = 6;
    constexpr size_t FEWEST_COLUMNS = 3;
    Block row = b;
    row.rect = {0, b.rect.top, c.pageWidth, b.rect.bottom};
    if (b.lineCount > MOST_LINES || c.words.in(row.rect).size() == c.words.in(b.rect).size())
        return {};
    std::vector<RECT> columns = ColumnsSideBySide(c, row);
    if (columns.size() < FEWEST_COLUMNS ||
        !std::all_of(columns.begin(), columns.end(), [&](const RECT &r) { return OverlapDown(r, columns[0]); }))
        return {};
    std::erase_if(columns, [&](const RECT &r) { return !Contains(Widened(b.rect, c.words.height()), r); });
    return columns;
}

std::vector<RECT> parts_of(const Context &c, const Block &b)
{
    std::vector<RECT> parts;
    if (b.acrossRows)
        return parts;
    if (may_hold_columns(c, b))
        parts = Divider(c).parts_of(b);
    if (parts.size() < 2 && may_stand_side_by_side(b))
        parts = PartsSideBySide(c, b);
    if (parts.size() < 2 && may_stand_side_by_side(b))
        parts = columns_in_row(c, b);
    return parts;
}

// A name in the middle above two addresses comes first.
std::vector<RECT> in_reading_order(const Context &c, const std::vector<RECT> &parts)
{
    std::vector<Block> blocks(parts.size());
    for (size_t i = 0; i < parts.size(); ++i) {
        blocks[i].type = TEXT;
        blocks[i].rect = parts[i];
    }
    OrderInColumns(blocks, {c.pageWidth, c.pageHeight, c.unit / 5, c.unit / 4, nullptr, nullptr, true});
    if (blocks.size() != parts.size())
        return parts; // one is so low that it counts as a speck
    std::vector<RECT> order;
    for (const Block &b : blocks)
        order.push_back(b.rect);
    return order;
}

// Puts the parts, with words and lines of their own, in the place of a block.
void replace_block(Context &c, int i, const std::vector<RECT> &parts)
{
    const Block whole = c.blocks[i];
    for (int k = 0; k < c.blockCount; ++k)
        if (c.blocks[k].seq > whole.seq)
            c.blocks[k].seq += int(parts.size()) - 1;
    for (size_t k = 0; k < parts.size(); ++k) {
        Block part = whole;
        part.rect = parts[k];
        part.table = nullptr;
        part.seq += int(k);
        AppendBlockCopy(c, part);
    }
    c.blocks[i].active = REMOVED;
}

} // namespace

void DivideBlocks(Context &c)
{
    if (c.singleColumn)
        return;
    FollowBlocks(c);
    for (int i = c.blockCount - 1; i >= 0; --i) {
        stop_point();
        const std::vector<RECT> parts = in_reading_order(c, parts_of(c, c.blocks[i]));
        if (parts.size() > 1 && c.blockCount + int(parts.size()) < Context::MAX_BLOCKS)
            replace_block(c, i, parts);
    }
    DropEmptyBlocks(c);
}

} // namespace decomp
