#include "ATMTXT/drawings/bars.h"

#include <algorithm>
#include <cstdlib>

#include "ATMTXT/drawings/labels.h"
#include "rects.h"

namespace atm {

namespace {

constexpr int THINNEST_SHARE = 12; // of an inch
constexpr int MOST_HEIGHTS = 3;    // of usual letters

// No letter is that thick and black all over.
bool is_solid(const CImage &page, CImage &bits, const RECT &box)
{
    constexpr int MOST_WHITE = 25; // per cent: letters have 38 and more
    const RECT r = Intersect({page.Or2Bn(box.left), page.Or2Bn(box.top), page.Or2Bn(box.right), page.Or2Bn(box.bottom)},
                             {0, 0, bits.Width(), bits.Height()});
    int64_t white = 0;
    for (int y = r.top; y < r.bottom; ++y) {
        const uint8_t *const line = bits.GetLineAddress(y);
        for (int x = r.left; x < r.right; ++x)
            white += !(line[x / 8] & 0x80 >> x % 8);
    }
    return 100 * white <= MOST_WHITE * Area(r);
}

bool is_bar(const Stroke &stroke, int inch)
{
    return 4 * stroke.free > 3 * Area(stroke.rect) &&
           THINNEST_SHARE * std::min(Width(stroke.rect), Height(stroke.rect)) >= inch;
}

// Much wider than high, or than the size that was read with it. Dashes are thinner.
bool has_odd_shape(const LETTER &letter, int resolution)
{
    constexpr int POINTS_PER_INCH = 72, UNKNOWN_SIZE = 255, MOST_SIZES = 3;
    const bool isLarge =
        letter.size > 0 && letter.size < UNKNOWN_SIZE &&
        POINTS_PER_INCH * std::max(letter.width, letter.height) > MOST_SIZES * letter.size * resolution;
    return letter.width > 2 * letter.height || isLarge;
}

// A label that touches a grid line or a curve has the box of both. No letter is that slim.
bool reaches_into_drawing(const LETTER &letter, int usualHeight)
{
    constexpr int SLIMMEST = 4;
    return letter.height > SLIMMEST * letter.width && letter.height > MOST_HEIGHTS * usualHeight;
}

// Whether each letter stands in a line that was read well.
std::vector<bool> in_read_lines(const Page &page)
{
    std::vector<bool> all(size_t(page.letterCount));
    for (const Line &line : page.lines) {
        if (line.empty())
            continue;
        const int letters = line.lastLetter + 1 - line.firstLetter;
        if (2 * count_unsure(line, page) < letters)
            std::fill_n(all.begin() + line.firstLetter, letters, true);
    }
    return all;
}

struct Bar {
    int foot, length, thickness;
};

Bar lying(const RECT &r) { return {r.left, Width(r), Height(r)}; }
Bar standing(const RECT &r) { return {r.bottom, Height(r), Width(r)}; }

} // namespace

std::vector<LETTER> without_bars(CImage &image, CImage &bits, const Page &page)
{
    std::vector<LETTER> letters(page.letters, page.letters + page.letterCount);
    const int usualHeight = usual_height(page);
    const std::vector<bool> isInWords = in_read_lines(page); // a large initial is
    const BitmapLock lock(&bits);
    for (LETTER &letter : letters) {
        const bool isUnsure = is_unsure(letter),
                   isThick = THINNEST_SHARE * std::min(letter.width, letter.height) >= page.resolution;
        if (reaches_into_drawing(letter, usualHeight)) {
            letter.top = uint16_t(std::max(letter.top + letter.baseline - usualHeight, 0));
            letter.height = uint16_t(usualHeight);
        }
        if ((isUnsure && letter.height > MOST_HEIGHTS * usualHeight && !isInWords[size_t(&letter - letters.data())]) ||
            (lock && isUnsure && isThick &&
             (has_odd_shape(letter, page.resolution) || is_solid(image, bits, box_of(letter)))))
            letter.width = letter.height = 0;
    }
    return letters;
}

std::vector<Stroke> with_joined_bars(std::vector<Stroke> strokes, int inch)
{
    constexpr int FEWEST = 3;
    const auto bars = std::partition(strokes.begin(), strokes.end(), [=](const Stroke &s) { return !is_bar(s, inch); });
    std::vector<Stroke> left(bars, strokes.end());
    strokes.erase(bars, strokes.end());
    while (!left.empty()) {
        Stroke chart = left.back();
        left.pop_back();
        for (const auto as_bar : {lying, standing}) {
            const Bar first = as_bar(chart.rect);
            const auto stands_beside = [&](const Stroke &stroke) {
                const Bar bar = as_bar(stroke.rect);
                return std::abs(bar.foot - first.foot) <= 1 && std::abs(bar.thickness - first.thickness) <= 1;
            };
            Stroke all = chart;
            int count = 1, shortest = first.length, longest = first.length;
            for (const Stroke &stroke : left) {
                if (!stands_beside(stroke))
                    continue;
                all = {Hull(all.rect, stroke.rect), all.free + stroke.free, all.rules + stroke.rules};
                shortest = std::min(shortest, as_bar(stroke.rect).length);
                longest = std::max(longest, as_bar(stroke.rect).length);
                ++count;
            }
            if (count < FEWEST || 4 * (longest - 1) <= 5 * shortest) // equal ones are marks of a list
                continue;
            chart = all;
            std::erase_if(left, stands_beside);
            break;
        }
        strokes.push_back(chart);
    }
    return strokes;
}

} // namespace atm
