// Images for the tests: made from pixels, read back as pixels.
#pragma once

#include <algorithm>
#include <random>
#include <vector>

#include "bitmaps.h"
#include "img.h"

// Lines of blocks that look like words.
inline Bitmap text_like(std::mt19937 &random, int width, int height)
{
    Bitmap page(width, height);
    for (int top = 10; top + 30 < height; top += 50)
        for (int left = 20; left + 20 < width; left += 15 + int(random() % 20))
            for (int y = top, end = top + 10 + int(random() % 20); y < end; y++)
                for (int x = left; x < left + 10; x++)
                    page.set(x, y);
    return page;
}

// Makes the image a copy of a bitmap of any depth.
inline void fill_page(CImage &image, const Bitmap &bitmap, int depth = 1, int resolution = 300)
{
    if (!image.Create({bitmap.width, bitmap.height}, {resolution, resolution}, uint16_t(depth)))
        throw std::bad_alloc();
    BitmapLock lock(&image);
    for (int y = 0; y < bitmap.height; y++)
        std::copy_n(bitmap.line(y), bitmap.stride, image.GetLineAddress(y));
}

// The lines without what lies behind the last pixel.
inline Bitmap bitmap_of(CImage &image)
{
    Bitmap bitmap(image.Width(), image.Height(), image.BitsPerPixel());
    BitmapLock lock(&image);
    const int used = image.Width() * image.BitsPerPixel() % 8;
    for (int y = 0; y < bitmap.height; y++) {
        std::copy_n(image.GetLineAddress(y), bitmap.stride, bitmap.line(y));
        if (used)
            bitmap.line(y)[bitmap.stride - 1] &= uint8_t(0xFF00 >> used);
    }
    return bitmap;
}

inline std::vector<uint8_t> pixels_of(CImage &image) { return bitmap_of(image).bits; }

// Random pixels of any depth; what lies behind the last one is 0.
inline Bitmap noise_of(std::mt19937 &random, int width, int height, int depth)
{
    Bitmap bitmap(width, height, depth);
    const int used = width * depth % 8;
    for (int y = 0; y < height; y++) {
        std::generate_n(bitmap.line(y), bitmap.stride, [&] { return uint8_t(random()); });
        if (used)
            bitmap.line(y)[bitmap.stride - 1] &= uint8_t(0xFF00 >> used);
    }
    return bitmap;
}

// Leptonica's 24-bit images have the colours in the upper bytes of a word.
inline PixPtr colours_to_pix(const Bitmap &bitmap)
{
    PixPtr pix(pixCreate(bitmap.width, bitmap.height, 32));
    for (int y = 0; y < bitmap.height; y++)
        for (int x = 0; x < bitmap.width; x++) {
            const uint8_t *rgb = bitmap.line(y) + 3 * x;
            pixSetRGBPixel(pix.get(), x, y, rgb[0], rgb[1], rgb[2]);
        }
    return pix;
}

inline Bitmap colours_from_pix(Pix *pix)
{
    Bitmap bitmap(pixGetWidth(pix), pixGetHeight(pix), 24);
    for (int y = 0; y < bitmap.height; y++)
        for (int x = 0; x < bitmap.width; x++) {
            l_int32 r, g, b;
            pixGetRGBPixel(pix, x, y, &r, &g, &b);
            uint8_t *rgb = bitmap.line(y) + 3 * x;
            rgb[0] = uint8_t(r), rgb[1] = uint8_t(g), rgb[2] = uint8_t(b);
        }
    return bitmap;
}
