// The shades and colours of single pixels, of a page of any depth.
#pragma once

#include "IMG/image_calls.h"
#include "img.h"

namespace atm {

class Pixels {
public:
    explicit Pixels(CImage &image)
        : lock_(&image), depth_(image.BitsPerPixel()), bitmap_(lock_ ? pixels_of(&image, lock_.bits()) : BitmapView{}),
          palette_(image.IsPalette() ? image.GetPaletteAddress() : nullptr),
          isTurned_(depth_ == 24 && image.GetFormat() & IMG_FORMAT_BGR)
    {
    }

    bool black_and_white() const { return depth_ == 1; }
    explicit operator bool() const { return lock_ && (depth_ == 1 || depth_ == 8 || depth_ == 24); }

    uint32_t color(int x, int y) const // 0xRRGGBB
    {
        const uint8_t *const line = bitmap_.line(y);
        if (depth_ == 1)
            return line[x / 8] & 0x80 >> x % 8 ? 0 : 0xFFFFFF;
        const uint8_t *const p = depth_ == 24 ? line + 3 * x : palette_ ? palette_ + 3 * line[x] : nullptr;
        if (!p)
            return line[x] * 0x10101u;
        return uint32_t(p[isTurned_ ? 2 : 0] << 16 | p[1] << 8 | p[isTurned_ ? 0 : 2]);
    }
    int grey(int x, int y) const
    {
        if (depth_ == 8 && !palette_)
            return bitmap_.line(y)[x];
        const uint32_t c = color(x, y);
        return int((c >> 16) + 2 * (c >> 8 & 255) + (c & 255)) / 4;
    }

private:
    const BitmapLock lock_;
    const int depth_;
    const BitmapView bitmap_;
    const uint8_t *const palette_;
    const bool isTurned_;
};

} // namespace atm
