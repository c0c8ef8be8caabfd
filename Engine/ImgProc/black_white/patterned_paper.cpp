#include "ImgProc/black_white/patterned_paper.h"

#include <algorithm>
#include <cmath>

#include "medians.h"

namespace {

constexpr double PALE = 0.6;         // how light print and patterns are, as shares of their paper's level
constexpr double PALEST_PRINT = 0.7; // a pattern is paler
constexpr double SAME_SHADE = 0.04;  // as most of a pattern has

// Two even tints have no contrast of their own, and a threshold between them.
bool has_two_levels(const CellRating &cell) { return cell.contrast || cell.pale; }

double shade(const CellRating &cell)
{
    const int light = cell.contrast ? cell.paper : 2 * cell.threshold - cell.ink;
    return double(cell.ink) / std::max(1, light);
}

} // namespace

std::vector<uint8_t> thresholds_below_pattern(const std::vector<CutCell> &cells)
{
    constexpr size_t FEWEST = 12, PART = 10;
    std::vector<double> pale, dark;
    for (const CutCell &cell : cells)
        if (has_two_levels(cell.rated))
            (shade(cell.rated) > PALE ? pale : dark).push_back(shade(cell.rated));
    if (dark.size() < FEWEST || pale.size() < FEWEST || PART * pale.size() < cells.size() - dark.size())
        return {};
    const double pattern = median(pale), print = median(dark);
    const auto alike =
        std::count_if(pale.begin(), pale.end(), [=](double one) { return std::abs(one - pattern) < SAME_SHADE; });
    if (pattern < PALEST_PRINT || 5 * size_t(alike) < 4 * pale.size())
        return {};
    const double below = pattern - (pattern - print) / 4; // thin strokes are hardly darker
    std::vector<uint8_t> thresholds;
    for (const CutCell &cell : cells)
        thresholds.push_back(uint8_t(std::clamp(int(below * cell.rated.paper), 1, 255)));
    return thresholds;
}
