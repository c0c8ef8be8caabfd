// The column that a block of text stands in.
//
// Flowing text fills its column. A heading, an address or a date does not: its column shows in the nearest wider
// block above or below, as far as nothing else stands beside it.

#include <algorithm>

#include "line_ends.h"
#include "lines.h"
#include "rects.h"

namespace {

bool has_text(const TextBlock &block) { return !block.paragraphs.empty() || !block.rows.empty(); }

bool fills_column(const TextBlock &block)
{
    if (!block.rows.empty())
        return true;
    for (const TextParagraph &paragraph : block.paragraphs) {
        for (size_t i = 1; i < paragraph.lines.size(); ++i) {
            if (paragraph.lines[i - 1].divided || goes_on(paragraph.lines[i]))
                return true;
        }
    }
    return false;
}

// Nothing else stands between the block and the ends of the span.
bool is_free(const std::vector<TextBlock> &page, const TextBlock &block, Span span)
{
    return std::none_of(page.begin(), page.end(), [&](const TextBlock &other) {
        const RECT &rect = other.rect;
        const bool inside = rect.left < span.right && rect.right > span.left;
        return &other != &block && inside && OverlapDown(rect, block.rect) &&
               (rect.left >= block.rect.right || rect.right <= block.rect.left);
    });
}

int distance(const RECT &a, const RECT &b) { return std::max(a.top - b.bottom, b.top - a.bottom); }

// The nearest block that reaches further than `inner` and leaves nothing of it outside.
const TextBlock *wider_block(const std::vector<TextBlock> &page, const TextBlock &block, const RECT &inner)
{
    constexpr int RAGGED_SHARE = 30; // lines of one column end a little apart
    const TextBlock *nearest = nullptr;
    for (const TextBlock &other : page) {
        const RECT &rect = other.rect;
        const int ragged = (rect.right - rect.left) / RAGGED_SHARE;
        const bool wider = rect.right - rect.left > inner.right - inner.left + ragged;
        if (wider && has_text(other) && rect.left <= inner.left + ragged && rect.right >= inner.right - ragged &&
            !OverlapDown(rect, block.rect) && is_free(page, block, {rect.left, rect.right}) &&
            (!nearest || distance(rect, block.rect) < distance(nearest->rect, block.rect)))
            nearest = &other;
    }
    return nearest;
}

} // namespace

Span find_column(const std::vector<TextBlock> &page, const TextBlock &block)
{
    const TextBlock *widest = &block;
    while (!fills_column(*widest)) {
        const TextBlock *wider = wider_block(page, block, widest->rect);
        if (!wider)
            break;
        widest = wider;
    }
    Span column{widest->rect.left, widest->rect.right};
    if (fills_column(*widest))
        return column;
    Span all = column; // above several columns, for instance
    for (const TextBlock &other : page) {
        if (has_text(other))
            all = {std::min(all.left, other.rect.left), std::max(all.right, other.rect.right)};
    }
    return is_free(page, block, all) ? all : column;
}
