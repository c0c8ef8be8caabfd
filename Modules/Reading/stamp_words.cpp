#include "stamp_words.h"

#include <algorithm>

#include "readers/languages.h"
#include "rects.h"

namespace reading {
namespace {

Bitmap bits_of(const Shades &shades)
{
    constexpr uint8_t INK = 128; // level
    const Box page = shades.page();
    Bitmap bits(page.right, page.bottom);
    for (int y = 0; y < page.bottom; ++y)
        for (int x = 0; x < page.right; ++x)
            if (shades.line(y)[x] < INK)
                bits.line(y)[x / 64] |= uint64_t(1) << (63 - x % 64);
    return bits;
}

// Letters that are worn, or lie over print, come out as others, and no less sure: not in their shades and in black and white alike.
// Strokes that are no letters come out otherwise each time.
bool is_certain(ReadLine &line, const ReadLine &again)
{
    constexpr size_t SHORTEST = 3; // letters: strokes of a signature make one or two
    constexpr size_t FOR_ONE = 7;  // letters that are the same, for one that is not
    constexpr float DOUBTFUL = 90; // per cent
    if (line.size() < SHORTEST || line.size() != again.size())
        return false;
    std::vector<ReadLetter *> others;
    for (size_t i = 0; i < line.size(); ++i)
        if (line[i].code != again[i].code)
            others.push_back(&line[i]);
    if (others.size() * (FOR_ONE + 1) > line.size())
        return false;
    for (ReadLetter *letter : others)
        letter->confidence = std::min(letter->confidence, DOUBTFUL);
    return true;
}

void keep_certain(std::vector<ReadLine> &lines, const std::vector<ReadLine> &again)
{
    std::erase_if(lines, [&](ReadLine &line) {
        return std::ranges::none_of(again, [&](const ReadLine &other) { return is_certain(line, other); });
    });
}

bool holds(const CZone &zone, const RECT &stamp)
{
    return !is_passed_over(zone) && 2 * Area(Intersect(zone.rect, stamp)) >= Area(stamp);
}

// Its own, or the smallest one that most of it lies in; -1 for none.
int zone_of(const CImage &image, const RECT &stamp)
{
    int found = -1;
    for (int i = 0; i < image.ZoneCount(); ++i) {
        const RECT &zone = image.Zone(i).rect;
        if (!holds(image.Zone(i), stamp))
            continue;
        if (is_zone_of_stamp(zone, stamp))
            return i;
        if (found < 0 || Area(zone) < Area(image.Zone(found).rect))
            found = i;
    }
    return found;
}

bool is_over_text(const CImage &image, const RECT &stamp, int own)
{
    for (int i = 0; i < image.ZoneCount(); ++i)
        if (i != own && holds(image.Zone(i), stamp))
            return true;
    return false;
}

} // namespace

std::vector<StampZone> stamp_zones_of(CImage &image)
{
    std::vector<StampZone> zones;
    const auto stamps = stamps_over_print(&image);
    for (const StampOverPrint &stamp : stamps ? *stamps : std::vector<StampOverPrint>())
        if (const int zone = zone_of(image, stamp.place); zone >= 0)
            if (std::shared_ptr<CImage> words = words_of_stamp(stamp, &image))
                zones.push_back({zone, is_zone_of_stamp(image.Zone(zone).rect, stamp.place),
                                 is_over_text(image, stamp.place, zone), characters_of(image.Zone(zone).charsetMask),
                                 stamp.place, std::move(words)});
    return zones;
}

void add_words(const StampZone &stamp, float enlarged, ReadingMode mode, const std::shared_ptr<ReaderPool> &readers,
               const Watch &watch, std::vector<ReadZone> &zones)
{
    CImage &words = *stamp.words;
    const BitmapLock lock(&words);
    if (!lock)
        return;
    const Shades shades(words.Width(), words.Height(), words.GetLineAddress(0), words.BytesPerLine(), 1);
    mode.resolution = words.YRes();
    bool stopped = false;
    const Watch notes = [&](double done) { return !(stopped = !watch(done)); };
    const auto read_with = [&](const Shades &given, float scale) {
        mode.scale = scale;
        PageReading reading({bits_of(shades), given, {{stamp.index, shades.page(), stamp.allowed, {}}}, mode}, readers,
                            false, notes);
        return std::move(reading.finish(notes).front());
    };
    std::vector<ReadLine> lines = read_with(readers->manner().greys ? shades : Shades(), 2).lines;
    if (stopped)
        return;
    auto zone = std::ranges::find(zones, stamp.index, &ReadZone::index);
    if (zone == zones.end())
        zone = zones.insert(zone, {stamp.index, {}});
    if (stamp.overText || !zone->lines.empty())
        keep_certain(lines, read_with(Shades(), 1).lines);
    if (stopped)
        return;
    const RECT &place = stamp.place;
    const int margin = (words.Width() - Width(place)) / 2;
    const auto on_page = [=](int at, int start) { return int(float(std::max(0, at + start - margin)) * enlarged); };
    for (ReadLine &line : lines)
        for (ReadLetter &letter : line) {
            letter.box = {on_page(letter.box.left, place.left), on_page(letter.box.top, place.top),
                          on_page(letter.box.right, place.left), on_page(letter.box.bottom, place.top)};
            letter.stroke *= enlarged;
        }
    const auto behind = std::ranges::find_if(zone->lines, [&](const ReadLine &line) {
        return float(line.front().box.top) >= float(place.bottom) * enlarged;
    });
    zone->lines.insert(behind, std::make_move_iterator(lines.begin()), std::make_move_iterator(lines.end()));
}

} // namespace reading
