// Letters of needle printers are rows of dots. Where they do not touch, the black-and-white image that a page keeps for
// recognition has strokes in their place, and the page's own greys do not fit it: CImage::GetBinmode() of that image has
// this bit.
#pragma once

#include <cstdint>
#include <memory>

#include "img.h"

constexpr uint16_t BINMODE_JOINED_DOTS = 32;

// The same for print on patterned paper: the page's greys still have the pattern.
constexpr uint16_t BINMODE_PATTERN_LEFT_OUT = 16;

// The same for print on tints of dots. The greys that fit it are those of without_dots().
constexpr uint16_t BINMODE_EVEN_TINTS = 8;

// A grey or coloured page whose tints were printed as dots, with paper in their place; null for other pages.
ZOVAPI std::shared_ptr<CImage> without_dots(CImage *page);

// What tells kinds of print apart has to see the dots: a further mode of GetBinImg(), otherwise BIN_ENHANCED.
constexpr int32_t BIN_OPEN_DOTS = 4;
