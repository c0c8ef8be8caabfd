// All letters of a page together tell it, in nearly any script: Latin more clearly than Arabic, level ones more than slanted ones.
#include "ImgProc/turning/letter_stand.h"

#include <algorithm>
#include <cmath>

#include "IMG/pixel_rows.h"
#include "ImgProc/turning/letter_ways.h"

namespace {

// Parts of letters, and several that touch, tell nothing. A letter that lies is as wide as others are high.
bool is_single(const Glyph &letter, bool lying)
{
    const int width = lying ? letter.height : letter.width, height = lying ? letter.width : letter.height;
    return 10 * width >= 3 * height && 5 * width <= 7 * height;
}

} // namespace

LetterStand stand_of_letters(CImage &bin, const std::vector<Glyph> &letters, bool vertical)
{
    constexpr size_t ENOUGH = 1000;
    constexpr float SURE = 30, OF_EACH = 0.2f; // logarithms: of a page, and of a letter
    const size_t step = letters.size() / ENOUGH + 1;
    const LockedPixels page(&bin);
    LetterWays all, along;
    for (size_t i = 0; i < letters.size(); i += step) {
        const bool fits = is_single(letters[i], vertical);
        if (!fits && !is_single(letters[i], !vertical))
            continue;
        const LetterWays ways = ways_of(page, letters[i].box());
        all += ways;
        if (fits)
            along += ways;
    }
    const auto clear = [=](float score, int count) {
        return std::abs(score) < std::max(SURE, OF_EACH * float(count)) ? 0 : score > 0 ? 1 : -1;
    };
    return {clear(all.level(), all.letters), clear(along.upright(vertical), along.letters)};
}
