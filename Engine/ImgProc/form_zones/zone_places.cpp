// Zones and columns lie between white lines above and below them, rows of a table between lines of text.

#include "ImgProc/form_zones/zone_places.h"

#include <algorithm>
#include <cstdlib>

#include "Ground/stop_point.h"
#include "IMG/image_calls.h"
#include "decomp.h"
#include "qvkit/stats.h"
#include "rects.h"
#include "zovcore.h"

namespace {

// Calls for each answer of a walk along a table's splitters.
template <class Next, class Use>
void walk(Next next, Use use)
{
    for (ZOVERR code; (code = next()) != ZOV_IMG_NOTHING_FOUND; use())
        check_code(code);
}

void add_bands(std::vector<ZonePart> &parts, const RECT &zone, CTable &table)
{
    const auto add = [&](ZonePart::Kind kind, RECT band) {
        if (band.left >= band.right || band.top >= band.bottom)
            return;
        ZonePart part;
        static_cast<RECT &>(part) = band;
        part.kind = kind;
        parts.push_back(part);
    };
    int32_t before = 0, at = 0, start = 0, end = 0;
    check_code(table.StartNextVSplitter());
    walk([&] { return table.GetNextVSplitter(at, start, end); },
         [&] {
             add(ZonePart::COLUMN, {zone.left + before, zone.top + start, zone.left + at, zone.top + end});
             before = at;
         });
    add(ZonePart::COLUMN, {zone.left + before, zone.top, zone.right, zone.bottom});
    before = 0;
    check_code(table.StartNextHSplitter());
    walk([&] { return table.GetNextHSplitter(at); },
         [&] {
             add(ZonePart::ROW, {zone.left, zone.top + before, zone.right, zone.top + at});
             before = at;
         });
    add(ZonePart::ROW, {zone.left, zone.top + before, zone.right, zone.bottom});
}

// White from end to end of a part, just above it and just below it.
class Corridors {
public:
    Corridors(const BitmapView &pixels, const ZoneParts &parts, int index, std::vector<ZonePlace> &places)
        : pixels_(pixels), part_(parts.parts[size_t(index)]), reach_(parts.reach(part_)), index_(index),
          places_(places), lines_(parts.margins.top + parts.margins.bottom)
    {
    }

    void find()
    {
        int y = reach_.top;
        for (; y <= reach_.top + lines_ && y < pixels_.height - part_.height(); ++y) {
            const Span free = free_span(pixels_.line(std::max(y - 1, 0)), pixels_.line(y + part_.height()));
            if (free.start < free.end)
                follow(free, y);
            else
                close(y);
        }
        close(y);
    }

private:
    struct Span {
        int start, end;
    };

    // A few black pixels are dust; the first byte must be white.
    Span free_span(const uint8_t *above, const uint8_t *below) const
    {
        const auto is_free = [](uint8_t byte) { return !(byte & byte >> 1); };
        const int needed = (part_.width() + 7) / 8, end = (reach_.right + 7) / 8;
        for (int first = reach_.left / 8; first < end - needed; ++first) {
            if (above[first] | below[first])
                continue;
            int last = first + 1;
            while (last < end && is_free(above[last]) && is_free(below[last]))
                ++last;
            if (last == end || last - first >= needed)
                return {8 * first, 8 * last - 1};
            first = last;
        }
        return {0, 0};
    }

    void follow(Span free, int y)
    {
        const int width = part_.width();
        if (open_) {
            const int left = std::min(box_.left, free.start), right = std::max(box_.right, free.end);
            if (right - left > width && std::abs(box_.right - free.end) < width / 2 &&
                std::abs(box_.left - free.start) < width / 2) {
                box_.left = left;
                box_.right = std::min(right, reach_.right - 1);
                return;
            }
            close(y);
        }
        open_ = true;
        box_ = {free.start, y, std::min(free.end, reach_.right - 1), y};
    }

    void close(int y)
    {
        if (open_)
            places_.push_back({index_, box_.left - part_.left, box_.top - part_.top,
                               box_.right - box_.left - part_.width(), y - 1 - box_.top});
        open_ = false;
    }

    const BitmapView &pixels_;
    const ZonePart &part_;
    const RECT reach_;
    const int index_;
    std::vector<ZonePlace> &places_;
    const int lines_;
    bool open_ = false;
    RECT box_{};
};

struct TextLine {
    explicit TextLine(const RECT &word)
        : top(word.top), bottom(word.bottom), weight(word.right - word.left), centre((word.top + word.bottom) / 2)
    {
    }
    void add(const RECT &word)
    {
        const int64_t width = word.right - word.left, all = std::max<int64_t>(weight + width, 1);
        const auto mean = [&](int64_t own, int64_t other) { return int((own * weight + other * width) / all); };
        centre = mean(centre, (word.top + word.bottom) / 2);
        top = mean(top, word.top);
        bottom = mean(bottom, word.bottom);
        weight = int(all);
    }
    int top, bottom, weight, centre;
};

std::vector<RECT> words_in(CImage &page, const RECT &area)
{
    DECOMPSEGM *found = nullptr;
    uint16_t count = 0;
    int32_t fixedPitch = 0;
    check_code(DecompSegment(page.Handle(), &found, &count, &fixedPitch, &area, nullptr));
    std::vector<RECT> words;
    words.reserve(count);
    for (int i = 0; i < count; ++i)
        words.push_back(found[i].rect);
    ZovMemFree(found);
    std::stable_sort(words.begin(), words.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
    return words;
}

// The white between two lines of text, where the upper edge of a row may lie.
void find_line_gaps(CImage &page, const ZoneParts &parts, int index, std::vector<ZonePlace> &places)
{
    constexpr int FURTHER_UP = 30, LOWEST_WORD = 15;
    const ZonePart &part = parts.parts[size_t(index)];
    RECT area = parts.reach(part);
    area.top = std::max(area.top - FURTHER_UP, 0);
    const std::vector<RECT> words = words_in(page, area);
    if (words.empty())
        return;
    CMean heights;
    for (const RECT &word : words)
        heights.Add(word.bottom - word.top);
    const int apart = heights.Get(50, 5, 10, 1);

    const auto add = [&](int from, int to) {
        places.push_back({index, area.left - part.left, from - part.top, area.right - area.left - part.width(),
                          std::abs(to - from)});
    };
    TextLine line(words.front());
    int top = words.front().top, bottom = words.front().bottom;
    for (size_t i = 1; i < words.size(); ++i) {
        const RECT &word = words[i];
        if (word.bottom - word.top < LOWEST_WORD)
            continue;
        const bool clear = word.top >= bottom && word.top - top >= apart;
        if (clear)
            add(bottom, word.top);
        top = word.top;
        bottom = word.bottom;
        if (clear) {
            line = TextLine(word);
            continue;
        }
        if (word.top - line.top >= apart && word.top > line.centre) {
            add(line.bottom, word.top);
            line = TextLine(word);
        } else {
            line.add(word);
        }
        if (word.top > area.bottom - part.height())
            return;
    }
}

} // namespace

ZoneParts::ZoneParts(CImage &image) : page(image.Size())
{
    for (int32_t i = 0; i < image.ZoneCount(); ++i) {
        const RECT &zone = image.Zone(i).rect;
        if (CTable *table = image.GetTableInfo(i)) {
            add_bands(parts, zone, *table);
        } else {
            ZonePart part;
            static_cast<RECT &>(part) = zone;
            part.kind = ZonePart::ZONE;
            parts.push_back(part);
        }
    }
    RECT all = {page.cx, page.cy, 0, 0};
    for (const ZonePart &part : parts) {
        upright += part.kind != ZonePart::ROW;
        all = Bounds(all, part);
    }
    const auto room = [](int distance) { return std::clamp(distance, 0, FARTHEST_SHIFT); };
    margins = {room(all.left), room(all.top), room(page.cx - 1 - all.right), room(page.cy - 1 - all.bottom)};
}

RECT ZoneParts::reach(const ZonePart &part) const
{
    return {std::max(0, part.left - margins.left), std::max(0, part.top - margins.top),
            std::min(page.cx - 1, part.right + margins.right), std::min(page.cy - 1, part.bottom + margins.bottom)};
}

std::vector<ZonePlace> find_places(CImage &page, const ZoneParts &parts)
{
    std::vector<ZonePlace> places;
    const LockedPixels pixels(&page);
    for (int i = 0; i < int(parts.parts.size()); ++i) {
        stop_point();
        if (parts.parts[size_t(i)].kind == ZonePart::ROW)
            find_line_gaps(page, parts, i, places);
        else
            Corridors(pixels, parts, i, places).find();
    }
    return places;
}
