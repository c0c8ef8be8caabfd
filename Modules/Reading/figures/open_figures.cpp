// The white inside a 5 leads out on the upper right and on the lower left, and that inside a 0 from its head to its foot. A 6 or
// a 9 has a stroke in the way. Only broad ways count: worn strokes have narrow gaps.
#include <algorithm>
#include <cmath>

#include "chr.h"
#include "figures/figures.h"
#include "print/zones.h"

namespace reading {
namespace {

constexpr int LEAST_HEIGHT = 12; // pixels
constexpr int WIDEST = 85;       // hundredths of the height; wider ones are two figures
constexpr Box PICTURE{0, 0, 24, 36};

// Of the page's shades, between their pixels; black or white where it has none. The place is one of the black-and-white page.
float shade_at(const PageToRead &page, float x, float y)
{
    const bool hasShades = !page.shades.empty();
    const Box all = hasShades ? page.shades.page() : Box{0, 0, page.bits.width(), page.bits.height()};
    const auto pixel = [&](float column, float row) {
        const int px = std::clamp(int(column), 0, all.right - 1), py = std::clamp(int(row), 0, all.bottom - 1);
        return float(hasShades ? page.shades.line(py)[px] : page.bits.is_black(px, py) ? 0 : 255);
    };
    const float by = hasShades ? page.shades.enlarged() : 1;
    x = x / by - 0.5f, y = y / by - 0.5f;
    const float left = std::floor(x), top = std::floor(y);
    return std::lerp(std::lerp(pixel(left, top), pixel(left + 1, top), x - left),
                     std::lerp(pixel(left, top + 1), pixel(left + 1, top + 1), x - left), y - top);
}

// The darkest shade that still is white.
float white_of(const PageToRead &page, const Box &figure)
{
    constexpr int AROUND = 4;       // pixels
    constexpr float GREYEST = 0.2f; // of the way from paper to ink
    const Box area = common({figure.left - AROUND, figure.top - AROUND, figure.right + AROUND, figure.bottom + AROUND},
                            {0, 0, page.bits.width(), page.bits.height()});
    float sums[2]{}, counts[2]{}; // of paper and ink
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x) {
            const bool black = page.bits.is_black(x, y);
            sums[black] += shade_at(page, float(x) + 0.5f, float(y) + 0.5f);
            ++counts[black];
        }
    return std::lerp(sums[0] / std::max(1.f, counts[0]), sums[1] / std::max(1.f, counts[1]), GREYEST);
}

// Its white, but for what lies beside ink: so only broad ways are left.
Bitmap white_inside(const PageToRead &page, const Box &figure)
{
    const float white = white_of(page, figure);
    const float width = float(figure.width()) / float(PICTURE.right);
    const float height = float(figure.height()) / float(PICTURE.bottom);
    Bitmap inside(PICTURE.right, PICTURE.bottom);
    for (int y = 0; y < PICTURE.bottom; ++y)
        inside.line(y)[0] = ~uint64_t(0) << (64 - PICTURE.right);
    for (int y = 0; y < PICTURE.bottom; ++y)
        for (int x = 0; x < PICTURE.right; ++x) {
            if (shade_at(page, float(figure.left) + (float(x) + 0.5f) * width,
                         float(figure.top) + (float(y) + 0.5f) * height) >= white)
                continue;
            const uint64_t ink = uint64_t(1) << (63 - x);
            for (int row = std::max(0, y - 1); row < std::min(y + 2, PICTURE.bottom); ++row)
                inside.line(row)[0] &= ~(ink << 1 | ink | ink >> 1);
        }
    return inside;
}

// 5 or 0 where the white tells one of them.
char16_t told_by(const Bitmap &white)
{
    const auto leads = [&](int (Box::*across)() const, const Box &area) {
        return std::ranges::any_of(find_ink(white, area).blobs,
                                   [&](const Blob &way) { return (way.box.*across)() == (area.*across)(); });
    };
    const bool upperLeft = leads(&Box::width, {0, 4, 12, 16}), upperRight = leads(&Box::width, {12, 4, 24, 16});
    const bool lowerLeft = leads(&Box::width, {0, 20, 12, 32}), lowerRight = leads(&Box::width, {12, 20, 24, 32});
    const bool through = leads(&Box::height, {7, 8, 17, 28});
    if (upperLeft || lowerRight || upperRight != lowerLeft || upperRight == through)
        return 0;
    return through ? u'0' : u'5';
}

bool takes(const std::string &allowed, char16_t figure)
{
    return allowed.empty() || allowed.find(char(figure)) != std::string::npos;
}

} // namespace

void read_open_figures(const PageToRead &page, std::vector<ReadZone> &zones)
{
    const Box all{0, 0, page.bits.width(), page.bits.height()};
    for (size_t i = 0; i < zones.size(); ++i)
        for (ReadLine &line : zones[i].lines)
            for (ReadLetter &letter : line) {
                const Box &box = letter.box;
                const bool isEight = letter.code == U2I(u'8');
                if ((!isEight && letter.code != U2I(u'6') && letter.code != U2I(u'9')) || box.height() < LEAST_HEIGHT ||
                    100 * box.width() > WIDEST * box.height() || common(box, all) != box)
                    continue;
                const char16_t figure = told_by(white_inside(page, box));
                // The bar of an eight is short, and fades.
                if (figure && !(isEight && figure == u'0') && takes(page.jobs[i].allowed, figure))
                    letter.code = U2I(figure);
            }
}

} // namespace reading
