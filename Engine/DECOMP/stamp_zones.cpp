// The words of stamps get zones of their own.
#include <algorithm>

#include "DECOMP/flow.h"
#include "img.h"
#include "stamps_over_print.h"

namespace decomp {

namespace {

// The white between them, of which that beside them counts less; the more they share, the less it is.
int64_t distance(const RECT &a, const RECT &b)
{
    const int across = std::max(a.left, b.left) - std::min(a.right, b.right),
              down = std::max(a.top, b.top) - std::min(a.bottom, b.bottom);
    return across < 0 && down < 0 ? -int64_t(across) * down : std::max(across, 0) / 4 + std::max(down, 0);
}

// The zone that most of the stamp lies on, or the nearest one that does not begin below it; -1 for none.
int zone_before(const CImage &page, const RECT &stamp)
{
    int nearest = -1;
    for (int i = 0; i < page.ZoneCount(); ++i)
        if (!is_picture(page.Zone(i)) && page.Zone(i).rect.top < stamp.bottom &&
            (nearest < 0 || distance(page.Zone(i).rect, stamp) < distance(page.Zone(nearest).rect, stamp)))
            nearest = i;
    return nearest;
}

} // namespace

ZOVERR AddStampZones(Context &c)
{
    CImage &page = *c.target;
    const auto stamps = c.even ? stamps_over_print(&page) : nullptr;
    const auto on_page = [&](int v) { return int(v / c.scale); };
    const RECT area = {on_page(c.area.left), on_page(c.area.top), on_page(c.area.right), on_page(c.area.bottom)};
    for (const StampOverPrint &stamp : stamps ? *stamps : std::vector<StampOverPrint>()) {
        const RECT place = Intersect(stamp.place, area);
        if (2 * Area(place) < Area(stamp.place) || !words_of_stamp(stamp, &page))
            continue;
        const int before = zone_before(page, place);
        CZone zone;
        zone.rect = place;
        zone.type = ZONE_TEXT;
        zone.seq = before < 0 ? 0 : page.Zone(before).seq + 1;
        zone.fm = FM_DEFAULT;
        for (int i = 0; i < page.ZoneCount(); ++i)
            if (page.Zone(i).seq >= zone.seq)
                page.SetZoneSeq(i, page.Zone(i).seq + 1);
        if (!page.InsertZone(before + 1, &zone))
            return ZOV_NO_MEMORY;
        if (const int added = AddZoneBlock(c, place); added >= 0) // each block has the number of its zone
            std::rotate(c.blocks.begin() + before + 1, c.blocks.begin() + added, c.blocks.begin() + added + 1);
    }
    return ZOV_OK;
}

} // namespace decomp
