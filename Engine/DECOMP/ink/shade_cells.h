// The shades of a grey page, in cells of a twelfth of an inch, each of them in spots.
//
// Between letters the ground shows in every cell, be it paper, a tint or black. The page tells its own ground: one level, or
// one that changes across a sheet, or towards the fold of a book.
#pragma once

#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>
#include <vector>

#include "img.h"
#include "medians.h"
#include "rects.h"

namespace decomp {

constexpr int CELLS_PER_INCH = 12;
constexpr int SPOTS = 6; // in a cell, across and down; a spot evens out noise and the dots of printed pictures

// Levels by which the cells of a panel differ. In coarse scans a spot is a pixel, with all its noise.
constexpr int EVEN = 6, EVEN_IN_COARSE = 10;

// Levels of a grey page, or of a colour page's green.
class ShadeCells {
public:
    ShadeCells(CImage &page, int resolution)
        : even(resolution < 2 * CELLS_PER_INCH * SPOTS ? EVEN_IN_COARSE : EVEN),
          spot_(std::max(1, resolution / (CELLS_PER_INCH * SPOTS))), columns_(page.Width() / (SPOTS * spot_)),
          rows_(page.Height() / (SPOTS * spot_)), spots_(size_t(columns_ * SPOTS) * size_t(rows_ * SPOTS)),
          lightest_(size_t(columns_) * size_t(rows_)), darkest_(lightest_.size(), 255)
    {
        const BitmapLock lock(&page);
        if (lock)
            read(page);
    }

    const int even; // levels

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
        constexpr int FROM_SIDE = 3;     // cells, past the edge of a sheet that lies askew
        constexpr int LEAST_CHANGE = 40; // levels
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
        constexpr int LEAST_WIDTH = 4; // columns
        constexpr int STEEPEST = 30;   // levels from one to the next: the sheet's edge is steeper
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
        constexpr int AROUND = 4; // cells above and below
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
        constexpr int NEAR = 3; // levels
        return std::accumulate(levels.begin() + std::max(0, level - NEAR),
                               levels.begin() + std::min(256, level + NEAR + 1), 0);
    }

    // Paper, unless hardly any shows.
    static int main_ground(const std::array<int, 256> &levels)
    {
        constexpr int DARKEST_PAPER = 128; // level
        constexpr int LEAST_PAPER = 10;    // a tenth of the page
        const auto paper = std::max_element(levels.begin() + DARKEST_PAPER, levels.end());
        const bool isPaper = LEAST_PAPER * around(levels, int(paper - levels.begin())) >
                             std::accumulate(levels.begin(), levels.end(), 0);
        return int((isPaper ? paper : std::max_element(levels.begin(), levels.end())) - levels.begin());
    }

    // How many levels beside the ground's are frequent, too.
    int spread(const std::array<int, 256> &levels) const
    {
        constexpr int FREQUENT = 20; // a twentieth of the spots that have the ground's own level
        const int most = levels[size_t(ground_)];
        int reach = 0;
        while (reach < ground_ && ground_ + reach < 255 &&
               FREQUENT * std::max(levels[size_t(ground_ - reach)], levels[size_t(ground_ + reach)]) > most)
            ++reach;
        return reach;
    }

    // Whole lines first: the processor adds many of their bytes at once, and so few of them that 16 bits have room for the sum.
    static constexpr int LINES_AT_ONCE = 256;
    void add_lines(const CImage &page, int first, int end, int step, std::vector<int> &sums) const
    {
        std::vector<uint16_t> ofBytes(sums.size() * size_t(spot_ * step));
        for (int y = first; y < end; ++y) {
            const uint8_t *const line = page.GetLineAddress(y);
            for (size_t i = 0; i < ofBytes.size(); ++i)
                ofBytes[i] = uint16_t(ofBytes[i] + line[i]);
        }
        const uint16_t *pixel = ofBytes.data() + step / 2;
        for (int &sum : sums)
            for (int x = 0; x < spot_; ++x, pixel += step)
                sum += *pixel;
    }

    void read(CImage &page)
    {
        const int step = page.BitsPerPixel() / 8, across = columns_ * SPOTS;
        std::vector<int> sums(static_cast<size_t>(across));
        std::array<int, 256> levels{};
        for (int row = 0; row < rows_ * SPOTS; ++row) {
            std::fill(sums.begin(), sums.end(), 0);
            for (int y = row * spot_; y < (row + 1) * spot_; y += LINES_AT_ONCE)
                add_lines(page, y, std::min(y + LINES_AT_ONCE, (row + 1) * spot_), step, sums);
            for (int x = 0; x < across; ++x) {
                const auto level = uint8_t(sums[size_t(x)] / (spot_ * spot_));
                spots_[size_t(row * across + x)] = level;
                const size_t cell = size_t(row / SPOTS * columns_ + x / SPOTS);
                lightest_[cell] = std::max(lightest_[cell], level);
                darkest_[cell] = std::min(darkest_[cell], level);
                ++levels[level];
            }
        }
        find_ground(levels);
    }

    void find_ground(const std::array<int, 256> &levels)
    {
        constexpr int DARKER_THAN_PAPER = 216; // level
        constexpr int WIDEST_SPREAD = 15;      // per cent of the ground's level
        constexpr int ONE_GROUND = 4;          // a quarter of the spots
        ground_ = main_ground(levels);
        isPaper_ = ground_ > DARKER_THAN_PAPER;
        reach_ = std::min(ground_ * WIDEST_SPREAD / 100, spread(levels)) + even;
        if (ONE_GROUND * around(levels, ground_) < columns_ * rows_ * SPOTS * SPOTS)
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

} // namespace decomp
