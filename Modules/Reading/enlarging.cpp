// New pixels lie on cubic curves through the four nearest old ones. Straight lines between them would blur letters that a
// coarse scan has blurred already: at 100 dpi that costs one misread letter in nine.
#include "enlarging.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <vector>

namespace reading {
namespace {

constexpr int TAPS = 4;

// How much each of the old pixels from `first` on gives to a new one.
struct Taps {
    int first;
    std::array<float, TAPS> weights;
};

float weight(float distance)
{
    constexpr float CURVE = 0.75f; // 0.5 is usual; more takes back some of the scanner's blur
    const float x = std::abs(distance);
    return x < 1 ? ((2 - CURVE) * x - (3 - CURVE)) * x * x + 1
                 : ((5 * CURVE - CURVE * x) * x - 8 * CURVE) * x + 4 * CURVE;
}

std::vector<Taps> taps(int count, float factor)
{
    std::vector<Taps> all(static_cast<size_t>(count));
    for (int i = 0; i < count; ++i) {
        const float place = (float(i) + 0.5f) / factor - 0.5f, before = std::floor(place);
        all[size_t(i)].first = int(before) - 1;
        for (int tap = 0; tap < TAPS; ++tap)
            all[size_t(i)].weights[size_t(tap)] = weight(place - before + 1 - float(tap));
    }
    return all;
}

// Each row as wide as the new picture.
std::vector<float> widen(Pix *grey, int width, float factor)
{
    const int oldWidth = pixGetWidth(grey), height = pixGetHeight(grey);
    const std::vector<Taps> columns = taps(width, factor);
    std::vector<float> row(size_t(oldWidth + 2 * TAPS)), rows(size_t(width) * size_t(height));
    float *next = rows.data();
    for (int y = 0; y < height; ++y) {
        const l_uint32 *line = pixGetData(grey) + ptrdiff_t(y) * pixGetWpl(grey);
        for (int x = -TAPS; x < oldWidth + TAPS; ++x)
            row[size_t(x + TAPS)] = float(GET_DATA_BYTE(line, std::clamp(x, 0, oldWidth - 1)));
        for (const Taps &column : columns) {
            const float *old = &row[size_t(column.first + TAPS)];
            const auto &w = column.weights;
            *next++ = w[0] * old[0] + w[1] * old[1] + w[2] * old[2] + w[3] * old[3];
        }
    }
    return rows;
}

} // namespace

PixPtr enlarge(Pix *grey, float factor)
{
    const int height = pixGetHeight(grey), width = int(float(pixGetWidth(grey)) * factor);
    const std::vector<float> rows = widen(grey, width, factor);
    PixPtr large = made(pixCreate(width, int(float(height) * factor), 8));
    uint8_t *line = reinterpret_cast<uint8_t *>(pixGetData(large.get()));
    for (const Taps &row : taps(pixGetHeight(large.get()), factor)) {
        const auto old = [&](int tap) {
            return &rows[size_t(std::clamp(row.first + tap, 0, height - 1)) * size_t(width)];
        };
        const float *a = old(0), *b = old(1), *c = old(2), *d = old(3);
        const auto w = row.weights;
        for (int x = 0; x < width; ++x)
            line[x] = uint8_t(std::clamp(w[0] * a[x] + w[1] * b[x] + w[2] * c[x] + w[3] * d[x] + 0.5f, 0.0f, 255.0f));
        line += ptrdiff_t(pixGetWpl(large.get())) * ptrdiff_t(sizeof(l_uint32));
    }
    pixEndianByteSwap(large.get()); // the library's words begin with their highest byte
    return large;
}

// The steps of small letters in black and white hide their shape.
PixPtr enlarge_twice(Pix *picture)
{
    if (pixGetDepth(picture) == 8)
        return enlarge(picture, 2);
    L_KERNEL *soft = kernelCreateFromString(3, 3, 1, 1, "1 2 1 2 4 2 1 2 1");
    const PixPtr grey(pixConvertTo8(picture, 0)), smooth(pixConvolve(grey.get(), soft, 8, 1));
    kernelDestroy(&soft);
    return made(pixScaleGray2xLI(smooth.get()));
}

} // namespace reading
