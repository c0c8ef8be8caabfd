// Zones after recognition: ConsolidatePage.
//
// A group of text zones whose letters are noise goes with its letters; one that looks like the inside of a picture
// becomes a picture without letters. What is left is numbered from 0.
#include <algorithm>
#include <cstdlib>

#include "Ground/guard.h"
#include "Ground/recognition_settings.h"
#include "IMG/registry.h"
#include "Letters/zones/zone_groups.h"
#include "decomp.h"
#include "img.h"

namespace letters {

namespace {

GroupKind kind_of(char type)
{
    switch (type) {
    case ZONE_TEXT:
    case 'H': return GroupKind::TEXT;
    case ZONE_TABLE: return GroupKind::TABLE;
    case ZONE_PICTURE:
    case ZONE_LARGE_PICTURE: return GroupKind::PICTURE;
    default: return GroupKind::OTHER;
    }
}

void count_letters(const CImage &image, std::vector<ZoneGroup> &groups)
{
    // Every zone is in exactly one group, so each entry gets set. The pointers hold only as long
    // as groups does not grow.
    std::vector<ZoneGroup *> ofZone(size_t(image.ZoneCount()));
    for (ZoneGroup &group : groups)
        for (const int zone : group.zones)
            ofZone[size_t(zone)] = &group;
    int32_t count = 0;
    const LETTER *letters = image.GetText(&count);
    for (int i = 0; i < count; ++i) {
        if (letters[i].zone >= ofZone.size())
            continue;
        ZoneGroup &group = *ofZone[letters[i].zone];
        ++group.letterCount;
        // Only the range is kept. Letters of other groups may lie inside it, so whoever walks it
        // must check the zone of each letter.
        if (group.firstLetter < 0)
            group.firstLetter = i;
        group.lastLetter = i;
    }
}

} // namespace

bool is_machine_print(const CZone &zone)
{
    int32_t method = zone.fm;
    // A zone without a method of its own takes the one from the settings; if that is the default
    // too, it counts as machine print.
    if (method == FM_DEFAULT)
        method = recognitionSettings.defaultMethod;
    return method == FM_DEFAULT || method == FM_OMNIFONT || method == FM_DOT9 || method == FM_DOT24;
}

std::vector<ZoneGroup> build_groups(const CImage &image)
{
    std::vector<ZoneGroup> groups;
    for (int i = 0; i < image.ZoneCount(); ++i) {
        const CZone &zone = image.Zone(i);
        // Zones with the same seq form one group, even when others lie between them. Indices are
        // added in rising order, which judge_letters() needs for its binary search.
        auto group = std::find_if(groups.begin(), groups.end(), [&](const ZoneGroup &g) { return g.key == zone.seq; });
        if (group == groups.end()) {
            // The first zone of a group decides on protection and kind; later ones only add to box
            // and area.
            const bool isProtected = zone.zflags & ZONE_KEPT || !is_machine_print(zone);
            group = groups.insert(group, {zone.seq, isProtected, kind_of(zone.type), Verdict::NONE, zone.rect});
        }
        group->rect = Bounds(group->rect, zone.rect);
        group->area += std::abs(Area(zone.rect));
        group->zones.push_back(i);
    }
    count_letters(image, groups);
    return groups;
}

namespace {

// Letters go with their zones; those of the other zones stay with theirs.
void remove_zones(CImage &image, const std::vector<ZoneGroup> &groups, bool dropPictures)
{
    std::vector<char> loses(size_t(image.ZoneCount())), goes(loses);
    for (const ZoneGroup &group : groups)
        for (const int zone : group.zones) {
            if (group.protectedText || group.verdict == Verdict::NONE)
                continue;
            loses[size_t(zone)] = true;
            // A zone that becomes a picture loses its letters but stays, so it is marked in loses
            // and not in goes.
            if (group.verdict == Verdict::DELETE || dropPictures)
                goes[size_t(zone)] = true;
            else
                image.SetZoneType(zone, ZONE_PICTURE);
        }
    if (std::find(loses.begin(), loses.end(), true) == loses.end())
        return;

    // The new index of a zone is the number of staying zones before it: if zone 1 of four goes,
    // now is 0, 1, 1, 2. The doubled 1 does no harm, as the letters of zone 1 are removed before
    // now is used.
    std::vector<uint16_t> now(loses.size());
    for (size_t i = 1; i < now.size(); ++i)
        now[i] = uint16_t(now[i - 1] + !goes[i - 1]);
    int32_t count = 0;
    LETTER *letters = image.GetText(&count);
    // Must run before the letters are renumbered, because loses is addressed by the old indices.
    LETTER *end = std::remove_if(letters, letters + count,
                                 [&](const LETTER &l) { return l.zone < loses.size() && loses[l.zone]; });
    for (LETTER *letter = letters; letter < end; ++letter)
        if (letter->zone < now.size())
            letter->zone = now[letter->zone];
    image.Attach(letters, int32_t(end - letters));
    // Runs from the end so that a deletion does not shift the indices still to come.
    for (int i = image.ZoneCount() - 1; i >= 0; --i)
        if (goes[size_t(i)])
            image.DeleteZone(i);
}

} // namespace

void number_zones(CImage &image)
{
    int number = -1, before = 0;
    for (int i = 0; i < image.ZoneCount(); ++i) {
        const int seq = image.Zone(i).seq;
        // Only neighbours are compared: 5, 5, 2, 7 becomes 0, 0, 1, 2, and a seq that returns
        // after another gets a new number.
        number += i == 0 || seq != before;
        before = seq;
        image.SetZoneSeq(i, number);
    }
}

} // namespace letters

ZOVERR ConsolidatePage(HIMG handle, uint32_t flags)
{
    using namespace letters;
    constexpr uint32_t PICTURES = 0xFF0000, DELETE_PICTURES = 0x10000;
    return guarded([=] {
        const ImageTurn turn(handle, PageUse::CHANGES);
        CImage *image = turn.image();
        if (!image)
            return turn.refusal();
        // The groups hold zone indices, which are valid only until remove_zones() deletes zones,
        // so all rating comes before it.
        std::vector<ZoneGroup> groups = build_groups(*image);
        rate_groups(*image, groups);
        // The whole byte is compared: pictures are dropped only when it is exactly 1, and any
        // other value keeps them as picture zones.
        remove_zones(*image, groups, (flags & PICTURES) == DELETE_PICTURES);
        number_zones(*image);
        return ZOV_OK;
    });
}
