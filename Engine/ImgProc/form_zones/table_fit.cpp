#include "ImgProc/form_zones/table_fit.h"

#include "Ground/guard.h"
#include "decomp.h"
#include "rects.h"
#include "zovcore.h"

namespace {

std::vector<RECT> words_in(CImage &page, const RECT &area)
{
    DECOMPSEGM *found = nullptr;
    uint16_t count = 0;
    int32_t fixedPitch = 0;
    check_code(DecompSegment(page.Handle(), &found, &count, &fixedPitch, &area, nullptr));
    std::vector<RECT> words;
    for (int i = 0; i < count; ++i)
        words.push_back(found[i].rect);
    ZovMemFree(found);
    return words;
}

// The lines between rows and columns, as rectangles without area.
std::vector<RECT> splitters_of(CTable &table, const RECT &zone)
{
    std::vector<RECT> lines;
    int32_t at, start, end, cell;
    uint8_t style;
    ZOVERR code;
    check_code(table.StartNextVSplitter());
    while ((code = table.GetNextVSplitter(at, start, end)) == ZOV_OK)
        lines.push_back({zone.left + at, zone.top + start, zone.left + at, zone.top + end});
    if (code != ZOV_IMG_NOTHING_FOUND)
        throw code;
    check_code(table.StartNextHSplitter());
    while ((code = table.GetNextHSplitter(at, start, end, cell, style)) == ZOV_OK)
        lines.push_back({zone.left + start, zone.top + at, zone.left + end, zone.top + at});
    if (code != ZOV_IMG_NOTHING_FOUND)
        throw code;
    return lines;
}

} // namespace

std::vector<OffsetSet> fit_splitters(CImage &page, const RECT &zone, CTable &table)
{
    const std::vector<RECT> lines = splitters_of(table, zone);
    if (lines.empty())
        return {};
    const std::vector<RECT> words =
        words_in(page, Intersect(Widened(zone, FARTHEST_SHIFT), {0, 0, page.Width(), page.Height()}));
    std::vector<OffsetSet> fits;
    for (const RECT &line : lines) {
        OffsetSet cut;
        for (const RECT &word : words)
            cut.add({word.left - line.right, word.top - line.bottom, word.right - line.left, word.bottom - line.top});
        for (uint64_t &offsets : cut.lines)
            offsets = ~offsets;
        fits.push_back(cut);
    }
    return fits;
}
