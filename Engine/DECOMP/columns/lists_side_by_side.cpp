// White between lists that stand side by side, as in a telephone directory.
//
// Names, streets and numbers, and beside them the same once more. Folded over each other, the lists leave the same white free,
// and hold words where the first one has words. A table names its rows once, and has figures from there on.
#include "DECOMP/columns/searches.h"
#include "Ground/stop_point.h"
#include "imgproc.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr size_t FEWEST_ROWS = 6;
constexpr size_t FEWEST_IN_LIST = 2; // columns

class Lists {
public:
    Lists(const Context &c, const PageRows &rows) : c_(c), rows_(rows), height_(c.words.height()) {}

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
        const std::vector<Span> gaps = gaps_between(first, end);
        if (is_title(first, gaps))
            ++first;
        std::vector<Span> usual; // lines of the columns between them
        for (const Words &column : rows_.columns(first, end, gaps))
            usual.push_back(usual_line(column));
        for (size_t inList = FEWEST_IN_LIST; inList + FEWEST_IN_LIST <= usual.size(); ++inList)
            if (const std::vector<size_t> starts = starts_of_lists(usual, inList); !starts.empty())
                if (std::vector<RECT> lists = folded(first, end, gaps, usual, starts); !lists.empty())
                    return lists;
        return parted_by_widest(first, end, gaps);
    }

    // Lies across the white between columns, and farther from the next line than that from the one below it.
    bool is_title(size_t row, const std::vector<Span> &gaps) const
    {
        const auto lies_across = [&](const Span &field) {
            return std::any_of(gaps.begin(), gaps.end(),
                               [&](const Span &gap) { return field.left < gap.right && field.right > gap.left; });
        };
        return rows_.white_above(row + 1) > rows_.white_above(row + 2) + height_ / 2 &&
               std::any_of(rows_[row].fields.begin(), rows_[row].fields.end(), lies_across);
    }

    // Names and figures, wider white, and names and figures once more, whatever columns each list has.
    std::vector<RECT> parted_by_widest(size_t first, size_t end, const std::vector<Span> &gaps) const
    {
        constexpr int MOST_UNLIKE = 150; // hundredths of the narrower list
        if (gaps.size() + 1 < 2 * FEWEST_IN_LIST)
            return {};
        const auto widest = std::max_element(gaps.begin(), gaps.end(),
                                             [](const Span &a, const Span &b) { return a.width() < b.width(); });
        const std::vector<Words> columns = rows_.columns(first, end, gaps);
        const auto middle = columns.begin() + (widest - gaps.begin()) + 1;
        RECT left{}, right{};
        const std::vector<bool> kinds = kinds_of(columns.begin(), middle, left);
        if (kinds.size() < FEWEST_IN_LIST || !kinds[0] || kinds_of(middle, columns.end(), right) != kinds)
            return {};
        const auto [narrow, wide] = std::minmax({Width(left), Width(right)});
        return 100 * wide > MOST_UNLIKE * narrow ? std::vector<RECT>() : std::vector<RECT>{left, right};
    }

    // Of its columns, whether each holds words. Two of the same kind beside each other may be one. None for running text.
    template <class Columns>
    std::vector<bool> kinds_of(Columns column, Columns end, RECT &list) const
    {
        std::vector<bool> kinds;
        for (; column != end; ++column) {
            const Column lines(*column);
            if (lines.prose())
                return {};
            list = Hull(list, lines.rect);
            if (const bool words = AreWords(c_, lines); kinds.empty() || kinds.back() != words)
                kinds.push_back(words);
        }
        return kinds;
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

    // The columns with which lists as wide as the first one begin, over the whole width; empty where one is missing.
    std::vector<size_t> starts_of_lists(const std::vector<Span> &columns, size_t inList) const
    {
        const int pitch = columns[inList].left - columns[0].left;
        std::vector<size_t> starts;
        for (int x = columns[0].left; x < columns.back().right; x += pitch) {
            const auto start = std::find_if(columns.begin(), columns.end(),
                                            [&](const Span &column) { return Near(column.left, x, height_ / 2); });
            if (pitch <= 0 || start == columns.end())
                return {};
            starts.push_back(size_t(start - columns.begin()));
        }
        return starts;
    }

    // The white that all lists have at the same place parts their columns. Spaces that lie below each other by chance do so in one
    // of them.
    std::vector<RECT> folded(size_t first, size_t end, const std::vector<Span> &gaps, const std::vector<Span> &usual,
                             const std::vector<size_t> &starts) const
    {
        std::vector<Span> common = {{0, usual.back().right - usual[0].left}};
        for (size_t n = 0; n < starts.size(); ++n) {
            const size_t next = n + 1 < starts.size() ? starts[n + 1] : usual.size();
            std::vector<Span> here;
            for (size_t k = starts[n]; k + 1 < next; ++k)
                here.push_back({gaps[k].left - usual[starts[n]].left, gaps[k].right - usual[starts[n]].left});
            common = common_of(common, here);
        }
        std::vector<Span> all;
        for (const size_t start : starts) {
            if (start)
                all.push_back(gaps[start - 1]);
            for (const Span &gap : common)
                all.push_back({gap.left + usual[start].left, gap.right + usual[start].left});
        }
        const std::vector<Words> columns = rows_.columns(first, end, all);
        const size_t inList = common.size() + 1;
        if (inList < FEWEST_IN_LIST || !are_full(columns, inList) || !are_spaces(gaps, all) ||
            !stand_at_same_distances(columns, inList, height_ / 2) || !hold_the_same(columns, inList))
            return {};
        std::vector<RECT> lists;
        for (size_t k = 0; k < columns.size(); ++k)
            if (const RECT column = HullOf(columns[k]); k % inList)
                lists.back() = Hull(lists.back(), column);
            else
                lists.push_back(column);
        return lists;
    }

    // Spaces below each other are narrow. Wider white in one of the lists alone parts the columns of a table.
    bool are_spaces(const std::vector<Span> &gaps, const std::vector<Span> &parting) const
    {
        return std::all_of(gaps.begin(), gaps.end(), [&](const Span &gap) {
            return gap.width() < c_.words.wide() || std::any_of(parting.begin(), parting.end(), [&](const Span &white) {
                       return white.left < gap.right && white.right > gap.left;
                   });
        });
    }

    std::vector<Span> common_of(const std::vector<Span> &a, const std::vector<Span> &b) const
    {
        std::vector<Span> found;
        for (const Span &one : a)
            for (const Span &other : b)
                if (const Span both = {std::max(one.left, other.left), std::min(one.right, other.right)};
                    2 * both.width() > height_)
                    found.push_back(both);
        return found;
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

    static bool stand_at_same_distances(const std::vector<Words> &columns, size_t inList, int near)
    {
        std::vector<Span> usual;
        for (const Words &column : columns)
            usual.push_back(usual_line(column));
        for (size_t k = inList; k < columns.size(); ++k) {
            const int distance = usual[k - k % inList].left - usual[0].left; // from list to list
            const Span &column = usual[k], &same = usual[k % inList];
            if (!Near(column.left - same.left, distance, near) && !Near(column.right - same.right, distance, near))
                return false;
        }
        return true;
    }

    // Numbers of articles or telephones have the same white in them in both lists. A quantity and its unit have more than others.
    bool hold_the_same(const std::vector<Words> &columns, size_t inList) const
    {
        std::vector<bool> words;
        std::vector<int> white; // in figures
        for (const Words &column : columns) {
            words.push_back(AreWords(c_, Column(column)));
            white.push_back(words.back() ? 0 : white_in_lines(Column(column)));
        }
        for (size_t k = inList; k < columns.size(); ++k)
            if (words[k] != words[k % inList] || !Near(white[k], white[k % inList], height_ / 2))
                return false;
        return std::adjacent_find(words.begin(), words.end(), std::not_equal_to<>()) != words.end();
    }

    // The widest of a usual line.
    int white_in_lines(const Column &column) const
    {
        std::vector<int> widest;
        for (const RECT &line : column.lines) {
            std::vector<uint16_t> ink(size_t(Width(line)));
            widest.push_back(0);
            if (ImageRowHist(c_.image, &line, ink.data()) == ZOV_OK)
                for (int white = 0; const uint16_t x : ink)
                    widest.back() = std::max(widest.back(), white = x ? 0 : white + 1);
        }
        return median(widest);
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
    std::vector<std::vector<RECT>> found = Lists(c, c.words.rows()).side_by_side();
    if (found.empty() && c.words.typed()) // single spaces may part its columns
        found = Lists(c, PageRows(c.singleWords.in(c.singleWords.area()), c.words.height() / 2)).side_by_side();
    for (const std::vector<RECT> &lists : found)
        for (size_t i = 0; i < lists.size(); ++i) {
            // What a search before this one took for a column beside rows may be the second column of a list.
            std::erase_if(c.alleys, [&](const Alley &alley) { return Contains(lists[i], alley.rect); });
            c.areas.push_back({READ_ACROSS, lists[i]});
            if (i) {
                const RECT both = Hull(lists[i - 1], lists[i]);
                const RECT white = {lists[i - 1].right, both.top, lists[i].left, both.bottom};
                AddAlley(c.alleys, {WithWhiteAboveAndBelow(c, white), c.words.height()});
            }
        }
}

} // namespace decomp
