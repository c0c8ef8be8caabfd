#include "stamp_zones.h"

#include <algorithm>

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

bool same_text(const ReadLine &a, const ReadLine &b)
{
    return std::ranges::equal(a, b, {}, &ReadLetter::code, &ReadLetter::code);
}

// Letters that are worn, or lie over print, come out as others, and no less sure: not in their shades and in black and white alike.
void keep_certain(std::vector<ReadLine> &lines, const std::vector<ReadLine> &again)
{
    constexpr size_t SHORTEST = 3; // letters: strokes of a signature make one or two
    std::erase_if(lines, [&](const ReadLine &line) {
        return line.size() < SHORTEST ||
               std::ranges::none_of(again, [&](const ReadLine &other) { return same_text(line, other); });
    });
}

} // namespace

std::vector<StampZone> stamp_zones_of(CImage &image)
{
    std::vector<StampZone> zones;
    const auto stamps = stamps_over_print(&image);
    for (const StampOverPrint &stamp : stamps ? *stamps : std::vector<StampOverPrint>())
        for (int i = 0; i < image.ZoneCount(); ++i)
            if (!is_passed_over(image.Zone(i)) && is_zone_of_stamp(image.Zone(i).rect, stamp.place))
                if (std::shared_ptr<CImage> words = words_of_stamp(stamp, &image))
                    zones.push_back({i, stamp.place, std::move(words)});
    return zones;
}

ReadZone read_stamp(const StampZone &stamp, float enlarged, ReadingMode mode,
                    const std::shared_ptr<ReaderPool> &readers)
{
    CImage &words = *stamp.words;
    const BitmapLock lock(&words);
    if (!lock)
        return {stamp.index, {}};
    const Shades shades(words.Width(), words.Height(), words.GetLineAddress(0), words.BytesPerLine(), 1);
    mode.resolution = words.YRes();
    const auto read_with = [&](const Shades &given, float scale) {
        mode.scale = scale;
        PageReading reading({bits_of(shades), given, {{stamp.index, shades.page(), "", {}}}, mode}, readers, false);
        return std::move(reading.finish([](double) { return true; }).front());
    };
    ReadZone read = read_with(readers->manner().greys ? shades : Shades(), 2);
    keep_certain(read.lines, read_with(Shades(), 1).lines);
    for (ReadLine &line : read.lines)
        for (ReadLetter &letter : line) {
            const auto on_page = [=](int place, int start) { return int(float(place + start) * enlarged); };
            const RECT &place = stamp.place;
            letter.box = {on_page(letter.box.left, place.left), on_page(letter.box.top, place.top),
                          on_page(letter.box.right, place.left), on_page(letter.box.bottom, place.top)};
            letter.stroke *= enlarged;
        }
    return read;
}

} // namespace reading
