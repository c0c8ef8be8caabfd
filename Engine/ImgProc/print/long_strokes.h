// Long straight strokes of a zone, and whether they are the bars of a bar code.
#pragma once

#include <vector>

#include "img.h"

struct LongStroke : RECT {
    enum Kind : uint8_t { UPRIGHT = 0, FLAT = 1, UPRIGHT_RIGHT = 2, FLAT_RIGHT = 3, UPRIGHT_LEFT = 4, FLAT_LEFT = 5 };
    Kind kind;

    bool is_upright() const { return !(kind & 1); }
};

// Adds the component to the strokes when it is one. `outline` holds its steps in eight directions.
void add_stroke(std::vector<LongStroke> &strokes, const RECT &box, const std::vector<uint8_t> &outline, CImage &zone,
                SIZE resolution);

// `letters` are the boxes of everything in the zone that may be a character.
bool is_bar_code(const std::vector<LongStroke> &strokes, const std::vector<RECT> &letters, CImage &zone,
                 SIZE resolution);
