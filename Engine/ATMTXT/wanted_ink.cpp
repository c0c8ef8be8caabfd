#include "ATMTXT/wanted_ink.h"

#include <algorithm>

#include "ATMTXT/unread_print.h"
#include "rects.h"

namespace atm {

namespace {

// The words of a line hang together.
Cells with_words_joined(Cells &ink, int space)
{
    Cells lines = ink;
    each_cell(ink.all(), [&](int x, int y) {
        const int end = ink.at(x, y) == Ink::NONE ? x : std::min(x + space, ink.all().right);
        for (int next = x; next < end; ++next)
            lines.at(next, y) = Ink::FREE;
    });
    return lines;
}

// The layout leaves out next to nothing but white print that it could not read.
bool is_much_left_out(Cells ink, CImage &image, CImage &bits, const Page &page)
{
    constexpr int CELL = Cells::SIZE, AROUND_SHARE = 50, SPACE_SHARE = 8, HIGHEST_SHARE = 3; // of an inch
    constexpr int LEAST_SHARE = 20; // of the lines that were read
    for (const Zone &zone : page.zones)
        ink.mark(Widened(zone.rect, page.resolution / AROUND_SHARE), Ink::NONE);
    for (const RECT &rule : page.rules)
        ink.mark(Widened(rule, page.resolution / AROUND_SHARE), Ink::NONE);
    const Pixels black(bits);
    const int inch = image.Or2Bn(page.resolution);
    int64_t read = 0, leftOut = 0; // pixels along the lines
    for (const Line &line : page.lines)
        read += image.Or2Bn(Width(page.box_of(line)));
    Cells lines = with_words_joined(ink, inch / SPACE_SHARE / CELL);
    for (const Stroke &stroke : take_strokes(lines, lines.all())) {
        const auto &[x0, y0, x1, y1] = stroke.rect;
        const RECT line = Intersect({CELL * x0, CELL * y0, CELL * x1, CELL * y1}, bits.Bounds());
        if (black && HIGHEST_SHARE * Height(line) < inch && holds_print(black, line, inch))
            leftOut += Width(line);
    }
    return leftOut >= inch && LEAST_SHARE * leftOut >= read;
}

} // namespace

Cells wanted_ink(CImage &image, CImage &bits, const Page &page)
{
    Cells all(image, bits), wanted = all;
    if (!is_much_left_out(all, image, bits, page))
        return wanted;
    wanted.mark(image.Bounds(), Ink::NONE);
    for (const Zone &zone : page.zones)
        each_cell(all.of_page(zone.rect), [&](int x, int y) { wanted.at(x, y) = all.at(x, y); });
    return wanted;
}

} // namespace atm
