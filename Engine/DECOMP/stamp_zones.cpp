// The words of stamps over text get zones of their own.
#include "DECOMP/flow.h"
#include "img.h"
#include "stamps_over_print.h"

namespace decomp {

namespace {

// The zone that most of the stamp lies on; -1 for none.
int covered_zone(const CImage &page, const RECT &stamp)
{
    int covered = -1;
    int64_t most = 0;
    for (int i = 0; i < page.ZoneCount(); ++i)
        if (const int64_t area = Area(Intersect(page.Zone(i).rect, stamp)); area > most && !is_picture(page.Zone(i)))
            covered = i, most = area;
    return covered;
}

} // namespace

ZOVERR AddStampZones(Context &c)
{
    CImage &page = *c.target;
    const auto stamps = c.even ? stamps_over_print(&page) : nullptr;
    for (const StampOverPrint &stamp : stamps ? *stamps : std::vector<StampOverPrint>()) {
        const int covered = covered_zone(page, stamp.place);
        if (covered < 0 || !words_of_stamp(stamp, &page))
            continue;
        CZone zone;
        zone.rect = stamp.place;
        zone.type = ZONE_TEXT;
        zone.seq = page.Zone(covered).seq + 1;
        zone.fm = FM_DEFAULT;
        for (int i = 0; i < page.ZoneCount(); ++i)
            if (page.Zone(i).seq >= zone.seq)
                page.SetZoneSeq(i, page.Zone(i).seq + 1);
        if (!page.InsertZone(covered + 1, &zone))
            return ZOV_NO_MEMORY;
    }
    return ZOV_OK;
}

} // namespace decomp
