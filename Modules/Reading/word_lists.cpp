// A model file begins with the number of its parts, and where each begins: -1 for one that is missing. The parts follow
// in order.
#include "word_lists.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <span>

namespace reading {
namespace {

constexpr int64_t MISSING = -1;
constexpr size_t FIRST_LIST = 18, LAST_LIST = 20; // punctuation, words and numbers, as the networks use them

} // namespace

std::vector<char> without_word_lists(const std::vector<char> &model)
{
    constexpr uint32_t MOST_PARTS = 100; // more in files of the other byte order
    uint32_t count = 0;
    if (model.size() < sizeof count)
        return model;
    std::memcpy(&count, model.data(), sizeof count);
    const size_t start = sizeof count + count * sizeof(int64_t);
    if (count <= LAST_LIST || count > MOST_PARTS || start > model.size())
        return model;

    std::vector<int64_t> places(count);
    std::memcpy(places.data(), model.data() + sizeof count, count * sizeof(int64_t));
    std::vector<char> rest(model.begin(), model.begin() + long(start));
    int64_t end = int64_t(model.size());
    std::vector<std::span<const char>> parts(count);
    for (size_t i = count; i-- > 0;) {
        if (places[i] == MISSING)
            continue;
        if (places[i] < int64_t(start) || places[i] > end)
            return model;
        parts[i] = {model.data() + places[i], size_t(end - places[i])};
        end = places[i];
    }
    for (size_t i = 0; i < count; ++i) {
        if (i >= FIRST_LIST && i <= LAST_LIST)
            places[i] = MISSING;
        if (places[i] == MISSING)
            continue;
        places[i] = int64_t(rest.size());
        rest.insert(rest.end(), parts[i].begin(), parts[i].end());
    }
    std::memcpy(rest.data() + sizeof count, places.data(), count * sizeof(int64_t));
    return rest;
}

} // namespace reading
