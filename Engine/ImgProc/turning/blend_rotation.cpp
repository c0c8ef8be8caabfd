// Rotation of grey and colour pages by shears whose amounts are fractions of a pixel.
//
// A pixel is blended from the two that it falls between, with weights of 16 bits.

#include "ImgProc/turning/blend_rotation.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "Ground/side_by_side.h"
#include "Ground/stop_point.h"
#include "Ground/thread_settings.h"
#include "IMG/image_calls.h"
#include "IMG/shared_bitmap.h"
#include "ImgProc/owned_bitmap.h"

namespace {

constexpr int ONE = 65536;
constexpr uint8_t BEYOND = 255; // what lies past the edge

struct Offset {
    int whole;
    uint16_t part;
    bool forward; // towards higher positions

    explicit Offset(double amount) : forward(amount >= 0)
    {
        const double size = std::abs(amount);
        whole = int(std::min(size, 1e9));
        part = uint16_t((size - whole) * ONE);
    }
};

// (far * part + near * (ONE - part)) / ONE in 16 bits, of which a compiler takes many at once: a difference below 0 counts as
// ONE more.
uint8_t blend(uint8_t near, uint8_t far, uint16_t part)
{
    const auto difference = uint16_t(far - near), share = uint16_t(uint32_t(difference) * part >> 16);
    return uint8_t(near + share - (far < near ? part : 0));
}

void blend_pixels(const uint8_t *near, const uint8_t *far, const uint16_t *parts, int count, uint8_t *__restrict to)
{
    for (int i = 0; i < count; ++i)
        to[i] = blend(near[i], far[i], parts[i]);
}

void move_line(uint8_t *line, int width, int channels, double amount, uint8_t fill, std::vector<uint8_t> &work)
{
    const Offset offset(amount);
    const int bytes = width * channels, distance = std::min(offset.whole, width) * channels;
    work.assign(line, line + bytes);
    if (distance >= bytes) {
        std::fill(line, line + bytes, fill);
        return;
    }
    const int rest = bytes - distance;
    const uint8_t *from = work.data();
    if (offset.forward) {
        std::fill(line, line + distance, fill);
        for (int i = 0; i < channels; ++i)
            line[distance + i] = blend(from[i], BEYOND, offset.part);
        for (int i = channels; i < rest; ++i)
            line[distance + i] = blend(from[i], from[i - channels], offset.part);
    } else {
        from += distance;
        for (int i = 0; i < rest - channels; ++i)
            line[i] = blend(from[i], from[i + channels], offset.part);
        for (int i = rest - channels; i < rest; ++i)
            line[i] = blend(from[i], BEYOND, offset.part);
        std::fill(line + rest, line + bytes, fill);
    }
}

void move_lines(const BitmapView &page, int channels, double slope, uint8_t fill)
{
    in_bands(page.height, [&](int first, int end) {
        std::vector<uint8_t> work;
        for (int y = first; y < end; ++y) {
            stop_point();
            move_line(page.line(y), page.width, channels, y * slope - 0.5 * slope * page.height, fill, work);
        }
    });
}

void copy_lines(const BitmapView &from, const BitmapView &to)
{
    in_bands(from.height, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            std::copy_n(from.line(y), std::min(std::abs(from.stride), std::abs(to.stride)), to.line(y));
    });
}

// Neighbouring columns with the same whole offset are blended together, line by line. `before` is the page as it was.
void move_columns(const BitmapView &before, const BitmapView &page, int channels, double slope, uint8_t fill)
{
    const int bytes = page.width * channels;
    const std::vector<uint8_t> edge(size_t(bytes), BEYOND);

    std::vector<uint16_t> parts(edge.size());
    struct Strip {
        int first, end, whole;
        bool forward;
    };
    std::vector<Strip> strips;
    for (int x = 0; x < page.width; ++x) {
        const Offset offset(x * slope - 0.5 * slope * page.width);
        std::fill_n(parts.begin() + x * channels, channels, offset.part);
        if (strips.empty() || strips.back().whole != offset.whole || strips.back().forward != offset.forward)
            strips.push_back({x * channels, x * channels, offset.whole, offset.forward});
        strips.back().end += channels;
    }
    const auto source = [&](int y) { return y >= 0 && y < page.height ? before.line(y) : edge.data(); };
    const auto blend_line = [&](int y) {
        uint8_t *line = page.line(y);
        for (const Strip &strip : strips) {
            const int near = strip.forward ? y - strip.whole : y + strip.whole;
            if (near < 0 || near >= page.height) {
                std::fill(line + strip.first, line + strip.end, fill);
                continue;
            }
            const uint8_t *a = source(near), *b = source(strip.forward ? near - 1 : near + 1);
            blend_pixels(a + strip.first, b + strip.first, &parts[size_t(strip.first)], strip.end - strip.first,
                         line + strip.first);
        }
        std::copy(before.line(y) + bytes, before.line(y) + std::abs(page.stride), line + bytes);
    };
    in_bands(page.height, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            stop_point();
            blend_line(y);
        }
    });
}

void turn_little(const BitmapView &before, const BitmapView &page, int channels, double tangent, uint8_t fill)
{
    move_columns(before, page, channels, tangent, fill);
    move_lines(page, channels, -tangent / (tangent * tangent + 1), fill);
}

void turn_far(const BitmapView &page, int channels, double tangent, uint8_t fill)
{
    const double cosine = 1 / std::sqrt(tangent * tangent + 1), sine = cosine * tangent, slope = (cosine - 1) / sine;
    move_lines(page, channels, slope, fill);
    const OwnedBitmap before(page.width, page.height, 8 * channels * page.width);
    copy_lines(page, before);
    move_columns(before, page, channels, sine, fill);
    move_lines(page, channels, slope, fill);
}

} // namespace

bool is_blended(const CImage &image)
{
    return ZovGetImgTLS()->interpolation && image.BitsPerPixel() >= 8 && !image.IsPalette();
}

void rotate_by_tangent(CImage &image, double tangent)
{
    const double u = -tangent;
    if (u == 0)
        return;
    const auto fill = uint8_t(GetDeskewFillValue(&image));
    const int channels = image.BitsPerPixel() / 8;
    if (std::abs(u) >= STEEPEST_TWO_SHEARS) {
        check(own_pixels(image));
        turn_far(LockedPixels(&image), channels, u, fill);
    } else if (const std::unique_ptr<CImage> old = take_pixels_out(image)) {
        const LockedPixels before(old.get()), page(&image);
        try {
            turn_little(before, page, channels, u, fill);
        } catch (...) { // stopped
            copy_lines(before, page);
            throw;
        }
    } else {
        check(own_pixels(image));
        const LockedPixels page(&image);
        const OwnedBitmap before(page.width, page.height, 8 * channels * page.width);
        copy_lines(page, before);
        turn_little(before, page, channels, u, fill);
    }
    if (image.GetBin())
        image.AttachBin(nullptr, 0, 0);
}
