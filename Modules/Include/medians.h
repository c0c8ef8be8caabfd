/* Medians, for the library and its modules. */
#ifndef MEDIANS_H
#define MEDIANS_H

#ifdef __cplusplus
#include <algorithm>
#include <cstddef>
#include <utility>
#include <vector>

/* The value that would stand at that place if all were sorted. */
template <class Value>
Value value_at(std::vector<Value> values, size_t place)
{
    const auto wanted = values.begin() + ptrdiff_t(place);
    std::nth_element(values.begin(), wanted, values.end());
    return *wanted;
}

/* Of an even count the higher one in the middle; 0 for none. */
template <class Value>
Value median(std::vector<Value> values)
{
    const size_t middle = values.size() / 2;
    return values.empty() ? Value{} : value_at(std::move(values), middle);
}

/* Of an even count the lower one in the middle; 0 for none. */
template <class Value>
Value lower_median(std::vector<Value> values)
{
    const size_t middle = (values.size() - 1) / 2;
    return values.empty() ? Value{} : value_at(std::move(values), middle);
}
#endif
#endif
