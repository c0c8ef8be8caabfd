// The ring of "@17.90" passes for that of a figure in small print, and the amount has one more. But the network that knows nothing but
// figures sees none in it, and no number has a 0 before two others.
#include <algorithm>

#include "figures/amounts.h"
#include "figures/figure_network.h"
#include "signs/signs.h"

namespace reading {
namespace {

// Whether the first figure of an amount may be a sign before it. In poor print an 8 looks like no figure, either.
bool is_ring(const PageToRead &page, const ReadLine &line, const Amount &amount)
{
    constexpr std::u16string_view ROUND = u"069";
    constexpr float SURE = 99, NONE = 0.5f; // per cent; likelihood
    constexpr float WIDEST = 1.5f;          // figures; wider ones have the sign's ink and their own
    const ReadLetter &first = line[amount.first];
    const size_t behind = amount.mark - amount.first - 1;
    if (behind == 0 || ROUND.find(I2U(first.code)) == ROUND.npos)
        return false;
    if (first.code == U2I(u'0') && behind > 1) // "08.30" is a time
        return true;
    int figure = 0;
    for (size_t i = amount.first + 1; i < amount.end(); ++i)
        figure = std::max(figure, line[i].box.width());
    return first.confidence < SURE && float(first.box.width()) < WIDEST * float(figure) &&
           see_figures(page.bits, page.shades, {&first.box, 1}).front().back() > NONE;
}

} // namespace

void read_unit_prices(const PageToRead &page, std::vector<ReadZone> &zones)
{
    constexpr float DOUBTFUL = 90; // per cent
    std::vector<ReadLetter *> rings;
    bool hasOthers = false;
    for (size_t zone = 0; zone < zones.size(); ++zone)
        if (!is_limited(page.jobs[zone].allowed))
            for (ReadLine &line : zones[zone].lines)
                for (size_t mark = 0; mark < line.size(); ++mark)
                    if (const auto amount = amount_at(line, mark)) {
                        const size_t first = amount->first;
                        hasOthers |= first > 0 && !line[first].startsWord && line[first - 1].code == U2I(u'@');
                        if ((first == 0 || line[first].startsWord) && is_ring(page, line, *amount))
                            rings.push_back(&line[first]);
                    }
    for (ReadLetter *ring : rings)
        if (hasOthers) {
            ring->code = U2I(u'@');
            ring->confidence = std::min(ring->confidence, DOUBTFUL);
        }
}

} // namespace reading
