// What the kinds of processors have in common, compiled for each of them: a file defines KIND and REGISTER, its bytes, includes
// this, and adds what multiplies. There are no functions of the standard library here: the linker might take those of the newest
// processor for all.
#include <utility>

#include "curves.h"
#include "kernels.h"

namespace reading::KIND {

constexpr int AT_ONCE = REGISTER / 4;
using Floats = float __attribute__((vector_size(4 * AT_ONCE)));
using Numbers = int32_t __attribute__((vector_size(4 * AT_ONCE)));
using Pairs = double __attribute__((vector_size(4 * AT_ONCE))); // half as many: the bytes of two floats each

inline Floats load(const float *from)
{
    Floats values;
    __builtin_memcpy(&values, from, sizeof values);
    return values;
}

// The bytes of a value and of the next go into the register at once. The compiler would take them one by one, which takes most
// of the time of all that is done here.
template <int... I>
inline Pairs pairs_at(const Curve &curve, const uint32_t *numbers, std::integer_sequence<int, I...>)
{
    const auto at = [&](int i) {
        double bytes;
        __builtin_memcpy(&bytes, &curve.values[numbers[i]], sizeof bytes);
        return bytes;
    };
    return Pairs{at(I)...};
}

inline Floats size_of(Floats x) { return Floats(Numbers(x) & 0x7FFFFFFF); }

// x is not negative.
inline Floats on_curve(const Curve &curve, Floats x)
{
    const Floats place = x * Curve::POINTS_PER_UNIT, last = Floats{} + float(Curve::POINTS - 1), behind = last + 1;
    const Floats inside = place < last ? place : behind;
    const Numbers point = __builtin_convertvector(inside, Numbers);
    uint32_t numbers[AT_ONCE];
    __builtin_memcpy(numbers, &point, sizeof numbers);
    constexpr std::make_integer_sequence<int, AT_ONCE / 2> half;
    const Floats first = Floats(pairs_at(curve, numbers, half)),
                 second = Floats(pairs_at(curve, numbers + AT_ONCE / 2, half));
    const auto every_other = [&]<int... I>(int odd, std::integer_sequence<int, I...>)
    {
        return odd ? __builtin_shufflevector(first, second, (2 * I + 1)...)
                   : __builtin_shufflevector(first, second, (2 * I)...);
    };
    constexpr std::make_integer_sequence<int, AT_ONCE> all;
    const Floats value = every_other(0, all), next = every_other(1, all);
    return value + (next - value) * (inside - __builtin_convertvector(point, Floats));
}

inline Floats tanh_of(Floats x)
{
    const Floats y = on_curve(CURVES.tanh, size_of(x));
    return x < 0 ? -y : y;
}

inline Floats logistic_of(Floats x)
{
    const Floats y = on_curve(CURVES.logistic, size_of(x));
    return x < 0 ? 1 - y : y;
}

inline void store_rounded(Floats x, int8_t *to)
{
    using Bytes = int8_t __attribute__((vector_size(AT_ONCE)));
    const Numbers size = __builtin_convertvector(size_of(x * 127) + 0.5f, Numbers), most = Numbers{} + 127;
    const Numbers inside = size < most ? size : most;
    const Bytes bytes = __builtin_convertvector(x < 0 ? -inside : inside, Bytes);
    __builtin_memcpy(to, &bytes, sizeof bytes);
}

void remember(int cells, const float *__restrict gates, float *__restrict state, int8_t *__restrict outputs)
{
    const Floats most = Floats{} + 100;
    for (int i = 0; i < cells; i += AT_ONCE) {
        const Floats input = tanh_of(load(gates + i)) * logistic_of(load(gates + cells + i));
        const Floats sum = load(state + i) * logistic_of(load(gates + 2 * cells + i)) + input;
        const Floats raised = sum < -most ? -most : sum, inside = raised > most ? most : raised;
        __builtin_memcpy(state + i, &inside, sizeof inside);
        store_rounded(tanh_of(inside) * logistic_of(load(gates + 3 * cells + i)), outputs + i);
    }
}

void tanh(int count, const float *__restrict values, int8_t *__restrict outputs)
{
    for (int i = 0; i < count; i += AT_ONCE)
        store_rounded(tanh_of(load(values + i)), outputs + i);
}

// Of so many blocks and inputs at once, with the instructions of the kind.
template <int BLOCKS, int INPUTS>
void multiply_blocks(const Weights &matrix, int block, const int8_t *const *inputs, float *const *results);

// As many blocks at once as are left of a matrix; the last number is 1.
template <int INPUTS, int... NUMBERS>
void multiply_all_blocks(const Weights &matrix, const int8_t *const *inputs, float *const *results)
{
    int block = 0;
    const auto go_on = [&]<int BLOCKS>() {
        for (; block + BLOCKS <= matrix.blocks; block += BLOCKS)
            multiply_blocks<BLOCKS, INPUTS>(matrix, block, inputs, results);
    };
    (go_on.template operator()<NUMBERS>(), ...);
}

template <int INPUTS, int... NUMBERS>
void multiply_in(const Weights &matrix, int count, const int8_t *const *inputs, float *const *results)
{
    for (; count >= INPUTS; count -= INPUTS, inputs += INPUTS, results += INPUTS)
        multiply_all_blocks<INPUTS, NUMBERS...>(matrix, inputs, results);
    if constexpr (INPUTS > 1)
        multiply_in<INPUTS - 1, NUMBERS...>(matrix, count, inputs, results);
}

void raise(int count, const int8_t *__restrict values, int8_t *__restrict maxima)
{
    for (int i = 0; i < count; ++i)
        maxima[i] = maxima[i] < values[i] ? values[i] : maxima[i];
}

} // namespace reading::KIND
