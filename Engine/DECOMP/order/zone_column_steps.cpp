// Steps that mend the column lists: blocks that widening put into the wrong column, and what stands above, below or between
// several columns.

#include <algorithm>

#include "DECOMP/order/order.h"
#include "DECOMP/order/zone_columns.h"
#include "Ground/stop_point.h"

namespace decomp {

// Widened blocks go back to the column in which they were found, `distance` lists to the right.
void PageOrder::move_widened(int distance)
{
    // Emptied lists stay until the end, because removing them in between would change which list
    // is `distance` to the right.
    bool firstText = true; // the page's first text stays
    for (int list = 0; list + distance < lists(); ++list) {
        const int target = list + distance;
        // An empty target has no first block to tell where its column begins.
        for (int position = 0; position < length(list) && length(target) > 0;) {
            OrderBlock &b = at(list, position);
            const int column = at(target, 0).rect.left;
            const bool keep = list == 0 && firstText && b.text();
            if (keep)
                firstText = false;
            // An indented block whose sides both lie inside those of the block before it belongs
            // with that block, not to the next column.
            const bool withinPrevious = position >= 2 && b.inner.left > at(list, position - 1).inner.left &&
                                        b.inner.right < at(list, position - 1).inner.right;
            // To move, a block must have been widened by two units or more, reach into the target
            // column and have been found near that column's edge. With a unit of 20, a block found
            // at 420, widened to 100 and ending at 700 goes to a column at 400.
            if (keep || b.inner.left - b.rect.left < 2 * short_ || b.rect.right <= column ||
                !Near(b.inner.left, column, 3 * short_ / 2) || withinPrevious) {
                ++position;
                continue;
            }
            const int block = lists_[size_t(list)][size_t(position)];
            // centre_last_block() looks for this state to undo the move for a centred block.
            b.state = OrderBlock::Moved;
            b.rect.left = column;
            remove(list, position);
            // No step forward here: the next member has slid into this position.
            insert_by_top(target, block);
        }
    }
    compact();
}

// The sides of boxes stand in the column that is nearest to them.
void PageOrder::align_boxes()
{
    for (int i = 0; i < int(blocks_.size()); ++i) {
        OrderBlock &box = blocks_[size_t(i)];
        if (!box.whole_box() || box.state == OrderBlock::Absorbed)
            continue;
        int nearest = -1;
        // The found edge is compared, since the squared one may have moved far to the left. Of two
        // columns equally near, the left one wins. Lists emptied by an earlier box are passed
        // over.
        for (int list = 0; list < lists(); ++list) {
            if (length(list) && (nearest < 0 || std::abs(at(list, 0).rect.left - box.inner.left) <
                                                    std::abs(at(nearest, 0).rect.left - box.inner.left)))
                nearest = list;
        }
        // A box that already has the edge of that column keeps its place in the lists.
        if (nearest < 0 || at(nearest, 0).rect.left == box.rect.left)
            continue;
        box.rect.left = at(nearest, 0).rect.left;
        // The box is taken out everywhere first, so that it can't be listed twice.
        for (List &list : lists_)
            std::erase(list, i);
        List &list = lists_[size_t(nearest)];
        const auto last = list.empty() ? list.end() : list.end() - 1;
        const auto place = std::find_if(
            list.begin(), last, [&](int member) { return blocks_[size_t(member)].rect.bottom >= box.rect.top; });
        list.insert(place, i);
    }
    compact();
}

void PageOrder::centre_last_block()
{
    int lowest = -1;
    // The last member of a list stands for its lower end, so the lists must hold no empty one
    // here.
    for (int list = 0; list < lists(); ++list) {
        if (lowest < 0 || at(list, length(list) - 1).rect.bottom > at(lowest, length(lowest) - 1).rect.bottom)
            lowest = list;
    }
    if (lowest < 0)
        return;
    const int block = lists_[size_t(lowest)].back();
    OrderBlock &b = blocks_[size_t(block)];
    // Only a block that move_widened() put into a later column can qualify. Its white margins must
    // be alike within five units, and no text may stand beside it across the whole page; otherwise
    // it is an ordinary end of a column.
    if (b.state != OrderBlock::Moved || !Near(right_ - b.rect.right, b.inner.left - left_, 5 * short_) ||
        !free_of_text({0, b.rect.top, b.rect.left, b.rect.bottom}) ||
        !free_of_text({b.rect.right, b.rect.top, width_, b.rect.bottom}))
        return;
    b.rect.left = left_;
    b.rect.right = right_;
    b.state = OrderBlock::Present;
    // With its left edge back at the page's, the block belongs to the first list, and at its end
    // because nothing reaches lower. The list it leaves may have held nothing else, hence
    // compact().
    if (lowest != 0) {
        lists_[size_t(lowest)].pop_back();
        lists_[0].push_back(block);
    }
    compact();
}

// The text under a picture takes the picture's place at the head of its column.
void PageOrder::raise_below_pictures()
{
    for (const OrderBlock &picture : pictures_) {
        for (int list = 0; list < lists(); ++list) {
            int position = 0;
            // Blocks that stick out of the picture's sides are passed over, as the picture is not
            // the head of their column.
            while (position < length(list) && (at(list, position).rect.left < picture.rect.left ||
                                               at(list, position).rect.right > picture.rect.right))
                ++position;
            while (position < length(list) && at(list, position).rect.top < picture.rect.bottom)
                ++position;
            if (position == length(list))
                continue;
            RECT &r = at(list, position).rect;
            // With a picture from 300 to 700 and text from 720, the text's rect now begins at 300,
            // so later steps see the column start there. The picture itself is not in the way,
            // because only blocks_ is asked; `inner` stays and is what finish() gives back.
            if (free_of_text({r.left, picture.rect.top, r.right, r.top}))
                r.top = picture.rect.top;
        }
    }
}

// Two wide columns whose halves were taken for four.
bool PageOrder::repair_four_columns()
{
    // The first member that ends before `edge`, thus one that does not reach into the column
    // beginning there, or null.
    const auto firstLeftOf = [this](int list, int edge) {
        const List &members = lists_[size_t(list)];
        const auto found =
            std::find_if(members.begin(), members.end(), [&](int i) { return blocks_[size_t(i)].rect.right <= edge; });
        return found == members.end() ? nullptr : &blocks_[size_t(*found)];
    };
    // The height of a column is the sum of its blocks, without the white between them.
    int shortest = height_;
    for (const List &list : lists_) {
        int height = 0;
        for (int i : list)
            height += Height(blocks_[size_t(i)].rect);
        shortest = std::min(shortest, height);
    }
    if (shortest < height_ / 4) // a few stray blocks are no column
        return false;
    // The caller makes sure that there are four lists. The third must end where the fourth does,
    // so that it covers the fourth rather than standing beside it.
    const OrderBlock *second = firstLeftOf(1, at(3, 0).rect.left);
    if (!second || !Near(at(2, 0).rect.right, at(3, 0).rect.right, short_))
        return false;
    // Say the lists begin at 0, 500, 1000 and 1500, and the second holds a block from 500 to 1500.
    // Its middle is 1000, so a block from 0 to 1000 in the first list is `wide` and one from 0 to
    // 500 is `narrow`. The wide one is then cut to 500, and a block from 1000 to 2000 in the third
    // list begins at 500 and joins the second.
    const int middle = (second->rect.left + second->rect.right) / 2;
    const auto wide = std::find_if(lists_[0].begin(), lists_[0].end(),
                                   [&](int i) { return Near(blocks_[size_t(i)].rect.right, middle, 2 * short_); });
    const OrderBlock *narrow = firstLeftOf(0, at(1, 0).rect.left);
    // Nothing has been changed up to here, so a page that does not fit the pattern leaves as it
    // came.
    if (wide == lists_[0].end() || !narrow)
        return false;

    // Copies, not references: the loops below change the very blocks these were taken from.
    const RECT pattern = blocks_[size_t(*wide)].rect, column = at(2, 0).rect;
    const int right = narrow->rect.right, left = at(1, 0).rect.left;
    for (int i : lists_[0]) {
        RECT &r = blocks_[size_t(i)].rect;
        if (r.left == pattern.left && r.right == pattern.right)
            r.right = right;
    }
    for (int position = 0; position < length(2);) {
        RECT &r = at(2, position).rect;
        // Only blocks with exactly the edges of the column's first one move; squaring has made the
        // edges of a column equal.
        if (r.left != column.left || r.right != column.right) {
            ++position;
            continue;
        }
        const int block = lists_[2][size_t(position)];
        r.left = left;
        remove(2, position);
        insert_by_top(1, block);
    }
    // The third list may be empty now, so the caller has to compact the lists.
    return fourColumns_ = true;
}

// A few words over a headline: low, close to it, and apart from the text above them.
bool PageOrder::introduces(const OrderBlock &words, const OrderBlock &headline) const
{
    const RECT &w = words.inner, &h = headline.inner;
    const int gap = h.top - w.bottom;
    if (!words.text() || Height(h) > 3 * short_ || gap < 0 || gap > short_ || Height(w) > 3 * short_ ||
        2 * Width(w) > Width(h) || !Near(w.left, h.left, short_))
        return false;
    // The white above the words must exceed the gap below them by a unit: with a gap of 8 and a
    // unit of 20, no text may stand in the 28 pixels over them. Otherwise they are the last line
    // of the text above.
    const RECT above = {w.left, w.top - gap - short_, w.right, w.top};
    return std::none_of(blocks_.begin(), blocks_.end(),
                        [&](const OrderBlock &b) { return b.text() && Overlap(b.inner, above); });
}

// A block that lies right above a wider one is read before it, though it stands in a later column.
void PageOrder::put_upper_blocks_first()
{
    // The found edges are asked as well as the squared ones, since widening alone can bring a
    // block over another. A footer below is excused from the stricter test of its right side. No
    // third block may stand between the two.
    const auto standsAbove = [this](const OrderBlock &upper, const OrderBlock &lower) {
        return upper.rect.left < lower.rect.right && upper.rect.bottom <= lower.rect.top &&
               upper.inner.left <= lower.rect.right &&
               (upper.rect.left <= lower.inner.right + short_ || lower.type == PAGE_FOOTER) &&
               free_below(upper, std::min(upper.rect.right, lower.rect.right), lower.rect.top);
    };
    // From right to left, so that a list has already taken in what belongs to it when a list
    // before it draws on it.
    for (int list = lists() - 2; list >= 0; --list) {
        stop_point();
        for (int position = 0; position < length(list); ++position) {
            if (!at(list, position).text())
                continue;
            const int top = at(list, position).rect.top;
            int last = list; // column with a block right above; what ends above in the columns before it goes along
            for (int later = list + 1; later < lists(); ++later) {
                const List &members = lists_[size_t(later)];
                if (std::any_of(members.begin(), members.end(),
                                [&](int i) { return standsAbove(blocks_[size_t(i)], at(list, position)); }))
                    last = later;
            }
            // If only the third list has a block right above one in the first, the second list
            // also gives up what ends above that block, and gives it first; the fourth keeps
            // everything.
            for (int later = list + 1; later <= last; ++later)
                for (int from = 0; from < length(later);) {
                    if (at(later, from).rect.bottom > top)
                        ++from;
                    else
                        move_members(later, from, from + 1, list, position++);
                }
            // Taken only after the moves, which make older iterators into this list invalid.
            const auto block = lists_[size_t(list)].begin() + position;
            const auto words = std::find_if(lists_[size_t(list)].begin(), block, [&](int i) {
                return introduces(blocks_[size_t(i)], blocks_[size_t(*block)]);
            });
            if (words != block)
                std::rotate(words, words + 1, block);
        }
    }
}

// Two columns end on the frame.
bool PageOrder::interrupts_columns(const RECT &frame) const
{
    std::vector<RECT> above;
    for (const OrderBlock &b : blocks_) {
        // A unit of tolerance at the top and sides, as text may reach a little into or past the
        // frame.
        if (b.text() && b.state != OrderBlock::Absorbed && b.inner.bottom <= frame.top + short_ &&
            b.inner.left >= frame.left - short_ && b.inner.right <= frame.right + short_)
            above.push_back(b.inner);
    }
    return std::any_of(above.begin(), above.end(), [&](const RECT &left) {
        // Side by side means that one ends before the other begins and that they share some
        // height; two paragraphs of one column do not count.
        return std::any_of(above.begin(), above.end(),
                           [&](const RECT &right) { return left.right <= right.left && OverlapDown(left, right); });
    });
}

// What stands in a frame across columns, as an advertisement does, is read after the columns that go on beside it.
void PageOrder::put_inserts_last()
{
    for (int list = 0; list < lists(); ++list) {
        const auto isSide = [&](int i, int side) {
            return blocks_[size_t(i)].box() && blocks_[size_t(i)].subKind == side;
        };
        const List &members = lists_[size_t(list)];
        const auto top = std::find_if(members.begin(), members.end(), [&](int i) { return isSide(i, BOX_TOP); });
        // The search starts at the upper side; if there is none, it finds nothing either and the
        // list is left alone.
        const auto bottom = std::find_if(top, members.end(), [&](int i) { return isSide(i, BOX_BOTTOM); });
        if (bottom == members.end())
            continue;
        const RECT frame = Bounds(blocks_[size_t(*top)].inner, blocks_[size_t(*bottom)].inner);
        int last = -1;
        for (int later = list + 1; later < lists(); ++later) {
            // The first block of a later column decides: it must stand to the right of the frame
            // and run past its upper side. The rightmost such column is taken, so that the insert
            // follows all of them.
            const RECT &r = at(later, 0).inner;
            if (r.left >= frame.right - short_ && r.top < frame.top && r.bottom > frame.top)
                last = later;
        }
        // Everything listed from the upper to the lower side goes along, so the contents stay
        // between their sides.
        if (last >= 0 && interrupts_columns(frame))
            move_members(list, int(top - members.begin()), int(bottom - members.begin()) + 1, last, length(last));
    }
    compact();
}

} // namespace decomp
