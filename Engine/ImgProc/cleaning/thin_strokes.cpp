// A scanner that is set too light leaves of most letters only the upright strokes, one or two pixels wide. They are told from the
// dots of a picture by what goes on above or below them, and by how much paper is left.
#include <algorithm>
#include <bit>

#include "IMG/image_calls.h"
#include "ImgProc/cleaning/morphology.h"
#include "ImgProc/page_for_reading.h"

namespace {

constexpr int LEAST_RESOLUTION = 190; // on coarser pages all strokes are as thin

struct Strokes {
    int64_t all = 0, thin = 0; // crossings with lines of pixels

    // Below 0.7 the letters are mostly whole, and run together when they get bolder.
    bool are_thin() const { return 100 * thin > 72 * all; }
};

// Thin ones are a pixel wide, in fine scans two: there common print has none of these.
Strokes strokes_on(const BitmapView &page, int resolution)
{
    constexpr int STEP = 3, APART = 4; // lines
    constexpr int FINE = 250;          // dpi
    const uint64_t twoAreWide = resolution > FINE ? 0 : ~uint64_t{0};
    PixelRows row(page.width), above(page.width), below(page.width);
    const auto near = [](const uint64_t *line, int i) { return line[i] | left_of(line, i) | right_of(line, i); };
    Strokes strokes;
    for (int y = APART; y + APART < page.height; y += STEP) {
        row.load(0, page.line(y));
        above.load(0, page.line(y - APART));
        below.load(0, page.line(y + APART));
        for (int i = 0; i < row.words(); ++i) {
            const uint64_t starts = row[0][i] & ~left_of(row[0], i);
            const uint64_t thin = starts & ~(right_of(row[0], i, 1) & (right_of(row[0], i, 2) | twoAreWide));
            strokes.all += std::popcount(starts);
            strokes.thin += std::popcount(thin & (near(above[0], i) | near(below[0], i)));
        }
    }
    return strokes;
}

bool is_text(const Strokes &strokes, const BitmapView &page)
{
    constexpr int MOST = 150; // strokes in ten thousand pixels of the lines; dots are many more
    return 3 * 10000 * strokes.all < int64_t{MOST} * page.width * page.height;
}

} // namespace

ZOVERR ThickenThinStrokes(CImage *image)
{
    return status_of([&] {
        const int resolution = std::min(image->XRes(), image->YRes());
        if (resolution < LEAST_RESOLUTION)
            return;
        const LockedPixels page(image);
        if (const Strokes strokes = strokes_on(page, resolution); strokes.are_thin() && is_text(strokes, page))
            dilate(page, Neighbours::Eight);
    });
}
