// Pages with print on tints of dots are read without the dots, and those with a stamp over their print, or a watermark beneath it,
// without its ink. Where a needle printer has filled in a form, the dots of its words are strokes. Pictures that were sharpened lose
// the lighter rims around their print.
#pragma once

#include <cstdint>
#include <memory>

#include "img.h"

// CImage::GetBinmode() of the black-and-white image that such a page keeps for recognition has this bit: the greys that fit the
// image are those of without_overprint().
constexpr uint16_t BINMODE_EVEN_TINTS = 8;

// The greys of a page whose tints were printed as dots, that was stamped, or that has a watermark or such rims, with paper in their
// place, and of one with needle print, with strokes in place of its dots; null for other pages.
ZOVAPI std::shared_ptr<CImage> without_overprint(CImage *page);
