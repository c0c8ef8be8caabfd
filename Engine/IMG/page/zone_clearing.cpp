// Pages for one engine: what lies outside its zones goes while the page is read line by line; white print on black is
// turned over, and dots between dots are taken away.
#include "IMG/page/zone_clearing.h"

#include <algorithm>
#include <bit>
#include <memory>
#include <vector>

#include "IMG/answers.h"
#include "IMG/areas/area.h"
#include "imgproc.h"
#include "qvkit/kernels.h"

// Spans are kept in bits: pixels 10 to 20 of a 24-bit line become 240 to 480. Empty ones are
// dropped, so rebuild_spans() may pass zones that touch or overlap without a check of its own.
void ImgClearContext::add_span(int32_t left, int32_t right)
{
    if (left >= right)
        return;
    SpanRecord span{};
    span.x0 = left * depth;
    span.x1 = right * depth;
    SpanMasks(&span);
    spans.push_back(span);
}

// Walks along the line and clears each gap up to the next zone in force, then goes on from that
// zone's right edge. With a width of 100 and zones 10 to 40 and 30 to 60, the spans are 0 to 10
// and 60 to 100. A zone is considered while its right edge lies beyond `x`, so each step moves
// forward and the loop ends.
void ImgClearContext::rebuild_spans()
{
    spans.clear();
    for (int32_t x = 0; x < width;) {
        const RECT *nearest = nullptr;
        for (const int32_t i : active) {
            const RECT &zone = zones[size_t(i)];
            if (zone.right > x && (!nearest || std::max(zone.left, x) < std::max(nearest->left, x)))
                nearest = &zone;
        }
        const int32_t left = nearest ? std::clamp(nearest->left, x, width) : width;
        add_span(x, left);
        x = nearest ? nearest->right : width;
    }
}

namespace {

constexpr int32_t MOST_ZONES = 4096;

// Takes from the image all that the clearing needs, so that ImgClearLine() works from the context
// alone. The edges of the zones become events in ascending order. The caller owns the context and
// gives it back through ImgClearQuit().
ZOVERR start_clearing(HIMG handle, int32_t fillingMethod, bool byColumns, ImgClearContext **out)
{
    if (!out)
        return ZOV_NULL_POINTER;
    *out = nullptr;
    return with_image(handle, PageUse::READS, [&](CImage &image) -> ZOVERR {
        if (image.ZoneCount() < 1 || image.ZoneCount() > MOST_ZONES)
            return ZOV_PARAMETER;
        auto context = std::make_unique<ImgClearContext>();
        context->width = image.Width();
        context->depth = image.BitsPerPixel();
        context->padding = context->depth == 1 ? 0 : uint8_t(image.GetPaddingValue()); // white in all depths
        for (int32_t i = 0; i < image.ZoneCount(); ++i) {
            const tagZONE &zone = image.Zone(i);
            // Zones that are passed over below are stored too, as the events refer to a zone by
            // its index on the page.
            context->zones.push_back(zone.rect);
            const bool above = zone.rect.top < 0 && zone.rect.bottom < 0;
            const bool empty = !byColumns && (zone.rect.left >= zone.rect.right || zone.rect.top >= zone.rect.bottom);
            if (zone.fm != fillingMethod || is_picture(zone) || above || empty)
                continue;
            context->events.push_back({byColumns ? zone.rect.left : zone.rect.top, i, false});
            context->events.push_back({byColumns ? zone.rect.right : zone.rect.bottom, i, true});
        }
        // The sort must be stable: where both edges of a zone are equal, its start has to stay
        // before its end, or the zone would be taken up after its removal and remain for good.
        std::stable_sort(context->events.begin(), context->events.end(),
                         [](const auto &a, const auto &b) { return a.at < b.at; });
        // Spans are rebuilt when an event comes, so the lines above the first zone need this one
        // to be cleared across the full width.
        if (!byColumns)
            context->add_span(0, context->width);
        *out = context.release();
        return ZOV_OK;
    });
}

// ---- dots ----

// Counts specks and the rest, and where the specks lie.
struct SpeckCount {
    // A box is a speck if both its width and its height are below this.
    int32_t speck;
    POINT centre;
    int32_t specks = 0, others = 0, quarter[4] = {};

    static int32_t add(const RECT *box, int32_t, int32_t, void *user)
    {
        SpeckCount &count = *static_cast<SpeckCount *>(user);
        if (width_of(*box) >= count.speck || box->bottom - box->top >= count.speck) {
            ++count.others;
            return 1;
        }
        ++count.specks;
        // The right half adds 1 and the lower half adds 2, so a box at the lower right counts in
        // quarter 3.
        ++count.quarter[(box->left >= count.centre.x) + 2 * (box->top >= count.centre.y)];
        return 1;
    }
    // Specks must outnumber the rest and be spread out: of 80 specks, at least three quarters of
    // the area need more than 10 each. A cluster in one corner does not pass.
    bool are_everywhere() const
    {
        return specks > others && std::count_if(quarter, quarter + 4, [&](int32_t n) { return n > specks / 8; }) >= 3;
    }
};

// Thins an area only if specks lie all over it. At a resolution of 300 the limit is 3, so boxes up
// to 2 by 2 pixels are specks; below 100 it is 0, nothing counts as one, and the area stays as it
// is.
ZOVERR filter_dots(CImage &image, const RECT &area)
{
    SpeckCount count{image.XRes() / 100, {(area.left + area.right) / 2, (area.top + area.bottom) / 2}};
    if (!ImageSegmentation(&image, &area, SpeckCount::add, &count))
        return failure();
    if (!count.are_everywhere() || width_of(area) < 3 || area.bottom - area.top < 3)
        return ZOV_OK;

    constexpr uint32_t CENTRE = 16;
    uint8_t table[512]; // black stays among at least six black neighbours
    // The index holds the nine pixels of a 3 by 3 square, one bit each, with the pixel itself in
    // the middle. A lone dot goes, but so does the edge of a straight stroke, which has five black
    // neighbours; this is why the spread of the specks is tested first.
    for (uint32_t pixels = 0; pixels < 512; ++pixels)
        table[pixels] = pixels & CENTRE && std::popcount(pixels & ~CENTRE) >= 6 ? 255 : 0;
    CImage copy;
    if (!copy.GetImageArea(&image, &area, nullptr, IMG_STRETCH_DELETE))
        return failure();
    if (const ZOVERR code = ImgCustomFilt9(copy.Handle(), table))
        return code;
    // The outermost pixels lack neighbours inside the area, so they are not taken from the
    // filtered copy.
    const RECT inner = {area.left + 1, area.top + 1, area.right - 1, area.bottom - 1};
    const RECT from = {1, 1, width_of(area) - 1, area.bottom - area.top - 1};
    return answer(image.CopyRect(&inner, &copy, &from, IMG_STRETCH_DELETE));
}

} // namespace

// ---- clearing ----

ZOVERR ImgClearInit(HIMG image, int32_t fillingMethod, ImgClearContext **out)
{
    return start_clearing(image, fillingMethod, false, out);
}

ZOVERR ImgClear_TextZone_Init(HIMG image, int32_t fillingMethod, ImgClearContext **out)
{
    return start_clearing(image, fillingMethod, true, out);
}

// Has to be called once for each line, from the top down, because the context counts the lines
// itself; a skipped line would shift all zones after it.
ZOVERR ImgClearLine(ImgClearContext *context, uint8_t *line)
{
    if (!context || !line)
        return ZOV_NULL_POINTER;
    const size_t before = context->next;
    for (; context->next < context->events.size(); ++context->next) {
        const ImgClearContext::Event &event = context->events[context->next];
        if (event.at > context->line)
            break;
        if (event.ends)
            std::erase(context->active, event.zone);
        else
            context->active.push_back(event.zone);
    }
    if (context->next != before)
        context->rebuild_spans();
    for (const SpanRecord &span : context->spans) {
        if (context->depth < 8) {
            ClearSpan(&span, line);
            // Clearing leaves zeros, so bits are set only where the padding has them. The padding
            // byte repeats along the line: pixel position 10 in bits falls in byte 1 under the
            // mask 0x20.
            if (context->padding)
                for (int32_t x = span.x0; x < span.x1; ++x)
                    line[x >> 3] |= uint8_t(context->padding & 0x80 >> (x & 7));
        } else {
            std::fill(line + span.x0 / 8, line + span.x1 / 8, context->padding);
        }
    }
    ++context->line;
    return ZOV_OK;
}

ZOVERR ImgClearQuit(ImgClearContext *context)
{
    delete context;
    return ZOV_OK;
}

ZOVERR ImgClear_TextZone_Quit(ImgClearContext *context) { return ImgClearQuit(context); }

// ---- inversion and dots ----

ZOVERR ImgInvertZones(HIMG handle, int32_t fillingMethod, int32_t restore)
{
    return with_image(handle, PageUse::CHANGES, [&](CImage &image) -> ZOVERR {
        if (image.BitsPerPixel() != 1)
            return RetImgErrorCode(ZOV_IMG_DEPTH);
        const BitmapLock lock(&image);
        if (!lock)
            return failure();
        for (int32_t i = 0; i < image.ZoneCount(); ++i) {
            CZone &zone = image.Zone(i);
            RECT area;
            const RECT page = image.Bounds();
            const bool visible = RIntersectRect(&area, &zone.rect, &page);
            if (restore == 1) {
                // The flag falls only once the pixels are turned back; if that fails, it still
                // tells how the zone stands.
                if (zone.inverted && visible && image.InvertRect(&area))
                    zone.inverted = false;
                continue;
            }
            zone.inverted = false;
            if (zone.fm != fillingMethod || is_picture(zone) || !visible)
                continue;
            if (IsAreaInverted(&image, &area)) {
                if (!image.InvertRect(&area))
                    continue;
                zone.inverted = true;
            }
            // Comes after the turning, when the print is black, as the filter looks for black
            // dots. Its answer is not used, so a failure here does not keep the other zones from
            // their turn. Restoring does not bring the dots back.
            filter_dots(image, area);
        }
        return ZOV_OK;
    });
}

// Filters one rectangle, or the whole page if none is given, whatever its zones say. Success does
// not mean that anything changed: an area without specks all over it is left as it was.
ZOVERR ImgFiltRect(HIMG handle, const RECT *rect)
{
    return with_image(handle, PageUse::CHANGES, [&](CImage &image) -> ZOVERR {
        if (image.BitsPerPixel() != 1)
            return RetImgErrorCode(ZOV_IMG_DEPTH);
        const RECT area = rect ? *rect : image.Bounds();
        if (!image.RectValidate(&area))
            return failure();
        const BitmapLock lock(&image);
        return lock ? filter_dots(image, area) : failure();
    });
}
