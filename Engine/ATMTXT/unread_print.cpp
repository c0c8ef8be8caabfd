// Letters and bar codes part a row of pixels many times. Shadows, holes and the edges of a sheet do so once or twice, and dust has
// next to no ink. What a person can't see either is none, however black the black-and-white page has it.
#include "ATMTXT/unread_print.h"

#include <algorithm>
#include <array>

#include "ATMTXT/pixels.h"
#include "imgapi.h"
#include "joined_cells.h"
#include "medians.h"
#include "rects.h"

namespace atm {

namespace {

struct Print {
    RECT ink{};      // pixels of the black-and-white page
    int share = 0;   // of it that is black, per cent
    int strokes = 0; // in most of its rows
};

Print measure(const Pixels &bits, const RECT &area)
{
    Print print;
    std::vector<int> strokes;
    int64_t black = 0;
    for (int y = area.top; y < area.bottom; ++y) {
        int count = 0, first = area.right, last = area.left;
        bool before = false;
        for (int x = area.left; x < area.right; ++x) {
            const bool now = bits.grey(x, y) == 0;
            if (now) {
                first = std::min(first, x);
                last = x;
                ++black;
            }
            count += now && !before;
            before = now;
        }
        if (!count)
            continue;
        print.ink = Hull(print.ink, {first, y, last + 1, y + 1});
        strokes.push_back(count);
    }
    if (!strokes.empty()) {
        print.share = int(100 * black / Area(print.ink));
        print.strokes = median(std::move(strokes));
    }
    return print;
}

bool is_print(const Print &print, int inch)
{
    constexpr int LOWEST_SHARE = 14;            // of an inch: dashes below each other are a ruling line
    constexpr int LEAST_INK = 6, MOST_INK = 65; // per cent
    constexpr int FEWEST_STROKES = 6;           // in a row, and half as many in an inch of it
    return LOWEST_SHARE * Height(print.ink) >= inch && print.share >= LEAST_INK && print.share <= MOST_INK &&
           print.strokes >= FEWEST_STROKES && 2 * print.strokes * inch >= FEWEST_STROKES * Width(print.ink);
}

bool can_be_seen(const Pixels &pixels, const RECT &print)
{
    constexpr int LEAST_CONTRAST = 40, TAIL_SHARE = 50; // grey levels; of the pixels
    std::array<int64_t, 256> counts{};
    each_cell(print, [&](int x, int y) { ++counts[size_t(pixels.grey(x, y))]; });
    const int64_t tail = Area(print) / TAIL_SHARE;
    int darkest = 0, lightest = 255;
    for (int64_t dark = counts[0]; dark <= tail && darkest < 255;)
        dark += counts[size_t(++darkest)];
    for (int64_t light = counts[255]; light <= tail && lightest > 0;)
        light += counts[size_t(--lightest)];
    return lightest - darkest >= LEAST_CONTRAST;
}

} // namespace

std::vector<RECT> find_unread_print(CImage &image, const Page &page)
{
    constexpr int SHORTEST_SHARE = 2, LOWEST_SHARE = 16; // of an inch
    std::vector<RECT> found;
    for (const Zone &zone : page.zones) {
        const bool hasText = zone.firstCell <= zone.lastCell && page.cells[size_t(zone.firstCell)].firstParagraph >= 0;
        if (zone.table() || zone.graphic() || hasText || SHORTEST_SHARE * Width(zone.rect) < page.resolution ||
            LOWEST_SHARE * Height(zone.rect) < page.resolution)
            continue;
        CImage *const bits = GetBinImg(&image, BIN_ENHANCED);
        if (!bits)
            return found;
        const Pixels black(*bits);
        if (!black)
            return found;
        const RECT area = Intersect({image.Or2Bn(zone.rect.left), image.Or2Bn(zone.rect.top),
                                     image.Or2Bn(zone.rect.right), image.Or2Bn(zone.rect.bottom)},
                                    {0, 0, bits->Width(), bits->Height()});
        const Print print = measure(black, area);
        if (!is_print(print, image.Or2Bn(page.resolution)))
            continue;
        const RECT &ink = print.ink;
        const RECT place =
            Intersect({image.Bn2Or(ink.left), image.Bn2Or(ink.top), image.Bn2Or(ink.right), image.Bn2Or(ink.bottom)},
                      image.Bounds());
        if (const Pixels pixels(image); !pixels || can_be_seen(pixels, place))
            found.push_back(place);
    }
    return found;
}

} // namespace atm
