// Thin grey lines of tables and forms: the black-and-white page has them in pieces, or not at all.
//
// On the grey page such a line is darker than the paper on both of its sides, pixel after pixel, however pale it is.
#pragma once

#include <memory>

#include "img.h"

// They alone, for a black-and-white page of this size; null where the source is no grey or colour page of the same size.
std::unique_ptr<CImage> PaleRules(SIZE size, SIZE resolution, CImage *source);

// A copy of the black-and-white page that has them whole.
std::unique_ptr<CImage> WithPaleRules(CImage *page, CImage *rules);
