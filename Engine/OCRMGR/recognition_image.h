// What recognition and zone location ask of an image.
#pragma once

#include "img.h"

// 75 to 2400 dots per inch.
bool has_usable_resolution(const CImage &image);

// The black-and-white image changes its owner, so that it is not made twice. Locked images stay as they are.
void move_recognition_image(CImage &from, CImage &to);
