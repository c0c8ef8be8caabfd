#include "ATMTXT/drawings/bars.h"

#include <algorithm>
#include <cstdlib>

#include "ATMTXT/drawings/labels.h"
#include "chr.h"
#include "rects.h"

namespace atm {

namespace {

constexpr int THINNEST_SHARE = 12; // of an inch
constexpr int MOST_HEIGHTS = 3;    // of usual letters

// No letter is that thick and black all over.
bool is_solid(const CImage &page, CImage &bits, const RECT &box, int mostWhite)
{
    const RECT r = Intersect({page.Or2Bn(box.left), page.Or2Bn(box.top), page.Or2Bn(box.right), page.Or2Bn(box.bottom)},
                             {0, 0, bits.Width(), bits.Height()});
    int64_t white = 0;
    for (int y = r.top; y < r.bottom; ++y) {
        const uint8_t *const line = bits.GetLineAddress(y);
        for (int x = r.left; x < r.right; ++x)
            white += !(line[x / 8] & 0x80 >> x % 8);
    }
    return 100 * white <= mostWhite * Area(r);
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

// No letter as broad as that is black all over: its word lies beside the bar, and was spread over it.
bool is_broad_letter(const LETTER &letter) { return ChrIsAlNum(letter.code) && 2 * letter.width > letter.height; }

// What the sides of frames, arrows and curves are read as.
bool may_be_line(const LETTER &letter) { return 2 * letter.width <= letter.height || !ChrIsAlNum(letter.code); }

// A side of a frame, or a piece of a curve: its ink goes on where the line of text ends.
bool is_part_of_line(const CImage &page, CImage &bits, const RECT &box)
{
    constexpr int LEAST_SHARE = 30; // of an inch, beyond the box
    const RECT r = Intersect({page.Or2Bn(box.left), page.Or2Bn(box.top), page.Or2Bn(box.right), page.Or2Bn(box.bottom)},
                             {0, 0, bits.Width(), bits.Height()});
    const int least = page.Or2Bn(page.XRes()) / LEAST_SHARE;
    const auto goes_on = [&](int x, int y, int step) {
        for (int i = 0; i < least; ++i, y += step) {
            if (y < 0 || y >= bits.Height())
                return false;
            const int next = bits.GetPixel(x, y)                               ? x
                             : x > 0 && bits.GetPixel(x - 1, y)                ? x - 1
                             : x + 1 < bits.Width() && bits.GetPixel(x + 1, y) ? x + 1
                                                                               : -1;
            if (next < 0)
                return false;
            x = next;
        }
        return true;
    };
    for (int x = r.left; x < r.right; ++x) {
        if (goes_on(x, r.top, -1) || goes_on(x, r.bottom - 1, 1))
            return true;
    }
    return false;
}

// Beside a bar, or between the lines of a net, a word may have boxes as high as these. The letter is the piece of ink that stands on the
// line, or the highest one.
void fit_to_ink(LETTER &letter, int usualHeight, const CImage &page, CImage &bits)
{
    const auto has_ink = [&](int y) {
        const int row = page.Or2Bn(y), right = std::min(page.Or2Bn(letter.left + letter.width), bits.Width());
        for (int x = page.Or2Bn(letter.left); row < bits.Height() && x < right; ++x) {
            if (bits.GetPixel(x, row))
                return true;
        }
        return false;
    };
    const int foot = letter.top + letter.baseline;
    int top = letter.top, highest = 0;
    for (int y = letter.top, height = 0; y < letter.top + letter.height; ++y) {
        height = has_ink(y) ? height + 1 : 0;
        const bool isOnLine = std::abs(y + 1 - foot) <= usualHeight / 8 && 2 * height > usualHeight;
        if (height >= highest || isOnLine) {
            highest = height;
            top = y + 1 - height;
        }
    }
    if (highest == 0)
        return;
    letter.baseline = uint16_t(std::clamp(letter.baseline - (top - letter.top), 0, highest));
    letter.top = uint16_t(top);
    letter.height = uint16_t(highest);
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
    int foot, length, side, thickness;
};

Bar lying(const RECT &r) { return {r.left, Width(r), r.top, Height(r)}; }
Bar standing(const RECT &r) { return {-r.bottom, Height(r), r.left, Width(r)}; }

} // namespace

std::vector<LETTER> without_bars(CImage &image, CImage &bits, const Page &page)
{
    constexpr int MOST_WHITE = 25,
                  MOST_WHITE_IF_SURE = 4; // per cent: letters have 38 and more, those of bold headlines 15
    std::vector<LETTER> letters(page.letters, page.letters + page.letterCount);
    const int usualHeight = usual_height(page);
    const std::vector<bool> isInWords = in_read_lines(page); // a large initial is
    const BitmapLock lock(&bits);
    if (!lock)
        return letters;
    for (LETTER &letter : letters) {
        const bool isUnsure = is_unsure(letter),
                   isThick = THINNEST_SHARE * std::min(letter.width, letter.height) >= page.resolution;
        if (letter.height > 2 * usualHeight)
            fit_to_ink(letter, usualHeight, image, bits);
        if (reaches_into_drawing(letter, usualHeight)) {
            letter.top = uint16_t(std::max(letter.top + letter.baseline - usualHeight, 0));
            letter.height = uint16_t(usualHeight);
        }
        if ((isUnsure && letter.height > MOST_HEIGHTS * usualHeight && !isInWords[size_t(&letter - letters.data())]) ||
            (isUnsure && isThick && has_odd_shape(letter, page.resolution)) ||
            (isThick && (isUnsure || is_broad_letter(letter)) &&
             is_solid(image, bits, box_of(letter), isUnsure ? MOST_WHITE : MOST_WHITE_IF_SURE)) ||
            (isUnsure && may_be_line(letter) && is_part_of_line(image, bits, box_of(letter))))
            letter.width = letter.height = 0;
    }
    return letters;
}

namespace {

int gap(int a, int aEnd, int b, int bEnd) { return std::max(a, b) - std::min(aEnd, bEnd); }

// On one line, or right behind each other in steps, as in a plan of work.
bool are_of_chart(const Bar &a, const Bar &b, int inch)
{
    constexpr int THICKEST_SHARE = 3; // of an inch: photographs of a list stand so, too
    const bool inSteps = THICKEST_SHARE * a.thickness <= inch && std::max(a.length, b.length) > 2 * a.thickness &&
                         gap(a.side, a.side + a.thickness, b.side, b.side + b.thickness) <= 2 * a.thickness &&
                         gap(a.foot, a.foot + a.length, b.foot, b.foot + b.length) <= inch / 2;
    return std::abs(a.thickness - b.thickness) <= 1 && (std::abs(a.foot - b.foot) <= 1 || inSteps);
}

// Takes all that go with a bar out of the others.
std::vector<Stroke> take_chart(const Stroke &first, std::vector<Stroke> &others, Bar (*as_bar)(const RECT &), int inch)
{
    std::vector<Stroke> chart{first};
    for (size_t i = 0; i < chart.size(); ++i) {
        const Bar bar = as_bar(chart[i].rect);
        const auto rest = std::partition(others.begin(), others.end(), [&](const Stroke &other) {
            return !are_of_chart(bar, as_bar(other.rect), inch);
        });
        chart.insert(chart.end(), rest, others.end());
        others.erase(rest, others.end());
    }
    return chart;
}

// Equal ones below each other are marks of a list.
bool is_chart(const std::vector<Stroke> &strokes, Bar (*as_bar)(const RECT &))
{
    constexpr size_t FEWEST = 3;
    std::vector<int> lengths, feet;
    for (const Stroke &stroke : strokes) {
        lengths.push_back(as_bar(stroke.rect).length);
        feet.push_back(as_bar(stroke.rect).foot);
    }
    const auto [shortest, longest] = std::minmax_element(lengths.begin(), lengths.end());
    const auto [first, last] = std::minmax_element(feet.begin(), feet.end());
    return strokes.size() >= FEWEST && 4 * (*longest - 1 + *last - *first) > 5 * *shortest;
}

} // namespace

std::vector<Stroke> with_joined_bars(std::vector<Stroke> strokes, int inch)
{
    const auto bars = std::partition(strokes.begin(), strokes.end(), [=](const Stroke &s) { return !is_bar(s, inch); });
    std::vector<Stroke> left(bars, strokes.end());
    strokes.erase(bars, strokes.end());
    while (!left.empty()) {
        Stroke chart = left.back();
        left.pop_back();
        for (const auto as_bar : {lying, standing}) {
            std::vector<Stroke> others = left;
            const std::vector<Stroke> own = take_chart(chart, others, as_bar, inch);
            if (!is_chart(own, as_bar))
                continue;
            for (const Stroke &bar : own)
                chart = {Hull(chart.rect, bar.rect), chart.free + bar.free, chart.rules + bar.rules};
            left = others;
            break;
        }
        strokes.push_back(chart);
    }
    return strokes;
}

} // namespace atm
