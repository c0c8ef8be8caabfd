// The words of a stamp, set level.
#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <optional>
#include <utility>

#include "IMG/image_calls.h"
#include "IMG/likely_resolution.h"
#include "ImgProc/overprint/stamp_lines.h"
#include "joined_cells.h"
#include "medians.h"
#include "stamps_over_print.h"

namespace {

constexpr uint8_t PAPER = 255, INKED = 200; // levels: what is darker is ink

struct Direction {
    explicit Direction(double degrees)
        : across(std::cos(degrees * std::numbers::pi / 180)), down(std::sin(degrees * std::numbers::pi / 180))
    {
    }
    double across, down;
};

// From the middle of the picture.
std::vector<POINT> find_ink(const BitmapView &picture)
{
    std::vector<POINT> ink;
    each_cell({0, 0, picture.width, picture.height}, [&](int x, int y) {
        if (picture.line(y)[x] < INKED)
            ink.push_back({x - picture.width / 2, y - picture.height / 2});
    });
    return ink;
}

// Between the four pixels around the place; paper outside.
double level_at(const BitmapView &picture, double x, double y)
{
    const int left = int(std::floor(x)), top = int(std::floor(y));
    if (left < 0 || top < 0 || left + 1 >= picture.width || top + 1 >= picture.height)
        return PAPER;
    const uint8_t *const above = picture.line(top) + left, *const below = picture.line(top + 1) + left;
    const double right = x - left, low = y - top;
    return (above[0] * (1 - right) + above[1] * right) * (1 - low) + (below[0] * (1 - right) + below[1] * right) * low;
}

// As dark as print, since it is read like that.
std::shared_ptr<CImage> set_level(CImage &image, const Direction &lines)
{
    constexpr int DARK = 40; // level
    const LockedPixels picture(&image);
    std::vector<uint8_t> inks;
    each_cell({0, 0, picture.width, picture.height}, [&](int x, int y) {
        if (const uint8_t level = picture.line(y)[x]; level < INKED)
            inks.push_back(level);
    });
    const double stronger = double(PAPER - DARK) / (PAPER - value_at(inks, inks.size() / 4));
    const std::shared_ptr<CImage> made(new CImage);
    check(made->Create(image.Size(), image.Resolution(), 8));
    const LockedPixels to(made.get());
    each_cell({0, 0, to.width, to.height}, [&](int column, int row) {
        const double x = column - to.width / 2, y = row - to.height / 2;
        const double level = level_at(picture, x * lines.across - y * lines.down + to.width / 2,
                                      x * lines.down + y * lines.across + to.height / 2);
        to.line(row)[column] = uint8_t(std::max(0.0, PAPER - (PAPER - level) * stronger));
    });
    return made;
}

// Where the first side of a frame ends: near the edge, some rows are inked from end to end. A line of letters goes on further.
int end_of_side(const std::vector<int> &rows, int length)
{
    constexpr int NEAR = 5, LEFT = 4; // parts: of all rows, and of the side's own ink
    constexpr int INKED_ROW = 65;     // per cent of the length
    constexpr int SOFT = 3;           // pixels, beside the side
    const auto isInked = [](int count) { return count > 0; };
    const auto first = std::find_if(rows.begin(), rows.end(), isInked),
               last = std::find_if(rows.rbegin(), rows.rend(), isInked).base();
    if (first >= last)
        return 0;
    const auto edge = first + (last - first + NEAR - 1) / NEAR, side = std::max_element(first, edge),
               end = std::find_if(side, edge, [=](int count) { return LEFT * count < *side; });
    return 100 * *side < INKED_ROW * length || end == edge ? 0 : int(end - rows.begin()) + SOFT;
}

void clear_frame(CImage &image)
{
    const LockedPixels pixels(&image);
    std::vector<int> rows(size_t(pixels.height)), columns(size_t(pixels.width));
    const RECT all = image.Bounds();
    each_cell(all, [&](int x, int y) {
        if (pixels.line(y)[x] < INKED)
            ++rows[size_t(y)], ++columns[size_t(x)];
    });
    const auto inked = [](const std::vector<int> &counts) {
        return int(std::count_if(counts.begin(), counts.end(), [](int count) { return count > 0; }));
    };
    const int width = inked(columns), height = inked(rows);
    const auto inner_part = [](std::vector<int> counts, int length) {
        const int from = end_of_side(counts, length);
        std::reverse(counts.begin(), counts.end());
        return std::pair(from, int(counts.size()) - end_of_side(counts, length));
    };
    const auto [top, bottom] = inner_part(rows, width);
    if (top == 0 && bottom == pixels.height)
        return; // the first letter of a line may stand as upright as a side
    const auto [left, right] = inner_part(columns, height);
    const RECT inside{left, top, right, bottom};
    each_cell(all, [&](int x, int y) {
        if (!Contains(inside, {x, y, x + 1, y + 1}))
            pixels.line(y)[x] = PAPER;
    });
}

// A round stamp has its lines in the middle, and rings with letters along them around it. `place`: of the outer ring, seen from
// the middle of the ink.
class Rings {
public:
    Rings(const std::vector<POINT> &ink, const RECT &place) : across_(Width(place) / 2.0), down_(Height(place) / 2.0)
    {
        for (const POINT &p : ink) {
            const double around = std::atan2(p.y / down_, p.x / across_) / std::numbers::pi; // from -1 to 1
            const int sector = int((around + 1) / 2 * SECTORS) % SECTORS, step = int(way_out(p) * STEPS);
            for (int i = std::max(0, step - 1); i <= std::min(STEPS, step + 1); ++i)
                inked_[size_t(i)][size_t(sector)] = true;
        }
    }

    // 0 in the middle, 1 on the outer ring.
    double way_out(const POINT &p) const { return std::hypot(p.x / across_, p.y / down_); }

    // As far as an inner ring, or else as the white before the outer letters; 0 where there is no ring.
    double end_of_middle() const
    {
        constexpr int SMALLEST = STEPS / 2, OUTER = 9 * STEPS / 10;
        int quietest = OUTER, step = SMALLEST;
        for (; step < OUTER && !is_ring(step); ++step)
            if (inked_sectors(step) <= inked_sectors(quietest))
                quietest = step;
        if (step < OUTER)
            return double(step - 1) / STEPS;
        while (step <= STEPS && !is_ring(step))
            ++step;
        return step <= STEPS ? double(quietest) / STEPS : 0;
    }

private:
    static constexpr int STEPS = 50, SECTORS = 72; // on the way out, and around

    int inked_sectors(int step) const { return int(std::ranges::count(inked_[size_t(step)], true)); }
    bool is_ring(int step) const { return 2 * inked_sectors(step) > SECTORS; } // print lies over parts of it

    const double across_, down_; // pixels
    std::array<std::array<bool, SECTORS>, STEPS + 1> inked_{};
};

void clear_rings(CImage &image, const RECT &place)
{
    const LockedPixels pixels(&image);
    const Rings rings(find_ink(pixels), place);
    const double end = rings.end_of_middle();
    each_cell(image.Bounds(), [&](int x, int y) {
        if (rings.way_out({x - pixels.width / 2, y - pixels.height / 2}) >= end)
            pixels.line(y)[x] = PAPER;
    });
}

std::shared_ptr<CImage> find_words(const StampOverPrint &stamp, CImage *page)
{
    constexpr int MARGIN = 10; // of them are an inch: slanted lines are longer than their place
    const std::shared_ptr<CImage> ink = ink_of_stamp(stamp, page, plausible_resolution(page->XRes()) / MARGIN);
    CImage grey;
    if (!ink || !grey.ConvertImageArea(ink.get(), 8, nullptr))
        return nullptr;
    std::optional<double> slope = slope_of_lines(find_ink(LockedPixels(&grey)));
    if (!slope) {
        clear_rings(grey, stamp.place);
        slope = slope_of_lines(find_ink(LockedPixels(&grey)));
    }
    if (!slope)
        return nullptr;
    std::shared_ptr<CImage> words = set_level(grey, Direction(*slope));
    clear_frame(*words);
    return words;
}

} // namespace

std::shared_ptr<CImage> words_of_stamp(const StampOverPrint &stamp, CImage *page)
{
    std::shared_ptr<CImage> words;
    status_of([&] {
        still_wanted();
        words = find_words(stamp, page);
    });
    return words;
}
