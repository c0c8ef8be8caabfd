// Neighbouring bands that make a table or one text.
//
// Three signs: two bands of different widths under (over) one that spans both; a low band beside a high one; bands
// whose rows start and end together. Block::next and prev link the bands of the last kind.
#include "DECOMP/blocks/column_bands.h"
#include "DECOMP/blocks/pipeline.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

bool starts_fixed(const Context &c, const Block &band)
{
    const char type = c.blocks[band.seq].type;
    return type == SPANNING || type == CAPTION;
}

bool merge_pair(Context &c, int left, int right, char type)
{
    std::vector<int> blocks = BandMembers(c, c.blocks[left]);
    const std::vector<int> others = BandMembers(c, c.blocks[right]);
    if (!MergeIfFreeOfFixed(c, left, right))
        return false;
    blocks.insert(blocks.end(), others.begin(), others.end());
    return MergeRows(c, left, blocks, type);
}

// A band over or under two others: they are one text (or a table) when their widths differ much, or the two are low
// beside the block that they follow.
bool merge_pair_beside(Context &c, int band, int n, bool below)
{
    if (n < 0)
        return false;
    const Block &over = c.blocks[band];
    const RECT &span = over.inner;
    if (c.blocks[n].rect.left <= span.left || c.blocks[n].rect.right >= span.right)
        return false;
    int left = UpperLeftOfBlock(c, n), right = UpperRightOfBlock(c, n);
    if (left >= 0 && c.blocks[left].rect.left > span.left)
        right = n;
    else if (right >= 0 && c.blocks[right].rect.right < span.right)
        left = n;
    else
        return false;
    const Block &a = c.blocks[left], &b = c.blocks[right];
    const int height = std::max(Height(a.rect), Height(b.rect)), width = std::max(Width(a.rect), Width(b.rect));
    const std::vector<int> members = BandMembers(c, over);
    const Block &nearest = c.blocks[below ? members.back() : members.front()];
    const auto difference = Quotient(20 * std::abs(Width(a.rect) - Width(b.rect)), width);
    const auto flatness = Quotient(2 * c.unit, height), weight = Quotient(2 * Height(nearest.rect), height);
    if (difference < 2 || (difference >= 10 && flatness < 1 && weight < 1) ||
        (difference >= 4 && difference < 10 && flatness < 2 && weight < 3) ||
        (difference < 4 && flatness < 10 && weight < 5))
        return false;
    const int gap = GapAcross(a, b);
    for (const Block *side : {&a, &b})
        if (starts_fixed(c, *side) || side->type == SPANNING || side->active != LIVE)
            return false;
    const bool text = gap < c.unit / 5 || height < c.unit / 2;
    return gap <= 3 * height && merge_pair(c, left, right, text ? nearest.type : char(TABLE));
}

bool merge_split_pairs(Context &c)
{
    if (c.pipelineMode == SIMPLE)
        return false;
    bool any = false;
    for (int i = c.upperStart; i < Context::RECORD_COUNT; ++i) {
        if (!IsLive(c.blocks[i]))
            continue;
        const int below = UpperBelowBlock(c, i), above = UpperAboveBlock(c, i);
        const bool closeBelow = below >= 0 && GapDown(c.blocks[i], c.blocks[below]) < c.unit / 2;
        const bool closeAbove = above >= 0 && GapDown(c.blocks[above], c.blocks[i]) < c.unit / 2;
        if ((closeBelow && merge_pair_beside(c, i, below, true)) ||
            (closeAbove && merge_pair_beside(c, i, above, false))) {
            BuildColumnBands(c);
            i = c.upperStart - 1;
            any = true;
        }
    }
    return any;
}

// A band that fills less than half of the rows beside it is no text column.
bool is_side_band(const Context &c, const Block &band, const Block &side)
{
    const RECT &b = band.rect, &s = side.rect;
    if (band.type == COLUMN || side.type == COLUMN || side.type == SPANNING || side.active != LIVE ||
        s.left < c.textArea.left || s.left < b.left - 5 * Width(b) / 6 || s.top < b.top - c.unit / 5 ||
        s.bottom > b.bottom + c.unit / 5)
        return false;
    int height = 0, high = 0;
    for (int m : BandMembers(c, side))
        if (const RECT &r = c.blocks[m].rect; IsLive(c.blocks[m]) && Width(r) > c.unit) {
            height += Height(r);
            high += Height(r) > 2 * c.unit;
        }
    return high <= 1 && height <= Height(b) / 2 && !starts_fixed(c, band) && !starts_fixed(c, side);
}

bool merge_side_bands(Context &c)
{
    if (c.pipelineMode == SIMPLE)
        return false;
    bool any = false;
    for (int i = c.upperStart; i < Context::RECORD_COUNT; ++i) {
        const Block &band = c.blocks[i];
        const int side = IsLive(band) && Width(band.rect) >= c.unit ? UpperRightOfBlock(c, i) : -1;
        if (side >= 0 && is_side_band(c, band, c.blocks[side]))
            any |= merge_pair(c, i, side, Height(band.rect) < c.unit ? TEXT : TABLE);
    }
    return any;
}

// How two bands agree at one end. `edge` is where the shorter one ends; a member of the other may end closer.
// `limit` is where the next band starts. Answers up to 500 for a good agreement.
int64_t agreement(const Context &c, const std::vector<int> &members, int &edge, int limit, bool top)
{
    const int sign = top ? 1 : -1; // distances count away from the page's edge
    int best = FAR, distance = FAR, chosen = edge;
    for (int m : members) {
        const int end = top ? c.blocks[m].rect.top : c.blocks[m].rect.bottom;
        const int beyond = sign * (limit - end), shortOf = sign * (end - edge);
        const int off = beyond >= 0 ? beyond : std::max(shortOf, 0), away = std::abs(shortOf);
        if (off < best || (off == best && away < distance)) {
            best = off;
            distance = away;
            chosen = end;
        }
    }
    edge = top ? std::max(edge, chosen) : std::min(edge, chosen);
    const int mean = (best + distance) / 2;
    return mean > c.unit / 50 ? 10 * c.unit / mean : 500;
}

// Distance between the gap of two bands and the nearest gutter of the page's grids, in hundredths of a fifth of an
// inch.
int gutter_factor(const Context &c, const RECT &left, const RECT &right)
{
    if (c.pipelineMode != COLUMNS)
        return 100;
    int distance = FAR;
    for (int g = 0; g < c.gridCount; ++g)
        for (int k = c.grids[g].firstColumn; Overlap(c.grids[g].rect, left) && k + 1 < c.grids[g].endColumn; ++k)
            distance = std::min({distance, std::abs(left.right - c.columns[k].rect.right),
                                 std::abs(right.left - c.columns[k + 1].rect.left)});
    return std::clamp(distance, c.unit / 20, c.unit / 2) * 100 / (c.unit / 5);
}

// At 100, the authors of a paper, side by side under its title, become one block.
constexpr int LEAST_PAIR_SCORE = 400;

// How much two bands side by side look like columns of a table. Their rows start and end together, and they are high,
// narrow and of different widths. Leaves the free rows around both in the left band's inner rectangle.
int64_t pair_score(Context &c, int left, int right)
{
    Block &a = c.blocks[left];
    const Block &b = c.blocks[right];
    for (int band : {left, right})
        for (int m : BandMembers(c, c.blocks[band]))
            if (c.blocks[m].type == COLUMN)
                return 0;
    const bool lowerA = a.rect.top >= b.rect.top, shorterA = a.rect.bottom <= b.rect.bottom;
    const int above = UpperAboveBlock(c, lowerA ? left : right), below = UpperBelowBlock(c, shorterA ? left : right);
    a.inner.top = above < 0 ? 0 : c.blocks[above].rect.bottom;
    a.inner.bottom = below < 0 ? c.pageHeight : c.blocks[below].rect.top;
    int top = std::max(a.rect.top, b.rect.top), bottom = std::min(a.rect.bottom, b.rect.bottom);
    const int64_t tops = agreement(c, BandMembers(c, lowerA ? b : a), top, a.inner.top, true);
    const int64_t ends = agreement(c, BandMembers(c, shorterA ? b : a), bottom, a.inner.bottom, false) * tops / 100;
    if (ends < 20)
        return 0;
    const auto proportion = [&](int width) {
        return std::min<int64_t>(Quotient(33 * (bottom - top), width), 300) *
               std::min<int64_t>(Quotient(100 * c.unit, width), 300) / 100;
    };
    const int wA = Width(a.rect), wB = Width(b.rect);
    const auto [low, high] = std::minmax({proportion(wA), proportion(wB)}); // of a list: copies
    const int64_t widths = std::min<int64_t>(Quotient(400 * std::abs(wA - wB), std::max(wA, wB)), 300);
    const int64_t score = (low * ends + 30 * high) / (ends + 30) * (widths + 25) * 4 / 100;
    return gutter_factor(c, a.rect, b.rect) * std::min<int64_t>(score, 8192) / 100;
}

bool may_pair(const Context &c, const Block &band)
{
    return IsLive(band) && band.type != COLUMN && band.type != SPANNING && Height(band.rect) >= c.unit / 4 &&
           band.rect.left <= c.textArea.right - c.unit / 6;
}

bool link_pairs(Context &c)
{
    bool any = false;
    for (int i = c.upperStart; i < Context::RECORD_COUNT; ++i)
        c.blocks[i].next = c.blocks[i].prev = -1;
    for (int i = c.upperStart; i < Context::RECORD_COUNT; ++i) {
        if (!may_pair(c, c.blocks[i]) || c.blocks[i].rect.right < c.textArea.left + c.unit / 6)
            continue;
        const int right = UpperRightOfBlock(c, i);
        if (right < 0 || !may_pair(c, c.blocks[right]) || pair_score(c, i, right) < LEAST_PAIR_SCORE ||
            starts_fixed(c, c.blocks[i]) || starts_fixed(c, c.blocks[right]) || c.blocks[right].prev >= 0)
            continue;
        c.blocks[i].next = right;
        c.blocks[right].prev = i;
        any = true;
    }
    return any;
}

// The rows of all linked bands become tables, unless that would take in much else.
bool merge_chain(Context &c, int band)
{
    const int first = c.blocks[band].seq;
    RECT rows{};
    for (int k = band; k >= 0; k = c.blocks[k].next)
        if (IsLive(c.blocks[k]))
            rows = Hull(rows, c.blocks[k].rect);
    for (int k = c.blocks[band].next; k >= 0; k = c.blocks[k].next)
        if (IsLive(c.blocks[k])) {
            rows.top = std::max(rows.top, c.blocks[k].inner.top);
            rows.bottom = std::min(rows.bottom, c.blocks[k].inner.bottom);
        }
    rows = Hull(rows, c.blocks[first].rect);
    RECT all = rows;
    if (!FloodAbsorb(c, first, all, true) || !Contains(Widened(rows, c.unit / 2), all))
        return false;
    std::vector<int> blocks{first};
    for (int k = c.blocks[first].next; k >= 0; k = c.blocks[k].next)
        if (IsWorking(c, k)) { // rules join the table when it grows
            blocks.push_back(k);
            if (c.blocks[k].link2 != band)
                c.blocks[c.blocks[k].link2].active = REMOVED;
        }
    return MergeRows(c, band, blocks, TABLE);
}

// Two tables with the text between them, when they do not have the same sides already.
bool join_tables(Context &c, int t, int n, bool beside)
{
    if (!IsWorking(c, n) || !IsLive(c.blocks[t]) || c.blocks[n].type != TABLE)
        return false;
    const RECT a = c.blocks[t].rect, b = c.blocks[n].rect, both = Hull(a, b);
    if (beside && std::abs(Width(a) - Width(b)) < std::max(Width(a), Width(b)) / 15)
        return false;
    if (std::max(a.left, b.left) < both.left + c.unit / 2 && std::min(a.right, b.right) > both.right - c.unit / 2)
        return false;
    RECT all = both;
    if (FloodAbsorb(c, t, all, true) < 3 || all.left <= both.left - c.unit / 2 || all.right >= both.right + c.unit / 2)
        return false;
    TakeChain(c, t);
    return true;
}

bool merge_paired_bands(Context &c)
{
    if (c.pipelineMode == SIMPLE) {
        TableGrowth(c);
        return false;
    }
    bool any = false;
    for (bool changed = true; changed; any |= changed) {
        stop_point();
        changed = false;
        if (link_pairs(c))
            for (int i = c.upperStart; i < Context::RECORD_COUNT; ++i)
                if (IsLive(c.blocks[i]) && c.blocks[i].next >= 0 && c.blocks[i].prev < 0)
                    changed |= merge_chain(c, i);
        for (int i = c.firstWorking; i < c.blockCount; ++i)
            if (IsLive(c.blocks[i]) && c.blocks[i].type == TABLE) {
                changed |= join_tables(c, i, BelowBlock(c, i), false);
                changed |= join_tables(c, i, AboveBlock(c, i), false);
                changed |= join_tables(c, i, LeftOfBlock(c, i), true);
                changed |= join_tables(c, i, RightOfBlock(c, i), true);
            }
        changed |= TableGrowth(c);
        if (changed)
            BuildColumnBands(c);
    }
    return any;
}

} // namespace

bool MergeRows(Context &c, int band, std::vector<int> blocks, char type)
{
    std::stable_sort(blocks.begin(), blocks.end(),
                     [&](int a, int b) { return c.blocks[a].rect.top < c.blocks[b].rect.top; });
    bool any = false;
    int row = -1;
    c.blocks[band].link2 = 0;
    for (int k : blocks) {
        Block &b = c.blocks[k];
        if (row >= 0 && b.rect.top < c.blocks[row].rect.bottom) {
            const bool table = b.type == TABLE || c.blocks[row].type == TABLE;
            MergeInto(c, row, k);
            c.blocks[row].type = type;
            if (table)
                SuspectTable(c.blocks[row]);
            any = true;
            continue;
        }
        (row < 0 ? c.blocks[band].seq : c.blocks[row].seq) = k;
        row = k;
        b.seq = -1;
        b.link2 = band;
        ++c.blocks[band].link2;
    }
    return any;
}

void MergeBands(Context &c)
{
    for (bool changed = true; changed;) {
        stop_point();
        changed = merge_split_pairs(c);
        changed |= merge_side_bands(c);
        changed |= merge_paired_bands(c);
    }
}

} // namespace decomp
