#include "shapes/line_measures.h"

#include <algorithm>
#include <string_view>

#include "medians.h"

namespace reading {

LineMeasures::LineMeasures(std::span<const LetterInLine> line)
{
    constexpr std::u32string_view TALL = U"bdfhklABCDEFGHIKLMNOPRSTUVWXYZ0123456789", SMALL = U"acemnorsuvwxz";
    constexpr float OF_CAPITAL = 0.7f; // a small letter
    std::vector<float> tall, small;    // heights of a capital
    for (const auto &[code, box] : line)
        if (const bool isTall = TALL.find(code) != TALL.npos; isTall || SMALL.find(code) != SMALL.npos) {
            standing_.push_back(box);
            (isTall ? tall : small).push_back(float(box.height()) / (isTall ? 1 : OF_CAPITAL));
        }
    capital_ = median(tall.size() > 1 || small.empty() ? tall : small);
}

float LineMeasures::baseline_at(const Box &ink) const
{
    constexpr size_t BESIDE = 5;
    std::vector<std::pair<int, int>> feet; // the white between, and the foot
    for (const Box &box : standing_)
        if (common(box, ink).empty())
            feet.emplace_back(-overlap(box.left, box.right, ink.left, ink.right), box.bottom);
    std::ranges::sort(feet);
    std::vector<int> near;
    for (const auto &[white, foot] : std::span(feet).first(std::min(feet.size(), BESIDE)))
        near.push_back(foot);
    return float(near.empty() ? ink.bottom : median(near));
}

} // namespace reading
