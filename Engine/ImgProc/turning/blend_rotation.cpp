// Rotation of grey and colour pages by shears whose amounts are fractions of a pixel.
//
// A pixel is blended from the two that it falls between, with weights of 16 bits.

#include "ImgProc/turning/blend_rotation.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <new>
#include <vector>

#include "Ground/side_by_side.h"
#include "Ground/stop_point.h"
#include "Ground/thread_settings.h"
#include "IMG/image_calls.h"
#include "IMG/shared_bitmap.h"

namespace {

constexpr uint32_t ONE = 65536;
constexpr uint8_t BEYOND = 255; // what lies past the edge

struct Offset {
    int whole;
    uint32_t part;
    bool forward; // towards higher positions

    explicit Offset(double amount) : forward(amount >= 0)
    {
        const double size = std::abs(amount);
        whole = int(std::min(size, 1e9));
        part = uint32_t((size - whole) * ONE);
    }
};

uint8_t blend(uint8_t near, uint8_t far, uint32_t part) { return uint8_t((far * part + near * (ONE - part)) >> 16); }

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

// Neighbouring columns with the same whole offset are blended together, line by line.
void move_columns(const BitmapView &page, int channels, double slope, uint8_t fill)
{
    const int bytes = page.width * channels;
    const std::unique_ptr<uint8_t, decltype(&ZovMemFree)> copy(
        static_cast<uint8_t *>(ZovMemAlloc(ZOV_MEM_PLAIN, size_t(bytes) * size_t(page.height))), ZovMemFree);
    if (!copy)
        throw std::bad_alloc();
    in_bands(page.height, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            std::copy_n(page.line(y), bytes, copy.get() + std::ptrdiff_t(y) * bytes);
    });
    const std::vector<uint8_t> edge(size_t(bytes), BEYOND);

    std::vector<uint32_t> parts(edge.size());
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
    const auto source = [&](int y) {
        return y >= 0 && y < page.height ? copy.get() + std::ptrdiff_t(y) * bytes : edge.data();
    };
    const auto blend_line = [&](int y) {
        uint8_t *line = page.line(y);
        for (const Strip &strip : strips) {
            const int near = strip.forward ? y - strip.whole : y + strip.whole;
            if (near < 0 || near >= page.height) {
                std::fill(line + strip.first, line + strip.end, fill);
                continue;
            }
            const uint8_t *a = source(near), *b = source(strip.forward ? near - 1 : near + 1);
            for (int i = strip.first; i < strip.end; ++i)
                line[i] = blend(a[i], b[i], parts[size_t(i)]);
        }
    };
    in_bands(page.height, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            stop_point();
            blend_line(y);
        }
    });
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
    check(own_pixels(image));
    {
        const LockedPixels page(&image);
        if (std::abs(u) >= STEEPEST_TWO_SHEARS) {
            const double cosine = 1 / std::sqrt(u * u + 1), sine = cosine * u, slope = (cosine - 1) / sine;
            move_lines(page, channels, slope, fill);
            move_columns(page, channels, sine, fill);
            move_lines(page, channels, slope, fill);
        } else {
            move_columns(page, channels, u, fill);
            move_lines(page, channels, -u / (u * u + 1), fill);
        }
    }
    if (image.GetBin())
        image.AttachBin(nullptr, 0, 0);
}
