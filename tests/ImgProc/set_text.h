// Pages with set text, and what a scanner makes of them.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <string>

#include "IMG/bitmaps.h"
#include "IMG/pages.h"

// Text in several sizes, black on white, 300 dpi.
inline PixPtr set_text(int width, int height)
{
    const std::string text =
        "The quick brown fox jumps over the lazy dog while seven wizards, 1234567890 in number, quietly "
        "box five dozen jugs of (very) old liquor; none of them knew why. ";
    PixPtr page(pixCreate(width, height, 1));
    pixSetResolution(page.get(), 300, 300);
    const int margin = width / 12;
    int y = margin;
    for (int paragraph = 0;; ++paragraph) {
        L_BMF *font = bmfCreate(nullptr, 8 + paragraph % 5 * 2);
        l_int32 room = 0, overflow = 0;
        Sarray *lines = bmfGetLineStrings(font, (text + text).c_str(), width - 2 * margin, 0, &room);
        sarrayDestroy(&lines);
        const bool fits = y + room < height - margin;
        if (fits)
            pixSetTextblock(page.get(), font, (text + text).c_str(), 1, margin, y + font->baselinetab['A' - 32],
                            width - 2 * margin, 0, &overflow);
        bmfDestroy(&font);
        if (!fits)
            return page;
        y += room + 40;
    }
}

// Grey, slightly out of focus, with noise, and darker towards the lower right corner by up to `shade`.
inline PixPtr scan(Pix *page, double shade)
{
    const int width = pixGetWidth(page), height = pixGetHeight(page);
    PixPtr sharp(pixConvert1To8(nullptr, page, 235, 60));
    PixPtr grey(pixBlockconv(sharp.get(), 1, 1));
    pixSetResolution(grey.get(), 300, 300);
    uint32_t noise = 1;
    for (int y = 0; y < height; ++y) {
        l_uint32 *line = pixGetData(grey.get()) + size_t(y) * pixGetWpl(grey.get());
        for (int x = 0; x < width; ++x) {
            noise = noise * 1664525 + 1013904223;
            const double light = 1 - shade * x / width * y / height;
            SET_DATA_BYTE(line, x, std::clamp(int(GET_DATA_BYTE(line, x) * light) + int(noise >> 28) - 8, 0, 255));
        }
    }
    return grey;
}

// How well the black pixels agree, 1 for equal pages.
inline double agreement(Pix *a, Pix *b)
{
    l_int32 both = 0, inA = 0, inB = 0;
    PixPtr common(pixAnd(nullptr, a, b));
    pixCountPixels(common.get(), &both, nullptr);
    pixCountPixels(a, &inA, nullptr);
    pixCountPixels(b, &inB, nullptr);
    return 2.0 * both / (inA + inB);
}

inline std::unique_ptr<CImage> image_of(Pix *page)
{
    auto image = std::make_unique<CImage>();
    fill_page(*image, from_pix(page));
    return image;
}
