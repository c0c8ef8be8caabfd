// A 1-bit bitmap with rows and columns exchanged, so that vertical things can be searched like horizontal ones.
#ifndef TRANSPOSED_H
#define TRANSPOSED_H

#include "pixel_rows.h"

class Transposed {
public:
    explicit Transposed(const BitmapView &page);

    // Pixel (x, y) of this one is pixel (y, x) of the page.
    const BitmapView &pixels() const { return m_pixels; }

private:
    std::vector<uint64_t> m_words;
    BitmapView m_pixels;
};

#endif
