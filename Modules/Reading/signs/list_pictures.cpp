#include <algorithm>
#include <cstdlib>

#include "chr.h"
#include "print/zones.h"
#include "signs/signs.h"

namespace reading {
namespace {

struct Sign {
    ReadLine *line;
    size_t end; // of its letters
    Box box;
    bool isMistaken; // as text: nobody begins several lines with a far © or @
};

// A short first word, far from the next. A figure in it tells of a number: the zeros of some typefaces have a dot, and look like ©.
bool stands_apart(const ReadLine &line, Sign &sign)
{
    constexpr size_t MOST = 3; // letters
    const auto next = std::ranges::find_if(line, [&](const ReadLetter &l) { return l.startsWord && &l != &line[0]; });
    sign.end = size_t(next - line.begin());
    if (next == line.end() || sign.end > MOST ||
        std::any_of(line.begin(), next, [](const ReadLetter &l) { return ChrIsDigit(l.code); }))
        return false;
    for (size_t i = 0; i < sign.end; ++i) {
        const char16_t code = I2U(line[i].code);
        sign.isMistaken |= code == u'@' || code == u'\u00A9' || code == u'\u00AE';
        sign.box.add(line[i].box);
    }
    return 2 * (next->box.left - sign.box.right) > sign.box.height();
}

bool are_alike(const Sign &a, const Sign &b)
{
    const int tolerance = std::max(2, a.box.height() / 4);
    return std::abs(a.box.left - b.box.left) <= tolerance && std::abs(a.box.width() - b.box.width()) <= tolerance &&
           std::abs(a.box.height() - b.box.height()) <= tolerance;
}

} // namespace

void read_list_pictures(const PageToRead &page, std::vector<ReadZone> &zones)
{
    constexpr long SEVERAL = 3;
    std::vector<Sign> signs;
    for (size_t i = 0; i < zones.size(); ++i)
        for (ReadLine &line : zones[i].lines)
            if (Sign sign{&line, 0, {}, false}; allows_signs(page.jobs[i].allowed) && stands_apart(line, sign))
                signs.push_back(sign);
    for (const Sign &sign : signs) {
        if (std::ranges::count_if(
                signs, [&](const Sign &other) { return other.isMistaken && are_alike(sign, other); }) < SEVERAL)
            continue;
        ReadLine &line = *sign.line;
        line.erase(line.begin() + 1, line.begin() + long(sign.end));
        line[0].code = U2I(u'\u2022');
        line[0].box = sign.box;
        line[0].confidence = 100;
    }
}

} // namespace reading
