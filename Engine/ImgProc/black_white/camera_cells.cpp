/*
 * Turns a grey or colour page into a 1-bit image with thresholds that change from place to place.
 * rate_camera_cells reduces the page, rates a histogram for each square cell, and then lets cells
 * without enough contrast take their threshold from neighbours or from the whole page. binarise
 * reads the page a second time and needs those finished cells: it enlarges them to a map with one
 * threshold for every 8 by 8 pixels of the result and cuts each line by its row of that map.
 * GreyLines supplies the grey lines for both passes.
 */
#include "ImgProc/black_white/camera_cells.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>

#include "Ground/stop_point.h"
#include "IMG/grey.h"
#include "ImgProc/black_white/global_threshold.h"
#include "qvkit/kernels.h"

namespace {

constexpr int SAME_PADDING = 2;  // grey levels
constexpr int SAME_PAPER = 16;   // grey levels between cells that lie on the same paper
constexpr int RADIUS = 7;        // cells around a cell that it may learn from
constexpr double CONTRAST = 200; // variance between the dark and the light class
// DEMOTED is a passing mark within demote and must not share a bit with LOW_CONTRAST.
constexpr uint8_t LOW_CONTRAST = CELL_LOW_CONTRAST, DEMOTED = 2;

using Histogram = std::array<uint32_t, 256>;

// How many pixels have at most a level, and the sum of their levels.
struct Sums {
    explicit Sums(const uint32_t histogram[256])
    {
        // Running totals make the means on both sides of any level a matter of one division. 32
        // bits hold the sum of levels for up to 16.8 million pixels.
        uint32_t pixels = 0, levels = 0;
        for (uint32_t level = 0; level < 256; ++level) {
            count[level] = pixels += histogram[level];
            moment[level] = levels += level * histogram[level];
        }
    }
    uint32_t all() const { return count[255]; }
    uint32_t low_mean(int level) const { return count[level] ? moment[level] / count[level] : uint32_t(level); }
    uint32_t high_mean(int level) const
    {
        return all() > count[level] ? (moment[255] - moment[level]) / (all() - count[level]) : uint32_t(level);
    }

    uint32_t count[256], moment[256];
};

uint32_t contrast_at(const Sums &sums, int level)
{
    const uint32_t low = sums.count[level], all = sums.all();
    // The variance between the classes: 100 of 400 pixels at 40 and the rest at 200 give 100 * 160
    // * 160 / 400 = 6400, times 300 / 400 = 4800. With no dark pixels the 1 stays below CONTRAST.
    if (!low)
        return 1;
    const uint32_t distance = sums.high_mean(level) - sums.low_mean(level);
    const uint32_t part = uint32_t(uint64_t(low) * distance * distance / all);
    return low == all ? part : uint32_t(uint64_t(part) * (all - low) / all);
}

// What the padding leaves of a reduced line: first and last entry.
struct Extent {
    int first, last;
};

Extent extent_of(const uint8_t *line, int width, int padding)
{
    const auto filled = [&](uint8_t value) { return std::abs(value - padding) > SAME_PADDING; };
    // A line of nothing but padding ends with last at -1 and first at 0, an empty extent that the
    // second loop does not read from.
    Extent extent{0, width - 1};
    while (extent.last >= 0 && !filled(line[extent.last]))
        --extent.last;
    while (extent.first < extent.last && !filled(line[extent.first]))
        ++extent.first;
    return extent;
}

// The darkest of 4 by 4 pixels speaks for them.
GreyMap reduce(GreyLines &page)
{
    constexpr int REDUCTION = GreyMap::REDUCTION;
    const int width = page.width();
    GreyMap map(width, page.height(), 255);
    for (int y = 0; y < page.height(); ++y) {
        stop_point();
        uint8_t *const darkest = map.line(y / REDUCTION);
        const uint8_t *const line = page.line(y);
        int i = 0;
        for (; i < width / REDUCTION; ++i) {
            const uint8_t *const p = line + i * REDUCTION;
            darkest[i] = std::min({darkest[i], p[0], p[1], p[2], p[3]});
        }
        // Pixels left over when the width is no multiple of 4 share one more entry.
        for (int x = i * REDUCTION; x < width; ++x)
            darkest[i] = std::min(darkest[i], line[x]);
    }
    return map;
}

// Calls with every cell around one that lies on the page, ring by ring.
template <class Use>
void each_neighbour(const CameraCells &cells, int column, int row, Use use)
{
    const auto visit = [&](int dx, int dy) {
        const int x = column + dx, y = row + dy;
        if (x >= 0 && x < cells.across && y >= 0 && y < cells.down)
            use(cells.cells[size_t(y) * cells.across + x]);
    };
    // Each of the four calls walks one side of the ring and stops before the next corner, so no
    // cell comes twice: 8 in the first ring, 224 in all seven, and never the cell itself.
    for (int k = 1; k <= RADIUS; ++k)
        for (int i = -k; i < k; ++i) {
            visit(i, -k);
            visit(k, i);
            visit(-i, k);
            visit(-k, -i);
        }
}

// What is dark in a cell and the paper of its neighbours is no ink, when the cell's own paper has an edge.
void demote(CameraCells &cells)
{
    for (int row = 0; row < cells.down; ++row)
        for (int column = 0; column < cells.across; ++column) {
            CELLTHR &cell = cells.at(column, row);
            int alike = 0;
            // A cell whose dark mean is 150 is marked when two neighbours with contrast have
            // bright means of, say, 145 and 160: its dark part is then as light as the paper
            // around it.
            if (!(cell.flags & LOW_CONTRAST) && !cells.paper[size_t(row) * cells.across + column].even)
                each_neighbour(cells, column, row, [&](const CELLTHR &other) {
                    alike += !(other.flags & LOW_CONTRAST) && std::abs(other.brightMean - cell.darkMean) < SAME_PAPER;
                });
            if (alike >= 2)
                cell.flags |= DEMOTED;
        }
    // The marks take effect only after all cells are judged, so a demoted cell still counts as a
    // neighbour and the order of cells does not matter.
    for (CELLTHR &cell : cells.cells)
        if (cell.flags & DEMOTED)
            cell.flags = LOW_CONTRAST;
}

void fill_from_neighbours(CameraCells &cells, int globalThreshold)
{
    for (int row = 0; row < cells.down; ++row)
        for (int column = 0; column < cells.across; ++column) {
            CELLTHR &cell = cells.at(column, row);
            if (!(cell.flags & LOW_CONTRAST))
                continue;
            int sum = 0, count = 0;
            each_neighbour(cells, column, row, [&](const CELLTHR &other) {
                // Only thresholds of cells with contrast are read and only those of the others are
                // written, so no filled value spreads further. It takes at least three such
                // neighbours; 120, 126 and 132 give 126, while two leave the cell with the global
                // threshold.
                if (!(other.flags & LOW_CONTRAST) && std::abs(other.brightMean - cell.brightMean) <= SAME_PAPER) {
                    sum += other.threshold;
                    ++count;
                }
            });
            cell.threshold = uint8_t(std::min(count > 2 ? sum / count : globalThreshold, 255));
        }
}

// A row of samples, each `factor` entries apart, with a cubic curve through them.
void interpolate(const uint8_t *samples, int count, int sampleStep, int factor, uint8_t *out, int outStep)
{
    const int f = factor, whole = 6 * f * f * f;
    const auto sample = [&](int i) { return int(samples[std::clamp(i, 0, count - 1) * sampleStep]); };
    for (int i = 0; i < count; ++i)
        for (int s = 0; s < f; ++s) {
            // Weights of the cubic through four samples, adding up to whole. Halfway with a factor
            // of 2 they are -3, 27, 27 and -3 of 48, so 100, 100, 200, 200 gives 150. At s = 0
            // only the sample itself counts. The curve can overshoot its samples, hence the clamp
            // below; at the ends the outer sample is repeated.
            const int before = -s * (s - f) * (s - 2 * f), here = 3 * (s + f) * (s - f) * (s - 2 * f),
                      next = -3 * (s + f) * s * (s - 2 * f), after = (s + f) * s * (s - f);
            const int value = before * sample(i - 1) + here * sample(i) + next * sample(i + 1) + after * sample(i + 2);
            out[(i * f + s) * outStep] = uint8_t(std::clamp((value + whole / 2) / whole, 0, 255));
        }
}

constexpr int GROUP = 8; // pixels of the result that share a threshold

// What is known of every cell becomes one value for every 8 by 8 pixels of the result.
template <class Value>
std::vector<uint8_t> enlarge(const CameraCells &cells, int factor, Value value)
{
    const int width = cells.across * factor;
    std::vector<uint8_t> grid(cells.cells.size()), rows(size_t(width) * cells.down), map(rows.size() * size_t(factor));
    for (size_t i = 0; i < grid.size(); ++i)
        grid[i] = uint8_t(std::min(value(i), 255));
    // First along the rows of cells, then down every column of that result, where neighbouring
    // entries lie a whole width apart.
    for (int row = 0; row < cells.down; ++row)
        interpolate(&grid[size_t(row) * cells.across], cells.across, 1, factor, &rows[size_t(row) * width], 1);
    for (int column = 0; column < width; ++column)
        interpolate(&rows[size_t(column)], cells.down, width, factor, &map[size_t(column)], width);
    return map;
}

// The row of the thresholds for a line of the result.
int threshold_row(const CameraCells &cells, int factor, int y)
{
    return std::min((y + GROUP - 1) / GROUP, cells.down * factor - 1);
}

void break_bridges(const CameraCells &cells, int factor, std::vector<uint8_t> &map)
{
    const int side = CameraCells::SIDE / factor; // pixels of the page that share a threshold
    const int width = cells.across * factor;
    const bool doubled = side < GROUP; // a line of the page then shows in three lines of the result
    for (const Bridge &bridge : cells.bridges) {
        const int top = bridge.place.top, bottom = bridge.place.bottom - 1;
        const int first = threshold_row(cells, factor, doubled ? 2 * top + 1 : top),
                  last = threshold_row(cells, factor, doubled ? 2 * bottom + 3 : bottom);
        for (int y = first; y <= last; ++y)
            for (int x = bridge.place.left / side; x <= (bridge.place.right - 1) / side; ++x) {
                uint8_t &threshold = map[size_t(y) * width + x];
                // Only ever lowers a threshold, so where bridges overlap the lowest one holds.
                threshold = std::min(threshold, bridge.threshold);
            }
    }
}

// The thresholds of the result. On paper they follow its light from place to place.
std::vector<uint8_t> threshold_map(const CameraCells &cells, int factor)
{
    constexpr int WHOLE = 200, USUAL = 160; // all of the paper's light, and the share where no paper is known
    std::vector<uint8_t> map = enlarge(cells, factor, [&](size_t i) { return int(cells.cells[i].threshold); });
    // The threshold as a share of the paper's light: 120 on paper of 200 is a share of 120, and
    // where the light falls to 180 it becomes 120 * 180 / 200 = 108. Cells of unknown paper still
    // need a value, since the curve also runs through them to their neighbours. Known paper must
    // have a light above 0.
    const std::vector<uint8_t> shares = enlarge(cells, factor, [&](size_t i) {
        const CellPaper &paper = cells.paper[i];
        return paper.known ? cells.cells[i].threshold * WHOLE / paper.light : USUAL;
    });
    const GreyMap &light = cells.light;
    const int width = cells.across * factor, step = CameraCells::SIDE / GreyMap::REDUCTION / factor;
    for (int y = 0; y < cells.down * factor; ++y)
        for (int x = 0; x < width; ++x) {
            const CellPaper &paper = cells.paper[size_t(y / factor) * cells.across + x / factor];
            const int here = light.line(std::min(y * step, light.height - 1))[std::min(x * step, light.width - 1)];
            const size_t at = size_t(y) * width + x;
            if (paper.known && here >= paper.darkest)
                map[at] = uint8_t(std::min(shares[at] * here / WHOLE, 255));
        }
    // Has to come last, as the loop above would overwrite the lowered thresholds.
    break_bridges(cells, factor, map);
    return map;
}

} // namespace

GreyLines::GreyLines(CImage &image) : pixels_(&image), depth_(image.BitsPerPixel())
{
    if (depth_ != 4 && depth_ != 8 && depth_ != 24)
        throw ZOV_IMG_DEPTH;
    if (depth_ == 8 && image.IsPalette()) {
        const std::array<uint8_t, 256> greys = greys_of(image.GetPaletteAddress());
        table_.assign(greys.begin(), greys.end());
    }
    line_.resize(size_t(pixels_.width) + 1); // 4-bit lines are written in pairs
}

// Plain 8-bit lines are returned straight from the image, others from a buffer that the next call
// overwrites, so a caller must finish with one line before asking for another.
const uint8_t *GreyLines::line(int y)
{
    const uint8_t *const line = pixels_.line(y);
    if (depth_ == 24)
        RgbToGrayLine(line, line_.data(), pixels_.width, RED_WEIGHT, GREEN_WEIGHT, BLUE_WEIGHT);
    else if (depth_ == 4)
        Gray4To8Line(line, line_.data(), 0, pixels_.width);
    else if (!table_.empty())
        LutLine8(line, line_.data(), pixels_.width, table_.data());
    else
        return line;
    return line_.data();
}

CELLTHR rate_camera_cell(const uint32_t histogram[256], int brightness)
{
    constexpr int MAX_STEPS = 10;
    CELLTHR cell{};
    cell.flags = LOW_CONTRAST;
    const Sums sums(histogram);
    const double all = sums.all();
    int lowest = 0;
    while (lowest < 256 && !histogram[lowest])
        ++lowest;
    // An empty cell or one of a single level has no two classes to part; it returns without a
    // threshold, which fill_from_neighbours then sets.
    if (lowest == 256 || sums.count[lowest] == sums.all())
        return cell;

    int split = 128;
    double best = 0, dark = 0, bright = 0;
    // Starting at the lowest level present and stopping before all pixels are dark keeps both
    // classes filled, so neither mean divides by zero.
    for (int level = lowest; sums.count[level] < sums.all(); ++level) {
        const double share = sums.count[level] / all;
        dark = double(sums.moment[level]) / sums.count[level];
        bright = double(sums.moment[255] - sums.moment[level]) / (all - sums.count[level]);
        const double variance = (1 - share) * (dark - bright) * (dark - bright) * share;
        // Of equal splits the first is kept. With 100 pixels at 50 and 300 at 200, every level
        // from 50 to 199 gives the same variance, and split becomes 51.
        if (variance > best) {
            best = variance;
            split = level + 1;
        }
    }
    cell.split = uint8_t(std::min(split, 255));
    if (best < CONTRAST) {
        cell.threshold = cell.split;
        // These means belong to the last split tried: bright is the highest level present, dark
        // the mean of all below it.
        cell.darkMean = uint8_t(dark);
        cell.brightMean = uint8_t(bright);
        return cell;
    }

    int above = split + 1;
    while (above < 256 && !histogram[above])
        ++above;
    // Starts in the middle of the empty levels above the split: for 51 and 200 that is 125.
    const int start = std::min((split + above) / 2, 255);
    int threshold = start;
    for (int step = 0; step < MAX_STEPS; ++step) {
        const uint32_t low = sums.low_mean(threshold), high = sums.high_mean(threshold);
        // Moves the threshold to the point between the two means that brightness sets in percent,
        // so it must lie in 0 to 100. Means of 50 and 200 with 50 percent give 125, which ends the
        // loop; without a fixed point the tenth value stands.
        const int next = int((uint32_t(100 - brightness) * low + uint32_t(brightness) * high + 50) / 100);
        if (next == threshold)
            break;
        threshold = next;
    }
    cell.threshold = uint8_t(threshold);
    cell.darkMean = uint8_t(sums.low_mean(threshold));
    cell.brightMean = uint8_t(sums.high_mean(threshold));
    if (contrast_at(sums, threshold) <= uint32_t(CONTRAST))
        return cell;
    cell.flags = 0;
    // If moving the threshold has more than doubled the dark pixels, say from 30 to 70, the
    // starting point is used instead; the means stay as they are.
    if (2 * sums.count[start] < sums.count[threshold])
        cell.threshold = uint8_t(start);
    return cell;
}

CameraCells rate_camera_cells(GreyLines &page, int padding, int brightness)
{
    constexpr int REDUCED_SIDE = CameraCells::SIDE / GreyMap::REDUCTION;
    CameraCells cells;
    cells.across = (page.width() + CameraCells::SIDE - 1) / CameraCells::SIDE;
    cells.down = (page.height() + CameraCells::SIDE - 1) / CameraCells::SIDE;
    cells.cells.resize(size_t(cells.across) * cells.down);

    const GreyMap reduced = reduce(page);
    std::vector<Extent> extents;
    for (int y = 0; y < reduced.height; ++y)
        extents.push_back(extent_of(reduced.line(y), reduced.width, padding));
    Histogram whole{};
    std::vector<Histogram> columns(size_t(cells.across));
    for (int y = 0; y < reduced.height; ++y) {
        if (y > 0 && y + 1 < reduced.height) { // the padding's slanted edge reaches into the lines beside
            const Extent &a = extents[size_t(y - 1)], &b = extents[size_t(y)], &c = extents[size_t(y + 1)];
            // Only entries inside the extents of all three lines count, so a line of pure padding
            // also empties those next to it. The first and last reduced lines are left out
            // altogether.
            const int last = std::min({a.last, b.last, c.last});
            for (int x = std::max({a.first, b.first, c.first}); x <= last; ++x) {
                const uint8_t level = reduced.line(y)[x];
                ++whole[level];
                ++columns[size_t(x) / REDUCED_SIDE][level];
            }
        }
        // A row of cells is complete, or the page ends within it; the histograms are cleared for
        // the next row.
        if ((y + 1) % REDUCED_SIDE == 0 || y + 1 == reduced.height) {
            for (int column = 0; column < cells.across; ++column)
                cells.at(column, y / REDUCED_SIDE) = rate_camera_cell(columns[size_t(column)].data(), brightness);
            std::fill(columns.begin(), columns.end(), Histogram{});
        }
    }
    cells.light = without_print(reduced);
    cells.paper = paper_of_cells(cells.light, cells.across, cells.down);
    // The order matters: demote needs the paper found above, and demoted cells need the new
    // thresholds that fill_from_neighbours gives to cells of low contrast.
    demote(cells);
    fill_from_neighbours(cells, histogram_threshold(whole.data(), 256));
    learn_from_paper(cells);
    return cells;
}

void binarise(GreyLines &page, const CameraCells &cells, bool doubled, const CImage &source, CImage &out)
{
    // Thresholds along one side of a cell. Doubling the result doubles them, as 8 of its pixels
    // then cover only 4 of the page.
    const int scale = doubled ? 2 : 1, factor = scale * CameraCells::SIDE / GROUP;
    const int width = page.width(), height = page.height();
    check(out.Create({width * scale, height * scale}, {source.XRes() * scale, source.YRes() * scale}, 1));
    const LockedPixels result(&out);
    const std::vector<uint8_t> map = threshold_map(cells, factor);
    const size_t mapWidth = size_t(cells.across) * factor;
    const auto cut = [&](const uint8_t *grey, int y) {
        CutLineByThresholds(result.line(y), grey, width * scale,
                            &map[size_t(threshold_row(cells, factor, y)) * mapWidth]);
    };
    std::vector<uint8_t> before(size_t(width) * 2), now(before), between(before);
    for (int y = 0; y < height; ++y) {
        stop_point();
        const uint8_t *const line = page.line(y);
        if (!doubled) {
            cut(line, y);
            continue;
        }
        DoubleLine8(now.data(), line, width);
        // The first line has none before it and stands in for its own predecessor.
        if (y == 0)
            before = now;
        AverageLine8(before.data(), between.data(), now.data(), 2 * width);
        // Each page line yields two result lines, one from the line before and one from between
        // the two; the swap then makes the current line the one before.
        cut(before.data(), 2 * y);
        cut(between.data(), 2 * y + 1);
        std::swap(before, now);
    }
}
