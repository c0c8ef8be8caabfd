// Fits the frames of text zones to their text.
//
// A document sets text a little wider than paper does, so each frame takes the height that its lines will need
// and some of the free space beside it, up to the neighbouring zones.

#include <algorithm>

#include "ATMTXT/page.h"
#include "atm.h"

namespace atm {

namespace {

bool overlap(int first, int end, int otherFirst, int otherEnd) { return first < otherEnd && otherFirst < end; }

double needed_height(const Page &page, const Zone &zone)
{
    constexpr double LEADING = 1.02, BETWEEN_LINES = 6.0, MARGIN = 11.0, POINTS_PER_INCH = 72;
    double height = MARGIN;
    for (int c = zone.firstCell; c <= zone.lastCell; ++c) {
        const Cell &cell = page.cells[size_t(c)];
        for (int p = cell.firstParagraph; p >= 0 && p <= cell.lastParagraph; ++p) {
            const Paragraph &paragraph = page.paragraphs[size_t(p)];
            height += paragraph.spaceBefore;
            for (int l = paragraph.firstLine; l <= paragraph.lastLine; ++l) {
                const Line &line = page.lines[size_t(l)];
                int largest = 0;
                for (int i = line.firstLetter; i >= 0 && i <= line.lastLetter; ++i)
                    largest = std::max<int>(largest, page.letters[i].size);
                height += largest * page.resolution * LEADING / POINTS_PER_INCH + BETWEEN_LINES;
            }
        }
    }
    return height;
}

// The free space around a zone: up to the nearest neighbour on each side, or the page's edge.
RECT free_space(const Page &page, const Zone &zone)
{
    RECT space{0, 0, page.size.cx, page.size.cy};
    const RECT &own = zone.adjusted;
    for (const Zone &other : page.zones) {
        if (&other == &zone)
            continue;
        const RECT &rect = other.adjusted;
        if (overlap(own.left, own.right, rect.left, rect.right)) {
            if (rect.bottom <= own.top)
                space.top = std::max(space.top, rect.bottom);
            if (rect.top >= own.bottom)
                space.bottom = std::min(space.bottom, rect.top);
        }
        if (overlap(own.top, own.bottom, rect.top, rect.bottom)) {
            if (rect.right <= own.left)
                space.left = std::max(space.left, rect.right);
            if (rect.left >= own.right)
                space.right = std::min(space.right, rect.left);
        }
    }
    return space;
}

void adjust(const Page &page, Zone &zone)
{
    constexpr int WIDENING = 20, FLAT_TEXT = 5; // a frame more than five times as wide as high
    RECT &own = zone.adjusted;
    const RECT space = free_space(page, zone);
    double needed = std::max(needed_height(page, zone), double(own.bottom - own.top));
    if (space.bottom - space.top < needed)
        needed = space.bottom - space.top - 2;
    const int height = int(needed), middle = (own.top + own.bottom) / 2;
    own.top = middle - height / 2;
    own.bottom = middle + height / 2;
    if (own.top < space.top) {
        own.top = space.top;
        own.bottom = space.top + height;
    }
    if (own.bottom > space.bottom - 1) {
        own.bottom = space.bottom - 1;
        own.top = space.bottom - height - 1;
    }
    const int actual = own.bottom - own.top;
    if (actual > 0 && (own.right - own.left) / actual > FLAT_TEXT) {
        own.left = std::max(own.left - WIDENING, space.left);
        own.right = std::min(own.right + WIDENING, space.right - 1);
    }
}

} // namespace

void adjust_text_zones(Page &page)
{
    for (Zone &zone : page.zones) {
        if (!zone.table() && !zone.graphic())
            adjust(page, zone);
    }
}

RECT page_rectangle(const Page &page)
{
    constexpr int HEAD_TWIPS = 288;
    RECT all{INT_MAX, INT_MAX, 0, 0};
    for (const Zone &zone : page.zones) {
        all.left = std::min(all.left, zone.adjusted.left);
        all.top = std::min(all.top, zone.adjusted.top);
        all.right = std::max(all.right, zone.adjusted.right);
        all.bottom = std::max(all.bottom, zone.adjusted.bottom);
    }
    const int head = TwipsToPixels(HEAD_TWIPS, page.resolution);
    if (all.top >= head)
        all.top -= head;
    else
        all.bottom = std::min(all.bottom + head, page.size.cy);
    return all;
}

} // namespace atm
