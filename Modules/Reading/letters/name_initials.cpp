#include "chr.h"
#include "letters/letters.h"
#include "print/zones.h"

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

// A single sign between a name and a number.
bool is_listed_initial(const ReadLine &line, size_t i)
{
    if (i < 2 || i + 1 >= line.size() || !line[i].startsWord || !line[i + 1].startsWord ||
        !ChrIsDigit(line[i + 1].code))
        return false;
    size_t first = i - 1;
    while (first > 0 && !line[first].startsWord && ChrIsLower(line[first].code))
        --first;
    return first + 1 < i && ChrIsUpper(line[first].code) && (first == 0 || line[first].startsWord);
}

} // namespace

void read_name_initials(std::vector<PlacedLetter> &line)
{
    for (size_t i = 2; i + 1 < line.size(); ++i) {
        const bool isAlone = line[i].character.startsWord && !line[i + 1].character.startsWord &&
                             (i + 2 == line.size() || line[i + 2].character.startsWord);
        if (isAlone && is_any_of(line[i + 1], U".") && is_any_of(line[i], U"0l") && is_name(line, i - 1))
            line[i].character.code = is_any_of(line[i], U"0") ? U'O' : U'I';
    }
}

void read_listed_initials(const PageToRead &page, std::vector<ReadZone> &zones)
{
    constexpr int SEVERAL = 6;
    const uint16_t zero = U2I(u'0'), one = U2I(u'1');
    int letters = 0, figures = 0;
    std::vector<ReadLetter *> doubtful;
    for (size_t zone = 0; zone < zones.size(); ++zone)
        if (!is_limited(page.jobs[zone].allowed))
            for (ReadLine &line : zones[zone].lines)
                for (size_t i = 2; i < line.size(); ++i) {
                    if (!is_listed_initial(line, i))
                        continue;
                    if (line[i].code == zero || line[i].code == one)
                        doubtful.push_back(&line[i]);
                    letters += ChrIsUpper(line[i].code) != 0;
                    figures += line[i].code > one && ChrIsDigit(line[i].code);
                }
    if (letters >= SEVERAL && figures == 0)
        for (ReadLetter *letter : doubtful)
            letter->code = U2I(letter->code == zero ? u'O' : u'I');
}

} // namespace reading
