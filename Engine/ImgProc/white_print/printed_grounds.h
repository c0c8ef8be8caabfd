// Dark grounds that have white print on them.
#pragma once

#include <vector>

#include "ImgProc/white_print/dark_ground.h"

// Of a black-and-white page. The source is the grey or colour page that it was made of with this IMG_RESENH, or null. Those that
// are known already are left out.
std::vector<DarkGround> printed_grounds(CImage *page, CImage *source, int32_t enhancement,
                                        const std::vector<DarkGround> &known = {});
