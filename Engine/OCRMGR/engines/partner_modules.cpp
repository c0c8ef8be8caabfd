// Starting the partners, and showing each the zones that it reads.
#include "OCRMGR/engines/partner_modules.h"

#include <set>

#include "OCRMGR/engines/zone_roles.h"
#include "OCRMGR/reading/page_job.h"
#include "Platform/library.h"

namespace {

ZOVERR refusal_of(const CImage *image)
{
    return !image ? ZOV_IMG_HANDLE : image->ZoneCount() == 0 ? ZOV_OCR_NO_ZONES : ZOV_OK;
}

} // namespace

ZOVERR PartnerModule::start_up()
{
    if (loaded_)
        return ZOV_OK;
    if (ZOVERR code = Load()) {
        SetVersion(0);
        return SetError(code);
    }
    int32_t version = MANAGER_VERSION;
    ZOVERR code = bind();
    if (code == ZOV_OK)
        code = start(version);
    if (code != ZOV_OK) {
        version = -1;
        Unload();
        forget();
    }
    SetVersion(version);
    return SetError(code);
}

ZOVERR PartnerModule::shut_down()
{
    try {
        quit();
    } catch (...) { // it is unloaded all the same
    }
    Unload();
    forget();
    return ZOV_OK;
}

// ---- the page engine ----

OTovan::OTovan()
    : PartnerModule({"Tovan.so", MODULE_PAGE_ENGINE, RM_MTX, {FM_OMNIFONT, FM_DOT9, FM_DOT24, FM_OCRA, FM_OCRB}, true})
{
}

ZOVERR OTovan::start(int32_t &) { return entries_.mTovanInit(); }
void OTovan::quit() { entries_.mTovanQuit(); }

void OTovan::hurry(bool on) const
{
    if (const auto haste = reinterpret_cast<TOVAN_HASTE_FN *>(platform::library_entry(handle_, "mTovanHaste")))
        haste(on);
}

ZOVERR OTovan::Recognize(HIMG image, STATISTIC *statistics, ENGINE_LETTER_FN collect)
{
    return recognize(image, statistics, callback_context(), collect, false);
}

// A failing call does not keep the others from being made, unless the host wants to stop.
ZOVERR OTovan::recognize(HIMG handle, STATISTIC *statistics, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN collect,
                         bool needles)
{
    if (!loaded_)
        return last_error();
    CImage *image = CImage::CheckHandle(handle);
    if (const ZOVERR refusal = refusal_of(image))
        return refusal;
    ZoneRoles roles(*image);
    ZOVERR code = ZOV_OK;
    for (int32_t method : identity().fillingMethods) {
        const auto is_own = [&](const CZone &zone) {
            return zone.rm == RM_MTX && zone.fm == method && !is_passed_over(zone);
        };
        std::set<int32_t> filters;
        for (int32_t i = 0; i < image->ZoneCount(); ++i)
            if (is_own(image->Zone(i)))
                filters.insert(image->Zone(i).filter);
        for (int32_t filter : filters) {
            for (int32_t i = 0; i < image->ZoneCount(); ++i)
                if (CZone &zone = image->Zone(i); !is_own(zone) || zone.filter != filter)
                    zone.type = ZONE_IGNORED;
            begin_pass(method);
            code = entries_.mTovanRec(handle, statistics, progress, collect, needles, filter);
            roles.restore();
            if (code == ZOV_STOPPED)
                return code;
        }
    }
    return code;
}

// ---- the third engine ----

OGlimrok::OGlimrok() : PartnerModule({"Glimmrok.so", MODULE_THIRD_ENGINE, RM_GLK, {FM_OMNIFONT}, true}) {}

ZOVERR OGlimrok::start(int32_t &) { return entries_.GlimrokInit(); }
void OGlimrok::quit() { entries_.GlimrokQuit(); }

ZOVERR OGlimrok::Recognize(HIMG image, STATISTIC *statistics, ENGINE_LETTER_FN collect)
{
    return recognize(image, statistics, callback_context(), collect, false);
}

ZOVERR OGlimrok::recognize(HIMG handle, STATISTIC *statistics, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN collect,
                           bool needles)
{
    if (!loaded_)
        return last_error();
    CImage *image = CImage::CheckHandle(handle);
    if (const ZOVERR refusal = refusal_of(image))
        return refusal;
    const auto by_needles = [](int32_t method) { return method == FM_DOT9 || method == FM_DOT24; };
    needles |= by_needles(recognitionSettings.defaultMethod);
    ZoneRoles roles(*image);
    for (int32_t i = 0; i < image->ZoneCount(); ++i) {
        CZone &zone = image->Zone(i);
        needles |= by_needles(zone.fm);
        if (zone.rm != RM_GLK || zone.fm >= FM_NONE)
            zone.type = ZONE_IGNORED;
    }
    begin_pass(FM_OMNIFONT);
    return entries_.GlimrokRec(handle, manager().check, statistics, progress, collect, needles);
}

// ---- the engine that finds zones ----

OPirra::OPirra() : PartnerModule({"Pirra.so", MODULE_COUNT, RM_MTX, {FM_OMNIFONT}, true}) {}
