#include "ImgProc/black_white/print_shades.h"

#include <algorithm>

#include "medians.h"

int usual_paper(const std::vector<CutCell> &cells)
{
    std::vector<int> levels;
    for (const CutCell &cell : cells)
        levels.push_back(cell.rated.paper);
    return median(std::move(levels));
}

double shade(const CellRating &cell)
{
    const int light = cell.contrast ? cell.paper : 2 * cell.threshold - cell.ink;
    return double(cell.ink) / std::max(1, light);
}

std::vector<uint8_t> thresholds_at(double share, const std::vector<CutCell> &cells)
{
    const int panel = usual_paper(cells) / 2;
    std::vector<uint8_t> thresholds;
    for (const CutCell &cell : cells) {
        const int threshold = cell.rated.paper < panel ? cell.threshold : int(share * cell.rated.paper);
        thresholds.push_back(uint8_t(std::clamp(threshold, 1, 255)));
    }
    return thresholds;
}

bool has_pale_print(const std::vector<CutCell> &cells)
{
    constexpr int FEWEST = 6; // cells
    return FEWEST <= std::count_if(cells.begin(), cells.end(), [](const CutCell &cell) {
               const CellRating &rated = cell.rated;
               const bool isNoise = !rated.contrast && rated.paper < rated.threshold; // more of it is dark than light
               return rated.faint && !isNoise && shade(rated) > PALE_PRINT;
           });
}
