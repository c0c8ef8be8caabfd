// A comma that lost its tail looks like a point, so its shape alone does not tell. But where other numbers of the page have points,
// and none has a comma with its tail, it is one: commas do not all lose their tails.
#include "decimal_points.h"

#include <algorithm>

#include "chr.h"

namespace reading {
namespace {

bool is_figure(const ReadLetter &letter) { return letter.code >= U2I(u'0') && letter.code <= U2I(u'9'); }

bool has_tail(const ReadLetter &comma, const ReadLetter &last, const ReadLetter &next)
{
    constexpr float HIGH = 0.25f, BELOW = 0.045f; // heights of a figure
    const float figure = float(std::max(last.box.height(), next.box.height()));
    return float(comma.box.height()) > HIGH * figure ||
           float(comma.box.bottom - std::max(last.box.bottom, next.box.bottom)) > BELOW * figure;
}

} // namespace

void correct_decimal_points(std::vector<ReadZone> &zones)
{
    const uint16_t point = U2I(u'.'), comma = U2I(u',');
    bool hasPoints = false, hasCommas = false;
    std::vector<ReadLetter *> doubtful;
    for (ReadZone &zone : zones)
        for (ReadLine &line : zone.lines)
            for (size_t i = 1; i + 1 < line.size(); ++i) {
                if (!is_figure(line[i - 1]) || !is_figure(line[i + 1]) || line[i].startsWord || line[i + 1].startsWord)
                    continue;
                hasPoints |= line[i].code == point;
                if (line[i].code != comma)
                    continue;
                if (has_tail(line[i], line[i - 1], line[i + 1]))
                    hasCommas = true;
                else
                    doubtful.push_back(&line[i]);
            }
    if (hasPoints && !hasCommas)
        for (ReadLetter *letter : doubtful)
            letter->code = point;
}

} // namespace reading
