// What is printed in lines or in a table has equal feet with what stands beside it; the marks of a chart have not. Dust has many sizes.
#include "ATMTXT/drawings/scattered_marks.h"

#include <algorithm>
#include <cstdlib>

#include "ATMTXT/drawings/labels.h"
#include "chr.h"
#include "medians.h"
#include "rects.h"

namespace atm {

namespace {

struct Mark {
    RECT cells{}, pixels{};

    int size() const { return std::max(Width(pixels), Height(pixels)); }
};

bool has_word(const Line &line, const Page &page)
{
    constexpr int SHORTEST = 3; // letters
    int letters = 0;
    for (int i = line.firstLetter; i >= 0 && i <= line.lastLetter; ++i) {
        const LETTER &letter = page.letters[i];
        letters = letter.spaces || !ChrIsAlNum(letter.code) || is_unsure(letter) ? 0 : letters;
        if (ChrIsAlNum(letter.code) && !is_unsure(letter) && ++letters >= SHORTEST)
            return true;
    }
    return false;
}

RECT ink_in(CImage &bits, const RECT &area)
{
    RECT ink{};
    each_cell(Intersect(area, {0, 0, bits.Width(), bits.Height()}), [&](int x, int y) {
        if (bits.GetPixel(x, y))
            ink = Hull(ink, {x, y, x + 1, y + 1});
    });
    return ink;
}

std::vector<Mark> find_marks(Cells &cells, CImage &bits, int inch)
{
    constexpr int SMALLEST_SHARE = 50, LARGEST_SHARE = 8; // of an inch
    constexpr int CELL = Cells::SIZE;
    const BitmapLock lock(&bits);
    std::vector<Mark> marks;
    for (const Stroke &stroke : take_strokes(cells, cells.all())) {
        if (!lock || std::max(Width(stroke.rect), Height(stroke.rect)) > inch / LARGEST_SHARE + 1)
            continue;
        const RECT &r = stroke.rect;
        const Mark mark{r, ink_in(bits, {r.left * CELL, r.top * CELL, r.right * CELL, r.bottom * CELL})};
        if (SMALLEST_SHARE * mark.size() >= inch * CELL)
            marks.push_back(mark);
    }
    return marks;
}

// Takes those that lie near each other out of the others.
std::vector<Mark> take_group(std::vector<Mark> &others, int inch)
{
    std::vector<Mark> group{others.back()};
    others.pop_back();
    for (size_t i = 0; i < group.size(); ++i) {
        const RECT reach = Widened(group[i].cells, inch / 2);
        const auto rest = std::partition(others.begin(), others.end(),
                                         [&](const Mark &other) { return !Overlap(reach, other.cells); });
        group.insert(group.end(), rest, others.end());
        others.erase(rest, others.end());
    }
    return group;
}

bool is_scattered(const std::vector<Mark> &marks)
{
    constexpr size_t FEWEST = 20;
    constexpr int LEAST_EQUAL = 60, MOST_IN_ROWS = 45, MOST_INK = 8; // per cent: crumbs of text have 60 in rows
    if (marks.size() < FEWEST)
        return false;
    std::vector<int> sizes;
    for (const Mark &mark : marks)
        sizes.push_back(mark.size());
    const int size = median(std::move(sizes));
    RECT all{};
    int equal = 0, inRows = 0;
    int64_t ink = 0;
    for (const Mark &mark : marks) {
        all = Hull(all, mark.pixels);
        ink += Area(mark.pixels);
        equal += 4 * std::abs(mark.size() - size) <= size + 4;
        inRows += std::any_of(marks.begin(), marks.end(), [&](const Mark &other) {
            return &other != &mark && std::abs(other.pixels.bottom - mark.pixels.bottom) <= 1;
        });
    }
    const int count = int(marks.size());
    return 100 * equal >= LEAST_EQUAL * count && 100 * inRows <= MOST_IN_ROWS * count &&
           100 * ink <= MOST_INK * Area(all);
}

} // namespace

std::vector<RECT> find_scattered_marks(Cells cells, CImage &bits, const Page &page, int inch)
{
    for (const Line &line : page.lines) {
        if (line.empty() || !(has_word(line, page) || is_text(line, page)))
            continue;
        for (int i = line.firstLetter; i <= line.lastLetter; ++i)
            cells.mark(Widened(box_of(page.letters[i]), page.resolution / 100), Ink::NONE);
    }
    for (const RECT &rule : page.rules)
        cells.mark(Widened(rule, page.resolution / 100), Ink::NONE);
    for (const Zone &zone : page.zones) {
        if (zone.graphic())
            cells.mark(zone.rect, Ink::NONE);
    }
    constexpr size_t MOST = 2000; // what more there is are dots of a pattern, or dust
    std::vector<Mark> marks = find_marks(cells, bits, inch);
    if (marks.size() > MOST)
        return {};
    std::vector<RECT> found;
    while (!marks.empty()) {
        const std::vector<Mark> group = take_group(marks, inch);
        if (!is_scattered(group))
            continue;
        RECT all{};
        for (const Mark &mark : group)
            all = Hull(all, mark.cells);
        found.push_back(all);
    }
    return found;
}

} // namespace atm
