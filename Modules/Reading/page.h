// From the zones of a page to their letters.
#pragma once

#include "place.h"
#include "shades.h"

namespace reading {

struct TableCell {
    Box box;
    bool leftRule, topRule, rightRule, bottomRule;
};

struct ZoneJob {
    int index; // in the image
    Box area;
    std::string allowed; // characters in UTF-8, empty: all
    std::vector<TableCell> cells;
};

struct ReadLetter {
    uint16_t code; // internal
    Box box;
    float confidence; // 0 to 100
    float stroke;     // width of the strokes in pixels, 0 unknown
    bool startsWord;
    bool underlined;
    float slant;                      // of its word, as measure_slant() tells it
    std::array<uint16_t, 2> others{}; // what else it may be; 0 nothing
};

using ReadLine = std::vector<ReadLetter>;

struct ReadZone {
    int index;
    std::vector<ReadLine> lines;
};

// The zones in the order of the jobs. watch() is called on the calling thread while the page is read; when it
// answers false the reading ends and the result is not complete.
std::vector<ReadZone> read_page(Bitmap page, const Shades &shades, const std::vector<ZoneJob> &zones, ReadingMode mode,
                                ReaderPool &readers, const std::function<bool(double done)> &watch);

} // namespace reading
