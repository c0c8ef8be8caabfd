// Runs of recognised letters: the pieces between two line ends, and which of them stand on one text line.
//
// measure_run()   edges, size and baselines of a run, robust against single odd letters
// cut_runs()      a text in runs
// build_lines()   the runs sorted from the top, and put side by side where they continue each other
//
// Sizes are in pixels. Letters of unknown size (0 and 255 points) take the size of their run's boxes.
#pragma once

#include <vector>

#include "zovtypes.h"

namespace letters {

struct TextRun {
    int first, count; // letters
    int left, right;
    int size;
    int firstBase, lastBase; // baseline at both ends

    int bases() const { return firstBase + lastBase; } // twice the middle of the baseline
};

inline bool known_size(uint8_t points) { return points != 0 && points != 255; }

enum class Baseline { OF_BOX, OF_ENGINE };
TextRun measure_run(const LETTER *letters, int first, int count, int yres, Baseline = Baseline::OF_BOX);

// Cut behind every letter that has one of the ends.
std::vector<TextRun> cut_runs(const LETTER *letters, int count, uint8_t ends, int yres, Baseline = Baseline::OF_BOX);

using RunLine = std::vector<int>; // runs from left to right
std::vector<RunLine> build_lines(std::vector<TextRun> &runs);

} // namespace letters
