// From 24 bits to a palette.

#include "IMG/areas/palette_reduction.h"

#include <cstring>
#include <memory>
#include <vector>

#include "Ground/stop_point.h"
#include "IMG/grey.h"
#include "imgapi.h"
#include "qvkit/kernels.h"
#include "zovcore.h"

namespace {

// The colours met so far, found by hashing.
class ColorTable {
public:
    static constexpr int SIZE = 256;

    ColorTable() { std::fill_n(colors_, SIZE, NONE); }

    // -1 when there is no room for another colour.
    int index(const uint8_t *rgb)
    {
        const uint32_t color = rgb[0] | rgb[1] << 8 | rgb[2] << 16;
        int place = rgb[0] ^ rgb[1] ^ rgb[2];
        for (int tried = 0; tried < SIZE; ++tried, place = (place + 1) % SIZE) {
            if (colors_[place] == color)
                return place;
            if (colors_[place] == NONE) {
                colors_[place] = color;
                return place;
            }
        }
        return -1;
    }

    // Lists the colours without gaps and tells the place in this list for each index; answers their number.
    int list(uint8_t *palette, uint8_t *places) const
    {
        int count = 0;
        for (int index = 0; index < SIZE; ++index) {
            if (colors_[index] == NONE)
                continue;
            places[index] = uint8_t(count++);
            for (int i = 0; i < 3; ++i)
                *palette++ = uint8_t(colors_[index] >> 8 * i);
        }
        return count;
    }

private:
    static constexpr uint32_t NONE = ~0u;
    uint32_t colors_[SIZE];
};

// The number of colours, or 0 when there are too many.
int32_t keep_colors(CImage &out, const CImage &image, uint8_t *palette)
{
    ColorTable colors;
    for (int32_t y = 0; y < image.Height(); ++y) {
        const uint8_t *rgb = image.GetLineAddress(y);
        uint8_t *index = out.GetLineAddress(y);
        int last = -1;
        for (int32_t x = 0; x < image.Width(); ++x, rgb += 3) {
            if (last < 0 || std::memcmp(rgb, rgb - 3, 3) != 0)
                last = colors.index(rgb);
            if (last < 0)
                return 0;
            index[x] = uint8_t(last);
        }
    }
    uint8_t places[ColorTable::SIZE] = {};
    const int count = colors.list(palette, places);
    for (int32_t y = 0; y < out.Height(); ++y)
        LutLine8(out.GetLineAddress(y), out.GetLineAddress(y), out.Width(), places);
    return count;
}

int32_t merge_colors(CImage &out, const CImage &image, uint8_t *palette)
{
    constexpr size_t MAP_CELLS = 65536;
    struct Free {
        void operator()(uint16_t *map) const { ZovMemFree(map); }
    };
    uint8_t red[256], green[256], blue[256];
    const std::unique_ptr<uint16_t, Free> map(QuantizeColors(
        image.GetLineAddress(0), image.BytesPerLine(), image.Width(), image.Height(), red, green, blue, 256, palette));
    if (!map)
        return SetImgErrorCode(ZOV_NO_MEMORY);
    std::fill_n(map.get(), MAP_CELLS, 0);
    for (int32_t y = 0; y < image.Height(); ++y) {
        stop_point();
        MapColorsToPalette(image.GetLineAddress(y), image.BytesPerLine(), image.Width(), out.GetLineAddress(y),
                           out.BytesPerLine(), map.get());
    }
    return 256;
}

} // namespace

int32_t reduce_to_palette(CImage &out, CImage &image)
{
    uint8_t palette[PALETTE_BYTES] = {};
    BitmapLock imageLock(&image);
    if (!imageLock || !out.Create(image.Size(), image.Resolution(), 8))
        return 0;
    BitmapLock lock(&out);
    if (!lock)
        return 0;
    int32_t count = keep_colors(out, image, palette);
    if (!count)
        count = merge_colors(out, image, palette);
    return count && out.SetPalette(palette) ? count : 0;
}
