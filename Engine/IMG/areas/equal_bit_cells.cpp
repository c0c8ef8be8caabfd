// Cells of two or four pixels never cross a byte. Their counts are held in planes: the first cells of all bytes, then
// the second ones, and so on, so that a word of the line adds to a word of each plane. Thirds go through a table, four
// cells at a time, and lie in order; so do the few cells that are one pixel wider than the others.

#include "IMG/areas/equal_bit_cells.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "IMG/Kernels/bits.h"
#include "img.h"
#include "qvkit/kernels.h"

namespace {

constexpr int32_t MOST_RUNS = 32;
constexpr int32_t MOST_LINES = 5; // in a cell; up to four pixels wide, the multiplication below is then exact
constexpr uint64_t BYTES = 0x0101010101010101;

// White pixels of the four cells in twelve pixels, a byte each.
constexpr auto WHITE_THIRDS = [] {
    std::array<uint32_t, 4096> table{};
    for (uint32_t pixels = 0; pixels < table.size(); ++pixels) {
        std::array<uint8_t, 4> white{};
        for (int i = 0; i < 12; ++i)
            white[i / 3] += !(pixels >> (11 - i) & 1);
        table[pixels] = std::bit_cast<uint32_t>(white);
    }
    return table;
}();

template <int Width>
void add_words(const uint8_t *line, uint64_t *__restrict counts, size_t words)
{
    for (size_t i = 0; i < words; ++i) {
        uint64_t white;
        std::memcpy(&white, line + 8 * i, 8);
        white = ~white;
        white -= white >> 1 & 0x55 * BYTES;
        if (Width == 4)
            white = (white & 0x33 * BYTES) + (white >> 2 & 0x33 * BYTES);
        for (int plane = 0; plane < 8 / Width; ++plane)
            counts[plane * words + i] += white >> (8 - Width * (plane + 1)) & ((1 << Width) - 1) * BYTES;
    }
}

void add_four(uint8_t *counts, uint32_t white)
{
    uint32_t sum;
    std::memcpy(&sum, counts, 4);
    sum += white;
    std::memcpy(counts, &sum, 4);
}

void add_thirds(const uint8_t *line, uint8_t *counts, int32_t cells)
{
    for (; cells > 0; cells -= 16, line += 6, counts += 16) {
        const uint64_t pixels = load_word(line);
        for (int i = 0; i < 4; ++i)
            add_four(counts + 4 * i, WHITE_THIRDS[pixels >> (52 - 12 * i) & 4095]);
    }
}

void add_singly(const uint8_t *line, uint8_t *counts, int32_t cells, int32_t width)
{
    for (int32_t i = 0, x = 0; i < cells; ++i, x += width) {
        const int pixels = (line[x / 8] << 8 | line[x / 8 + 1]) >> (16 - x % 8 - width) & ((1 << width) - 1);
        counts[i] += uint8_t(width - BitCountTable[pixels]);
    }
}

template <int Planes>
void interleave(uint8_t *__restrict out, const uint8_t *__restrict counts, size_t plane, int32_t cells, uint16_t scale)
{
    const int32_t bytes = cells / Planes;
    for (int32_t i = 0; i < bytes; ++i)
        for (int k = 0; k < Planes; ++k)
            out[Planes * i + k] = uint8_t(uint16_t(counts[k * plane + i] * scale) >> 8);
    for (int32_t cell = bytes * Planes; cell < cells; ++cell)
        out[cell] = uint8_t(uint16_t(counts[cell % Planes * plane + bytes] * scale) >> 8);
}

void divide(uint8_t *out, const uint8_t *counts, int32_t cells, int32_t area, int32_t maxGray)
{
    for (int32_t i = 0; i < cells; ++i)
        out[i] = uint8_t(maxGray * counts[i] / area);
}

} // namespace

bool EqualBitCells::can_count(const std::vector<uint16_t> &widths, int32_t lines)
{
    const int32_t narrow = *std::min_element(widths.begin(), widths.end());
    int32_t changes = 0;
    for (size_t i = 1; i < widths.size(); ++i)
        changes += widths[i] != widths[i - 1];
    return narrow >= 2 && narrow <= 4 && lines <= MOST_LINES && changes < MOST_RUNS;
}

EqualBitCells::EqualBitCells(int32_t x, const std::vector<uint16_t> &widths)
{
    for (uint16_t width : widths) {
        if (runs_.empty() || runs_.back().width != width)
            runs_.push_back({x, 0, width, 0, {}});
        ++runs_.back().cells;
        x += width;
    }
    for (Run &run : runs_) {
        run.words = (size_t(run.cells) * run.width + 63) / 64;
        run.counts.resize(run.words * 4);
        line_.resize(std::max(line_.size(), 8 * run.words + 8));
    }
}

void EqualBitCells::add(const uint8_t *line)
{
    const uint8_t *pixels = line_.data();
    for (Run &run : runs_) {
        CopyBits(line_.data(), line, run.x, run.cells * run.width);
        uint64_t *counts = run.counts.data();
        switch (run.width) {
        case 2: add_words<2>(pixels, counts, run.words); break;
        case 3: add_thirds(pixels, reinterpret_cast<uint8_t *>(counts), run.cells); break;
        case 4: add_words<4>(pixels, counts, run.words); break;
        default: add_singly(pixels, reinterpret_cast<uint8_t *>(counts), run.cells, run.width);
        }
    }
}

void EqualBitCells::emit(uint8_t *out, int32_t lines, int32_t maxGray)
{
    for (Run &run : runs_) {
        const int32_t area = run.width * lines;
        const uint16_t scale = uint16_t((maxGray * 256 + area - 1) / area);
        const uint8_t *counts = reinterpret_cast<const uint8_t *>(run.counts.data());
        switch (run.width) {
        case 2: interleave<4>(out, counts, 8 * run.words, run.cells, scale); break;
        case 3: interleave<1>(out, counts, 0, run.cells, scale); break;
        case 4: interleave<2>(out, counts, 8 * run.words, run.cells, scale); break;
        default: divide(out, counts, run.cells, area, maxGray);
        }
        std::fill(run.counts.begin(), run.counts.end(), 0);
        out += run.cells;
    }
}
