// Text shows itself in the line profiles of strips at the left, at the right and in the middle of a rectangle. Where
// they do not agree, the words of one text band are counted against the width that its ink would fill.
#include <array>

#include "DECOMP/ink/ink.h"
#include "DECOMP/ink/segmentation.h"
#include "img.h"
#include "imgproc.h"

namespace decomp {

namespace {

struct Strips {
    const Context &c;
    const RECT &r;
    std::vector<uint32_t> profile;
    std::array<PEEK, 256> peaks;
    RECT band{}; // of text, across the whole rectangle

    Strips(const Context &context, const RECT &rect)
        : c(context), r(rect), profile(size_t(std::max(Width(rect), Height(rect))))
    {
    }

    int rate(const RECT &strip, int &side)
    {
        int32_t count = 0;
        side = PROFILE_PLAIN;
        const int rating = HistAnal(c.image, &strip, profile.data(), peaks.data(), int32_t(peaks.size()), count, side);
        if (side == PROFILE_SINGLE_LINE && count > 0)
            band = {r.left, r.top + peaks[0].coreStart, r.right, r.top + peaks[0].coreEnd};
        return rating;
    }

    // Strips from one edge towards the middle until one of them tells something.
    int scan(int width, bool fromRight)
    {
        const int centre = (r.left + r.right) / 2;
        const int lastLeft = std::max(int(r.left), centre - width / 2 - width);
        const int lastRight = std::min(int(r.right), centre + width / 2 + width);
        int rating = 0, side = PROFILE_PLAIN;
        bool widened = false;
        for (int edge = fromRight ? r.right : r.left; fromRight ? edge >= lastRight : edge <= lastLeft;) {
            const int left = fromRight ? edge - width : edge;
            const RECT strip = Intersect({left, r.top, left + width, r.bottom}, r);
            if (Empty(strip))
                break;
            rating = rate(strip, side);
            if (side == PROFILE_EMPTY) {
                edge += fromRight ? -width : width;
            } else if (side == PROFILE_TALL_LINES && !widened) {
                widened = true;
                width *= 2;
            } else {
                break;
            }
        }
        return rating;
    }
};

int band_gap_score(const Context &c, const RECT &band)
{
    const int w = Width(band), h = Height(band);
    std::vector<uint16_t> columns(static_cast<size_t>(w));
    if (h <= 0 || ImageRowHist(c.image, &band, columns.data()) != ZOV_OK)
        return 0;
    int white = 0, words = 0;
    for (int x = 0; x < w;) {
        const int gapStart = x;
        while (x < w && columns[size_t(x)] < 2)
            ++x;
        const int gap = x - gapStart, inkStart = x;
        if (gap > 4 * h)
            white += gap;
        while (x < w && columns[size_t(x)] >= 2)
            ++x;
        const int ink = x - inkStart;
        words += gap >= h / 32 && ink > h / 16 && ink < 2 * h;
    }
    if (white >= w - w / 8)
        return 0;
    const int room = (w - white) / h; // words that the ink would hold
    return words > room ? 3 : words > room / 2 ? 2 : words <= room / 8 ? -3 : words > room / 4 ? 0 : -2;
}

// Where two binarisations of a grey page disagree there are shades, not strokes.
int difference_penalty(const Context &c, const RECT &r)
{
    if (!c.difference)
        return 0;
    uint32_t page[256] = {}, difference[256] = {};
    if (!ImageHistogram(c.image, &r, page) || !ImageHistogram(c.difference, &r, difference))
        return 0;
    const double shades = (double(page[1]) + 5.0 * difference[1]) / std::max(page[0], 1u);
    return int(std::clamp(3.5 - 4.5 * shades, -10.0, 0.0));
}

} // namespace

Look LookOf(const Context &c, const RECT &rect)
{
    const RECT r = Intersect(rect, {0, 0, c.pageWidth, c.pageHeight});
    const int w = Width(r), h = Height(r);
    if (w < 3 * c.xres / 4 || h < c.yres / 2)
        return Look(0);
    const int width = std::min(std::max(w / 4, c.xres / 2), std::min(w, c.xres));
    Strips strips(c, r);
    int sum = strips.scan(width, false) + strips.scan(width, true);
    const int left = (r.left + r.right) / 2 - width / 2;
    int side;
    sum += strips.rate(Intersect({left, r.top, left + width, r.bottom}, r), side);
    if (!sum && !Empty(strips.band))
        sum = band_gap_score(c, strips.band);
    return Look(std::clamp(sum, -10, 10) + difference_penalty(c, r));
}

double BlackShare(const Context &c, const RECT &area)
{
    const RECT r = Intersect(area, c.image->Bounds());
    uint32_t levels[256] = {};
    return !Empty(r) && ImageHistogram(c.image, &r, levels) ? double(levels[1]) / double(Area(r)) : 0;
}

} // namespace decomp
