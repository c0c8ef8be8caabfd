// Beside the stem is more room than beside a 1, and the last pixels of the thin strokes lie there. Some come out as a full stop
// above the line: "98.1.00" for "984.00".
#include <algorithm>

#include "chr.h"
#include "figures/figures.h"
#include "print/zones.h"

namespace reading {
namespace {

bool is_currency(const ReadLetter &letter)
{
    return letter.code == U2I(u'$') || letter.code == U2I(u'\u00A3') || letter.code == U2I(u'\u20AC');
}
bool is_point(const ReadLetter &letter) { return letter.code == U2I(u'.') || letter.code == U2I(u','); }

// A gap as wide as a figure begins no word behind a figure, a point or the sign of a currency.
bool goes_on(const ReadLetter &last, const ReadLetter &next)
{
    constexpr float WIDEST = 0.85f; // heights of a figure
    return !next.startsWord || ((is_currency(last) || is_figure(last) || is_point(last)) &&
                                float(next.box.left - last.box.right) < WIDEST * float(next.box.height()));
}

// A stop that stands too high for one, before a figure of the same word.
bool is_remnant(const ReadLetter &stop, const ReadLetter &next)
{
    constexpr float ABOVE_FOOT = 0.18f; // heights of the figure
    return stop.code == U2I(u'.') && !next.startsWord &&
           float(next.box.bottom - stop.box.bottom) > ABOVE_FOOT * float(next.box.height());
}

// Black pixels; 0 where a stroke stands.
int remnants(const Bitmap &page, const Box &area)
{
    int black = 0;
    for (int x = area.left; x < area.right; ++x) {
        int inColumn = 0;
        for (int y = area.top; y < area.bottom; ++y)
            inColumn += page.is_black(x, y);
        if (2 * inColumn > area.height())
            return 0;
        black += inColumn;
    }
    return black;
}

// Where the strokes of a four would be whose stem is the letter; `last` is the one before it.
Box strokes_of(const Box &stem, const Box &last)
{
    constexpr float TOP = 0.3f, FOOT = 0.8f, ROOM = 0.3f, WIDEST = 0.6f; // heights of the letter
    const float height = float(stem.height());
    const Box area{std::max(last.right + 1, stem.left - int(WIDEST * height)), stem.top + int(TOP * height),
                   stem.left - 1, stem.top + int(FOOT * height)};
    return float(stem.left - last.right) < ROOM * height ? Box{} : area;
}

void read_fours(const Bitmap &page, ReadLine &line)
{
    constexpr int ENOUGH = 3;      // pixels; fewer may be dust
    constexpr float DOUBTFUL = 95; // per cent
    for (size_t i = 1; i < line.size(); ++i) {
        if (line[i].code != U2I(u'1') || !goes_on(line[i - 1], line[i]))
            continue;
        const bool hasStop = i > 1 && is_remnant(line[i - 1], line[i]) && !line[i - 1].startsWord;
        const ReadLetter &last = line[i - 1 - hasStop];
        const bool isInNumber = is_figure(last) || is_currency(last) || is_point(last);
        const Box area = common(strokes_of(line[i].box, last.box), {0, 0, page.width(), page.height()});
        const int left = isInNumber && !area.empty() ? remnants(page, area) : 0;
        if (left > 0)
            line[i].confidence = std::min(line[i].confidence, DOUBTFUL);
        if (left < ENOUGH)
            continue;
        line[i].code = U2I(u'4');
        line[i].box.left = area.left;
        line[i].startsWord = false;
        if (hasStop)
            line.erase(line.begin() + long(--i));
    }
}

} // namespace

void read_faded_fours(const PageToRead &page, std::vector<ReadZone> &zones)
{
    for (size_t i = 0; i < zones.size(); ++i)
        if (page.jobs[i].allowed.empty() || page.jobs[i].allowed.find('4') != std::string::npos)
            for (ReadLine &line : zones[i].lines)
                read_fours(page.bits, line);
}

} // namespace reading
