// FlagDropCapLetters marks large initials at the start of lines: drop caps, which reach down beside the lines that follow,
// and tall initials, which stand in their own line. Hosts call it for letters that they have.
//
// A line's height is that of its typical letters, so that the initial itself and stray marks do not count.
#include <algorithm>
#include <span>
#include <vector>

#include "OCRMGR/reading/letter_marks.h"
#include "chr.h"
#include "ocr.h"

namespace {

using Letters = std::span<LETTER>;

struct Line {
    Letters letters;
    int32_t top, bottom, height;
};

constexpr size_t FIRST_LETTERS = 5; // where an initial may begin
constexpr uint16_t FULL_STOP = 0x202E;
constexpr uint16_t OPENING_QUOTES[] = {0x2022, 0x2027, 0x2922, 0x2927, 0x2F3C, 0x2F3E, 0x5B22, 0x5B27, 0x5D22, 0x5D27};

int32_t bottom_of(const LETTER &letter) { return letter.top + letter.height; }
bool is_letter_or_digit(uint16_t code) { return ChrIsAlpha(code) || ChrIsDigit(code); }

// Between which values a measure is typical: long lists lose a tenth at either end, short ones their extremes, and
// those of very short lines nothing.
struct Bounds {
    int32_t least, most;
    bool hold(int32_t value) const { return value >= least && value <= most; }

    Bounds(std::vector<int32_t> values, size_t lineLength)
    {
        std::sort(values.begin(), values.end());
        const size_t count = values.size();
        const size_t cut = count >= 16 ? count / 10 : lineLength >= 7 && count > 2 ? 1 : 0;
        least = values[cut];
        most = values[count >= 16 ? count * 9 / 10 : count - 1 - cut];
    }
};

template <class Measure>
std::vector<int32_t> measures(const std::vector<const LETTER *> &letters, Measure &&measure)
{
    std::vector<int32_t> values;
    for (const LETTER *letter : letters)
        values.push_back(measure(*letter));
    return values;
}

Line measure_line(Letters letters)
{
    std::vector<const LETTER *> all, typical;
    for (const LETTER &letter : letters)
        all.push_back(&letter);
    const Bounds tops(measures(all, [](const LETTER &l) { return l.top; }), letters.size());
    const Bounds bottoms(measures(all, bottom_of), letters.size());
    std::copy_if(all.begin(), all.end(), std::back_inserter(typical),
                 [&](const LETTER *l) { return tops.hold(l->top) && bottoms.hold(bottom_of(*l)); });
    if (typical.empty())
        typical = all;
    std::vector<int32_t> heights = measures(typical, [](const LETTER &l) { return l.height; });
    const Bounds usual(heights, letters.size());
    std::sort(heights.begin(), heights.end());
    Line line{letters, INT32_MAX, 0, heights[heights.size() / 2]};
    for (const LETTER *letter : typical)
        if (usual.hold(letter->height)) {
            line.top = std::min(line.top, int32_t(letter->top));
            line.bottom = std::max(line.bottom, bottom_of(*letter));
        }
    return line;
}

// The lines of the first zone in the list, which loses its letters.
std::vector<Line> take_zone(Letters &rest)
{
    std::vector<Line> lines;
    const uint16_t zone = rest.front().zone;
    size_t start = 0, i = 0;
    for (; i < rest.size() && rest[i].zone == zone; ++i)
        if (rest[i].ends & LETTER_END_LINE) {
            lines.push_back(measure_line(rest.subspan(start, i + 1 - start)));
            start = i + 1;
        }
    if (start < i)
        lines.push_back(measure_line(rest.subspan(start, i - start)));
    rest = rest.subspan(i);
    return lines;
}

// How many of the lines that follow begin above the letter's bottom.
size_t reach(std::span<const Line> following, const LETTER &letter)
{
    size_t count = 0;
    while (count < following.size() && following[count].top < bottom_of(letter))
        ++count;
    return count;
}

// An initial may begin with a quotation mark and end with a full stop.
bool reads_as_initial(Letters group)
{
    const uint16_t first = group.front().code, last = group.back().code;
    if (!is_letter_or_digit(first) &&
        std::find(std::begin(OPENING_QUOTES), std::end(OPENING_QUOTES), first) == std::end(OPENING_QUOTES))
        return false;
    if (group.size() == 1)
        return true;
    const Letters inner = group.subspan(1, group.size() - 2);
    return std::all_of(inner.begin(), inner.end(), [](const LETTER &l) { return is_letter_or_digit(l.code); }) &&
           (is_letter_or_digit(last) || last == FULL_STOP);
}

// The text must go on right of the initial, in its own line and in those beside it.
bool stands_before_lines(Letters group, const LETTER &next, int32_t height, std::span<const Line> beside)
{
    int32_t left = INT32_MAX, right = 0;
    for (const LETTER &letter : group) {
        left = std::min(left, int32_t(letter.left));
        right = std::max(right, letter.left + letter.width);
    }
    return next.left >= left && next.left <= right + 8 * height &&
           std::all_of(beside.begin(), beside.end(), [&](const Line &line) {
               const int32_t start = line.letters.front().left;
               return start >= left && start <= right + 3 * height;
           });
}

void mark(Letters letters, uint8_t bit)
{
    for (LETTER &letter : letters)
        letter.marks |= bit;
}

// True when a letter reaches into the next line, whether it is a drop cap or not.
bool mark_drop_cap(const Line &line, std::span<const Line> following)
{
    const Letters letters = line.letters;
    const size_t count = letters.size(), firstLetters = std::min(count, FIRST_LETTERS);
    size_t start = 0;
    while (start < firstLetters && reach(following, letters[start]) == 0)
        ++start;
    if (start == firstLetters)
        return false;
    const size_t limit = std::min(count, std::max(firstLetters, start + 2));
    size_t end = start, depth = 0;
    bool large = false;
    for (size_t lines; end < limit && (lines = reach(following, letters[end])) > 0; ++end) {
        depth = std::max(depth, lines);
        large |= letters[end].height >= 2 * line.height;
    }
    const Letters group = letters.subspan(start, end - start);
    if (end < count && large && stands_before_lines(group, letters[end], line.height, following.first(depth)) &&
        reads_as_initial(group))
        mark(group, LETTER_MARK_DROP_CAP);
    return true;
}

void mark_tall_initial(const Line &line, const Line *before)
{
    const auto is_tall = [&](const LETTER &letter) { return 2 * letter.height > 5 * line.height; };
    const Letters letters = line.letters;
    const LETTER &first = letters.front();
    if (!is_tall(first) || !is_letter_or_digit(first.code) ||
        (before && first.top <= (before->top + before->bottom) / 2))
        return;
    const auto end = std::find_if_not(letters.begin(), letters.end(), is_tall);
    const Letters group = letters.first(size_t(end - letters.begin()));
    if (reads_as_initial(group))
        mark(group, LETTER_MARK_TALL);
}

} // namespace

ZOVERR FlagDropCapLetters(HIMG handle)
{
    return mark_letters(handle, [](Letters rest, const CImage &) {
        while (!rest.empty()) {
            const std::vector<Line> lines = take_zone(rest);
            for (size_t i = 0; i + 1 < lines.size(); ++i) // a zone's last line has nothing to reach into
                if (!mark_drop_cap(lines[i], std::span(lines).subspan(i + 1)))
                    mark_tall_initial(lines[i], i ? &lines[i - 1] : nullptr);
        }
    });
}
