// Pictures of libleptonica for the library.
#pragma once

#include <leptonica/allheaders.h>

#include "img.h"

// `bytes` has its bytes in order (pixEndianByteSwap), one bit for each pixel, and lives longer than the image.
inline void attach(CImage &image, PIX *bytes, int xres = 300, int yres = 300)
{
    tagIMAGE view{};
    view.bits = reinterpret_cast<uint8_t *>(pixGetData(bytes));
    view.width = pixGetWidth(bytes);
    view.height = pixGetHeight(bytes);
    view.bytesPerLine = pixGetWpl(bytes) * 4;
    view.xres = xres;
    view.yres = yres;
    view.bitsPerPixel = 1;
    image.Attach(view);
}
