// The shades and colours of single pixels, of a page of any depth.
#pragma once

#include "img.h"

namespace atm {

class Pixels {
public:
    explicit Pixels(CImage &image)
        : image_(image), lock_(&image), palette_(image.IsPalette() ? image.GetPaletteAddress() : nullptr)
    {
    }

    bool black_and_white() const { return bits() == 1; }
    explicit operator bool() const { return lock_ && (bits() == 1 || bits() == 8 || bits() == 24); }

    uint32_t color(int x, int y) const // 0xRRGGBB
    {
        const uint8_t *const line = image_.GetLineAddress(y);
        if (bits() == 1)
            return line[x / 8] & 0x80 >> x % 8 ? 0 : 0xFFFFFF;
        const uint8_t *const p = bits() == 24 ? line + 3 * x : palette_ ? palette_ + 3 * line[x] : nullptr;
        if (!p)
            return line[x] * 0x10101u;
        const bool turned = bits() == 24 && image_.GetFormat() & IMG_FORMAT_BGR;
        return uint32_t(p[turned ? 2 : 0] << 16 | p[1] << 8 | p[turned ? 0 : 2]);
    }
    int grey(int x, int y) const
    {
        const uint32_t c = color(x, y);
        return int((c >> 16) + 2 * (c >> 8 & 255) + (c & 255)) / 4;
    }

private:
    int bits() const { return image_.BitsPerPixel(); }

    CImage &image_;
    const BitmapLock lock_;
    const uint8_t *const palette_;
};

} // namespace atm
