/*
 * Turns the ink of a zone into lines of Braille cells. Blobs of a fitting size and shape become
 * dots, the distance between neighbours is measured, and the slant is taken out. After that,
 * lengths are counted in this distance. The columns are fitted once for all lines, and a line that
 * leaves rows free can get its top from the fuller ones. Dots must stay sorted by y, because
 * pairing and line finding rely on it. Too few dots, too small a distance or a poor fit give no
 * lines.
 */
#include "cells.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "blobs.h"
#include "medians.h"

namespace braille {
namespace {

using namespace zones;

struct Dot {
    float x, y;
};

// Dots of both sides fall into two clear classes of size.
float least_area(std::vector<float> areas)
{
    constexpr float APART = 1.7f;
    std::sort(areas.begin(), areas.end());
    // A sixth at each end is passed over, so a few specks or blots cannot make the widest jump.
    const size_t few = areas.size() / 6;
    float widest = APART, least = 0;
    // Sizes are compared by ratio. Of 20, 21, 22, 50, 52, 54 the widest jump is 50 / 22 = 2.3, so
    // the limit is 36. Without a jump above APART it stays 0 and parts nothing.
    for (size_t i = few; i + few < areas.size() && i + 1 < areas.size(); ++i)
        if (const float jump = areas[i + 1] / areas[i]; jump > widest) {
            widest = jump;
            least = (areas[i] + areas[i + 1]) / 2;
        }
    return least;
}

std::vector<Dot> find_dots(const Zone &zone)
{
    constexpr float SMALLEST = 0.012f, LARGEST = 0.12f; // of an inch
    std::vector<Blob> blobs = find_blobs(zone.ink.get());
    std::erase_if(blobs, [&](const Blob &blob) {
        // At 300 pixels to the inch, sides from 3.6 to 36 pixels pass. The + 1 forgives the
        // rounding of tiny dots. A full disc fills about 0.79 of its box, so half is enough.
        const auto [low, high] = std::minmax(blob.place.width, blob.place.height);
        return float(low) < SMALLEST * float(zone.resolution) || float(high) > LARGEST * float(zone.resolution) ||
               high > 2 * low + 1 || 2 * blob.pixels < blob.place.width * blob.place.height;
    });
    std::vector<float> areas;
    for (const Blob &blob : blobs)
        areas.push_back(float(blob.pixels));
    // Where the smaller dots are in the majority, the median is theirs. The upper limit below
    // therefore follows least when that is larger, or the real dots could be dropped as too big.
    const float usual = median(areas), least = std::max(usual / 4, least_area(areas));
    std::vector<Dot> dots;
    for (const Blob &blob : blobs)
        if (float(blob.pixels) >= least && float(blob.pixels) < 4 * std::max(usual, least))
            dots.push_back({float(blob.place.left) + float(blob.place.width) / 2,
                            float(blob.place.top) + float(blob.place.height) / 2});
    std::sort(dots.begin(), dots.end(), [](const Dot &a, const Dot &b) { return a.y < b.y; });
    return dots;
}

// Calls see(a, b) for dots that lie at most `reach` above each other.
template <class See>
void for_pairs(const std::vector<Dot> &dots, float reach, See &&see)
{
    // Needs dots sorted by y: the inner loop ends at the first one too far down. Each pair comes
    // once, with the upper dot first.
    for (size_t i = 0; i < dots.size(); ++i)
        for (size_t j = i + 1; j < dots.size() && dots[j].y - dots[i].y <= reach; ++j)
            see(i, j);
}

// Between neighbours in a cell. Most dots have one; no dots of other cells lie closer.
float dot_distance(const std::vector<Dot> &dots, int resolution)
{
    const float far = 0.3f * float(resolution);
    std::vector<float> nearest(dots.size(), far);
    for_pairs(dots, far, [&](size_t i, size_t j) {
        const float distance = std::hypot(dots[i].x - dots[j].x, dots[i].y - dots[j].y);
        nearest[i] = std::min(nearest[i], distance);
        nearest[j] = std::min(nearest[j], distance);
    });
    std::sort(nearest.begin(), nearest.end());
    // The tenth part from below, not the very smallest, so that a few stray close pairs do not set
    // the measure. There must be at least one dot.
    const float low = nearest[nearest.size() / 10];
    // With low at 10, distances from 8 to 12 stay, and a diagonal neighbour at 14.1 goes.
    std::erase_if(nearest, [&](float distance) { return distance > 1.2f * low || distance < 0.8f * low; });
    return median(nearest);
}

void set_straight(std::vector<Dot> &dots, float distance)
{
    std::vector<float> slopes;
    // Such pairs most likely lie in one row. Nearer ones would give a rough slope, as a small
    // error in y weighs more there.
    for_pairs(dots, 0.4f * distance, [&](size_t i, size_t j) {
        const float across = dots[j].x - dots[i].x;
        if (std::abs(across) > 3 * distance && std::abs(across) < 12 * distance)
            slopes.push_back((dots[j].y - dots[i].y) / across);
    });
    const float slope = median(slopes);
    // A turn by a small angle. With slope 0.01, dots at (0, 100) and (1000, 110) both come to y =
    // 100.
    for (Dot &dot : dots)
        dot = {dot.x + slope * dot.y, dot.y - slope * dot.x};
    // The turn changes the order by y, which find_lines needs.
    std::sort(dots.begin(), dots.end(), [](const Dot &a, const Dot &b) { return a.y < b.y; });
}

struct Line {
    float top; // the first of its three rows
    std::vector<Dot> dots;
};

// A line that leaves its middle row free comes in two parts, as far from each other as from the next line. They have the
// same top; where no others tell the tops, they are as high as a line together.
std::vector<Line> join_parts(std::vector<Line> parts, float distance, bool knowsTops)
{
    std::vector<Line> lines;
    for (Line &part : parts) {
        // Without known tops, the first and last dots must be two distances apart, as rows 1 and 3
        // are. With distance 10, parts at y 100 and 120 give 120 - 100 - 20 = 0 and are joined.
        const bool isSame = !lines.empty() && std::abs(knowsTops ? part.top - lines.back().top
                                                                 : part.dots.back().y - lines.back().dots.front().y -
                                                                       2 * distance) < distance / 2;
        if (isSame)
            lines.back().dots.insert(lines.back().dots.end(), part.dots.begin(), part.dots.end());
        else
            lines.push_back(std::move(part));
    }
    return lines;
}

// Rows belong together while they are one dot apart. A line whose dots leave a row free takes its place from the
// distance of the others.
std::vector<Line> find_lines(const std::vector<Dot> &dots, float distance)
{
    constexpr float LINE_DOTS = 4; // from a line to the next, in dots; some set them a little wider
    std::vector<Line> lines;
    std::vector<float> fullTops;
    for (const Dot &dot : dots) {
        // One free row makes a gap of 2 distances, so it already splits a line here; join_parts
        // mends that.
        if (lines.empty() || dot.y - lines.back().dots.back().y > 1.5f * distance)
            lines.push_back({dot.y, {}});
        lines.back().dots.push_back(dot);
    }
    const auto rows = [&](const Line &line) {
        return 1 + std::lround((line.dots.back().y - line.dots.front().y) / distance);
    };
    for (const Line &line : lines)
        if (rows(line) >= 3)
            fullTops.push_back(line.top);
    float pitch = 0;
    for (size_t i = 1; i < fullTops.size(); ++i)
        if (const float step = fullTops[i] - fullTops[i - 1]; pitch == 0 || step < pitch)
            pitch = step;
    // With distance 10, a smallest step of 82 is round(82 / 40) = 2 lines, so the pitch is 41. The
    // lower bound of 1 prevents a division by zero.
    if (pitch > 0) // lines between them may all leave a row free
        pitch /= std::max(1.0f, std::round(pitch / (LINE_DOTS * distance)));
    for (Line &line : lines) {
        if (rows(line) >= 3 || pitch == 0)
            continue;
        // A pitch above 0 means at least two full lines, so there is a nearest one.
        const float near = *std::min_element(fullTops.begin(), fullTops.end(), [&](float a, float b) {
            return std::abs(a - line.top) < std::abs(b - line.top);
        });
        float least = INFINITY;
        const float first = line.dots.front().y;
        // Tries each place that the rows can take within three. With distance 10, pitch 40 and a
        // full top at 100, a single row at 150 may have its top at 150, 140 or 130. Only 140 is a
        // whole number of lines away, so it is the middle row.
        for (int row = 0; row + rows(line) <= 3; ++row) {
            const float top = first - float(row) * distance, steps = (top - near) / pitch;
            // The margin keeps the earlier choice, with fewer free rows above, when two fit almost
            // equally.
            if (const float error = std::abs(steps - std::round(steps)); error < least - 0.02f) {
                least = error;
                line.top = top;
            }
        }
    }
    return join_parts(std::move(lines), distance, pitch > 0);
}

struct Columns {
    float start = 0, pitch = 0; // of the cells' left dots
    float error = INFINITY;
};

Columns fit(const std::vector<Dot> &dots, float distance, float pitchFrom, float pitchTo, float pitchStep,
            float startFrom, float startTo, float startStep)
{
    Columns best;
    // Starts more than one pitch apart give the same grid, so each pitch needs only one pitch of
    // starts.
    for (float pitch = pitchFrom; pitch <= pitchTo; pitch += pitchStep)
        for (float start = startFrom; start < std::min(startTo, startFrom + pitch); start += startStep) {
            float error = 0;
            for (const Dot &dot : dots) {
                const float place = dot.x - start;
                float rest = place - pitch * std::floor(place / pitch);
                // Distance to the nearest column: the left one, the right one, or the left one of
                // the next cell. With distance 10, pitch 25 and start 0, a dot at 61 has rest 11
                // and is 1 off the right column.
                rest = std::min({rest, std::abs(rest - distance), pitch - rest});
                // The cap keeps a few stray dots from outweighing the others.
                error += std::min(rest, distance / 2);
            }
            if (error < best.error)
                best = {start, pitch, error};
        }
    best.error /= float(dots.size()) * distance;
    return best;
}

Columns find_columns(const std::vector<Dot> &dots, float distance)
{
    constexpr size_t ENOUGH = 300;
    std::vector<Dot> some;
    // Takes at most 300 dots, spread over the whole zone: of 1000, every fourth.
    for (size_t i = 0; i < dots.size(); i += 1 + dots.size() / ENOUGH)
        some.push_back(dots[i]);
    const float left =
        std::min_element(dots.begin(), dots.end(), [](const Dot &a, const Dot &b) { return a.x < b.x; })->x;
    const Columns rough = fit(some, distance, 2.05f * distance, 3.2f * distance, 0.01f * distance,
                              left - 1.5f * distance, INFINITY, 0.15f * distance);
    // Errors in the pitch add up: 0.005 distances off is 0.2 at the fortieth cell. So the second
    // search takes finer steps, around the first result and a little past its neighbours.
    return fit(some, distance, rough.pitch - 0.012f * distance, rough.pitch + 0.012f * distance, 0.002f * distance,
               rough.start - 0.3f * distance, rough.start + 0.3f * distance, 0.05f * distance);
}

CellLine make_cells(const Line &line, const Columns &columns, float distance)
{
    std::map<int, uint8_t> cells;
    for (const Dot &dot : line.dots) {
        // The shift puts both columns evenly inside the pitch. With distance 10, pitch 25 and
        // start 0, a dot at 35 gives 42.5: cell 1, rest 17.5, so the right column. Cells left of
        // start get negative numbers.
        const float place = dot.x - columns.start + (columns.pitch - distance) / 2;
        const int cell = int(std::floor(place / columns.pitch)), row = int(std::lround((dot.y - line.top) / distance));
        const bool isRight = place - float(cell) * columns.pitch > columns.pitch / 2;
        if (row >= 0 && row < 3)
            cells[cell] |= uint8_t(1 << (row + (isRight ? 3 : 0)));
    }
    CellLine result;
    if (cells.empty())
        return result;
    // The map is sorted, so this runs from the first cell with dots to the last. Numbers missing
    // between them become empty cells, which stand for spaces.
    for (int cell = cells.begin()->first; cell <= cells.rbegin()->first; ++cell) {
        const auto found = cells.find(cell);
        const float left = columns.start + float(cell) * columns.pitch - distance / 2;
        result.push_back({found == cells.end() ? uint8_t(0) : found->second,
                          {std::max(0, int(left)), std::max(0, int(line.top - distance / 2)), int(2 * distance),
                           int(3 * distance)}});
    }
    return result;
}

} // namespace

std::vector<CellLine> find_cells(const Zone &zone)
{
    constexpr size_t FEWEST = 3;
    constexpr float WORST = 0.15f; // mean distance from the grid, over that of the dots; 0.25 for dots anywhere
    std::vector<Dot> dots = find_dots(zone);
    if (dots.size() < FEWEST)
        return {};
    const float distance = dot_distance(dots, zone.resolution);
    if (distance < 3)
        return {};
    set_straight(dots, distance);
    const Columns columns = find_columns(dots, distance);
    if (columns.error > WORST)
        return {};
    std::vector<CellLine> lines;
    for (const Line &line : find_lines(dots, distance))
        if (CellLine cells = make_cells(line, columns, distance); !cells.empty())
            lines.push_back(std::move(cells));
    return lines;
}

} // namespace braille
