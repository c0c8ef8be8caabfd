// Two columns side by side, as they are measured to tell whether they are read across (columns/read_across.cpp).
#pragma once

#include <array>
#include <vector>

#include "DECOMP/words/column.h"

namespace decomp {

// What the rule looks at, in its order: all free of the resolution and the size of the print. `l` and `r` are the columns.
constexpr const char *PAIR_MEASURES[] = {
    "level",   "offset",      "fewer",       "rows",      "step",     "step_of_page", "gap",       "white",
    "width_l", "width_r",     "mean_l",      "mean_r",    "full_l",   "full_r",       "begin",     "end",
    "tall_r",  "dots",        "size",        "above",     "below",    "before",       "behind",    "behind_gap",
    "place",   "share",       "starts",      "lone_l",    "lone_r",   "uneven",       "rules",     "narrow",
    "unlike",  "unlike_mean", "unlike_tall", "tall",      "steps",    "repeats",      "end_l",     "begin_r",
    "names_l", "names_r",     "numbers_l",   "numbers_r", "colons_l", "hyphens_l",    "hyphens_r", "alley"};
using PairMeasures = std::array<float, std::size(PAIR_MEASURES)>;

// How two columns are read, as the rule answers.
class Reading {
public:
    Reading() = default;
    explicit Reading(float across) : across_(across) {}
    static Reading MeanOf(const std::vector<Reading> &some)
    {
        float sum = 0;
        for (const Reading &reading : some)
            sum += reading.across_;
        return Reading(sum / float(some.size()));
    }

    bool surely_across() const { return across_ > SURELY_ACROSS; }
    bool likely_across() const { return across_ > LIKELY; }
    bool rather_across() const { return across_ > 0; }
    bool likely_down() const { return across_ < -LIKELY; }
    bool surely_down() const { return across_ < SURELY_DOWN; }
    // Beside columns that are far more likely read across, the same answer says less.
    bool much_more_across(const Reading &other) const { return across_ > other.across_ + MUCH; }

private:
    // 0 is as likely across as down. Texts with much white in them seldom get less than -2, also when they are read apart.
    static constexpr float LIKELY = 1, SURELY_ACROSS = 2.5f, SURELY_DOWN = -2, MUCH = 3;
    float across_ = 0;
};

struct ColumnPair {
    Column left, right;
    PairMeasures measures{}; // what the rule is asked with, and learns from
    Reading reading;
};

} // namespace decomp
