// For the processors of the last ten years.
#if defined(__AVX2__)
#include <immintrin.h>

#define KIND avx2
#define REGISTER 32
#include "kernels_for.h"

namespace reading::avx2 {

// The instruction wants one side without a sign, so the inputs hand theirs to the weights.
template <int BLOCKS, int INPUTS>
void multiply_blocks(const Weights &matrix, int block, const int8_t *const *inputs, float *const *results)
{
    // Only the first of inputs and results is used below; multiply_in<1, ...> moves both on by one
    // for each call.
    static_assert(INPUTS == 1);
    const int8_t *weights = matrix.weights + int64_t(block) * matrix.groups * 64;
    const __m256i ones = _mm256_set1_epi16(1);
    __m256i sums[2 * BLOCKS];
    for (int i = 0; i < 2 * BLOCKS; ++i)
        sums[i] = _mm256_loadu_si256(reinterpret_cast<const __m256i *>(matrix.constants + block * 16 + i * 8));
    for (int group = 0; group < matrix.groups; ++group) {
        int32_t four;
        __builtin_memcpy(&four, *inputs + group * 4, sizeof four);
        const __m256i input = _mm256_set1_epi32(four), size = _mm256_abs_epi8(input);
        for (int i = 0; i < 2 * BLOCKS; ++i) {
            // Two registers make a block: i = 3 is block 1 and its later 32 bytes, the weights of
            // outputs 8 to 15.
            const int8_t *part = weights + (int64_t(i / 2) * matrix.groups + group) * 64 + i % 2 * 32;
            const __m256i eight = _mm256_loadu_si256(reinterpret_cast<const __m256i *>(part));
            // For bytes from -127 to 127, two products make at most 2 * 127 * 127 = 32258. That
            // still fits into 16 bits, so the saturation of this instruction changes nothing.
            const __m256i pairs = _mm256_maddubs_epi16(size, _mm256_sign_epi8(eight, input));
            // Multiplying by ones adds neighbouring pairs up in 32 bits, one sum for each output.
            sums[i] = _mm256_add_epi32(sums[i], _mm256_madd_epi16(pairs, ones));
        }
    }
    for (int i = 0; i < 2 * BLOCKS; ++i) {
        const __m256 scales = _mm256_loadu_ps(matrix.scales + block * 16 + i * 8);
        _mm256_storeu_ps(*results + block * 16 + i * 8, _mm256_mul_ps(_mm256_cvtepi32_ps(sums[i]), scales));
    }
}

extern const Kernels KERNELS;
// Four blocks at once, then one by one: 6 blocks go as 4, 1 and 1.
const Kernels KERNELS = {multiply_in<1, 4, 1>, remember, tanh, raise};

} // namespace reading::avx2
#endif
