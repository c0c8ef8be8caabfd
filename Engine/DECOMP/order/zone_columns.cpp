// Reading order of zones that a host or another engine made; that of a page is found in DECOMP/order/column_order.cpp.
//
// First the blocks are squared, so that the edges of a column line up; then they are listed by column, the lists are
// reshaped (zone_column_steps.cpp, zone_headings.cpp, zone_headers_footers.cpp), and pictures and captions follow behind the text.

#include "DECOMP/order/zone_columns.h"

#include <algorithm>

#include "DECOMP/order/order.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

constexpr int LEAST_HEIGHT = 12; // pixels at 300 dpi; what is lower is no text
// Lets pictures be told from texts by number, as long as there are fewer than a hundred texts.
constexpr int FIRST_PICTURE_NUMBER = 100;

template <class Blocks>
bool none_overlaps(const Blocks &blocks, const RECT &rect)
{
    // Asks the squared rectangles, so the answer changes as the steps widen blocks.
    return std::none_of(blocks.begin(), blocks.end(),
                        [&](const OrderBlock &b) { return b.state != OrderBlock::Absorbed && Overlap(b.rect, rect); });
}

} // namespace

// The result can be shorter than the input: rules between columns, very low texts and whatever in
// blocks_ is no text are used for the ordering or dropped, but not given back.
void OrderZones(std::vector<Block> &blocks, const OrderPage &page) { blocks = PageOrder(blocks, page).sorted(); }

PageOrder::PageOrder(const std::vector<Block> &blocks, const OrderPage &page)
    : short_(page.shortUnit), band_(page.bandUnit), width_(page.pageWidth), height_(page.pageHeight)
{
    for (const Block &block : blocks)
        blocks_.emplace_back(block);
}

// The order of the steps matters: the first ones change only `rect` until columns have common
// edges, build_lists() relies on those edges, and the rest reshapes the lists. It is meant for one
// run, since set_aside() would otherwise take the squared rectangles for the found ones.
std::vector<Block> PageOrder::sorted()
{
    set_aside();
    attach_captions();
    square_stacked();
    align_neighbours();
    extend_edges();
    absorb_rules();
    centre_blocks();
    // A page of pictures alone has no lists to reshape, yet its pictures and captions must be
    // given back.
    if (blocks_.empty())
        return finish();
    build_lists();

    // The nearer column is tried first; what fits none there may still belong two lists on.
    move_widened(1);
    move_widened(2);
    align_boxes();
    merge_band(true);
    merge_band(false);
    centre_last_block();
    raise_below_pictures();
    // The repair reads the first block of the fourth list, so the count must be tested before the
    // call.
    if (lists() == 4 && repair_four_columns())
        compact();

    // The page's edges are taken anew from the blocks in the lists. Until now they also took in
    // pictures, captions and spanning blocks, which may reach further out than the text.
    right_ = 0;
    for (const OrderBlock &b : blocks_) {
        if (b.state != OrderBlock::Absorbed)
            right_ = std::max(right_, b.rect.right);
    }
    if (!lists_.empty())
        left_ = at(0, 0).rect.left;
    for (int columns = 2; columns <= 5; ++columns) {
        // Compacted after each pass, so that the next one meets no empty list.
        find_headings(columns);
        compact();
    }
    put_blocks_before_headings(two_, 2);
    put_blocks_before_headings(three_, 3);
    compact();
    mark_header();
    mark_footer();
    put_upper_blocks_first();
    compact();
    put_inserts_last();
    mark_last_footer();
    return finish();
}

// Despite its name this counts all that is left in blocks_, boxes and horizontal rules too.
bool PageOrder::free_of_text(const RECT &rect) const { return none_overlaps(blocks_, rect); }
bool PageOrder::free_of_pictures(const RECT &rect) const { return none_overlaps(pictures_, rect); }

bool PageOrder::free(const RECT &rect) const
{
    return free_of_text(rect) && free_of_pictures(rect) && none_overlaps(captions_, rect);
}

// `right` lets the caller look only at the part of the width that two blocks share. The found
// rectangles are asked, and blocks that overlap `block` itself are no obstacle.
bool PageOrder::free_below(const OrderBlock &block, int right, int bottom) const
{
    const RECT below = {block.rect.left, block.rect.bottom, right, bottom};
    return std::none_of(blocks_.begin(), blocks_.end(), [&](const OrderBlock &b) {
        return b.state != OrderBlock::Absorbed && Overlap(b.inner, below) && !Overlap(b.inner, block.inner);
    });
}

bool PageOrder::free_but(const RECT &rect, int skipped) const
{
    for (int i = 0; i < int(blocks_.size()); ++i) {
        const OrderBlock &b = blocks_[size_t(i)];
        // Rules and the lower sides of boxes may lie within a line of text without parting it.
        const bool counts =
            i != skipped && b.state != OrderBlock::Absorbed && !b.rule() && !(b.box() && b.subKind == BOX_BOTTOM);
        if (counts && Overlap(b.rect, rect))
            return false;
    }
    return true;
}

// Pictures, captions, spanning blocks and the rules between columns are ordered apart from the text.
void PageOrder::set_aside()
{
    left_ = width_;
    std::vector<OrderBlock> text;
    for (OrderBlock &b : blocks_) {
        // Taken out before the edges are measured, so a rule in the margin does not widen the
        // page.
        if (b.rule() && b.subKind == VERTICAL_RULE) {
            gutters_.push_back(b);
            continue;
        }
        // With a unit of 50 the limit is 10, with 100 it is 12. A lower text goes into no list and
        // is missing from the result.
        if (b.text() && Height(b.rect) < std::min(LEAST_HEIGHT, short_ / 5))
            continue;
        // From here on `inner` keeps the rectangle as found, while the steps change `rect`;
        // finish() gives `inner` back.
        b.inner = b.rect;
        left_ = std::min(left_, b.rect.left);
        right_ = std::max(right_, b.rect.right);
        // A caption is recognised before a picture and a picture before a spanning block; the
        // rest, boxes and horizontal rules included, is ordered as text.
        std::vector<OrderBlock> &kind = b.type == CAPTION    ? captions_
                                        : IsPicture(b)       ? pictures_
                                        : b.type == SPANNING ? spanning_
                                                             : text;
        kind.push_back(b);
    }
    blocks_ = std::move(text);
}

void PageOrder::attach_captions()
{
    for (OrderBlock &picture : pictures_) {
        for (int i = 0; i < int(captions_.size()) && picture.link < 0; ++i) {
            OrderBlock &caption = captions_[size_t(i)];
            // One test is for a caption below and one for a caption above; the other difference is
            // then negative. A picture from 100 to 400 and a caption from 410 to 440 give 10 and
            // -340, near enough with a unit of 20.
            const bool near =
                caption.rect.top - picture.rect.bottom < short_ && picture.rect.top - caption.rect.bottom < short_;
            // Each caption goes to one picture and each picture takes one caption, the first that
            // fits. The picture's link is an index into captions_, which finish() uses for
            // numbering.
            if (caption.link < 0 && OverlapAcross(caption.rect, picture.rect) && near)
                picture.link = caption.link = i;
        }
    }
}

// Of two blocks that touch, the narrower one gets the width of the other where a picture or a spanning block took a
// bite out of it.
void PageOrder::square_stacked()
{
    const auto bitten = [this](const RECT &strip) {
        return std::any_of(spanning_.begin(), spanning_.end(),
                           [&](const OrderBlock &b) { return Overlap(b.rect, strip); }) ||
               std::any_of(pictures_.begin(), pictures_.end(),
                           [&](const OrderBlock &b) { return b.subKind == 1 && Overlap(b.rect, strip); });
    };
    for (OrderBlock &upper : blocks_) {
        for (OrderBlock &lower : blocks_) {
            if (&upper == &lower || upper.rect.bottom != lower.rect.top)
                continue;
            // A reference, so widening it changes the block itself.
            RECT &narrow = Width(upper.rect) < Width(lower.rect) ? upper.rect : lower.rect;
            const RECT &wide = &narrow == &upper.rect ? lower.rect : upper.rect;
            if (Near(upper.rect.left, lower.rect.left, short_)) {
                // If the upper block runs from 100 to 400, the lower from 100 to 800 and a picture
                // reaches into the space from 400 to 800 beside the upper, the upper gets the
                // right edge 800. Without such a bite the short width is the text's own and stays.
                if (bitten({narrow.right, narrow.top, wide.right, narrow.bottom}))
                    narrow.right = wide.right;
            } else if (Near(upper.rect.right, lower.rect.right, short_)) {
                if (bitten({wide.left, narrow.top, narrow.left, narrow.bottom}))
                    narrow.left = wide.left;
            }
        }
    }
}

// Blocks side by side begin and end together. A short heading and the indented text below it are not side by side.
void PageOrder::align_neighbours()
{
    // Uses the found rectangles, because `rect` may already have been stretched by an earlier
    // pair.
    const auto stacked = [this](const RECT &a, const RECT &b) {
        return !OverlapDown(a, b) && std::max(a.left, b.left) - std::min(a.right, b.right) < short_ / 2;
    };
    for (OrderBlock &a : blocks_) {
        stop_point();
        for (OrderBlock &b : blocks_) {
            if (&a == &b || !Near(a.rect.top, b.rect.top, short_) || stacked(a.inner, b.inner))
                continue;
            const RECT &left = a.rect.left < b.rect.left ? a.rect : b.rect,
                       &right = a.rect.left < b.rect.left ? b.rect : a.rect;
            // Something between the two, in the height they share, means that they are not
            // neighbours.
            if (!free({left.right, std::max(left.top, right.top), right.left, std::min(left.bottom, right.bottom)}))
                continue;
            RECT &low = a.rect.top > b.rect.top ? a.rect : b.rect;
            const int top = std::min(a.rect.top, b.rect.top);
            if (!free({low.left, top, low.right, low.top}))
                continue;
            // With a from 100 to 500 and b from 108 to 900, b now begins at 100, and a then
            // reaches down to 900 if the space below it is free. Only the tops must be near each
            // other; the lower ends may differ by any amount.
            low.top = top;
            RECT &high = a.rect.bottom < b.rect.bottom ? a.rect : b.rect;
            const int bottom = std::max(a.rect.bottom, b.rect.bottom);
            if (free({high.left, high.bottom, high.right, bottom}))
                high.bottom = bottom;
        }
    }
}

// An edge moves out to that of another block where nothing stands between.
void PageOrder::extend_edges()
{
    const int far = 3 * short_; // how far a box may follow
    for (OrderBlock &a : blocks_) {
        stop_point();
        for (const OrderBlock &b : blocks_) {
            if (&a == &b || Overlap(a.rect, b.rect))
                continue;
            RECT &own = a.rect;
            const RECT &other = b.rect;
            // The blocks must overlap across, and the strip that is gained must be free. With a
            // unit of 20 a box follows from 150 to 100, but from 180 to 100 only if 100 is the
            // page's edge. Edges change at once, so later pairs are measured against the new ones.
            if (own.left > other.left && own.left < other.right && free({other.left, own.top, own.left, own.bottom}) &&
                (!a.whole_box() || own.left - other.left <= far || other.left == left_))
                own.left = other.left;
            if (own.right < other.right && own.right > other.left &&
                free({own.right, own.top, other.right, own.bottom}) &&
                (!a.whole_box() || other.right - own.right <= far || other.right == right_))
                own.right = other.right;
        }
    }
}

// A short rule behind a line of text belongs to it.
void PageOrder::absorb_rules()
{
    for (int i = 0; i < int(blocks_.size()); ++i) {
        OrderBlock &text = blocks_[size_t(i)];
        // Wider than high, so that a rule beside a tall paragraph is not taken for the end of its
        // line.
        const bool line =
            (TypeClass(text.type) == COLUMN || text.type == SPANNING_HEADING) && Width(text.rect) >= Height(text.rect);
        for (OrderBlock &rule : blocks_) {
            if (!line || !IsHorizontalRule(rule) || rule.state == OrderBlock::Absorbed ||
                rule.rect.left < text.rect.right || rule.rect.left - text.rect.right >= short_ ||
                !OverlapDown(rule.rect, text.rect))
                continue;
            // Nothing else may lie in the rectangle around both, or the longer line would run over
            // another block.
            if (free_but(Bounds(text.rect, rule.rect), i)) {
                // Being listed keeps the rule out of build_lists(), and being absorbed keeps it
                // out of the tests for free space and out of the result.
                rule.listed = true;
                rule.state = OrderBlock::Absorbed;
                text.rect.right = rule.rect.right;
            }
            // The first rule that fits ends the search, whether or not it was absorbed.
            break;
        }
    }
}

// A block that stands alone in the middle of the page takes its whole width.
void PageOrder::centre_blocks()
{
    for (int i = 0; i < int(blocks_.size()); ++i) {
        OrderBlock &b = blocks_[size_t(i)];
        RECT &r = b.rect;
        // Between page edges 100 and 1100 a block from 380 to 800 has margins of 280 and 300. With
        // a unit of 20 they may differ by 100, so it becomes 100 to 1100 if no text stands on
        // either side.
        const bool centred = Near(right_ - r.right, r.left - left_, 5 * short_);
        const bool leftFree = free_of_text({0, r.top, r.left, r.bottom});
        if (centred && !b.whole_box() && leftFree && free_of_text({r.right, r.top, width_, r.bottom})) {
            r.left = left_;
            r.right = right_;
        } else if (!centred && r.right == right_ && leftFree) {
            // A block that ends at the right edge with nothing before it is widened to the left as
            // well. If it was really part of a later column, move_widened() brings it back.
            r.left = left_;
        }
        b.seq = i;
    }
}

void PageOrder::build_lists()
{
    for (int seed = 0; seed < int(blocks_.size()); ++seed) {
        if (blocks_[size_t(seed)].listed)
            continue;
        const RECT first = blocks_[size_t(seed)].rect;
        List list;
        for (int i = 0; i < int(blocks_.size()); ++i) {
            OrderBlock &b = blocks_[size_t(i)];
            // Measured from the seed, not from the last one added, so a column can't drift: with a
            // unit of 20 a seed at 100 takes blocks at 85 and 118, but not at 130. The seed takes
            // itself too, so no list starts empty.
            if (!b.listed && std::abs(b.rect.left - first.left) <= short_) {
                b.listed = true;
                list.push_back(i);
            }
        }
        std::stable_sort(list.begin(), list.end(),
                         [this](int a, int b) { return blocks_[size_t(a)].rect.top < blocks_[size_t(b)].rect.top; });
        lists_.push_back(std::move(list));
    }
    // The topmost block of each list stands for its column.
    std::stable_sort(lists_.begin(), lists_.end(), [this](const List &a, const List &b) {
        return blocks_[size_t(a.front())].rect.left < blocks_[size_t(b.front())].rect.left;
    });
}

void PageOrder::compact()
{
    // This renumbers the lists behind an empty one, so it must not be called while list numbers
    // are held.
    std::erase_if(lists_, [](const List &list) { return list.empty(); });
}

void PageOrder::remove(int list, int position)
{
    List &members = lists_[size_t(list)];
    members.erase(members.begin() + position);
}

void PageOrder::insert_by_top(int list, int block)
{
    List &members = lists_[size_t(list)];
    const int top = blocks_[size_t(block)].rect.top;
    // Before the first member that does not end above the block: between members at 100 to 200 and
    // 300 to 400, a block with top 250 goes in the middle, one with top 150 in front of both.
    const auto place = std::find_if(members.begin(), members.end(),
                                    [&](int member) { return blocks_[size_t(member)].rect.bottom >= top; });
    members.insert(place, block);
}

// Moves the members from `from` up to but not including `end`, keeping their order. Within one
// list `position` would count after the removal.
void PageOrder::move_members(int fromList, int from, int end, int toList, int position)
{
    List &source = lists_[size_t(fromList)], &target = lists_[size_t(toList)];
    const List moved(source.begin() + from, source.begin() + end);
    source.erase(source.begin() + from, source.begin() + end);
    target.insert(target.begin() + position, moved.begin(), moved.end());
}

std::vector<Block> PageOrder::finish() const
{
    std::vector<Block> order;
    const auto add = [&](const OrderBlock &block, int seq) {
        order.push_back(block);
        // The squared rectangle served only for the ordering; the host gets the block where it was
        // found.
        order.back().rect = block.inner;
        order.back().seq = seq;
    };
    for (const List &list : lists_) {
        for (int i : list) {
            const OrderBlock &b = blocks_[size_t(i)];
            // Sides of boxes and rules have done their work in the lists and take no number.
            if (b.state != OrderBlock::Absorbed && b.text())
                add(b, int(order.size()) + 1);
        }
    }
    for (const OrderBlock &b : spanning_)
        add(b, int(order.size()) + 1);

    // After 40 texts pictures begin at 100, after 120 at 121, so no number is given twice.
    int number = std::max(FIRST_PICTURE_NUMBER, int(order.size()) + 1);
    std::vector<int> captionNumbers(captions_.size());
    for (const OrderBlock &picture : pictures_) {
        add(picture, number++);
        // A caption is read right behind its picture: picture 100, its caption 101, the next
        // picture 102.
        if (picture.link >= 0)
            captionNumbers[size_t(picture.link)] = number++;
    }
    // Captions are appended after all pictures, so the result is not sorted by `seq`; the reading
    // order is in the numbers. A zero marks a caption without a picture, which gets the next free
    // number.
    for (size_t i = 0; i < captions_.size(); ++i)
        add(captions_[i], captionNumbers[i] ? captionNumbers[i] : number++);
    return order;
}

} // namespace decomp
