// Pages that are one black-and-white picture, as scanners and fax machines make them.
//
// Drawn with other pixels than their own, their letters become blurred, and documents made of them many times as large. The
// program pdfimages tells which pictures a page has; whether there is anything else on it shows when it is drawn.
#pragma once

#include <functional>

#include "zovtypes.h"

// The pixels of the picture when the page, counted from 0, has only this one, in black and white; else 0. How much of the page it
// covers is not asked. `stop` is asked now and then.
SIZE only_picture(int file, uint32_t page, const std::function<bool()> &stop);
