// Names of several lines with their figures halfway down: the figures stand on lines of their own, between those of the names.
//
// As many lines of a name lie above its figures as below them. When that holds from the first row to the last, each line of
// figures is a row, however close its name stands to the next.
#include "DECOMP/tables/table_parts.h"

namespace decomp {

namespace {

using Lines = std::vector<RECT>;

Lines lines_of(Words words)
{
    const PageRows rows(std::move(words), 0);
    Lines lines;
    for (const Row &row : rows)
        lines.push_back(row.rect);
    return lines;
}

int middle(const RECT &line) { return (line.top + line.bottom) / 2; }

class Search {
public:
    Search(const RECT &table, const std::vector<RECT> &words, const ColumnGap &names, int lineHeight)
        : near_(lineHeight / NEAR)
    {
        Words left, right;
        const int border = (names.left + names.right) / 2, half = (table.left + border) / 2;
        for (const RECT &word : words)
            (word.left + word.right < 2 * border ? left : right).push_back(word);
        names_ = lines_of(std::move(left));
        std::erase_if(names_, [&](const RECT &line) { return line.left > half; }); // signs of a currency
        figures_ = lines_of(std::move(right));
    }

    // Where the rows begin, below the head.
    std::vector<int> rows() const
    {
        constexpr size_t MOST_HEADS = 12; // lines, some only of a single head
        for (size_t head = 0; head < std::min(MOST_HEADS, figures_.size()); ++head)
            if (std::vector<int> found = rows_from(head); !found.empty())
                return found;
        return {};
    }

private:
    static constexpr int NEAR = 3; // a third of a line's height

    std::vector<int> rows_from(size_t head) const
    {
        constexpr size_t FEWEST_ROWS = 4;
        constexpr int FEWEST_BETWEEN = 2;   // rows whose figures stand between two lines of the name
        constexpr size_t HEAD_OF_NAMES = 2; // lines
        size_t name = 0;
        while (head && name < names_.size() && middle(names_[name]) < figures_[head - 1].bottom)
            ++name;
        if (name > HEAD_OF_NAMES)
            return {};
        int end = head ? figures_[head - 1].bottom : 0, between = 0;
        std::vector<int> rows;
        for (size_t row = head; row < figures_.size(); ++row) {
            const int y = middle(figures_[row]);
            size_t above = 0;
            while (name + above < names_.size() && middle(names_[name + above]) < y - near_)
                ++above;
            const bool level = name + above < names_.size() && Near(middle(names_[name + above]), y, near_);
            const size_t count = 2 * above + level;
            if (!count || name + count > names_.size() ||
                !Near(middle(names_[name]) + middle(names_[name + count - 1]), 2 * y, 2 * near_))
                return {};
            between += !level;
            const int top = std::min(names_[name].top, figures_[row].top);
            if (end)
                rows.push_back((end + top) / 2);
            name += count;
            end = std::max(names_[name - 1].bottom, figures_[row].bottom);
        }
        return name == names_.size() && figures_.size() - head >= FEWEST_ROWS && between >= FEWEST_BETWEEN
                   ? rows
                   : std::vector<int>();
    }

    const int near_;
    Lines names_, figures_;
};

} // namespace

std::vector<int> RowsAroundFigures(const Block &b, const std::vector<RECT> &words, const std::vector<ColumnGap> &gaps)
{
    return gaps.empty() ? std::vector<int>() : Search(b.rect, words, gaps.front(), b.lineHeight).rows();
}

} // namespace decomp
