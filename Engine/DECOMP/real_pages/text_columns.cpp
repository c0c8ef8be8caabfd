// Columns are a table when one of them is narrow or holds numbers, when dots lead from one to the next, or when cells of
// several lines leave holes beside them. They are texts when their lines do not stand level, when each is centred in
// itself, when they are prose, when they begin at equal distances, and when a few lines stand far apart.
#include "DECOMP/real_pages/text_columns.h"

#include <climits>
#include <functional>
#include <numeric>

#include "DECOMP/context.h"
#include "DECOMP/real_pages/running_text.h"
#include "IMG/marks.h"
#include "img.h"
#include "imgproc.h"
#include "medians.h"
#include "qvkit/kernels.h"

namespace decomp {

Column::Column(const Words &words) : rect(HullOf(words))
{
    for (const Words &line : RowsOf(words))
        lines.push_back(HullOf(line));
}

int Column::pitch() const
{
    std::vector<int> steps;
    for (size_t l = 1; l < lines.size(); ++l)
        steps.push_back(lines[l].top - lines[l - 1].top);
    return median(steps);
}

int Column::line_height() const { return UsualHeight(lines); }

int Column::mean_width() const
{
    int64_t sum = 0;
    for (const RECT &line : lines)
        sum += Width(line);
    return int(Quotient(sum, count()));
}

bool Column::centred() const
{
    std::vector<int> left, right, off;
    for (const RECT &line : lines) {
        left.push_back(line.left - rect.left);
        right.push_back(rect.right - line.right);
        off.push_back(std::abs(left.back() - right.back()));
    }
    const int ragged = std::min(median(left), median(right));
    return count() >= 2 && 20 * ragged > Width(rect) && 4 * median(off) < ragged + 8;
}

bool Column::mostly_full() const { return FillColumn(lines, Width(rect)); }

namespace {

constexpr int NUMBERS = 85;                   // tall letters of a hundred
constexpr int FEW_LINES = 4, MOST_LINES = 10; // of an address

// Adds what a line of these letters, from left to right, tells.
void count_line(const std::vector<RECT> &line, int tallest, LetterCount &count)
{
    const auto is_letter = [&](const RECT &r) { return 2 * Height(r) > tallest; }; // no dot
    const auto is_tall = [&](const RECT &r) { return 100 * Height(r) > 88 * tallest; };
    const auto first = std::find_if(line.begin(), line.end(), is_letter);
    if (first == line.end())
        return;
    const auto letters = int(std::count_if(line.begin(), line.end(), is_letter));
    const auto tall = int(std::count_if(line.begin(), line.end(), is_tall));
    int top = first->top;
    for (const RECT &r : line)
        top = is_letter(r) ? std::min(top, int(r.top)) : top;
    count.letters += letters;
    count.tall += tall;
    count.names += 5 * Height(*first) >= 4 * tallest && 7 * (first->top - top) <= tallest; // not "p" or "y"
    count.numbers += 100 * tall > 85 * letters;
    if (line.size() < 3)
        return;
    const RECT &last = line.back(), &before = line[line.size() - 2];
    const auto is_dot = [&](const RECT &r) { return 3 * std::max(Height(r), Width(r)) < tallest; };
    count.colons +=
        is_dot(last) && is_dot(before) && OverlapAcross(last, before) && 4 * std::abs(last.top - before.top) > tallest;
    count.hyphens +=
        4 * Height(last) < tallest && 2 * Width(last) > 3 * Height(last) && 7 * (first->bottom - last.bottom) > tallest;
}

// Of a hundred letters.
int tall_letters(const Context &c, const Column &column)
{
    const LetterCount count = CountLetters(c, column);
    return 100 * count.tall / std::max(count.letters, 1);
}

bool has_leaders(const Context &c, const RECT &gap) { return !Empty(gap) && 5 * DotsIn(c, gap) > Width(gap); }

class Columns {
public:
    Columns(const Context &c, const std::vector<Column> &columns) : c_(c), columns_(columns) {}

    ColumnKind kind() const
    {
        if (!every([&](const Column &k) { return 10 * Width(k.rect) > 7 * c_.xres; }) || !solid() || led())
            return ColumnKind::Table;
        int least = 100, most = 0; // tall letters
        for (const Column &column : columns_) {
            const int tall = tall_letters(c_, column);
            least = std::min(least, tall);
            most = std::max(most, tall);
        }
        constexpr int SAME_KIND = 20;
        if (most >= NUMBERS)
            return ColumnKind::Table;
        if (!level() || (set_as_prose(125) && prose()))
            return ColumnKind::Texts;
        if (columns_.size() == 2 && AreLabels(c_, columns_[0], columns_[1]))
            return ColumnKind::Table;
        if (every(std::mem_fn(&Column::centred)) || few_far_apart())
            return ColumnKind::Blocks;
        return set_as_prose() && most - least < SAME_KIND && list() ? ColumnKind::Texts : ColumnKind::Table;
    }

private:
    template <class Is>
    bool every(Is is) const
    {
        return std::all_of(columns_.begin(), columns_.end(), is);
    }

    // No column has holes between its lines, but for room between paragraphs.
    bool solid() const
    {
        int pitch = INT_MAX;
        for (const Column &column : columns_)
            pitch = column.count() > 1 ? std::min(pitch, std::max(1, column.pitch())) : pitch;
        return pitch < INT_MAX &&
               every([&](const Column &k) { return 10 * Height(k.rect) < (14 * k.count() + 5) * pitch; });
    }

    bool led() const
    {
        for (size_t k = 1; k < columns_.size(); ++k) {
            const RECT &left = columns_[k - 1].rect, &right = columns_[k].rect;
            if (has_leaders(c_, {left.right + 1, std::min(left.top, right.top), right.left - 1,
                                 std::max(left.bottom, right.bottom)}))
                return true;
        }
        return false;
    }

    bool level() const
    {
        for (size_t k = 1; k < columns_.size(); ++k)
            if (const Column &a = columns_[k - 1], &b = columns_[k];
                std::min(a.count(), b.count()) >= 3 && LevelLines(a.lines, b.lines) < 70)
                return false;
        return true;
    }

    // One of them may be shorter by a line.
    bool prose() const
    {
        const int lines = std::accumulate(columns_.begin(), columns_.end(), 0,
                                          [](int sum, const Column &k) { return sum + k.count(); });
        return lines + 1 >= 4 * int(columns_.size()) && every([&](const Column &k) {
                   return k.count() >= 3 && k.mostly_full() && 2 * Width(k.rect) > 3 * c_.xres;
               });
    }

    // How far lines stand apart, in hundredths of their height.
    static int spacing(const Column &column) { return 100 * column.pitch() / std::max(column.line_height(), 1); }

    // Rows of a table have more room between them than lines of the text around it.
    bool set_as_prose(int most = 115) const { return 100 * spacing(columns_[0]) < most * spacing_of_prose(); }

    int spacing_of_prose() const
    {
        constexpr int USUAL = 130, FEWEST_LINES = 3;
        std::vector<int> found;
        for (int i = 0; i < c_.blockCount; ++i) {
            const Block &b = c_.blocks[i];
            if (!IsTextLike(b) || b.table || b.lineCount < FEWEST_LINES)
                continue;
            Words lines;
            for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l)
                lines.push_back(c_.lines[l].rect);
            found.push_back(spacing(Column(lines)));
        }
        return found.empty() ? USUAL : median(found);
    }

    // Columns of one width. Of two the second begins in the middle of the text, and they hold as much.
    bool list() const
    {
        const int first = columns_[1].rect.left - columns_[0].rect.left;
        for (size_t k = 2; k < columns_.size(); ++k)
            if (std::abs(columns_[k].rect.left - columns_[k - 1].rect.left - first) > first / 40)
                return false;
        if (columns_.size() > 2)
            return columns_[0].count() > 2;
        const int a = columns_[0].mean_width(), b = columns_[1].mean_width();
        const int middle = 100 * first / std::max(1, text_end() - columns_[0].rect.left);
        return columns_[0].count() >= columns_[1].count() && 10 * std::min(a, b) > 7 * std::max(a, b) && middle >= 49 &&
               middle <= 57;
    }

    // The right edge of the text that begins where the first column does.
    int text_end() const
    {
        int right = columns_.back().rect.right;
        for (int i = 0; i < c_.blockCount; ++i)
            if (const Block &b = c_.blocks[i];
                IsTextLike(b) && std::abs(b.rect.left - columns_[0].rect.left) < c_.xres / 10)
                right = std::max(right, int(b.rect.right));
        return right;
    }

    // Two addresses, or a sender and the date.
    bool few_far_apart() const
    {
        int gap = INT_MAX, fewest = INT_MAX, most = 0;
        for (size_t k = 0; k < columns_.size(); ++k) {
            fewest = std::min(fewest, columns_[k].count());
            most = std::max(most, columns_[k].count());
            gap = k ? std::min(gap, int(columns_[k].rect.left - columns_[k - 1].rect.right)) : gap;
        }
        const bool narrow = every([&](const Column &k) { return Width(k.rect) < 3 * c_.xres; });
        if (fewest < most && !(columns_.size() == 2 && AreRowsBelowHeading(c_, columns_[0], columns_[1])))
            return most <= MOST_LINES && (narrow ? 3 * gap > c_.xres : gap > c_.xres);
        return fewest == most && most <= FEW_LINES && columns_.size() == 2 && 2 * gap > c_.xres &&
               !goes_on_from_above();
    }

    // The page leaves room above addresses. Rows close below a text belong to it: dates, and what happens then.
    bool goes_on_from_above() const
    {
        const RECT &first = columns_[0].lines.front();
        const int room = columns_[0].pitch() - columns_[0].line_height();
        return std::any_of(c_.blocks.begin(), c_.blocks.begin() + c_.blockCount, [&](const Block &b) {
            const int gap = first.top - b.rect.bottom;
            return b.active && IsTextLike(b) && std::abs(b.rect.left - first.left) < c_.xres / 20 && gap >= 0 &&
                   gap < 4 * room;
        });
    }

    const Context &c_;
    const std::vector<Column> &columns_;
};

} // namespace

LetterCount CountLetters(const Context &c, const Column &column)
{
    std::vector<RECT> boxes;
    add_marks(c.image, &column.rect, boxes);
    LetterCount count;
    if (boxes.empty())
        return count;
    std::vector<int> heights;
    for (const RECT &box : boxes)
        heights.push_back(Height(box));
    const int tallest = value_at(heights, heights.size() * 9 / 10);
    std::sort(boxes.begin(), boxes.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
    std::vector<std::vector<RECT>> lines(column.lines.size());
    for (const RECT &box : boxes) {
        const auto line = std::partition_point(column.lines.begin(), column.lines.end(),
                                               [&](const RECT &r) { return 2 * r.bottom <= box.top + box.bottom; });
        if (line != column.lines.end())
            lines[size_t(line - column.lines.begin())].push_back(box);
    }
    for (const std::vector<RECT> &line : lines)
        count_line(line, tallest, count);
    return count;
}

int DotsIn(const Context &c, const RECT &gap)
{
    std::vector<uint16_t> ink(size_t(std::max(Width(gap), 0)) + 1);
    if (Empty(gap) || ImageRowHist(c.image, &gap, ink.data()) != ZOV_OK)
        return 0;
    return int(std::count_if(ink.begin(), ink.end(), [&](int count) { return count && 4 * count < Height(gap); }));
}

bool IsNumbers(const Context &c, const Column &column) { return tall_letters(c, column) >= NUMBERS; }

bool AreRowsBelowHeading(const Context &c, const Column &left, const Column &right)
{
    return left.count() == right.count() + 1 && left.lines.front().bottom <= right.lines.front().top &&
           LevelLines(left.lines, right.lines) == 100 && !(right.prose() && 2 * Width(right.rect) > 3 * c.xres);
}

bool HaveWidthsOfLabels(const Context &c, const Column &labels, const Column &values)
{
    const int longest = Width(labels.rect), all = Width(Hull(labels.rect, values.rect));
    const int share = 100 * labels.mean_width() / std::max(values.mean_width(), 1);
    return 2 * (values.rect.left - labels.rect.right) < 3 * c.xres &&
           ((2 * longest < 3 * c.xres && share < 67) || (all < 3 * c.xres && share < 120));
}

bool AreLabels(const Context &c, const Column &labels, const Column &values)
{
    const auto has_value = [&](const RECT &label) {
        return std::any_of(values.lines.begin(), values.lines.end(),
                           [&](const RECT &value) { return StandLevel(label, value); });
    };
    // A list far beside running text has a word on each of its lines; labels stand where something new begins.
    const bool isList =
        values.prose() && labels.count() >= values.count() && values.rect.left - labels.rect.right > c.xres;
    return labels.count() >= 2 && !labels.prose() && !isList && HaveWidthsOfLabels(c, labels, values) &&
           std::all_of(labels.lines.begin(), labels.lines.end(), has_value);
}

ColumnKind KindOf(const Context &c, const std::vector<Column> &columns)
{
    return columns.size() < 2 ? ColumnKind::Table : Columns(c, columns).kind();
}

} // namespace decomp
