#include "OCRMGR/reading/table_pass.h"

#include "Ground/guard.h"
#include "OCRMGR/engines/engines.h"
#include "OCRMGR/manager_state.h"
#include "chk.h"
#include "decomp.h"
#include "img.h"
#include "ocr.h"
#include "zovcore.h"

namespace {

constexpr uint32_t NOISE_TO_PICTURES = 0x40000;
constexpr int32_t FAULT_PLACE = 19;
constexpr ZOVERR TABLES_FAILED = ZOV_OCR_ZONE_INDEX; // one code for every failure of the search

struct RulingLines {
    RulingLines() = default;
    ~RulingLines()
    {
        ZovMemFree(horizontal);
        ZovMemFree(vertical);
    }
    RulingLines(const RulingLines &) = delete;
    RulingLines &operator=(const RulingLines &) = delete;

    tagZOVLINE *horizontal = nullptr, *vertical = nullptr;
    int32_t horizontalCount = 0, verticalCount = 0;
};

ZOVERR search_tables(HIMG image)
{
    RulingLines lines;
    if (DecompSearchLines(image, nullptr, &lines.horizontal, &lines.horizontalCount, &lines.vertical,
                          &lines.verticalCount) != ZOV_OK)
        return TABLES_FAILED;
    ZovTrace(TRACE_LINE, "FindNonGriddedTables...\n");
    const int32_t found =
        FindNonGriddedTables(image, 0, lines.horizontal, lines.horizontalCount, lines.vertical, lines.verticalCount);
    ZovTrace(TRACE_LINE, "Ok FindNonGriddedTables: %d\n", found);
    if (!found || !SortLettersByCells(image, nullptr))
        return TABLES_FAILED;
    return ConsolidatePage(image, NOISE_TO_PICTURES);
}

// A zone without a character set of its own has that of the zone before it.
void pass_character_sets_on(CImage &image)
{
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        if (const int32_t from = i > 0 ? i - 1 : 1; image.Zone(i).charsetMask == 0 && from < image.ZoneCount())
            image.SetZoneCharSetMask(i, image.Zone(from).charsetMask);
}

ZOVERR run_pass(CImage &image, STATISTIC &statistics)
{
    const HIMG handle = image.Handle();
    int32_t count = 0;
    LETTER *letters = image.GetText(&count);
    const ModuleUse decomp(decomp_module());
    ZOVERR code;
    if (!letters || count == 0 || manager().nongriddedTables != 1 || decomp.code != ZOV_OK) {
        code = ConsolidatePage(handle, NOISE_TO_PICTURES);
    } else {
        ChkMarkWordEnds(letters, uint32_t(count));
        code = search_tables(handle);
        DecompRendRayZones(handle);
    }
    if (code != ZOV_OK)
        return code;
    if (image.ZoneCount() == 0) {
        OcrReleaseLetters(handle);
        statistics.letters = statistics.suspects = statistics.rejects = 0;
        ZovTrace(TRACE_LINE | TRACE_DETAIL, "ConsolidatePage deleted all zones\n");
        return ZOV_OCR_NO_TEXT;
    }
    pass_character_sets_on(image);
    return ZOV_OK;
}

} // namespace

ZOVERR find_tables_in_letters(CImage &image, STATISTIC &statistics)
{
    bool ended = false;
    const ZOVERR code = guarded([&] {
        const ZOVERR answer = run_pass(image, statistics);
        ended = true;
        return answer;
    });
    if (ended || code == ZOV_STOPPED)
        return code;
    Zov2SetGPFFlag(FAULT_PLACE); // the page goes on as it is
    return ZOV_OK;
}
