// The networks that read text lines, as the model files hold them.
//
// Network::read(bytes) -> network, network->run(pixels) -> for each step along the line, how likely each code is.
// The answers are those of the recognition library to the last bit, in a fifth of its time.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <random>
#include <span>
#include <vector>

namespace reading {

// Values of 8 bits, at each place of a picture as many as it is deep. Behind the last there is room to go on: matrices
// take their inputs in groups, and pass over what is too much.
struct Grid {
    static constexpr size_t ROOM = 16;

    int height = 0, width = 0, depth = 0;
    std::unique_ptr<int8_t[]> values;

    Grid() = default;
    Grid(int high, int wide, int deep) // the values are still to be set
        : height(high), width(wide), depth(deep), values(std::make_unique_for_overwrite<int8_t[]>(size() + ROOM))
    {
    }
    Grid copy() const
    {
        Grid same(height, width, depth);
        std::copy_n(values.get(), size(), same.values.get());
        return same;
    }
    size_t size() const { return size_t(height) * size_t(width) * size_t(depth); }
    int8_t *at(int y, int x) { return &values[(size_t(y) * size_t(width) + size_t(x)) * size_t(depth)]; }
    const int8_t *at(int y, int x) const { return const_cast<Grid *>(this)->at(y, x); }
};

using Noise = std::minstd_rand; // stands for what lies outside of the picture

class Layer {
public:
    virtual ~Layer() = default;
    // Each picture has a noise of its own.
    virtual std::vector<Grid> run(std::vector<Grid> pictures, std::span<Noise> noises) const = 0;
};

struct Likelihoods {
    int steps = 0, codes = 0;
    std::vector<float> values; // step by step
};

class Network {
public:
    // The part of a model file that is named "lstm". Null for a network of a kind that is not known
    // here.
    static std::shared_ptr<const Network> read(std::span<const char> bytes);

    // Grey pixels from -127 to 127. No steps when the picture does not fit.
    Likelihoods run(Grid pixels) const;
    // Several pictures take less time together than one by one, and come out the same.
    std::vector<Likelihoods> run(std::vector<Grid> pictures) const;
    int height() const { return height_; }            // of the pictures
    int columns_per_step() const { return columns_; } // of theirs
    int codes() const;
    int no_code() const { return noCode_; } // what it says between two signs

private:
    friend class NetworkFile;
    Likelihoods likelihoods_of(const Grid &last) const;

    std::vector<std::unique_ptr<const Layer>> layers_;
    std::unique_ptr<const class Matrix> codes_; // the last layer
    Noise noise_;
    int height_ = 0, columns_ = 1, noCode_ = 0;
};

} // namespace reading
