#include "low_capitals.h"

#include <string_view>

namespace reading {

void read_low_capitals(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view CAPITALS = U"COSVWXZ", SMALL = U"cosvwxz", LOW = U"acemnorsuvwxz";
    constexpr float AS_HIGH = 1.1f, LOWER = 0.79f; // heights of the next letter; of a tall one
    const float tall = tall_height(line);
    for (size_t i = 0; i + 1 < line.size(); ++i) {
        PlacedLetter &letter = line[i];
        const PlacedLetter &next = line[i + 1];
        const size_t which = CAPITALS.find(letter.character.code);
        const float height = float(letter.box.height());
        if (which != CAPITALS.npos && (i == 0 || letter.character.startsWord) && !next.character.startsWord &&
            is_any_of(next, LOW) && height < AS_HIGH * float(next.box.height()) && height < LOWER * tall) {
            letter.character.code = SMALL[which];
        }
    }
}

} // namespace reading
