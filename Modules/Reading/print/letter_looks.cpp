#include "print/letter_looks.h"

#include <algorithm>
#include <string_view>

namespace reading {
namespace {

struct Look {
    char32_t letter;
    std::string_view parts; // as in PrintShape, from 0 to f
};

constexpr Look LOOKS[] = {
#include "letter_looks.inc"
};

uint8_t darkness(char digit) { return uint8_t(17 * (digit <= '9' ? digit - '0' : digit - 'a' + 10)); }

} // namespace

std::optional<float> distance_from_looks(const PrintShape &shape, char32_t letter)
{
    std::optional<float> least;
    PrintShape other{};
    for (const Look &look : LOOKS)
        if (look.letter == letter) {
            std::ranges::transform(look.parts, other.parts.begin(), darkness);
            const float away = difference(shape, other);
            least = least ? std::min(*least, away) : away;
        }
    return least;
}

} // namespace reading
