// Takes the rings of cups out of the paper and leaves the print in them: the lightest within the width of a stroke is paper, and
// all that lies there gets as much lighter as the ring made it darker.
#include "IMG/image_calls.h"
#include "IMG/likely_resolution.h"
#include "IMG/shared_bitmap.h"
#include "ImgProc/cleaning/coffee_rings.h"
#include "ImgProc/page_for_reading.h"
#include "medians.h"
#include "rects.h"

namespace {

// The levels of one colour in an area; becomes its paper.
class Ground {
public:
    Ground(const Sheet &sheet, const RECT &area, int colour)
        : width_(size_t(Width(area))), levels_(width_ * size_t(Height(area)))
    {
        const int step = sheet.depth / 8;
        auto to = levels_.begin();
        for (int y = area.top; y < area.bottom; ++y)
            for (int x = area.left; x < area.right; ++x)
                *to++ = sheet.pixels.line(y)[x * step + colour];
    }

    // The lightest in squares from each pixel on, and then the darkest in squares that end there.
    void without_strokes(int widest)
    {
        for_each_doubling(widest, [this](ptrdiff_t by) {
            std::transform(levels_.begin() + by, levels_.end(), levels_.begin(), levels_.begin(), lighter);
        });
        for_each_doubling(widest, [this](ptrdiff_t by) {
            std::transform(levels_.rbegin() + by, levels_.rend(), levels_.rbegin(), levels_.rbegin(), darker);
        });
    }

    int usual() const { return median(levels_); }
    const uint8_t *line(int y) const { return levels_.data() + size_t(y) * width_; }

private:
    // What was chosen among some pixels is chosen among twice as many next.
    template <class Step>
    void for_each_doubling(int side, Step step) const
    {
        for (const ptrdiff_t next : {ptrdiff_t(1), ptrdiff_t(width_)})
            for (int done = 1, more; done < side; done += more) {
                more = std::min(done, side - done);
                step(next * more);
            }
    }

    const size_t width_;
    std::vector<uint8_t> levels_;
};

// The ring's cells and those beside them, as its rim is soft.
std::vector<bool> cells_at(const CellGrid &grid, const std::vector<POINT> &ring)
{
    std::vector<bool> near(grid.lightest.size());
    for (const POINT &cell : ring)
        for (int y = std::max(0, cell.y - 1); y < std::min(grid.down, cell.y + 2); ++y)
            for (int x = std::max(0, cell.x - 1); x < std::min(grid.across, cell.x + 2); ++x)
                near[grid.at(x, y)] = true;
    return near;
}

RECT area_of(const CellGrid &grid, const std::vector<POINT> &ring)
{
    constexpr int AROUND = 3; // cells, which show the paper
    RECT area{grid.across, grid.down, 0, 0};
    for (const POINT &cell : ring)
        area = {std::min(area.left, cell.x - AROUND), std::min(area.top, cell.y - AROUND),
                std::max(area.right, cell.x + 1 + AROUND), std::max(area.bottom, cell.y + 1 + AROUND)};
    return {std::max(0, area.left) * grid.size, std::max(0, area.top) * grid.size,
            std::min(grid.across, area.right) * grid.size, std::min(grid.down, area.bottom) * grid.size};
}

// The outermost of a ring is a line as thin as strokes, and darker than the rest, but far lighter than print.
int without_ring(int level, int own, int paper)
{
    const int lifted = std::min(paper, level * paper / own), pale = paper * 2 / 3;
    const bool mayBeRim = 10 * own < 9 * paper && lifted > pale;
    return mayBeRim ? std::min(paper, pale + 2 * (lifted - pale)) : lifted;
}

void clean(const Sheet &sheet, const CellGrid &grid, const std::vector<POINT> &ring)
{
    constexpr int STROKES_PER_INCH = 22; // side by side: the boldest of common print
    const std::vector<bool> near = cells_at(grid, ring);
    const RECT area = area_of(grid, ring);
    const int colours = sheet.depth / 8;
    for (int colour = 0; colour < colours; ++colour) {
        Ground ground(sheet, area, colour);
        ground.without_strokes(std::max(3, sheet.dpi_across(false) / STROKES_PER_INCH));
        const int paper = ground.usual();
        for (int y = area.top; y < area.bottom; ++y)
            for (int x = area.left; x < area.right; ++x) {
                const int own = ground.line(y - area.top)[x - area.left];
                if (10 * own <= 3 * paper || own >= paper || !near[grid.at(x / grid.size, y / grid.size)])
                    continue;
                uint8_t &pixel = sheet.pixels.line(y)[x * colours + colour];
                pixel = uint8_t(std::max<int>(pixel, without_ring(pixel, own, paper)));
            }
    }
}

} // namespace

ZOVERR ClearRings(CImage *image)
{
    return status_of([&] {
        const CImage *const twin = image->GetBin();
        const int depth = image->BitsPerPixel();
        if (depth < 8 || image->IsPalette() || (twin && twin->GetLockCounter() > 0))
            return;
        const SIZE resolution = {plausible_resolution(image->XRes()), plausible_resolution(image->YRes())};
        const CellGrid grid({LockedPixels(image), depth, resolution});
        const std::vector<std::vector<POINT>> rings = find_rings(grid);
        if (rings.empty())
            return;
        if (twin)
            image->AttachBin(nullptr, 0, 0); // it has them, too
        check(own_pixels(*image));
        const LockedPixels pixels(image);
        for (const std::vector<POINT> &ring : rings)
            clean({pixels, depth, resolution}, grid, ring);
    });
}
