// Runs of a 1-bit line.
//
// A run begins and ends where a pixel differs from the one before it. The positions of all such changes are the
// set bits of word ^ (word >> 1), so a word of one colour costs one comparison and a change one bit search.
#include "IMG/Kernels/bits.h"
#include "qvkit/kernels.h"

namespace {

// Lists runs of black pixels, or of white ones when `flip` has all bits set.
template <uint64_t flip>
int32_t list_runs(const uint8_t *line, RUN *runs, int32_t capacity, int32_t x0, int32_t x1)
{
    if (capacity < 1)
        return -1;
    // The runs are written as a flat row of start, end, start, end. One slot is reserved for the
    // terminator, so a capacity of 3 holds two runs at most.
    int32_t *next = &runs->start, *const end = next + 2 * ptrdiff_t{capacity};
    if (x0 < x1) {
        const uint8_t *byte = line + (x0 >> 3), *const last = line + ((x1 + 7) >> 3);
        // Pixels left of x0 in its byte are masked off, and the pixel before counts as the other
        // colour, so a run already under way begins at x0.
        uint64_t wanted = ~uint64_t{0} >> (x0 & 7), before = 0;
        for (int32_t x = x0 & ~7; x < x1; x += 64, byte += 8) {
            uint64_t word = (bits::load_tail(byte, last) ^ flip) & wanted;
            wanted = ~uint64_t{0};
            // Clearing the pixels from x1 on makes an open run end at x1.
            if (x1 - x < 64)
                word &= first_bits(x1 - x);
            // Pixels 1 to 3 set give changes at 1 and 4, the start and the exclusive end. The
            // carried bit stands for the last pixel of the previous word.
            uint64_t changes = word ^ (word >> 1 | before << 63);
            before = word & 1;
            while (changes) {
                int skip = std::countl_zero(changes);
                changes ^= uint64_t{1} << 63 >> skip;
                *next++ = x + skip;
                // Reaching the end leaves no room for the terminator, so the list counts as
                // overflowing.
                if (next == end)
                    return -1;
            }
        }
        if (before) { // the last run reaches x1, which is the end of a word
            *next++ = x1;
            if (next == end)
                return -1;
        }
    }
    next[0] = next[1] = -1;
    return int32_t((next - &runs->start) / 2);
}

// Gives the first pixel of the wanted colour at or after x, or width when there is none. x must
// not be negative.
template <uint64_t flip>
int32_t find_next(const uint8_t *line, int32_t width, int32_t x)
{
    if (x >= width)
        return width;
    const uint8_t *byte = line + (x >> 3), *const last = line + ((width + 7) >> 3);
    uint64_t word = (bits::load_tail(byte, last) ^ flip) & ~uint64_t{0} >> (x & 7);
    x &= ~7;
    while (!word) {
        x += 64;
        byte += 8;
        if (x >= width)
            return width;
        word = bits::load_tail(byte, last) ^ flip;
    }
    x += std::countl_zero(word);
    // Padding bits behind the line's end can match too, so the position is limited to width.
    return x < width ? x : width;
}

// Flipping turns the wanted colour into set bits, so both searches need only look for ones.
constexpr uint64_t BLACK = 0, WHITE = ~uint64_t{0};

} // namespace

int32_t GetLineRuns(const uint8_t *line, RUN *runs, int32_t capacity, int32_t x0, int32_t x1)
{
    return list_runs<BLACK>(line, runs, capacity, x0, x1);
}

int32_t GetRuns(const uint8_t *line, RUN *runs, int32_t capacity, int32_t x0, int32_t x1)
{
    return list_runs<BLACK>(line, runs, capacity, x0, x1);
}

int32_t GetWhiteLineRuns(const uint8_t *line, RUN *runs, int32_t capacity, int32_t x0, int32_t x1)
{
    return list_runs<WHITE>(line, runs, capacity, x0, x1);
}

int32_t GetRuns0(const uint8_t *line, RUN *runs, int32_t capacity, int32_t x0, int32_t x1)
{
    return list_runs<WHITE>(line, runs, capacity, x0, x1);
}

// Joins runs at most maxGap apart, then keeps those longer than minLength. With 2 and 1, the runs
// 2-5, 7-9 and 20-21 leave 2-9, with one closed gap in counts[0]; odd entries of counts stay
// untouched. Capacity applies to the runs before joining.
int32_t GetRuns(const uint8_t *line, RUN *runs, int32_t capacity, int32_t x0, int32_t x1, int32_t maxGap,
                int32_t minLength, int32_t *counts)
{
    int32_t found = list_runs<BLACK>(line, runs, capacity, x0, x1);
    if (found < 0)
        return found;
    int32_t kept = 0;
    for (int32_t i = 0; i < found;) {
        RUN joined = runs[i];
        int32_t closed = 0;
        while (++i < found && runs[i].start - joined.end <= maxGap) {
            joined.end = runs[i].end;
            closed++;
        }
        if (joined.end - joined.start > minLength) {
            counts[2 * kept] = closed;
            // Writing in place works because kept never passes the runs already read.
            runs[kept++] = joined;
        }
    }
    runs[kept] = {-1, -1};
    return kept;
}

int32_t FindNextBlack(const uint8_t *line, int32_t width, int32_t x) { return find_next<BLACK>(line, width, x); }
int32_t FindNextWhite(const uint8_t *line, int32_t width, int32_t x) { return find_next<WHITE>(line, width, x); }

RUN FindNextRun(const uint8_t *line, int32_t width, int32_t x)
{
    int32_t start = find_next<BLACK>(line, width, x);
    return {start, find_next<BLACK>(line, width, start + 1)};
}

// Here x comes before width, the reverse of FindNextBlack; a swap would compile unnoticed.
int32_t Right1(const uint8_t *line, int32_t x, int32_t width) { return find_next<BLACK>(line, width, x); }
int32_t Right0(const uint8_t *line, int32_t x, int32_t width) { return find_next<WHITE>(line, width, x); }

uint32_t Right2(const uint8_t *line, int32_t x, int32_t width)
{
    RUN span = FindNextRun(line, width, x);
    // Start goes into the low 16 bits and end into the high ones: 5 and 9 give 589829. Both must
    // stay below 65536 to be separable again.
    return uint32_t(span.start) + uint32_t(span.end) * 65536;
}

// Finds the nearest white pixel left of x and gives the place after it, or 0 if there is none.
// Pixel x itself is not examined; if x - 1 is white, the answer is x.
int32_t RunStartLeft(int32_t x, int32_t y, int32_t bytesPerLine, const uint8_t *bits)
{
    if (x <= 0)
        return 0;
    const uint8_t *line = bits::line_at(bits, y, bytesPerLine);
    int32_t byte = (x - 1) >> 3;
    // Keeps the pixels of this byte up to x - 1: for x = 6 the mask is 0xFC.
    uint32_t white = uint8_t(~line[byte]) & (0xFF80u >> ((x - 1) & 7)) & 0xFF;
    while (!white && byte > 0)
        white = uint8_t(~line[--byte]);
    // The lowest set bit is the rightmost white pixel: in byte 0, bit 5 is pixel 2, so the run
    // starts at 8 - 5 = 3.
    return white ? byte * 8 + 8 - std::countr_zero(white) : 0;
}
