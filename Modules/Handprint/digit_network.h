// A small network that tells the digits apart. What is none, such as a letter or two digits that touch, is a kind of its own.
#pragma once

#include <array>
#include <vector>

#include "digit_shape.h"

namespace handprint {

constexpr int NO_DIGIT = 10, KINDS = 11;

struct Network {
    static constexpr int INPUTS = int(Shape().size()), HIDDEN = 192;
    static constexpr float SCALE = 8; // of a shape's values, which are small

    // For each input, and last for 1, the weights to the next layer.
    std::vector<float> first = std::vector<float>(size_t(INPUTS + 1) * HIDDEN),
                       second = std::vector<float>(size_t(HIDDEN + 1) * KINDS);

    size_t bytes() const { return sizeof(float) * (first.size() + second.size()); }
    void load(const char *from);

    std::array<float, HIDDEN> hidden_of(const Shape &shape) const;
    std::array<float, KINDS> answer_of(const std::array<float, HIDDEN> &hidden) const; // how likely each kind is
};

} // namespace handprint
