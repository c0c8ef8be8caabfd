// New pixels lie on cubic curves through the four nearest old ones. Straight lines between them would blur letters that a
// coarse scan has blurred already: at 100 dpi that costs one misread letter in nine.
#include "readers/enlarging.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numeric>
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

// The first and the last pixel go on to both sides.
void take_row(Pix *grey, int y, int margin, std::vector<float> &row)
{
    const int width = pixGetWidth(grey);
    const l_uint32 *line = pixGetData(grey) + ptrdiff_t(y) * pixGetWpl(grey);
    row.resize(size_t(width + 2 * margin));
    for (int x = -margin; x < width + margin; ++x)
        row[size_t(x + margin)] = float(GET_DATA_BYTE(line, std::clamp(x, 0, width - 1)));
}

// Each row as wide as the new picture.
std::vector<float> widen(Pix *grey, int width, float factor)
{
    const int height = pixGetHeight(grey);
    const std::vector<Taps> columns = taps(width, factor);
    std::vector<float> row, rows(size_t(width) * size_t(height));
    float *next = rows.data();
    for (int y = 0; y < height; ++y) {
        take_row(grey, y, TAPS, row);
        for (const Taps &column : columns) {
            const float *old = &row[size_t(column.first + TAPS)];
            const auto &w = column.weights;
            *next++ = w[0] * old[0] + w[1] * old[1] + w[2] * old[2] + w[3] * old[3];
        }
    }
    return rows;
}

// The weights of the pixels around one, which are 1 together.
std::vector<float> bell_curve(float spread)
{
    const int reach = int(std::ceil(2 * spread));
    std::vector<float> weights;
    for (int i = -reach; i <= reach; ++i)
        weights.push_back(std::exp(float(-i * i) / (2 * spread * spread)));
    const float sum = std::accumulate(weights.begin(), weights.end(), 0.0f);
    for (float &weight : weights)
        weight /= sum;
    return weights;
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

PixPtr blur(Pix *picture, float pixels)
{
    const std::vector<float> bell = bell_curve(pixels);
    const int reach = int(bell.size() / 2);
    const PixPtr grey(pixConvertTo8(picture, 0));
    const int width = pixGetWidth(grey.get()), height = pixGetHeight(grey.get());
    const auto add = [=](float weight, const float *from, float *to) {
        for (int x = 0; x < width; ++x)
            to[x] += weight * from[x];
    };
    std::vector<float> row, rows(size_t(width) * size_t(height));
    for (int y = 0; y < height; ++y) {
        take_row(grey.get(), y, reach, row);
        for (size_t i = 0; i < bell.size(); ++i)
            add(bell[i], &row[i], &rows[size_t(y) * size_t(width)]);
    }
    PixPtr soft = made(pixCreate(width, height, 8));
    for (int y = 0; y < height; ++y) {
        std::vector<float> sums(size_t(width), 0.5f);
        for (int i = -reach; i <= reach; ++i)
            add(bell[size_t(i + reach)], &rows[size_t(std::clamp(y + i, 0, height - 1)) * size_t(width)], sums.data());
        auto *const line = reinterpret_cast<uint8_t *>(pixGetData(soft.get()) + ptrdiff_t(y) * pixGetWpl(soft.get()));
        std::ranges::transform(sums, line, [](float sum) { return uint8_t(sum); });
    }
    pixEndianByteSwap(soft.get());
    return soft;
}

} // namespace reading
