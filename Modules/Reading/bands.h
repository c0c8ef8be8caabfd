// What is read of a band, a few lines of a text: all of it in one thread, up to the corrections of its lines.
#pragma once

#include "texts.h"

namespace reading {

std::vector<ReadLine> read_band(Reader &reader, const Text &zone, const Band &band, const ReadingMode &mode,
                                const Manner &manner, const StopTest &stop);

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

bool is_crowd_of_specks(const Ink &ink, std::span<const uint32_t> blobs);

} // namespace reading
