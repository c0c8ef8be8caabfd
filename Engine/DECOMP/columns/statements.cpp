// Statements of accounts: figures in columns below a head of several lines, with ruling lines that lie across only.
//
// The names of the columns stand on the line below them, one with four lines, the next with one. Row by row they are no rows, and
// a name over several columns closes the white between these. What tells the head is the ruling line that parts it from the
// figures: it goes up to the first line that lies over all of them, or as far as its lines follow each other.
#include "DECOMP/columns/searches.h"
#include "Ground/stop_point.h"
#include "IMG/marks.h"
#include "medians.h"

namespace decomp {

namespace {

class Search {
public:
    // Below a ruling line that lies under a head.
    Search(const Context &c, const PageWords &words, const RECT &line)
        : c_(c), words_(words), height_(words.height()), line_(line),
          rows_(words.rows_of(words.in({line_.left - overhang(), 0, line_.right + overhang(), c.pageHeight}))),
          first_(row_below(line.top))
    {
    }

    // Its rectangle is empty when it is none.
    KnownArea find()
    {
        if (!first_ || !begins_here())
            return {};
        if (!hasNames_)
            if (const RECT whole = with_names(); whole.left < line_.left)
                return Search(c_, words_, whole).find();
        if (!hasNames_)
            return {};
        if (!find_end())
            return {};
        const size_t list = start_of_list();
        const bool isInList = list < first_;
        if (isInList && line_above(list))
            return {}; // that line tells what the head is, as on a statement of a bank
        first_ = list;
        const size_t head = start_of_head();
        if (head == first_ && !isInList)
            return {};
        const int endOfFirstRow =
            isInList && head < first_ ? (rows_[first_ - 1].rect.bottom + rows_[first_].rect.top) / 2 : line_.top;
        const RECT all = rows_.area(head, end_);
        const RECT table = {all.left, top_of(head), all.right, bottom()};
        const std::vector<Span> columns = gaps(head);
        const bool isPlain = !isInList && head + 1 == first_ && !hasSigns_; // other steps know its columns and rows
        return isPlain || cuts_lines(table) ? KnownArea{} : KnownArea{STATEMENT, table, columns, {endOfFirstRow}};
    }

private:
    static constexpr int FEWEST_FIGURES = 2; // in the first row
    static constexpr int APART = 3;          // heights of a letter between two rows at most

    int overhang() const { return c_.xres / 15; } // of words over the ends of a line

    // The line lies over the figures alone: with the names before them.
    RECT with_names() const
    {
        constexpr int ROWS = 40;   // heights of a letter
        constexpr int WIDEST = 10; // heights of a letter between a name and its figures
        RECT line = line_;
        for (int before = line.left + 1; line.left < before;) {
            before = line.left;
            words_.each_between(line.bottom, line.bottom + ROWS * height_, [&](const PageWord &word) {
                if (word.rect.left < before && word.rect.right > before - WIDEST * height_)
                    line.left = std::min(line.left, word.rect.left);
                return true;
            });
        }
        return stands_beside(line) ? line : line_;
    }

    // A column of text beside the table has lines of its own.
    bool stands_beside(const RECT &line) const
    {
        constexpr int ROWS = 40; // heights of a letter
        const int bottom = line.bottom + ROWS * height_;
        const Column names(words_.in({line.left, line.bottom, line_.left, bottom}));
        const Column figures(words_.in({line_.left, line.bottom, line_.right + overhang(), bottom}));
        return 2 * names.count() > figures.count() && figures.count() && BelongToFigures(c_, figures, names);
    }

    size_t row_below(int y) const
    {
        size_t r = 0;
        while (r < rows_.count() && rows_.middle(r) < y)
            ++r;
        return r;
    }

    std::vector<RECT> amounts_in(size_t row) const
    {
        std::vector<RECT> amounts;
        std::copy_if(rows_[row].words.begin(), rows_[row].words.end(), std::back_inserter(amounts),
                     [&](const RECT &word) { return IsAmount(c_, word, height_) && is_figure(word); });
        return amounts;
    }

    // With names above the line and figures below it.
    bool begins_here()
    {
        constexpr size_t NAME_ROWS = 3; // a heading, or a name of several lines
        if (!amounts_in(first_ - 1).empty())
            return false;
        for (size_t r = first_; r < std::min(first_ + NAME_ROWS, rows_.count()); ++r) {
            if (r > first_ && line_above(r))
                return false; // the names follow
            if (const std::vector<RECT> amounts = amounts_in(r); !amounts.empty()) {
                digit_ = height_of_digits(amounts);
                const Words &words = rows_[r].words;
                const auto names =
                    std::find_if(words.rbegin(), words.rend(), [&](const RECT &word) { return !is_figure(word); });
                auto first = names.base();
                if (first != words.begin() && words.end() - first > 1 && is_sign(first[0]) &&
                    closes_word(first[-1], first[0], first[1]))
                    ++first; // the B of "Office B" is no figure
                const Words figures(first, words.end());
                figures_ = figures.empty() ? 0 : figures.front().left;
                for (size_t k = first_; k < std::min(r + 2, rows_.count());
                     ++k) // the figures may stand beside its middle
                    hasNames_ |= rows_[k].rect.left < figures_ - height_;
                return int(figures.size()) >= FEWEST_FIGURES;
            }
        }
        return false;
    }

    int height_of_digits(const std::vector<RECT> &amounts) const
    {
        std::vector<RECT> marks;
        std::vector<int> heights;
        for (const RECT &amount : amounts)
            add_marks(c_.image, &amount, marks);
        for (const RECT &mark : marks)
            heights.push_back(Height(mark));
        return median(heights);
    }

    // Digits, maybe in brackets; a sign or a dash alone.
    bool is_figure(const RECT &word) const
    {
        constexpr int LOW = 85; // hundredths of a digit's height, more than a small letter has
        std::vector<RECT> marks;
        add_marks(c_.image, &word, marks);
        // Of a digit that came in two, as 5 does. The dot of an i is smaller.
        const auto is_piece = [&](const RECT &mark) {
            return std::any_of(marks.begin(), marks.end(), [&](const RECT &other) {
                return !SameRect(mark, other) && OverlapAcross(mark, other) && 3 * Height(other) > digit_;
            });
        };
        const auto low = std::count_if(marks.begin(), marks.end(), [&](const RECT &mark) {
            return 100 * Height(mark) < LOW * digit_ && 2 * Height(mark) > digit_ && !is_piece(mark);
        });
        return marks.size() < 2 || low == 0;
    }

    bool has_words_over_figures(size_t row) const
    {
        return std::any_of(rows_[row].words.begin(), rows_[row].words.end(),
                           [&](const RECT &word) { return word.left > figures_ - height_ && !is_figure(word); });
    }

    // As below a list of goods: far from the names, and close to its figure.
    bool has_name_of_sum(size_t row) const
    {
        const RECT &first = rows_[row].words.front();
        return 2 * first.left > line_.left + figures_ && first.left < figures_ - height_ && !is_figure(first);
    }

    bool find_end()
    {
        constexpr int FEWEST_ROWS = 4;
        constexpr int WRAPPED = 3;         // a third of the rows
        constexpr size_t MOST_BETWEEN = 4; // rows without figures
        int count = 0, wrapped = 0;
        for (size_t r = first_; r < rows_.count() && r <= std::max(first_, end_) + MOST_BETWEEN; ++r) {
            if (r > first_ && rows_.white_above(r) > APART * height_)
                break;
            if (has_words_over_figures(r) || has_name_of_sum(r))
                break;
            if (rows_[r].rect.right > figures_) {
                ++count;
                wrapped += r > first_ && is_wrapped(r);
                end_ = r + 1;
            }
        }
        while (end_ && end_ < rows_.count() && rows_.white_above(end_) < height_ && rows_[end_].rect.right < figures_)
            ++end_; // a name of several lines
        return count >= FEWEST_ROWS && WRAPPED * wrapped < count;
    }

    // "2,089.38" below "USD", without a name of its own: the two are one row.
    bool is_wrapped(size_t row) const
    {
        return rows_[row].rect.left > figures_ - height_ && rows_[row - 1].rect.right > figures_ &&
               !amounts_in(row).empty() && amounts_in(row - 1).empty();
    }

    // Titles and text begin over the names of the rows and go on over the figures.
    bool is_of_head(size_t row) const
    {
        return amounts_in(row).empty() &&
               std::none_of(rows_[row].fields.begin(), rows_[row].fields.end(), [&](const Span &field) {
                   return 2 * field.left < line_.left + figures_ && field.right > figures_ + APART * height_;
               });
    }

    // The ruling line between a row and the one above it, or null.
    const RuleLine *line_above(size_t row) const
    {
        const int top = row ? rows_.middle(row - 1) : rows_[row].rect.top - APART * height_;
        const RuleLine *widest = nullptr;
        for (const RuleLine &rule : c_.horizontalRules)
            if (rule.y > top && rule.y < rows_[row].rect.top + height_ / 3 && rule.length > c_.xres / 2 &&
                rule.x + rule.length > line_.left + overhang() && rule.x + rule.length < line_.right + overhang() &&
                (!widest || rule.length > widest->length))
                widest = &rule;
        return widest;
    }

    bool lies_over_all(const RuleLine &rule) const
    {
        return rule.x < figures_ + APART * height_ && rule.x + rule.length > line_.right - overhang();
    }

    size_t start_of_head() const
    {
        constexpr size_t MOST_ROWS = 12;
        size_t start = first_, near = first_;
        bool close = true;
        for (size_t r = first_; r-- > 0 && r + MOST_ROWS > first_ && is_of_head(r);) {
            if (r + 1 < first_ && rows_.white_above(r + 1) > APART * height_)
                break;
            const RuleLine *below = r + 1 < first_ ? line_above(r + 1) : nullptr;
            close = close && (r + 1 == first_ ||
                              ((below || rows_.white_above(r + 1) < height_) && !StandsBelowTexts(c_, rows_, r + 1)));
            if (close)
                near = r;
            if (const RuleLine *rule = line_above(r);
                rule && lies_over_all(*rule) && !(r && !amounts_in(r - 1).empty()))
                start = r;
        }
        if (start == first_ && near && !amounts_in(near - 1).empty() && rows_.white_above(near) < height_)
            return first_; // these are rows as well: "(383)" has no point
        if (start == first_)
            for (start = near; start + 1 < first_ && rows_[start].rect.right < figures_ - height_;)
                ++start; // a heading of the table
        return start && stands_over_columns(start - 1) ? start - 1 : start;
    }

    // Orders have lines between their articles, and a number or a note below each name: above such a line ends an article, and
    // no head. Where the first of them begins; else the row below the line.
    size_t start_of_list() const
    {
        size_t start = first_;
        if (rows_[first_ - 1].rect.right > figures_)
            return start;
        const auto is_row = [&](size_t r) { return !has_words_over_figures(r) || !amounts_in(r).empty(); }; // "+481.96"
        for (size_t r = first_; r-- > 0 && is_row(r);) {
            const int white = rows_.white_above(r + 1);
            if (white > APART * height_)
                break;
            if (rows_[r].rect.right > figures_ || (start == r + 1 && start < first_ && white < height_))
                start = r;
        }
        return start;
    }

    // What all columns of figures have in common, above a line of its own.
    bool stands_over_columns(size_t row) const
    {
        const RuleLine *rule = line_above(row + 1);
        const RECT &name = rows_[row].rect;
        return rule && rule->x > line_.left + APART * height_ && rows_[row].fields.size() == 1 &&
               rule->y - name.bottom < height_ && is_of_head(row) &&
               Near(name.left + name.right, 2 * rule->x + rule->length, APART * height_);
    }

    int top_of(size_t head) const
    {
        const int paleLine = c_.yres / 60;
        const int above = head ? rows_[head - 1].rect.bottom + 1 : 0;
        if (const RuleLine *rule = line_above(head))
            return std::min(std::max(rule->y1, rule->y2) + paleLine, rows_[head].rect.top - 1);
        return std::max(above, rows_[head].rect.top - height_ / 2);
    }

    // A digit or the sign of a currency.
    bool is_sign(const RECT &word) const
    {
        std::vector<RECT> marks;
        add_marks(c_.image, &word, marks);
        return marks.size() == 1 && 2 * Height(word) > digit_;
    }

    // "10,79 €": a space behind its figure, and farther from the next one. So does the B of "Office B" stand behind its name.
    bool closes_word(const RECT &word, const RECT &sign, const RECT &next) const
    {
        const int space = sign.left - word.right;
        return space < digit_ && 2 * space < next.left - sign.right && !is_sign(word);
    }

    // Names may run on over it, figures never.
    std::vector<Span> white_between(const Words &words, int least) const
    {
        constexpr int ANY = -1;
        const PageRows body = words_.rows_of(words);
        std::vector<Span> gaps;
        for (const Span &gap : body.free_gaps(0, body.count(), least, ANY)) {
            std::vector<Span> pieces = {gap};
            for (const RECT &word : words)
                if (word.left > figures_ - height_)
                    pieces = FreeOf(pieces, {{word.left, word.right}}, 1);
            const auto widest = std::max_element(pieces.begin(), pieces.end(), IsNarrower);
            for (auto piece = pieces.begin(); piece != pieces.end(); ++piece)
                if (piece == widest || piece->width() > least)
                    gaps.push_back(*piece);
        }
        return gaps;
    }

    // A single digit does: its column has a name, or much white behind it. The name over a sign lies over the figure behind it, too.
    bool has_own_column(const RECT &sign, const std::vector<Span> &gaps, size_t head) const
    {
        constexpr int FARTHEST = 6; // heights of a letter, from a sign to the longest figure behind it
        const auto gap = std::find_if(gaps.begin(), gaps.end(),
                                      [&](const Span &g) { return g.left < sign.left && sign.right < g.right; });
        if (gap == gaps.end())
            return false;
        return gap->right - sign.right > FARTHEST * height_ ||
               std::any_of(rows_.begin() + ptrdiff_t(head), rows_.begin() + ptrdiff_t(first_), [&](const Row &row) {
                   return std::any_of(row.fields.begin(), row.fields.end(), [&](const Span &name) {
                       return name.left > gap->left && name.right < gap->right && name.left < sign.right &&
                              name.right > sign.left;
                   });
               });
    }

    // White between the figures, up to the signs that stand before some of them. The names above leave a part of it free.
    std::vector<Span> gaps(size_t head)
    {
        const int least = height_ / 2;
        Words figures, signs;
        int rows = 0, closed = 0;
        for (size_t r = first_; r < end_; ++r) {
            const Words &words = rows_[r].words;
            rows += rows_[r].rect.right > figures_;
            for (size_t w = 0; w < words.size(); ++w)
                if (words[w].left <= figures_ - height_ || !is_sign(words[w])) {
                    figures.push_back(words[w]);
                } else if (w && w + 1 < words.size() && closes_word(words[w - 1], words[w], words[w + 1])) {
                    figures.back() = Hull(figures.back(), words[w]);
                    ++closed;
                } else {
                    signs.push_back(words[w]);
                }
        }
        hasSigns_ = 2 * closed > rows; // a few are a 1 that stands apart in its figure
        std::vector<Span> gaps = white_between(figures, least);
        if (const auto digits = std::partition(signs.begin(), signs.end(),
                                               [&](const RECT &sign) { return !has_own_column(sign, gaps, head); });
            digits != signs.end()) {
            figures.insert(figures.end(), digits, signs.end());
            signs.erase(digits, signs.end());
            gaps = white_between(figures, least);
        }
        for (Span &gap : gaps) {
            for (const RECT &sign : signs)
                if (sign.left > gap.left + least / 2 && sign.left < gap.right) {
                    gap.right = sign.left;
                    hasSigns_ = true;
                }
            for (size_t r = first_; r-- > head && (r + 1 == first_ || !line_above(r + 1));)
                gap = WidestFreeOf(gap, rows_[r].fields);
        }
        return gaps;
    }

    // A text that is wider than the line goes on beside it.
    bool cuts_lines(const RECT &table) const
    {
        constexpr int SPACE = 2; // heights of a letter at most
        bool cuts = false;
        words_.each_between(table.top, table.bottom, [&](const PageWord &word) {
            const RECT &r = word.rect;
            const bool isIn = r.top + r.bottom > 2 * table.top && r.top + r.bottom < 2 * table.bottom;
            cuts = isIn && ((r.right > table.right && r.left < table.right + SPACE * height_) ||
                            (r.left < table.left && r.right > table.left - SPACE * height_));
            return !cuts;
        });
        return cuts;
    }

    int bottom() const
    {
        const int paleLine = c_.yres / 60, last = rows_[end_ - 1].rect.bottom;
        int bottom = last + height_ / 2;
        for (const RuleLine &rule : c_.horizontalRules)
            if (rule.y > last && rule.y < bottom + paleLine && rule.x < line_.right &&
                rule.x + rule.length > line_.left)
                bottom = std::max(last + 1, std::min(rule.y1, rule.y2) - paleLine);
        return end_ < rows_.count() ? std::min(bottom, rows_[end_].rect.top - 1) : bottom;
    }

    const Context &c_;
    const PageWords &words_;
    const int height_; // of a letter
    const RECT line_;
    const PageRows rows_;
    size_t first_, end_ = 0; // rows with figures
    int figures_ = 0;        // where they begin
    int digit_ = 0;          // height
    bool hasNames_ = false;  // between the ends of the line
    bool hasSigns_ = false;  // of a currency, apart from their figures
};

} // namespace

bool HasUprightLines(const Context &c, const RECT &area)
{
    const int near = c.xres / 10;
    return std::any_of(c.verticalRules.begin(), c.verticalRules.end(), [&](const RuleLine &rule) {
        return rule.x > area.left + near && rule.x < area.right - near && rule.y < area.bottom &&
               rule.y + rule.length > area.top && rule.length > c.yres / 3;
    });
}

void FindStatements(Context &c)
{
    constexpr int NARROWEST = 2; // inches
    std::vector<RECT> lines;
    for (const RuleLine &rule : c.horizontalRules)
        if (rule.length > NARROWEST * c.xres)
            lines.push_back({rule.x, std::min(rule.y1, rule.y2), rule.x + rule.length, std::max(rule.y1, rule.y2)});
    std::sort(lines.begin(), lines.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
    for (const RECT &line : lines) {
        stop_point();
        if (std::ranges::any_of(AreasOf(c, STATEMENT),
                                [&](const RECT &s) { return line.top < s.bottom && OverlapAcross(line, s); }))
            continue;
        if (KnownArea statement = Search(c, c.singleWords, line).find();
            !Empty(statement.rect) && !HasUprightLines(c, statement.rect))
            c.areas.push_back(std::move(statement));
    }
}

} // namespace decomp
