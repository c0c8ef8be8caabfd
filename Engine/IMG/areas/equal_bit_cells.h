// Reduction of 1-bit pages to grey in about a half, a third or a quarter of their size, where long runs of cells are
// equally wide and whole words of pixels can be counted at once. The results are those of the general way.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

class EqualBitCells {
public:
    // widths: one of two neighbouring numbers for each cell. False when they change too often, or for larger cells.
    static bool can_count(const std::vector<uint16_t> &widths, int32_t lines);

    // x: where the first cell begins in a line.
    EqualBitCells(int32_t x, const std::vector<uint16_t> &widths);

    void add(const uint8_t *line);
    // Writes the grey level of each cell, maxGray where all its pixels are white, and starts again.
    void emit(uint8_t *out, int32_t lines, int32_t maxGray);

private:
    // Cells of one width, and the white pixels counted in them.
    struct Run {
        int32_t x, cells, width;
        size_t words;                 // of the line under them
        std::vector<uint64_t> counts; // a byte for each cell; see equal_bit_cells.cpp for their order
    };

    std::vector<Run> runs_;
    std::vector<uint8_t> line_; // the pixels of a run, from a whole byte on
};
