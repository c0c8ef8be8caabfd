// Pages that are a black-and-white scan, as scanners and fax machines make them.
//
// Drawn with other pixels than their own, their letters become blurred, and documents made of them many times as large. The
// program pdfimages tells which pictures a page has; what else there is on it shows when it is drawn.
#pragma once

#include <functional>

#include "zovtypes.h"

// The pixels of the scan that the page, counted from 0, may be; 0 when its pictures are others. How much of the page it covers
// is not asked. `stop` is asked now and then.
SIZE scan_on_page(int file, uint32_t page, const std::function<bool()> &stop);
