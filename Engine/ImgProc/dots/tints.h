// Areas of a black-and-white page that are drawn with dots, evenly: shaded boxes, tinted paper, grey bars.
#pragma once

#include <vector>

#include "IMG/pixel_rows.h"

struct Tint {
    std::vector<int> cells; // line by line, as all cells of the page are counted
    double ground;          // share of ink between the letters
    bool dark;              // with white letters on it
};

struct Tints {
    int size, columns, rows; // a cell is square, its size whole bytes
    std::vector<Tint> all;
};

Tints FindTints(const BitmapView &page, int resolution);
