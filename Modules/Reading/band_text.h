// The two ways in which readers find the letters of a band.
#pragma once

#include "texts.h"

namespace reading {

// What was read of a band, and the blobs of each line. One may go on in another size: that is an entry of its own.
struct BandText {
    std::vector<CharacterLine> lines;
    std::vector<std::vector<uint32_t>> shares;
    std::vector<bool> goOn; // the line before
};

// ---- single_lines.cpp ----
// For readers that see each line by itself.
BandText read_lines(Reader &reader, const Text &zone, std::span<const TextLine> found, const ReadingMode &mode,
                    const StopTest &stop);

// ---- lone_figures.cpp ----
struct LineText {
    std::span<const uint32_t> blobs;
    std::vector<CharacterLine> *read;
};
// The groups II and III alone in their cells come out as "Il" or nothing, and "11" and "0" in a column of numbers as "ll", "1" or "O".
void read_lone_signs(const Ink &ink, std::span<const LineText> lines, const std::string &allowed);

// ---- whole_blocks.cpp ----
// For those that find the lines of a block themselves.
BandText read_block(Reader &reader, const Text &zone, std::span<const TextLine> found, const ReadingMode &mode,
                    const StopTest &stop);

} // namespace reading
