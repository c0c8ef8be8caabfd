// The state of one ordering: the page's blocks, and the columns that they form.
//
// Blocks whose left edges line up form a column list. Lists stand from left to right, each from top to bottom, and the
// finished order is list after list. The steps reshape the lists where a page is more than plain columns: blocks that
// were widened, headings over several columns with what belongs to them, headers and footers.
#pragma once

#include <vector>

#include "DECOMP/order/order.h"

namespace decomp {

enum OrderType : char { SPANNING_HEADING = 'C', PAGE_HEADER = 'H', PAGE_FOOTER = 'F' };

struct OrderBlock : Block {
    enum State { Present, Absorbed, Moved };
    State state = Present;
    bool listed = false;
    int link = -1; // a picture's caption, by index; a caption's own index once a picture has it

    explicit OrderBlock(const Block &block) : Block(block) {}
    bool rule() const { return type == RULE; }
    bool box() const { return type == BOX; }
    bool whole_box() const { return type == BOX && (subKind == BOX_TOP || subKind == BOX_BOTTOM); }
    bool text() const { return !rule() && !box(); }
};

class PageOrder {
public:
    using List = std::vector<int>;

    PageOrder(const std::vector<Block> &blocks, const OrderPage &page);
    std::vector<Block> sorted();

private:
    // ---- preparing the blocks: zone_columns.cpp ----
    void set_aside();
    void attach_captions();
    void square_stacked();
    void align_neighbours();
    void extend_edges();
    void absorb_rules();
    void centre_blocks();
    void build_lists();
    std::vector<Block> finish() const;

    // ---- what is free: a rectangle that no block of the kind overlaps ----
    bool free_of_text(const RECT &rect) const;
    bool free(const RECT &rect) const; // of text, pictures and captions
    bool free_of_pictures(const RECT &rect) const;
    // Below a block, of text where it lay before it was widened; what the block lies on does not count.
    bool free_below(const OrderBlock &block, int right, int bottom) const;
    bool free_but(const RECT &rect, int skipped) const; // rules and the lower sides of boxes do not count

    // ---- lists ----
    OrderBlock &at(int list, int position) { return blocks_[size_t(lists_[size_t(list)][size_t(position)])]; }
    const OrderBlock &at(int list, int position) const
    {
        return blocks_[size_t(lists_[size_t(list)][size_t(position)])];
    }
    int length(int list) const { return int(lists_[size_t(list)].size()); }
    int lists() const { return int(lists_.size()); }
    void compact();
    void remove(int list, int position);
    // Before the first member that ends at or below the block's top.
    void insert_by_top(int list, int block);
    // Moves members from..end-1 of one list in front of a position of another.
    void move_members(int fromList, int from, int end, int toList, int position);

    // ---- steps on the lists: zone_column_steps.cpp ----
    void move_widened(int distance);
    void align_boxes();
    void centre_last_block();
    void raise_below_pictures();
    bool repair_four_columns();
    bool introduces(const OrderBlock &words, const OrderBlock &headline) const;
    void put_upper_blocks_first();
    bool interrupts_columns(const RECT &frame) const;
    void put_inserts_last();

    // ---- first and last lines: zone_headers_footers.cpp ----
    void merge_band(bool top);
    bool in_column(int list, int position, bool top) const;
    bool merge_on_band(int firstList, int firstPosition, bool top);
    void mark_header();
    void mark_footer();
    void mark_last_footer();

    // ---- headings over several columns: zone_headings.cpp ----
    struct Heading {
        int list, seq;
    };
    // What stands under a heading: in each of its lists a range of members.
    struct Section {
        struct Range {
            int first, last;
        };
        std::vector<Range> columns;
    };
    void find_headings(int columns);
    bool find_section(int list, int position, int columns, Section &section) const;
    bool starts_columns(const OrderBlock &heading, const OrderBlock &below, const OrderBlock &last) const;
    bool ruled_between(const OrderBlock &left, const OrderBlock &right) const;
    void measure(int list, Section &section) const;
    bool keeps_to_column(int list, const Section::Range &range) const;
    bool ends_here(int list, Section &section) const;
    void read_together(int list, int position, const Section &section);
    void put_blocks_before_headings(const std::vector<Heading> &headings, int columns);

    std::vector<OrderBlock> blocks_, pictures_, captions_, spanning_, gutters_;
    std::vector<List> lists_;
    int short_, band_; // a fifth and a quarter of an inch
    int width_, height_;
    int left_ = 0, right_ = 0; // edges of the text
    bool fourColumns_ = false;
    std::vector<Heading> two_, three_;
    std::vector<RECT> sections_;
};

} // namespace decomp
