// A headline over several columns is shorter than they are wide. White around it and texts that begin level below tell; a column
// beside it may have ended with the article above.
#include <algorithm>
#include <climits>
#include <cstdlib>

#include "DECOMP/order/order.h"

namespace decomp {

namespace {

class Headline {
public:
    Headline(const RECT &headline, const std::vector<RECT> &texts, int fifth)
        : line_(headline), texts_(texts), fifth_(fifth), level_(fifth / 4)
    {
        for (const RECT &r : texts)
            if (OverlapAcross(r, line_) && r.top >= line_.bottom - level_)
                top_ = std::min(top_, int(r.top));
    }

    RECT columns() const
    {
        constexpr int HIGHEST = 5; // fifths of an inch: two lines
        if (top_ == INT_MAX || Height(line_) > HIGHEST * fifth_)
            return {};
        RECT columns = line_;
        bool hasOthers = false;
        int begin = top_; // of the highest one
        std::vector<RECT> below;
        const auto add = [&](const RECT &r) { columns = Hull(columns, {r.left, line_.top, r.right, line_.bottom}); };
        for (const RECT &r : texts_) {
            const bool isNear = begins_near(r);
            if (std::abs(r.top - top_) > level_ && !isNear)
                continue;
            add(r);
            begin = std::min(begin, int(r.top));
            hasOthers |= stands_behind(r) && (isNear || !is_low(r)); // else it is a headline itself
            if (OverlapAcross(r, line_))
                below.push_back(r);
        }
        if (const RECT ended = ended_beside(below); !Empty(ended)) {
            add(ended);
            hasOthers = true;
        }
        return hasOthers && stands_in_place(columns) && has_white_around(columns, begin) &&
                       (stands_over_several(below) || !runs_past(columns.left))
                   ? columns
                   : RECT{};
    }

private:
    // The line may reach a little over it.
    bool stands_behind(const RECT &r) const
    {
        return r.left > line_.left + fifth_ && 2 * (line_.right - r.left) < Width(r);
    }

    bool is_low(const RECT &r) const { return Height(r) <= fifth_; }

    // Below a single line close to its text, columns may begin a little lower: with the white over a heading or a box. Or a box
    // stands right below the line; what begins there beside it is another text of the next column.
    bool begins_near(const RECT &r) const
    {
        return is_low(line_) && top_ - line_.bottom < fifth_ && r.top < top_ + fifth_ &&
               (r.top > top_ ? !is_low(r) || heads_text(r)
                             : r.top >= line_.bottom && !is_low(r) && OverlapAcross(r, line_));
    }

    bool heads_text(const RECT &r) const
    {
        return std::any_of(texts_.begin(), texts_.end(), [&](const RECT &text) {
            return OverlapAcross(text, r) && text.top >= r.bottom - level_ && text.top < r.bottom + fifth_;
        });
    }

    static bool stands_over_several(const std::vector<RECT> &below)
    {
        return std::any_of(below.begin(), below.end(), [&](const RECT &a) {
            return std::any_of(below.begin(), below.end(), [&](const RECT &b) { return !OverlapAcross(a, b); });
        });
    }

    // A column on the left: then a line no wider than its own column is the heading of that one.
    bool runs_past(int left) const
    {
        return std::any_of(texts_.begin(), texts_.end(), [&](const RECT &r) {
            return r.right <= left && r.top < line_.top - level_ && r.bottom > line_.bottom + level_;
        });
    }

    // A column on the right of a headline over several others that ended with them, and has nothing below: it is the last one of
    // the article above. Empty for none.
    RECT ended_beside(const std::vector<RECT> &below) const
    {
        constexpr int LEAST = 5;  // fifths of an inch: a shorter text is no column
        constexpr int UNEVEN = 6; // fifths of an inch, from the end of one column to that of another
        if (!stands_over_several(below))
            return {};
        int end = 0; // of the columns above it
        for (const RECT &r : texts_)
            if (OverlapAcross(r, line_) && r.bottom <= line_.top)
                end = std::max(end, int(r.bottom));
        const auto has_ended = [&](const RECT &r) {
            return r.left > line_.right && Height(r) > LEAST * fifth_ && Near(r.bottom, end, UNEVEN * fifth_) &&
                   r.bottom <= line_.top && std::none_of(texts_.begin(), texts_.end(), [&](const RECT &text) {
                       return OverlapAcross(text, r) && text.top >= r.bottom;
                   });
        };
        const auto ended = std::find_if(texts_.begin(), texts_.end(), has_ended);
        return ended == texts_.end() ? RECT{} : *ended;
    }

    // It begins with the columns, or stands in their middle.
    bool stands_in_place(const RECT &columns) const
    {
        constexpr int INDENT = 2; // fifths of an inch
        const int before = line_.left - columns.left, behind = columns.right - line_.right;
        return std::min(before, std::abs(before - behind)) <= INDENT * fifth_;
    }

    bool has_white_around(const RECT &columns, int begin) const
    {
        constexpr int ROOM_ABOVE = 80; // hundredths of the white below it, at least
        const RECT around = {columns.left, line_.top - ROOM_ABOVE * (top_ - line_.bottom) / 100, columns.right,
                             begin - level_};
        return std::none_of(texts_.begin(), texts_.end(),
                            [&](const RECT &r) { return !SameRect(r, line_) && Overlap(r, around); });
    }

    const RECT line_;
    const std::vector<RECT> &texts_;
    const int fifth_, level_;
    int top_ = INT_MAX; // of what is below it
};

} // namespace

RECT HeadedColumns(const RECT &headline, const std::vector<RECT> &texts, int fifth)
{
    return Headline(headline, texts, fifth).columns();
}

} // namespace decomp
