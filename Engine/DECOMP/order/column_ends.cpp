// Where columns end: at the line at the head or the foot of the page, between sections, at rows of tables, and where the
// white between two columns does.
#include "DECOMP/columns/columns.h"
#include "DECOMP/order/order.h"
#include "DECOMP/order/page_texts.h"

namespace decomp {

namespace {

class Ends {
public:
    Ends(const PageTexts &page, int width, std::vector<Alley> &alleys)
        : page_(page), texts_(page.texts), pictures_(page.pictures), slack_(page.slack), short_(page.shortUnit),
          width_(width), alleys_(alleys)
    {
        for (const Block &b : texts_)
            all_ = Hull(all_, b.rect);
    }

    // Titles in the middle of the page stand over all its columns, also where no text of the first one is as wide.
    bool add_titles()
    {
        constexpr int HIGHEST = 3; // fifths of an inch
        const size_t before = separators_.size();
        const std::vector<RECT> texts = from_edge(true);
        for (const RECT &title : texts) {
            const auto beside = [&](const RECT &r) { return OverlapDown(r, title); };
            if (Height(title) > HIGHEST * short_ || !Near(title.left - all_.left, all_.right - title.right, short_) ||
                std::count_if(texts.begin(), texts.end(), beside) > 1)
                break;
            separators_.push_back({0, title.bottom, width_, title.bottom});
        }
        return separators_.size() > before;
    }

    // The name of a firm, and on the right "Invoice" or a number, which does not begin where the text below it does.
    bool is_letterhead(const RECT &line) const
    {
        constexpr int HIGHEST = 4; // fifths of an inch
        std::vector<RECT> parts;
        const RECT *below = nullptr;
        for (const Block &b : texts_)
            if (b.rect.top < line.bottom)
                parts.push_back(b.rect);
        if (parts.size() != 2 || Height(line) > HIGHEST * short_)
            return false;
        const auto [left, right] =
            std::minmax(parts[0], parts[1], [](const RECT &a, const RECT &b) { return a.left < b.left; });
        for (const Block &b : texts_)
            if (b.rect.top >= line.bottom && across(b.rect, right) && (!below || b.rect.top < below->top))
                below = &b.rect;
        const int common = std::min(left.bottom, right.bottom) - std::max(left.top, right.top);
        return below && 3 * common > std::min(Height(left), Height(right)) && right.right > all_.right - slack_ &&
               right.left > below->left + short_ / 2;
    }

    // Titles side by side, each at the left side of its column. What runs along the head ends at the right side of the page.
    bool are_headings(const RECT &line) const
    {
        const auto begins_column = [&](const RECT &title) {
            const Block *below = nullptr;
            for (const Block &b : texts_)
                if (b.rect.top >= line.bottom && across(b.rect, title) && (!below || b.rect.top < below->rect.top))
                    below = &b;
            return below && Near(below->rect.left, title.left, slack_);
        };
        int count = 0;
        for (const Block &b : texts_)
            if (b.rect.top < line.bottom && (++count, !begins_column(b.rect)))
                return false;
        return count > 1 && line.right < all_.right - slack_;
    }

    // The line at the head or the foot of the page is no part of its columns. It stands farther from them than it is high,
    // as no heading does, and keeps to the sides or the middle of the text: elsewhere it heads the highest column.
    void add_running_line(bool head)
    {
        constexpr int CENTRED = 2; // fifths of an inch that its margins may differ by
        constexpr int APART = 125; // hundredths of its height
        const auto runs = [&](const RECT &line) {
            const int left = line.left - all_.left, right = all_.right - line.right;
            return std::min(left, right) <= short_ || Near(left, right, CENTRED * short_);
        };
        RECT line{};
        for (const RECT &r : from_edge(head)) {
            if (Empty(line) || r.top < line.bottom) {
                line = Hull(line, r);
                continue;
            }
            const int y = head ? line.bottom : -line.bottom;
            const bool apart = Height(line) <= short_ && 100 * (r.top - line.bottom) >= APART * Height(line) &&
                               runs(line) && !(head && are_headings(line));
            if (apart || (head && is_letterhead(line)))
                separators_.push_back({0, y, width_, y});
            return;
        }
    }

    // Texts of several panels that begin together, far below all others, are read after them.
    bool begin_level_below(int y) const
    {
        std::vector<RECT> below;
        for (const Block &b : texts_)
            if (b.rect.top >= y)
                below.push_back(b.rect);
        const auto first =
            std::min_element(below.begin(), below.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
        return below.size() > 1 &&
               std::all_of(below.begin(), below.end(), [&](const RECT &r) { return Near(r.top, first->top, slack_); });
    }

    // Each panel of a folded sheet has its own.
    void add_ends_of_sections(const OrderPage &page)
    {
        std::vector<RECT> pictures;
        for (const Block &p : pictures_)
            if (std::none_of(texts_.begin(), texts_.end(),
                             [&](const Block &t) { return Overlap(p.rect, Widened(t.rect, -slack_)); }))
                pictures.push_back(p.rect);
        std::vector<RECT> all;
        for (const Block &b : texts_)
            all.push_back(b.rect);
        std::vector<int> sides = FoldsOf({page.pageWidth, page.pageHeight}, all, short_);
        if (!sides.empty())
            for (const SectionEnd &end : EndsOfSections(all, pictures, short_))
                if (begin_level_below(end.line.top))
                    separators_.push_back(end.line);
        for (const int x : sides)
            alleys_.push_back({{x - slack_, 0, x + slack_, page.pageHeight}, 0});
        sides.push_back(page.pageWidth);
        int left = 0;
        for (const int right : sides) {
            std::vector<RECT> texts;
            for (const Block &b : texts_)
                if (b.rect.left >= left && b.rect.left < right)
                    texts.push_back(b.rect);
            for (const auto &[line, columns] : EndsOfSections(texts, pictures, short_)) {
                const RECT above = {line.left, line.top - short_, line.right, line.top};
                const RECT below = {line.left, line.top, line.right, line.top + short_};
                const auto goes_on = [&](const Alley &a) { return Overlap(a.rect, above) && Overlap(a.rect, below); };
                if (columns || std::none_of(alleys_.begin(), alleys_.end(), goes_on))
                    add_beside_side_bars(line, goes_on);
            }
            std::vector<RECT> beside;
            std::copy_if(pictures.begin(), pictures.end(), std::back_inserter(beside),
                         [&](const RECT &r) { return r.left >= left && r.left < right; });
            add_headlines(texts, beside);
            left = right;
        }
    }

    // An article ends above the headline of the next one.
    void add_headlines(const std::vector<RECT> &texts, const std::vector<RECT> &pictures)
    {
        std::vector<RECT> all = texts;
        all.insert(all.end(), pictures.begin(), pictures.end());
        for (const RECT &text : texts) {
            std::vector<RECT> others = all;
            for (const Block &b : page_.openings)
                if (!page_.introduces(b.rect, text))
                    others.push_back(b.rect);
            if (const RECT columns = HeadedColumns(text, others, short_); !Empty(columns))
                separators_.push_back({columns.left, columns.top, columns.right, columns.top});
        }
    }

    // No section goes over the side of a bar, which is read for itself.
    template <class GoesOn>
    void add_beside_side_bars(RECT line, GoesOn goes_on)
    {
        for (const Alley &alley : alleys_)
            if (alley.sideBar && goes_on(alley) && alley.rect.left > line.left && alley.rect.right < line.right) {
                separators_.push_back({line.left, line.top, alley.rect.left, line.bottom});
                line.left = alley.rect.right;
            }
        separators_.push_back(line);
    }

    // Tables side by side, of which two stand below one column, belong to no column: all end above them.
    void add_table_rows()
    {
        constexpr size_t FEWEST_TABLES = 3; // side by side
        for (const Block &first : texts_) {
            if (first.type != TABLE)
                continue;
            RECT row = first.rect;
            std::vector<RECT> tables;
            for (const Block &b : texts_)
                if (b.type == TABLE && Near(b.rect.top, first.rect.top, short_) &&
                    Near(b.rect.bottom, first.rect.bottom, short_)) {
                    row = Hull(row, b.rect);
                    tables.push_back(b.rect);
                }
            const auto covers_two = [&](const Block &b) {
                return b.type != TABLE && !OverlapDown(b.rect, row) &&
                       std::count_if(tables.begin(), tables.end(),
                                     [&](const RECT &table) { return across(table, b.rect); }) > 1;
            };
            if (first.rect.left > row.left || tables.size() < FEWEST_TABLES ||
                std::none_of(texts_.begin(), texts_.end(), covers_two))
                continue;
            int top = row.top; // with the titles of the tables
            for (const Block &b : texts_)
                if (Height(b.rect) <= short_ && b.rect.bottom <= row.top + slack_ && row.top - b.rect.bottom < short_ &&
                    OverlapAcross(b.rect, row))
                    top = std::min(top, int(b.rect.top));
            for (const int y : {top, int(row.bottom)})
                separators_.push_back({row.left, y, row.right, y});
        }
    }

    // Two tables that begin and end level are read before a note that stands below the first one alone, unless the white between
    // them parts columns that go on there.
    void add_ends_of_pairs()
    {
        for (const Block &left : texts_)
            for (const Block &right : texts_) {
                const RECT &a = left.rect, &b = right.rect;
                if (left.type != TABLE || right.type != TABLE || b.left < a.right || !Near(a.top, b.top, short_) ||
                    !Near(a.bottom, b.bottom, short_))
                    continue;
                const int y = std::max(a.bottom, b.bottom);
                const bool hasOwn = std::any_of(texts_.begin(), texts_.end(), [&](const Block &text) {
                    return text.rect.top >= y - slack_ && across(text.rect, b) && !across(text.rect, a);
                });
                const bool goesOn = std::any_of(alleys_.begin(), alleys_.end(), [&](const Alley &alley) {
                    return alley.rect.left >= a.right - slack_ && alley.rect.right <= b.left + slack_ &&
                           alley.rect.top < y && alley.rect.bottom > y + short_;
                });
                if (!hasOwn && !goesOn)
                    separators_.push_back({a.left, y, b.right, y});
            }
    }

    // A column is narrower where it runs beside a picture.
    RECT with_pictures_beside(const RECT &text) const
    {
        RECT all = text;
        for (const Block &p : pictures_)
            if (OverlapDown(p.rect, text) && !across(p.rect, text) &&
                std::max(p.rect.left - text.right, text.left - p.rect.right) < short_)
                all = Hull(all, p.rect);
        return all;
    }

    // Where an alley begins or ends, so do the columns on its sides, unless one of them goes on close by.
    void add_end_of_columns(const RECT &alley, bool top)
    {
        constexpr int BESIDE = 2; // fifths of an inch
        RECT left{}, right{};
        for (const Block &b : texts_) {
            const RECT &r = b.rect;
            if (!OverlapDown(r, alley))
                continue;
            if (r.right <= alley.right && alley.left - r.right < BESIDE * short_)
                left = Hull(left, r);
            if (r.left >= alley.left && r.left - alley.right < BESIDE * short_)
                right = Hull(right, r);
        }
        const int y = top ? alley.top : alley.bottom, near = short_ / 2;
        if (!top && !Near(left.bottom, right.bottom, short_)) // the longer one may go on below a heading
            return;
        const RECT outside = {left.left, top ? y - near : y + slack_, right.right, top ? y - slack_ : y + near};
        const auto goes_on = [&](const Block &b) { // also after a blank line
            const RECT whole = with_pictures_beside(b.rect);
            const bool heading = Height(b.rect) <= short_;
            const auto in = [&](const RECT &column) {
                return b.rect.left > column.left - slack_ && whole.left < column.left + slack_ &&
                       b.rect.right < column.right + slack_ && (heading || whole.right > column.right - slack_);
            };
            const int from = top ? b.rect.bottom : y, to = top ? y : b.rect.top;
            return Overlap(b.rect, outside) ||
                   (from < to && page_.white_between(from, to, b.rect) <= short_ && (in(left) || in(right)));
        };
        if (!Empty(left) && !Empty(right) && std::none_of(texts_.begin(), texts_.end(), goes_on))
            separators_.push_back({left.left, y, right.right, y});
    }

    std::vector<RECT> separators_;

private:
    // The texts from the head of the page downwards, or as from its foot upwards.
    std::vector<RECT> from_edge(bool head) const
    {
        std::vector<RECT> rows;
        for (const Block &b : texts_)
            rows.push_back(head ? b.rect : RECT{b.rect.left, -b.rect.bottom, b.rect.right, -b.rect.top});
        std::sort(rows.begin(), rows.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
        return rows;
    }

    bool across(const RECT &a, const RECT &b) const { return page_.across(a, b); }

    const PageTexts &page_;
    const std::vector<Block> &texts_, &pictures_;
    const int slack_, short_, width_;
    RECT all_{}; // texts
    std::vector<Alley> &alleys_;
};

} // namespace

std::vector<RECT> FindEndsOfColumns(const PageTexts &texts, const OrderPage &page, std::vector<Alley> &alleys)
{
    Ends ends(texts, page.pageWidth, alleys);
    if (!page.oneBlock) {
        if (!ends.add_titles())
            ends.add_running_line(true);
        ends.add_running_line(false);
        ends.add_ends_of_sections(page);
    }
    ends.add_table_rows();
    ends.add_ends_of_pairs();
    for (const Alley &alley : alleys)
        for (const bool top : {true, false})
            if (!alley.sideBar)
                ends.add_end_of_columns(alley.rect, top);
    std::erase_if(ends.separators_, [&](const RECT &end) { return texts.is_interruption(end); });
    return std::move(ends.separators_);
}

} // namespace decomp
