// Letters of needle printers are rows of dots. Where they do not touch, the black-and-white image that a page keeps for
// recognition has strokes in their place, and the page's own greys do not fit it: CImage::GetBinmode() of that image has
// this bit.
#pragma once

#include <cstdint>

constexpr uint16_t BINMODE_JOINED_DOTS = 32;

// The same for print on patterned paper: the page's greys still have the pattern.
constexpr uint16_t BINMODE_PATTERN_LEFT_OUT = 16;

// What tells kinds of print apart has to see the dots: a further mode of GetBinImg(), otherwise BIN_ENHANCED.
constexpr int32_t BIN_OPEN_DOTS = 4;
