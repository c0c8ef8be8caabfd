// For all other processors.
#define KIND plain
// Four floats at once. The compiler splits such vectors up where the processor has no registers
// for them.
#define REGISTER 16
#include "kernels_for.h"

namespace reading::plain {

template <int BLOCKS, int INPUTS>
void multiply_blocks(const Weights &matrix, int block, const int8_t *const *inputs, float *const *results)
{
    static_assert(BLOCKS == 1 && INPUTS == 1);
    constexpr int OUTPUTS = 16, GROUP = 4;
    const int8_t *weights = matrix.weights + int64_t(block) * matrix.groups * OUTPUTS * GROUP;
    int32_t sums[OUTPUTS];
    for (int i = 0; i < OUTPUTS; ++i)
        sums[i] = matrix.constants[block * OUTPUTS + i];
    // In each group, byte i * 4 + j belongs to output i and input j: output 2 and input 1 meet at
    // byte 9.
    for (int group = 0; group < matrix.groups; ++group, weights += OUTPUTS * GROUP)
        for (int i = 0; i < OUTPUTS; ++i)
            for (int j = 0; j < GROUP; ++j)
                sums[i] += weights[i * GROUP + j] * (*inputs)[group * GROUP + j];
    for (int i = 0; i < OUTPUTS; ++i)
        (*results)[block * OUTPUTS + i] = float(sums[i]) * matrix.scales[block * OUTPUTS + i];
}

extern const Kernels KERNELS;
// One block and one input at a time, the only sizes that multiply_blocks accepts here.
const Kernels KERNELS = {multiply_in<1, 1>, remember, tanh, raise};

} // namespace reading::plain
