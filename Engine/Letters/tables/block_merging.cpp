// Blocks that are pieces of one cell or of one column become one.
//
// The link_ and pair_ steps say which belong together, the merge_ steps join them: the first block of a chain takes the
// others in, and they leave the page's order.
#include <algorithm>

#include "Ground/stop_point.h"
#include "Letters/tables/text_page.h"
#include "chr.h"

namespace letters {

namespace {

bool starts_lower(const TextPage &page, const TextBlock &block)
{
    return ChrIsLower(page.first_letter(page.word(block.words.front())).code);
}

// What all ways of joining share; lines and capital lines are counted differently by each.
void take_in(TextPage &page, TextBlock &block, int other, bool inFront)
{
    TextBlock &joined = page.block(other);
    block.rect = Bounds(block.rect, joined.rect);
    block.words.insert(inFront ? block.words.begin() : block.words.end(), joined.words.begin(), joined.words.end());
    block.wordCount += joined.wordCount;
    block.letterCount += joined.letterCount;
    block.alphabetic += joined.alphabetic;
    block.separators += joined.separators;
    joined.merged = true;
}

void take_gaps(TextBlock &block, const TextBlock &joined)
{
    block.gapSum += joined.gapSum;
    block.gapCount += joined.gapCount;
}

void drop_merged(TextPage &page)
{
    page.order.erase(std::remove_if(page.order.begin(), page.order.end(), [&](int i) { return page.block(i).merged; }),
                     page.order.end());
}

void link(TextPage &page, int left, int right)
{
    page.block(left).mergeRight = right;
    page.block(right).mergeLeft = left;
}

} // namespace

// ---- side by side ----

// Two short lines under one block, with nothing below them or the same: words of one line.
void pair_siblings(TextPage &page)
{
    for (const int i : page.order) {
        const TextBlock &block = page.block(i);
        for (size_t k = 1; block.candidate && k < block.below.size(); ++k) {
            const int a = block.below[k - 1], b = block.below[k];
            const TextBlock &left = page.block(a), &right = page.block(b);
            if (!left.candidate || !right.candidate || left.lines > 1 || right.lines > 1 ||
                !OverlapDown(left.rect, right.rect) || left.below.empty() != right.below.empty())
                continue;
            if (left.below.empty() || left.below.back() == right.below.front())
                link(page, a, b);
        }
    }
}

namespace {

// A neighbour without an answering neighbour is none, unless it has none at all.
void settle_neighbours(TextPage &page)
{
    for (const int i : page.order) {
        TextBlock &block = page.block(i);
        if (block.right < 0 || page.block(block.right).left == i)
            continue;
        int &back = page.block(block.right).left;
        if (back >= 0 && page.block(back).right == block.right)
            block.right = -1;
        else
            back = i;
    }
}

// The gap from which on two blocks are two cells, by the gaps inside them.
int cell_gap(const TextBlock &a, const TextBlock &b)
{
    const bool numbers = a.numeric() && b.numeric();
    const int units = a.unit + b.unit, smaller = std::min(a.unit, b.unit), gaps = a.gapCount + b.gapCount;
    if (gaps == 0)
        return numbers ? units / 4 : smaller + smaller / 2;
    int mean = (a.gapSum + b.gapSum) / gaps;
    if (gaps < 3)
        mean = std::min(mean, units);
    return numbers ? mean / 2 : mean / 2 + smaller;
}

} // namespace

void link_by_gap(TextPage &page)
{
    settle_neighbours(page);
    for (const int i : page.order) {
        const TextBlock &block = page.block(i);
        if (!block.candidate || block.left < 0)
            continue;
        const TextBlock &left = page.block(block.left);
        if (left.lines >= 3 || block.lines >= 3 || block.rect.left - left.rect.right >= cell_gap(left, block))
            continue;
        const bool amount = left.numeric() && block.numeric() && block.letterCount >= 2 && left.lines == 1 &&
                            block.lines == 1 && is_currency(page.first_letter(page.word(block.words.front())).code);
        if (!amount)
            link(page, block.left, i);
    }
}

// Numbers side by side that all lie under, or over, one number: they are one column.
void link_number_groups(TextPage &page)
{
    for (const int i : page.order) {
        const TextBlock &block = page.block(i);
        if (!block.candidate || block.alphabetic > block.letterCount / 2 || Width(block.rect) > 16 * block.unit)
            continue;
        const auto lies_within = [&](int k) {
            const TextBlock &other = page.block(k);
            const int left = other.alignment & ALIGNED_LEFT ? other.leftEdge : other.rect.left;
            const int right = other.alignment & ALIGNED_RIGHT ? other.rightEdge : other.rect.right;
            return other.candidate && left >= block.rect.left - block.unit && right <= block.rect.right + block.unit;
        };
        const std::vector<int> &below = block.below, &above = block.above;
        if (below.size() >= 2 && page.block(below[0]).numeric() && std::all_of(below.begin(), below.end(), lies_within))
            for (size_t k = 1; k < below.size(); ++k)
                link(page, below[k - 1], below[k]);
        if (above.size() == 2 &&
            std::all_of(above.begin(), above.end(), [&](int k) { return page.block(k).numeric() && lies_within(k); })) {
            const bool inOrder = page.block(above[0]).rect.left <= page.block(above[1]).rect.left;
            const int left = above[!inOrder], right = above[inOrder];
            if (page.block(left).mergeRight < 0 && page.block(right).mergeLeft < 0)
                link(page, left, right);
        }
    }
}

void merge_linked(TextPage &page, bool align)
{
    for (const int i : page.order) {
        TextBlock &block = page.block(i);
        if (block.merged || (block.mergeLeft < 0 && block.mergeRight < 0))
            continue;
        stop_point();
        block.merged = true; // chains may come back to it
        const auto join = [&](int other, bool inFront) {
            const TextBlock &joined = page.block(other);
            if (inFront)
                block.capitalLines += starts_lower(page, block) - starts_lower(page, joined);
            block.lines = std::max(block.lines, joined.lines);
            take_gaps(block, joined);
            take_in(page, block, other, inFront);
        };
        for (int k = block.mergeLeft; k >= 0 && !page.block(k).merged; k = page.block(k).mergeLeft)
            join(k, true);
        for (int k = block.mergeRight; k >= 0 && !page.block(k).merged; k = page.block(k).mergeRight)
            join(k, false);
        block.merged = false;
        if (align)
            measure_alignment(page, block);
    }
    drop_merged(page);
    for (const int i : page.order)
        page.block(i).mergeLeft = page.block(i).mergeRight = -1;
}

void merge_overlapping(TextPage &page)
{
    constexpr int SLACK = 9; // pixels
    const auto merge_pass = [&] {
        bool any = false;
        for (size_t place = 0; place < page.order.size(); ++place) {
            stop_point();
            TextBlock &block = page.block(page.order[place]);
            if (!block.candidate || block.merged)
                continue;
            for (size_t k = place + 1; k < page.order.size(); ++k) {
                const TextBlock &other = page.block(page.order[k]);
                if (!other.candidate || other.merged)
                    continue;
                if (other.rect.top > block.rect.bottom - SLACK)
                    break;
                if (!OverlapAcross(block.rect, other.rect))
                    continue;
                const int beside = std::min(block.rect.bottom - other.rect.top, Height(other.rect));
                block.lines += other.lines - int(Quotient(int64_t(other.lines) * beside, Height(other.rect)));
                if (other.rect.left < block.rect.left + block.unit)
                    block.capitalLines += other.capitalLines;
                take_in(page, block, page.order[k], false);
                any = true;
            }
        }
        drop_merged(page);
        return any;
    };
    while (merge_pass()) {}
}

// ---- one below the other ----

void link_same_width(TextPage &page)
{
    for (const int i : page.order) {
        TextBlock &block = page.block(i);
        if (!block.candidate || block.below.size() != 1)
            continue;
        TextBlock &below = page.block(block.below[0]);
        const int near = block.unit / 2;
        if (!below.candidate || below.above.size() != 1 || below.isText() != block.isText() ||
            std::abs(block.rect.left - below.rect.left) > near ||
            std::abs(block.rect.right - below.rect.right) > near ||
            below.rect.top - block.rect.bottom >
                Quotient(Height(below.rect), below.lines) + Quotient(Height(block.rect), block.lines))
            continue;
        block.columnDown = block.below[0];
        below.columnUp = i;
    }
}

namespace {

// An edge of a whole column, by the lines of its parts; parts without one have no say.
class EdgeMean {
public:
    explicit EdgeMean(int TextBlock::*edge) : edge_(edge) {}
    void add(const TextBlock &block)
    {
        if (block.*edge_ < 0)
            return;
        sum_ += int64_t(block.*edge_) * block.lines;
        lines_ += block.lines;
    }
    void put(TextBlock &block) const { block.*edge_ = lines_ ? int(sum_ / lines_) : -1; }

private:
    int TextBlock::*edge_;
    int64_t sum_ = 0, lines_ = 0;
};

} // namespace

void merge_columns(TextPage &page)
{
    for (const int i : page.order) {
        TextBlock &block = page.block(i);
        if (block.merged || block.columnDown < 0)
            continue;
        stop_point();
        EdgeMean edges[] = {EdgeMean(&TextBlock::leftEdge), EdgeMean(&TextBlock::rightEdge),
                            EdgeMean(&TextBlock::centre)};
        for (EdgeMean &edge : edges)
            edge.add(block);
        block.merged = true;
        for (int k = block.columnDown; k >= 0 && !page.block(k).merged; k = page.block(k).columnDown) {
            const TextBlock &joined = page.block(k);
            for (EdgeMean &edge : edges)
                edge.add(joined);
            block.lines += joined.lines;
            block.capitalLines += joined.capitalLines;
            take_gaps(block, joined);
            take_in(page, block, k, false);
        }
        block.merged = false;
        for (const EdgeMean &edge : edges)
            edge.put(block);
    }
    drop_merged(page);
    for (const int i : page.order)
        page.block(i).columnUp = page.block(i).columnDown = -1;
}

} // namespace letters
