// Blocks become zones of the source image.
#include <cmath>

#include "DECOMP/flow.h"
#include "img.h"
#include "imgapi.h"

namespace decomp {

namespace {

RECT scaled(const RECT &r, double factor)
{
    return {int(r.left / factor), int(r.top / factor), int(std::ceil(r.right / factor)),
            int(std::ceil(r.bottom / factor))};
}

ZOVERR append_zone(Context &c, const Block &b)
{
    CImage *target = c.target;
    CZone zone;
    zone.rect = b.rect;
    zone.type = b.type;
    zone.seq = b.seq - 1;
    zone.fm = IsPicture(b) ? FM_NONE : FM_DEFAULT;
    const int at = target->ZoneCount();
    if (!target->InsertZone(at, &zone))
        return ZOV_NO_MEMORY;
    if (b.table) {
        target->Attach(at, c.GiveTable(b.table));
        target->SetZoneType(at, TABLE);
    }
    if (c.scale != 1) {
        const RECT r = Intersect(scaled(b.rect, c.scale), target->Bounds());
        target->RescaleZone(at, &r);
    }
    if (target->Zone(at).type == TABLE && !target->GetTableInfo(at)) {
        const RECT &r = target->Zone(at).rect;
        const SIZE size = {Width(r), Height(r)}, resolution = target->Resolution();
        target->Attach(at, ImgNewTable(&size, &resolution, 1));
    }
    return ZOV_OK;
}

} // namespace

ZOVERR ExportBlocks(Context &c)
{
    c.target->FreeZoneBuffer();
    for (int i = 0; i < c.blockCount; ++i) {
        Block &b = c.blocks[i];
        if (!c.nonGridded && b.type == TABLE && !b.gridded) {
            b.type = TEXT;
            b.table = nullptr;
        }
        if (const ZOVERR code = append_zone(c, b))
            return code;
    }
    return ZOV_OK;
}

ZOVERR ExportBlocksInOrder(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i)
        c.blocks[i].seq = i + 1;
    return ExportBlocks(c);
}

} // namespace decomp
