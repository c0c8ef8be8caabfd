// The words of stamps. The page is read without their ink, so each stamp is read by itself, set level.
#pragma once

#include "page.h"
#include "stamps_over_print.h"

namespace reading {

struct StampZone {
    int index;                     // of the zone that its words belong to
    bool alone;                    // which holds no other text
    bool overText;                 // of another zone
    std::string allowed;           // as in its job
    RECT place;                    // on the image
    std::shared_ptr<CImage> words; // in shades of grey, around the same middle
};

std::vector<StampZone> stamp_zones_of(CImage &image);

// Puts them behind the text that the stamp covers, unless `watch` stops it. `enlarged`: how large the zones were read.
void add_words(const StampZone &stamp, float enlarged, ReadingMode mode, const std::shared_ptr<ReaderPool> &readers,
               const Watch &watch, std::vector<ReadZone> &zones);

} // namespace reading
