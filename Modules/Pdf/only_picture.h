// Pages that are one black-and-white picture, as scanners and fax machines make them.
//
// Drawn with other pixels than their own, their letters become blurred, and documents made of them many times as large. The
// program pdfimages tells which pictures a page has; whether there is anything else on it shows when it is drawn.
#pragma once

#include <functional>

#include "zovtypes.h"

// The picture's pixels when the page, counted from 0, has only this one, in black and white, and it is as large as the page;
// else 0. `stop` is asked now and then.
SIZE only_picture(int file, uint32_t page, const std::function<bool()> &stop);
