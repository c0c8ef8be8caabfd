#include <algorithm>

#include "signs/signs.h"

namespace reading {
namespace {

// White that no way leads out of, in its upper part: the 4 and the 8 of a fraction have some below.
bool has_ring(const PlacedLetter &letter)
{
    const int width = letter.box.width() + 2, height = letter.box.height() + 2; // with white around it
    std::vector<bool> taken(size_t(width * height));
    for (const Run &run : letter.ink)
        std::fill_n(taken.begin() + (run.y - letter.box.top + 1) * width + run.left - letter.box.left + 1,
                    run.right - run.left, true);
    std::vector<int> next{0};
    taken[0] = true;
    while (!next.empty()) {
        const int at = next.back(), x = at % width;
        next.pop_back();
        const auto go = [&](bool isInside, int to) {
            if (isInside && !taken[size_t(to)]) {
                taken[size_t(to)] = true;
                next.push_back(to);
            }
        };
        go(x > 0, at - 1);
        go(x + 1 < width, at + 1);
        go(at >= width, at - width);
        go(at + width < width * height, at + width);
    }
    return !std::all_of(taken.begin(), taken.begin() + width * (height * 3 / 8), [](bool isTaken) { return isTaken; });
}

} // namespace

void doubt_signs_without_ring(std::vector<PlacedLetter> &line)
{
    constexpr float DOUBTFUL = 90; // per cent
    for (PlacedLetter &letter : line)
        if ((letter.character.code == U'%' || letter.character.code == U'\u00B0') && !has_ring(letter))
            letter.character.confidence = std::min(letter.character.confidence, DOUBTFUL);
}

} // namespace reading
