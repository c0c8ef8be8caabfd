// Tables of contents and indexes: dots lead from the entries to their numbers, which end below each other.
//
// The numbers that dots lead to are gathered by their right edge, with those of chapters, which often have no dots. The column
// reaches from there to where its lines begin.
#include "DECOMP/columns/searches.h"
#include "Ground/stop_point.h"
#include "imgproc.h"
#include "medians.h"

namespace decomp {

namespace {

class Search {
public:
    explicit Search(const Context &c)
        : c_(c), words_(c.words), height_(std::max(words_.height(), 1)), near_(height_ / SAME_EDGE + 1),
          ends_(size_t(words_.count()))
    {
    }

    std::vector<RECT> columns()
    {
        std::vector<Numbers> found;
        for (const int word : led_words()) {
            const auto column = std::find_if(found.begin(), found.end(),
                                             [&](const Numbers &numbers) { return goes_on(numbers.rect, word); });
            if (column == found.end())
                found.push_back({number_at(word), {word}});
            else
                column->add(number_at(word), word);
        }
        for (Numbers &column : found) {
            add_numbers_without_dots(column);
            take_in_numbers_behind(column);
        }
        RECT all{};
        std::vector<Numbers> whole;
        for (const Numbers &column : found)
            if (column.words.size() >= FEWEST_ENTRIES &&
                std::none_of(whole.begin(), whole.end(),
                             [&](const Numbers &o) { return Overlap(o.rect, column.rect); })) {
                whole.push_back(column);
                all = Hull(all, column.rect);
            }
        for (const Numbers &column : whole) // those of the longest side by side tell where lines of the others end
            end_lines_at({column.rect.left, all.top, column.rect.right, all.bottom});
        std::vector<RECT> columns;
        for (const Numbers &column : whole)
            columns.push_back(with_entries(column, whole));
        return columns;
    }

private:
    struct Numbers {
        RECT rect{}; // around them
        std::vector<int> words;

        void add(const RECT &r, int word)
        {
            rect = Bounds(rect, r);
            words.push_back(word);
        }
    };

    static constexpr int SAME_EDGE = 3; // a third of a letter's height
    static constexpr size_t FEWEST_ENTRIES = 3;

    // Words behind dots, from top to bottom.
    std::vector<int> led_words() const
    {
        constexpr int REACH = 8; // heights of a letter
        std::vector<int> found;
        for (int i = 0; i < words_.count(); ++i) {
            const PageWord &word = words_[i];
            const int from = word.before < 0 ? 0 : int(words_[word.before].rect.right);
            const RECT white = {std::max(from, word.rect.left - REACH * height_), word.rect.top, word.rect.left,
                                word.rect.bottom};
            if (Width(white) > 2 * height_ && holds_leader(white))
                found.push_back(i);
        }
        return found;
    }

    // Dots at equal distances, over most of the white.
    bool holds_leader(const RECT &white) const
    {
        constexpr size_t FEWEST = 3;
        constexpr int LARGEST = 3; // a third of a letter's height
        constexpr int UNEVEN = 4;  // a quarter of the distance, and a pixel
        constexpr int LED = 40;    // hundredths of the white
        std::vector<uint16_t> ink(size_t(Width(white)) + 1);
        if (Empty(white) || ImageRowHist(c_.image, &white, ink.data()) != ZOV_OK)
            return false;
        std::vector<int> dots, steps; // where they begin
        for (int x = 0, end = 0; x < Width(white); x = end + 1) {
            int most = 0;
            for (end = x; ink[size_t(end)] && end < Width(white); ++end)
                most = std::max(most, int(ink[size_t(end)]));
            const bool isLarge = LARGEST * std::max(most, end - x) > height_;
            if (isLarge && !dots.empty() && Width(white) - end > 2 * height_)
                return false;
            if (most && !isLarge) // at the ends a frame around the number may show
                dots.push_back(x);
        }
        if (dots.size() < FEWEST || 100 * (dots.back() - dots.front()) < LED * Width(white))
            return false;
        for (size_t d = 1; d < dots.size(); ++d)
            steps.push_back(dots[d] - dots[d - 1]);
        const int usual = median(steps);
        return 4 * std::count_if(steps.begin(), steps.end(),
                                 [&](int step) { return Near(step, usual, usual / UNEVEN + 1); }) >=
               3 * std::ssize(steps);
    }

    // Figures that touch each other's room may have been taken for words of their own.
    RECT number_at(int word) const
    {
        RECT number = words_[word].rect;
        words_.each_between(number.top + height_ / 3, number.bottom - height_ / 3, [&](const PageWord &next) {
            if (next.rect.left > number.left && next.rect.left < number.right)
                number = Bounds(number, next.rect);
            return true;
        });
        return number;
    }

    bool ends_at(const RECT &word, const RECT &numbers) const { return Near(word.right, numbers.right, near_); }
    int white_before(const PageWord &word) const
    {
        return word.before < 0 ? 0 : word.rect.left - words_[word.before].rect.right;
    }

    int start_of(int number) const // of its line
    {
        const int title = words_[number].before;
        return title < 0 ? words_[number].rect.left : words_.line_before(title, ends_).rect.left;
    }

    // With the same right edge, and without a heading, a ruling line or a text between them that fills the column.
    bool goes_on(const RECT &numbers, int next) const
    {
        constexpr int FARTHEST = 30;  // heights of a letter
        constexpr int HEADING = 150;  // hundredths of a letter's height
        constexpr int FULL_LINES = 3; // one after the other; a long title has one or two
        const RECT r = number_at(next);
        const int edge = std::max(numbers.right, r.right), start = start_of(next);
        if (!ends_at(r, numbers) || r.top - numbers.bottom > FARTHEST * height_ ||
            std::any_of(c_.horizontalRules.begin(), c_.horizontalRules.end(), [&](const RuleLine &rule) {
                return rule.y > numbers.bottom && rule.y < r.top && rule.x < edge && rule.x + rule.length > start;
            }))
            return false;
        int full = 0;
        words_.each_between(numbers.bottom, r.top, [&](const PageWord &word) {
            const RECT &w = word.rect;
            if (w.top < numbers.bottom || w.left > edge)
                return true;
            if (100 * Height(w) > HEADING * height_) // also beside the second column
                full = FULL_LINES;
            else if (w.right < start)
                return true;
            else if (w.right > edge - near_)
                full = w.left < start + 2 * height_ ? full + 1 : 0;
            return full < FULL_LINES;
        });
        return full < FULL_LINES;
    }

    // Those of chapters, between the others, above and below.
    void add_numbers_without_dots(Numbers &column) const
    {
        constexpr int LONGEST = 4, FARTHEST = 6; // heights of a letter
        for (int height = 0; height != Height(column.rect);) {
            height = Height(column.rect);
            column.words.clear();
            const RECT near = Widened(column.rect, 0, FARTHEST * height_);
            words_.each_between(near.top, near.bottom, [&](const PageWord &word) {
                if (ends_at(word.rect, column.rect) &&
                    (Contains(column.rect, word.rect) ||
                     (white_before(word) > words_.wide() && Width(word.rect) < LONGEST * height_)))
                    column.add(word.rect, int(&word - &words_[0]));
                return true;
            });
        }
    }

    // Sections and their pages may stand behind each other. The first ones are next to the titles.
    void take_in_numbers_behind(Numbers &column) const
    {
        constexpr int LONGEST = 4, MOST = 80; // heights of a letter, hundredths of the entries
        RECT behind{};
        int count = 0;
        for (const int first : column.words) {
            const int next = words_[first].behind;
            if (next < 0)
                continue;
            const RECT number = number_at(next);
            const int beyond = words_[next].behind;
            if ((beyond < 0 || words_[beyond].rect.left < number.right) && Width(number) < LONGEST * height_ &&
                (Empty(behind) || ends_at(number, behind))) {
                behind = Hull(behind, number);
                ++count;
            }
        }
        if (100 * count >= MOST * std::ssize(column.words))
            column.rect = Hull(column.rect, behind);
    }

    void end_lines_at(const RECT &numbers)
    {
        words_.each_between(numbers.top, numbers.bottom, [&](const PageWord &word) {
            if (ends_at(word.rect, numbers))
                ends_[size_t(&word - &words_[0])] = true;
            return true;
        });
    }

    // Up to where their lines begin, but not into the column before.
    RECT with_entries(const Numbers &column, const std::vector<Numbers> &others) const
    {
        constexpr int NUMBERED = 4; // heights of a letter, at most, from the number of a chapter to its title
        RECT all = column.rect;
        int limit = 0;
        for (const Numbers &other : others)
            if (other.rect.right < all.left)
                limit = std::max(limit, int(other.rect.right));
        for (const int number : column.words) // the dots of a second line lead from the column before
            if (const int title = words_[number].before; title >= 0 && words_[title].rect.left > limit)
                all.left = std::min(all.left, start_of_entry(title, limit));
        for (int before = 0; before != all.left;) {
            before = all.left;
            words_.each_between(all.top, all.bottom, [&](const PageWord &word) {
                const RECT &r = word.rect;
                if (r.left > limit && r.left < all.left && r.right > all.left - NUMBERED * height_)
                    all.left = r.left;
                return true;
            });
        }
        return with_lines_above(all);
    }

    // The number of a chapter may stand far before its title, and begins the line.
    int start_of_entry(int title, int limit) const
    {
        constexpr int LONGEST = 4, FARTHEST = 8; // heights of a letter
        const PageWords::Line line = words_.line_before(title, ends_);
        if (line.beyond >= 0) {
            const RECT &number = words_[line.beyond].rect;
            if (words_[line.beyond].before < 0 && number.left > limit && Width(number) < LONGEST * height_ &&
                line.rect.left - number.right < FARTHEST * height_)
                return number.left;
        }
        return words_[title].rect.left;
    }

    // An entry of several lines has its number on the last one.
    RECT with_lines_above(RECT column) const
    {
        constexpr int CLOSE = 80; // hundredths of a letter's height
        for (int top = INT32_MAX; top != column.top;) {
            top = column.top;
            RECT line{};
            words_.each_between(top - height_, top, [&](const PageWord &word) {
                if (OverlapAcross(word.rect, column) && word.rect.bottom <= top + height_ / 4)
                    line = Hull(line, word.rect);
                return true;
            });
            if (!Empty(line) && 100 * (top - line.bottom) < CLOSE * height_ && line.left >= column.left - near_ &&
                line.right < column.right - near_)
                column.top = line.top;
        }
        return column;
    }

    const Context &c_;
    const PageWords &words_;
    const int height_, near_;
    std::vector<bool> ends_; // of lines, by word
};

// Lines of a wider text below or above an index.
bool cuts_words(const Context &c, const RECT &column)
{
    const int height = c.words.height();
    bool found = false;
    c.words.each_between(column.top, column.bottom, [&](const PageWord &word) {
        const RECT &r = word.rect;
        const int edge = r.left < column.left ? column.left : column.right;
        found = edge - r.left > height && r.right - edge > height;
        return !found;
    });
    return found;
}

} // namespace

bool HoldsPageNumbers(const Context &c, const RECT &column)
{
    if (cuts_words(c, column))
        return false;
    constexpr int DIGIT = 75;                   // hundredths of its height: the room that it takes
    constexpr int MOST_DIGITS = 3, FEWEST = 80; // of a hundred numbers that follow the rule
    const int height = std::max(c.words.height(), 1);
    int digits = 1, numbers = 0, inOrder = 0;
    c.words.each_between(column.top, column.bottom, [&](const PageWord &word) {
        const RECT &r = word.rect;
        if (!Near(r.right, column.right, height / 2))
            return true;
        const int more = std::max(1, int(Quotient(100 * Width(r), DIGIT * height)));
        ++numbers;
        inOrder += more >= digits && more <= MOST_DIGITS;
        digits = more > MOST_DIGITS ? digits : more;
        return true;
    });
    return 100 * inOrder >= FEWEST * numbers;
}

void FindContents(Context &c)
{
    std::vector<RECT> columns = Search(c).columns();
    std::erase_if(columns, [&](const RECT &column) { return !HoldsPageNumbers(c, column); });
    std::erase_if(c.areas, [&](const KnownArea &area) { // numbers of pages make no table of figures
        return area.kind == FIGURES &&
               std::ranges::any_of(columns, [&](const RECT &column) { return OverlapAcross(column, area.rect); });
    });
    SetAreas(c, CONTENTS, columns);
}

} // namespace decomp
