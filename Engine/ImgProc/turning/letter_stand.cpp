// All letters of a page together tell it, in nearly any script: Latin more clearly than Arabic, level ones more than slanted ones.
#include "ImgProc/turning/letter_stand.h"

#include <algorithm>
#include <cmath>

#include "IMG/pixel_rows.h"
#include "ImgProc/turning/letter_ways.h"

namespace {

// Parts of letters, and several that touch, tell nothing.
bool is_single(const Glyph &letter)
{
    return 10 * letter.width >= 3 * letter.height && 5 * letter.width <= 7 * letter.height;
}

} // namespace

int stand_of_letters(CImage &bin, const std::vector<Glyph> &letters)
{
    constexpr size_t ENOUGH = 1000;
    constexpr float SURE = 30, OF_EACH = 0.2f; // logarithms: of a page, and of a letter
    const size_t step = letters.size() / ENOUGH + 1;
    const LockedPixels page(&bin);
    LetterWays all;
    for (size_t i = 0; i < letters.size(); i += step)
        if (is_single(letters[i]))
            all += ways_of(page, letters[i].box());
    const float upright = all.upright();
    if (std::abs(upright) < std::max(SURE, OF_EACH * float(all.letters)))
        return 0;
    return upright > 0 ? 1 : -1;
}
