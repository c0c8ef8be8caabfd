#include "pale_ink.h"

#include <algorithm>

namespace zones {
namespace {

// The paper is the brightest shade of a window that is larger than a field, which may be filled.
PixPtr pale_ink(Pix *greys, int resolution)
{
    constexpr float WINDOW = 0.15f; // inches; three of them each way are seen
    constexpr int INK = 80;         // per cent of the paper's level
    const int width = pixGetWidth(greys), height = pixGetHeight(greys),
              side = std::clamp(int(WINDOW * float(resolution)), 1, std::min(width, height));
    const PixPtr smooth =
                     width > 2 && height > 2 ? made(pixBlockconvGray(greys, nullptr, 1, 1)) : made(pixClone(greys)),
                 blocks = made(pixScaleGrayMinMax(smooth.get(), side, side, L_CHOOSE_MAX)),
                 paper = made(pixDilateGray(blocks.get(), 3, 3));
    const int columns = pixGetWidth(paper.get()), rows = pixGetHeight(paper.get());
    PixPtr ink = made(pixCreate(width, height, 1));
    for (int y = 0; y < height; ++y) {
        const uint32_t *from = pixGetData(greys) + size_t(y) * size_t(pixGetWpl(greys)),
                       *light = pixGetData(paper.get()) +
                                size_t(std::min(y / side, rows - 1)) * size_t(pixGetWpl(paper.get()));
        uint32_t *to = pixGetData(ink.get()) + size_t(y) * size_t(pixGetWpl(ink.get()));
        for (int x = 0; x < width; ++x)
            if (100 * int(GET_DATA_BYTE(from, x)) < INK * int(GET_DATA_BYTE(light, std::min(x / side, columns - 1))))
                SET_DATA_BIT(to, x);
    }
    return ink;
}

} // namespace

Zone pale_twin(const Zone &zone)
{
    const PixPtr greys = zone.greys ? zone.greys() : nullptr;
    return {greys ? pale_ink(greys.get(), zone.resolution) : nullptr, zone.resolution, zone.fillingMethod,
            zone.enlarged, zone.index};
}

} // namespace zones
