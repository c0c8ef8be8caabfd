// What columns of words are: a table, or texts that stand side by side.
//
// The same picture is a table when the right column answers the left one line by line: names and prices, dates and what
// happened. That is so when one of them is narrow or holds numbers, when dots lead from one to the next, or when cells of
// several lines leave holes beside them. They are texts when their lines do not stand level, when each is centred in
// itself, when they are prose, when they begin at equal distances, and when a few lines stand far apart.
#include <climits>
#include <functional>
#include <numeric>

#include "DECOMP/columns/searches.h"
#include "IMG/marks.h"
#include "img.h"
#include "imgproc.h"
#include "medians.h"
#include "qvkit/kernels.h"

namespace decomp {

namespace {

constexpr int NUMBERS = 85;                   // tall letters of a hundred
constexpr int FEW_LINES = 4, MOST_LINES = 10; // of an address
constexpr int OFF_LINE = 7;                   // a seventh of a tall letter, from the top or the foot of others

bool is_colon(const RECT &upper, const RECT &lower, int tallest)
{
    constexpr int DOT = 3, APART = 4; // a third of a tall letter, a quarter
    const auto is_dot = [&](const RECT &r) { return DOT * std::max(Height(r), Width(r)) < tallest; };
    return is_dot(upper) && is_dot(lower) && OverlapAcross(upper, lower) &&
           APART * std::abs(upper.top - lower.top) > tallest;
}

bool is_hyphen(const RECT &r, int foot, int tallest)
{
    constexpr int THICKEST = 25; // hundredths of a tall letter
    constexpr int LONG = 150;    // hundredths of its thickness
    return 100 * Height(r) < THICKEST * tallest && 100 * Width(r) > LONG * Height(r) &&
           OFF_LINE * (foot - r.bottom) > tallest;
}

// Points and commas inside numbers: behind the end of a word they would have more room on their right.
int count_inner_points(const std::vector<RECT> &line, int tallest)
{
    constexpr int SPACE = 4; // a quarter of a tall letter
    int count = 0;
    const RECT *before = nullptr, *point = nullptr;
    for (const RECT &r : line)
        if (2 * Height(r) > tallest) {
            count += point && (r.left - point->right) - (point->left - before->right) < tallest / SPACE;
            before = &r;
            point = nullptr;
        } else if (before && 2 * r.top > before->top + before->bottom) {
            point = &r;
        }
    return count;
}

// Adds what a line of these letters, from left to right, tells.
void count_line(const std::vector<RECT> &line, int tallest, LetterCount &count)
{
    constexpr int TALL = 88, CAPITAL = 80; // hundredths of the tallest
    const auto is_tall = [&](const RECT &r) { return 100 * Height(r) > TALL * tallest; };
    const auto is_letter = [&](const RECT &r) { return 2 * Height(r) > tallest; }; // no dot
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
    count.low += int(std::count_if(line.begin(), line.end(),
                                   [&](const RECT &r) { return is_letter(r) && 100 * Height(r) < CAPITAL * tallest; }));
    count.names +=
        100 * Height(*first) >= CAPITAL * tallest && OFF_LINE * (first->top - top) <= tallest; // not "p" or "y"
    count.numbers += 100 * tall > NUMBERS * letters;
    count.innerPoints += count_inner_points(line, tallest);
    if (line.size() < 3)
        return;
    const RECT &last = line.back(), &before = line[line.size() - 2];
    count.colons += is_colon(last, before, tallest);
    count.hyphens += is_hyphen(last, first->bottom, tallest);
}

// Of a hundred letters.
int tall_letters(const LetterCount &count) { return 100 * count.tall / std::max(count.letters, 1); }

class Columns {
public:
    Columns(const Context &c, const std::vector<Column> &columns) : c_(c), columns_(columns) {}

    ColumnKind kind() const
    {
        constexpr int NARROW = 70;                   // hundredths of an inch
        constexpr int SAME_KIND = 20;                // tall letters of a hundred, from column to column
        constexpr int OF_PROSE = 125, OF_LIST = 115; // hundredths of the usual spacing of lines
        if (signatures())
            return ColumnKind::Blocks;
        if (columns_.size() == 2 && HeadsText(c_, columns_[0], columns_[1]))
            return ColumnKind::Texts;
        if (!every([&](const Column &k) { return 100 * Width(k.rect) > NARROW * c_.xres; }) || !solid() || led())
            return ColumnKind::Table;
        int least = 100, most = 0; // tall letters
        for (const Column &column : columns_) {
            const int tall = tall_letters(CountLetters(c_, column));
            least = std::min(least, tall);
            most = std::max(most, tall);
        }
        if (most >= NUMBERS)
            return ColumnKind::Table;
        if (!level() || (is_spaced(OF_PROSE) && prose()))
            return ColumnKind::Texts;
        if (columns_.size() == 2 && AreLabels(c_, columns_[0], columns_[1]))
            return ColumnKind::Table;
        if (every(std::mem_fn(&Column::centred)) || few_far_apart())
            return ColumnKind::Blocks;
        return is_spaced(OF_LIST) && most - least < SAME_KIND && list() ? ColumnKind::Texts : ColumnKind::Table;
    }

private:
    template <class Is>
    bool every(Is is) const
    {
        return std::all_of(columns_.begin(), columns_.end(), is);
    }

    // Names with what they are below them, centred and far apart; a number or a date may stand between them.
    bool signatures() const
    {
        constexpr int MOST_LINES_BELOW_NAME = 2;
        int centred = 0;
        for (size_t k = 0; k < columns_.size(); ++k) {
            const Column &column = columns_[k];
            const bool isNear = k && column.rect.left - columns_[k - 1].rect.right < c_.xres; // an inch
            if (isNear || column.count() > 1 + MOST_LINES_BELOW_NAME || (column.count() > 1 && !column.centred()) ||
                !StandLevel(columns_[0].lines[0], column.lines[0]))
                return false;
            centred += column.count() > 1;
        }
        return centred > 1 && !led();
    }

    // No column has holes between its lines, but for room between paragraphs.
    bool solid() const
    {
        constexpr int LINE = 140, MORE = 50; // hundredths of a line's pitch: for each one, and once for all
        int pitch = INT_MAX;
        for (const Column &column : columns_)
            pitch = column.count() > 1 ? std::min(pitch, std::max(1, column.pitch())) : pitch;
        return pitch < INT_MAX &&
               every([&](const Column &k) { return 100 * Height(k.rect) < (LINE * k.count() + MORE) * pitch; });
    }

    bool led() const
    {
        for (size_t k = 1; k < columns_.size(); ++k) {
            const RECT &left = columns_[k - 1].rect, &right = columns_[k].rect;
            if (HasLeaders(c_, {left.right + 1, std::min(left.top, right.top), right.left - 1,
                                std::max(left.bottom, right.bottom)}))
                return true;
        }
        return false;
    }

    bool level() const
    {
        constexpr int FEWEST_LINES = 3;
        constexpr int LEVEL = 70; // of a hundred lines
        for (size_t k = 1; k < columns_.size(); ++k)
            if (const Column &a = columns_[k - 1], &b = columns_[k];
                std::min(a.count(), b.count()) >= FEWEST_LINES && LevelLines(a.lines, b.lines) < LEVEL)
                return false;
        return true;
    }

    // One of them may be shorter by a line.
    bool prose() const
    {
        constexpr int USUAL_LINES = 4, FEWEST_LINES = 3; // of a column
        const int lines = std::accumulate(columns_.begin(), columns_.end(), 0,
                                          [](int sum, const Column &k) { return sum + k.count(); });
        return lines + 1 >= USUAL_LINES * int(columns_.size()) && every([&](const Column &k) {
                   return k.count() >= FEWEST_LINES && k.is_filled() && 100 * Width(k.rect) > PROSE * c_.xres;
               });
    }

    // How far lines stand apart, in hundredths of their height.
    static int spacing(const Column &column) { return 100 * column.pitch() / std::max(column.line_height(), 1); }

    // Rows of a table have more room between them than lines of the text around it.
    bool is_spaced(int most) const { return 100 * spacing(columns_[0]) < most * spacing_of_prose(); }

    int spacing_of_prose() const
    {
        constexpr int USUAL = 130; // where no text tells
        constexpr int FEWEST_LINES = 3;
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
        constexpr int FEWEST_LINES = 3;
        constexpr int UNEVEN = 40;                      // a fortieth of the distance between two columns
        constexpr int AS_MUCH = 70;                     // hundredths of the longer lines
        constexpr int MIDDLE_FROM = 49, MIDDLE_TO = 57; // hundredths of the text's width
        const int first = columns_[1].rect.left - columns_[0].rect.left;
        for (size_t k = 2; k < columns_.size(); ++k)
            if (std::abs(columns_[k].rect.left - columns_[k - 1].rect.left - first) > first / UNEVEN)
                return false;
        if (columns_.size() > 2)
            return columns_[0].count() >= FEWEST_LINES;
        const int a = columns_[0].mean_width(), b = columns_[1].mean_width();
        const int middle = 100 * first / std::max(1, text_end() - columns_[0].rect.left);
        return columns_[0].count() >= columns_[1].count() && 100 * std::min(a, b) > AS_MUCH * std::max(a, b) &&
               middle >= MIDDLE_FROM && middle <= MIDDLE_TO;
    }

    // The right edge of the text that begins where the first column does.
    int text_end() const
    {
        constexpr int SAME_EDGE = 10; // a tenth of an inch
        int right = columns_.back().rect.right;
        for (int i = 0; i < c_.blockCount; ++i)
            if (const Block &b = c_.blocks[i];
                IsTextLike(b) && std::abs(b.rect.left - columns_[0].rect.left) < c_.xres / SAME_EDGE)
                right = std::max(right, int(b.rect.right));
        return right;
    }

    // Two addresses, or a sender and the date.
    bool few_far_apart() const
    {
        constexpr int NARROW = 3;         // inches
        constexpr int BETWEEN_NARROW = 3; // a third of an inch; between others an inch
        int gap = INT_MAX, fewest = INT_MAX, most = 0;
        for (size_t k = 0; k < columns_.size(); ++k) {
            fewest = std::min(fewest, columns_[k].count());
            most = std::max(most, columns_[k].count());
            gap = k ? std::min(gap, int(columns_[k].rect.left - columns_[k - 1].rect.right)) : gap;
        }
        const bool narrow = every([&](const Column &k) { return Width(k.rect) < NARROW * c_.xres; });
        if (fewest < most && !(columns_.size() == 2 && AreRowsBelowHeading(c_, columns_[0], columns_[1])))
            return most <= MOST_LINES && (narrow ? BETWEEN_NARROW : 1) * gap > c_.xres;
        return fewest == most && most <= FEW_LINES && columns_.size() == 2 && 2 * gap > c_.xres && // half an inch
               !goes_on_from_above();
    }

    // The page leaves room above addresses. Rows close below a text belong to it: dates, and what happens then.
    bool goes_on_from_above() const
    {
        constexpr int SAME_EDGE = 20; // a twentieth of an inch
        constexpr int CLOSE = 4;      // times the white between two lines
        const RECT &first = columns_[0].lines.front();
        const int room = columns_[0].pitch() - columns_[0].line_height();
        return std::any_of(c_.blocks.begin(), c_.blocks.begin() + c_.blockCount, [&](const Block &b) {
            const int gap = first.top - b.rect.bottom;
            return b.active && IsTextLike(b) && std::abs(b.rect.left - first.left) < c_.xres / SAME_EDGE && gap >= 0 &&
                   gap < CLOSE * room;
        });
    }

    const Context &c_;
    const std::vector<Column> &columns_;
};

} // namespace

LetterCount CountLetters(const Context &c, const Column &column)
{
    constexpr int TALLEST = 90; // of a hundred letters are no taller
    std::vector<RECT> boxes;
    add_marks(c.image, &column.rect, boxes);
    LetterCount count;
    if (boxes.empty())
        return count;
    std::vector<int> heights;
    for (const RECT &box : boxes)
        heights.push_back(Height(box));
    const int tallest = value_at(heights, heights.size() * TALLEST / 100);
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
    constexpr int HIGHEST = 25; // hundredths of the gap's height
    std::vector<uint16_t> ink(size_t(std::max(Width(gap), 0)) + 1);
    if (Empty(gap) || ImageRowHist(c.image, &gap, ink.data()) != ZOV_OK)
        return 0;
    return int(
        std::count_if(ink.begin(), ink.end(), [&](int count) { return count && 100 * count < HIGHEST * Height(gap); }));
}

bool HasLeaders(const Context &c, const RECT &gap)
{
    constexpr int LEADER = 20; // hundredths of the gap that dots take
    return !Empty(gap) && 100 * DotsIn(c, gap) > LEADER * Width(gap);
}

bool IsNumbers(const LetterCount &count) { return tall_letters(count) >= NUMBERS; }
bool IsNumbers(const Context &c, const Column &column) { return IsNumbers(CountLetters(c, column)); }

bool AreWords(const Context &c, const Column &column)
{
    constexpr int MOST = 15;     // low letters of a hundred in figures; words have thirty and more
    constexpr int NUMBER = 4;    // heights of a letter
    constexpr int TOGETHER = 60; // lines of a hundred that end below each other in figures
    const LetterCount count = CountLetters(c, column);
    const bool numbersBelowHeading = 2 * count.numbers > column.count();
    if (100 * count.low > MOST * count.letters && !numbersBelowHeading)
        return true;
    std::vector<int> ends;
    for (const RECT &line : column.lines)
        ends.push_back(line.right);
    const int near = c.words.height() / 2, usual = median(ends);
    return column.mean_width() > NUMBER * c.words.height() && BeginTogether(column.lines, near) &&
           100 * std::count_if(ends.begin(), ends.end(), [&](int x) { return Near(x, usual, near); }) <
               TOGETHER * std::ssize(ends);
}

bool AreRowsBelowHeading(const Context &c, const Column &left, const Column &right)
{
    return left.count() == right.count() + 1 && left.lines.front().bottom <= right.lines.front().top &&
           LevelLines(left.lines, right.lines) == 100 && !(right.prose() && 100 * Width(right.rect) > PROSE * c.xres);
}

bool HaveWidthsOfLabels(const Context &c, const Column &labels, const Column &values)
{
    constexpr int FARTHEST = 150;                // hundredths of an inch, from labels to values
    constexpr int LABELS = 150, SHORTER = 67;    // hundredths of an inch, and of the values' lines
    constexpr int BOTH = 3, HARDLY_LONGER = 120; // inches, hundredths of the values' lines
    const int longest = Width(labels.rect), all = Width(Hull(labels.rect, values.rect));
    const int share = 100 * labels.mean_width() / std::max(values.mean_width(), 1);
    return 100 * (values.rect.left - labels.rect.right) < FARTHEST * c.xres &&
           ((100 * longest < LABELS * c.xres && share < SHORTER) || (all < BOTH * c.xres && share < HARDLY_LONGER));
}

bool AreLabels(const Context &c, const Column &labels, const Column &values)
{
    constexpr int FEWEST_LABELS = 2;
    const auto has_value = [&](const RECT &label) {
        return std::any_of(values.lines.begin(), values.lines.end(),
                           [&](const RECT &value) { return StandLevel(label, value); });
    };
    // A list far beside running text has a word on each of its lines; labels stand where something new begins.
    const bool isList =
        values.prose() && labels.count() >= values.count() && values.rect.left - labels.rect.right > c.xres; // an inch
    return labels.count() >= FEWEST_LABELS && !labels.prose() && !isList && HaveWidthsOfLabels(c, labels, values) &&
           std::all_of(labels.lines.begin(), labels.lines.end(), has_value);
}

bool HeadsText(const Context &c, const Column &heading, const Column &text)
{
    constexpr int SHORTER = 2;               // times
    constexpr int LEAST_WHITE = 2, WORD = 4; // heights of a line; numbers of lines are narrower than a word
    if (heading.count() < 2 || heading.count() >= text.count() || !text.prose() ||
        SHORTER * Width(heading.rect) > Width(text.rect) || Width(heading.rect) < WORD * text.line_height() ||
        text.rect.left - heading.rect.right < LEAST_WHITE * text.line_height())
        return false;
    // Lines of the text that go on from the one above, beside the second line of the heading and those below.
    Words middle;
    for (auto line = heading.lines.begin() + 1; line != heading.lines.end(); ++line) {
        const auto beside =
            std::find_if(text.lines.begin(), text.lines.end(), [&](const RECT &r) { return StandLevel(r, *line); });
        if (beside == text.lines.begin() || beside == text.lines.end() ||
            !IsFullLine(std::prev(beside)->right - text.rect.left, Width(text.rect)))
            return false;
        middle.push_back(*beside);
    }
    return 2 * CountLetters(c, Column(middle)).names < std::ssize(middle);
}

ColumnKind KindOf(const Context &c, const std::vector<Column> &columns)
{
    const bool hasEmpty = std::any_of(columns.begin(), columns.end(), [](const Column &k) { return k.lines.empty(); });
    return columns.size() < 2 || hasEmpty ? ColumnKind::Table : Columns(c, columns).kind();
}

} // namespace decomp
