#include "kernels.h"

#include <cmath>
#include <vector>

#include "curves.h"

namespace reading {

#if defined(__x86_64__)
namespace avx2 {
extern const Kernels KERNELS;
}
namespace avx512 {
extern const Kernels KERNELS;
}
#endif

namespace plain {
extern const Kernels KERNELS;
}

Curves::Curves()
{
    const auto draw = [](Curve &curve, double (*function)(double)) {
        const auto at = [&](int i) { return float(function(i / double(Curve::POINTS_PER_UNIT))); };
        for (int i = 0; i + 1 < Curve::POINTS; ++i)
            curve.points[i] = {at(i), at(i + 1) - at(i)};
        curve.points[Curve::POINTS - 1] = {1, 0}; // and all that lies behind
    };
    draw(tanh, std::tanh);
    draw(logistic, [](double x) { return 1 / (1 + std::exp(-x)); });
}

const Curves CURVES;

std::span<const Kernels *const> usable_kernels()
{
    static const auto &usable =
        *new const std::vector<const Kernels *>([] { // threads may still read when the process ends
            std::vector<const Kernels *> all;
#if defined(__x86_64__)
            if (__builtin_cpu_supports("avx512vnni") && __builtin_cpu_supports("avx512bw") &&
                __builtin_cpu_supports("avx512dq") && __builtin_cpu_supports("avx512vl"))
                all.push_back(&avx512::KERNELS);
            if (__builtin_cpu_supports("avx2"))
                all.push_back(&avx2::KERNELS);
#endif
            all.push_back(&plain::KERNELS);
            return all;
        }());
    return usable;
}

} // namespace reading
