// Exported entries of the box search, and reading pixels along a straight segment.

#include <algorithm>
#include <cstdlib>

#include "Ground/hand_out.h"
#include "IMG/image_calls.h"
#include "ImgProc/rules/box_search.h"
#include "imgproc.h"
#include "qvkit/kernels.h"

ZOVERR ImgSearchRect(CImage *image, const tagZOVLINE *horizontal, int32_t horizontalCount, const tagZOVLINE *vertical,
                     int32_t verticalCount, tagZOVBOX **boxes, int32_t *count, int32_t minHorizontal,
                     int32_t minVertical)
{
    return status_of([&] {
        CImage *bin = check(GetBinImg(image, BIN_ENHANCED));
        *boxes = nullptr;
        *count = 0;
        const BoxSearch search(image, bin, {horizontal, size_t(std::max(horizontalCount, 0))},
                               {vertical, size_t(std::max(verticalCount, 0))}, {minHorizontal, minVertical});
        hand_out(search.run(), boxes, count);
    });
}

int32_t ImgReadLine(CImage *image, int32_t x1, int32_t y1, int32_t x2, int32_t y2, uint8_t **pixels, int32_t *count)
{
    *pixels = nullptr;
    *count = 0;
    return success_of([&] {
        auto inside = [&](int x, int y) { return x >= 0 && y >= 0 && x < image->Width() && y < image->Height(); };
        if (!inside(x1, y1) || !inside(x2, y2) || image->BitsPerPixel() != 1 || (x1 == x2 && y1 == y2))
            throw ZOV_PARAMETER;
        const int width = std::abs(x2 - x1), height = std::abs(y2 - y1);
        const int steps = std::max(width, height), minor = std::min(width, height);
        const int dx = x2 > x1 ? 1 : -1, dy = y2 > y1 ? 1 : -1;
        const LockedPixels page(image);
        std::vector<uint8_t> line;
        int x = x1, y = y1, error = 0;
        auto read = [&] { line.push_back(page.line(y)[x / 8] & 0x80 >> x % 8 ? 255 : 0); };
        read();
        for (int i = 0; i < steps; ++i) {
            error += minor;
            const bool diagonal = error > steps / 2;
            error -= diagonal ? steps : 0;
            if (diagonal || width >= height)
                x += dx;
            if (diagonal || height > width)
                y += dy;
            read();
        }
        hand_out(line, pixels, count);
    });
}

void ReadCurve(const uint8_t *bits, int32_t stride, int32_t x, int32_t y, const int8_t *steps, int32_t count,
               uint8_t *out)
{
    ReadBitsAlong(bits, stride, x, y, steps, count, out);
}

void R2(LINE1 **lines, int32_t *count)
{
    *lines = nullptr;
    *count = 0;
}
