// Tables over all byte values and over the eight neighbours of a pixel.
//
// They are worked out by the compiler, so there is nothing to set up and nothing to lock.
#include <bit>

#include "IMG/Kernels/bits.h"
#include "qvkit/kernels.h"

namespace {

constexpr uint8_t leading_zeros(uint8_t byte) { return uint8_t(std::countl_zero(byte)); }
constexpr uint8_t bit_count(uint8_t byte) { return uint8_t(std::popcount(byte)); }

// From bits NW N NE W E SW S SE (7 to 0) to N NE E SE S SW W NW (0 to 7).
constexpr uint8_t clockwise(uint8_t code)
{
    constexpr int PLACE[8] = {3, 4, 5, 2, 6, 1, 0, 7};
    uint8_t turned = 0;
    for (int bit = 0; bit < 8; bit++)
        if (code >> bit & 1)
            turned |= uint8_t(1 << PLACE[bit]);
    return turned;
}

// A pixel may go when it has two neighbours or more and they stay connected without it: going around it meets
// fewer than three changes that count.
constexpr uint8_t thin(uint8_t code)
{
    uint8_t ring = clockwise(code);
    auto at = [ring](int i) { return ring >> (i & 7) & 1; };
    int changes = 0;
    for (int side = 0; side < 8; side += 2) {
        int corner = at(side - 1);
        changes += (corner | at(side - 2)) ^ at(side);
        changes += at(side + 1) > at(side);
    }
    return changes < 3 && std::popcount(ring) >= 2 ? 255 : 0;
}

// One neighbour, or two or three that follow each other around the pixel.
constexpr uint8_t prune(uint8_t code)
{
    uint8_t ring = clockwise(code);
    for (int first = 0; first < 8; first++)
        for (int length = 1; length <= 3; length++)
            if (ring == std::rotl(uint8_t((1 << length) - 1), first))
                return 255;
    return 0;
}

// The three pixels around x as bits 2 to 0.
uint32_t three_pixels(const uint8_t *line, int32_t x)
{
    int32_t left = x - 1, byte = left >> 3, shift = 13 - (left & 7);
    uint32_t pair = uint32_t{line[byte]} << 8;
    if (shift < 8)
        pair |= line[byte + 1];
    return pair >> shift & 7;
}

// The neighbours in table order, the pixel itself in bit 8.
uint32_t neighbours(const uint8_t *bits, int32_t stride, int32_t x, int32_t y)
{
    uint32_t above = three_pixels(bits::line_at(bits, y - 1, stride), x);
    uint32_t level = three_pixels(bits::line_at(bits, y, stride), x);
    uint32_t below = three_pixels(bits::line_at(bits, y + 1, stride), x);
    return (level & 2) << 7 | above << 5 | (level & 4) << 2 | (level & 1) << 3 | below;
}

} // namespace

#define QV_4(rule, i) rule(i), rule(i + 1), rule(i + 2), rule(i + 3)
#define QV_16(rule, i) QV_4(rule, i), QV_4(rule, i + 4), QV_4(rule, i + 8), QV_4(rule, i + 12)
#define QV_64(rule, i) QV_16(rule, i), QV_16(rule, i + 16), QV_16(rule, i + 32), QV_16(rule, i + 48)
#define QV_ALL_BYTES(rule)                                                                                             \
    {                                                                                                                  \
        QV_64(rule, 0), QV_64(rule, 64), QV_64(rule, 128), QV_64(rule, 192)                                            \
    }

constexpr uint8_t LeadingZeroTable[256] = QV_ALL_BYTES(leading_zeros);
constexpr uint8_t BitCountTable[256] = QV_ALL_BYTES(bit_count);
constexpr uint8_t ClockwiseCodeTable[256] = QV_ALL_BYTES(clockwise);
constexpr uint8_t ThinTable[256] = QV_ALL_BYTES(thin);
constexpr uint8_t PruneTable[256] = QV_ALL_BYTES(prune);

int32_t NBit9(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y)
{
    uint8_t code = uint8_t(neighbours(bits, bytesPerLine, x, y));
    return BitCountTable[code] * 256 + ClockwiseCodeTable[code];
}

int32_t BBit9(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y)
{
    uint32_t code = neighbours(bits, bytesPerLine, x, y);
    return int32_t(code & 256) + ClockwiseCodeTable[uint8_t(code)];
}
