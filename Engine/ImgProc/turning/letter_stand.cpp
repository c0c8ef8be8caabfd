// All letters of a page together tell it, in nearly any script: Russian and Japanese more clearly than Korean. Khmer ones look
// upside down to the network, which never saw them, so it takes more to turn a page than to leave it.
#include "ImgProc/turning/letter_stand.h"

#include <algorithm>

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
    constexpr float SURE = 40, UPRIGHT = 0.25f, TURNED = 0.5f; // logarithms: of a page, and of a letter
    const size_t step = letters.size() / ENOUGH + 1;
    const LockedPixels page(&bin);
    LetterWays all;
    size_t count = 0;
    for (size_t i = 0; i < letters.size(); i += step)
        if (is_single(letters[i])) {
            all += ways_of(page, letters[i].box());
            ++count;
        }
    const float upright = all.logs[0] - all.logs[2];
    return upright > std::max(SURE, UPRIGHT * float(count))   ? 1
           : upright < -std::max(SURE, TURNED * float(count)) ? -1
                                                              : 0;
}
