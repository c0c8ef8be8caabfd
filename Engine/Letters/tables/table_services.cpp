// Tables for the recognition manager and for hosts, on pages that have zones and letters: AddTable, FindGriddedTables,
// FindNonGriddedTables and TableParse.
#include <algorithm>
#include <memory>
#include <vector>

#include "Ground/guard.h"
#include "Ground/later_rooms.h"
#include "IMG/registry.h"
#include "Letters/zones/letter_box.h"
#include "Letters/zones/table_fitting.h"
#include "decomp.h"
#include "img.h"
#include "imgapi.h"

namespace letters {

namespace {

using Lines = std::vector<tagZOVLINE>;

template <class Item, class Condition>
void drop(std::vector<Item> &items, Condition &&condition)
{
    items.erase(std::remove_if(items.begin(), items.end(), condition), items.end());
}

class TableSearch {
public:
    TableSearch(CImage &image, Lines horizontal, Lines vertical)
        : image_(image), horizontal_(std::move(horizontal)), vertical_(std::move(vertical))
    {
    }

    void run()
    {
        SortLettersByZones(image_.Handle());
        int32_t count = 0;
        const LETTER *letters = image_.GetText(&count);
        if (!letters || count <= 0)
            return;
        letters_.assign(letters, letters + count);
        leave_out_tables();
        leave_out_strokes();
        std::vector<CZone> tables = find();
        for (CZone &table : tables)
            if (!meets_table(table.rect))
                fit_table(image_, table);
        number_zones(image_);
        SortLettersByZones(image_.Handle());
    }

private:
    void leave_out_tables()
    {
        for (int i = 0; i < image_.ZoneCount(); ++i) {
            if (image_.Zone(i).type != ZONE_TABLE)
                continue;
            const RECT table = image_.Zone(i).rect;
            const auto inside = [&](const auto &item) { return touches(box(item), table); };
            drop(letters_, inside);
            drop(horizontal_, inside);
            drop(vertical_, inside);
        }
    }

    // Lines that run inside one word are strokes of its letters.
    void leave_out_strokes()
    {
        RECT *found = nullptr;
        int32_t count = 0;
        check_code(
            DecompCreateWordRects(letters_.data(), int32_t(letters_.size()), image_.Resolution(), &found, &count));
        const std::unique_ptr<RECT, void (*)(void *)> words(found, [](void *block) { ZovMemFree(block); });
        const auto any_word = [&](auto &&condition) { return std::any_of(found, found + count, condition); };
        drop(horizontal_, [&](const tagZOVLINE &line) {
            const RECT r = box(line);
            return any_word([&](const RECT &w) {
                return w.top < r.top && r.bottom < w.bottom && w.left <= r.left && r.right <= w.right;
            });
        });
        drop(vertical_, [&](const tagZOVLINE &line) {
            const RECT r = box(line);
            return any_word([&](const RECT &w) {
                return w.left < r.left && r.right < w.right && w.top <= r.top && r.bottom <= w.bottom;
            });
        });
    }

    // The zones that the search adds come off the page again.
    std::vector<CZone> find()
    {
        const int before = image_.ZoneCount();
        const ZOVERR code = DecompFindNonGriddedTables(image_.Handle(), -1, letters_.data(), int32_t(letters_.size()),
                                                       horizontal_.data(), int32_t(horizontal_.size()),
                                                       vertical_.data(), int32_t(vertical_.size()));
        std::vector<CZone> tables;
        while (image_.ZoneCount() > before) {
            tables.push_back(std::move(image_.Zone(image_.ZoneCount() - 1)));
            image_.DeleteZone(image_.ZoneCount() - 1);
        }
        check_code(code);
        return tables;
    }

    bool meets_table(const RECT &rect) const
    {
        for (int i = 0; i < image_.ZoneCount(); ++i)
            if (image_.Zone(i).type == ZONE_TABLE && Overlap(image_.Zone(i).rect, rect))
                return true;
        return false;
    }

    CImage &image_;
    Lines horizontal_, vertical_;
    std::vector<LETTER> letters_;
};

// ---- cells of table zones ----

// A long line that runs through a letter ends before it, or begins behind it.
void cut_at_letters(const CImage &image, tagZOVLINE *lines, int lineCount)
{
    int32_t count = 0;
    const LETTER *letters = image.GetText(&count);
    int64_t heights = 0;
    for (int i = 0; i < count; ++i)
        heights += letters[i].height;
    const int away = int(heights / count / 2);
    for (tagZOVLINE *line = lines; line < lines + lineCount; ++line) {
        stop_point();
        if (line->y1 > line->y2) {
            std::swap(line->x1, line->x2);
            std::swap(line->y1, line->y2);
        }
        for (int i = 0; i < count; ++i) {
            const RECT letter = box(letters[i]);
            const int64_t length = int64_t(line->y2) - line->y1;
            if (length < 4 * int64_t(letters[i].height) || length == 0 || !touches(box(*line), letter))
                continue;
            const int64_t down = (letter.top + letter.bottom) / 2 - line->y1;
            const int64_t x = line->x1 + (int64_t(line->x2) - line->x1) * down / length;
            if (x <= letter.left || x >= letter.right)
                continue;
            const tagZOVLINE before = *line;
            if (line->y2 <= letter.bottom)
                line->y2 = letter.top - away;
            else if (line->y1 >= letter.top)
                line->y1 = letter.bottom + away;
            if (line->y2 <= line->y1)
                *line = before;
        }
    }
}

void find_cells(CImage &image, const tagZOVLINE *horizontal, int horizontalCount, const tagZOVLINE *vertical,
                int verticalCount)
{
    int32_t count = 0;
    const LETTER *letters = image.GetText(&count);
    for (int i = 0; i < image.ZoneCount(); ++i) {
        CZone &zone = image.Zone(i);
        if (zone.type != ZONE_TABLE || zone.Table())
            continue;
        std::vector<LETTER> inside;
        std::copy_if(letters, letters + count, std::back_inserter(inside),
                     [i](const LETTER &l) { return l.zone == i; });
        if (DecompFindNonGriddedTables(image.Handle(), i, inside.data(), int32_t(inside.size()), horizontal,
                                       horizontalCount, vertical, verticalCount) != ZOV_OK) {
            stop_point();
            return; // the zones stay tables, and the page is read without their cells
        }
        if (!zone.Table() && !(zone.zflags & ZONE_KEPT))
            zone.type = ZONE_TEXT;
    }
}

class DespeckleOff {
public:
    DespeckleOff() { ImgGetDespeckle(&before_), ImgSetDespeckle(0); }
    ~DespeckleOff() { ImgSetDespeckle(before_); }
    DespeckleOff(const DespeckleOff &) = delete;
    DespeckleOff &operator=(const DespeckleOff &) = delete;

private:
    int32_t before_ = 0;
};

} // namespace

} // namespace letters

using namespace letters;

ZOVERR AddTable(HIMG handle, const RECT *rect, int32_t filter, int32_t keep, int32_t order)
{
    if (!rect)
        return ZOV_NULL_POINTER;
    return guarded([=]() -> ZOVERR {
        const ImageTurn turn(handle, PageUse::CHANGES);
        check_code(turn.refusal());
        CImage &image = *turn.image();
        const auto add = later_room<ZOVERR(HIMG, const ZONE *, int32_t)>("ZovAddZone");
        if (!add)
            return ZOV_ENTRY_MISSING;
        ZONE zone{};
        zone.rect = *rect;
        zone.filter = filter;
        zone.type = ZONE_TEXT;
        check_code(add(handle, &zone, 0));
        int highest = -1;
        for (int i = 0; i + 1 < image.ZoneCount(); ++i)
            highest = std::max(highest, image.Zone(i).seq);
        CZone &added = image.Zone(image.ZoneCount() - 1);
        added.type = ZONE_TABLE;
        added.seq = highest + 1;
        added.order = order;
        if (keep)
            added.zflags |= ZONE_KEPT;
        return ZOV_OK;
    });
}

int32_t FindGriddedTables(HIMG handle, const RECT *area, tagZOVLINE **horizontal, int32_t *horizontalCount,
                          tagZOVLINE **vertical, int32_t *verticalCount)
{
    if (!horizontal || !horizontalCount || !vertical || !verticalCount)
        return 0;
    *horizontal = *vertical = nullptr;
    *horizontalCount = *verticalCount = 0;
    return guarded([=] {
               const ImageTurn turn(handle, PageUse::CHANGES);
               check_code(turn.refusal());
               CImage &image = *turn.image();
               image.FreeZoneBuffer();
               const DespeckleOff off;
               check_code(DecompSearchLines(handle, area, horizontal, horizontalCount, vertical, verticalCount));
               check_code(
                   DecompFindGriddedTables(handle, area, *horizontal, *horizontalCount, *vertical, *verticalCount));
               const CImage &zoned =
                   image.GetGray() ? *image.GetGray() : image; // what a black-and-white page was made of
               for (int i = 0; i < zoned.ZoneCount(); ++i)
                   check_code(DecompLocateTable(handle, i, 1));
               return ZOV_OK;
           }) == ZOV_OK;
}

int32_t FindNonGriddedTables(HIMG handle, int32_t, const tagZOVLINE *horizontal, int32_t horizontalCount,
                             const tagZOVLINE *vertical, int32_t verticalCount)
{
    return guarded([=]() -> ZOVERR {
               const ImageTurn turn(handle, PageUse::CHANGES);
               check_code(turn.refusal());
               CImage &image = *turn.image();
               if (horizontalCount < 0 || verticalCount < 0 || (horizontalCount && !horizontal) ||
                   (verticalCount && !vertical))
                   return ZOV_PARAMETER;
               TableSearch(image, {horizontal, horizontal + horizontalCount}, {vertical, vertical + verticalCount})
                   .run();
               return ZOV_OK;
           }) == ZOV_OK;
}

int32_t TableParse(HIMG handle, tagZOVLINE **horizontal, int32_t *horizontalCount, tagZOVLINE **vertical,
                   int32_t *verticalCount)
{
    return guarded([=]() -> ZOVERR {
               const ImageTurn turn(handle, PageUse::CHANGES);
               check_code(turn.refusal());
               CImage &image = *turn.image();
               int32_t letterCount = 0;
               if (!image.GetText(&letterCount) || letterCount <= 0)
                   return ZOV_OK;
               const auto count_of = [](tagZOVLINE **lines, const int32_t *count) {
                   return lines && *lines && count ? std::max(*count, 0) : 0;
               };
               const int across = count_of(horizontal, horizontalCount), down = count_of(vertical, verticalCount);
               cut_at_letters(image, down ? *vertical : nullptr, down);
               find_cells(image, across ? *horizontal : nullptr, across, down ? *vertical : nullptr, down);
               return ZOV_OK;
           }) == ZOV_OK;
}
