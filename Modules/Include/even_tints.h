// Pages with print on tints of dots are read without the dots.
#pragma once

#include <cstdint>
#include <memory>

#include "img.h"

// CImage::GetBinmode() of the black-and-white image that such a page keeps for recognition has this bit: the greys that fit the
// image are those of without_dots().
constexpr uint16_t BINMODE_EVEN_TINTS = 8;

// A grey or coloured page whose tints were printed as dots, with paper in their place; null for other pages.
ZOVAPI std::shared_ptr<CImage> without_dots(CImage *page);
