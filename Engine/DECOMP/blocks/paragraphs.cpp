// Lines that fell into pieces, and lines that make a paragraph.
#include "DECOMP/blocks/pipeline.h"

namespace decomp {

namespace {

// First column of a grid in which a block starts, -1 none.
int starting_column(const Context &c, const ColumnGrid &grid, const RECT &r)
{
    for (int k = grid.firstColumn; k < grid.endColumn; ++k)
        if (const RECT &column = c.columns[k].rect;
            r.left > column.left - c.unit / 6 && r.left < column.right - c.unit / 6)
            return k;
    return -1;
}

// True when two blocks each keep to a column of their own and must not be joined.
bool on_own_columns(const Context &c, int i, int j)
{
    const Block &a = c.blocks[i], &b = c.blocks[j];
    if (c.pipelineMode != COLUMNS)
        return false;
    if (a.type == COLUMN || b.type == COLUMN)
        return true;
    const int g = GridOf(c, a.rect);
    if (g < 0 || GridOf(c, b.rect) != g)
        return false;
    int stray = 0; // pixels, measured by how strictly the column is kept
    for (const RECT &r : {a.rect, b.rect}) {
        const int k = starting_column(c, c.grids[g], r);
        if (k < 0)
            return false;
        const GridColumn &column = c.columns[k];
        stray += 100 * std::abs(column.rect.left - r.left) / column.leftSpread +
                 100 * std::abs(column.rect.right - r.right) / column.rightSpread;
    }
    return stray < 16;
}

// The column in whose space the middle of a block lies, -1 when it is not between the grid's outer edges.
int column_of(const Context &c, const ColumnGrid &grid, const RECT &r)
{
    if (r.left < c.columns[grid.firstColumn].rect.left - c.unit / 20 ||
        r.right > c.columns[grid.endColumn - 1].rect.right + c.unit / 20)
        return -1;
    for (int k = grid.firstColumn; k < grid.endColumn; ++k)
        if (c.columns[k].rect.right > (r.left + r.right) / 2)
            return k;
    return -1;
}

// Chains what continues the line of block i beyond the right edge of its column.
bool chain_broken_line(Context &c, const ColumnGrid &grid, int i)
{
    int current = i;
    c.blocks[i].next = -1;
    for (int next; IsWorking(c, next = RightOfBlock(c, current)); current = next) {
        const RECT &r = c.blocks[current].rect, &n = c.blocks[next].rect;
        const int k = column_of(c, grid, r);
        if (k < 0 || Near(r.right, c.columns[k].rect.right, c.unit / 10) || !IsLive(c.blocks[next]) ||
            c.blocks[next].type != TEXT || n.left - r.right > c.unit ||
            (r.right < c.columns[k].rect.right && k + 1 < grid.endColumn &&
             n.left > c.columns[k + 1].rect.left - c.unit / 10))
            break;
        c.blocks[current].next = next;
        c.blocks[next].next = -1;
    }
    return current != i;
}

void join_breaks_in_column(Context &c, const ColumnGrid &grid, int column)
{
    const RECT r = c.columns[column].rect, area = grid.rect;
    for (int y = area.top; y < area.bottom;) {
        int i = BelowRect(c, {r.left, y, r.right, y + 1});
        if (i < 0 || c.blocks[i].rect.bottom > area.bottom)
            return;
        y = std::max(y + 1, int(c.blocks[i].rect.bottom));
        const Block &b = c.blocks[i];
        if (!IsWorking(c, i) || b.type != TEXT || !IsLive(b) || b.rect.top < area.top ||
            b.rect.left < r.left - c.unit / 20 || column_of(c, grid, b.rect) < column)
            continue;
        for (int left; IsWorking(c, left = LeftOfBlock(c, i)) && column_of(c, grid, c.blocks[left].rect) == column;)
            i = left;
        if (IsLive(c.blocks[i]) && chain_broken_line(c, grid, i) && ChainUnionIfFree(c, i))
            y = std::max(y, int(c.blocks[i].rect.bottom));
    }
}

} // namespace

void JoinGridLineBreaks(Context &c)
{
    if (c.pipelineMode != COLUMNS)
        return;
    for (int g = 0; g < c.gridCount; ++g)
        for (int k = c.grids[g].firstColumn; k < c.grids[g].endColumn; ++k)
            join_breaks_in_column(c, c.grids[g], k);
}

void JoinHeadlinePieces(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        for (int j = c.firstWorking; j < c.blockCount; ++j) {
            const RECT a = c.blocks[i].rect, b = c.blocks[j].rect;
            const int height = Height(a);
            if (!IsLive(c.blocks[i]) || height >= c.unit / 2 || Width(a) <= 2 * c.unit || Width(a) <= 2 * height)
                break;
            if (i == j || !IsLive(c.blocks[j]) || b.top <= a.top - c.unit / 10 || b.bottom >= a.bottom + c.unit / 10 ||
                std::abs(Width(a) - Width(b)) <= c.unit / 10)
                continue;
            const int reach = std::max(c.unit / 6, 3 * height / 5);
            const bool before = b.right > a.left - reach && b.right < a.left;
            const bool after = a.right > b.left - reach && a.right < b.left;
            if ((before || after) && !on_own_columns(c, before ? j : i, before ? i : j) && MergeIfFree(c, i, j))
                j = c.firstWorking - 1;
        }
}

namespace {

// The blocks of one line just above (below) block i, from left to right. Nothing stands between them and it.
std::vector<int> line_beside(const Context &c, int i, bool above)
{
    const RECT r = c.blocks[i].rect;
    const int n = above ? AboveBlock(c, i) : BelowBlock(c, i);
    if (!IsWorking(c, n))
        return {};
    const RECT line = c.blocks[n].rect;
    if (Height(line) > c.unit || r.top > c.pageHeight * 3 / 4 || Height(line) > 2 * Height(r))
        return {};
    std::vector<int> pieces;
    for (int k = c.firstWorking; k < c.blockCount; ++k) {
        const RECT &b = c.blocks[k].rect;
        if (k == i || !IsLive(c.blocks[k]) || !OverlapAcross(b, r) || !Near(b.top, line.top, c.unit / 8) ||
            !Near(b.bottom, line.bottom, c.unit / 8) ||
            (above ? b.top >= r.top || b.bottom >= r.bottom : b.top <= r.top || b.bottom <= r.bottom))
            continue;
        const int left = std::max(b.left, r.left), right = std::min(b.right, r.right);
        if (!AnyBlockOverlaps(c, above ? RECT{left, b.bottom, right, r.top} : RECT{left, r.bottom, right, b.top}))
            pieces.push_back(k);
    }
    std::stable_sort(pieces.begin(), pieces.end(),
                     [&](int a, int b) { return c.blocks[a].rect.left < c.blocks[b].rect.left; });
    return pieces;
}

// Joins the pieces when their gaps are those between words.
void join_pieces(Context &c, const std::vector<int> &pieces)
{
    const int first = pieces[0], most = std::min(c.unit / 3, 2 * Height(c.blocks[first].rect) / 3);
    for (size_t k = 1; k < pieces.size(); ++k) {
        if (GapAcross(c.blocks[pieces[k - 1]], c.blocks[pieces[k]]) > most ||
            on_own_columns(c, pieces[k - 1], pieces[k]))
            return;
        c.blocks[pieces[k - 1]].next = pieces[k];
    }
    c.blocks[pieces.back()].next = -1;
    ChainUnionIfFree(c, first);
}

} // namespace

void JoinSplitLines(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        for (const bool above : {false, true}) {
            const RECT r = c.blocks[i].rect;
            if (!IsLive(c.blocks[i]) || Height(r) >= c.unit || Width(r) <= 2 * c.unit)
                break;
            const std::vector<int> pieces = line_beside(c, i, above);
            if (pieces.size() < 2)
                continue;
            const RECT &first = c.blocks[pieces.front()].rect, &last = c.blocks[pieces.back()].rect;
            const bool even = std::all_of(pieces.begin(), pieces.end(), [&](int k) {
                return std::abs(Height(c.blocks[k].rect) - Height(first)) <= c.unit / 8;
            });
            const bool centred = Near(r.left + r.right, first.left + last.right, c.unit / 6);
            if (even && (centred || Near(r.left, first.left, c.unit / 10)))
                join_pieces(c, pieces);
        }
}

namespace {

// A short block over (under) the ends of two others is joined with them when all is no more than a few lines.
void bridge(Context &c, int i, bool down)
{
    const RECT r = c.blocks[i].rect;
    const auto neighbour = [&](int x) {
        const int k =
            down ? BelowRect(c, {x, r.bottom, x + 1, r.bottom + 1}) : AboveRect(c, {x, r.top - 1, x + 1, r.top});
        if (!IsWorking(c, k))
            return -1;
        const RECT &b = c.blocks[k].rect;
        return (down ? b.top - r.bottom : r.top - b.bottom) <= c.unit ? k : -1;
    };
    const int a = neighbour(r.left), b = neighbour(r.right - 1);
    if (a < 0 || b < 0 || a == b || c.blocks[b].rect.top > c.blocks[a].rect.bottom ||
        c.blocks[a].rect.top > c.blocks[b].rect.bottom)
        return;
    RECT all = Hull(r, Hull(c.blocks[a].rect, c.blocks[b].rect));
    const int count = FloodAbsorb(c, i, all, false);
    if (!count || (count < 4 && Height(all) > c.unit / 2) || Height(all) > c.unit)
        return;
    for (int k = c.blocks[i].next; k >= 0; k = c.blocks[k].next)
        if (Width(c.blocks[k].rect) > c.unit && Height(c.blocks[k].rect) > c.unit)
            return;
    for (int k = c.blocks[i].next; k >= 0; k = c.blocks[k].next)
        c.blocks[k].active = REMOVED;
    c.blocks[i].rect = all;
}

} // namespace

void BridgeLinePairs(Context &c)
{
    for (const bool down : {true, false})
        for (int i = c.firstWorking; i < c.blockCount; ++i)
            if (const Block &b = c.blocks[i]; IsLive(b) && b.type != SPANNING && Height(b.rect) < c.unit)
                bridge(c, i, down);
}

namespace {

// Also when one of the two is a pair of lines.
bool similar_heights(const Context &c, int a, int b)
{
    constexpr int HALF_LINE = 15; // pixels at any resolution
    return Near(a, b, c.unit / 15) || Near(2 * a, b, c.unit / 15) || Near(a, 2 * b, HALF_LINE);
}

} // namespace

void MergeParagraphLines(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        const int height = Height(c.blocks[i].rect);
        if (!IsLive(c.blocks[i]) || height >= c.unit / 2)
            continue;
        for (int j = c.firstWorking; j < c.blockCount; ++j) {
            const RECT a = c.blocks[i].rect, b = c.blocks[j].rect;
            if (!IsLive(c.blocks[j]) || Height(b) >= c.unit / 2 || b.top <= a.top || b.top >= a.bottom + c.unit / 10 ||
                !similar_heights(c, height, Height(b)))
                continue;
            if ((Near(a.left, b.left, c.unit / 15) || Near(a.left + a.right, b.left + b.right, c.unit / 8)) &&
                MergeIfFree(c, i, j))
                j = c.firstWorking - 1;
        }
    }
}

namespace {

// Chains the blocks after i that continue its line. They are in reading order, so that is the order of the table.
bool chain_line(Context &c, int i)
{
    const int height = Height(c.blocks[i].rect);
    const bool low = height < c.unit / 2;
    const int highest = low ? c.unit / 2 : 2 * c.unit, widest = low ? c.unit : c.unit / 50;
    int last = i;
    if (height < highest)
        while (last + 1 < c.blockCount && RightOfBlock(c, last) == last + 1) {
            const Block &next = c.blocks[last + 1];
            if (next.type != TEXT || GapAcross(c.blocks[last], next) >= widest || Height(next.rect) >= highest)
                break;
            c.blocks[last].next = last + 1;
            ++last;
        }
    c.blocks[last].next = -1;
    return last != i;
}

} // namespace

void MergeLineRuns(Context &c)
{
    if (c.pipelineMode == SIMPLE)
        return;
    bool merged = false;
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (IsLive(c.blocks[i]) && c.blocks[i].type == TEXT && chain_line(c, i))
            merged |= ChainUnionIfFree(c, i);
    if (merged)
        c.pipelineMode == BANDED ? MergeDownInBands(c) : MergeStacked(c);
}

} // namespace decomp
