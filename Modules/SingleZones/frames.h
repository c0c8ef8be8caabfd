// The frames that forms print around a mark or a written character.
#pragma once

#include "zone_reader.h"

namespace zones {

struct Frame {
    Place outer;
    Place inner; // without the lines
};

enum class FrameShape { SQUARE, ANY };

// Upright boxes of four straight lines, as lines in reading order. Neighbours may share a side; what is written into
// them, or across them, does no harm. A box that is divided into boxes does not count itself; where squares are wanted,
// they go before others.
std::vector<std::vector<Frame>> find_frames(const Zone &zone, FrameShape wanted);

} // namespace zones
