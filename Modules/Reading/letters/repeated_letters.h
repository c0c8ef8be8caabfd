// Letters that stand twice side by side and are read once: 1.56 for 11.56, Part II for Part III.
#pragma once

#include "print/place.h"

namespace reading {

// `blobs` are those of the line.
void read_repeated_letters(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs);

// A lone c is read as "Cc" now and then, and a round a as "al": both get a part of its ink.
void join_doubled_letters(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs);

} // namespace reading
