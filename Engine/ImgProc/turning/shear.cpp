#include "ImgProc/turning/shear.h"

#include <algorithm>

#include "Ground/stop_point.h"
#include "qvkit/kernels.h"

namespace {

// Columns that move together; the target line takes them from `lines` above.
struct Strip {
    int first, end; // pixels
    int lines;
};

// Away from the middle the amount grows by one line every b / |a| columns.
std::vector<Strip> cut_strips(ColumnRange range, int depth, int a, int b, ShearSteps &steps)
{
    const int width = range.end - range.first;
    const int firstByte = depth * range.first / 8, endByte = (depth * range.end + 7) / 8;
    const int middle = depth < 8 ? (endByte - firstByte + 1) / 2 * 8 / depth : (width + 1) / 2;
    const int sign = a < 1 ? -1 : 1;
    std::vector<Strip> strips;
    auto add = [&](int first, int end, int lines) {
        first = std::clamp(first, 0, width);
        end = std::clamp(end, 0, width);
        if (first < end)
            strips.push_back({range.first + first, range.first + end, lines});
    };
    int inner = 0;
    for (int k = 1; inner < middle; ++k) {
        const int outer = a == 0 ? middle : int(std::min<int64_t>(int64_t(k) * b / std::abs(int64_t(a)), middle));
        steps.push_back(range.first + middle + inner);
        steps.push_back(range.first + middle - outer);
        add(middle + inner, middle + outer, (k - 1) * sign);
        add(middle - outer, middle - inner, -k * sign);
        inner = outer;
    }
    std::sort(steps.begin(), steps.end());
    return strips;
}

// Bits first to end - 1 of a line; a null source stands for a line of fill bytes.
void copy_bits(uint8_t *to, const uint8_t *from, int first, int end, uint8_t fill)
{
    const int firstByte = first / 8, lastByte = (end - 1) / 8;
    const auto merge = [&](int byte, unsigned mask) {
        to[byte] = uint8_t((to[byte] & ~mask) | ((from ? from[byte] : fill) & mask));
    };
    const unsigned head = 0xFFu >> (first % 8), tail = 0xFF00u >> ((end - 1) % 8 + 1) & 0xFF;
    if (firstByte == lastByte) {
        merge(firstByte, head & tail);
        return;
    }
    merge(firstByte, head);
    if (from)
        std::memcpy(to + firstByte + 1, from + firstByte + 1, size_t(lastByte - firstByte - 1));
    else
        std::memset(to + firstByte + 1, fill, size_t(lastByte - firstByte - 1));
    merge(lastByte, tail);
}

// Moves n bytes of pixels to the right by a number of bits, or to the left.
void shift_bits(uint8_t *to, const uint8_t *from, int n, int shift, uint8_t fill)
{
    const int distance = std::min(std::abs(shift) / 8, n), bits = std::abs(shift) % 8;
    const auto at = [&](int i) { return i >= 0 && i < n ? from[i] : fill; };
    if (shift >= 0) {
        std::memset(to, fill, size_t(distance));
        if (distance < n)
            to[distance] = uint8_t(at(0) >> bits | unsigned(fill) << 8 >> bits);
        for (int i = distance + 1; i < n; ++i)
            to[i] = uint8_t((from[i - distance - 1] << 8 | from[i - distance]) >> bits);
        return;
    }
    for (int i = 0; i < n - distance - 1; ++i)
        to[i] = uint8_t((from[i + distance] << 8 | from[i + distance + 1]) >> (8 - bits));
    if (distance < n)
        to[n - distance - 1] = uint8_t((at(n - 1) << 8 | fill) >> (8 - bits));
    std::memset(to + n - distance, fill, size_t(distance));
}

} // namespace

ShearSteps shear_columns(const BitmapView &from, const BitmapView &to, int depth, ColumnRange range, int a, int b,
                         uint8_t fill)
{
    ShearSteps steps;
    const std::vector<Strip> strips = cut_strips(range, depth, a, b, steps);
    for (int y = 0; y < to.height; ++y) {
        stop_point();
        for (const Strip &strip : strips) {
            const int source = y - strip.lines;
            const uint8_t *line = source >= 0 && source < from.height ? from.line(source) : nullptr;
            copy_bits(to.line(y), line, strip.first * depth, strip.end * depth, fill);
        }
    }
    return steps;
}

ShearSteps shear_rows(const BitmapView &from, const BitmapView &to, int depth, ColumnRange range, int a, int b,
                      uint8_t fill)
{
    const double tangent = double(a) / b;
    const int64_t across = int64_t(b * tangent / (tangent * tangent + 1));
    const int half = int(to.height * across / (2 * int64_t(b)));
    const int first = range.first * depth / 8, bits = (range.end - range.first) * depth, bytes = (bits + 7) / 8;
    std::vector<uint8_t> line(size_t(bytes) + 1);

    ShearSteps steps{0};
    int previous = half;
    for (int y = 0; y < to.height; ++y) {
        const int shift = half - int(y * across / b);
        if (shift != previous)
            steps.push_back(y);
        previous = shift;
        std::memcpy(line.data(), from.line(y) + first, size_t(bytes));
        if (bits % 8) // what lies behind the last pixel is no part of the page
            line[size_t(bytes) - 1] =
                uint8_t((line[size_t(bytes) - 1] & 0xFF00 >> bits % 8) | (fill & 0xFF >> bits % 8));
        shift_bits(to.line(y) + first, line.data(), bytes, shift * depth, fill);
    }
    return steps;
}
