#include "name_initials.h"

#include "chr.h"

namespace reading {
namespace {

bool is_letter(const PlacedLetter &letter) { return ChrUIsAlpha(char16_t(letter.character.code)); }
bool is_capital(const PlacedLetter &letter) { return ChrUIsUpper(char16_t(letter.character.code)); }

// "Mercer," and "J.", from its first letter to the sign.
bool is_name(const std::vector<PlacedLetter> &line, size_t sign)
{
    size_t first = sign;
    while (first > 0 && !line[first].character.startsWord && is_letter(line[first - 1]))
        --first;
    const bool isWhole = first == 0 || line[first].character.startsWord;
    return first < sign && isWhole && is_capital(line[first]) && is_any_of(line[sign], sign - first == 1 ? U"." : U",");
}

} // namespace

void read_name_initials(std::vector<PlacedLetter> &line)
{
    for (size_t i = 2; i + 1 < line.size(); ++i) {
        const bool isAlone = line[i].character.startsWord && !line[i + 1].character.startsWord &&
                             (i + 2 == line.size() || line[i + 2].character.startsWord);
        if (isAlone && is_any_of(line[i + 1], U".") && is_any_of(line[i], U"01l") && is_name(line, i - 1))
            line[i].character.code = is_any_of(line[i], U"0") ? U'O' : U'I';
    }
}

} // namespace reading
