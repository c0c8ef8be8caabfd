// Counting black pixels for the reduction of 1-bit pages to grey, where the cells are small.
#pragma once

#include <cstdint>
#include <vector>

class BlackCounts {
public:
    static constexpr int32_t WIDEST_CELL = 6;
    static constexpr int32_t MOST_LINES = 31; // in a cell, so that a byte holds its count

    // widths: one of two neighbouring numbers for each cell.
    BlackCounts(int32_t x, const std::vector<uint16_t> &widths);

    void add(const uint8_t *line);
    // Writes levels[number of black pixels] for each cell; those of narrow and of wide cells differ. Starts again.
    void emit(uint8_t *out, const uint8_t *narrow, const uint8_t *wide);

private:
    template <int Width>
    void merge(uint8_t *out, const uint8_t *narrow, const uint8_t *wide) const;

    int32_t firstByte_, width_ = 0;
    std::vector<uint32_t> starts_; // column of each cell, doubled, and 1 for a wide one
    std::vector<uint8_t> columns_; // black pixels of each column
};
