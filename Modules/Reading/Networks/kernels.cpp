/*
 * Fills the curve tables that all kinds of kernels share, and asks the processor once, at run
 * time, which kinds it can run, since each kind is compiled for instructions of its own.
 */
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
        for (int i = 0; i < Curve::POINTS; ++i)
            curve.values[i] = float(function(i / double(Curve::POINTS_PER_UNIT)));
        // on_curve sends all that lies beyond the table to the first of these two places and reads
        // its neighbour too, so both must be 1, the limit of both curves.
        curve.values[Curve::POINTS] = curve.values[Curve::POINTS + 1] = 1;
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
            // Asks nothing of the processor, so the list is never empty and kernels() can take its
            // front.
            all.push_back(&plain::KERNELS);
            return all;
        }());
    return usable;
}

} // namespace reading
