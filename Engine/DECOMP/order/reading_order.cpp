// Reading order of blocks.
//
// First the blocks are squared, so that the edges of a column line up; then they are listed by column, the lists are
// reshaped (column_lists.cpp, column_headings.cpp), and pictures and captions follow behind the text.

#include <algorithm>

#include "Ground/job_worker.h"
#include "DECOMP/order/page_order.h"

namespace decomp {

namespace {

constexpr int LeastHeight = 12; // pixels at 300 dpi; what is lower is no text
// Pictures are numbered from here, or from one past the text where that runs higher, so their
// numbers never meet those of the text.
constexpr int FirstPictureNumber = 100;

// Absorbed blocks don't count: their rectangles stay in the vector, but the text that took them in
// already covers their place.
template <class Blocks>
bool none_overlaps(const Blocks &blocks, const RECT &rect)
{
    return std::none_of(blocks.begin(), blocks.end(), [&](const OrderBlock &b) {
        return b.state != OrderBlock::Absorbed && Overlap(b.rect, rect);
    });
}

} // namespace

// The result replaces the input and may be shorter, since text that is too low and rules do not
// come back.
void OrderBlocks(std::vector<Block> &blocks, const OrderPage &page) { blocks = PageOrder(blocks, page).sorted(); }

PageOrder::PageOrder(const std::vector<Block> &blocks, const OrderPage &page)
    : m_short(page.shortUnit), m_band(page.bandUnit), m_width(page.pageWidth), m_height(page.pageHeight)
{
    for (const Block &block : blocks)
        m_blocks.emplace_back(block);
}

// The order of the steps matters. Everything up to centre_blocks changes only rectangles, because
// build_lists groups blocks by their left edges and can't be repeated once blocks are listed. The
// later steps move indices between the lists. A page without text skips the lists, but finish
// still returns its pictures, captions and spanning blocks.
std::vector<Block> PageOrder::sorted()
{
    set_aside();
    attach_captions();
    square_stacked();
    align_neighbours();
    extend_edges();
    absorb_rules();
    centre_blocks();
    if (m_blocks.empty())
        return finish();
    build_lists();

    move_widened(1);
    move_widened(2);
    align_boxes();
    merge_band(true);
    merge_band(false);
    centre_last_block();
    raise_below_pictures();
    if (lists() == 4 && repair_four_columns())
        compact();

    // Measured again, since set_aside let pictures, captions and spanning blocks count for the
    // margins, and text has been widened since.
    m_right = 0;
    for (const OrderBlock &b : m_blocks) {
        if (b.state != OrderBlock::Absorbed)
            m_right = std::max(m_right, b.rect.right);
    }
    if (!m_lists.empty())
        m_left = at(0, 0).rect.left;
    // Compacting after each pass means that the next number of columns is never looked for among
    // empty lists.
    for (int columns = 2; columns <= 5; ++columns) {
        find_headings(columns);
        compact();
    }
    put_blocks_before_headings(m_two, 2);
    put_blocks_before_headings(m_three, 3);
    compact();
    mark_header();
    mark_footer();
    put_upper_blocks_first();
    compact();
    put_inserts_last();
    mark_last_footer();
    return finish();
}

bool PageOrder::free_of_text(const RECT &rect) const { return none_overlaps(m_blocks, rect); }
bool PageOrder::free_of_pictures(const RECT &rect) const { return none_overlaps(m_pictures, rect); }

// Spanning blocks and the rules between columns are not asked about, so they don't keep a block
// from growing.
bool PageOrder::free(const RECT &rect) const
{
    return free_of_text(rect) && free_of_pictures(rect) && none_overlaps(m_captions, rect);
}

// Compares the rectangles as found, not the widened ones. Blocks that already overlapped this one,
// itself included, are no obstacle.
bool PageOrder::free_below(const OrderBlock &block, int right, int bottom) const
{
    const RECT below = {block.rect.left, block.rect.bottom, right, bottom};
    return std::none_of(m_blocks.begin(), m_blocks.end(), [&](const OrderBlock &b) {
        return b.state != OrderBlock::Absorbed && Overlap(b.inner, below) && !Overlap(b.inner, block.inner);
    });
}

// Rules and the bottoms of boxes are no obstacle here, so absorb_rules can test an area that
// contains the very rule it wants to take in.
bool PageOrder::free_but(const RECT &rect, int skipped) const
{
    for (int i = 0; i < int(m_blocks.size()); ++i) {
        const OrderBlock &b = m_blocks[size_t(i)];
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
    // Starts at the far side, so that the minimum below finds the leftmost block.
    m_left = m_width;
    std::vector<OrderBlock> text;
    for (OrderBlock &b : m_blocks) {
        if (b.rule() && b.subKind == VERTICAL_RULE) {
            m_gutters.push_back(b);
            continue;
        }
        // Such text is dropped for good, as it goes into none of the vectors. With m_short at 40
        // the limit is 8 pixels, so a height of 7 goes and 8 stays; from 60 upwards the limit is
        // 12.
        if (b.text() && Height(b.rect) < std::min(LeastHeight, m_short / 5))
            continue;
        // The rectangle as found. The passes below change rect only, and finish hands inner back,
        // so squaring never reaches the caller.
        b.inner = b.rect;
        m_left = std::min(m_left, b.rect.left);
        m_right = std::max(m_right, b.rect.right);
        std::vector<OrderBlock> &kind = b.type == CAPTION    ? m_captions
                                        : IsPicture(b)       ? m_pictures
                                        : b.type == SPANNING ? m_spanning
                                                             : text;
        kind.push_back(b);
    }
    m_blocks = std::move(text);
}

// A picture takes the first free caption in the list that is near, not the nearest. Both links
// hold the caption's index: in the picture it leads to the caption, in the caption it only marks
// it as taken. With m_short at 60, a caption that begins 40 below the picture is near, one that
// begins 70 below is not.
void PageOrder::attach_captions()
{
    for (OrderBlock &picture : m_pictures) {
        for (int i = 0; i < int(m_captions.size()) && picture.link < 0; ++i) {
            OrderBlock &caption = m_captions[size_t(i)];
            const bool near =
                caption.rect.top - picture.rect.bottom < m_short && picture.rect.top - caption.rect.bottom < m_short;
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
        return std::any_of(m_spanning.begin(), m_spanning.end(),
                           [&](const OrderBlock &b) { return Overlap(b.rect, strip); })
               || std::any_of(m_pictures.begin(), m_pictures.end(),
                              [&](const OrderBlock &b) { return b.subKind == 1 && Overlap(b.rect, strip); });
    };
    for (OrderBlock &upper : m_blocks) {
        for (OrderBlock &lower : m_blocks) {
            if (&upper == &lower || upper.rect.bottom != lower.rect.top)
                continue;
            // A reference, so widening it changes the block itself. Of two equal widths the lower
            // block counts as the narrow one.
            RECT &narrow = Width(upper.rect) < Width(lower.rect) ? upper.rect : lower.rect;
            const RECT &wide = &narrow == &upper.rect ? lower.rect : upper.rect;
            if (Near(upper.rect.left, lower.rect.left, m_short)) {
                if (bitten({narrow.right, narrow.top, wide.right, narrow.bottom}))
                    narrow.right = wide.right;
            } else if (Near(upper.rect.right, lower.rect.right, m_short)) {
                if (bitten({wide.left, narrow.top, narrow.left, narrow.bottom}))
                    narrow.left = wide.left;
            }
        }
    }
}

// Blocks side by side begin and end together. A short heading and the indented text below it are not side by side.
void PageOrder::align_neighbours()
{
    // Judged by inner, because rect may have grown in an earlier turn of the loop. With m_short at
    // 60, a heading that ends at 300 and text below it that begins at 320 are stacked, as the gap
    // of 20 is less than 30.
    const auto stacked = [this](const RECT &a, const RECT &b) {
        return !OverlapDown(a, b) && std::max(a.left, b.left) - std::min(a.right, b.right) < m_short / 2;
    };
    for (OrderBlock &a : m_blocks) {
        stop_point();
        for (OrderBlock &b : m_blocks) {
            if (&a == &b || !Near(a.rect.top, b.rect.top, m_short) || stacked(a.inner, b.inner))
                continue;
            const RECT &left = a.rect.left < b.rect.left ? a.rect : b.rect,
                       &right = a.rect.left < b.rect.left ? b.rect : a.rect;
            // Something between the two, at a height they share, means that they are no
            // neighbours.
            if (!free({left.right, std::max(left.top, right.top), right.left, std::min(left.bottom, right.bottom)}))
                continue;
            RECT &low = a.rect.top > b.rect.top ? a.rect : b.rect;
            const int top = std::min(a.rect.top, b.rect.top);
            if (!free({low.left, top, low.right, low.top}))
                continue;
            low.top = top;
            // Only the tops had to be near; the bottoms may be far apart. With m_short at 60,
            // blocks from 100 to 500 and from 110 to 900 both begin at 100, and the first then
            // reaches down to 900 if nothing stands below it.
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
    // At 60 for m_short this is 180: a whole box at 300 does not follow an edge at 100, unless 100
    // is the left margin, while other blocks do. Edges change in place, so later comparisons see
    // the blocks already widened.
    const int far = 3 * m_short; // how far a box may follow
    for (OrderBlock &a : m_blocks) {
        stop_point();
        for (const OrderBlock &b : m_blocks) {
            if (&a == &b || Overlap(a.rect, b.rect))
                continue;
            RECT &own = a.rect;
            const RECT &other = b.rect;
            if (own.left > other.left && own.left < other.right && free({other.left, own.top, own.left, own.bottom})
                && (!a.whole_box() || own.left - other.left <= far || other.left == m_left))
                own.left = other.left;
            if (own.right < other.right && own.right > other.left && free({own.right, own.top, other.right, own.bottom})
                && (!a.whole_box() || other.right - own.right <= far || other.right == m_right))
                own.right = other.right;
        }
    }
}

// A short rule behind a line of text belongs to it.
void PageOrder::absorb_rules()
{
    for (int i = 0; i < int(m_blocks.size()); ++i) {
        OrderBlock &text = m_blocks[size_t(i)];
        const bool line =
            (TypeClass(text.type) == COLUMN || text.type == SPANNING_HEADING) && Width(text.rect) >= Height(text.rect);
        for (OrderBlock &rule : m_blocks) {
            if (!line || !IsHorizontalRule(rule) || rule.state == OrderBlock::Absorbed
                || rule.rect.left < text.rect.right || rule.rect.left - text.rect.right >= m_short
                || !OverlapDown(rule.rect, text.rect))
                continue;
            if (free_but(Bounds(text.rect, rule.rect), i)) {
                // Marked as listed, the rule is passed over by build_lists; as absorbed, it no
                // longer blocks any space.
                rule.listed = true;
                rule.state = OrderBlock::Absorbed;
                text.rect.right = rule.rect.right;
            }
            // Only the first rule that fits is tried, whether or not it could be absorbed.
            break;
        }
    }
}

// A block that stands alone in the middle of the page takes its whole width.
void PageOrder::centre_blocks()
{
    for (int i = 0; i < int(m_blocks.size()); ++i) {
        OrderBlock &b = m_blocks[size_t(i)];
        RECT &r = b.rect;
        // With margins at 100 and 2300 and m_short at 60, a block from 700 to 1800 leaves 600 and
        // 500. They differ by 100, within the 300 allowed, so it becomes 100 to 2300 if no text
        // stands beside it.
        const bool centred = Near(m_right - r.right, r.left - m_left, 5 * m_short);
        const bool left_free = free_of_text({0, r.top, r.left, r.bottom});
        if (centred && !b.whole_box() && left_free && free_of_text({r.right, r.top, m_width, r.bottom})) {
            r.left = m_left;
            r.right = m_right;
        } else if (!centred && r.right == m_right && left_free) {
            // Text that reaches the right margin with no text to its left joins the blocks at the
            // left margin, instead of opening a list further right.
            r.left = m_left;
        }
        b.seq = i;
    }
}

void PageOrder::build_lists()
{
    // Each block without a list opens one and takes in all unlisted blocks whose left edge is
    // within m_short of its own. The distance is to this first block, not from one to the next: at
    // 60, edges at 100 and 150 share a list, while 200 begins another.
    for (int seed = 0; seed < int(m_blocks.size()); ++seed) {
        if (m_blocks[size_t(seed)].listed)
            continue;
        const RECT first = m_blocks[size_t(seed)].rect;
        List list;
        for (int i = 0; i < int(m_blocks.size()); ++i) {
            OrderBlock &b = m_blocks[size_t(i)];
            if (!b.listed && std::abs(b.rect.left - first.left) <= m_short) {
                b.listed = true;
                list.push_back(i);
            }
        }
        std::stable_sort(list.begin(), list.end(), [this](int a, int b) {
            return m_blocks[size_t(a)].rect.top < m_blocks[size_t(b)].rect.top;
        });
        m_lists.push_back(std::move(list));
    }
    // Every list holds at least its seed, so front is valid here. That no longer holds once blocks
    // are moved, until compact has run.
    std::stable_sort(m_lists.begin(), m_lists.end(), [this](const List &a, const List &b) {
        return m_blocks[size_t(a.front())].rect.left < m_blocks[size_t(b.front())].rect.left;
    });
}

// Lists behind an empty one move up, so list indices taken before this call are no longer valid.
void PageOrder::compact()
{
    std::erase_if(m_lists, [](const List &list) { return list.empty(); });
}

void PageOrder::remove(int list, int position)
{
    List &members = m_lists[size_t(list)];
    members.erase(members.begin() + position);
}

// Goes behind the members that end above its top: between 100 to 200 and 300 to 400, a block with
// its top at 250 comes second. It is not taken out of the list it was in.
void PageOrder::insert_by_top(int list, int block)
{
    List &members = m_lists[size_t(list)];
    const int top = m_blocks[size_t(block)].rect.top;
    const auto place = std::find_if(members.begin(), members.end(),
                                    [&](int member) { return m_blocks[size_t(member)].rect.bottom >= top; });
    members.insert(place, block);
}

// Moves the members from the first position up to, but not including, end. They are copied before
// the erasure, and within a single list the target position counts what is left after it.
void PageOrder::move_members(int from_list, int from, int end, int to_list, int position)
{
    List &source = m_lists[size_t(from_list)], &target = m_lists[size_t(to_list)];
    const List moved(source.begin() + from, source.begin() + end);
    source.erase(source.begin() + from, source.begin() + end);
    target.insert(target.begin() + position, moved.begin(), moved.end());
}

std::vector<Block> PageOrder::finish() const
{
    std::vector<Block> order;
    const auto add = [&](const OrderBlock &block, int seq) {
        order.push_back(block);
        order.back().rect = block.inner;
        order.back().seq = seq;
    };
    for (const List &list : m_lists) {
        for (int i : list) {
            const OrderBlock &b = m_blocks[size_t(i)];
            // Rules and other blocks that are not text took part in the layout, but are not
            // returned.
            if (b.state != OrderBlock::Absorbed && b.text())
                add(b, int(order.size()) + 1);
        }
    }
    for (const OrderBlock &b : m_spanning)
        add(b, int(order.size()) + 1);

    // 40 texts give 100, 120 texts give 121.
    int number = std::max(FirstPictureNumber, int(order.size()) + 1);
    // Zero means not numbered yet. In the result all captions stand behind all pictures, but their
    // numbers interleave: if the first of two pictures has a caption, the pictures get 100 and 102
    // and the caption 101. Captions without a picture are numbered last.
    std::vector<int> caption_numbers(m_captions.size());
    for (const OrderBlock &picture : m_pictures) {
        add(picture, number++);
        if (picture.link >= 0)
            caption_numbers[size_t(picture.link)] = number++;
    }
    for (size_t i = 0; i < m_captions.size(); ++i)
        add(m_captions[i], caption_numbers[i] ? caption_numbers[i] : number++);
    return order;
}

} // namespace decomp
