// Text on the columns of a grid: what belongs to a column, and how well the columns are kept.
#include "DECOMP/blocks/column_grid.h"
#include "DECOMP/blocks/pipeline.h"

namespace decomp {

namespace {

bool is_column_text(const Block &b) { return IsLive(b) && b.type == COLUMN; }

// The nearest column text above (below) with the same edges; only a high one close by tells anything.
int column_neighbour(const Context &c, const RECT &r, bool above)
{
    int found = -1, nearest = FAR;
    for (int k = c.firstWorking; k < c.blockCount; ++k) {
        const RECT &b = c.blocks[k].rect;
        const int gap = above ? r.top - b.bottom : b.top - r.bottom;
        if (is_column_text(c.blocks[k]) && gap >= 0 && gap < nearest && SameColumn(b, r, c.unit / 5)) {
            nearest = gap;
            found = k;
        }
    }
    return found >= 0 && nearest <= 2 * c.unit && Height(c.blocks[found].rect) >= c.unit ? found : -1;
}

bool between(int value, int low, int high) { return low <= value && value <= high; }

// A page may hang askew: the farther the neighbour, the more the edges may differ, but both the same way.
bool fits_neighbour(const Context &c, const RECT &b, const RECT &n, bool above)
{
    const auto allowed = [&](int distance) { return std::max(2 * c.reduceX, c.reduceX + distance / 50); };
    const int byTops = allowed(std::abs(b.top - n.top)), byBottoms = allowed(std::abs(b.bottom - n.bottom));
    const int far = above ? byTops : byBottoms, near = above ? byBottoms : byTops;
    const int left = n.left - b.left, right = n.right - b.right;
    return left < 0 ? between(left, -far, 0) && between(right, -near, 2 * c.reduceX)
                    : between(left, 0, near) && between(right, -2 * c.reduceX, far);
}

} // namespace

bool ColumnTextFits(const Context &c, int i)
{
    const RECT b = c.blocks[i].rect;
    if (Height(b) >= c.unit)
        return true;
    const int above = column_neighbour(c, b, true), below = column_neighbour(c, b, false);
    if (above < 0 && below < 0)
        return true;
    if (above < 0 || below < 0)
        return fits_neighbour(c, b, c.blocks[above < 0 ? below : above].rect, below < 0);
    const RECT &a = c.blocks[above].rect, &d = c.blocks[below].rect;
    const int left = std::abs(a.left - d.left), right = std::abs(a.right - d.right);
    const int leftSlack = c.reduceX + std::max(c.unit / 30, left), rightSlack = c.unit / 30 + right;
    return between(b.left, std::min(a.left, d.left) - leftSlack, std::max(a.left, d.left) + leftSlack) &&
           between(b.right, std::min(a.right, d.right) - rightSlack, std::max(a.right, d.right) + rightSlack);
}

int GridOf(const Context &c, const RECT &r)
{
    for (int g = 0; g < c.gridCount; ++g)
        if (Overlap(c.grids[g].rect, r))
            return g;
    return -1;
}

void MarkGridColumnText(Context &c)
{
    for (int g = 0; g < c.gridCount; ++g) {
        ColumnGrid &grid = c.grids[g];
        for (bool grown = true; grown;) {
            grown = false;
            for (int i = c.firstWorking; i < c.blockCount; ++i) {
                Block &b = c.blocks[i];
                if (!IsLive(b) || b.type != TEXT || (c.gridCount > 1 && !Overlap(b.rect, grid.rect)) ||
                    !StandsOnColumn(c, grid, b.rect) || !ColumnTextFits(c, i))
                    continue;
                b.type = COLUMN;
                grid.rect = Hull(grid.rect, b.rect);
                grown = true;
            }
        }
    }
}

void GrowGridsOverColumnText(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        for (int g = 0; g < c.gridCount; ++g)
            if (is_column_text(c.blocks[i]) && Overlap(c.blocks[i].rect, c.grids[g].rect))
                c.grids[g].rect = Bounds(c.grids[g].rect, c.blocks[i].rect);
}

void CaptionsIntoGrid(Context &c)
{
    for (int i = 0; i < c.firstWorking; ++i) {
        Block &caption = c.blocks[i];
        if (!IsLive(caption) || caption.type != CAPTION)
            continue;
        const RECT widened = caption.rect;
        caption.rect = caption.inner;
        const bool column = std::any_of(c.grids, c.grids + c.gridCount,
                                        [&](const ColumnGrid &grid) { return StandsOnColumn(c, grid, caption.rect); });
        Block text = caption;
        text.type = COLUMN;
        if (column && ColumnTextFits(c, i) && AppendCopy(c, text) >= 0)
            caption.active = REMOVED;
        else
            caption.rect = widened;
    }
}

void RecheckColumnText(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (is_column_text(c.blocks[i]) && !ColumnTextFits(c, i))
            c.blocks[i].type = TEXT;
}

namespace {

// How far the blocks of a column stray from its edges, and from where to where they reach.
void measure_column(Context &c, const ColumnGrid &grid, GridColumn &column)
{
    int64_t left = 0, right = 0, heights = 0;
    const RECT r = column.rect;
    column.rect.top = FAR;
    column.rect.bottom = 0;
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        const RECT &b = c.blocks[i].rect;
        if (!is_column_text(c.blocks[i]) || !SameColumn(b, r, c.unit / 6) || !Overlap(b, grid.rect))
            continue;
        left += int64_t(Height(b)) * std::abs(b.left - r.left);
        right += int64_t(Height(b)) * std::abs(b.right - r.right);
        heights += Height(b);
        column.rect.top = std::min(column.rect.top, b.top);
        column.rect.bottom = std::max(column.rect.bottom, b.bottom);
    }
    const auto spread = [&](int64_t sum) { return heights ? std::max(int(sum * 100 / heights), 100) : 1000; };
    column.leftSpread = spread(left);
    column.rightSpread = spread(right);
}

} // namespace

void ColumnStatistics(Context &c)
{
    for (int g = 0; g < c.gridCount; ++g) {
        ColumnGrid &grid = c.grids[g];
        for (int k = grid.firstColumn; k < grid.endColumn; ++k)
            measure_column(c, grid, c.columns[k]);
        // A column that nothing stands on makes the whole grid void.
        grid.rect = c.columns[grid.firstColumn].rect;
        for (int k = grid.firstColumn + 1; k < grid.endColumn; ++k)
            Grow(grid.rect, c.columns[k].rect);
    }
}

void GridArea(Context &c)
{
    if (c.pipelineMode != COLUMNS)
        return;
    RECT area = c.grids[0].rect;
    for (int g = 1; g < c.gridCount; ++g)
        Grow(area, c.grids[g].rect);
    c.textArea = Widened(area, c.unit / 10);
}

// Blocks that lie across the columns of a grid: pictures and tables in the middle of two columns, headlines.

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
