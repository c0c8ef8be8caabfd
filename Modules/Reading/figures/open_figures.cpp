// The white inside a 5 leads out on the upper right and on the lower left, and that inside a 0 from its head to its foot. A 6 or
// a 9 has a stroke in the way. Only broad ways count: worn strokes have narrow gaps.
#include "figures/open_figures.h"

#include <algorithm>
#include <cmath>

namespace reading {
namespace {

constexpr Box PICTURE{0, 0, 24, 36};

// Its white, but for what lies beside ink: so only broad ways are left.
Bitmap white_inside(const PageShades &shades, const Box &figure)
{
    constexpr float GREYEST = 0.2f; // white: of the way from paper to ink
    const float white = std::lerp(shades.paper(), shades.ink(), GREYEST);
    const float width = float(figure.width()) / float(PICTURE.right);
    const float height = float(figure.height()) / float(PICTURE.bottom);
    Bitmap inside(PICTURE.right, PICTURE.bottom);
    for (int y = 0; y < PICTURE.bottom; ++y)
        inside.line(y)[0] = ~uint64_t(0) << (64 - PICTURE.right);
    for (int y = 0; y < PICTURE.bottom; ++y)
        for (int x = 0; x < PICTURE.right; ++x) {
            if (shades.at(float(figure.left) + (float(x) + 0.5f) * width,
                          float(figure.top) + (float(y) + 0.5f) * height) >= white)
                continue;
            const uint64_t ink = uint64_t(1) << (63 - x);
            for (int row = std::max(0, y - 1); row < std::min(y + 2, PICTURE.bottom); ++row)
                inside.line(row)[0] &= ~(ink << 1 | ink | ink >> 1);
        }
    return inside;
}

// 5 or 0 where the white tells one of them.
std::optional<size_t> told_by(const Bitmap &white)
{
    const auto leads = [&](int (Box::*across)() const, const Box &area) {
        return std::ranges::any_of(find_ink(white, area).blobs,
                                   [&](const Blob &way) { return (way.box.*across)() == (area.*across)(); });
    };
    const bool upperLeft = leads(&Box::width, {0, 4, 12, 16}), upperRight = leads(&Box::width, {12, 4, 24, 16});
    const bool lowerLeft = leads(&Box::width, {0, 20, 12, 32}), lowerRight = leads(&Box::width, {12, 20, 24, 32});
    const bool through = leads(&Box::height, {7, 8, 17, 28});
    if (upperLeft || lowerRight || upperRight != lowerLeft || upperRight == through)
        return std::nullopt;
    return through ? 0 : 5;
}

} // namespace

std::optional<size_t> open_figure(const PageToRead &page, const Box &figure)
{
    constexpr int WIDEST = 85; // hundredths of the height; wider ones are two figures
    return 100 * figure.width() > WIDEST * figure.height()
               ? std::nullopt
               : told_by(white_inside(PageShades(page.bits, page.shades, figure), figure));
}

} // namespace reading
