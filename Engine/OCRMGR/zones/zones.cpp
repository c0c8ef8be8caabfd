// The zone list of an image as the host edits it. Zones that read one after the other are numbered by their sequence;
// several may share a number, as the rectangles of one text block do.
#include "OCRMGR/zones/zones.h"

#include <cstring>
#include <string_view>

#include "Ground/guard.h"
#include "IMG/registry.h"
#include "OCRMGR/manager_state.h"
#include "imgapi.h"
#include "rects.h"
#include "stamps_over_print.h"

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

// The zone keeps its table when it stays one, and its rectangle takes the cells along.
void update_table(CImage &image, int32_t index, const CZone &wanted)
{
    if (wanted.type != ZONE_TABLE) {
        image.Zone(index).SetTable(nullptr);
        return;
    }
    if (!image.Zone(index).Table())
        make_table(image, index);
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

int32_t cells_of(const CZone &zone)
{
    int32_t cells = 0;
    if (zone.Table())
        zone.Table()->GetCellNumber(&cells);
    return std::max(cells, 1);
}

// The letters of a page that was read know their zones by number. Called when a zone was put in.
void make_way_for(CImage &image, int32_t zone)
{
    int32_t count = 0;
    LETTER *const letters = image.GetText(&count);
    for (int32_t i = 0; letters && i < count; ++i)
        if (letters[i].zone >= zone && letters[i].zone + 1 < image.ZoneCount())
            ++letters[i].zone;
}

ZOVERR insert(CImage &image, const CZone &zone, int32_t index)
{
    if (index < 0 || index > image.ZoneCount())
        return ZOV_OCR_ZONE_INDEX;
    if (!lies_on(zone.rect, image))
        return ZOV_OCR_ZONE_INSERT;
    if (!image.InsertZone(index, &zone))
        return ZOV_PARAMETER;
    make_way_for(image, index);
    CZone &added = image.Zone(index);
    drop_unknown_values(added);
    if (TYPES.find(added.type) == TYPES.npos)
        added.type = ZONE_TEXT;
    if (added.type == ZONE_TABLE && manager().engineMode != MODE_ASIAN)
        make_table(image, index);

    int32_t next = index > 0 ? image.Zone(index - 1).seq + 1 : 0;
    image.SetZoneSeq(index, index);
    for (int32_t i = index + 1; i < image.ZoneCount(); ++i)
        if (image.Zone(i).seq >= next)
            image.SetZoneSeq(i, image.Zone(i).seq + 1);
    manager().zoneOrigin = ORIGIN_EDITED;
    return ZOV_OK;
}

// The last one with text; -1 when there is none.
int32_t text_zone_before(const CImage &image, int32_t zone)
{
    int32_t before = std::min(zone, image.ZoneCount()) - 1;
    while (before >= 0 && is_passed_over(image.Zone(before)))
        --before;
    return before;
}

// The first zone with text from `zone` on, else the last one before it; -1 when there is none.
int32_t text_zone_near(const CImage &image, int32_t zone)
{
    for (int32_t i = zone; i < image.ZoneCount(); ++i)
        if (!is_passed_over(image.Zone(i)))
            return i;
    return text_zone_before(image, zone);
}

// A stamp over that place has a zone of its own, in which documents show nothing but the stamp.
bool is_stamp_over(CImage &image, const RECT &zone, const RECT &place)
{
    const auto stamps = Overlap(zone, place) ? stamps_over_print(&image) : nullptr;
    return stamps && std::ranges::any_of(
                         *stamps, [&](const StampOverPrint &stamp) { return is_zone_of_stamp(zone, stamp.place); });
}

int32_t heir_of(CImage &image, int32_t gone, const RECT &place)
{
    const int32_t next = text_zone_near(image, gone);
    if (next < gone || !is_stamp_over(image, image.Zone(next).rect, place))
        return next;
    const int32_t before = text_zone_before(image, gone);
    return before >= 0 ? before : next;
}

// The text of a zone that is gone stays in the document: before that of the next zone with text, or behind that of the last one.
void hand_letters_on(CImage &image, int32_t gone, const RECT &place)
{
    int32_t count = 0;
    LETTER *const letters = image.GetText(&count);
    if (!letters)
        return;
    const int32_t heir = heir_of(image, gone, place),
                  cell = heir >= 0 && heir < gone ? cells_of(image.Zone(heir)) - 1 : 0;
    for (int32_t i = 0; i < count; ++i) {
        LETTER &letter = letters[i];
        if (letter.zone == gone) {
            letter.zone = uint16_t(std::max(heir, 0));
            letter.cell = uint16_t(cell);
        } else if (letter.zone > gone) {
            --letter.zone;
        }
    }
}

void remove(CImage &image, int32_t index)
{
    const int32_t seq = image.Zone(index).seq;
    const RECT place = image.Zone(index).rect;
    image.DeleteZone(index);
    hand_letters_on(image, index, place);
    manager().zoneOrigin = ORIGIN_EDITED;
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        if (image.Zone(i).seq == seq) // another rectangle of the same block
            return;
    for (int32_t i = index; i < image.ZoneCount(); ++i)
        if (image.Zone(i).seq > seq)
            image.SetZoneSeq(i, image.Zone(i).seq - 1);
}

// Its own one or the first with text that holds it. What the host keeps in a picture stays there.
int32_t zone_of_word(const CImage &image, const RECT &word, int32_t own)
{
    const int32_t x = (word.left + word.right) / 2, y = (word.top + word.bottom) / 2;
    const auto holds = [&](int32_t zone) {
        return zone < image.ZoneCount() && Contains(image.Zone(zone).rect, {x, y, x, y});
    };
    const auto isText = [&](int32_t zone) { return holds(zone) && !is_passed_over(image.Zone(zone)); };
    if (isText(own))
        return own;
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        if (isText(i))
            return i;
    return holds(own) ? own : std::max(text_zone_near(image, own), 0);
}

// Of the zone that is most like the one which had the number `old` and stood at `before`; `old` where none is.
int32_t number_now(const CImage &image, const RECT &before, int32_t old)
{
    const auto likeness = [&](int32_t zone) {
        const RECT &now = image.Zone(zone).rect;
        return double(Area(Intersect(now, before))) / double(std::max<int64_t>(Area(Hull(now, before)), 1));
    };
    int32_t number = old;
    double most = old < image.ZoneCount() ? likeness(old) : 0;
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        if (const double own = likeness(i); own > most) {
            most = own;
            number = i;
        }
    return number;
}

} // namespace

std::vector<RECT> places_of_zones(const CImage &image)
{
    std::vector<RECT> places;
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        places.push_back(image.Zone(i).rect);
    return places;
}

void find_zones_of_letters(CImage &image, const std::vector<RECT> &before)
{
    int32_t count = 0;
    LETTER *const letters = image.GetText(&count);
    if (!letters || count == 0 || image.ZoneCount() == 0)
        return;
    std::vector<int32_t> numbers;
    for (const RECT &zone : before)
        numbers.push_back(number_now(image, zone, int32_t(numbers.size())));
    const auto endsWord = [&](int32_t i) {
        return i + 1 == count || letters[i + 1].spaces || (letters[i].ends & LETTER_END_LINE);
    };
    RECT word{};
    for (int32_t i = 0, first = 0; i < count; ++i) {
        const LETTER &letter = letters[i];
        word = Hull(word, {letter.left, letter.top, letter.left + letter.width, letter.top + letter.height});
        if (!endsWord(i))
            continue;
        const int32_t own = letter.zone < numbers.size() ? numbers[letter.zone] : letter.zone;
        const auto zone = uint16_t(zone_of_word(image, word, own));
        for (word = {}; first <= i; ++first)
            letters[first].zone = zone;
    }
    OcrAtmSort(image.Handle());
}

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
    return record(guarded([&] {
        const int32_t cells = cells_of(image->Zone(index));
        if (!zone->Table())
            update_table(*image, index, *zone);
        if (!same(image->Zone(index).rect, zone->rect) || zone->type != image->Zone(index).type)
            manager().zoneOrigin = ORIGIN_EDITED;
        replace(*image, index, *zone);
        if (cells_of(image->Zone(index)) != cells)
            OcrAtmSort(handle); // into the cells as they are now
        return ZOV_OK;
    }));
}

ZOVERR ZoneInsert(HIMG handle, const CZone *zone, int32_t index)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    CImage *image = turn.image();
    if (!image || !zone)
        return record(image ? ZOV_NULL_POINTER : turn.refusal(ZOV_IMG_NONE));
    return record(guarded([&] { return insert(*image, *zone, index); }));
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
    if (!image->InsertZone(end, &copy))
        return record(ZOV_NO_MEMORY);
    make_way_for(*image, end);
    manager().zoneOrigin = ORIGIN_EDITED;
    return record(ZOV_OK);
}

ZOVERR ZoneDelete(HIMG handle, int32_t index)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    ZOVERR code = check_index(turn, index);
    if (code == ZOV_OK)
        remove(*turn.image(), index);
    return record(code);
}

ZOVERR ZoneDeleteAll(HIMG handle)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    if (turn.refusal())
        return record(turn.refusal(ZOV_IMG_NONE));
    if (turn.image()->ZoneCount() > 0) {
        ImgFreeZoneBuffer(handle);
        manager().zoneOrigin = ORIGIN_EDITED;
    }
    return record(ZOV_OK);
}
