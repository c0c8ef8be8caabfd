// Pictures of the image library that free themselves.
#pragma once

#include <leptonica/allheaders.h>
#include <memory>
#include <new>

struct DestroyPix {
    void operator()(Pix *pix) const { pixDestroy(&pix); }
};
using PixPtr = std::unique_ptr<Pix, DestroyPix>;

// Of a function that answers null when memory is short.
inline PixPtr made(Pix *pix)
{
    if (!pix)
        throw std::bad_alloc();
    return PixPtr(pix);
}
