// Lists that stand beside other text are kept whole while the page is cut into blocks.
//
// Names and prices of two lists side by side are four columns, and the steps that join columns cannot tell which belong
// together. Areas that are READ_ACROSS hold columns whose lines answer each other. They get the rest of their list here: lines
// that run on past the width of most others, rows above and below that leave the same white free, and what stands close
// below a row.
#include <utility>

#include "DECOMP/columns/columns.h"
#include "DECOMP/tables/table_parts.h"
#include "DECOMP/tables/tables.h"
#include "Ground/stop_point.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr int LEAST_GAP = 80; // hundredths of a letter's height

class List {
public:
    List(const Context &c, const RECT &known)
        : c_(c), words_(c.words), least_(words_.height() * LEAST_GAP / 100), limits_(between_alleys(known)),
          area_(with_whole_lines(known)), gaps_{{area_.left, area_.right}}
    {
        constexpr int MOST_WHITE = 125; // hundredths of the most between rows that are known
        Words below_each_other;
        for (int i = 0; i < words_.count(); ++i)
            if (const RECT &r = words_[i].rect; OverlapAcross(r, area_) && is_within_limits(r))
                below_each_other.push_back(r);
        rows_ = words_.rows_of(std::move(below_each_other));
        for (; end_ < rows_.count() && rows_.middle(end_) < area_.bottom; ++end_)
            first_ += rows_.middle(end_) < area_.top;
        std::vector<int> whites;
        for (size_t r = first_; r < end_; ++r) {
            gaps_ = FreeOf(gaps_, rows_[r].fields, least_);
            if (r > first_ && rows_[r].fields.size() > 1)
                whites.push_back(rows_.white_above(r));
        }
        white_ = median(whites);
        most_ = whites.empty() ? 0 : *std::max_element(whites.begin(), whites.end()) * MOST_WHITE / 100;
    }

    // Empty where the rows go on beside it, and not in another list: nobody knows yet how far. Lines to write on do as well.
    RECT rect(const std::vector<RECT> &others)
    {
        if (goes_on_beside(others) || !FindRowsToWriteOn(c_, rows_).empty())
            return {};
        while (end_ < rows_.count() && !rows_.begins_anew(first_, end_) &&
               (is_next_row(end_) || is_note(end_) || is_heading(end_)))
            ++end_;
        while (first_ > 0 && rows_.white_above(first_) <= most_) {
            const size_t row = first_ > 1 && is_closer(first_ - 1, rows_.white_above(first_)) ? first_ - 2 : first_ - 1;
            if (!has_both_sides(row))
                break;
            first_ = row;
        }
        if (end_ + 1 < rows_.count() && std::max(rows_.white_above(end_), rows_.white_above(end_ + 1)) <= most_)
            return {}; // some lines of a longer text, not a note below the list
        if (end_ < std::min(first_ + FEWEST_ROWS, rows_.count()) && rows_.white_above(end_) < words_.height() &&
            stands_alone())
            return {}; // a piece of a menu: the next line tells about its last dish
        return Hull(area_, rows_.area(first_, end_));
    }

private:
    static constexpr size_t FEWEST_ROWS = 4;

    bool is_closer(size_t row, int white) const
    {
        constexpr int CLOSER = 70; // hundredths of the white between others
        return 100 * rows_.white_above(row) < CLOSER * white;
    }
    std::vector<Span> gaps_left_by(size_t row) const { return FreeOf(gaps_, rows_[row].fields, least_); }

    bool is_next_row(size_t row) const { return rows_.white_above(row) <= most_ && has_both_sides(row); }
    bool is_note(size_t row) const { return is_closer(row, white_) && gaps_left_by(row).size() >= gaps_.size(); }

    // ASSETS, LIABILITIES: a name without a figure, and the next rows below it.
    bool is_heading(size_t row) const
    {
        return row + 1 < rows_.count() && rows_.white_above(row) <= most_ && gaps_left_by(row).size() >= gaps_.size() &&
               is_next_row(row + 1);
    }

    bool has_both_sides(size_t row) const // justified lines have wide spaces
    {
        const std::vector<Span> left = gaps_left_by(row);
        return std::any_of(left.begin(), left.end(), [&](const Span &gap) {
            return gap.width() > words_.wide() && rows_[row].stands_on_both_sides(gap);
        });
    }

    Span between_alleys(const RECT &area) const
    {
        Span limits = {0, c_.pageWidth};
        const int middle = (area.left + area.right) / 2;
        for (const Alley &alley : c_.alleys)
            if (const RECT &a = alley.rect; OverlapDown(a, area))
                limits = {a.right <= middle ? std::max(limits.left, int(a.right)) : limits.left,
                          a.left >= middle ? std::min(limits.right, int(a.left)) : limits.right};
        return limits;
    }

    bool is_within_limits(const RECT &r) const { return r.left >= limits_.left && r.right <= limits_.right; }

    template <class Visit>
    void each_in(const RECT &area, Visit visit) const
    {
        words_.each_between(area.top, area.bottom, [&](const PageWord &word) {
            const RECT &r = word.rect;
            if (r.top + r.bottom > 2 * area.top && r.top + r.bottom < 2 * area.bottom && OverlapAcross(r, area))
                visit(word);
            return true;
        });
    }

    RECT with_whole_lines(RECT area) const
    {
        for (RECT before{}; !SameRect(before, area);) {
            before = area;
            each_in(before, [&](const PageWord &word) {
                if (!is_within_limits(word.rect))
                    return;
                area = Hull(area, word.rect);
                for (const int next : {word.before, word.behind})
                    if (next >= 0 && is_within_limits(words_[next].rect) && goes_on_with(word.rect, words_[next].rect))
                        area = Hull(area, words_[next].rect);
            });
        }
        return area;
    }
    bool goes_on_with(const RECT &word, const RECT &next) const // behind a space
    {
        return std::max(word.left, next.left) - std::min(word.right, next.right) <= words_.wide();
    }

    bool stands_alone() const
    {
        return !words_.any_in({0, area_.top, area_.left, area_.bottom}) &&
               !words_.any_in({area_.right, area_.top, c_.pageWidth, area_.bottom});
    }

    bool goes_on_beside(const std::vector<RECT> &others) const
    {
        constexpr int FEWEST_WORDS = 2;
        constexpr int ROWS = 5; // more than a fifth of them
        const auto is_beside = [&](int n) {
            return n >= 0 && !OverlapAcross(words_[n].rect, area_) && is_within_limits(words_[n].rect) &&
                   std::none_of(others.begin(), others.end(),
                                [&](const RECT &other) { return Contains(other, words_[n].rect); });
        };
        int beside = 0;
        each_in(area_, [&](const PageWord &word) { beside += is_beside(word.before) || is_beside(word.behind); });
        return beside >= FEWEST_WORDS && ROWS * beside > int(end_ - first_) && !have_own_lines_beside();
    }

    // An address beside the number and the date of a letter.
    bool have_own_lines_beside() const
    {
        Words beside;
        words_.each_between(area_.top, area_.bottom, [&](const PageWord &word) {
            if (!OverlapAcross(word.rect, area_) && is_within_limits(word.rect))
                beside.push_back(word.rect);
            return true;
        });
        std::vector<RECT> rows;
        for (size_t r = first_; r < end_; ++r)
            rows.push_back(rows_[r].rect);
        return HaveOwnLines(Column(beside).lines, rows);
    }

    const Context &c_;
    const PageWords &words_;
    const int least_; // width of a gap
    const Span limits_;
    const RECT area_;            // of the rows that are known
    PageRows rows_;              // over the whole page
    size_t first_ = 0, end_ = 0; // those of the list
    std::vector<Span> gaps_;     // that they leave free
    int white_ = 0, most_ = 0;   // between two rows
};

// Whether a new list begins on the right of another, level with it: words behind numbers.
class Beginnings {
public:
    Beginnings(const Context &c, const std::vector<RECT> &known)
    {
        for (const RECT &rows : known) {
            Words words;
            c.words.each_between(rows.top, rows.bottom, [&](const PageWord &word) {
                if (Contains(rows, word.rect))
                    words.push_back(word.rect);
                return true;
            });
            Words first, last;
            bool head = true; // "Price" may stand above figures
            for (const Words &row : RowsOf(std::move(words)))
                if (row.size() > 1 && !std::exchange(head, false)) { // a single word is a heading
                    first.push_back(row.front());
                    last.push_back(row.back());
                }
            words_.push_back(!IsNumbers(c, Column(first)));
            numbers_.push_back(IsNumbers(c, Column(last)));
        }
    }
    bool part(size_t a, size_t b, const std::vector<RECT> &rows) const
    {
        const size_t left = rows[a].left < rows[b].left ? a : b, right = left == a ? b : a;
        return left != right && numbers_[left] && words_[right];
    }

private:
    std::vector<bool> words_, numbers_; // in the first and in the last column
};

std::vector<RECT> find_lists(const Context &c)
{
    std::vector<RECT> lists;
    const std::vector<RECT> rows = AreasOf(c, READ_ACROSS);
    const Beginnings beginnings(c, rows);
    for (size_t i = 0; i < rows.size(); ++i) {
        stop_point();
        std::vector<RECT> others;
        for (size_t k = 0; k < rows.size(); ++k)
            if (beginnings.part(i, k, rows))
                others.push_back(rows[k]);
        const RECT list = List(c, rows[i]).rect(others);
        if (!Empty(list) &&
            std::none_of(lists.begin(), lists.end(), [&](const RECT &other) { return Overlap(other, list); }))
            lists.push_back(list);
    }
    return lists;
}

// The lines around a list leave the page with it: left alone they would become a text that holds the same words.
RECT with_frame(const Context &c, const RECT &list)
{
    constexpr int NEAR = 10;  // a tenth of an inch
    constexpr int WHOLE = 75; // hundredths of the list's side
    const RECT around = Widened(list, c.xres / NEAR, c.yres / NEAR);
    RECT all = list;
    const auto add = [&](const RECT &rule, bool isSide) { // the line below a word is none
        if (isSide && Contains(around, rule))
            all = Hull(all, rule);
    };
    for (const RuleLine &rule : c.horizontalRules)
        add({rule.x, rule.y, rule.x + rule.length, rule.y + 1}, 100 * rule.length > WHOLE * Width(list));
    for (const RuleLine &rule : c.verticalRules)
        add({rule.x, rule.y, rule.x + 1, rule.y + rule.length}, 100 * rule.length > WHOLE * Height(list));
    return all;
}

bool is_in_text(const Context &c, const Block &list)
{
    return std::any_of(c.blocks.begin(), c.blocks.begin() + c.blockCount, [&](const Block &b) {
        return b.active && !b.acrossRows && IsTextLike(b) && Contains(b.rect, list.rect);
    });
}

// Frames around links look like one.
void drop_tables_in_contents(Context &c)
{
    for (const RECT &column : AreasOf(c, CONTENTS))
        for (int i = 0; i < c.blockCount; ++i)
            if (Contains(Widened(column, c.words.height()), c.blocks[i].rect))
                c.blocks[i].active = REMOVED;
    RemoveDeadBlocks(c);
}

} // namespace

void KeepListsWhole(Context &c)
{
    constexpr int AROUND = 60; // a sixtieth of an inch
    drop_tables_in_contents(c);
    std::vector<RECT> lists = AreasOf(c, WHOLE_LISTS);
    const std::vector<RECT> more = find_lists(c);
    lists.insert(lists.end(), more.begin(), more.end());
    for (const RECT &list : lists) {
        const RECT area = Intersect(Widened(with_frame(c, list), c.xres / AROUND, c.yres / AROUND), c.area);
        if (AlleyAcross(c, list) || CountBlocksOverlapping(c, area))
            continue;
        if (const int i = AddTableBlock(c, area, 1); i >= 0)
            c.blocks[i].acrossRows = true;
    }
}

// From here on they are texts: the search for tables looks into them as into any other, but for the columns of contents.
// Where the frame of a larger text has joined all around a list, that text holds its words already.
void ReleaseLists(Context &c)
{
    const std::vector<RECT> contents = AreasOf(c, CONTENTS);
    for (int i = 0; i < c.blockCount; ++i)
        if (Block &list = c.blocks[i]; list.acrossRows && is_in_text(c, list))
            list.active = REMOVED;
    RemoveDeadBlocks(c);
    for (int i = 0; i < c.blockCount; ++i)
        if (Block &b = c.blocks[i]; b.acrossRows) {
            b.type = TEXT;
            b.active = LIVE;
            b.passFlags = std::any_of(contents.begin(), contents.end(),
                                      [&](const RECT &column) { return Contains(b.rect, column); });
        }
}

bool IsTakenByRows(const Context &c, const RECT &area)
{
    constexpr int WIDEST = 150; // hundredths of the list's width: of a wider area it is only a part
    return std::any_of(c.blocks.begin(), c.blocks.begin() + c.blockCount, [&](const Block &b) {
        return b.acrossRows && Overlap(b.rect, area) && 100 * Width(area) < WIDEST * Width(b.rect);
    });
}

} // namespace decomp
