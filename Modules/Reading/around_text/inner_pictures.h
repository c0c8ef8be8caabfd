// Pictures inside a text: those in the cells of a table, and those that stand in the rows of a list.
#pragma once

#include "lines/ink.h"
#include "print/zones.h"

class CImage;

namespace reading {

// Takes their ink from the page: it was read as letters, and as ends of the words beside it.
void clear_inner_pictures(Bitmap &page, const CImage &image, const std::vector<ZoneJob> &jobs);

} // namespace reading
