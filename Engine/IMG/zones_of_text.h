// The zones in which the text of a page was read, whatever its host has made of them since. None where nothing was read, or where the
// page has other pixels now.
#pragma once

#include "img.h"

struct ZonesOfText {
    static void keep(CImage &page) { page.zonesOfText_ = page.zones_; }
    static const std::vector<CZone> &of(const CImage &page) { return page.zonesOfText_; }
};
