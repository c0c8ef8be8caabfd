// Columns first, then cells: a table spreads the eight pixels of a byte over eight counters.

#include "IMG/areas/bit_reduction.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace {

constexpr auto SPREAD = [] {
    std::array<std::array<uint8_t, 8>, 256> table{};
    for (int byte = 0; byte < 256; ++byte)
        for (int pixel = 0; pixel < 8; ++pixel)
            table[byte][pixel] = byte >> (7 - pixel) & 1;
    return table;
}();

} // namespace

BlackCounts::BlackCounts(int32_t x, const std::vector<uint16_t> &widths) : firstByte_(x / 8)
{
    width_ = *std::min_element(widths.begin(), widths.end());
    uint32_t column = x % 8;
    for (uint16_t width : widths) {
        starts_.push_back(2 * column + (width > width_));
        column += width;
    }
    columns_.resize((column + 7) / 8 * 8 + 1); // the last cell may look at a pixel that it does not use
}

void BlackCounts::add(const uint8_t *line)
{
    uint8_t *columns = columns_.data();
    const uint8_t *byte = line + firstByte_;
    for (size_t i = 0; i + 8 <= columns_.size(); i += 8) {
        uint64_t counts, pixels;
        std::memcpy(&counts, columns + i, 8);
        std::memcpy(&pixels, SPREAD[*byte++].data(), 8);
        counts += pixels;
        std::memcpy(columns + i, &counts, 8);
    }
}

template <int Width>
void BlackCounts::merge(uint8_t *out, const uint8_t *narrow, const uint8_t *wide) const
{
    const uint8_t *const levels[2] = {narrow, wide};
    for (uint32_t start : starts_) {
        const uint8_t *column = columns_.data() + start / 2;
        int black = column[Width] & -int(start % 2);
        for (int i = 0; i < Width; ++i)
            black += column[i];
        *out++ = levels[start % 2][black];
    }
}

void BlackCounts::emit(uint8_t *out, const uint8_t *narrow, const uint8_t *wide)
{
    switch (width_) {
    case 1: merge<1>(out, narrow, wide); break;
    case 2: merge<2>(out, narrow, wide); break;
    case 3: merge<3>(out, narrow, wide); break;
    case 4: merge<4>(out, narrow, wide); break;
    case 5: merge<5>(out, narrow, wide); break;
    default: merge<6>(out, narrow, wide); break;
    }
    std::fill(columns_.begin(), columns_.end(), 0);
}
