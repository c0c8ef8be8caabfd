// Pictures for PDF files, compressed before they get there: 1-bit ones as faxes are, all others as JPEG. Each is a
// surface of one by one, to be scaled.
#pragma once

#include <cairo.h>
#include <memory>

#include "zovtypes.h"

struct FreeSurface {
    void operator()(cairo_surface_t *surface) const { cairo_surface_destroy(surface); }
};
using Surface = std::unique_ptr<cairo_surface_t, FreeSurface>;

// An area of the image, or all of it. Null when it cannot be read.
Surface picture_of(HIMG image, const RECT *area);
// The image's own file, when that is a JPEG with a picture of this size that PDF files can hold; else null.
Surface picture_of_file(HIMG image);
