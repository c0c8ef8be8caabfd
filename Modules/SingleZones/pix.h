// Pictures of the image library that free themselves.
#pragma once

#include <leptonica/allheaders.h>
#include <memory>

struct DestroyPix {
    void operator()(Pix *pix) const { pixDestroy(&pix); }
};
using PixPtr = std::unique_ptr<Pix, DestroyPix>;
