// What the zones of a page were, whatever its host has made of them since. None where the page has other pixels now.
#pragma once

#include <algorithm>

#include "img.h"
#include "rects.h"

// Those in which its text was read.
struct ZonesOfText {
    static void keep(CImage &page) { page.zonesOfText_ = page.zones_; }
    static std::vector<CZone> &of(CImage &page) { return page.zonesOfText_; }
};

// Those that were found on it, and read unless the host had edited them before.
struct ZonesFound {
    static void keep(CImage &page) { page.zonesFound_ = page.zones_; }
    static const std::vector<CZone> &of(const CImage &page) { return page.zonesFound_; }
    static bool are_edited(const CImage &page)
    {
        return !page.zonesFound_.empty() &&
               !std::ranges::equal(page.zones_, page.zonesFound_, [](const CZone &zone, const CZone &found) {
                   return SameRect(zone.rect, found.rect) && zone.type == found.type;
               });
    }
};
