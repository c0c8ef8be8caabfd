// Zones that were drawn on one copy of a form are moved onto another, which was fed in a little off.
//
// All move by the same two numbers. Every offset is tried: at the right one the zones cut nothing with their sides, most
// hold print (a zone that has left its field for white paper cuts nothing, either), and the rows and columns of their
// tables lie between words. Where two places do as well as each other, none is sure.

#include <algorithm>
#include <array>
#include <cstdlib>

#include "Ground/stop_point.h"
#include "IMG/image_calls.h"
#include "ImgProc/form_zones/table_fit.h"
#include "ImgProc/form_zones/zone_fit.h"
#include "imgproc.h"
#include "rects.h"
#include "zovcore.h"

namespace {

// No zone leaves the page.
OffsetSet offsets_on_page(const std::vector<RECT> &zones, SIZE page)
{
    RECT all = zones.front();
    for (const RECT &zone : zones)
        all = Bounds(all, zone);
    const auto room = [](int distance) { return std::clamp(distance, 0, FARTHEST_SHIFT); };
    OffsetSet offsets;
    offsets.add({-room(all.left), -room(all.top), room(page.cx - 1 - all.right), room(page.cy - 1 - all.bottom)});
    return offsets;
}

// Whether there are several places. A speck beside a zone leaves a gap in one.
bool fall_apart(const std::vector<POINT> &offsets, int32_t POINT::*axis)
{
    constexpr int WIDEST_SPECK = 4; // pixels
    std::array<bool, OffsetSet::SIDE> taken{};
    for (const POINT &offset : offsets)
        taken[size_t(offset.*axis + FARTHEST_SHIFT)] = true;
    int last = OffsetSet::SIDE;
    for (int i = 0; i < OffsetSet::SIDE; ++i) {
        if (!taken[size_t(i)])
            continue;
        if (i - last > WIDEST_SPECK + 1)
            return true;
        last = i;
    }
    return false;
}

// The middle of a place, or well inside a wide one: zones may have far more white on one side than on the other.
int well_inside(int from, int to)
{
    constexpr int DEEP = 15; // pixels
    const int depth = std::min((to - from) / 2, DEEP);
    return std::clamp(0, from + depth, to - depth);
}

POINT middle(const std::vector<POINT> &place)
{
    const auto [left, right] =
        std::minmax_element(place.begin(), place.end(), [](const POINT &a, const POINT &b) { return a.x < b.x; });
    return {well_inside(left->x, right->x), well_inside(place.front().y, place.back().y)};
}

POINT nearest(const std::vector<POINT> &offsets, POINT to)
{
    const auto distance = [to](const POINT &offset) { return std::abs(offset.x - to.x) + std::abs(offset.y - to.y); };
    return *std::min_element(offsets.begin(), offsets.end(),
                             [&](const POINT &a, const POINT &b) { return distance(a) < distance(b); });
}

// What the zones of a page, and the lines in their tables, say to every offset.
struct Votes {
    Votes(CImage &page, const BitmapView &pixels)
    {
        // Zones that were found, not drawn, end where their print does, and that of a copy may be a little larger.
        constexpr int CLOSE = 4; // pixels
        const Print print(pixels);
        for (int32_t i = 0; i < page.ZoneCount(); ++i) {
            stop_point();
            const RECT zone = Intersect(page.Zone(i).rect, {0, 0, pixels.width, pixels.height});
            if (Empty(zone))
                continue;
            const ZoneFit drawn(print, zone), found(print, Widened(zone, CLOSE));
            zones.push_back(zone);
            free.push_back(drawn.free | found.free);
            ofZones.add(free.back());
            ofZones.add(drawn.around | found.around);
            ofSides.add(drawn.free);
            if (CTable *const table = page.GetTableInfo(i))
                for (const OffsetSet &splitter : fit_splitters(page, zone, *table))
                    ofTables.add(splitter);
        }
    }

    // Whether nearly as many zones fit where they lie as do elsewhere: somebody may have written across the sides of some.
    bool are_content(POINT elsewhere) const
    {
        const auto most = [elsewhere](const OffsetVotes &votes) {
            return 5 * votes.of({0, 0}) >= 3 * votes.of(elsewhere);
        };
        return most(ofZones) && most(ofSides) && ofTables.of({0, 0}) >= ofTables.of(elsewhere);
    }

    OffsetVotes ofZones, ofTables;
    OffsetVotes ofSides;         // which offsets leave the very sides free
    std::vector<RECT> zones;     // what of them lies on the page
    std::vector<OffsetSet> free; // of each of these
};

// None when the zones lie well or no place is surely right.
POINT find_offset(CImage &page)
{
    constexpr POINT NONE = {0, 0};
    const LockedPixels pixels(&page);
    const Votes votes(page, pixels);
    const std::vector<RECT> &zones = votes.zones;
    if (zones.empty())
        return NONE;
    const OffsetSet fitting = votes.ofZones.leaders(offsets_on_page(zones, page.Size()));
    const std::vector<POINT> place = fitting.points();
    if (fall_apart(place, &POINT::x) || fall_apart(place, &POINT::y))
        return NONE;
    const OffsetSet best = votes.ofTables.leaders(votes.ofSides.leaders(fitting));
    const POINT found = nearest(best.points(), middle(place));
    if (votes.are_content(found))
        return NONE;
    const auto free = std::count_if(votes.free.begin(), votes.free.end(),
                                    [&](const OffsetSet &offsets) { return offsets.holds(found); });
    return 4 * size_t(free) < 3 * zones.size() ? NONE : found;
}

// What would leave the page is cut at its edge.
RECT moved(const RECT &zone, int dx, int dy, SIZE page)
{
    const auto begin = [](int at, int size) { return std::clamp(at, 0, size - 2); };
    const auto end = [](int at, int size) { return std::clamp(at, 1, size - 1); };
    return {begin(zone.left + dx, page.cx), begin(zone.top + dy, page.cy), end(zone.right + dx, page.cx),
            end(zone.bottom + dy, page.cy)};
}

// Its table moves as a whole: what leaves the page is cut off where it lay.
void move_zone(CImage &image, int32_t i, int dx, int dy)
{
    const RECT rect = moved(image.Zone(i).rect, dx, dy, image.Size());
    const RECT before = {rect.left - dx, rect.top - dy, rect.right - dx, rect.bottom - dy};
    image.SetZoneRect(i, &before);
    image.SetZoneRect(i, &rect);
}

void position_zones(CImage &image, CImage &bin)
{
    if (bin.BitsPerPixel() != 1)
        throw ZOV_IMG_DEPTH;
    const POINT offset = find_offset(bin);
    if (offset.x == 0 && offset.y == 0)
        throw ZOV_IMG_NOTHING_FOUND;
    const int dx = image.Bn2Or(offset.x), dy = image.Bn2Or(offset.y);
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        move_zone(image, i, dx, dy);
}

} // namespace

ZOVERR ImgAutoZonePosition(CImage *image)
{
    CImage *const bin = GetBinImg(image, 0);
    if (!bin)
        return GetImgErrorCode();
    ZOVERR code = guarded([&] {
        position_zones(*image, *bin);
        return ZOV_OK;
    });
    return ZovSetError(code == ZOV_NO_MEMORY ? ZOV_IMG_WORK_MEMORY : code, 0, nullptr);
}
