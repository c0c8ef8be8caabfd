// Light print on photographs: the title of a cover, the name of a place.
#pragma once

#include <vector>

#include "ImgProc/white_print/dark_ground.h"

// Looks on the dark parts of a grey or colour page for print that is nearly white. The grounds lie on its black-and-white image,
// which has this size: an IMG_RESENH may have enlarged it.
std::vector<DarkGround> find_light_titles(CImage *source, SIZE page, int32_t enhancement, int white);

// The same on a black-and-white page whose dots stand for greys.
std::vector<DarkGround> find_light_titles_in_dots(CImage *source, SIZE page);
