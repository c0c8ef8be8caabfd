// Components become characters: what overlaps in height and width belongs together. The outlines of the larger ones
// tell curves from bumps, which are what needles leave along a stroke.

#include "ImgProc/print/print_marks.h"

#include <algorithm>

#include "IMG/image_calls.h"
#include "IMG/likely_resolution.h"
#include "ImgProc/rules/chain_codes.h"
#include "qvkit/kernels.h"

namespace {

constexpr int32_t LONGEST_OUTLINE = 2048;

int width_of(const RECT &r) { return r.right - r.left; }
int height_of(const RECT &r) { return r.bottom - r.top; }

// Coarser figures than those of faxes are no scanner's.
int32_t sane(int32_t dpi) { return plausible_resolution(dpi, 100); }

void count(std::vector<int32_t> &histogram, int value)
{
    ++histogram[size_t(std::min(value, int(histogram.size()) - 1))];
}

// The steps around the component that begins at a pixel, in edges of pixels; empty when there are too many.
std::vector<uint8_t> edges_from(CImage &zone, POINT start)
{
    uint8_t codes[LONGEST_OUTLINE];
    const int32_t steps = ImageContur(&zone, &start, codes, LONGEST_OUTLINE, nullptr);
    return {codes, codes + std::max(steps, 0)};
}

std::vector<uint8_t> directions_of(const std::vector<uint8_t> &edges)
{
    return eight_directions(edges.data(), int(edges.size()));
}

// White pixels below the lowest black one of each column.
std::vector<int> lower_edge(const LockedPixels &pixels, int columns)
{
    std::vector<int> profile(size_t(columns), pixels.height);
    std::vector<uint8_t> open(size_t(columns + 7) / 8, 0xFF);
    if (columns % 8)
        open.back() = uint8_t(0xFF00 >> columns % 8);
    size_t found = 0;
    for (int y = pixels.height - 1; y >= 0 && found < profile.size(); --y) {
        const uint8_t *line = pixels.line(y);
        for (size_t i = 0; i < open.size(); ++i) {
            for (uint8_t black = line[i] & open[i]; black; ++found) {
                const int bit = LeadingZeroTable[black];
                black &= uint8_t(~(0x80 >> bit));
                open[i] &= uint8_t(~(0x80 >> bit));
                profile[8 * i + size_t(bit)] = pixels.height - 1 - y;
            }
        }
    }
    return profile;
}

} // namespace

struct PrintMarks::Search {
    PrintMarks &marks;
    CImage &zone;
    size_t first; // box of this zone
};

PrintMarks::PrintMarks(SIZE given)
    : resolution{sane(given.cx), sane(given.cy)}, heights(size_t(resolution.cx)), widths(heights), gaps(heights),
      thickness(size_t(resolution.cx / 10))
{
}

int32_t PrintMarks::component(const RECT *box, int32_t x, int32_t y, void *user)
{
    Search &search = *static_cast<Search *>(user);
    return search.marks.add(search, *box, {x, y});
}

// False when no further character has room.
bool PrintMarks::add(Search &search, const RECT &box, POINT start)
{
    const int xres = resolution.cx, yres = resolution.cy, width = width_of(box), height = height_of(box);
    const int speck = std::max(xres / 100, yres / 100), large = std::max(xres / 3, yres / 3);
    if (width < speck && height < speck) {
        ++rejected;
        return true;
    }
    if (width <= xres / 50 && height <= yres / 50 && small.size() < MOST_BOXES)
        small.push_back(box);
    if (width >= xres / 15 || height >= xres / 15)
        add_stroke(strokes, box, directions_of(edges_from(search.zone, start)), search.zone, resolution);
    if (2 * width > 3 * height)
        return true;
    if (width > large && height > large)
        ++rejected;
    else
        merge_or_keep(search.first, box);
    return !is_full();
}

void PrintMarks::merge_or_keep(size_t first, const RECT &box)
{
    const int margin = resolution.cx / 150;
    for (size_t i = first; i < boxes.size(); ++i) {
        RECT &kept = boxes[i];
        const bool leftInside = box.left >= kept.left && box.left <= kept.right - margin;
        const bool rightInside = box.right >= kept.left + margin && box.right <= kept.right;
        if (kept.bottom > box.top + margin && (leftInside || rightInside)) {
            const RECT both = kept;
            RUnionRect(&kept, &both, &box);
            return;
        }
    }
    boxes.push_back(box);
}

void PrintMarks::measure(CImage &zone, POINT origin)
{
    const size_t first = boxes.size(), firstSmall = small.size();
    Search search{*this, zone, first};
    const LockedPixels pixels(&zone);
    ImageSegmentation(&zone, nullptr, component, &search);
    if (boxes.size() == first)
        return;
    for (size_t i = first; i < boxes.size(); ++i) {
        count(heights, height_of(boxes[i]));
        count(widths, width_of(boxes[i]));
        follow(zone, boxes[i]);
    }
    const int longest = resolution.cx < 384 ? 512 : 1024;
    measure_lower_edge(lower_edge(pixels, std::min(pixels.width, longest - 1)), pixels.height, longest / 4);
    for (int y = 0; y < pixels.height; ++y) {
        constexpr int32_t MOST_RUNS = 65;
        RUN runs[MOST_RUNS];
        const int32_t found = GetRuns(pixels.line(y), runs, MOST_RUNS, 0, pixels.width);
        for (int32_t i = 0; i < (found < 0 ? MOST_RUNS - 1 : found); ++i)
            count(thickness, runs[i].end - runs[i].start);
    }
    const auto place = [&](std::vector<RECT> &list, size_t from) {
        for (size_t i = from; i < list.size(); ++i)
            list[i] = {list[i].left + origin.x, list[i].top + origin.y, list[i].right + origin.x,
                       list[i].bottom + origin.y};
    };
    place(boxes, first);
    place(small, firstSmall);
}

void PrintMarks::measure_lower_edge(const std::vector<int> &profile, int height, int mostLowPoints)
{
    const size_t columns = profile.size();
    for (size_t x = 0; x < columns;) {
        const size_t start = x;
        while (x < columns && profile[x] == height)
            ++x;
        if (x > start) {
            count(gaps, int(x - start));
            ++emptyRuns;
        }
        x += x < columns;
    }
    const int level = std::max(resolution.cy / 150, 1);
    int before = -1;
    for (size_t x = 0; x + 1 < columns && lowPoints < mostLowPoints;) {
        while (x + 1 < columns && profile[x + 1] >= profile[x])
            ++x;
        while (x + 1 < columns && profile[x + 1] <= profile[x])
            ++x;
        if (before >= 0) {
            ++lowPoints;
            levelPoints += std::abs(profile[x] - before) <= level;
        }
        before = profile[x];
    }
}

void PrintMarks::follow(CImage &zone, const RECT &box)
{
    const int least = resolution.cx / 15, height = height_of(box);
    if (width_of(box) < least && height < least) {
        ++unfollowed;
        return;
    }
    ++followed;
    const LockedPixels pixels(&zone);
    std::vector<RUN> runs(size_t(width_of(box)) / 2 + 3);
    const int32_t found = GetRuns(pixels.line(box.top), runs.data(), int32_t(runs.size()), box.left, box.right);
    for (int32_t i = 0; i < found; ++i) {
        const std::vector<uint8_t> edges = edges_from(zone, {runs[size_t(i)].start, box.top});
        if (int(edges.size()) < 2 * height)
            continue;
        look_along(directions_of(edges), height);
        return;
    }
}

void PrintMarks::look_along(const std::vector<uint8_t> &outline, int height)
{
    const int n = int(outline.size());
    const auto at = [&](int i) { return outline[size_t((i + n) % n)]; };
    const auto turns = [&](int i, std::initializer_list<int> pattern) {
        const int first = at(i);
        return std::all_of(pattern.begin(), pattern.end(), [&](int turn) { return at(i++) == ((first + turn) & 7); });
    };
    for (int i = 0; i < n;) {
        int end = i; // behind equal steps
        while (end < n && at(end) == at(i))
            ++end;
        if (at(i) % 4 == 0 && 3 * (end - i) > 2 * height)
            ++uprights;
        int next = end - 2;
        if (at(next) & 1) {
            if (turns(next, {0, 1, 2}) || turns(next, {0, -1, -2})) {
                ++curves;
                next += 3;
            }
            if (turns(next, {0, 0, 1, 2, 2, 0, 0}) || turns(next, {0, 0, 2, 2, 0, 0}) ||
                turns(next, {0, 0, 1, 2, 2, 1, 0, 0})) {
                ++bumps;
                next += 5;
            }
        }
        i = std::max(next, end);
    }
}
