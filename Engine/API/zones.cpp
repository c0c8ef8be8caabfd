// Zones of a page.
#include <algorithm>
#include <cstring>

#include "API/answers.h"
#include "API/state.h"
#include "Ground/guard.h"
#include "IMG/registry.h"
#include "img.h"
#include "imgproc.h"
#include "ocr.h"
#include "zovapi.h"

namespace {

constexpr int32_t ENGINE_PARAMS = sizeof CZone::params;

void trace_zone(const ZONE &zone)
{
    ZovTrace(TRACE_LINE, "\trect=%d,%d,%d,%d seq=%d fm=%d rm=%d filter=%d type=%c reserved=%d\n", zone.rect.left,
             zone.rect.top, zone.rect.right, zone.rect.bottom, zone.seq, zone.fm, zone.rm, zone.filter,
             zone.type ? zone.type : ' ', zone.reserved);
    ZovTrace(TRACE_LINE, "\tchk_control=%x chk_sect=%.*s\n", zone.chk_control, static_cast<int>(sizeof zone.chk_sect),
             zone.chk_sect);
}

// Runs `call` on a zone of an image.
template <class Call>
ZOVERR with_zone(HIMG handle, PageUse use, int32_t index, Call call)
{
    return guarded([&]() -> ZOVERR {
        const ImageTurn turn(handle, use);
        CImage *image = turn.image();
        if (!image)
            return turn.refusal();
        if (index < 0 || index >= image->ZoneCount())
            return ZOV_OCR_ZONE_INDEX;
        call(*image);
        return ZOV_OK;
    });
}

// The new zone has everything but its rectangle from the last one.
ZOVERR add_like_last(HIMG handle, const ZONE &zone)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    CImage *image = turn.image();
    if (!image)
        return turn.refusal();
    int32_t count = image->ZoneCount();
    if (!count || image->Zone(count - 1).type == ZONE_TABLE)
        return ZovSetError(ZOV_PARAMETER, count, nullptr);
    CZone copy = image->Zone(count - 1);
    copy.rect = zone.rect;
    ZOVERR code = ZoneInsert(handle, &copy, count);
    if (code == ZOV_OK)
        image->SetZone(count, &copy);
    return code;
}

} // namespace

ZOVERR ZovGetZoneCount(HIMG image, int32_t *count)
{
    ZovTrace(TRACE_LINE, "ZovGetZoneCount(HIMG = %p,int * = %p)\n", image, count);
    return answer_with(ZoneGetCount(image, count), "*pn=%d\n", count);
}

ZOVERR ZovGetZoneInfo(HIMG image, ZONE *zone, int32_t index)
{
    ZovTrace(TRACE_LINE, "ZovGetZoneInfo(HIMG = %p,LPZONE = %p,int = %d)\n", image, zone, index);
    if (!zone)
        return TraceReturn(ZOV_NULL_POINTER);
    return TraceReturn(guarded([&] {
        CZone found;
        ZOVERR code = ZoneGetInfo(image, &found, index);
        *zone = found;
        trace_zone(*zone);
        return code;
    }));
}

ZOVERR ZovUpdateZone(HIMG image, const ZONE *zone, int32_t index)
{
    ZovTrace(TRACE_LINE, "ZovUpdateZone(HIMG = %p,LPZONE = %p,int = %d)\n", image, zone, index);
    if (!zone)
        return TraceReturn(ZOV_NULL_POINTER);
    trace_zone(*zone);
    return TraceReturn(guarded([&] {
        CZone update(*zone);
        return ZoneUpdate(image, &update, index);
    }));
}

ZOVERR ZovInsertZone(HIMG image, const ZONE *zone, int32_t index)
{
    ZovTrace(TRACE_LINE, "ZovInsertZone(HIMG = %p,LPZONE = %p,int = %d)\n", image, zone, index);
    if (!zone)
        return TraceReturn(ZOV_NULL_POINTER);
    trace_zone(*zone);
    return TraceReturn(guarded([&] {
        CZone added(*zone);
        return ZoneInsert(image, &added, index);
    }));
}

ZOVERR ZovAddZone(HIMG image, const ZONE *zone, int32_t copy)
{
    if (!zone)
        return ZOV_NULL_POINTER;
    if (copy)
        return guarded([&] { return add_like_last(image, *zone); });
    const ImageTurn turn(image, PageUse::CHANGES); // also between counting and inserting
    return turn.refusal() ? turn.refusal() : ZovInsertZone(image, zone, turn.image()->ZoneCount());
}

ZOVERR ZovDeleteZone(HIMG image, int32_t index)
{
    ZovTrace(TRACE_LINE, "ZovDeleteZone(HIMG = %p,int = %d)\n", image, index);
    return TraceReturn(ZoneDelete(image, index));
}

ZOVERR ZovDeleteAllZone(HIMG image)
{
    ZovTrace(TRACE_LINE, "ZovDeleteAllZone(HIMG = %p)\n", image);
    return TraceReturn(ZoneDeleteAll(image));
}

ZOVERR ZovLocateZones(HIMG image, const RECT *rect)
{
    ZovTrace(TRACE_LINE, "ZovLocateZones(HIMG = %p,LPRECT = %p)\n", image, rect);
    if (rect)
        ZovTrace(TRACE_LINE, "pRect->left=%d,pRect->top=%d,pRect->right=%d,pRect->bottom=%d\n", rect->left, rect->top,
                 rect->right, rect->bottom);
    const LongCall call;
    return TraceReturn(call.refusal() ? call.refusal() : ZoneLocate(image, rect));
}

ZOVERR ZovLocateTable(HIMG image, int32_t zone, int32_t force)
{
    ZovTrace(TRACE_LINE, "ZovLocateTable(HIMG = %p,int = %d,BOOL = %d)\n", image, zone, force);
    return TraceReturn(ZoneLocateTable(image, zone, force));
}

ZOVERR ZovImgAutoZonePosition(HIMG image)
{
    return guarded([image] {
        const ImageTurn turn(image, PageUse::CHANGES);
        return turn.refusal() ? turn.refusal() : ImgAutoZonePosition(turn.image());
    });
}

ZOVERR ZovSaveZones(HIMG image, const char *file)
{
    ZovTrace(TRACE_LINE, "ZovSaveZones(HIMG = %p,LPCSTR = %s)\n", image, TraceStr(file));
    return TraceReturn(ZoneSaveZones(image, file));
}

ZOVERR ZovLoadZones(HIMG image, const char *file)
{
    ZovTrace(TRACE_LINE, "ZovLoadZones(HIMG = %p,LPCSTR = %s)\n", image, TraceStr(file));
    ZOVERR code = ZoneLoadZones(image, file);
    return TraceReturn(code == ZOV_OK ? code : ZoneLoadZones2(image, file)); // the short form of the file
}

ZOVERR ZovSetDefaultFillingMethod(int32_t method)
{
    ZovTrace(TRACE_LINE, "ZovSetDefaultFillingMethod(FILLINGMETHOD = %d)\n", method);
    return TraceReturn(OcrSetDefaultOcr(method));
}

ZOVERR ZovGetDefaultFillingMethod(int32_t *method)
{
    ZovTrace(TRACE_LINE, "ZovGetDefaultFillingMethod(FILLINGMETHOD * = %p)\n", method);
    return answer_with(OcrGetDefaultOcr(method), "*ptype=%d", method);
}

ZOVERR ZovDetectFillingMethod(HIMG image, int32_t *method)
{
    ZovTrace(TRACE_LINE, "ZovDetectFillingMethod(HIMG = %p,FILLINGMETHOD * = %p)\n", image, method);
    ZOVERR code = guarded([&] {
        const ImageTurn turn(image, PageUse::CHANGES);
        return turn.refusal() ? turn.refusal() : OcrTypeDetection(turn.image(), method);
    });
    return answer_with(code, "*pocrType=%d", method);
}

ZOVERR ZovSetDecompMethod(uint32_t method)
{
    ZovTrace(TRACE_LINE, "ZovSetDecompMethod(IMG_DECOMP = %d)\n", method);
    return OcrSetDecompMethod(method);
}

ZOVERR ZovGetDecompMethod(uint32_t *method)
{
    ZovTrace(TRACE_LINE, "ZovGetDecompMethod(IMG_DECOMP * = %p)\n", method);
    return OcrGetDecompMethod(method);
}

ZOVERR ZovSetNongriddedTableDetect(uint32_t mode)
{
    ZovTrace(TRACE_LINE, "ZovSetNongriddedTableDetect(BOOL = %d)\n", mode);
    return OcrSetNongriddedTableParse(mode);
}

ZOVERR ZovGetNongriddedTableDetect(uint32_t *mode)
{
    ZovTrace(TRACE_LINE, "ZovGetNongriddedTableDetect(BOOL * = %p)\n", mode);
    return OcrGetNongriddedTableParse(mode);
}

ZOVERR ZovSetEngineSpecZoneParams(HIMG image, int32_t zone, const void *data, int32_t length)
{
    if (!data || length < 0)
        return ZOV_PARAMETER;
    return with_zone(image, PageUse::CHANGES, zone,
                     [&](CImage &page) { page.SetZoneParams(zone, data, std::min(length, ENGINE_PARAMS)); });
}

ZOVERR ZovGetEngineSpecZoneParams(HIMG image, int32_t zone, void *data, int32_t length)
{
    if (!data || length < 0)
        return ZOV_PARAMETER;
    return with_zone(image, PageUse::READS, zone,
                     [&](CImage &page) { std::memcpy(data, page.Zone(zone).params, std::min(length, ENGINE_PARAMS)); });
}

ZOVERR Zov2SetSpellUserCBData(HIMG image, int32_t zone, uintptr_t data)
{
    return with_zone(image, PageUse::CHANGES, zone, [&](CImage &page) { page.SetZoneCBdata(zone, data); });
}

ZOVERR ZovCheckZoneString(HIMG image, int32_t zone, const char16_t *word, uint32_t *verdict)
{
    ZovTrace(TRACE_LINE, "ZovCheckZoneString(HIMG = %p,int = %d,LPCWSTR = %p,%p)\n", image, zone, word, verdict);
    ZONE record;
    ZOVERR code = ZovGetZoneInfo(image, &record, zone);
    if (code != ZOV_OK)
        return TraceReturn(code);
    char section[sizeof record.chk_sect + 1] = ""; // the record's may lack its end
    std::memcpy(section, record.chk_sect, sizeof record.chk_sect);
    if (!*section)
        return TraceReturn(ZOV_PARAMETER);
    return TraceReturn(OcrSpellCheckSectionWord(section, word, verdict));
}
