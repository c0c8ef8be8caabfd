// Bar codes, which would draw the lines of text around them into a block that is no text.
//
// Their bars are upright rules of one height, much closer to each other than the columns of any table.
#include <cstdlib>

#include "DECOMP/ink/ink.h"

namespace decomp {

std::vector<RECT> FindBarCodes(const Context &c)
{
    constexpr int LEAST_BARS = 12; // the shortest codes have about twenty, some too thick for a rule
    constexpr int APART = 10;      // a tenth of an inch: wider white parts two codes
    constexpr int UNEVEN = 50;     // a fiftieth of an inch between the ends of two bars
    const int apart = c.xres / APART, uneven = c.yres / UNEVEN;
    struct Code {
        RECT all, last;
        int bars;
    };
    std::vector<Code> codes;
    std::vector<RECT> bars, found;
    for (const RuleLine &rule : c.verticalRules)
        bars.push_back({std::min(rule.x1, rule.x2), std::min(rule.y1, rule.y2), std::max(rule.x1, rule.x2) + 1,
                        std::max(rule.y1, rule.y2) + 1});
    std::sort(bars.begin(), bars.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
    for (const RECT &bar : bars) {
        const auto code = std::find_if(codes.begin(), codes.end(), [&](const Code &before) {
            return bar.left - before.last.right < apart && std::abs(bar.top - before.last.top) < uneven &&
                   std::abs(bar.bottom - before.last.bottom) < uneven;
        });
        if (code == codes.end())
            codes.push_back({bar, bar, 1});
        else
            *code = {Bounds(code->all, bar), bar, code->bars + 1};
    }
    for (const Code &code : codes)
        if (code.bars >= LEAST_BARS)
            found.push_back(Widened(code.all, apart / 2, 0));
    return found;
}

} // namespace decomp
