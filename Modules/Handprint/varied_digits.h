// Written digits as other hands and pens would have them, for a network to learn from.
#pragma once

#include <random>
#include <vector>

#include "pix.h"

namespace handprint {

constexpr int DRAWN_SIDE = 72; // pixels of the square that a digit is drawn in

// What was drawn, as distances that any pen can be drawn from.
class Strokes {
public:
    explicit Strokes(Pix *ink); // DRAWN_SIDE wide and high

    // Turned, leant, narrowed, bent, and drawn with another pen.
    PixPtr varied(std::mt19937 &random) const;

private:
    std::vector<float> toMiddle_, toEdge_; // of the nearest stroke; inside of it the edge is less than 0
};

} // namespace handprint
