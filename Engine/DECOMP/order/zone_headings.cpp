// Headings that span several columns.
//
// The columns under such a heading are read before whatever follows below them: the members of the later lists that
// belong to the heading's section move into its own list, column after column.

#include <algorithm>

#include "DECOMP/order/order.h"
#include "DECOMP/order/zone_columns.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {
// Limits the steps of measure() for one section; at the limit the ranges stay as far as they have
// come.
constexpr int MOST_MOVES = 1000;
}

// The block below the heading begins the first column, `last` the last one.
bool PageOrder::starts_columns(const OrderBlock &heading, const OrderBlock &below, const OrderBlock &last) const
{
    return last.rect.top > heading.rect.bottom && Near(last.rect.right, heading.rect.right, short_) &&
           Near(last.rect.top, below.rect.top, 2 * short_);
}

// The gap runs from the right edge of one block to the left edge of the other, and from the higher
// of their tops down to the bottom of the right one.
bool PageOrder::ruled_between(const OrderBlock &left, const OrderBlock &right) const
{
    const RECT gap = {left.rect.right, std::min(left.rect.top, right.rect.top), right.rect.left, right.rect.bottom};
    return std::any_of(gutters_.begin(), gutters_.end(),
                       [&](const OrderBlock &rule) { return Overlap(rule.rect, gap); });
}

// Takes the block at `position` as the heading and the next member of its list as the start of the
// first column. The last column starts in list + columns - 1. On success the section holds one
// member per column, which measure() then extends.
bool PageOrder::find_section(int list, int position, int columns, Section &section) const
{
    const OrderBlock &heading = at(list, position), &below = at(list, position + 1);
    if (!Near(heading.rect.left, below.rect.left, short_))
        return false;
    const int lastList = list + columns - 1;
    int last = 0;
    while (last < length(lastList) && !starts_columns(heading, below, at(lastList, last)))
        ++last;
    if (last == length(lastList))
        return false;
    const OrderBlock &end = at(lastList, last);
    if (columns == 2) {
        // Two columns are easily mistaken for plain text, so more is asked: the heading sticks out
        // beyond the first column, stands close above it, and the columns are at most 20 * short_
        // apart and 5 * short_ different in width. With short_ = 60 that is 1200 and 300.
        const bool sideBySide = heading.rect.right - below.rect.right > short_ &&
                                below.rect.top - heading.rect.bottom < 3 * short_ && !below.box() &&
                                end.inner.left - below.inner.right <= 20 * short_;
        if (!sideBySide || std::abs(Width(below.rect) - Width(end.rect)) > 5 * short_)
            return false;
    }
    if (columns == 3 && lastList + 1 < lists() && Near(heading.rect.right, at(lastList + 1, 0).rect.right, short_))
        return false; // it spans one more

    section.columns = {{position + 1, position + 1}};
    for (int middle = list + 1; middle < lastList; ++middle) {
        int first = 0;
        // Members that start above the heading's lower edge do not belong to it.
        while (first < length(middle) && at(middle, first).rect.top < heading.rect.bottom)
            ++first;
        if (first == length(middle))
            return false;
        const RECT &r = at(middle, first).rect;
        const bool between = r.left > below.rect.right && r.right < end.rect.left &&
                             !ruled_between(below, at(middle, first)) && !ruled_between(at(middle, first), end);
        // A middle one of three columns must fit between its neighbours, with no gutter rule in
        // the gaps, and begin level with the first. With more columns it is enough that no text
        // stands between the heading and its first block.
        if (columns == 3 ? !between || !Near(r.top, below.rect.top, 2 * short_)
                         : !free_of_text({r.left, heading.rect.bottom, r.right, r.top}))
            return false;
        section.columns.push_back({first, first});
    }
    section.columns.push_back({last, last});
    return true;
}

// What follows in a column, to the end of the page, is no wider than what it holds so far.
bool PageOrder::keeps_to_column(int list, const Section::Range &range) const
{
    int right = 0;
    for (int position = range.first; position <= range.last; ++position)
        right = std::max(right, int(at(list, position).inner.right));
    // Rules and boxes are passed over, and text may stick out by up to short_.
    for (int position = range.last + 1; position < length(list); ++position)
        if (at(list, position).text() && at(list, position).inner.right > right + short_)
            return false;
    return true;
}

// True when what follows in one of the columns spans them again, or when all columns begin anew on one line.
bool PageOrder::ends_here(int list, Section &section) const
{
    const int count = int(section.columns.size());
    // The member just below a column's range, or null where the list ends.
    const auto next = [&](int column) {
        const int position = section.columns[size_t(column)].last + 1;
        return position < length(list + column) ? &at(list + column, position) : nullptr;
    };
    for (int column = 0; column + 1 < count; ++column) {
        const OrderBlock *follower = next(column);
        if (!follower)
            continue;
        for (int other = column + 1; other < count; ++other) {
            const OrderBlock &current = at(list + other, section.columns[size_t(other)].last);
            // The follower stops short of that column's right edge, so it does not span it.
            if (follower->rect.right < current.rect.right - short_)
                continue;
            if (!next(other) && keeps_to_column(list + column, section.columns[size_t(column)]))
                continue;                     // it was widened because that column has ended
            for (int c = 0; c < count; ++c) { // the others end above it
                Section::Range &range = section.columns[size_t(c)];
                // The other columns are cut back to members that end at or above the follower's
                // top, or extended by further ones that do. With the follower at 900, a last
                // member ending at 950 is given up, while a next one ending at 880 is taken in. A
                // range may become empty, with last = first - 1.
                while (c != column && range.last >= range.first &&
                       at(list + c, range.last).rect.bottom > follower->rect.top)
                    --range.last;
                while (c != column && range.last + 1 < length(list + c) &&
                       at(list + c, range.last + 1).rect.bottom <= follower->rect.top)
                    ++range.last;
            }
            return true;
        }
    }
    int highest = INT32_MAX, lowest = INT32_MIN, deepest = INT32_MIN, tallest = 0;
    for (int column = 0; column < count; ++column) {
        const OrderBlock *follower = next(column);
        // A common new start needs a follower in every column.
        if (!follower)
            return false;
        const RECT &current = at(list + column, section.columns[size_t(column)].last).rect;
        highest = std::min(highest, follower->rect.top);
        lowest = std::max(lowest, follower->rect.top);
        deepest = std::max(deepest, current.bottom);
        tallest = std::max(tallest, Height(current));
    }
    // With short_ = 60, followers at 1000 and 1030 count as one line, since 30 < 40. If the
    // columns above end at 870, the gap of 130 exceeds 120, and the section ends, provided one of
    // the last blocks is taller than 60.
    return lowest - highest < 2 * short_ / 3 && highest - deepest > 2 * short_ && tallest > short_;
}

// Walks down the columns together: the one that ends highest goes on.
void PageOrder::measure(int list, Section &section) const
{
    for (int move = 0; move < MOST_MOVES && !ends_here(list, section); ++move) {
        int highest = -1;
        for (int column = 0; column < int(section.columns.size()); ++column) {
            const int last = section.columns[size_t(column)].last;
            // A column whose list is used up cannot go on. Advancing the highest of the rest keeps
            // the columns at a similar depth, so that ends_here() compares blocks near each other.
            if (last + 1 < length(list + column) &&
                (highest < 0 || at(list + column, last).rect.bottom <
                                    at(list + highest, section.columns[size_t(highest)].last).rect.bottom))
                highest = column;
        }
        if (highest < 0)
            return;
        ++section.columns[size_t(highest)].last;
    }
}

void PageOrder::read_together(int list, int position, const Section &section)
{
    OrderBlock &heading = at(list, position);
    const size_t columns = section.columns.size();
    int end = section.columns.front().last;
    // The rectangle is still recorded, because put_blocks_before_headings() checks against
    // sections_; no members move.
    if (columns == 2 && !heading.text()) { // a rule or a box heads no text
        sections_.push_back(heading.rect);
        return;
    }
    if (heading.text()) {
        heading.type = SPANNING_HEADING;
        // The heading is remembered by its seq, as its position changes when members are moved in
        // front of it.
        if (columns <= 3)
            (columns == 2 ? two_ : three_).push_back({list, heading.seq});
    }
    // Must come before the moves: `end` is still the last member of the first column here.
    if (columns <= 3)
        sections_.push_back({heading.rect.left, heading.rect.top, heading.rect.right, at(list, end).rect.bottom});
    for (int column = 1; column < int(columns); ++column) {
        const Section::Range range = section.columns[size_t(column)];
        if (range.last < range.first)
            continue;
        // Each column goes behind what has been gathered so far. If the first column ends at 7,
        // members 2..4 of the next list land at 8..10 and `end` becomes 10.
        move_members(list + column, range.first, range.last + 1, list, end + 1);
        end += range.last + 1 - range.first;
    }
}

void PageOrder::find_headings(int columns)
{
    for (int list = 0; list + columns <= lists(); ++list) {
        // The length is read anew each time because read_together() lengthens the list; members it
        // brought in are then tried as headings themselves.
        for (int position = 0; position + 1 < length(list); ++position) {
            stop_point();
            Section section;
            if (!find_section(list, position, columns, section))
                continue;
            measure(list, section);
            read_together(list, position, section);
        }
    }
}

// Blocks that stand above a heading, in later columns, are read before it.
void PageOrder::put_blocks_before_headings(const std::vector<Heading> &headings, int columns)
{
    for (const Heading &record : headings) {
        if (record.list >= lists())
            continue;
        // Looked up again for each later list, since blocks moved in front of the heading push it
        // down.
        const auto find = [&] {
            const List &members = lists_[size_t(record.list)];
            return int(std::find_if(members.begin(), members.end(),
                                    [&](int i) { return blocks_[size_t(i)].seq == record.seq; }) -
                       members.begin());
        };
        const int last = columns == 2 ? lists() - 1 : std::min(record.list + 2, lists() - 1);
        for (int later = record.list + 1; later <= last; ++later) {
            int position = find();
            if (position == length(record.list) || length(later) == 0)
                break;
            const RECT heading = at(record.list, position).rect;
            // The heading does not reach over this list, and the lists further right are not
            // tried.
            if (heading.right - at(later, 0).rect.left <= short_)
                break;
            int above = 0;
            while (above < length(later) && at(later, above).rect.top < heading.top)
                ++above;
            // Goes from the lowest such block upwards and inserts at the same position, which
            // keeps their order: with the heading at 3, b goes to 3, then a to 3, giving a, b,
            // heading.
            while (above-- > 0) {
                const RECT r = at(later, above).rect;
                const RECT across = {r.left, r.bottom, heading.right, heading.top};
                const bool inSection =
                    std::any_of(sections_.begin(), sections_.end(), [&](const RECT &s) { return Overlap(s, across); });
                // A recorded section between the block and the heading stops the move, except on a
                // page of four columns. For two columns the strip below the block must also be
                // free of text. The blocks above it then stay too.
                if ((inSection && !fourColumns_) ||
                    (columns == 2 && !free_of_text({r.left, r.bottom, r.right, heading.top})))
                    break;
                move_members(later, above, above + 1, record.list, position);
            }
        }
    }
}

} // namespace decomp
