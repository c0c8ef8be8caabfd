// Stamps over the print of a page, and slanted ones beside it. The page is read without them (even_tints.h): documents show them,
// and their words are read by themselves.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <vector>

#include "img.h"
#include "rects.h"

class PixelMap;

struct StampOverPrint {
    RECT place; // of its ink on the page
    std::shared_ptr<const PixelMap> parts;
};

// A place may have been told in twips since, or on a straightened copy of the page.
inline bool is_place_of_stamp(const RECT &place, const RECT &stamp)
{
    return 10 * Area(Intersect(place, stamp)) > 9 * Area(Hull(place, stamp));
}

// The zone with its words has its very place, but for what twips round away. Text of the page may lie nearly there.
inline bool is_zone_of_stamp(const RECT &zone, const RECT &stamp)
{
    constexpr int ROUNDED = 2; // pixels
    return std::max({std::abs(zone.left - stamp.left), std::abs(zone.top - stamp.top),
                     std::abs(zone.right - stamp.right), std::abs(zone.bottom - stamp.bottom)}) <= ROUNDED;
}

using StampsOverPrint = std::shared_ptr<const std::vector<StampOverPrint>>;

// Null where a page has none.
ZOVAPI StampsOverPrint stamps_over_print(CImage *page);

// Its ink on white, without the print, and as many white pixels around it. The page has 8 or 24 bits, and may show the colours of
// the one where the stamp was found.
ZOVAPI std::shared_ptr<CImage> ink_of_stamp(const StampOverPrint &stamp, CImage *page, int margin = 0);

// Its lines of text, turned level around the middle of its place and as dark as print, in 8 bits, with a margin. Null where it has
// none.
ZOVAPI std::shared_ptr<CImage> words_of_stamp(const StampOverPrint &stamp, CImage *page);
