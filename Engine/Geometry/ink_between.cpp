// Letters of a few pixels lose thin strokes and fill up when their edges are drawn through the four nearest pixels only.
// A cubic through sixteen keeps them.
//
// The ink of four neighbouring pixels is one of sixteen patterns, so a table holds what each gives at each fraction.

#include "Geometry/ink_between.h"

#include <array>
#include <cmath>
#include <cstring>

#include "IMG/answers.h"

namespace {

constexpr int FRACTIONS = 32; // places told apart between two pixels
constexpr int ONE = 1 << 12;
constexpr int RIM = 8; // white pixels to the left and right; one line above, two below

// How much each of four pixels in a row gives to a place between the middle two.
const auto SHARES = [] {
    constexpr double SHARPNESS = -0.75;
    auto near = [](double d) { return ((SHARPNESS + 2) * d - (SHARPNESS + 3)) * d * d + 1; };
    auto far = [](double d) { return ((SHARPNESS * d - 5 * SHARPNESS) * d + 8 * SHARPNESS) * d - 4 * SHARPNESS; };
    std::array<std::array<int, 4>, FRACTIONS> shares;
    for (size_t i = 0; i < FRACTIONS; ++i) {
        const double f = double(i) / FRACTIONS, all[4] = {far(1 + f), near(f), near(1 - f), far(2 - f)};
        for (size_t k = 0; k < 4; ++k)
            shares[i][k] = int(std::lrint(all[k] * ONE));
    }
    return shares;
}();

// The leftmost pixel is in the highest bit.
const auto PATTERNS = [] {
    std::array<std::array<int, 16>, FRACTIONS> sums{};
    for (size_t i = 0; i < FRACTIONS; ++i)
        for (size_t pattern = 0; pattern < 16; ++pattern)
            for (size_t k = 0; k < 4; ++k)
                sums[i][pattern] += pattern & (8U >> k) ? SHARES[i][k] : 0;
    return sums;
}();

} // namespace

InkBetween::InkBetween(CImage &image)
    : width_(image.Width()), height_(image.Height()), stride_(size_t(width_ + 7) / 8 + 2 * RIM / 8 + 1),
      bits_(stride_ * (size_t(height_) + 3))
{
    const BitmapLock lock(&image);
    if (!lock)
        throw failure();
    const size_t bytes = size_t(width_ + 7) / 8;
    const uint8_t last = uint8_t(width_ % 8 ? 0xFF00 >> width_ % 8 : 0xFF); // bits behind the width mean nothing
    for (int y = 0; y < height_; ++y) {
        uint8_t *line = &bits_[stride_ * size_t(y + 1) + RIM / 8];
        std::memcpy(line, image.GetLineAddress(y), bytes);
        line[bytes - 1] &= last;
    }
}

inline bool InkBetween::is_black(double u, double v) const
{
    const int x = int(std::lrint(u * FRACTIONS)), y = int(std::lrint(v * FRACTIONS));
    const size_t column = size_t(x / FRACTIONS - 1 + RIM);
    const uint8_t *line = &bits_[stride_ * size_t(y / FRACTIONS) + column / 8];
    const int shift = 12 - int(column % 8);
    unsigned rows[4];
    for (unsigned &row : rows) {
        row = unsigned(line[0] << 8 | line[1]) >> shift & 15;
        line += stride_;
    }
    if (!(rows[0] | rows[1] | rows[2] | rows[3]))
        return false;
    const auto &shares = SHARES[size_t(y % FRACTIONS)];
    const auto &patterns = PATTERNS[size_t(x % FRACTIONS)];
    int ink = 0;
    for (int i = 0; i < 4; ++i)
        ink += shares[size_t(i)] * patterns[rows[i]];
    return ink > ONE * ONE / 2;
}

void InkBetween::draw(const double *u, const double *v, int count, uint8_t *line, int x) const
{
    const double right = width_ - 1, bottom = height_ - 1;
    for (int i = 0; i < count; ++i) {
        if (!(u[i] >= 0 && u[i] < right && v[i] >= 0 && v[i] < bottom))
            continue;
        const uint8_t bit = uint8_t(0x80 >> ((x + i) & 7));
        uint8_t &byte = line[(x + i) >> 3];
        byte = is_black(u[i], v[i]) ? byte | bit : byte & ~bit;
    }
}
