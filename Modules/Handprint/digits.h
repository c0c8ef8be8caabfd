// Which digit a picture shows: a network tells, and a comparison with thousands of written ones how strange it looks.
#pragma once

#include <string>
#include <vector>

#include "digit_network.h"
#include "digit_shape.h"

namespace handprint {

// digits.shapes: this header, the mean shape, the axes along which shapes differ most, the samples, each with its digit
// and hand in a byte and its place on the axes in eighth bits, and the weights of the network.
struct TableHeader {
    char magic[4]; // "QVD2"
    uint16_t features, axes;
    uint32_t samples;
    float step; // of the places
};

enum Hand : uint8_t { EUROPEAN = 0, AMERICAN = 1 };

struct Guess {
    int digit;
    float distance; // to the nearest sample, 0 the same
    float doubt;    // 0 surely that digit, 1 surely not
};

class Digits {
public:
    bool load(const std::string &file);
    Guess recognize(Pix *ink, Hand hand) const;

private:
    std::vector<float> project(const Shape &shape) const;

    int axes_ = 0;
    Shape mean_{};
    std::vector<Shape> basis_;
    std::vector<float> places_; // axes_ for each sample
    std::vector<uint8_t> kinds_;
    Network network_;
};

} // namespace handprint
