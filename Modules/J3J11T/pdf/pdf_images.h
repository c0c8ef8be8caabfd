// Pictures for PDF files, compressed before they get there: 1-bit ones as JBIG2, all others as JPEG. Each is a
// surface of one by one, to be scaled.
#pragma once

#include <cairo.h>
#include <memory>
#include <vector>

#include "zovtypes.h"

struct FreeSurface {
    void operator()(cairo_surface_t *surface) const { cairo_surface_destroy(surface); }
};
using Surface = std::unique_ptr<cairo_surface_t, FreeSurface>;

// Of a type that PDF files hold as it is (CAIRO_MIME_TYPE_...).
Surface picture_of_data(const char *type, std::vector<uint8_t> data);
// An area of the image, or all of it. Null when it cannot be read.
Surface picture_of(HIMG image, const RECT *area);
// The image's own file, when that is a JPEG with a picture of this size that PDF files can hold; else null.
Surface picture_of_file(HIMG image);
