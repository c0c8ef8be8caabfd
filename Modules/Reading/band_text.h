// The two ways in which readers find the letters of a band.
#pragma once

#include "texts.h"

namespace reading {

// What was read of a band, and the blobs of each line.
struct BandText {
    std::vector<CharacterLine> lines;
    std::vector<std::vector<uint32_t>> shares;
};

// ---- single_lines.cpp ----
// For readers that see each line by itself.
BandText read_lines(Reader &reader, const Text &zone, std::span<const TextLine> found, const ReadingMode &mode,
                    const StopTest &stop);

// ---- whole_blocks.cpp ----
// For those that find the lines of a block themselves.
BandText read_block(Reader &reader, const Text &zone, std::span<const TextLine> found, const ReadingMode &mode,
                    const StopTest &stop);

} // namespace reading
