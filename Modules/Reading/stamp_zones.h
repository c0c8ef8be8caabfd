// Zones that hold the words of a stamp over print. The page shows other text there, so each stamp is read by itself, set level.
#pragma once

#include "page.h"
#include "stamps_over_print.h"

namespace reading {

struct StampZone {
    int index;
    RECT place;                    // on the image
    std::shared_ptr<CImage> words; // in shades of grey, around the same middle
};

std::vector<StampZone> stamp_zones_of(CImage &image);

// Nothing but what is certain: letters worn off make other words. `enlarged`: how large the other zones are read.
ReadZone read_stamp(const StampZone &stamp, float enlarged, ReadingMode mode, const std::shared_ptr<ReaderPool> &readers);

} // namespace reading
