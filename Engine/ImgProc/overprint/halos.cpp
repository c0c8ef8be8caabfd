#include "ImgProc/overprint/halos.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <vector>

#include "IMG/grey.h"
#include "IMG/image_calls.h"
#include "IMG/likely_resolution.h"
#include "medians.h"
#include "qvkit/kernels.h"

namespace {

constexpr int RIM = 4;  // pixels: it is no wider
constexpr int INK = 60; // per cent of the paper's level, at most

int part_of(int level, int percent) { return level * percent / 100; }

// What stands behind ink on a line of the page: a rim, or paper as light as farther away.
struct EndsOfInk {
    int all = 0, light = 0;

    void look_at(const uint8_t *line, int width)
    {
        constexpr int FAR = 2 * RIM, FAR_END = 3 * RIM;
        constexpr int LIGHTER = 105, EVEN = 3; // per cent
        for (int x = 1; x + FAR_END < width; ++x) {
            if (line[x - 1] >= line[x] || line[x - 1] >= part_of(255, INK))
                continue;
            const auto [least, most] = std::minmax_element(line + x + FAR, line + x + FAR_END);
            const int paper = *most;
            if (paper - *least > part_of(paper, EVEN) + 1 || line[x - 1] >= part_of(paper, INK) ||
                line[x] < part_of(paper, INK))
                continue;
            ++all;
            light += *std::max_element(line + x, line + x + RIM) > part_of(paper, LIGHTER) + 1;
        }
    }
};

// The level of the paper in squares, as most of their pixels have it. 255 where there is something else, or light print.
class PaperLevels {
public:
    PaperLevels(const BitmapView &page, int side)
        : side_(side), columns_((page.width + side - 1) / side), rows_((page.height + side - 1) / side)
    {
        constexpr int DARKEST = 80; // per cent of the usual paper
        for (int row = 0; row < rows_; ++row)
            for (int column = 0; column < columns_; ++column)
                levels_.push_back(most_frequent(page, column * side, row * side));
        const int usual = median(levels_);
        for (int row = 0; row < rows_; ++row)
            for (int column = 0; column < columns_; ++column)
                if (int &level = levels_[size_t(row * columns_ + column)];
                    level < part_of(usual, DARKEST) || has_light_print(page, column * side, row * side, level))
                    level = 255;
    }
    int at(int x, int y) const { return levels_[size_t(y / side_ * columns_ + x / side_)]; }

private:
    int most_frequent(const BitmapView &page, int left, int top) const
    {
        constexpr int STEP = 2, NEAR = 2; // lines; levels to either side
        std::array<int, 256 + 2 * NEAR> counts{};
        for (int y = std::max(0, top - side_ / 2); y < std::min(page.height, top + side_ + side_ / 2); y += STEP)
            for (int x = std::max(0, left - side_ / 2); x < std::min(page.width, left + side_ + side_ / 2); ++x)
                ++counts[size_t(page.line(y)[x] + NEAR)];
        int level = 0, most = 0;
        for (int i = 0; i < 256; ++i) {
            int count = 0;
            for (int k = 0; k <= 2 * NEAR; ++k)
                count += counts[size_t(i + k)];
            if (count > most)
                most = count, level = i;
        }
        return level;
    }

    // Sharpening makes ink darker by as much as it makes the rim lighter, so that the ink of dark print outweighs its rim.
    bool has_light_print(const BitmapView &page, int left, int top, int paper) const
    {
        constexpr int AROUND = 2 * RIM, STEP = 2; // pixels, lines
        constexpr int NOISE = 5, LEAST = 1;       // per cent: of a pixel, and of all on average
        const int noise = part_of(paper, NOISE);
        int64_t lighter = 0, all = 0;
        for (int y = std::max(0, top - AROUND); y < std::min(page.height, top + side_ + AROUND); y += STEP)
            for (int x = std::max(0, left - AROUND); x < std::min(page.width, left + side_ + AROUND); ++x) {
                const int more = page.line(y)[x] - paper;
                lighter += std::abs(more) > noise ? more : 0;
                all += paper;
            }
        return 100 * lighter > LEAST * all;
    }

    const int side_, columns_, rows_;
    std::vector<int> levels_;
};

} // namespace

bool has_halos(CImage *page)
{
    constexpr int APART = 16;            // lines
    constexpr int FEWEST = 50, PART = 4; // ends of ink: a quarter of them
    const LockedPixels pixels(page);
    const bool colour = page->BitsPerPixel() == 24;
    std::vector<uint8_t> grey(colour ? size_t(pixels.width) : 0);
    EndsOfInk ends;
    for (int y = 0; y < pixels.height; y += APART) {
        const uint8_t *line = pixels.line(y);
        if (colour) {
            RgbToGrayLine(line, grey.data(), pixels.width, RED_WEIGHT, GREEN_WEIGHT, BLUE_WEIGHT);
            line = grey.data();
        }
        ends.look_at(line, pixels.width);
    }
    return ends.all >= FEWEST && PART * ends.light > ends.all;
}

void clear_halos(CImage &greys)
{
    constexpr int PER_INCH = 4; // squares
    const LockedPixels page(&greys);
    const PaperLevels paper(page, std::max(4 * RIM, plausible_resolution(greys.XRes()) / PER_INCH));
    for (int y = 0; y < page.height; ++y) {
        uint8_t *const line = page.line(y);
        for (int x = 0; x < page.width; ++x)
            line[x] = uint8_t(std::min<int>(line[x], paper.at(x, y)));
    }
}
