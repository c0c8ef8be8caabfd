// The zone list of an image as the host edits it. Zones that read one after the other are numbered by their sequence;
// several may share a number, as the rectangles of one text block do.
#include "OCRMGR/zones/zones.h"

#include <cstring>
#include <string_view>

#include "Ground/guard.h"
#include "IMG/page_memory.h"
#include "IMG/registry.h"
#include "OCRMGR/manager_state.h"
#include "OCRMGR/zones/text_in_zones.h"
#include "imgapi.h"
#include "rects.h"

namespace {

constexpr std::string_view TYPES = "1htgGHFcC0EO";
constexpr int32_t FILTERS = 64;

bool same(const RECT &a, const RECT &b) { return std::memcmp(&a, &b, sizeof a) == 0; }

// What is no filling method or filter becomes the default one of its page.
void drop_unknown_values(CZone &zone)
{
    if (zone.fm < 0 || zone.fm >= FM_NO_OCR)
        zone.fm = FM_DEFAULT;
    if (zone.filter < 0 || zone.filter >= FILTERS)
        zone.filter = 0;
}

// A zone that is put in where one stood when the page was read is that one again, with its cells.
CZone *zone_as_read(CImage &image, const tagZONE &wanted)
{
    for (CZone &read : PageMemory::of(image).zonesOfText)
        if (same(read.rect, wanted.rect) && read.type == wanted.type)
            return &read;
    return nullptr;
}

// It leaves its place, or is taken out. Should it come back, it has the cells that it has now.
void remember_cells(CImage &image, int32_t index)
{
    const CZone &zone = image.Zone(index);
    CZone *const read = zone.Table() ? zone_as_read(image, zone) : nullptr;
    if (read)
        read->SetTable(std::make_unique<CTable>(*zone.Table()));
}

// Finds the cells of a table zone; one that has none becomes a table of a single cell.
void make_table(CImage &image, int32_t index)
{
    ZoneLocateTable(image.Handle(), index, 1);
    CZone &zone = image.Zone(index);
    if (zone.type == ZONE_TABLE && zone.Table())
        return;
    SIZE size{zone.rect.right - zone.rect.left, zone.rect.bottom - zone.rect.top}, resolution = image.Resolution();
    if (CTable *table = ImgNewTable(&size, &resolution, 1))
        image.Attach(index, table);
    image.SetZoneType(index, ZONE_TABLE);
}

size_t cells_of(const CZone &zone) { return zone.Table() ? zone.Table()->Cells().size() : 0; }

// The zone keeps its table when it stays one, and its rectangle takes the cells along. Those that it cut off come back with it.
void update_table(CImage &image, int32_t index, const CZone &wanted)
{
    if (!same(image.Zone(index).rect, wanted.rect) || wanted.type != ZONE_TABLE)
        remember_cells(image, index);
    if (wanted.type != ZONE_TABLE) {
        image.Zone(index).SetTable(nullptr);
        return;
    }
    const CZone *const read = zone_as_read(image, wanted);
    const bool wasCut = !image.Zone(index).Table() || !Contains(image.Zone(index).rect, wanted.rect);
    if (read && wasCut && cells_of(*read) > cells_of(image.Zone(index))) {
        image.SetZoneRect(index, &wanted.rect); // its cells lie there
        image.Zone(index).SetTable(std::make_unique<CTable>(*read->Table()));
    } else if (!image.Zone(index).Table()) {
        make_table(image, index);
    }
    const CZone &zone = image.Zone(index); // the search for cells puts the zones of a sloping page elsewhere
    if (zone.Table() && !same(zone.rect, wanted.rect))
        image.ResizeZone(index, &wanted.rect);
}

void replace(CImage &image, int32_t index, const CZone &wanted)
{
    CZone next = wanted;
    CZone &zone = image.Zone(index);
    if (!next.Table() && zone.Table())
        next.SetTable(std::make_unique<CTable>(*zone.Table()));
    std::memcpy(next.params, zone.params, sizeof next.params);
    next.cbdata = zone.cbdata;
    next.charsetMask = zone.charsetMask;
    drop_unknown_values(next);
    image.SetZone(index, &next);
}

ZOVERR check_index(const ImageTurn &turn, int32_t index)
{
    if (turn.refusal())
        return turn.refusal(ZOV_IMG_NONE);
    const int32_t count = turn.image()->ZoneCount();
    if (count == 0)
        return ZOV_OCR_NO_ZONES;
    return index < 0 || index >= count ? ZOV_OCR_ZONE_INDEX : ZOV_OK;
}

ZOVERR insert(CImage &image, const CZone &zone, int32_t index)
{
    if (index < 0 || index > image.ZoneCount())
        return ZOV_OCR_ZONE_INDEX;
    if (!lies_on(zone.rect, image))
        return ZOV_OCR_ZONE_INSERT;
    if (!image.InsertZone(index, &zone))
        return ZOV_PARAMETER;
    CZone &added = image.Zone(index);
    drop_unknown_values(added);
    if (TYPES.find(added.type) == TYPES.npos)
        added.type = ZONE_TEXT;
    if (const CZone *const read = zone_as_read(image, added)) {
        const tagZONE wanted = added;
        added = *read;
        static_cast<tagZONE &>(added) = wanted;
    }
    if (added.type == ZONE_TABLE && !added.Table() && manager().engineMode != MODE_ASIAN)
        make_table(image, index);

    int32_t next = index > 0 ? image.Zone(index - 1).seq + 1 : 0;
    image.SetZoneSeq(index, index);
    for (int32_t i = index + 1; i < image.ZoneCount(); ++i)
        if (image.Zone(i).seq >= next)
            image.SetZoneSeq(i, image.Zone(i).seq + 1);
    manager().zoneOrigin = ORIGIN_EDITED;
    return ZOV_OK;
}

void remove(CImage &image, int32_t index)
{
    const int32_t seq = image.Zone(index).seq;
    remember_cells(image, index);
    image.DeleteZone(index);
    manager().zoneOrigin = ORIGIN_EDITED;
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        if (image.Zone(i).seq == seq) // another rectangle of the same block
            return;
    for (int32_t i = index; i < image.ZoneCount(); ++i)
        if (image.Zone(i).seq > seq)
            image.SetZoneSeq(i, image.Zone(i).seq - 1);
}

} // namespace

bool lies_on(const RECT &rect, const CImage &page)
{
    return rect.left >= 0 && rect.top >= 0 && rect.left <= rect.right && rect.top <= rect.bottom &&
           rect.right <= page.Width() && rect.bottom <= page.Height();
}

ZOVERR ZoneGetCount(HIMG handle, int32_t *count)
{
    if (!count)
        return record(ZOV_NULL_POINTER);
    const ImageTurn turn(handle, PageUse::READS);
    *count = turn.image() ? turn.image()->ZoneCount() : 0;
    return record(turn.refusal(ZOV_IMG_NONE));
}

ZOVERR ZoneGetInfo(HIMG handle, CZone *zone, int32_t index)
{
    const ImageTurn turn(handle, PageUse::READS);
    ZOVERR code = zone ? check_index(turn, index) : ZOV_NULL_POINTER;
    if (code == ZOV_OK)
        code = guarded([&] {
            *zone = turn.image()->Zone(index);
            return ZOV_OK;
        });
    return record(code);
}

ZOVERR ZoneUpdate(HIMG handle, const CZone *zone, int32_t index)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    CImage *image = turn.image();
    ZOVERR code = zone ? check_index(turn, index) : ZOV_NULL_POINTER;
    if (code != ZOV_OK)
        return record(code);
    return record(OcrEditZones(*image, [&] {
        if (!zone->Table())
            update_table(*image, index, *zone);
        if (!same(image->Zone(index).rect, zone->rect) || zone->type != image->Zone(index).type)
            manager().zoneOrigin = ORIGIN_EDITED;
        replace(*image, index, *zone);
        return ZOV_OK;
    }));
}

ZOVERR ZoneInsert(HIMG handle, const CZone *zone, int32_t index)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    CImage *image = turn.image();
    if (!image || !zone)
        return record(image ? ZOV_NULL_POINTER : turn.refusal(ZOV_IMG_NONE));
    return record(OcrEditZones(*image, [&] { return insert(*image, *zone, index); }));
}

ZOVERR ZoneAddRect(HIMG handle, const RECT *rect, int32_t index)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    CImage *image = turn.image();
    if (!rect || check_index(turn, index) != ZOV_OK)
        return record(rect ? check_index(turn, index) : ZOV_NULL_POINTER);
    tagZONE copy = image->Zone(index);
    int32_t end = index + 1;
    while (end < image->ZoneCount() && image->Zone(end).seq == copy.seq)
        ++end;
    copy.rect = *rect;
    manager().zoneOrigin = ORIGIN_EDITED;
    return record(OcrEditZones(*image, [&] { return image->InsertZone(end, &copy) ? ZOV_OK : ZOV_NO_MEMORY; }));
}

ZOVERR ZoneDelete(HIMG handle, int32_t index)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    if (const ZOVERR code = check_index(turn, index))
        return record(code);
    return record(OcrEditZones(*turn.image(), [&] {
        remove(*turn.image(), index);
        return ZOV_OK;
    }));
}

ZOVERR ZoneDeleteAll(HIMG handle)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    if (turn.refusal())
        return record(turn.refusal(ZOV_IMG_NONE));
    if (turn.image()->ZoneCount() == 0)
        return record(ZOV_OK);
    manager().zoneOrigin = ORIGIN_EDITED;
    return record(OcrEditZones(*turn.image(), [&] { return ImgFreeZoneBuffer(handle); }));
}
