// Reading order of zones that came from elsewhere, and of their letters.
//
// The zones are ordered as the blocks of a decomposition are. Zones that follow each other closely share a sequence
// number. Every letter learns in which zone it lies; letters outside all zones go.

#include <algorithm>
#include <vector>

#include "DECOMP/order/order.h"
#include "Ground/guard.h"
#include "IMG/registry.h"
#include "decomp.h"
#include "img.h"

namespace decomp {

namespace {

constexpr int MOST_ZONES = 128; // a page with as many stays as it is

std::vector<Block> zones_as_blocks(const CImage &image)
{
    std::vector<Block> blocks(size_t(image.ZoneCount()));
    for (int i = 0; i < image.ZoneCount(); ++i) {
        Block &b = blocks[size_t(i)];
        b.rect = b.inner = image.Zone(i).rect;
        b.type = image.Zone(i).type == BIG_PICTURE ? char(COLUMN) : image.Zone(i).type; // ordered among the text
        b.active = LIVE;
        b.seq = i + 1;
        b.sourceZone = i;
    }
    return blocks;
}

// A zone goes on with the one before it when it touches that one and reaches as far down.
bool starts_group(const Block &b, const Block &before)
{
    return b.type == CAPTION || IsPicture(b) || b.rect.top > before.rect.bottom || b.rect.bottom < before.rect.bottom ||
           b.rect.right < before.rect.left || b.rect.left > before.rect.right ||
           TypeClass(b.type) != TypeClass(before.type);
}

std::vector<CZone> zones_in_order(const CImage &image, const std::vector<Block> &blocks)
{
    std::vector<CZone> zones;
    int group = blocks.empty() ? 0 : blocks.front().seq;
    for (size_t i = 0; i < blocks.size(); ++i) {
        const Block &b = blocks[i];
        group += i > 0 && starts_group(b, blocks[i - 1]);
        CZone &zone = zones.emplace_back(image.Zone(b.sourceZone));
        zone.rect = b.rect;
        zone.seq = group - 1;
        if (zone.type != BIG_PICTURE && zone.type != TABLE)
            zone.type = b.type;
    }
    return zones;
}

void drop_zones_in_tables(CImage &image)
{
    for (int i = 0; i < image.ZoneCount(); ++i) {
        if (image.Zone(i).type != TABLE)
            continue;
        const RECT table = image.Zone(i).rect;
        const int x = (table.left + table.right) / 2, y = (table.top + table.bottom) / 2;
        for (int later = image.ZoneCount() - 1; later > i; --later) {
            const RECT &r = image.Zone(later).rect;
            if (r.left < x && x < r.right && r.top < y && y < r.bottom)
                image.DeleteZone(later);
        }
    }
}

int zone_at(const CImage &image, int x, int y)
{
    for (int i = 0; i < image.ZoneCount(); ++i) {
        const RECT &r = image.Zone(i).rect;
        if (r.left <= x && x <= r.right && r.top <= y && y <= r.bottom)
            return i;
    }
    return -1;
}

void sort_letters_out(CImage &image)
{
    int32_t count = 0;
    LETTER *letters = image.GetText(&count), *end = letters;
    for (int i = 0; i < count; ++i) {
        LETTER letter = letters[i];
        const int zone = zone_at(image, letter.left + letter.width / 2, letter.top + letter.height / 2);
        if (zone < 0)
            continue;
        letter.zone = uint16_t(zone);
        *end++ = letter;
    }
    image.Attach(letters, int32_t(end - letters));
}

void order_zones(CImage &image)
{
    if (image.ZoneCount() == 0 || image.ZoneCount() >= MOST_ZONES)
        return;
    std::vector<Block> blocks = zones_as_blocks(image);
    OrderZones(blocks, {image.Width(), image.Height(), image.XRes() / 5, image.XRes() / 4});
    std::vector<CZone> zones = zones_in_order(image, blocks);
    while (image.ZoneCount() > int(zones.size()))
        image.DeleteZone(image.ZoneCount() - 1);
    for (size_t i = 0; i < zones.size(); ++i)
        image.Zone(int(i)) = std::move(zones[i]);
    drop_zones_in_tables(image);
    sort_letters_out(image);
}

} // namespace

} // namespace decomp

int32_t DecompRendRayZones(HIMG handle)
{
    guarded([handle] {
        const ImageTurn turn(handle, PageUse::CHANGES);
        if (CImage *image = turn.image())
            decomp::order_zones(*image);
        return ZOV_OK;
    });
    return 0;
}
