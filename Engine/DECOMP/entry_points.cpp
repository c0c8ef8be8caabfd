// The exported decomposition functions: each builds its own context, gets the black-and-white image and the ruling
// lines, and hands over to a main flow.
#include <atomic>
#include <optional>

#include "DECOMP/flow.h"
#include "DECOMP/steps.h"
#include "Ground/guard.h"
#include "Ground/hand_out.h"
#include "IMG/registry.h"
#include "ImgProc/rules/page_rules.h"
#include "ImgProc/turning/level_copy.h"
#include "answer_value.h"
#include "decomp.h"
#include "img.h"
#include "imgapi.h"
#include "imgproc.h"
#include "zovcore.h"

namespace {

std::atomic<LPCALLBACKFN> gCallback;
std::atomic<bool> gNonGridded{true};

// Failures that the host may ask about later.
template <class Item>
bool is_list(const Item *items, int32_t count)
{
    return count == 0 || (count > 0 && items);
}

void check(ZOVERR code)
{
    if (code != ZOV_OK) {
        ZovSetError(code, 0, nullptr);
        throw code;
    }
}

struct Call : decomp::Context {
    // Throws the image's status when there is no black-and-white image.
    Call(HIMG handle, const RECT *within, int reported = 0) : turn(handle, PageUse::CHANGES)
    {
        CImage *source = turn.image();
        page = source ? GetBinImg(source, 1) : nullptr;
        if (!page) {
            const ZOVERR code = GetImgErrorCode();
            throw code ? code : ZOV_IMG_NONE;
        }
        callback = gCallback;
        nonGridded = gNonGridded;
        percent = reported;
        decomp::StartPage(*this, page, within ? *within : page->Bounds());
        if (Empty(area))
            throw ZOV_IMG_RECT;
        inScale.emplace(*this);
    }

    // Narrows the area to a zone of the page.
    void choose(int zone)
    {
        if (zone < 0 || zone >= target->ZoneCount())
            check(ZOV_PARAMETER);
        const RECT r = target->Zone(zone).rect;
        const auto scaled = [&](int v) { return int(v * scale); };
        area = Intersect({scaled(r.left), scaled(r.top), scaled(r.right), scaled(r.bottom)}, image->Bounds());
        if (Empty(area))
            throw ZOV_IMG_RECT;
    }

    const ImageTurn turn;
    CImage *page = nullptr; // black and white, as it came
    std::optional<decomp::LikelyResolution> inScale;
};

// Rows and columns are looked for on level lines: `locate` gets the page, or a straightened copy, and the area there.
template <class Locate>
ZOVERR on_level_page(HIMG image, const RECT *area, Locate locate)
{
    const ImageTurn turn(image, PageUse::CHANGES);
    if (!turn.image())
        return locate(image, area, nullptr);
    LevelCopy level(*turn.image(), BIN_PLAIN);
    if (!level)
        return locate(image, area, nullptr);
    const RECT place = area ? level.on_copy(*area) : level.image().Bounds();
    const ZOVERR code = locate(level.image().Handle(), &place, &level);
    if (code == ZOV_OK)
        level.bring_back_zones();
    return code;
}

// Letters that the border of an area cuts take the edges of their zones along.
void keep_zones_within(HIMG image, const RECT &area)
{
    const ImageTurn turn(image, PageUse::CHANGES);
    CImage &page = *turn.image();
    for (int i = 0; i < page.ZoneCount(); ++i)
        if (const RECT inside = Intersect(page.Zone(i).rect, area); !Empty(inside))
            page.ResizeZone(i, &inside);
}

} // namespace

ZOVERR DecompInit()
{
    gCallback = nullptr;
    gNonGridded = true;
    return ZOV_OK;
}

ZOVERR DecompQuit() { return ZOV_OK; }

ZOVERR DecompGetVer(int32_t *version) { return answer_value(1200, version); }

ZOVERR DecompSetCallback(LPCALLBACKFN callback)
{
    gCallback = callback;
    return ZOV_OK;
}

ZOVERR DecompEnableNonGriddedTableDetection(int32_t on)
{
    gNonGridded = on != 0;
    return ZOV_OK;
}

namespace decomp {

static ZOVERR locate_zones(HIMG image, bool singleColumn, const RECT *area,
                           const std::function<void(const Context &)> &look, const LevelCopy *level)
{
    Call call(image, area);
    call.singleColumn = singleColumn;
    call.level = level;
    ReportDecompProgress(call);
    GreyPage grey(call);
    grey.look_ahead();
    const TurnedBoxes turned(call);
    const SolidDashes solid(call);
    check(PrepareRuleLines(call, grey, call.area));
    ReportDecompProgress(call);
    call.page->FreeZoneBuffer();
    const ZOVERR code = LocatePage(call, grey);
    if (code == ZOV_OK) {
        if (look)
            look(call);
        ReportDecompProgress(call, 100);
    }
    return code;
}

ZOVERR LocateZones(HIMG image, bool singleColumn, const RECT *area, const std::function<void(const Context &)> &look)
{
    const ZOVERR code = on_level_page(image, area, [&](HIMG page, const RECT *place, const LevelCopy *level) {
        return locate_zones(page, singleColumn, place, look, level);
    });
    if (code == ZOV_OK && area)
        keep_zones_within(image, *area);
    return code;
}

} // namespace decomp

ZOVERR DecompLocate(HIMG image, int32_t singleColumn, const RECT *area)
{
    return guarded([&] { return decomp::LocateZones(image, singleColumn != 0, area, nullptr); });
}

ZOVERR DecompLocateFast(HIMG image, int32_t singleColumn, const RECT *area)
{
    return guarded([&] {
        Call call(image, area);
        call.singleColumn = singleColumn != 0;
        call.nonGridded = false;
        return decomp::LocatePageFast(call);
    });
}

ZOVERR DecompLocateTable(HIMG image, int32_t zone, int32_t force)
{
    return guarded([&] {
        return on_level_page(image, nullptr, [&](HIMG page, const RECT *, const LevelCopy *) {
            Call call(page, nullptr, 100);
            call.choose(zone);
            decomp::GreyPage grey(call);
            const decomp::TurnedBoxes turned(call);
            check(decomp::PrepareRuleLines(call, grey, call.area));
            return decomp::LocateZoneTable(call, zone, force != 0, nullptr);
        });
    });
}

ZOVERR DecompLocateTableFromWords(HIMG image, int32_t zone, int32_t force, const tagZOVLINE *horizontal,
                                  int32_t horizontalCount, const tagZOVLINE *vertical, int32_t verticalCount,
                                  const RECT *words, int32_t wordCount)
{
    if (!is_list(horizontal, horizontalCount) || !is_list(vertical, verticalCount) || !is_list(words, wordCount))
        return ZOV_PARAMETER;
    return guarded([&] {
        Call call(image, nullptr, 100);
        call.choose(zone);
        check(decomp::PrepareGivenRuleLines(call, call.area, horizontal, horizontalCount, vertical, verticalCount));
        const decomp::GivenWords given = {words, wordCount};
        return decomp::LocateZoneTable(call, zone, force != 0, &given);
    });
}

ZOVERR DecompFindGriddedTables(HIMG image, const RECT *area, const tagZOVLINE *horizontal, int32_t horizontalCount,
                               const tagZOVLINE *vertical, int32_t verticalCount)
{
    if (!is_list(horizontal, horizontalCount) || !is_list(vertical, verticalCount))
        return ZOV_PARAMETER;
    return guarded([&] {
        Call call(image, area, 100);
        check(decomp::PrepareGivenRuleLines(call, call.area, horizontal, horizontalCount, vertical, verticalCount));
        call.page->FreeZoneBuffer();
        return decomp::LocateGriddedTables(call);
    });
}

ZOVERR DecompSearchLines(HIMG image, const RECT *area, tagZOVLINE **horizontal, int32_t *horizontalCount,
                         tagZOVLINE **vertical, int32_t *verticalCount)
{
    if (!horizontal || !horizontalCount || !vertical || !verticalCount)
        return ZOV_NULL_POINTER;
    *horizontal = *vertical = nullptr;
    *horizontalCount = *verticalCount = 0;
    const ZOVERR code = guarded([&]() -> ZOVERR {
        constexpr int THICKEST = 5; // part of an inch
        const ImageTurn turn(image, PageUse::READS);
        if (!turn.image())
            return turn.refusal();
        const PageRules rules = rules_of_page(turn.image(), area, THICKEST);
        hand_out(rules.vertical, vertical, verticalCount);
        hand_out(rules.horizontal, horizontal, horizontalCount);
        return ZOV_OK;
    });
    if (code != ZOV_OK) {
        ZovMemFree(*vertical);
        *vertical = nullptr;
        *verticalCount = 0;
    }
    return code;
}
