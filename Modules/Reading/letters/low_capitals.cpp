#include <span>
#include <string_view>

#include "letters/letters.h"
#include "medians.h"

namespace reading {
namespace {

constexpr std::u32string_view CAPITALS = U"COSVWXZ", SMALL = U"cosvwxz", LOW = U"acemnorsuvwxz", TALL = U"bdfhkl";

std::vector<int> heights_of(std::span<const PlacedLetter> letters, std::u32string_view codes)
{
    std::vector<int> heights;
    for (const PlacedLetter &letter : letters)
        if (is_any_of(letter, codes))
            heights.push_back(letter.box.height());
    return heights;
}

} // namespace

void read_low_capitals(std::vector<PlacedLetter> &line)
{
    constexpr size_t SEVERAL = 2;
    constexpr float AS_HIGH = 1.12f, LOWER = 0.85f; // heights of a low letter; of a tall one
    constexpr float WHOLE = 0.75f;                  // heights of a low letter: what has less lost a part
    const std::vector<int> tallOnes = heights_of(line, TALL);
    for (size_t first = 0, end; first < line.size(); first = end) {
        end = first + 1;
        while (end < line.size() && !line[end].character.startsWord)
            ++end;
        const size_t at = first + (is_any_of(line[first], U"(\"'\u2018\u201C") ? 1 : 0);
        if (at >= end || !is_any_of(line[at], CAPITALS))
            continue;
        const std::vector<int> low = heights_of(std::span(line).subspan(at + 1, end - at - 1), LOW);
        const float height = float(line[at].box.height());
        const float usual = float(median(low));
        if (low.size() >= SEVERAL && tallOnes.size() >= SEVERAL && height >= WHOLE * usual &&
            height <= AS_HIGH * usual && height < LOWER * float(median(tallOnes)))
            line[at].character.code = SMALL[CAPITALS.find(line[at].character.code)];
    }
}

} // namespace reading
