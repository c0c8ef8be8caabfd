// The arithmetic of the networks, for the processor at hand: whole numbers of 8 bits are multiplied and summed up, all
// else is done in float, operation by operation as the recognition library does it. So all answers are its own.
#pragma once

#include <cstdint>
#include <span>

namespace reading {

// A matrix that takes one more input, always 127, for its last column. Its outputs lie in blocks of 16, its inputs in
// groups of 4; for each block and group there are 16 times 4 weights, from a place that is a multiple of 64 on. What is missing is 0.
struct Weights {
    int blocks, groups;
    const int8_t *weights;
    const int32_t *constants;        // what the last column gives
    const int32_t *shiftedConstants; // the same for inputs that are 128 larger
    const float *scales;
};

struct Kernels {
    // The sums, scaled; blocks * 16 of them for each of `count` inputs. Several at once take less than half of the time, since
    // the weights of a large matrix come from afar.
    void (*multiply)(const Weights &matrix, int count, const int8_t *const *inputs, float *const *results);
    // One step of the cells of a memory layer. There are four gates for each cell: input, its gate, what is kept, output.
    void (*remember)(int cells, const float *gates, float *state, int8_t *outputs);
    void (*tanh)(int count, const float *values, int8_t *outputs);
    void (*raise)(int count, const int8_t *values, int8_t *maxima);
};

// Those that this processor can run, the fastest first.
std::span<const Kernels *const> usable_kernels();

inline const Kernels &kernels() { return *usable_kernels().front(); }

} // namespace reading
