#include "digit_network.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace handprint {

void Network::load(const char *from)
{
    std::memcpy(first.data(), from, sizeof(float) * first.size());
    std::memcpy(second.data(), from + sizeof(float) * first.size(), sizeof(float) * second.size());
}

std::array<float, Network::HIDDEN> Network::hidden_of(const Shape &shape) const
{
    std::array<float, HIDDEN> hidden;
    std::copy_n(first.end() - HIDDEN, HIDDEN, hidden.begin());
    for (int input = 0; input < INPUTS; ++input) {
        const float value = SCALE * shape[size_t(input)], *weights = &first[size_t(input) * HIDDEN];
        if (value != 0)
            for (int i = 0; i < HIDDEN; ++i)
                hidden[size_t(i)] += value * weights[i];
    }
    for (float &value : hidden)
        value = std::max(value, 0.0f);
    return hidden;
}

std::array<float, KINDS> Network::answer_of(const std::array<float, HIDDEN> &hidden) const
{
    std::array<float, KINDS> answer;
    std::copy_n(second.end() - KINDS, KINDS, answer.begin());
    for (int unit = 0; unit < HIDDEN; ++unit)
        for (int kind = 0; kind < KINDS; ++kind)
            answer[size_t(kind)] += hidden[size_t(unit)] * second[size_t(unit * KINDS + kind)];
    const float most = *std::max_element(answer.begin(), answer.end());
    float sum = 0;
    for (float &value : answer)
        sum += value = std::exp(value - most);
    for (float &value : answer)
        value /= sum;
    return answer;
}

} // namespace handprint
