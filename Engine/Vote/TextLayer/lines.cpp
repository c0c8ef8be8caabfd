// The lines of a text layer, found from the letters' places and put in order within each zone.
#include <set>

#include "Ground/stop_point.h"
#include "Vote/TextLayer/steps.h"

namespace voting {
namespace {

// The letter and those behind it that share its box and came with it.
size_t run_end(const Letters &letters, size_t head)
{
    size_t end = head + 1;
    if (letters[head].marks & RUN_HEAD)
        while (end < letters.size() && !(letters[end].marks & RUN_HEAD) && letters[end].left == letters[head].left &&
               letters[end].top == letters[head].top && letters[end].width == letters[head].width &&
               letters[end].height == letters[head].height)
            ++end;
    return end;
}

// Bold print is often made by drawing a glyph twice, a little aside.
bool is_second_drawing(const LETTER &letter, const LETTER &before)
{
    if (letter.alt2 != before.alt2 || letter.spaces || (letter.top == before.top && letter.height == before.height) ||
        !same_size(letter, before))
        return false;
    const int64_t percent = letter.code == CHR_HYPHEN ? 45 : letter.code == FULL_STOP ? 55 : 75;
    return shared_area(letter, before) * 100 > percent * std::min(box_area(letter), box_area(before));
}

Letters collect(const Letters &letters, const CImage &image, int32_t sequence)
{
    Letters group;
    for (size_t i = 0, end; i < letters.size(); i = end) {
        end = run_end(letters, i);
        if (letters[i].zone >= image.ZoneCount() || image.Zone(letters[i].zone).seq != sequence)
            continue;
        if (!group.empty() && is_second_drawing(letters[i], group.back())) {
            group.back().ends |= letters[end - 1].ends & ENDS;
            continue;
        }
        const size_t head = group.size();
        group.insert(group.end(), letters.begin() + ptrdiff_t(i), letters.begin() + ptrdiff_t(end));
        group[head].marks &= uint8_t(~RUN_HEAD);
    }
    return group;
}

// A letter that hardly shares any height with its line so far begins a new one.
void break_lines(Letters &letters)
{
    int64_t top = letters[0].top, bottom = bottom_of(letters[0]);
    for (size_t i = 0; i + 1 < letters.size(); ++i) {
        const LETTER &next = letters[i + 1];
        const int64_t baseline = baseline_of(letters[i]), nextBaseline = baseline_of(next);
        int64_t nextTop = next.top;
        if (top + 3 * next.height < bottom) { // beside a tall initial
            const int64_t half = (bottom - top) / 2;
            nextTop = std::max(half, nextTop) - half;
        }
        if (baseline != nextBaseline && (nextBaseline + 1 < letters[i].top || baseline + 1 < nextTop)) {
            const int64_t smaller = std::min<int64_t>(next.height, bottom - top);
            const int64_t from = std::max<int64_t>(top, next.top), to = std::min<int64_t>(bottom, bottom_of(next));
            if (24 * to <= 7 * smaller + 24 * from) {
                letters[i].ends |= LETTER_END_LINE;
                top = INT32_MAX, bottom = 0;
            }
        }
        top = std::min<int64_t>(top, next.top);
        bottom = std::max<int64_t>(bottom, bottom_of(next));
    }
}

struct Line {
    int64_t top, baseline; // the highest letter's; the mean
    size_t start, end;
    int32_t left;
};

// Lines side by side go from left to right, others down the page.
bool comes_before(const Line &a, const Line &b)
{
    const int64_t shared = std::min(a.baseline, b.baseline) - std::max(a.top, b.top);
    if (shared > 0 && std::max(a.baseline - a.top, b.baseline - b.top) < 2 * shared)
        return a.left < b.left;
    return a.baseline < b.baseline;
}

std::vector<Line> find_lines(Letters &letters)
{
    std::vector<Line> lines;
    for (size_t start = 0, i = 0; i < letters.size(); ++i) {
        if (!ends_line(letters[i]))
            continue;
        ensure_space(letters[start]);
        Line line{letters[start].top, 0, start, i + 1, letters[start].left};
        for (size_t k = start; k <= i; ++k) {
            line.top = std::min<int64_t>(line.top, letters[k].top);
            line.baseline += baseline_of(letters[k]);
        }
        line.baseline /= int64_t(i + 1 - start);
        lines.push_back(line);
        start = i + 1;
    }
    return lines;
}

// Pieces of one line that were drawn apart.
bool continues(const LETTER &last, const Line &line, const Line &next, const LETTER &first, int32_t resolution)
{
    const int64_t distance = right_of(first) - last.left, reach = int64_t(first.size) * resolution / 100 * 10;
    return next.top < line.baseline && distance > 0 && distance < reach;
}

void append_lines(Letters &out, Letters &group, int32_t resolution)
{
    std::vector<Line> lines = find_lines(group);
    const size_t rest = lines.empty() ? 0 : lines.back().end;
    std::stable_sort(lines.begin(), lines.end(), comes_before);
    for (size_t i = 0; i + 1 < lines.size(); ++i) {
        LETTER &last = group[lines[i].end - 1];
        if (continues(last, lines[i], lines[i + 1], group[lines[i + 1].start], resolution))
            last.ends &= uint8_t(~LETTER_END_LINE);
    }
    for (const Line &line : lines)
        out.insert(out.end(), group.begin() + ptrdiff_t(line.start), group.begin() + ptrdiff_t(line.end));
    out.insert(out.end(), group.begin() + ptrdiff_t(rest), group.end());
}

void cut_to(const CImage &image, LETTER &letter)
{
    if (right_of(letter) > image.Width())
        letter.width = uint16_t(std::max(0, image.Width() - letter.left));
    if (bottom_of(letter) > image.Height())
        letter.height = uint16_t(std::max(0, image.Height() - letter.top));
}

} // namespace

Letters build_lines(const Letters &letters, const CImage &image)
{
    Letters out;
    out.reserve(letters.size());
    std::set<int32_t> done; // zones far apart may have one place in the order
    for (int32_t i = 0; i < image.ZoneCount(); ++i) {
        if (!done.insert(image.Zone(i).seq).second)
            continue;
        stop_point();
        Letters group = collect(letters, image, image.Zone(i).seq);
        if (group.empty())
            continue;
        break_lines(group);
        append_lines(out, group, image.YRes());
    }
    for (LETTER &letter : out)
        cut_to(image, letter);
    return out;
}

} // namespace voting
