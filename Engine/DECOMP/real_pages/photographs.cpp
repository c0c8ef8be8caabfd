// The page is looked at in cells of a twelfth of an inch. Between letters the ground shows in each of them, be it paper, a
// tint or black; where it shows in none, there is a photograph, a shaded box or a dark one. Boxes have one shade, and print
// in them.
#include "DECOMP/real_pages/photographs.h"

#include <array>
#include <numeric>

#include "DECOMP/context.h"
#include "DECOMP/turned_boxes.h"
#include "Ground/stop_point.h"
#include "ImgProc/black_white/histogram_peaks.h"
#include "ImgProc/black_white/line_levels.h"
#include "ImgProc/black_white/print_lines.h"
#include "img.h"
#include "imgproc.h"
#include "kernels.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr int CELLS_PER_INCH = 12;
constexpr int SPOTS = 6;      // in a cell, across and down; a spot evens out noise and the dots of printed pictures
constexpr int LEAST_SIDE = 9; // cells

// Levels of a grey page, or of a colour page's green.
class Shades {
public:
    Shades(CImage &page, int resolution)
        : even(resolution < 2 * CELLS_PER_INCH * SPOTS ? 10 : 6),
          spot_(std::max(1, resolution / (CELLS_PER_INCH * SPOTS))), columns_(page.Width() / (SPOTS * spot_)),
          rows_(page.Height() / (SPOTS * spot_)), spots_(size_t(columns_ * SPOTS) * size_t(rows_ * SPOTS)),
          lightest_(size_t(columns_) * size_t(rows_)), darkest_(lightest_.size(), 255)
    {
        const BitmapLock lock(&page);
        if (lock)
            read(page);
    }

    // Levels by which the cells of a panel differ. In coarse scans a spot is a pixel, with all its noise.
    const int even;

    int columns() const { return columns_; }
    int rows() const { return rows_; }

    int level(int x, int y) const { return lightest_[size_t(y * columns_ + x)]; }

    // Black print leaves a ground in a cell's lightest spot, white print in its darkest one.
    bool shows(int x, int y, int ground, int reach) const
    {
        const size_t i = size_t(y * columns_ + x);
        return std::abs(lightest_[i] - ground) <= reach || std::abs(darkest_[i] - ground) <= reach;
    }
    bool is_toned(int x, int y) const
    {
        const int ground = ground_at(x, y);
        return differs(level(x, y), ground) && differs(darkest_[size_t(y * columns_ + x)], ground);
    }

    // Of most cells.
    int ground_of(const RECT &cells) const
    {
        std::array<int, 256> levels{};
        for (int y = cells.top; y < cells.bottom; ++y)
            for (int x = cells.left; x < cells.right; ++x)
                ++levels[darkest_[size_t(y * columns_ + x)]];
        return int(std::max_element(levels.begin(), levels.end()) - levels.begin());
    }

    RECT pixels_of(const RECT &cells) const
    {
        const int size = spot_ * SPOTS;
        return {cells.left * size, cells.top * size, cells.right * size, cells.bottom * size};
    }

    RECT cells_of(const RECT &pixels) const
    {
        const int size = spot_ * SPOTS;
        return Intersect({pixels.left / size, pixels.top / size, pixels.right / size + 1, pixels.bottom / size + 1},
                         {0, 0, columns_, rows_});
    }

    // With the rest of the shades in the cells around.
    RECT ends_of(const RECT &cells) const
    {
        RECT r = {cells.left * SPOTS, cells.top * SPOTS, cells.right * SPOTS, cells.bottom * SPOTS};
        for (int i = 0; i < SPOTS && is_shaded({r.left - 1, r.top, r.left, r.bottom}); ++i)
            --r.left;
        for (int i = 0; i < SPOTS && is_shaded({r.right, r.top, r.right + 1, r.bottom}); ++i)
            ++r.right;
        for (int i = 0; i < SPOTS && is_shaded({r.left, r.top - 1, r.right, r.top}); ++i)
            --r.top;
        for (int i = 0; i < SPOTS && is_shaded({r.left, r.bottom, r.right, r.bottom + 1}); ++i)
            ++r.bottom;
        return {r.left * spot_, r.top * spot_, r.right * spot_, r.bottom * spot_};
    }

private:
    // Nothing is too light to be paper.
    bool differs(int level, int ground) const
    {
        return level < ground - reach_ || (level > ground + reach_ && !isPaper_);
    }

    // A sheet may run from one shade to another, in any direction.
    int ground_at(int x, int y) const
    {
        if (!shadows_[0].empty())
            return ground_ - (shadows_[0][size_t(x)] * (rows_ - y) + shadows_[1][size_t(x)] * y) / rows_;
        if (leftSide_.empty())
            return ground_;
        return leftSide_[size_t(y)] + (rightSide_[size_t(y)] - leftSide_[size_t(y)]) * x / columns_;
    }

    // The sides of a sheet tell how its ground changes, if it does.
    void follow_shades()
    {
        constexpr int FROM_SIDE = 3, LEAST_CHANGE = 40; // cells past the edge of a sheet that lies askew; levels
        if (columns_ <= 2 * FROM_SIDE || rows_ == 0)
            return;
        std::vector<int> left = levels_down(FROM_SIDE), right = levels_down(columns_ - 1 - FROM_SIDE);
        const auto [leftLeast, leftMost] = std::minmax_element(left.begin(), left.end());
        const auto [rightLeast, rightMost] = std::minmax_element(right.begin(), right.end());
        if (std::max(*leftMost, *rightMost) - std::min(*leftLeast, *rightLeast) < LEAST_CHANGE)
            return;
        leftSide_ = std::move(left);
        rightSide_ = std::move(right);
        reach_ = 2 * even;
        isPaper_ = false;
    }

    // Where a book folds, its paper grows darker with each column, along all of its height.
    void follow_fold()
    {
        std::vector<int> upper = shadow_in(0, rows_ / 2), lower = shadow_in(rows_ / 2, rows_);
        if (upper.empty() && lower.empty())
            return;
        shadows_[0] = upper.empty() ? lower : upper;
        shadows_[1] = lower.empty() ? upper : lower;
    }

    // Levels by which each column's paper is darker than the sheet; nothing when there is no fold in these rows.
    std::vector<int> shadow_in(int top, int bottom) const
    {
        constexpr int LEAST_WIDTH = 4,
                      STEEPEST = 30; // columns; levels from one to the next: the sheet's edge is steeper
        std::vector<int> usual, column, shadow(static_cast<size_t>(columns_));
        for (int x = 0; x < columns_; ++x) {
            column.clear();
            for (int y = top; y < bottom; ++y)
                column.push_back(level(x, y));
            usual.push_back(median(column));
        }
        bool found = false;
        for (const int step : {-1, 1})
            for (int x = 0; x < columns_; ++x) {
                int end = x;
                const auto falls = [&](int from) {
                    const int fall = usual[size_t(from)] - usual[size_t(from + step)];
                    return fall > 0 && fall <= STEEPEST;
                };
                while (std::abs(usual[size_t(x)] - ground_) <= reach_ && end + step >= 0 && end + step < columns_ &&
                       falls(end))
                    end += step;
                if (std::abs(end - x) < LEAST_WIDTH || ground_ - usual[size_t(end)] <= reach_)
                    continue;
                found = true;
                for (int i = x; i != end + step; i += step)
                    shadow[size_t(i)] = std::max(shadow[size_t(i)], ground_ - usual[size_t(i)]);
            }
        return found ? shadow : std::vector<int>{};
    }

    // Along an upright side of the page, without what juts in there.
    std::vector<int> levels_down(int column) const
    {
        constexpr int AROUND = 4;
        std::vector<int> levels;
        for (int y = 0; y < rows_; ++y) {
            std::vector<int> near;
            for (int row = std::max(0, y - AROUND); row <= std::min(rows_ - 1, y + AROUND); ++row)
                near.push_back(level(column, row));
            levels.push_back(median(near));
        }
        return levels;
    }

    bool is_shaded(const RECT &line) const
    {
        const int across = columns_ * SPOTS;
        if (line.left < 0 || line.top < 0 || line.right > across || line.bottom > rows_ * SPOTS)
            return false;
        int shaded = 0;
        for (int y = line.top; y < line.bottom; ++y)
            for (int x = line.left; x < line.right; ++x)
                shaded += differs(spots_[size_t(y * across + x)], ground_at(x / SPOTS, y / SPOTS));
        return 2 * shaded > Area(line);
    }

    static int around(const std::array<int, 256> &levels, int level)
    {
        return std::accumulate(levels.begin() + std::max(0, level - 3), levels.begin() + std::min(256, level + 4), 0);
    }

    // Paper, unless hardly any shows.
    static int main_ground(const std::array<int, 256> &levels)
    {
        const auto paper = std::max_element(levels.begin() + 128, levels.end());
        const bool isPaper =
            10 * around(levels, int(paper - levels.begin())) > std::accumulate(levels.begin(), levels.end(), 0);
        return int((isPaper ? paper : std::max_element(levels.begin(), levels.end())) - levels.begin());
    }

    int spread(const std::array<int, 256> &levels) const
    {
        const int most = levels[size_t(ground_)];
        int reach = 0;
        while (reach < ground_ && ground_ + reach < 255 &&
               20 * std::max(levels[size_t(ground_ - reach)], levels[size_t(ground_ + reach)]) > most)
            ++reach;
        return reach;
    }

    void read(CImage &page)
    {
        const int step = page.BitsPerPixel() / 8, across = columns_ * SPOTS;
        std::vector<int> sums(static_cast<size_t>(across));
        std::array<int, 256> levels{};
        for (int row = 0; row < rows_ * SPOTS; ++row) {
            std::fill(sums.begin(), sums.end(), 0);
            for (int y = row * spot_; y < (row + 1) * spot_; ++y) {
                const uint8_t *pixel = page.GetLineAddress(y) + step / 2;
                for (int &sum : sums)
                    for (int x = 0; x < spot_; ++x, pixel += step)
                        sum += *pixel;
            }
            for (int x = 0; x < across; ++x) {
                const auto level = uint8_t(sums[size_t(x)] / (spot_ * spot_));
                spots_[size_t(row * across + x)] = level;
                const size_t cell = size_t(row / SPOTS * columns_ + x / SPOTS);
                lightest_[cell] = std::max(lightest_[cell], level);
                darkest_[cell] = std::min(darkest_[cell], level);
                ++levels[level];
            }
        }
        ground_ = main_ground(levels);
        isPaper_ = ground_ > 216;
        reach_ = std::min(ground_ * 15 / 100, spread(levels)) + even;
        if (4 * around(levels, ground_) < columns_ * rows_ * SPOTS * SPOTS)
            follow_shades();
        else
            follow_fold();
    }

    const int spot_, columns_, rows_;
    int ground_ = 0, reach_ = 0;            // of the page: scanners light it unevenly
    bool isPaper_ = false;                  // the ground is
    std::vector<int> leftSide_, rightSide_; // levels down a sheet that has no single ground
    std::vector<int> shadows_[2];           // of a fold, across the top and the bottom of the sheet
    std::vector<uint8_t> spots_, lightest_, darkest_;
};

// Bounds of cells that hang together, in cells; those that lie in each other's way are one.
template <class Belongs>
std::vector<RECT> areas_in(const RECT &all, Belongs belongs)
{
    std::vector<RECT> areas;
    std::vector<bool> seen(size_t(Area(all)));
    std::vector<POINT> cells;
    const auto visit = [&](int x, int y) {
        const size_t i = size_t((y - all.top) * Width(all) + x - all.left);
        if (!seen[i] && belongs(x, y))
            cells.push_back({x, y});
        seen[i] = true;
    };
    for (int row = all.top; row < all.bottom; ++row)
        for (int column = all.left; column < all.right; ++column) {
            cells.clear();
            visit(column, row);
            RECT r{};
            for (size_t k = 0; k < cells.size(); ++k) {
                const auto [x, y] = cells[k];
                r = Hull(r, {x, y, x + 1, y + 1});
                const RECT around = Intersect({x - 1, y - 1, x + 2, y + 2}, all);
                for (int v = around.top; v < around.bottom; ++v)
                    for (int u = around.left; u < around.right; ++u)
                        visit(u, v);
            }
            if (Width(r) < LEAST_SIDE / 2 || Height(r) < LEAST_SIDE / 2)
                continue;
            for (size_t i = 0; i < areas.size();)
                if (Overlap(areas[i], r)) {
                    r = Hull(r, areas[i]);
                    areas.erase(areas.begin() + ptrdiff_t(i));
                    i = 0;
                } else {
                    ++i;
                }
            areas.push_back(r);
        }
    std::erase_if(areas, [](const RECT &r) { return Width(r) < LEAST_SIDE || Height(r) < LEAST_SIDE; });
    return areas;
}

// With white print on it.
struct Panel {
    RECT cells;
    int ground;
};

enum class Kind { Mixed, Even, Photograph };

struct Tone {
    Kind kind = Kind::Mixed;
    int level = 0;      // that most cells have
    bool whole = false; // hardly any cell shows the ground of the page
};

// A photograph is mostly without paper, and has more shades than the areas of a diagram.
Tone tone_of(const Shades &shades, const RECT &area)
{
    std::vector<int32_t> levels(256);
    int toned = 0;
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x)
            if (shades.is_toned(x, y)) {
                ++levels[size_t(shades.level(x, y))];
                ++toned;
            }
    if (5 * toned < 2 * Area(area))
        return {};
    const HistogramPeaks peaks = peaks_of(std::move(levels));
    const bool many = 2 * peaks.around_main() < toned && 10 * peaks.around_above(0) < 9 * toned;
    return {many ? Kind::Photograph : Kind::Even, peaks.main(), 4 * toned > 3 * Area(area)};
}

// Between letters the lightest spots of a tint, or of its dots, hardly differ: of 42 boxes .93 of the cells lie as near, of
// photographs with marks in lines .73 at most.
bool has_one_shade(const Shades &shades, const RECT &area)
{
    constexpr int NEAR = 24; // levels
    std::vector<int> levels;
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x)
            levels.push_back(shades.level(x, y));
    std::sort(levels.begin(), levels.end());
    const size_t most = levels.size() * 9 / 10;
    for (size_t i = 0; i + most < levels.size(); ++i)
        if (levels[i + most] - levels[i] < NEAR)
            return true;
    return false;
}

// Between the letters of a line there is one level: of 40 texts on panels it had .47 of the pixels at least, in the rows of
// balusters and coins of photographs .37 at most. Of a ground that runs from light to dark a short piece is even, too.
bool stands_on_even_ground(const Context &c, const RECT &line)
{
    constexpr int NOISE = 8, SMALL = 12; // pixels: in coarse scans the edges of small letters meet
    constexpr double ENOUGH = 0.42;
    const auto on_source = [&](int v) { return int(v / c.scale); };
    if (on_source(Height(line)) <= SMALL)
        return true;
    uint64_t even = 0, all = 0;
    for (int left = line.left; left < line.right; left += 2 * Height(line)) {
        const int right = std::min(left + 2 * Height(line), int(line.right));
        const RECT piece = Intersect({on_source(left), on_source(line.top), on_source(right), on_source(line.bottom)},
                                     c.target->Bounds());
        if (Empty(piece)) // of the smaller source nothing may be left
            continue;
        const LevelCounts levels = levels_in(c.target, piece, 1);
        uint64_t around = 0, most = 0;
        for (size_t level = 0; level < levels.size(); ++level) {
            around += levels[level];
            if (level > 2 * NOISE)
                around -= levels[level - 2 * NOISE - 1];
            most = std::max(most, around);
        }
        even += most;
        all += std::accumulate(levels.begin(), levels.end(), uint64_t{0});
    }
    return double(even) >= ENOUGH * double(all);
}

// The specks of a photograph make short lines at most: of forty not one had more than thirteen. White titles on it, which
// are black by now, do not count.
bool holds_print(const Context &c, const RECT &area, std::vector<RECT> titles, bool hasOneShade)
{
    constexpr int LETTERS_IN_LINE = 16, FEW_MARKS = 6;
    std::erase_if(titles, [&](const RECT &panel) { return Contains(panel, area); });
    int64_t covered = 0;
    for (const RECT &title : titles)
        covered += Overlap(title, area) ? Area(Intersect(title, area)) : 0;
    if (2 * covered > Area(area)) // a dark column of text
        return true;
    std::vector<RECT> marks;
    ImageSegmentation(
        c.image, &area,
        [](const RECT *box, int32_t, int32_t, void *user) {
            static_cast<std::vector<RECT> *>(user)->push_back(*box);
            return 1;
        },
        &marks);
    std::erase_if(marks, [&](const RECT &m) {
        return Height(m) < c.yres / 40 ||
               std::any_of(titles.begin(), titles.end(), [&](const RECT &title) { return Overlap(title, m); });
    });
    const PrintLines print(std::move(marks));
    int inLines = 0;
    for (const auto &[line, letters] : print.lines)
        if ((letters >= LETTERS_IN_LINE || 2 * print.inLines > print.letters) &&
            (hasOneShade || stands_on_even_ground(c, line))) {
            inLines += letters;
            if (letters >= LETTERS_IN_LINE || (inLines >= FEW_MARKS && 2 * inLines > print.letters))
                return true;
        }
    return false;
}

} // namespace

std::vector<RECT> FindPhotographs(const Context &c)
{
    std::vector<RECT> found;
    CImage &page = *c.target;
    if ((page.BitsPerPixel() != 8 && page.BitsPerPixel() != 24) || page.IsPalette())
        return found;
    const Shades shades(page, int(std::min(c.xres, c.yres) / c.scale));
    const RECT all = {0, 0, shades.columns(), shades.rows()};
    const auto on_page = [&](const RECT &r) {
        const auto scaled = [&](int v) { return int(v * c.scale); };
        return Intersect({scaled(r.left), scaled(r.top), scaled(r.right), scaled(r.bottom)}, c.image->Bounds());
    };
    const std::vector<RECT> turned = TurnedAreas(c);
    std::vector<Panel> panels;
    for (const RECT &text : turned) {
        const auto scaled = [&](int v) { return int(v / c.scale); };
        const RECT cells =
            shades.cells_of({scaled(text.left), scaled(text.top), scaled(text.right), scaled(text.bottom)});
        panels.push_back({cells, shades.ground_of(cells)});
    }
    const auto take = [&](const RECT &r, const RECT &cells) {
        stop_point();
        const bool isPicture = !Empty(r) && !holds_print(c, r, turned, has_one_shade(shades, cells));
        if (isPicture)
            found.push_back(r);
        return isPicture;
    };
    // Panels with white text part the photographs beside them.
    const auto is_picture = [&](int x, int y) {
        return shades.is_toned(x, y) && std::none_of(panels.begin(), panels.end(), [&](const Panel &panel) {
                   return Overlap(panel.cells, {x, y, x + 1, y + 1}) && shades.shows(x, y, panel.ground, shades.even);
               });
    };
    for (const RECT &area : areas_in(all, is_picture)) {
        const Tone tone = tone_of(shades, area);
        const bool isPhotograph = tone.kind == Kind::Photograph;
        if (tone.kind == Kind::Mixed ||
            (isPhotograph && 2 * Area(area) < Area(all) && take(on_page(shades.ends_of(area)), area)))
            continue;
        // A photograph may lie on a panel, or touch a bar with print.
        const auto stands_out = [&](int x, int y) {
            return shades.is_toned(x, y) ? std::abs(shades.level(x, y) - tone.level) > shades.even : tone.whole;
        };
        for (const RECT &part : areas_in(area, stands_out)) { // of a panel, which may hold white text as well
            const RECT r = on_page(shades.pixels_of(part));
            const auto meets = [&](const RECT &text) { return Overlap(text, r); };
            if (!SameRect(part, area) && std::none_of(turned.begin(), turned.end(), meets) &&
                tone_of(shades, part).kind == Kind::Photograph)
                take(r, part);
        }
    }
    return found;
}

} // namespace decomp
