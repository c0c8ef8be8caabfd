// Words stand close to what they name. Numbers and names of an axis stand in a row or a column of their own, farther from the bars
// and curves, and a legend shows the colour of each part beside its name.
#include "ATMTXT/drawings/names.h"

#include <algorithm>
#include <cstdlib>

#include "ATMTXT/drawings/labels.h"
#include "chr.h"
#include "rects.h"

namespace atm {

namespace {

struct Name {
    RECT rect{};
    bool isOfAxis = false;
    std::vector<uint32_t> marks{}; // colours, of a legend
};

// Numbers that stand on their side, or are crossed by a line.
bool is_badly_read(const Line &line, const Page &page)
{
    return 2 * count_unsure(line, page) > line.lastLetter + 1 - line.firstLetter;
}

// Numbers, or several words that stand apart.
bool is_of_axis(const Line &line, const Page &page)
{
    constexpr int FEWEST = 3, LONGEST_NUMBER = 6; // stretches; letters, as in 1,200
    int stretches = 0, digits = 0, word = 0;
    bool isNumber = true;
    for (int i = line.firstLetter; i <= line.lastLetter; ++i) {
        const LETTER &letter = page.letters[i];
        const bool begins = i == line.firstLetter || letter.spaces;
        word = begins ? 1 : word + 1;
        stretches += i == line.firstLetter || (begins && white_before(page, i) > line.maxHeight);
        isNumber &= !ChrIsAlpha(letter.code) && word <= LONGEST_NUMBER;
        digits += ChrIsDigit(letter.code) != 0;
    }
    return (isNumber && digits > 0) || stretches >= FEWEST;
}

// The colours of the marks before the words of a line.
std::vector<uint32_t> marks_in(const Line &line, const DrawnPictures &pictures, const Page &page)
{
    std::vector<uint32_t> marks;
    for (int i = line.firstLetter; i <= line.lastLetter; ++i) {
        const LETTER &letter = page.letters[i];
        const bool begins =
            i == line.firstLetter || !ChrIsAlNum(page.letters[i - 1].code) || white_before(page, i) > line.maxHeight;
        if (!begins || !ChrIsAlNum(letter.code))
            continue;
        if (const auto mark = pictures.mark_before(box_of(letter)))
            marks.push_back(*mark);
    }
    return marks;
}

bool differ(const std::vector<uint32_t> &colors)
{
    constexpr int LEAST = 40; // levels of red, green and blue together
    const auto is_other = [&](uint32_t other) {
        int sum = 0;
        for (const int shift : {0, 8, 16})
            sum += std::abs(int(colors[0] >> shift & 255) - int(other >> shift & 255));
        return sum > LEAST;
    };
    return !colors.empty() && std::any_of(colors.begin(), colors.end(), is_other);
}

// Lines below each other whose marks have different colours become one; those of a list have the same.
void join_legend(std::vector<Name> &names)
{
    for (size_t i = 0; i < names.size(); ++i) {
        for (size_t k = 0; k < names.size();) {
            const RECT &a = names[i].rect, &b = names[k].rect;
            const int height = std::min(Height(a), Height(b));
            if (i == k || names[i].marks.empty() || names[k].marks.empty() || !Overlap(Widened(a, 0, 2 * height), b)) {
                ++k;
                continue;
            }
            names[i].rect = Hull(a, b);
            names[i].marks.insert(names[i].marks.end(), names[k].marks.begin(), names[k].marks.end());
            names.erase(names.begin() + std::ptrdiff_t(k));
            i -= k < i;
            k = 0;
        }
    }
    for (Name &name : names) {
        if (!differ(name.marks))
            name.marks.clear();
    }
}

// The parts of a line with more white between them than between words.
std::vector<Line> stretches_of(const Line &line, int widest, const Page &page)
{
    std::vector<Line> stretches;
    for (int i = line.firstLetter; i <= line.lastLetter; ++i) {
        if (i == line.firstLetter || white_before(page, i) > widest) {
            stretches.push_back(line);
            stretches.back().firstLetter = i;
        }
        stretches.back().lastLetter = i;
    }
    return stretches;
}

std::vector<Name> names_around(const RECT &chart, const DrawnPictures &pictures, const Page &page)
{
    constexpr int LONGEST = 25; // letters
    const int widest = 3 * usual_height(page) / 2;
    std::vector<Name> names;
    for (const Line &line : page.lines) {
        if (line.empty())
            continue;
        if (is_text(line, page)) { // beside the chart; what was read as its beginning or its end may be a name
            const std::vector<Line> stretches = stretches_of(line, widest, page);
            for (const Line &stretch : stretches) {
                const RECT rect = page.box_of(stretch);
                if (stretches.size() > 1 && stretch.lastLetter - stretch.firstLetter < LONGEST &&
                    rect.left >= chart.left && rect.right <= chart.right)
                    names.push_back({rect});
            }
            continue;
        }
        Name name{page.box_of(line), is_of_axis(line, page) || is_badly_read(line, page),
                  marks_in(line, pictures, page)};
        if (!name.marks.empty()) // the first one stands before the letters
            name.rect.left -= 2 * Height(name.rect);
        if (!Empty(name.rect) &&
            (!page.zones[size_t(page.cells[size_t(line.cell)].zone)].table() || !name.marks.empty()))
            names.push_back(std::move(name));
    }
    join_legend(names);
    return names;
}

// An axis may stand apart from the bars and curves; it is no longer than their side.
RECT with_axes(const RECT &chart, const Page &page)
{
    constexpr int NEAR_SHARE = 4; // of an inch
    const RECT reach = Widened(chart, page.resolution / NEAR_SHARE);
    RECT all = chart;
    for (const RECT &rule : page.rules) {
        const bool stands = Height(rule) > Width(rule);
        const int length = stands ? Height(rule) : Width(rule), side = stands ? Height(chart) : Width(chart);
        if (Overlap(reach, rule) && 2 * length > side && 10 * length < 11 * side)
            all = Hull(all, rule);
    }
    return all;
}

// In the row or the column of a number that belongs to the chart.
bool goes_on_beside(const RECT &chart, const RECT &name, const RECT &taken, int farthest)
{
    const int height = std::min(Height(name), Height(taken)),
              between = std::max(name.top, taken.top) - std::min(name.bottom, taken.bottom);
    return (taken.right <= chart.left || taken.left >= chart.right) && between < farthest &&
           (std::abs(name.right - taken.right) < height || std::abs(name.left - taken.left) < height);
}

} // namespace

NamedChart with_names(const RECT &chart, const DrawnPictures &pictures, const Page &page)
{
    constexpr int BESIDE_SHARE = 5, ABOVE_SHARE = 9, AXIS_SHARE = 3, ROUNDS = 3; // of an inch
    const int inch = page.resolution;
    NamedChart named{with_axes(pictures.with_lines(chart), page)};
    const RECT inner = named.rect;
    std::vector<RECT> axis;
    std::vector<Name> names = names_around(inner, pictures, page);
    for (int round = 0; round < ROUNDS; ++round) {
        std::erase_if(names, [&](const Name &name) {
            const auto goes_on = [&](const RECT &taken) {
                return goes_on_beside(inner, name.rect, taken, 3 * inch / 4);
            };
            const bool isNear = Overlap(Widened(named.rect, inch / BESIDE_SHARE, inch / ABOVE_SHARE), name.rect),
                       isOnAxis = name.isOfAxis && (Overlap(Widened(named.rect, inch / AXIS_SHARE), name.rect) ||
                                                    std::any_of(axis.begin(), axis.end(), goes_on)),
                       isLegend =
                           !name.marks.empty() && Overlap(Widened(named.rect, 2 * inch, inch / AXIS_SHARE), name.rect);
            if (!isNear && !isOnAxis && !isLegend)
                return false;
            if (isOnAxis)
                axis.push_back(name.rect);
            named.hasLegend |= isLegend;
            named.rect = Hull(named.rect, name.rect);
            return true;
        });
    }
    return named;
}

} // namespace atm
