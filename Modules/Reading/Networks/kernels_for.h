// What the kinds of processors have in common, compiled for each of them: a file defines KIND, includes this, and adds
// what multiplies. There are no functions of the standard library here: the linker might take those of the newest
// processor for all.
#include "curves.h"
#include "kernels.h"

namespace reading::KIND {

// x is not negative.
inline float on_curve(const Curve &curve, float x)
{
    const float place = x * Curve::POINTS_PER_UNIT, last = Curve::POINTS - 1;
    const float inside = place < last ? place : last;
    const int point = int(inside);
    return curve.points[point].value + curve.points[point].step * (inside - float(point));
}

inline float tanh_of(float x)
{
    const float y = on_curve(CURVES.tanh, __builtin_fabsf(x));
    return x < 0 ? -y : y;
}

inline float logistic_of(float x)
{
    const float y = on_curve(CURVES.logistic, __builtin_fabsf(x));
    return x < 0 ? 1 - y : y;
}

inline int8_t rounded(float x)
{
    const int size = int(__builtin_fabsf(x * 127) + 0.5f), inside = size < 127 ? size : 127;
    return int8_t(x < 0 ? -inside : inside);
}

constexpr int AT_ONCE = 16; // one loop over all would be cut into far larger pieces, and most would be left over

void remember(int cells, const float *__restrict gates, float *__restrict state, int8_t *__restrict outputs)
{
    constexpr float MOST = 100;
    for (int first = 0; first < cells; first += AT_ONCE)
        for (int i = first; i < first + AT_ONCE; ++i) {
            const float input = tanh_of(gates[i]) * logistic_of(gates[cells + i]);
            const float sum = state[i] * logistic_of(gates[2 * cells + i]) + input;
            const float raised = sum < -MOST ? -MOST : sum, inside = raised > MOST ? MOST : raised;
            state[i] = inside;
            outputs[i] = rounded(tanh_of(inside) * logistic_of(gates[3 * cells + i]));
        }
}

void tanh(int count, const float *__restrict values, int8_t *__restrict outputs)
{
    for (int first = 0; first < count; first += AT_ONCE)
        for (int i = first; i < first + AT_ONCE; ++i)
            outputs[i] = rounded(tanh_of(values[i]));
}

// Of so many blocks at once, with the instructions of the kind.
template <int BLOCKS>
void multiply_blocks(const Weights &matrix, int block, const int8_t *inputs, float *results);

// As many blocks at once as are left of a matrix; the last number is 1.
template <int... NUMBERS>
void multiply_in(const Weights &matrix, const int8_t *inputs, float *results)
{
    int block = 0;
    const auto go_on = [&]<int BLOCKS>() {
        for (; block + BLOCKS <= matrix.blocks; block += BLOCKS)
            multiply_blocks<BLOCKS>(matrix, block, inputs, results);
    };
    (go_on.template operator()<NUMBERS>(), ...);
}

void raise(int count, const int8_t *__restrict values, int8_t *__restrict maxima)
{
    for (int i = 0; i < count; ++i)
        maxima[i] = maxima[i] < values[i] ? values[i] : maxima[i];
}

} // namespace reading::KIND
