// Ruled tables that stand side by side are parted, though they may share their upper or their lower line.
//
// Between two of them lies a strip without anything: an upright line on either side, and no line across. An empty column
// of a table has the lines of the rows.
#include "DECOMP/ink/ink.h"
#include "DECOMP/tables/table_parts.h"

namespace decomp {

namespace {

struct Strip {
    int left, right; // the lines on its sides
};

// Places of the upright lines that go down half of a table at least, from left to right.
std::vector<int> upright_lines(const Context &c, const RECT &table)
{
    std::vector<int> places;
    for (const RuleLine &v : c.verticalRules)
        if (v.x >= table.left && v.x <= table.right &&
            2 * (std::min(v.y2, table.bottom) - std::max(v.y1, table.top)) > Height(table))
            places.push_back(v.x);
    std::sort(places.begin(), places.end());
    return places;
}

bool is_white(const Context &c, const RECT &r)
{
    constexpr double DUST = 1. / 700; // of the pixels
    return !Empty(r) && BlackShare(c, r) < DUST;
}

std::vector<Strip> strips_between(const Context &c, const RECT &table)
{
    constexpr int NARROWEST = 15, WIDEST = 2; // a fifteenth of an inch, a half
    constexpr int LEAST_TABLE = 3;            // a third of an inch, on either side
    constexpr int SIDE = 25;                  // hundredths of the strip that its lines may touch
    constexpr int ASKEW = 15;                 // a fifteenth of an inch: a shared line may hang by so much
    std::vector<Strip> strips;
    const std::vector<int> lines = upright_lines(c, table);
    const int ends = c.yres / ASKEW;
    for (size_t i = 1; i < lines.size(); ++i) {
        const Strip s = {lines[i - 1], lines[i]};
        const int width = s.right - s.left, side = SIDE * width / 100;
        if (width >= c.xres / NARROWEST && width <= c.xres / WIDEST && s.left > table.left + c.xres / LEAST_TABLE &&
            s.right < table.right - c.xres / LEAST_TABLE &&
            is_white(c, {s.left + side, table.top + ends, s.right - side, table.bottom - ends}))
            strips.push_back(s);
    }
    return strips;
}

} // namespace

void PartNeighbourTables(Context &c)
{
    constexpr int HALF_LINE = 100; // a hundredth of an inch: half the thickness of a line
    const int line = c.xres / HALF_LINE;
    for (int i = c.blockCount - 1; i >= 0; --i) {
        if (c.blocks[i].active != GRIDDED || c.blocks[i].type != TABLE)
            continue;
        const RECT whole = c.blocks[i].rect;
        const std::vector<Strip> strips = strips_between(c, whole);
        if (c.blockCount + int(strips.size()) > Context::MAX_BLOCKS)
            return;
        int left = whole.left;
        for (const Strip &strip : strips) {
            AddTableBlock(c, {left, whole.top, strip.left + line, whole.bottom}, c.blocks[i].next);
            left = strip.right - line;
        }
        c.blocks[i].rect.left = left;
    }
}

} // namespace decomp
