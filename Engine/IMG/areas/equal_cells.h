// Reduction of grey and colour to a half, a third or a quarter: all cells are equally wide, so whole lines can be
// worked on at once. The results are those of the general way.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

constexpr int32_t WIDEST_EQUAL_CELL = 4;

class EqualMeans {
public:
    EqualMeans(int32_t cells, int32_t width, int32_t channels, bool reverseColors)
        : cells_(cells), width_(width), channels_(channels), reverse_(reverseColors),
          means_(size_t(cells) * width * channels)
    {
    }

    // Pixels from the sums of columns. inverse: 256 times the highest grey level, divided by the pixels of a cell.
    void emit(uint8_t *out, const std::vector<uint16_t> &columns, uint16_t inverse);

private:
    int32_t cells_, width_, channels_;
    bool reverse_;
    std::vector<uint8_t> means_;
};
