// Grey histograms of lines and areas.
#include <algorithm>

#include "IMG/Kernels/bits.h"
#include "IMG/Kernels/nibbles.h"
#include "qvkit/kernels.h"

namespace {

// Which lines and pixels are counted.
struct Area {
    const uint8_t *bits;
    int32_t stride, x, y, width, height, lineStep;
};

// Callers shift the sum right by 8, so weights that add up to 256 keep the grey within a byte:
// three bytes of 255 give 255 * 256 >> 8 = 255.
struct Weights {
    uint32_t w1, w2, w3;
    uint32_t operator()(const uint8_t *rgb) const { return w1 * rgb[0] + w2 * rgb[1] + w3 * rgb[2]; }
};

template <class Line>
void for_lines(const Area &area, Line line)
{
    for (int64_t y = 0; y < area.height; y += std::max(area.lineStep, 1))
        line(bits::line_at(area.bits, int32_t(area.y + y), area.stride));
}

// Equal neighbours would wait for each other's count, so four tables take turns.
void count_bytes(uint32_t *histogram, const Area &area)
{
    uint32_t tables[4][256] = {};
    for_lines(area, [&](const uint8_t *line) {
        line += area.x;
        int32_t i = 0;
        // Width 10 takes pixels 0 to 7 here and leaves 8 and 9 to the loop below.
        for (; i < area.width - 3; i += 4)
            for (int k = 0; k < 4; k++)
                tables[k][line[i + k]]++;
        for (; i < area.width; i++)
            tables[0][line[i]]++;
    });
    // Assigns rather than adds, so callers may hand over an array that was not cleared.
    for (int i = 0; i < 256; i++)
        histogram[i] = tables[0][i] + tables[1][i] + tables[2][i] + tables[3][i];
}

// Counts for each run of values below (from) the limit the least (greatest) of them. bin(value) is its counter.
template <class Value, class Bin>
void count_extremes(int32_t n, uint32_t limit, Value value, Bin bin)
{
    // Needs n of at least 1. With limit 128 the values 200, 210, 90, 60, 220 form three runs and
    // count 210, 60 and 220.
    uint32_t extreme = value(0);
    for (int32_t i = 1; i < n; i++) {
        uint32_t next = value(i);
        bool dark = extreme < limit;
        if (dark != (next < limit)) {
            bin(extreme)++;
            extreme = next;
        } else {
            extreme = dark ? std::min(extreme, next) : std::max(extreme, next);
        }
    }
    // The last run has no change of side behind it that would count it.
    bin(extreme)++;
}

} // namespace

// Adds to the counters without clearing them. 100 pixels in bands of 40 fill three tables, the
// last from 20 pixels; a bandWidth of 0 or less makes the whole line one band.
void LineHistogram8(const uint8_t *src, int32_t n, int32_t bandWidth, uint16_t *histograms)
{
    for (; n > 0; n -= bandWidth, histograms += 256) {
        int32_t band = bandWidth > 0 ? std::min(n, bandWidth) : n;
        for (int32_t i = 0; i < band; i++)
            histograms[*src++]++;
        // With a bandWidth of 0 the loop's own step would leave n as it is and go on.
        if (band == n)
            return;
    }
}

void HistogramArea(uint32_t *histogram, const uint8_t *bits, int32_t stride, int32_t x, int32_t y, int32_t width,
                   int32_t height, int32_t depth, uint32_t w1, uint32_t w2, uint32_t w3, const uint8_t *palette)
{
    HistogramAreaStep(histogram, bits, stride, x, y, width, height, 1, depth, w1, w2, w3, palette);
}

void HistogramAreaStep(uint32_t *histogram, const uint8_t *bits, int32_t stride, int32_t x, int32_t y, int32_t width,
                       int32_t height, int32_t lineStep, int32_t depth, uint32_t w1, uint32_t w2, uint32_t w3,
                       const uint8_t *palette)
{
    // An empty area leaves the histogram as it was, while CutGlobalHistogram clears it first.
    if (width < 1 || height < 1)
        return;
    const Area area{bits, stride, x, y, width, height, lineStep};
    const Weights weigh{w1, w2, w3};
    std::fill_n(histogram, depth == 4 ? 16 : 256, 0);
    if (depth == 4) {
        for_lines(area, [&](const uint8_t *line) {
            for (int32_t i = 0; i < width; i++)
                histogram[nibbles::get(line, x + i)]++;
        });
    } else if (depth == 24) {
        for_lines(area, [&](const uint8_t *line) {
            for (int32_t i = 0; i < width; i++)
                histogram[uint8_t(weigh(line + 3 * ptrdiff_t{x + i}) >> 8)]++;
        });
    } else if (!palette) {
        count_bytes(histogram, area);
    } else {
        // Weighs each palette entry once instead of each pixel. Several indices may share a grey,
        // so their counts are added up, which relies on the histogram being cleared above.
        uint32_t indices[256];
        count_bytes(indices, area);
        for (int i = 0; i < 256; i++)
            histogram[uint8_t(weigh(palette + 3 * i) >> 8)] += indices[i];
    }
}

void CutGlobalHistogram(uint32_t threshold, uint32_t *histogram, const uint8_t *bits, int32_t stride, int32_t x,
                        int32_t y, int32_t width, int32_t height, int32_t lineStep, int32_t depth, uint32_t w1,
                        uint32_t w2, uint32_t w3, const uint8_t *palette)
{
    std::fill_n(histogram, depth == 4 ? 16 : 256, 0);
    if (width < 1)
        return;
    const Weights weigh{w1, w2, w3};
    uint8_t greys[256];
    // Filled at every depth, so a palette that is given must have 768 readable bytes even where
    // greys is not used.
    for (int i = 0; i < 256; i++)
        greys[i] = palette ? uint8_t(weigh(palette + 3 * i) >> 8) : uint8_t(i);
    for_lines({bits, stride, x, y, width, height, lineStep}, [&](const uint8_t *line) {
        // Nibbles are compared on the scale of a byte: 9 becomes 144 and goes back to counter 9.
        // At 24 bits the threshold is multiplied by 256 instead, so runs are judged on the
        // unshifted sums.
        if (depth == 4)
            count_extremes(
                width, threshold, [=](int32_t i) { return nibbles::get(line, x + i) * 16u; },
                [=](uint32_t value) -> uint32_t & { return histogram[value >> 4]; });
        else if (depth == 24)
            count_extremes(
                width, threshold * 256, [=](int32_t i) { return weigh(line + 3 * ptrdiff_t{x + i}); },
                [=](uint32_t value) -> uint32_t & { return histogram[uint8_t(value >> 8)]; });
        else
            count_extremes(
                width, threshold, [=, &greys](int32_t i) { return uint32_t{greys[line[x + i]]}; },
                [=](uint32_t value) -> uint32_t & { return histogram[value]; });
    });
}
