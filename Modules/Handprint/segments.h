// Where the digits of a zone are.
//
// On a form each box holds one, and so does each place of a comb. Pale boxes are often seen in part: what stands beside
// them counts as well. Boxes that the scanner does not see are found by their pitch, when the host names it.
// Otherwise the blobs of a line are the digits: pieces above each other go together, and what is too wide is cut where
// that gives better digits.
#pragma once

#include <functional>

#include "blobs.h"
#include "page_ink.h"

namespace handprint {

struct Written {
    zones::Blob blob;
    int gaps = 0;          // empty boxes, or a wide gap, before it
    bool isSign = false;   // a stop or a dash, too small for a digit
    bool isGuess = false;  // lower than the others, as straight as a printed line, or cut off from another
    bool isOnLine = false; // where a bar of it may have gone with the line that it lay on
};
using WrittenLine = std::vector<Written>;

struct Boxes {
    int height = 0, width = 0, space = 0; // pixels of the zone; 0 unknown
};

// strangeness: how little a picture looks like a digit.
std::vector<WrittenLine> find_digits(const PageInk &ink, int resolution, const Boxes &boxes,
                                     const std::function<float(Pix *)> &strangeness);

} // namespace handprint
