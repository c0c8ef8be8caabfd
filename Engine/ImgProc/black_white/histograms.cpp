// Histograms of an area, and the black pixels of its lines and columns.

#include <algorithm>
#include <array>

#include "IMG/grey.h"
#include "IMG/image_calls.h"
#include "ImgProc/black_white/line_counts.h"
#include "imgproc.h"
#include "qvkit/kernels.h"

namespace {

// One byte for each bit of a byte, the leftmost pixel in the first one.
constexpr std::array<uint64_t, 256> spread_bits()
{
    std::array<uint64_t, 256> table{};
    for (int byte = 0; byte < 256; ++byte)
        for (int bit = 0; bit < 8; ++bit)
            table[byte] |= uint64_t(byte >> (7 - bit) & 1) << (8 * bit);
    return table;
}

constexpr std::array<uint64_t, 256> BIT_BYTES = spread_bits();

RECT area_of(CImage *image, const RECT *rect)
{
    if (image->BitsPerPixel() != 1)
        throw ZOV_IMG_DEPTH;
    const RECT area = rect ? *rect : image->Bounds();
    check(image->RectValidate(&area));
    return area;
}

} // namespace

int32_t ImageHistogram(CImage *image, const RECT *rect, uint32_t *histogram)
{
    return success_of([&] {
        const int depth = image->BitsPerPixel();
        if (depth != 1 && depth != 4 && depth != 8 && depth != 24)
            throw ZOV_IMG_DEPTH;
        const LockedPixels pixels(image);
        check(image->RectValidate(rect));
        const int width = rect->right - rect->left, height = rect->bottom - rect->top;
        const int stride = int(pixels.stride);
        if (depth == 1) {
            const int64_t black = black_pixels(pixels, *rect);
            histogram[0] = uint32_t(RectArea(rect) - black);
            histogram[1] = uint32_t(black);
        } else {
            HistogramArea(histogram, pixels.bits, stride, rect->left, rect->top, width, height, depth, RED_WEIGHT,
                          GREEN_WEIGHT, BLUE_WEIGHT, image->GetPaletteAddress());
        }
    });
}

ZOVERR ImageLineHist(CImage *image, const RECT *rect, uint16_t *counts)
{
    return status_of([&] {
        const RECT area = area_of(image, rect);
        count_lines(LockedPixels(image), area, counts);
    });
}

// Eight columns are counted in the bytes of one word, which is emptied before a byte can overflow.
ZOVERR ImageRowHist(CImage *image, const RECT *rect, uint16_t *counts)
{
    return status_of([&] {
        const RECT area = area_of(image, rect);
        const LockedPixels pixels(image);
        const int firstByte = area.left / 8, bytes = (area.right + 7) / 8 - firstByte;
        std::vector<uint64_t> columns(bytes);
        std::vector<uint16_t> sums(size_t(bytes) * 8);
        for (int y = area.top; y < area.bottom;) {
            for (const int end = std::min(y + 255, area.bottom); y < end; ++y) {
                const uint8_t *line = pixels.line(y) + firstByte;
                for (int i = 0; i < bytes; ++i)
                    columns[i] += BIT_BYTES[line[i]];
            }
            for (size_t i = 0; i < sums.size(); ++i)
                sums[i] += uint16_t(columns[i / 8] >> (i % 8 * 8) & 255);
            std::fill(columns.begin(), columns.end(), 0);
        }
        std::copy_n(sums.begin() + area.left % 8, area.right - area.left, counts);
    });
}
