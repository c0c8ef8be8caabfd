// A black and white page, also between its pixels.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "img.h"

class InkBetween {
public:
    explicit InkBetween(CImage &image);

    // Sets or clears the pixels from x on in a line, by their places in the image; those outside stay as they are.
    void draw(const double *u, const double *v, int count, uint8_t *line, int x) const;

private:
    bool is_black(double u, double v) const;

    int width_, height_;
    size_t stride_;
    std::vector<uint8_t> bits_; // with a white rim, so that every pixel has its neighbours
};
