#include <cmath>
#include <vector>

#define KIND common
#include "kernels_for.h"

namespace reading {
namespace common {
namespace {

void multiply(const Weights &matrix, const int8_t *inputs, float *results)
{
    for (int block = 0; block < matrix.blocks; ++block) {
        int32_t sums[16];
        for (int i = 0; i < 16; ++i)
            sums[i] = matrix.constants[block * 16 + i];
        const int8_t *weights = matrix.weights + int64_t(block) * matrix.groups * 64;
        for (int group = 0; group < matrix.groups; ++group, weights += 64)
            for (int i = 0; i < 64; ++i)
                sums[i / 4] += weights[i] * inputs[group * 4 + i % 4];
        for (int i = 0; i < 16; ++i)
            results[block * 16 + i] = float(sums[i]) * matrix.scales[block * 16 + i];
    }
}

} // namespace

const Kernels KERNELS = {multiply, remember, tanh, raise};

} // namespace common

#if defined(__x86_64__)
namespace avx2 {
extern const Kernels KERNELS;
}
namespace avx512 {
extern const Kernels KERNELS;
}
#endif

Curves::Curves()
{
    const auto draw = [](Curve &curve, double (*function)(double)) {
        for (int i = 0; i < Curve::POINTS; ++i)
            curve.values[i] = float(function(i / double(Curve::POINTS_PER_UNIT)));
        for (int i = 0; i + 1 < Curve::POINTS; ++i)
            curve.steps[i] = curve.values[i + 1] - curve.values[i];
        curve.values[Curve::POINTS - 1] = 1; // and all that lies behind
        curve.steps[Curve::POINTS - 1] = 0;
    };
    draw(tanh, std::tanh);
    draw(logistic, [](double x) { return 1 / (1 + std::exp(-x)); });
}

const Curves CURVES;

std::span<const Kernels *const> usable_kernels()
{
    static const std::vector<const Kernels *> usable = [] {
        std::vector<const Kernels *> all;
#if defined(__x86_64__)
        if (__builtin_cpu_supports("avx512vnni") && __builtin_cpu_supports("avx512bw") &&
            __builtin_cpu_supports("avx512dq") && __builtin_cpu_supports("avx512vl"))
            all.push_back(&avx512::KERNELS);
        if (__builtin_cpu_supports("avx2"))
            all.push_back(&avx2::KERNELS);
#endif
        all.push_back(&common::KERNELS);
        return all;
    }();
    return usable;
}

} // namespace reading
