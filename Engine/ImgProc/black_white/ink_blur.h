// The grey that black dots on white stand for, seen from afar.
#pragma once

#include <cstdint>
#include <vector>

#include "IMG/pixel_rows.h"
#include "zovtypes.h"

constexpr int LEVELS = 128; // from paper to ink

// The weights of a pixel's neighbours, 256 in all.
std::vector<uint16_t> bell(double spread);

// The share of ink around every pixel of a rectangle, from 0 to LEVELS.
std::vector<uint8_t> blur(const BitmapView &page, const RECT &area, double spread);

// The same for a page of grey levels.
std::vector<uint8_t> blur_grey(const BitmapView &page, const RECT &area, double spread);
