// Histograms of an area, and the black pixels of its lines and columns.

#include <algorithm>
#include <array>
#include <cstdlib>
#include <utility>

#include "IMG/grey.h"
#include "IMG/image_calls.h"
#include "ImgProc/black_white/line_counts.h"
#include "bit_words.h"
#include "imgproc.h"
#include "qvkit/kernels.h"

namespace {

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

// The counts of 64 columns lie across some words, one for each binary digit, so that a row is added to all of them at once.
ZOVERR ImageRowHist(CImage *image, const RECT *rect, uint16_t *counts)
{
    return status_of([&] {
        const RECT area = area_of(image, rect);
        const LockedPixels pixels(image);
        for (int left = area.left; left < area.right; left = left / 64 * 64 + 64) {
            const int word = left / 64 * 64, right = std::min(word + 64, int(area.right));
            const uint64_t within = first_bits(right - word) & ~first_bits(left - word);
            const int bytes = std::min(8, std::abs(int(pixels.stride)) - word / 8);
            std::array<uint64_t, 16> digits{};
            const uint8_t *line = pixels.line(area.top) + word / 8;
            for (int y = area.top; y < area.bottom; ++y, line += pixels.stride) {
                uint64_t carry = (bytes == 8 ? load_word(line) : load_word(line, bytes)) & within;
                for (size_t digit = 0; carry && digit < digits.size(); ++digit)
                    carry &= std::exchange(digits[digit], digits[digit] ^ carry);
            }
            std::fill(counts + (left - area.left), counts + (right - area.left), uint16_t{0});
            for (size_t digit = 0; digit < digits.size(); ++digit)
                if (digits[digit])
                    for (int x = left; x < right; ++x)
                        counts[x - area.left] |= uint16_t((digits[digit] >> (63 - (x - word)) & 1) << digit);
        }
    });
}
