// Areas copied between pixel buffers of any depths, at their size, enlarged or reduced.
//
// All three go line by line: a line of the source becomes bytes (one a pixel, three between colour rasters), these are
// repeated or averaged, and are then stored in the destination's depth.
#include <algorithm>
#include <cstdint>
#include <cstring>
#include <vector>

#include "img.h"
#include "qvkit/pixels.h"

namespace {

struct Area {
    int64_t to, from, length; // along one side
};

Area clipped(Area area, int64_t sourceSize, int64_t size, int64_t enlargement, int64_t reduction)
{
    if (area.to < 0) {
        const int64_t lost = -area.to * reduction / enlargement;
        area = {0, area.from + lost, area.length - lost};
    }
    if (area.from < 0) {
        area.to += -area.from * enlargement / reduction;
        area.length += area.from;
        area.from = 0;
    }
    area.length = std::min(area.length, sourceSize - area.from);
    area.length = std::min(area.length / reduction, (size - area.to) / enlargement) * reduction;
    return area;
}

// 128 and more set a bit; the first pixel is the highest.
void pack(const uint8_t *bytes, int count, uint8_t *bits)
{
    constexpr uint64_t HIGHEST = 0x8080808080808080, GATHER = 0x8040201008040201;
    for (; count >= 8; count -= 8, bytes += 8) {
        uint64_t eight;
        std::memcpy(&eight, bytes, 8);
        *bits++ = uint8_t(((eight & HIGHEST) >> 7) * GATHER >> 56);
    }
    if (count) {
        *bits = 0;
        for (int i = 0; i < count; ++i)
            *bits |= uint8_t((bytes[i] >> 7) << (7 - i));
    }
}

void unpack(const uint8_t *bits, int first, int count, uint8_t *bytes)
{
    for (int i = 0; i < count; ++i)
        bytes[i] = uint8_t(-(bits[(first + i) >> 3] >> (7 - ((first + i) & 7)) & 1));
}

// Lines of an area of the source.
class Source {
public:
    Source(const PIXELS &pixels, const Area &x, bool colour)
        : pixels_(pixels), x_(int32_t(x.from)), width_(int(x.length)), colour_(colour),
          work_(size_t(pixels.bits_per_pixel() == 8 || colour ? 0 : width_))
    {
    }

    const uint8_t *line(int64_t y)
    {
        const uint8_t *const from = pixels_.image_data(pixels_.bits_per_pixel() == 1 ? 0 : x_, int32_t(y));
        if (colour_ || pixels_.bits_per_pixel() == 8)
            return from;
        if (pixels_.bits_per_pixel() == 1)
            unpack(from, x_, width_, work_.data());
        else
            for (int i = 0; i < width_; ++i)
                work_[size_t(i)] = from[3 * i + 1];
        return work_.data();
    }

private:
    const PIXELS &pixels_;
    const int32_t x_;
    const int width_;
    const bool colour_;
    std::vector<uint8_t> work_;
};

// Stores lines of `width` pixels.
class Destination {
public:
    Destination(PIXELS &pixels, int64_t x, int64_t width, bool colour)
        : pixels_(pixels), x_(int32_t(x)), width_(int(width)), colour_(colour),
          packed_(size_t(pixels.bits_per_pixel() == 1 ? width / 8 + 1 : 0))
    {
    }

    void store(const uint8_t *bytes, int64_t y)
    {
        uint8_t *const line = pixels_.image_data(pixels_.bits_per_pixel() == 1 ? 0 : x_, int32_t(y));
        if (pixels_.bits_per_pixel() == 1) {
            pack(bytes, width_, packed_.data());
            CopyBitSpan(line, x_, packed_.data(), 0, width_);
        } else if (colour_ || pixels_.bits_per_pixel() == 8) {
            std::memmove(line, bytes, size_t(width_) * (colour_ ? 3 : 1));
        } else {
            for (int i = 0; i < width_; ++i)
                std::memset(line + 3 * i, bytes[i], 3);
        }
    }

private:
    PIXELS &pixels_;
    const int32_t x_;
    const int width_;
    const bool colour_;
    std::vector<uint8_t> packed_;
};

bool are_colours(const PIXELS &one, const PIXELS &other)
{
    return one.bits_per_pixel() == 24 && other.bits_per_pixel() == 24;
}

// ---- means ----

// Sums of `lines` lines, byte by byte; they fit into 16 bits for factors up to 257.
template <class Sum>
void add_line(const uint8_t *bytes, int count, Sum *sums)
{
    for (int i = 0; i < count; ++i)
        sums[i] = Sum(sums[i] + bytes[i]);
}

// Means of squares whose columns are summed; the divisions cost little when the compiler knows the factor.
template <int FACTOR, class Sum>
void divide(const Sum *sums, int factor, int count, int channels, unsigned rounding, uint8_t *means)
{
    const int side = FACTOR ? FACTOR : factor;
    const auto squares = unsigned(side) * unsigned(side);
    if (channels == 1) {
        for (int i = 0; i < count; ++i) {
            unsigned sum = rounding;
            for (int k = 0; k < side; ++k)
                sum += sums[i * side + k];
            means[i] = uint8_t(sum / squares);
        }
        return;
    }
    for (int i = 0; i < count; ++i)
        for (int channel = 0; channel < 3; ++channel) {
            unsigned sum = rounding;
            for (int k = 0; k < side; ++k)
                sum += sums[(i * side + k) * 3 + channel];
            means[i * 3 + channel] = uint8_t(sum / squares);
        }
}

template <class Sum>
void reduce(PIXELS &out, const PIXELS &from, const Area &x, const Area &y, int factor, unsigned rounding)
{
    const bool colour = are_colours(out, from);
    const int channels = colour ? 3 : 1, count = int(x.length / factor), bytes = int(x.length) * channels;
    Source source(from, x, colour);
    Destination destination(out, x.to, count, colour);
    std::vector<Sum> sums(size_t(bytes), Sum(0));
    std::vector<uint8_t> means(size_t(count) * size_t(channels));
    const auto divided = factor == 2   ? divide<2, Sum>
                         : factor == 3 ? divide<3, Sum>
                         : factor == 4 ? divide<4, Sum>
                                       : divide<0, Sum>;
    for (int64_t row = 0; row < y.length / factor; ++row) {
        std::fill(sums.begin(), sums.end(), Sum(0));
        for (int line = 0; line < factor; ++line)
            add_line(source.line(y.from + row * factor + line), bytes, sums.data());
        divided(sums.data(), factor, count, channels, rounding, means.data());
        destination.store(means.data(), y.to + row);
    }
}

} // namespace

void PIXELS::paste_in(int32_t dx, int32_t dy, const PIXELS *source, int32_t sx, int32_t sy, int32_t width,
                      int32_t height)
{
    const Area x = clipped({dx, sx, width}, source->x_size(), x_size(), 1, 1);
    const Area y = clipped({dy, sy, height}, source->y_size(), y_size(), 1, 1);
    if (x.length < 1 || y.length < 1)
        return;
    const bool bits = bits_per_pixel() == 1 && source->bits_per_pixel() == 1, colour = are_colours(*this, *source);
    Source from(*source, x, colour);
    Destination to(*this, x.to, x.length, colour);
    for (int64_t line = 0; line < y.length; ++line) {
        if (bits)
            CopyBitSpan(image_data(0, int32_t(y.to + line)), int32_t(x.to),
                        source->image_data(0, int32_t(y.from + line)), int32_t(x.from), int32_t(x.length));
        else
            to.store(from.line(y.from + line), y.to + line);
    }
}

void PIXELS::enlarging_paste(int32_t factor, int32_t dx, int32_t dy, const PIXELS *source, int32_t sx, int32_t sy,
                             int32_t width, int32_t height)
{
    if (factor < 1)
        return;
    const Area x = clipped({dx, sx, width}, source->x_size(), x_size(), factor, 1);
    const Area y = clipped({dy, sy, height}, source->y_size(), y_size(), factor, 1);
    if (x.length < 1 || y.length < 1)
        return;
    const bool colour = are_colours(*this, *source);
    const size_t channels = colour ? 3 : 1;
    Source from(*source, x, colour);
    Destination to(*this, x.to, x.length * factor, colour);
    std::vector<uint8_t> enlarged(size_t(x.length) * size_t(factor) * channels);
    for (int64_t line = 0; line < y.length; ++line) {
        const uint8_t *pixel = from.line(y.from + line);
        uint8_t *out = enlarged.data();
        for (int64_t i = 0; i < x.length; ++i, pixel += channels)
            for (int k = 0; k < factor; ++k)
                out = std::copy_n(pixel, channels, out);
        for (int k = 0; k < factor; ++k)
            to.store(enlarged.data(), y.to + line * factor + k);
    }
}

void PIXELS::reducing_paste(int32_t factor, int32_t dx, int32_t dy, const PIXELS *source, int32_t sx, int32_t sy,
                            int32_t width, int32_t height, int32_t rounding)
{
    if (factor < 1)
        return;
    const Area x = clipped({dx, sx, width}, source->x_size(), x_size(), 1, factor);
    const Area y = clipped({dy, sy, height}, source->y_size(), y_size(), 1, factor);
    if (x.length < 1 || y.length < 1)
        return;
    const auto squares = unsigned(factor) * unsigned(factor);
    const unsigned added = rounding < 0 ? squares - 1 : rounding == 0 ? squares / 2 : 0;
    constexpr int MOST_IN_16_BITS = 257;
    if (factor <= MOST_IN_16_BITS)
        reduce<uint16_t>(*this, *source, x, y, factor, added);
    else
        reduce<uint32_t>(*this, *source, x, y, factor, added);
}
