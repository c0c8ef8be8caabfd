// Numbers and names of a bar chart stand in rows with the text beside it, and answer each other like those of a list. No list has
// bars between its words.
#include "DECOMP/columns/columns.h"
#include "IMG/image_calls.h"

namespace decomp {

namespace {

// Whether something as black as no letter is stands at a place: only samples are looked at.
bool is_in_bar(const Context &c, const BitmapView &page, int x, const RECT &rows)
{
    constexpr int LEAST_HEIGHTS = 2, SAMPLES = 4; // of letters; in a letter's height
    const int step = std::max(c.words.height() / SAMPLES, 1);
    int run = 0;
    for (int y = rows.top; y < rows.bottom && run <= LEAST_HEIGHTS * SAMPLES; y += step)
        run = page.line(y)[x / 8] & 0x80 >> x % 8 ? run + 1 : 0;
    return run > LEAST_HEIGHTS * SAMPLES;
}

bool holds_bars(const Context &c, const RECT &area)
{
    constexpr int FEWEST = 3, STEPS_PER_INCH = 24; // ruling lines are thinner than two steps
    const RECT rows = Intersect(area, c.image->Bounds());
    const LockedPixels page(c.image);
    int bars = 0, run = 0;
    for (int x = rows.left; x < rows.right; x += std::max(c.xres / STEPS_PER_INCH, 1)) {
        run = is_in_bar(c, page, x, rows) ? run + 1 : 0;
        bars += run == 2;
    }
    return bars >= FEWEST;
}

} // namespace

void DropRowsOfCharts(Context &c)
{
    std::erase_if(c.readAcross, [&](const RECT &rows) { return holds_bars(c, rows); });
}

} // namespace decomp
