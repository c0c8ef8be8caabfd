// Cut into black and white, some of the dots stay and others take parts of the letters along. Blurred to the grey that they stand
// for, and lightened to the level of the paper, they are gone.
//
// A dot is darker than what lies to its left and right, above and below it; strokes go on in some direction. Where such pixels
// are many, and hardly any paper lies between them, there is a screen.
#include "ImgProc/overprint/grey_screens.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "IMG/likely_resolution.h"
#include "ImgProc/black_white/ink_blur.h"
#include "medians.h"
#include "qvkit/kernels.h"

namespace {

constexpr int CELL = 32; // pixels and lines

constexpr int APART = 150;    // of them are an inch: from the middle of a dot to the white beside it
constexpr int DARKER = 24;    // levels
constexpr int LEAST_DOTS = 5; // percent of the pixels; those of small print have more
constexpr int EVEN = 16;      // levels: how far paper without dots differs, in a coarse JPEG file, too
constexpr int MOST_EVEN = 15; // percent of the pixels; around small print a quarter
constexpr int FEW = 2, MANY = 8;

// Programs for screens name less than 100 dpi in their files, whatever made the pixels. Then the page seems wider than any sheet.
int true_resolution(const CImage &page, int named)
{
    constexpr int LEAST = 100, WIDEST = 17; // dpi, inches
    return plausible_resolution(named < LEAST && page.Width() > WIDEST * named ? 0 : named);
}

// The paper or tint beneath the print, in squares of some pixels.
class Ground {
public:
    Ground(const std::vector<uint8_t> &greys, int width, int height, int resolution)
        : columns_((width + SQUARE - 1) / SQUARE), levels_(size_t(columns_) * size_t((height + SQUARE - 1) / SQUARE))
    {
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                uint8_t &level = levels_[size_t(y / SQUARE * columns_ + x / SQUARE)];
                level = std::max(level, greys[size_t(y) * size_t(width) + size_t(x)]);
            }
        const int stroke = resolution / WIDEST_STROKE / SQUARE + 1;
        for (const int step : {1, columns_})
            slide<true>(stroke, step);
        for (const int step : {1, columns_}) // where a tint ends, the squares are dark to its last pixel
            slide<false>(stroke + 2, step);
        shift_ = columns_ + 1;
    }

    uint8_t at(int x, int y) const
    {
        return levels_[std::min(levels_.size() - 1, size_t(y / SQUARE * columns_ + x / SQUARE + shift_))];
    }

private:
    static constexpr int SQUARE = 4;         // pixels
    static constexpr int WIDEST_STROKE = 12; // of them are an inch

    // Each level becomes the highest of so many from there on, or the lowest up to there.
    template <bool HIGHEST>
    void slide(int count, int step)
    {
        const std::vector<uint8_t> before = levels_;
        const std::ptrdiff_t size = std::ptrdiff_t(before.size());
        for (int k = 1; k < count; ++k)
            for (std::ptrdiff_t i = std::ptrdiff_t(k) * step; i < size; ++i) {
                uint8_t &level = levels_[size_t(HIGHEST ? i - k * step : i)];
                level = HIGHEST ? std::max(level, before[size_t(i)]) : std::min(level, before[size_t(i - k * step)]);
            }
    }

    const int columns_;
    std::vector<uint8_t> levels_;
    int shift_ = 0;
};

// What a pixel is multiplied with, in 256ths, for each level of the ground that it lies on: a light tint becomes paper, a dark one,
// with white print on it, stays. Ink that is wider than letters is its own ground.
std::array<uint16_t, 256> gains_for(int paper)
{
    constexpr double LIGHT = 0.6, DARK = 0.4; // shares of the paper's level
    std::array<uint16_t, 256> gains{};
    for (int ground = 0; ground < 256; ++ground) {
        const double share = double(std::max(ground, 1)) / paper;
        const double wanted = DARK + (1 - DARK) * std::clamp((share - DARK) / (LIGHT - DARK), 0., 1.);
        gains[size_t(ground)] = uint16_t(share <= DARK ? 256 : 256 * wanted / share);
    }
    return gains;
}

// The paper is lighter than what is printed on it; dark panels are none.
int level_of_paper(const Screens &screens, const Ground &ground, int width, int height)
{
    std::vector<uint8_t> tints, others;
    for (int y = CELL / 2; y < height; y += CELL)
        for (int x = CELL / 2; x < width; x += CELL)
            (screens.reaches(x / CELL, y / CELL) ? tints : others).push_back(ground.at(x, y));
    const uint8_t tint = median(std::move(tints));
    std::erase_if(others, [=](uint8_t level) { return level < tint; });
    return std::max<int>(1, others.size() < 10 ? tint : median(std::move(others)));
}

} // namespace

Screens::Screens(CImage *page)
    : page_(page), colour_(page->BitsPerPixel() == 24),
      apart_(std::max(1, true_resolution(*page, std::max(page->XRes(), page->YRes())) / APART)),
      columns_(page->Width() / CELL), rows_(page->Height() / CELL), dotted_(size_t(columns_) * size_t(rows_))
{
    look_at_lines(FEW);
    if (any())
        look_at_lines(MANY);
}

bool Screens::any() const
{
    constexpr int LEAST = 20; // cells
    int count = 0;
    for (int row = 0; row < rows_; ++row)
        for (int column = 0; column < columns_; ++column)
            count += is_screen(column, row);
    return count >= LEAST;
}

template <class Is>
int Screens::near(int column, int row, int reach, Is is) const
{
    int count = 0;
    for (int y = std::max(0, row - reach); y <= std::min(rows_ - 1, row + reach); ++y)
        for (int x = std::max(0, column - reach); x <= std::min(columns_ - 1, column + reach); ++x)
            count += is(x, y);
    return count;
}

bool Screens::is_screen(int column, int row) const
{
    return near(column, row, 1, [this](int x, int y) { return dotted_[size_t(y * columns_ + x)]; }) >= 5;
}

const uint8_t *Screens::line(int y, std::vector<uint8_t> &grey) const
{
    const uint8_t *const line = page_.line(std::clamp(y, 0, page_.height - 1));
    if (!colour_)
        return line;
    grey.resize(size_t(page_.width));
    RgbToGrayLine(line, grey.data(), page_.width, 77, 150, 29);
    return grey.data();
}

// So many of each row of cells.
void Screens::look_at_lines(int count)
{
    std::vector<uint8_t> greys[3];
    std::vector<uint8_t> dots(size_t(columns_ * CELL) + 1), even(dots.size());
    const auto sum_of = [](const std::vector<uint8_t> &marks, size_t column) {
        return std::accumulate(&marks[column * CELL], &marks[column * CELL] + CELL, 0);
    };
    for (int row = 0; row < rows_; ++row) {
        std::vector<int> dotCounts(size_t(columns_) + 1), evenCounts(dotCounts.size());
        for (int i = 0; i < count; ++i) {
            const int y = row * CELL + i * CELL / count + i % 2;
            mark(line(y - apart_, greys[0]), line(y, greys[1]), line(y + apart_, greys[2]), dots.data(), even.data());
            for (size_t column = 0; column < size_t(columns_); ++column) {
                dotCounts[column] += sum_of(dots, column);
                evenCounts[column] += sum_of(even, column);
            }
        }
        for (size_t column = 0; column < size_t(columns_); ++column)
            dotted_[size_t(row * columns_) + column] = 100 * dotCounts[column] >= LEAST_DOTS * CELL * count &&
                                                       100 * evenCounts[column] <= MOST_EVEN * CELL * count;
    }
}

void Screens::mark(const uint8_t *above, const uint8_t *line, const uint8_t *below, uint8_t *__restrict dots,
                   uint8_t *__restrict even) const
{
    const uint8_t *const left = line - apart_, *const right = line + apart_;
    for (int x = apart_, end = std::min(columns_ * CELL, page_.width - apart_); x < end; ++x) {
        const uint8_t least = std::min(std::min(left[x], right[x]), std::min(above[x], below[x]));
        const uint8_t most = std::max(std::max(left[x], right[x]), std::max(above[x], below[x]));
        dots[x] = uint8_t(std::max(least, line[x]) - line[x]) >= DARKER;
        even[x] = uint8_t(std::max(most, line[x]) - std::min(least, line[x])) <= EVEN;
    }
}

bool Screens::reaches(int column, int row) const
{
    return near(column, row, 2, [this](int x, int y) { return is_screen(x, y); }) > 0;
}

void Screens::clear_from(CImage &greys) const
{
    constexpr double SPREADS = 210; // are an inch
    constexpr int GRAIN = 6;        // levels
    const LockedPixels to(&greys);
    const int resolution = true_resolution(greys, greys.XRes());
    const std::vector<uint8_t> blurred = blur_grey(to, greys.Bounds(), resolution / SPREADS);
    const Ground ground(blurred, to.width, to.height, resolution);
    const int paper = level_of_paper(*this, ground, to.width, to.height);
    const std::array<uint16_t, 256> gains = gains_for(paper);
    const int white = paper - GRAIN;
    for (int top = 0; top < to.height; top += CELL)
        for (int left = 0; left < to.width; left += CELL) {
            if (!reaches(left / CELL, top / CELL))
                continue;
            // Paper shows between the dots of a pale tint, too. Beside others it tells where print stays sharp.
            const int pale = near(left / CELL, top / CELL, 2, [&](int x, int y) {
                return is_screen(x, y) && ground.at(x * CELL + CELL / 2, y * CELL + CELL / 2) >= white;
            });
            for (int y = top; y < std::min(top + CELL, to.height); ++y)
                for (int x = left; x < std::min(left + CELL, to.width); ++x)
                    if (const uint8_t level = ground.at(x, y); pale || level < white)
                        to.line(y)[x] = uint8_t(
                            std::min(paper, blurred[size_t(y) * size_t(to.width) + size_t(x)] * gains[level] / 256));
        }
}
