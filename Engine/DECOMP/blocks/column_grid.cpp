// The page's regular text columns: blocks of one width that stand side by side.
//
// Text that may belong to a grid carries marks in Block::prev: 1 for text wide enough, 3 when another of the same width
// stands beside it, 0 once a grid has looked at it.
#include "DECOMP/blocks/column_grid.h"

#include <type_traits>

#include "DECOMP/blocks/pipeline.h"

namespace decomp {

namespace {

constexpr int MOST_COLUMNS = int(std::extent_v<decltype(Context::columns)>);

enum Candidate { NO_COLUMN = 0, WIDE_TEXT = 1, BESIDE_TWIN = 3 };

bool is_column_sized(const Context &c, const RECT &r) { return Height(r) > c.unit / 2 && Width(r) > c.unit; }

// Answers the height of all text that counts, at least a quarter of the page.
int mark_candidates(Context &c)
{
    int height = 0;
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        Block &b = c.blocks[i];
        b.prev = b.active && b.type == TEXT && Width(b.rect) > c.unit ? WIDE_TEXT : NO_COLUMN;
        height += b.prev ? Height(b.rect) : 0;
    }
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        const RECT a = c.blocks[i].rect;
        if (!IsLive(c.blocks[i]) || !is_column_sized(c, a))
            continue;
        for (int j = c.firstWorking; j < c.blockCount; ++j) {
            const RECT &b = c.blocks[j].rect;
            if (j != i && IsLive(c.blocks[j]) && Height(b) > c.unit / 2 && b.left > a.right - c.unit / 5 &&
                b.left < a.right + c.unit / 2 && OverlapDown(a, b) && Near(Width(a), Width(b), c.unit / 5))
                c.blocks[i].prev = c.blocks[j].prev = BESIDE_TWIN;
        }
    }
    return std::max(height, c.pageHeight / 4);
}

// The width that most of the text height has, 0 when that is too little.
int dominant_width(const Context &c, int textHeight)
{
    int width = 0, count = 0;
    int64_t score = 0;
    const auto candidate = [&](int i) { return c.blocks[i].prev == BESIDE_TWIN && c.blocks[i].type == TEXT; };
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        if (!candidate(i))
            continue;
        const int w = Width(c.blocks[i].rect);
        int same = 1;
        int64_t height = Height(c.blocks[i].rect);
        for (int j = i + 1; j < c.blockCount; ++j)
            if (const RECT &r = c.blocks[j].rect; candidate(j) && Near(Width(r), w, c.unit / 5)) {
                ++same;
                height += Height(r) * (Near(Width(r), w, c.unit / 20) ? 2 : 1);
            }
        if (height > score) {
            width = w;
            count = same;
            score = height;
        }
    }
    if (!width)
        return 0;
    const int64_t weight = score / (2 * c.unit / width + 1); // narrow columns need more text
    return textHeight / 5 < weight * std::min(count, 4) / 4 ? width : 0;
}

// Left edge of the first column; Far when there is none.
int grid_start(const Context &c, int width)
{
    int left = FAR;
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i];
            b.prev & WIDE_TEXT && is_column_sized(c, b.rect) && Near(Width(b.rect), width, c.unit / 5))
            left = std::min(left, int(b.rect.left));
    return left;
}

// The column that starts near x: the mean of its blocks, the high ones counting most. False when there is none.
bool next_column(const Context &c, int x, int width, GridColumn &column)
{
    int64_t left = 0, right = 0, heights = 0;
    RECT r = {0, FAR, 0, 0};
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        const RECT &b = c.blocks[i].rect;
        if (!(c.blocks[i].prev & WIDE_TEXT) || b.left <= x - c.unit / 5 || b.left >= x + c.unit / 2 ||
            !Near(Width(b), width, c.unit / 4))
            continue;
        const int h = Height(b);
        left += int64_t(h) * b.left;
        right += int64_t(h) * b.right;
        heights += h;
        r.top = std::min(r.top, b.top);
        r.bottom = std::max(r.bottom, b.bottom);
    }
    if (!heights)
        return false;
    r.left = int32_t(left / heights);
    r.right = int32_t(right / heights);
    column = {r, 0, 0};
    return true;
}

// Columns from left to right; each starts where the one before ends.
void collect_columns(Context &c, ColumnGrid &grid, int width)
{
    int x = grid_start(c, width);
    while (x != FAR && grid.endColumn < MOST_COLUMNS && next_column(c, x, width, c.columns[grid.endColumn])) {
        const RECT &r = c.columns[grid.endColumn++].rect;
        grid.rect = Hull(grid.rect, r);
        x = r.right;
    }
}

// First free row below (above) y between two x.
int probe(const Context &c, int x0, int x1, int y, bool down)
{
    for (bool moved = true; moved;) {
        moved = false;
        for (int k = 0; k < c.blockCount && !moved; ++k) {
            const RECT &b = c.blocks[k].rect;
            if (!c.blocks[k].active || !Overlap(b, down ? RECT{x0, y, x1, y + 1} : RECT{x0, y - 1, x1, y}))
                continue;
            const int edge = down ? b.bottom : b.top;
            moved = edge != y;
            y = edge;
        }
    }
    return y;
}

// Between two grids, one above the other, runs a rule that nobody drew.
void separate_grids(Context &c)
{
    if (c.gridCount < 2)
        return;
    if (c.grids[1].rect.top < c.grids[0].rect.top)
        std::swap(c.grids[0], c.grids[1]);
    const RECT upper = c.grids[0].rect, lower = c.grids[1].rect;
    const int x0 = std::max(upper.left, lower.left), x1 = std::min(upper.right, lower.right);
    if (upper.bottom >= lower.top - 4 || x0 >= x1)
        return;
    const int y0 = probe(c, x0, x1, upper.bottom, true), y1 = probe(c, x0, x1, lower.top, false);
    if (y0 >= y1 - 4)
        return;
    Block rule;
    rule.rect = rule.inner = {x0, y0 + 2, x1, y0 + 4};
    rule.type = RULE;
    rule.subKind = HORIZONTAL_RULE;
    rule.active = LIVE;
    if (const int i = AppendCopy(c, rule); i >= 0)
        MoveToLeading(c, i);
}

// Makes room in the list of columns; the other grid's columns move up.
void insert_column(Context &c, ColumnGrid &grid, int position, const GridColumn &column)
{
    std::copy_backward(c.columns + position, c.columns + MOST_COLUMNS - 1, c.columns + MOST_COLUMNS);
    c.columns[position] = column;
    for (int g = 0; g < c.gridCount; ++g) {
        ColumnGrid &other = c.grids[g];
        if (&other != &grid && other.firstColumn >= position) {
            ++other.firstColumn;
            ++other.endColumn;
        }
    }
    ++grid.endColumn;
}

// A column of another width beside the grid.
bool column_beside(const Context &c, const RECT &space, GridColumn &column)
{
    int highest = -1;
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; b.prev & WIDE_TEXT && Overlap(b.rect, space) &&
                                          Height(b.rect) > c.pageHeight / 3 &&
                                          (highest < 0 || Height(b.rect) > Height(c.blocks[highest].rect)))
            highest = i;
    return highest >= 0 && next_column(c, c.blocks[highest].rect.left, Width(c.blocks[highest].rect), column);
}

void extend_sideways(Context &c)
{
    for (int g = 0; g < c.gridCount; ++g) {
        ColumnGrid &grid = c.grids[g];
        const RECT r = grid.rect;
        const auto room = [&] {
            return std::max(c.grids[0].endColumn, c.gridCount > 1 ? c.grids[1].endColumn : 0) < MOST_COLUMNS;
        };
        bool extended = false;
        GridColumn column;
        if (r.left > 2 * c.unit && room() && column_beside(c, {0, r.top, r.left, r.bottom}, column)) {
            insert_column(c, grid, grid.firstColumn, column);
            grid.rect.left = column.rect.left;
            extended = true;
        }
        if (r.right < c.pageWidth - 2 * c.unit && room() &&
            column_beside(c, {r.right, r.top, c.pageWidth, r.bottom}, column)) {
            insert_column(c, grid, grid.endColumn, column);
            grid.rect.right = column.rect.right;
            extended = true;
        }
        if (extended)
            MarkGridText(c, grid);
    }
}

// Two columns of text in one large box.
void find_columns_in_box(Context &c, const RECT &box)
{
    int all = 0, column = 0, leftHeight = 0, rightHeight = 0;
    std::vector<int> text;
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        const Block &b = c.blocks[i];
        if (!IsLive(b) || !Contains(box, b.rect))
            continue;
        (b.type == COLUMN ? column : all) += Height(b.rect);
        if (b.type == TEXT)
            text.push_back(i);
    }
    if (column > all / 2 || all < 2 * c.unit)
        return;
    const int middle = (box.left + box.right) / 2;
    std::erase_if(text, [&](int i) {
        const RECT &r = c.blocks[i].rect;
        const bool left = r.left < box.left + c.unit / 4 && Near(r.right, middle, c.unit / 8);
        const bool right = !left && r.right > box.right - c.unit / 4 && Near(r.left, middle, c.unit / 8);
        leftHeight += left ? Height(r) : 0;
        rightHeight += right ? Height(r) : 0;
        return !left && !right;
    });
    if (leftHeight >= all / 4 && rightHeight >= all / 4)
        for (int i : text)
            c.blocks[i].type = COLUMN;
}

// Two columns of different widths, found by blocks that stand side by side and have no other neighbour.
void find_two_columns(Context &c, int textHeight)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        c.blocks[i].prev = c.blocks[i].active ? WIDE_TEXT : NO_COLUMN;
    int64_t height[2] = {}, area[2] = {};
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        const auto text = [&](int k) {
            return IsWorking(c, k) && c.blocks[k].prev && c.blocks[k].type == TEXT &&
                   is_column_sized(c, c.blocks[k].rect);
        };
        if (!text(i))
            continue;
        const int r = RightOfBlock(c, i);
        if (!text(r) || GapAcross(c.blocks[i], c.blocks[r]) > c.unit || IsWorking(c, RightOfBlock(c, r)) ||
            std::abs(Width(c.blocks[i].rect) - Width(c.blocks[r].rect)) > c.unit / 2)
            continue;
        for (const int side : {0, 1}) {
            Block &b = c.blocks[side ? r : i];
            b.prev = BESIDE_TWIN;
            height[side] += Height(b.rect);
            area[side] += Area(b.rect);
        }
    }
    if (std::min(height[0], height[1]) < std::max(textHeight / 6, 1))
        return;
    const int widths[] = {int(area[0] / height[0]), int(area[1] / height[1])};
    const int x = grid_start(c, widths[0]);
    if (x == FAR || !next_column(c, x, widths[0], c.columns[0]) ||
        !next_column(c, c.columns[0].rect.right, widths[1], c.columns[1]))
        return;
    c.gridCount = 1;
    c.grids[0] = {Hull(c.columns[0].rect, c.columns[1].rect), 0, 2};
    MarkGridText(c, c.grids[0]);
    c.pipelineMode = COLUMNS;
}

} // namespace

bool StandsOnColumn(const Context &c, const ColumnGrid &grid, const RECT &r)
{
    return std::any_of(c.columns + grid.firstColumn, c.columns + grid.endColumn,
                       [&](const GridColumn &column) { return SameColumn(r, column.rect, c.unit / 5); });
}

void MarkGridText(Context &c, ColumnGrid &grid)
{
    for (bool grown = true; grown;) {
        grown = false;
        for (int i = c.firstWorking; i < c.blockCount; ++i) {
            Block &b = c.blocks[i];
            if (!b.prev || !Overlap(b.rect, grid.rect))
                continue;
            b.prev = NO_COLUMN;
            if (b.type == TEXT && StandsOnColumn(c, grid, b.rect)) {
                b.type = COLUMN;
                grown |= !Contains(grid.rect, b.rect);
                grid.rect = Bounds(grid.rect, b.rect);
            }
        }
    }
}

void FindColumnGrid(Context &c)
{
    const int textHeight = mark_candidates(c);
    c.gridCount = 0;
    for (int end = 0; c.gridCount < int(std::size(c.grids));) {
        const int width = dominant_width(c, textHeight);
        if (!width)
            break;
        ColumnGrid &grid = c.grids[c.gridCount++];
        grid = {{}, end, end};
        collect_columns(c, grid, width);
        if (grid.endColumn == end) {
            --c.gridCount;
            break;
        }
        end = grid.endColumn;
        MarkGridText(c, grid);
        c.pipelineMode = COLUMNS;
    }
    separate_grids(c);
    extend_sideways(c);
    for (int i = 0; i < c.firstWorking; ++i)
        if (const RECT &box = c.blocks[i].inner;
            IsLiveBox(c.blocks[i]) && Width(box) > 4 * c.unit && Height(box) > 2 * c.unit)
            find_columns_in_box(c, box);
    if (c.pipelineMode == PLAIN)
        find_two_columns(c, textHeight);
}

} // namespace decomp
