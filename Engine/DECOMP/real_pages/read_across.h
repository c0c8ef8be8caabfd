// Two columns side by side: are they read across, row by row, or down, one after the other?
//
// Labels and values, names and prices, a table are read across; addresses, notices, prose, two lists with a heading each
// down. No single measure tells the two apart, so the rule is learnt from many pages with known text: bench/read_across.py
// makes it anew.
#pragma once

#include <array>

#include "DECOMP/real_pages/text_columns.h"

namespace decomp {

struct Context;

// What the rule looks at, in its order: all free of the resolution and the size of the print. `l` and `r` are the columns.
constexpr const char *PAIR_MEASURES[] = {
    "level",   "offset",      "fewer",       "rows",      "step",     "step_of_page", "gap",       "white",
    "width_l", "width_r",     "mean_l",      "mean_r",    "full_l",   "full_r",       "begin",     "end",
    "tall_r",  "dots",        "size",        "above",     "below",    "before",       "behind",    "behind_gap",
    "place",   "share",       "starts",      "lone_l",    "lone_r",   "uneven",       "rules",     "narrow",
    "unlike",  "unlike_mean", "unlike_tall", "tall",      "steps",    "repeats",      "end_l",     "begin_r",
    "names_l", "names_r",     "numbers_l",   "numbers_r", "colons_l", "hyphens_l",    "hyphens_r", "alley"};
using PairMeasures = std::array<float, std::size(PAIR_MEASURES)>;
PairMeasures MeasurePair(const Context &, const Column &left, const Column &right);

// Above 0 across, below 0 down; beyond SURE nearly certain. Of the pairs between LIKELY and SURE 82 of 83 are read across.
float ReadAcross(const PairMeasures &);
constexpr float LIKELY = 1, SURE = 2.5f;

} // namespace decomp
