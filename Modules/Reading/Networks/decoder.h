// From what the network says of each step along a line to the signs that it read.
//
// The network names a code at many steps, or none between two signs; a code that goes on is still the same sign. Of all the
// ways to read the line the likeliest are followed from step to step, some of them only as long as they make words of the
// language, which count for more.
#pragma once

#include "model.h"

namespace reading {

struct ReadSign {
    int sign;
    float certainty; // logarithm of how likely its least likely step is; less for what is in no list of words
    int from, to;    // steps; what lies between two signs is shared
    bool afterSpace; // or the first
    bool known;      // its word, or number, is in a list
    int seen;        // the step behind the last one that named it
    // Its word is in no list, but makes two that are: the second s in "assoon".
    bool mayStartWord = false;
};

// allowed: for each sign whether it may be read; empty: all.
std::vector<ReadSign> decode(const Model &model, const Likelihoods &read, const std::vector<bool> &allowed);

} // namespace reading
