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
    int step = 0;                  // the widest white between its words
    bool isOfWords = false;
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

int widest_white(const Line &line, const Page &page)
{
    int widest = 0;
    for (int i = line.firstLetter + 1; i <= line.lastLetter; ++i)
        widest = std::max(widest, white_before(page, i));
    return widest;
}

// Of a narrow column beside the chart, whose lines may be as short as names.
bool is_in_narrow_text(const Line &line, const Page &page)
{
    constexpr int FEWEST_LINES = 4;
    const auto own = std::find_if(page.paragraphs.begin(), page.paragraphs.end(), [&](const Paragraph &paragraph) {
        return &line >= &page.lines[size_t(paragraph.firstLine)] && &line <= &page.lines[size_t(paragraph.lastLine)];
    });
    if (own == page.paragraphs.end() || own->lastLine - own->firstLine + 1 < FEWEST_LINES)
        return false;
    int words = 0;
    for (int l = own->firstLine; l <= own->lastLine; ++l) {
        int letters = 0;
        for (int i = page.lines[size_t(l)].firstLetter; i >= 0 && i <= page.lines[size_t(l)].lastLetter; ++i) {
            letters = page.letters[i].spaces ? 0 : letters;
            letters += ChrIsAlpha(page.letters[i].code) != 0;
            words += letters == 2;
        }
    }
    return 2 * words >= 5 * (own->lastLine - own->firstLine + 1);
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
                  marks_in(line, pictures, page), widest_white(line, page),
                  std::any_of(page.letters + line.firstLetter, page.letters + line.lastLetter + 1,
                              [](const LETTER &letter) { return ChrIsAlpha(letter.code) != 0; })};
        if (name.marks.empty() && is_in_narrow_text(line, page))
            continue;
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

// In the row of numbers below or above a chart whose bars end before its axis does.
bool goes_on_in_row(const Name &name, const Name &taken)
{
    const int common = std::min(name.rect.bottom, taken.rect.bottom) - std::max(name.rect.top, taken.rect.top),
              between = std::max(name.rect.left, taken.rect.left) - std::min(name.rect.right, taken.rect.right);
    return 2 * common > std::min(Height(name.rect), Height(taken.rect)) && 4 * between < 5 * taken.step;
}

// Whether the names in a column beside a chart, which may begin far from it, each name a bar.
bool name_bars(const RECT &chart, const std::vector<RECT> &column, const DrawnPictures &pictures)
{
    constexpr size_t FEWEST = 3;
    const auto has_bar = [&](int y) { return pictures.has_bar({chart.left, y, chart.right, y + 1}); };
    if (column.size() < FEWEST)
        return false;
    for (size_t i = 0; i < column.size(); ++i) {
        if (!has_bar((column[i].top + column[i].bottom) / 2) ||
            (i > 0 && has_bar((column[i - 1].bottom + column[i].top) / 2)))
            return false;
    }
    return true;
}

// Those that begin or end below each other, on one side.
std::vector<RECT> names_of_bars(const RECT &chart, const std::vector<Name> &names, const DrawnPictures &pictures,
                                int inch)
{
    std::vector<RECT> found;
    for (const bool isLeft : {true, false}) {
        for (const int32_t RECT::*edge : {&RECT::left, &RECT::right}) {
            std::vector<RECT> beside;
            for (const Name &name : names) {
                const int y = (name.rect.top + name.rect.bottom) / 2;
                const int away = isLeft ? chart.left - name.rect.right : name.rect.left - chart.right;
                if (!Empty(name.rect) && away >= 0 && away < 2 * inch && y >= chart.top && y < chart.bottom)
                    beside.push_back(name.rect);
            }
            std::sort(beside.begin(), beside.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
            const bool isColumn = std::all_of(beside.begin(), beside.end(), [&](const RECT &r) {
                return 2 * std::abs(r.*edge - beside.front().*edge) < Height(r);
            });
            if (isColumn && found.empty() && name_bars(chart, beside, pictures))
                found = beside;
        }
    }
    return found;
}

} // namespace

NamedChart with_names(const RECT &chart, const DrawnPictures &pictures, const Page &page)
{
    constexpr int BESIDE_SHARE = 5, ABOVE_SHARE = 9, AXIS_SHARE = 3, ROUNDS = 3; // of an inch
    const int inch = page.resolution;
    NamedChart named{with_axes(pictures.with_lines(chart), page)};
    const RECT inner = named.rect;
    std::vector<Name> axis;
    std::vector<Name> names = names_around(inner, pictures, page);
    for (const RECT &name : names_of_bars(inner, names, pictures, inch))
        named.rect = Hull(named.rect, name);
    std::vector<RECT> texts;
    for (const Line &line : page.lines) {
        if (!line.empty() && (is_text(line, page) || is_in_narrow_text(line, page)))
            texts.push_back(page.box_of(line));
    }
    for (int round = 0; round < ROUNDS; ++round) {
        std::erase_if(names, [&](const Name &name) {
            const auto goes_on = [&](const Name &taken) {
                return goes_on_beside(inner, name.rect, taken.rect, 3 * inch / 4) || goes_on_in_row(name, taken);
            };
            const RECT all = Hull(named.rect, name.rect);
            const RECT common = Intersect(name.rect, inner);
            const bool reachesFar = name.rect.left < inner.left - inch / 2 || name.rect.right > inner.right + inch / 2;
            const bool isRowOfTable =
                name.isOfWords && reachesFar &&
                (name.marks.empty() ? OverlapAcross(name.rect, inner) : 2 * Width(common) > Width(inner));
            if (isRowOfTable || std::any_of(texts.begin(), texts.end(), [&](const RECT &text) {
                    return Overlap(all, text) && !Overlap(named.rect, text);
                }))
                return false;
            const bool isNear = Overlap(Widened(named.rect, inch / BESIDE_SHARE, inch / ABOVE_SHARE), name.rect),
                       isOnAxis = name.isOfAxis && (Overlap(Widened(named.rect, inch / AXIS_SHARE), name.rect) ||
                                                    std::any_of(axis.begin(), axis.end(), goes_on)),
                       isLegend =
                           !name.marks.empty() && Overlap(Widened(named.rect, 2 * inch, inch / AXIS_SHARE), name.rect);
            if (!isNear && !isOnAxis && !isLegend)
                return false;
            if (isOnAxis)
                axis.push_back(name);
            named.hasLegend |= isLegend;
            named.rect = all;
            return true;
        });
    }
    return named;
}

} // namespace atm
