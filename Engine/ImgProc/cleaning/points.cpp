// Letters are looked up by their left sides, so that each speck meets only those around it.
#include "ImgProc/cleaning/points.h"

#include <algorithm>

#include "rects.h"

namespace {

// A speck within the line of a letter or just below it: periods, commas, both dots of a colon, the tail that came off.
bool stands_beside(const RECT &speck, const RECT &letter)
{
    const int height = Height(letter), gap = std::max(speck.left - letter.right, letter.left - speck.right);
    return gap >= 0 && 5 * gap <= 2 * height && 4 * (speck.bottom - letter.bottom) <= height &&
           5 * (letter.bottom - speck.bottom) <= height;
}

// The dot of an i, an accent.
bool stands_above(const RECT &speck, const RECT &letter)
{
    const int gap = letter.top - speck.bottom;
    return gap >= 0 && 5 * gap <= 2 * Height(letter) && OverlapAcross(speck, letter);
}

// Dust that lies close to a letter is smaller or larger than its points.
bool has_size_of_point(const RECT &speck, const RECT &letter)
{
    return 9 * std::min(Width(speck), Height(speck)) >= Height(letter);
}

} // namespace

std::vector<RECT> points_of_print(const std::vector<RECT> &specks, std::vector<RECT> letters)
{
    std::sort(letters.begin(), letters.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
    int reach = 0; // from the left side of a letter to its farthest point
    for (const RECT &letter : letters)
        reach = std::max(reach, Width(letter) + Height(letter));
    std::vector<RECT> points;
    for (const RECT &speck : specks) {
        const auto first = std::lower_bound(letters.begin(), letters.end(), speck.left - reach,
                                            [](const RECT &letter, int left) { return letter.left < left; });
        const auto end = std::upper_bound(first, letters.end(), speck.right + reach,
                                          [](int right, const RECT &letter) { return right < letter.left; });
        if (std::any_of(first, end, [&](const RECT &letter) {
                return has_size_of_point(speck, letter) &&
                       (stands_beside(speck, letter) || stands_above(speck, letter));
            }))
            points.push_back(speck);
    }
    return points;
}
