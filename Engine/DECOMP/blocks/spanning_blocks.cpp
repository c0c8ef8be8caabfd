// Blocks that lie across the columns of a grid: pictures and tables in the middle of two columns, headlines.
#include "DECOMP/blocks/block_kinds.h"
#include "DECOMP/blocks/column_grid.h"
#include "DECOMP/steps.h"

namespace decomp {

namespace {

// The two columns that a block reaches into.
struct Gutter {
    int left = 0, right = 0; // outer edges of the columns
    int middle = 0;
    explicit operator bool() const { return right > left; }
};

// The block must start well inside a column, end well inside one of the next two, and sit in the middle.
Gutter gutter_under(const Context &c, const Block &b)
{
    const RECT &r = b.rect;
    if ((b.type != TEXT && !IsPicture(b) && b.type != TABLE) || Width(r) < c.unit / 2 || Height(r) < c.unit / 6)
        return {};
    const int g = GridOf(c, r);
    if (g < 0)
        return {};
    const int last = c.grids[g].endColumn - 1;
    const auto inside = [&](int x, int column) {
        return x > c.columns[column].rect.left && x < c.columns[column].rect.right;
    };
    int first = c.grids[g].firstColumn;
    while (first < last && !inside(r.left, first))
        ++first;
    if (first >= last || r.left - c.columns[first].rect.left < c.unit / 3)
        return {};
    int second = first + 1;
    if (!inside(r.right, second) && (++second > last || !inside(r.right, second)))
        return {};
    const RECT &a = c.columns[first].rect, &z = c.columns[second].rect;
    const int middle = (a.right + z.left) / 2;
    if (std::abs((r.left + r.right) / 2 - middle) > c.unit / 6 || z.right - r.right < c.unit / 5)
        return {};
    return {a.left, z.right, middle};
}

// Text between the outer edge of a column and the block.
bool runs_around(const Context &c, const Block &b, const RECT &r, const Gutter &gutter)
{
    const int slack = c.unit / 6;
    const bool left =
        Near(b.rect.left, gutter.left, slack) && b.rect.right > r.left - slack && b.rect.right < gutter.middle + slack;
    const bool right =
        Near(b.rect.right, gutter.right, slack) && b.rect.left < r.right + slack && b.rect.left > gutter.middle - slack;
    return IsLive(b) && b.type == TEXT && OverlapDown(b.rect, r) && (left || right);
}

bool is_surrounded(const Context &c, const RECT &r, const Gutter &gutter)
{
    const RECT beside = {gutter.left, r.top, gutter.right, r.bottom};
    return std::any_of(c.blocks.begin() + c.firstWorking, c.blocks.begin() + c.blockCount, [&](const Block &b) {
        return (IsLive(b) && b.type == COLUMN && Overlap(b.rect, beside)) || runs_around(c, b, r, gutter);
    });
}

// Blocks of the same kind as i: pictures for a leading block, text for a working one.
bool same_kind(const Context &c, int i, int k)
{
    return i < c.firstWorking ? k >= 0 && k < c.firstWorking && IsPicture(c.blocks[k])
                              : IsWorking(c, k) && c.blocks[k].type == TEXT;
}

void take(Context &c, int i, int k)
{
    MergeInto(c, i, k);
    c.blocks[k].mark = 0;
}

void take_close_below(Context &c, int i)
{
    const RECT &r = c.blocks[i].rect;
    for (int k = 0; k < c.blockCount; ++k) {
        const RECT &b = c.blocks[k].rect;
        if (k == i || !IsLive(c.blocks[k]) || !same_kind(c, i, k) || b.top <= r.bottom ||
            b.top >= r.bottom + c.unit / 5 || b.left <= r.left - c.unit / 20 || b.right >= r.right + c.unit / 20)
            continue;
        take(c, i, k);
        k = -1;
    }
}

void take_stacked(Context &c, int i)
{
    const RECT &r = c.blocks[i].rect;
    const auto joins = [&](int k) {
        return k >= 0 && same_kind(c, i, k) && c.blocks[k].rect.left > r.left - c.unit / 6 &&
               c.blocks[k].rect.right < r.right + c.unit / 6;
    };
    c.blocks[i].active = REMOVED;
    for (int k; joins(k = NearestBelowByTop(c, r)) && c.blocks[k].rect.top < r.bottom + c.unit / 8;)
        take(c, i, k);
    for (int k; joins(k = NearestAboveByBottom(c, r)) && c.blocks[k].rect.bottom > r.top - c.unit / 8;)
        take(c, i, k);
    c.blocks[i].active = GUTTER;
    c.blocks[i].mark = 0;
}

} // namespace

void MarkGutterSpanners(Context &c)
{
    if (c.pipelineMode != COLUMNS)
        return;
    for (int i = 0; i < c.blockCount; ++i) {
        if (!c.blocks[i].mark || !IsLive(c.blocks[i]))
            continue;
        const Gutter gutter = gutter_under(c, c.blocks[i]);
        if (!gutter || !is_surrounded(c, c.blocks[i].rect, gutter))
            continue;
        take_close_below(c, i);
        take_stacked(c, i);
        for (int k = c.firstWorking; k < c.blockCount; ++k)
            if (runs_around(c, c.blocks[k], c.blocks[i].rect, gutter))
                c.blocks[k].type = COLUMN;
    }
}

namespace {

// True when a flat block reaches over a column, by about the column's width to one side.
bool crosses(const Context &c, const RECT &flat, const RECT &column)
{
    const int width = Width(column);
    if (width > Width(flat) || Height(column) < 4 * Height(flat))
        return false;
    return flat.left >= column.left ? flat.right >= column.right + width - c.unit / 6
                                    : flat.left <= column.left - width + c.unit / 6;
}

} // namespace

void MarkCrossingHeadlines(Context &c)
{
    if (c.pipelineMode != COLUMNS)
        return;
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        Block &line = c.blocks[i];
        if (!line.mark || !line.active || Width(line.rect) <= 3 * c.unit / 2 || Height(line.rect) >= c.unit)
            continue;
        for (int j = c.firstWorking; j < c.blockCount; ++j)
            if (const Block &b = c.blocks[j];
                b.mark && b.active && b.type == COLUMN && Overlap(b.rect, line.rect) && crosses(c, line.rect, b.rect)) {
                line.active = ACROSS;
                line.mark = 0;
                break;
            }
    }
}

} // namespace decomp
