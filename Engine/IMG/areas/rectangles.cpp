// Filling and inverting rectangles of an image, single pixels, and mirroring in place.

#include <algorithm>
#include <array>
#include <cstdlib>
#include <vector>

#include "IMG/grey.h"
#include "IMG/lines/line_reader.h"
#include "imgapi.h"
#include "qvkit/kernels.h"

namespace {

// The rectangle, or the whole image, in bits and in memory lines, where it can be worked on; false with the reason in
// the error word.
bool memory_area(const CImage &image, const RECT *rect, RECT &bits)
{
    const RECT area = rect ? *rect : image.Bounds();
    if (!image.RectValidate(&area))
        return false;
    const int32_t depth = image.BitsPerPixel();
    bits = {area.left * depth, area.top, area.right * depth, area.bottom};
    if (image.GetFormat() & IMG_FORMAT_BOTTOMUP) {
        bits.top = image.Height() - area.bottom;
        bits.bottom = image.Height() - area.top;
    }
    return true;
}

bool covers(const CImage &image, const RECT *rect)
{
    const RECT bounds = image.Bounds();
    return !rect || RContainsRect(rect, &bounds);
}

constexpr int COLORS = 256;
using Colors = std::array<bool, COLORS>; // of a palette

Colors colors_in(const CImage &image, const RECT &rect)
{
    Colors colors{};
    for (int32_t y = rect.top; y < rect.bottom; ++y) {
        const uint8_t *const line = image.GetLineAddress(y);
        for (int32_t x = rect.left; x < rect.right; ++x)
            colors[line[x]] = true;
    }
    return colors;
}

// An opposite colour that the page lacks takes the last place that no pixel has, as cleared areas have the first one. Where each
// place is in use, the nearest colour has to do.
uint8_t opposite_of(const uint8_t *color, uint8_t *palette, Colors &used)
{
    int nearest = 0, least = INT32_MAX, unused = -1;
    for (int i = 0; i < COLORS; ++i) {
        int distance = 0;
        for (int c = 0; c < 3; ++c)
            distance += std::abs(255 - color[c] - palette[3 * i + c]);
        if (!used[i]) {
            unused = i;
        } else if (distance < least) {
            nearest = i;
            least = distance;
        }
    }
    if (least == 0 || unused < 0)
        return uint8_t(nearest);
    used[unused] = true;
    std::transform(color, color + 3, palette + 3 * unused, [](uint8_t value) { return uint8_t(~value); });
    return uint8_t(unused);
}

void invert_colors(CImage &image, const RECT &rect)
{
    uint8_t palette[PALETTE_BYTES], opposites[COLORS] = {};
    image.GetPalette(palette);
    Colors used = colors_in(image, image.Bounds());
    const Colors inverted = colors_in(image, rect);
    for (int i = 0; i < COLORS; ++i)
        if (inverted[i])
            opposites[i] = opposite_of(palette + 3 * i, palette, used);
    for (int32_t y = rect.top; y < rect.bottom; ++y) {
        uint8_t *const line = image.GetLineAddress(y);
        std::transform(line + rect.left, line + rect.right, line + rect.left,
                       [&](uint8_t index) { return opposites[index]; });
    }
    image.SetPalette(palette);
}

} // namespace

int32_t CImage::ClearRect(const RECT *rect)
{
    BitmapLock lock(this);
    RECT bits;
    if (!lock || !memory_area(*this, rect, bits))
        return 0;
    ::ClearRect(lock.bits(), bytesPerLine_, &bits);
    SetModifiedFlag(1);
    return 1;
}

int32_t CImage::SetRect(const RECT *rect)
{
    BitmapLock lock(this);
    RECT bits;
    if (!lock || !memory_area(*this, rect, bits))
        return 0;
    SetRectBits(lock.bits(), bytesPerLine_, bits.left, bits.top, bits.right - bits.left, bits.bottom - bits.top);
    SetModifiedFlag(1);
    return 1;
}

int32_t CImage::InvertRect(const RECT *rect)
{
    BitmapLock lock(this);
    RECT bits;
    if (!lock || !memory_area(*this, rect, bits))
        return 0;
    const bool whole = covers(*this, rect);
    if (whole && palette_)
        invertPalette();
    else if (palette_)
        invert_colors(*this, *rect);
    else
        InvertRectBits(lock.bits(), bytesPerLine_, bits.left, bits.top, bits.right - bits.left, bits.bottom - bits.top);
    if (whole)
        SetInversion(!GetInversion());
    else
        SetModifiedFlag(1);
    return 1;
}

// ---- single pixels ----

namespace {

struct PixelPlace {
    uint8_t *byte;
    int shift;
    uint8_t mask;
};

// Of depths 1, 4 and 8 only.
bool find_pixel(const CImage &image, int32_t x, int32_t y, PixelPlace &place)
{
    const int depth = image.BitsPerPixel();
    if (x < 0 || x >= image.Width() || y < 0 || y >= image.Height() || (depth != 1 && depth != 4 && depth != 8))
        return false;
    const int64_t bit = int64_t(x) * depth;
    place = {image.GetLineAddress(y) + bit / 8, int(8 - depth - bit % 8), uint8_t((1 << depth) - 1)};
    return true;
}

} // namespace

uint8_t CImage::GetPixel(int32_t x, int32_t y)
{
    BitmapLock lock(this);
    PixelPlace place;
    if (!lock || !find_pixel(*this, x, y, place))
        return 0;
    return *place.byte >> place.shift & place.mask;
}

uint8_t CImage::SetPixel(int32_t x, int32_t y, uint8_t value)
{
    BitmapLock lock(this);
    PixelPlace place;
    if (!lock || !find_pixel(*this, x, y, place))
        return 0;
    const uint8_t before = *place.byte >> place.shift & place.mask;
    *place.byte = (*place.byte & ~(place.mask << place.shift)) | (value & place.mask) << place.shift;
    return before;
}

// ---- mirroring ----

int32_t CImage::FlipVertical()
{
    BitmapLock lock(this);
    if (!lock)
        return 0;
    for (int32_t top = 0, bottom = height_ - 1; top < bottom; ++top, --bottom) {
        uint8_t *line = lock.bits() + ptrdiff_t(top) * bytesPerLine_;
        std::swap_ranges(line, line + bytesPerLine_, lock.bits() + ptrdiff_t(bottom) * bytesPerLine_);
    }
    return 1;
}

// Reads the mirrored lines and puts each back into its place.
int32_t CImage::FlipHorizontal()
{
    std::unique_ptr<LineReader> reader = LineReader::open(*this, nullptr, IMG_ROTATE_NO | IMG_ROTATE_MIRROR);
    if (!reader)
        return 0;
    std::vector<uint8_t> line(reader->bytes_per_line());
    for (int32_t y = 0; y < height_; ++y) {
        reader->read(line.data());
        std::copy(line.begin(), line.end(), GetLineAddress(y));
    }
    return 1;
}
