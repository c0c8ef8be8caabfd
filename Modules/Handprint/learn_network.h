// Teaches the network: each example is another variation of a digit, a letter, or parts of digits that belong apart.
#pragma once

#include <vector>

#include "digit_network.h"
#include "varied_digits.h"

namespace handprint {

struct Drawn {
    Strokes strokes;
    int kind;
};

struct Source {
    std::vector<Drawn> drawn;
    int share; // of all examples
};

// The examples are the same on every machine, and so is what is learned.
Network learn_network(const std::vector<Source> &sources);

} // namespace handprint
