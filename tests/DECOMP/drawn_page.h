// A page drawn for a test: 1 bit, text as rows of small boxes.
#pragma once

#include <memory>

#include "DECOMP/flow.h"
#include "img.h"

struct DrawnPage {
    CImage image;

    DrawnPage(int width, int height, int xres = 300, int yres = 300) { image.Create({width, height}, {xres, yres}, 1); }

    void fill(RECT r) { image.SetRect(&r); }
    void clear(RECT r) { image.ClearRect(&r); }
    void frame(RECT r, int thickness)
    {
        fill(r);
        clear({r.left + thickness, r.top + thickness, r.right - thickness, r.bottom - thickness});
    }
    // Lines of 30 pixels every 50, words of five letters. The first word of a line is shorter or not, so spaces do not
    // stand below each other. All is as many times as large as told.
    void text(RECT r, int size = 1)
    {
        for (int y = r.top, first = 0; y + 30 * size <= r.bottom; y += 50 * size, first = (first + 2) % 5)
            for (int x = r.left, letter = first; x + 18 * size <= r.right; x += (++letter % 5 ? 22 : 40) * size)
                frame({x, y + (letter % 3 ? 8 : 0) * size, x + 18 * size, y + 30 * size}, 4 * size);
    }
    // The page as a scanner gives it in grey.
    void scan(CImage &grey)
    {
        grey.Create(image.Size(), image.Resolution(), 8);
        for (int y = 0; y < image.Height(); ++y)
            for (int x = 0; x < image.Width(); ++x)
                grey.GetLineAddress(y)[x] = image.GetPixel(x, y) ? 20 : 245;
    }
};

struct PageContext : decomp::Context {
    explicit PageContext(DrawnPage &page) { decomp::StartPage(*this, &page.image, page.image.Bounds()); }
};
