// Erosion and dilation, 64 pixels at a time: each line is combined with its own left and right neighbours once, then
// with the lines above and below.

#include "ImgProc/cleaning/morphology.h"

namespace {

template <class Combine>
void filter(const BitmapView &page, Neighbours neighbours, Combine combine)
{
    if (page.width < 3 || page.height < 3)
        return;
    PixelRows plain(page.width), wide(page.width), result(page.width);
    auto load = [&](int y) {
        if (y == page.height) {
            plain.fill(y, 0);
            wide.fill(y, 0);
            return;
        }
        plain.load(y, page.line(y));
        const uint64_t *row = plain[y];
        uint64_t *out = wide[y];
        for (int i = 0; i < plain.words(); ++i)
            out[i] = combine(row[i], combine(left_of(row, i), right_of(row, i)));
    };
    load(0);
    for (int y = 0; y < page.height; ++y) {
        load(y + 1);
        PixelRows &outer = neighbours == Neighbours::Four ? plain : wide;
        const uint64_t *above = outer[y - 1], *here = wide[y], *below = outer[y + 1];
        uint64_t *out = result[y];
        for (int i = 0; i < plain.words(); ++i)
            out[i] = combine(here[i], combine(above[i], below[i])) & plain.inside(i);
        result.store(y, page.line(y));
    }
}

} // namespace

void erode(const BitmapView &page, Neighbours neighbours)
{
    filter(page, neighbours, [](uint64_t a, uint64_t b) { return a & b; });
}

void dilate(const BitmapView &page, Neighbours neighbours)
{
    filter(page, neighbours, [](uint64_t a, uint64_t b) { return a | b; });
}
