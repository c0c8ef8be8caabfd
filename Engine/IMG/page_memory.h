// What the rooms remember of a page, beside what img.h shows of it. Hosts derive classes from CImage, which must not grow for that.
#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "img.h"
#include "imgapi.h"
#include "rects.h"

struct PageMemory {
    static PageMemory &of(CImage &page) { return *page.memory_; }
    static const PageMemory &of(const CImage &page) { return *page.memory_; }

    std::shared_ptr<struct EarlyReading> earlyReading; // of its text, before the host asked for it
    std::vector<IMG_CLEARED> cleared;                  // by the host; the page's file shows it still
    uint64_t sumWithoutNeedlePrint = 0;                // of pixels that were searched for it

    // What its zones were, whatever the host has made of them since. None where the page has other pixels now.
    std::vector<CZone> zonesFound;                           // on it, and read unless the host had edited them before
    std::vector<CZone> zonesOfText;                          // in which its text was read
    std::shared_ptr<struct TextBeforeEdits> textBeforeEdits; // OCRMGR/zones/text_in_zones.cpp

    void keep_zones_found(const CImage &page) { zonesFound = page.zones_; }
    void keep_zones_of_text(const CImage &page) { zonesOfText = page.zones_; }
    bool are_zones_edited(const CImage &page) const
    {
        return !zonesFound.empty() &&
               !std::ranges::equal(page.zones_, zonesFound, [](const CZone &zone, const CZone &found) {
                   return SameRect(zone.rect, found.rect) && zone.type == found.type;
               });
    }

    // They lie elsewhere on a page that was turned.
    void forget_zones()
    {
        zonesFound.clear();
        zonesOfText.clear();
    }
};
