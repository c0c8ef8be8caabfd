// The first and the last lines of a page: headers, footers, and lines there that the columns cut into pieces.
#include "DECOMP/order/order.h"
#include "DECOMP/order/zone_columns.h"

namespace decomp {

// A heading or footing line that the columns cut into two or three pieces becomes one block again.
void PageOrder::merge_band(bool top)
{
    if (lists_.empty())
        return;
    const int count = length(0);
    for (int i = 0; i < count; ++i) {
        // With `top` the walk goes down from the first member, otherwise up from the last. The
        // first block that is neither a rule nor a BOX_TOP box decides: it is tried, and the
        // search stops there.
        const int position = top ? i : count - 1 - i;
        const OrderBlock &head = at(0, position);
        if (head.rule() || (head.box() && head.subKind == BOX_TOP))
            continue;
        if (Height(head.rect) < 4 * short_)
            merge_on_band(0, position, top);
        break;
    }
    compact();
}

// As wide as one of the two blocks that come next towards the middle of the page.
bool PageOrder::in_column(int list, int position, bool top) const
{
    const RECT &r = at(list, position).rect;
    // The nearest block must share the left edge; the second is compared by its right edge alone.
    // With no neighbour on that side the answer is false.
    for (int steps = 1; steps <= 2; ++steps) {
        const int next = top ? position + steps : position - steps;
        if (next < 0 || next >= length(list) || (steps == 1 && at(list, next).rect.left != r.left))
            return false;
        if (at(list, next).rect.right == r.right)
            return true;
    }
    return false;
}

// Looks for a second piece in the later lists and a third beyond it. The first piece grows over
// the others and keeps its place in its list; on false nothing has changed.
bool PageOrder::merge_on_band(int firstList, int firstPosition, bool top)
{
    OrderBlock &head = at(firstList, firstPosition);
    struct Piece {
        int list = -1, position = -1;
    };
    const auto findPiece = [&](int from) {
        for (int list = from; list < lists(); ++list) {
            for (int position = 0; position < length(list); ++position) {
                const RECT &r = at(list, position).rect;
                if (Near(r.top, head.rect.top, band_) && Near(r.bottom, head.rect.bottom, band_) &&
                    (!top || r.top < head.rect.bottom))
                    return Piece{list, position};
            }
        }
        return Piece{};
    };
    const Piece x = findPiece(firstList + 1);
    if (x.list < 0)
        return false;
    // Without a third piece `last` is x, so `second` and `third` are then the same block.
    const Piece y = findPiece(x.list + 1), last = y.list < 0 ? x : y;
    OrderBlock &second = at(x.list, x.position), &third = at(last.list, last.position);

    // No column in between may reach into the band.
    const int edge = top ? std::max(second.rect.bottom, head.rect.bottom) : std::min(second.rect.top, head.rect.top);
    for (int list = 1; list < last.list; ++list) {
        if (list == x.list || length(list) == 0)
            continue;
        // At the top this is tested only when there are three pieces, at the bottom with two as
        // well.
        if (top ? y.list >= 0 && at(list, 0).rect.top <= edge : at(list, length(list) - 1).rect.bottom >= edge)
            return false;
    }
    if (y.list < 0 && Height(head.rect) > short_ && in_column(firstList, firstPosition, top) &&
        in_column(x.list, x.position, top))
        return false; // the columns merely begin or end together
    if (!free({third.rect.right, third.rect.top, right_, third.rect.bottom}))
        return false;

    // The pieces lie inside the rectangle they would form, so they are marked Absorbed while it is
    // tested. All states are read first because `second` and `third` may be one block.
    const OrderBlock::State states[] = {head.state, second.state, third.state};
    const RECT all = Bounds(Bounds(head.rect, second.rect), third.rect);
    head.state = second.state = third.state = OrderBlock::Absorbed;
    const bool apart = free(all);
    third.state = states[2];
    second.state = states[1];
    head.state = states[0];
    if (!apart)
        return false;
    head.rect = all;
    head.inner = Bounds(Bounds(head.inner, second.inner), third.inner);
    second.state = third.state = OrderBlock::Absorbed;
    // Tested because with two pieces `third` is `second`, which is removed below.
    if (y.list >= 0)
        remove(y.list, y.position);
    remove(x.list, x.position);
    return true;
}

void PageOrder::mark_header()
{
    if (lists_.empty())
        return;
    // A second block gets its chance only if the first is narrower than the text and has text to
    // its right.
    int seen = 0;
    for (int position = 0; position < length(0) && seen < 2; ++position) {
        OrderBlock &b = at(0, position);
        if (b.rule() || (b.box() && b.subKind == BOX_TOP))
            continue;
        ++seen;
        const bool wholeWidth = b.rect.left == left_ && b.rect.right == right_;
        if (wholeWidth ? Height(b.rect) <= 3 * short_ : free_of_text({b.rect.right, b.rect.top, right_, b.rect.bottom}))
            b.type = PAGE_HEADER;
        // A block over the whole width ends the search even when it is too tall to be a header.
        if (wholeWidth || b.type == PAGE_HEADER)
            return;
    }
}

void PageOrder::mark_footer()
{
    if (lists_.empty())
        return;
    int position = length(0) - 1;
    while (position >= 0 &&
           (at(0, position).rule() || (at(0, position).box() && at(0, position).subKind == BOX_BOTTOM)))
        --position;
    if (position < 0)
        return;
    OrderBlock &foot = at(0, position);
    const RECT &r = foot.rect;
    const bool wholeWidth = r.right == right_;
    // With short_ = 60 a line over the whole width may be 180 high, a shorter one 120.
    if (r.left != left_ || Height(r) > (wholeWidth ? 3 : 2) * short_)
        return;
    if (wholeWidth ? !free_of_pictures(r) : !free({r.right, r.top, right_, r.bottom}))
        return;
    const RECT below = {r.left, r.bottom, wholeWidth ? r.right : right_, height_};
    // Down to the edge of the page nothing else may follow; the index -1 matches no block, so none
    // is skipped.
    if (!free_but(below, -1) || !free_of_pictures(below))
        return;
    foot.type = PAGE_FOOTER;
    List &first = lists_[0];
    // The footer and the rules or boxes after it become the last list, so they are read last.
    // `first` may dangle once lists_ has grown, hence the new lookup for the resize.
    lists_.emplace_back(first.begin() + position, first.end());
    lists_[0].resize(size_t(position));
    compact();
}

void PageOrder::mark_last_footer()
{
    if (lists_.empty() || lists_.back().empty())
        return;
    OrderBlock &last = blocks_[size_t(lists_.back().back())];
    // Calling back() here requires that no list is empty.
    const bool lowest = std::all_of(lists_.begin(), lists_.end(), [&](const List &list) {
        return blocks_[size_t(list.back())].rect.bottom <= last.rect.bottom;
    });
    if (lowest && last.text() && Height(last.rect) <= 4 * short_ &&
        free({0, last.rect.top, last.rect.left, last.rect.bottom}))
        last.type = PAGE_FOOTER;
}

} // namespace decomp
