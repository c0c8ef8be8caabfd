// What stands between running text and close to a chart belongs to it. A chart grows word by word, but over no text.
#include "ATMTXT/drawings/names.h"

#include <algorithm>
#include <cstdlib>

#include "ATMTXT/drawings/labels.h"
#include "chr.h"
#include "rects.h"

namespace atm {

namespace {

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

bool is_number(const Line &line, const Page &page)
{
    return std::none_of(page.letters + line.firstLetter, page.letters + line.lastLetter + 1,
                        [](const LETTER &letter) { return ChrIsAlpha(letter.code) != 0; });
}

// As long as the chart beside it, it tells how long that is.
bool is_measure(const RECT &line, const RECT &chart, int inch)
{
    const int slack = inch / 6;
    const auto is_near = [=](int a, int b) { return std::abs(a - b) < slack; };
    return !Overlap(line, chart) && ((is_near(line.left, chart.left) && is_near(line.right, chart.right)) ||
                                     (is_near(line.top, chart.top) && is_near(line.bottom, chart.bottom)));
}

Line without_mark(Line line, const Page &page)
{
    if (line.lastLetter > line.firstLetter && page.letters[line.firstLetter + 1].spaces)
        ++line.firstLetter;
    return line;
}

} // namespace

// A line of text may go on with a name, or begin with one, when the chart stands beside it.
Names::Names(const Page &page) : inch_(page.resolution), rules_(page.rules)
{
    constexpr int LONGEST = 25; // letters
    const int height = usual_height(page);
    for (const Line &line : page.lines) {
        if (line.empty())
            continue;
        const bool isText = is_text(line, page) || is_in_narrow_text(line, page);
        const std::vector<Line> stretches = stretches_of(line, isText ? 4 * height : 3 * height / 2, page);
        for (const Line &stretch : stretches) {
            const bool isShort = stretches.size() > 1 && stretch.lastLetter - stretch.firstLetter < LONGEST;
            const RECT rect = page.box_of(stretch);
            if (isShort || !(isText || is_headline(stretch, height, page)))
                names_.push_back({rect, page.box_of(without_mark(stretch, page)), is_number(stretch, page), isText});
            else
                texts_.push_back(rect);
        }
    }
}

bool Names::stands_apart(const Name &name) const
{
    const RECT around = Widened(name.rect, Height(name.rect));
    return std::none_of(names_.begin(), names_.end(), [&](const Name &other) {
        return !SameRect(other.rect, name.rect) && Overlap(around, other.rect);
    });
}

// Headings and captions stand farther from a chart than its names do, but for the numbers of an axis that its curves do not reach.
bool Names::is_near(const RECT &chart, const Name &name, bool hasMark) const
{
    constexpr int CLOSE_SHARE = 9, NEAR_SHARE = 5, FAR_SHARE = 2; // of an inch
    const RECT &r = name.rect;
    const bool isSmall = 2 * Width(r) < Width(chart) && r.left > chart.left && r.right < chart.right;
    const int below = inch_ / (isSmall ? NEAR_SHARE : CLOSE_SHARE), above = name.isNumber ? inch_ / FAR_SHARE : below,
              beside = name.isNumber || hasMark ? inch_ : inch_ / FAR_SHARE, middle = (r.top + r.bottom) / 2;
    const bool isBeside = middle > chart.top - above && middle < chart.bottom + below;
    return isBeside ? r.right > chart.left - beside && r.left < chart.right + beside
                    : r.bottom > chart.top - above && r.top < chart.bottom + below && OverlapAcross(r, chart);
}

bool Names::are_around(const RECT &picture) const
{
    constexpr int FEWEST = 4, NEAR_SHARE = 5; // of an inch
    const RECT reach = Widened(picture, inch_ / NEAR_SHARE);
    return std::count_if(names_.begin(), names_.end(),
                         [&](const Name &name) { return Overlap(reach, name.rect) && stands_apart(name); }) >= FEWEST;
}

bool Names::have_legend(const RECT &chart, const DrawnPictures &pictures) const
{
    std::vector<int> marks;
    for (const Name &name : names_) {
        if (name.isNumber || !Overlap(Widened(chart, inch_), name.rect))
            continue;
        if (const auto mark = pictures.mark_before(name.word))
            marks.push_back(*mark);
    }
    return pictures.are_of_legend(marks);
}

RECT Names::with_names(const RECT &chart, const DrawnPictures &pictures) const
{
    constexpr int FEWEST = 2;
    const bool hasLegend = have_legend(chart, pictures);
    const RECT inner = pictures.with_lines(chart);
    RECT named = inner;
    int apart = 0, marks = 0;
    std::vector<Name> left = names_;
    for (const RECT &axis : rules_)
        left.push_back({axis, axis, false, false, true});
    const auto take = [&](const Name &name) {
        if (Empty(name.rect) || !Overlap(Widened(named, inch_), name.rect))
            return false;
        const bool hasMark = hasLegend && !name.isNumber && pictures.mark_before(name.word);
        const RECT all = Hull(named, name.rect);
        const bool meetsText = std::any_of(texts_.begin(), texts_.end(), [&](const RECT &text) {
            return Overlap(all, text) && !Overlap(named, text);
        });
        const bool isAside = name.isOfText && (name.rect.left < chart.left || name.rect.right > chart.right);
        if (isAside || meetsText || !is_near(named, name, hasMark))
            return false;
        marks += hasMark;
        apart += name.isAxis ? is_measure(name.rect, inner, inch_)
                             : 2 * Width(name.rect) < Width(chart) && stands_apart(name);
        named = all;
        return true;
    };
    while (std::erase_if(left, take) > 0) {}
    return apart >= FEWEST || marks >= FEWEST ? named : inner;
}

} // namespace atm
