// For processors that multiply and sum up four pairs of bytes in one instruction.
#if defined(__AVX512VNNI__)
#include <immintrin.h>

#define KIND avx512
#define REGISTER 64
#include "kernels_for.h"

namespace reading::avx512 {

// The instruction wants one side without a sign, so the inputs are shifted up by 128.
template <int BLOCKS, int INPUTS>
void multiply_blocks(const Weights &matrix, int block, const int8_t *const *inputs, float *const *results)
{
    const int8_t *weights = matrix.weights + int64_t(block) * matrix.groups * 64;
    __m512i sums[INPUTS][BLOCKS];
    // Starts from the constants that already take off what the shift of the inputs adds, so
    // nothing is left to correct after the loop.
    for (int i = 0; i < BLOCKS; ++i)
        for (int j = 0; j < INPUTS; ++j)
            sums[j][i] = _mm512_loadu_si512(matrix.shiftedConstants + (block + i) * 16);
    for (int group = 0; group < matrix.groups; ++group) {
        __m512i shifted[INPUTS];
        for (int j = 0; j < INPUTS; ++j) {
            int32_t four;
            __builtin_memcpy(&four, inputs[j] + group * 4, sizeof four);
            // Flipping the highest bit of a byte adds 128: -127 becomes 1, 0 becomes 128, 127
            // becomes 255.
            shifted[j] = _mm512_set1_epi32(int32_t(uint32_t(four) ^ 0x80808080u));
        }
        for (int i = 0; i < BLOCKS; ++i) {
            // This load fails at a place that is not a multiple of 64. It is done once for all
            // inputs, which is what multiplying several together saves.
            const __m512i part = _mm512_load_si512(weights + (int64_t(i) * matrix.groups + group) * 64);
            for (int j = 0; j < INPUTS; ++j)
                sums[j][i] = _mm512_dpbusd_epi32(sums[j][i], shifted[j], part);
        }
    }
    for (int i = 0; i < BLOCKS; ++i) {
        const __m512 scales = _mm512_loadu_ps(matrix.scales + (block + i) * 16);
        for (int j = 0; j < INPUTS; ++j)
            _mm512_storeu_ps(results[j] + (block + i) * 16, _mm512_mul_ps(_mm512_cvtepi32_ps(sums[j][i]), scales));
    }
}

extern const Kernels KERNELS;
// Up to four inputs go together: 7 of them as 4 and then 3, each time over all blocks.
const Kernels KERNELS = {multiply_in<4, 4, 1>, remember, tanh, raise};

} // namespace reading::avx512
#endif
