// White between lists that stand side by side, as in a telephone directory.
//
// Names, streets and numbers, and beside them the same once more: each list has as many columns as the first, at the same
// distances, and figures where that one has figures. A table names its rows once, and has figures from there on.
#include "DECOMP/columns/columns.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

constexpr size_t FEWEST_ROWS = 6;
constexpr size_t FEWEST_IN_LIST = 2; // columns

class Lists {
public:
    explicit Lists(const Context &c) : c_(c), rows_(c.words.rows()), height_(c.words.height()) {}

    std::vector<std::vector<RECT>> side_by_side() const
    {
        std::vector<std::vector<RECT>> found;
        for (size_t first = 0, end = 1; first < rows_.count(); first = end, end = first + 1) {
            stop_point();
            if (rows_[first].fields.size() < FEWEST_IN_LIST)
                continue;
            while (end < rows_.count() && goes_on(end))
                ++end;
            if (end - first >= FEWEST_ROWS)
                if (std::vector<RECT> lists = lists_in(first, end); !lists.empty())
                    found.push_back(std::move(lists));
        }
        return found;
    }

private:
    // What is left of a line that stands a little lower than the others may be a single field.
    bool goes_on(size_t row) const
    {
        return rows_.white_above(row) < FARTHEST_LINE * height_ &&
               (rows_[row].fields.size() >= FEWEST_IN_LIST || 2 * rows_.white_above(row) < -height_);
    }

    std::vector<RECT> lists_in(size_t first, size_t end) const
    {
        const std::vector<Words> columns = rows_.columns(first, end, gaps_between(first, end));
        const size_t inList = columns_in_list(columns);
        std::vector<RECT> lists;
        for (size_t k = 0; inList && k < columns.size(); ++k)
            if (const RECT column = HullOf(columns[k]); k % inList)
                lists.back() = Hull(lists.back(), column);
            else
                lists.push_back(column);
        return lists;
    }

    // The lines of two lists need not stand level: a row may hold those of one of them.
    std::vector<Span> gaps_between(size_t first, size_t end) const
    {
        constexpr int ANY = -1; // of a hundred rows with text on both sides
        const RECT all = rows_.area(first, end);
        std::vector<Span> gaps = rows_.free_gaps(first, end, height_ / 2, ANY);
        std::erase_if(gaps, [&](const Span &gap) { return gap.left <= all.left || gap.right >= all.right; });
        return gaps;
    }

    // 0 where they are no lists.
    size_t columns_in_list(const std::vector<Words> &columns) const
    {
        std::vector<Span> usual;
        for (const Words &column : columns)
            usual.push_back(usual_line(column));
        for (size_t inList = FEWEST_IN_LIST; 2 * inList <= columns.size(); ++inList)
            if (columns.size() % inList == 0 && stand_at_same_distances(usual, inList) && are_full(columns, inList) &&
                hold_the_same(columns, inList))
                return inList;
        return 0;
    }

    // An entry may be too long for its column.
    static Span usual_line(const Words &column)
    {
        std::vector<int> left, right;
        for (const RECT &line : Column(column).lines) {
            left.push_back(line.left);
            right.push_back(line.right);
        }
        return {median(left), median(right)};
    }

    bool stand_at_same_distances(const std::vector<Span> &columns, size_t inList) const
    {
        for (size_t k = inList; k < columns.size(); ++k) {
            const size_t list = k - k % inList; // its first column
            const Span &column = columns[k], &same = columns[k % inList];
            const int distance = columns[list].left - columns[0].left;
            if (std::min(std::abs(column.left - same.left - distance), std::abs(column.right - same.right - distance)) >
                height_ / 2)
                return false;
        }
        return true;
    }

    bool hold_the_same(const std::vector<Words> &columns, size_t inList) const
    {
        constexpr int MOST = 15; // low letters of a hundred in figures; words have thirty and more
        std::vector<bool> figures;
        for (const Words &column : columns) {
            const LetterCount count = CountLetters(c_, Column(column));
            figures.push_back(100 * count.low <= MOST * count.letters);
        }
        for (size_t k = inList; k < columns.size(); ++k)
            if (figures[k] != figures[k % inList])
                return false;
        return std::adjacent_find(figures.begin(), figures.end(), std::not_equal_to<>()) != figures.end();
    }

    // A menu has lines without a price: other steps know its rows better. The last list may end early.
    static bool are_full(const std::vector<Words> &columns, size_t inList)
    {
        constexpr int LEAST = 75; // lines of a hundred in the longest column of a list
        std::vector<int> lines;
        for (const Words &column : columns)
            lines.push_back(Column(column).count());
        for (auto list = lines.begin(); list != lines.end(); list += ptrdiff_t(inList)) {
            const auto [fewest, most] = std::minmax_element(list, list + ptrdiff_t(inList));
            if (100 * *fewest < LEAST * *most)
                return false;
        }
        return true;
    }

    const Context &c_;
    const PageRows &rows_;
    const int height_;
};

} // namespace

void FindLists(Context &c)
{
    for (const std::vector<RECT> &lists : Lists(c).side_by_side())
        for (size_t i = 0; i < lists.size(); ++i) {
            c.readAcross.push_back(lists[i]);
            if (i) {
                const RECT both = Hull(lists[i - 1], lists[i]);
                const RECT white = {lists[i - 1].right, both.top, lists[i].left, both.bottom};
                AddAlley(c.alleys, {WithWhiteAboveAndBelow(c, white), c.words.height()});
            }
        }
}

} // namespace decomp
