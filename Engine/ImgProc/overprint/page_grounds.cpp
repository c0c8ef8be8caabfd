#include "ImgProc/overprint/page_grounds.h"

#include <algorithm>
#include <numeric>

#include "IMG/grey.h"
#include "IMG/image_calls.h"
#include "IMG/likely_resolution.h"
#include "medians.h"
#include "qvkit/kernels.h"

namespace {

using Levels = PageGrounds::Levels;

template <class Choose>
Levels among_neighbours(const Levels &levels, int columns, int rows, int reach, Choose choose)
{
    Levels across(levels);
    for (int y = 0; y < rows; ++y) {
        const uint8_t *const from = &levels[size_t(y * columns)];
        uint8_t *const to = &across[size_t(y * columns)];
        for (int k = 1; k <= std::min(reach, columns); ++k) {
            for (int x = k; x < columns; ++x)
                to[x] = choose(to[x], from[x - k]);
            for (int x = 0; x < columns - k; ++x)
                to[x] = choose(to[x], from[x + k]);
        }
    }
    Levels all(across);
    for (int y = 0; y < rows; ++y)
        for (int v = std::max(0, y - reach); v < std::min(rows, y + reach + 1); ++v)
            for (int x = 0; x < columns; ++x) {
                uint8_t &level = all[size_t(y * columns + x)];
                level = choose(level, across[size_t(v * columns + x)]);
            }
    return all;
}

// Without `__restrict` a compiler takes one pixel at a time.
void take_line(const uint8_t *__restrict line, size_t width, uint8_t *__restrict most, uint8_t *__restrict least)
{
    for (size_t x = 0; x < width; ++x) {
        most[x] = std::max(most[x], line[x]);
        least[x] = std::min(least[x], line[x]);
    }
}

// `std::max_element` keeps the place, too, and so jumps at each pixel.
template <class Choose>
uint8_t choose_one(const uint8_t *from, int count, Choose choose)
{
    return std::accumulate(from + 1, from + count, *from, choose);
}

const auto lighter = [](uint8_t a, uint8_t b) { return std::max(a, b); };
const auto darker = [](uint8_t a, uint8_t b) { return std::min(a, b); };

} // namespace

int square_size(const CImage &page)
{
    constexpr int SMALLEST = 4;
    return std::max(SMALLEST, plausible_resolution(page.XRes()) / PageGrounds::PER_INCH);
}

PageGrounds::PageGrounds(CImage *page)
{
    constexpr int STROKE = 1; // squares to either side that print covers
    constexpr int PRINT = 50; // per cent
    const int size = square_size(*page);
    all_ = {0, 0, page->Width() / size, page->Height() / size};
    const Levels darkest = look_at(page, size);
    levels_ = darkest_near(lightest_near(levels_, STROKE), STROKE);
    lightest_ = std::max<int>(1, value_at(levels_, levels_.size() * 9 / 10)); // beside a turned sheet there is white
    const Levels paper = paper_around();
    shares_.resize(levels_.size());
    print_.resize(levels_.size());
    for (size_t i = 0; i < levels_.size(); ++i) {
        shares_[i] = uint8_t(std::min(PAPER, PAPER * levels_[i] / std::max<int>(1, paper[i])));
        print_[i] = PAPER * darkest[i] < PRINT * paper[i];
        ++counts_[shares_[i]];
    }
}

// The lightest pixel of each square becomes its level, and the darkest ones are answered.
Levels PageGrounds::look_at(CImage *page, int size)
{
    constexpr int LINES = 3; // of a square that are looked at
    const LockedPixels pixels(page);
    const bool colour = page->BitsPerPixel() == 24;
    const int columns = all_.right, step = std::max(1, size / LINES);
    Levels grey(colour ? size_t(pixels.width) : 0), most(size_t(columns * size)), least(most.size()), darkest;
    for (int row = 0; row < all_.bottom; ++row) {
        std::fill(most.begin(), most.end(), 0);
        std::fill(least.begin(), least.end(), 255);
        for (int y = row * size; y < (row + 1) * size; y += step) {
            const uint8_t *line = pixels.line(y);
            if (colour) {
                RgbToGrayLine(line, grey.data(), pixels.width, RED_WEIGHT, GREEN_WEIGHT, BLUE_WEIGHT);
                line = grey.data();
            }
            take_line(line, most.size(), most.data(), least.data());
        }
        for (auto first = 0; first < columns * size; first += size) {
            levels_.push_back(choose_one(&most[size_t(first)], size, lighter));
            darkest.push_back(choose_one(&least[size_t(first)], size, darker));
        }
    }
    return darkest;
}

// The lightest level within some three quarters of an inch. It changes slowly, so large squares are enough.
Levels PageGrounds::paper_around() const
{
    constexpr int LARGE = 8, AROUND = 3; // squares to a large one; large ones to either side
    const int columns = (all_.right + LARGE - 1) / LARGE, rows = (all_.bottom + LARGE - 1) / LARGE;
    Levels large(size_t(columns * rows)), paper(levels_.size());
    const auto each = [&](auto use) {
        for (int y = 0; y < all_.bottom; ++y)
            for (int x = 0; x < all_.right; ++x)
                use(at(x, y), size_t(y / LARGE * columns + x / LARGE));
    };
    each([&](size_t i, size_t in) { large[in] = std::max(large[in], levels_[i]); });
    for (uint8_t &level : large)
        level = uint8_t(std::min<int>(level, lightest_));
    large = among_neighbours(large, columns, rows, AROUND, lighter);
    each([&](size_t i, size_t in) { paper[i] = large[in]; });
    return paper;
}

// The middle of a large panel has no paper around it, so the page's counts as well.
bool PageGrounds::has_shade(int shade, int x, int y) const
{
    const auto is_near = [=](int share) { return std::abs(share - shade) <= SAME_SHADE; };
    return is_near(share(x, y)) || is_near(share_of_page(x, y));
}

int PageGrounds::count(int share, int reach) const
{
    return std::accumulate(&counts_[size_t(std::max(0, share - reach))],
                           &counts_[size_t(std::min(share + reach, PAPER))] + 1, 0);
}

Levels PageGrounds::lightest_near(const Levels &levels, int reach) const
{
    return among_neighbours(levels, all_.right, all_.bottom, reach, lighter);
}

Levels PageGrounds::darkest_near(const Levels &levels, int reach) const
{
    return among_neighbours(levels, all_.right, all_.bottom, reach, darker);
}
