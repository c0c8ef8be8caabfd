#include "chr.h"
#include "letters/letters.h"
#include "print/zones.h"

namespace reading {
namespace {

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
