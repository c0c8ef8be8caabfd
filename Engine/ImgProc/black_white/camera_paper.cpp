// The light of the paper under a photographed page's print, and thresholds that follow it.
//
// Print is taken away by a closing of the page's darkest pixels: it fills what is narrow and leaves every shadow's edge
// where it is. From the cells with print paper is then followed to the cells beside them, however dark it becomes; a
// dark picture or bar begins with an edge that no shadow has, and stays as it is. What is darker than a share of the
// paper's light is print, and that share hardly changes over a page: it is averaged over neighbouring cells.
#include <algorithm>
#include <cstdlib>

#include "ImgProc/black_white/camera_cells.h"

namespace {

// The brightest values within `radius` of each, or the darkest.
template <class Choose>
GreyMap spread(const GreyMap &map, int radius, Choose choose)
{
    GreyMap across = map;
    for (int y = 0; y < map.height; ++y) {
        const uint8_t *const from = map.line(y);
        uint8_t *const to = across.line(y);
        for (int shift = 1; shift <= std::min(radius, map.width - 1); ++shift) {
            for (int x = 0; x < map.width - shift; ++x)
                to[x] = choose(to[x], from[x + shift]);
            for (int x = shift; x < map.width; ++x)
                to[x] = choose(to[x], from[x - shift]);
        }
    }
    GreyMap result = across;
    for (int y = 0; y < map.height; ++y)
        for (int near = std::max(y - radius, 0); near <= std::min(y + radius, map.height - 1); ++near) {
            const uint8_t *const from = across.line(near);
            uint8_t *const to = result.line(y);
            for (int x = 0; x < map.width; ++x)
                to[x] = choose(to[x], from[x]);
        }
    return result;
}

template <class Use>
void each_beside(const CameraCells &cells, int cell, Use use)
{
    const int column = cell % cells.across, row = cell / cells.across;
    for (int y = std::max(row - 1, 0); y <= std::min(row + 1, cells.down - 1); ++y)
        for (int x = std::max(column - 1, 0); x <= std::min(column + 1, cells.across - 1); ++x)
            use(y * cells.across + x);
}

// The share of the paper's light that is the threshold, for every cell; 0 where it is unknown.
using Shares = std::vector<float>;

float mean_beside(const CameraCells &cells, const Shares &shares, int cell)
{
    float sum = 0;
    int count = 0;
    each_beside(cells, cell, [&](int beside) {
        sum += shares[size_t(beside)];
        count += shares[size_t(beside)] > 0;
    });
    return count ? sum / float(count) : 0;
}

// Paper goes on where the light of adjoining cells differs little.
Shares follow_paper(const CameraCells &cells)
{
    constexpr float MOST = 0.9f; // what has more of the paper's light is grain
    constexpr int SAME = 8;      // less than an eighth apart
    Shares shares(cells.cells.size());
    std::vector<int> reached;
    for (size_t i = 0; i < shares.size(); ++i)
        if (!(cells.cells[i].flags & CELL_LOW_CONTRAST) && cells.paper[i].even) {
            shares[i] = std::clamp(float(cells.cells[i].threshold) / float(cells.paper[i].light), 0.01f, MOST);
            reached.push_back(int(i));
        }
    for (size_t i = 0; i < reached.size(); ++i) {
        const int light = cells.paper[size_t(reached[i])].light;
        each_beside(cells, reached[i], [&](int beside) {
            const CellPaper &next = cells.paper[size_t(beside)];
            if (shares[size_t(beside)] == 0 && next.even &&
                std::abs(next.light - light) * SAME <= std::max<int>(next.light, light)) {
                shares[size_t(beside)] = mean_beside(cells, shares, beside);
                reached.push_back(beside);
            }
        });
    }
    return shares;
}

} // namespace

GreyMap without_print(const GreyMap &darkest)
{
    constexpr int RADIUS = 4; // strokes up to 32 pixels wide
    const GreyMap light = spread(darkest, RADIUS, [](uint8_t a, uint8_t b) { return std::max(a, b); });
    return spread(light, RADIUS, [](uint8_t a, uint8_t b) { return std::min(a, b); });
}

std::vector<CellPaper> paper_of_cells(const GreyMap &light, int across, int down)
{
    constexpr int SIDE = CameraCells::SIDE / GreyMap::REDUCTION;
    std::vector<CellPaper> papers;
    for (int row = 0; row < down; ++row)
        for (int column = 0; column < across; ++column) {
            const int right = std::min((column + 1) * SIDE, light.width);
            const int bottom = std::min((row + 1) * SIDE, light.height);
            int sum = 0, count = 0, least = 255, most = 0;
            for (int y = row * SIDE; y < bottom; ++y)
                for (int x = column * SIDE; x < right; ++x, ++count) {
                    const int value = light.line(y)[x];
                    sum += value;
                    least = std::min(least, value);
                    most = std::max(most, value);
                }
            papers.push_back({uint8_t(std::max(sum / count, 1)), 4 * least >= 3 * most});
        }
    return papers;
}

void learn_from_paper(CameraCells &cells)
{
    const Shares shares = follow_paper(cells);
    for (size_t i = 0; i < shares.size(); ++i) {
        CellPaper &paper = cells.paper[i];
        const float share = mean_beside(cells, shares, int(i));
        paper.known = share > 0;
        if (!paper.known)
            continue;
        if (shares[i] == 0) { // an edge runs through it: of a shadow, or of something dark that lies on the paper
            int darkest = 255;
            each_beside(cells, int(i), [&](int beside) {
                if (shares[size_t(beside)] > 0)
                    darkest = std::min<int>(darkest, cells.paper[size_t(beside)].light);
            });
            paper.darkest = uint8_t(darkest * 3 / 4);
        }
        cells.cells[i].threshold = uint8_t(share * float(paper.light));
    }
}
