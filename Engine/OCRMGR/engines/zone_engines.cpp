// Starting the engines for single zones, and handing them the host's settings.
#include "OCRMGR/engines/zone_engines.h"

#include "OCRMGR/reading/page_job.h"
#include "OCRMGR/settings/engine_settings.h"

namespace {

// Answers the start's code; the version is read only of an engine that runs.
template <class GetVersion>
ZOVERR started(ZOVERR code, int32_t &version, GetVersion &&get)
{
    // On a failed start `version` keeps the value the caller gave it, and the code goes back
    // unchanged.
    if (code == ZOV_OK)
        version = get();
    return code;
}

} // namespace

// ---- bar codes ----

OBar::OBar() : ZoneEngine({"Barcode.so", MODULE_BARCODE, RM_BAR, {FM_BARCODE}, false}) {}

ZOVERR OBar::start(int32_t &version)
{
    // Copies two pointers out of the table, so the entries must be bound before a start; copied
    // earlier they would still be null.
    share(entries_.BarSetCallback, entries_.BarRecognize);
    // BarInit runs while the arguments are evaluated, and BarGetVer is handed over as a pointer,
    // so the version is asked after the start and not before it.
    return started(entries_.BarInit(), version, entries_.BarGetVer);
}

void OBar::push_settings() { entries_.BarSetEnabled(engine_settings().barcodes); }

ZOVERR OBar::Recognize(HIMG image, STATISTIC *statistics, ENGINE_LETTER_FN collect)
{
    const ZOVERR code = ZoneEngine::Recognize(image, statistics, collect);
    // The type is asked even when the reading failed, and the answer never changes the code that
    // is returned. Without a loaded engine the entry would be a null pointer, hence the look at
    // `loaded_`; `lastBarcode` then keeps its old value.
    uint32_t type = 0;
    if (loaded_ && entries_.BarGetLastType(&type) == ZOV_OK)
        with_engine_settings([&](EngineSettings &settings) { settings.lastBarcode = type; });
    return code;
}

// ---- marks ----

OOmr::OOmr() : ZoneEngine({"Omr.so", MODULE_OMR, RM_OMR, {FM_OMR}, false}) {}

ZOVERR OOmr::start(int32_t &version)
{
    share(entries_.OmrSetCallback, entries_.OmrRecognize);
    return started(entries_.OmrInit(), version, entries_.GetOMRVersion);
}

void OOmr::push_settings()
{
    // One copy serves all three calls, so the values belong to the same state of the settings.
    const EngineSettings settings = engine_settings();
    entries_.OmrSetCorrection(settings.markFill);
    entries_.OmrSetFrame(settings.markFrame);
    entries_.OmrSetSensit(static_cast<uint32_t>(settings.markSensitivity));
}

// ---- hand print ----

OIcr::OIcr() : ZoneEngine({"Handprint.so", MODULE_HANDPRINT, RM_HNR, {FM_ICR}, false}) {}

// The engine is loaded afresh for every page: only its very first start says what is usual.
ZOVERR OIcr::start(int32_t &version)
{
    share(entries_.ICRSetCallback, entries_.ICRRecognize);
    if (ZOVERR code = entries_.ICRInit())
        return code;
    entries_.ICRGetVer(&version);
    // Later starts end here. Reading the usual values again would overwrite `settings.handprint`,
    // and with it whatever the host has chosen since the first start.
    if (!firstUse_)
        return ZOV_OK;
    HandprintSettings usual;
    int32_t box[3] = {};
    // The engine is put on its defaults first, so that the getters below report those. They become
    // both the settings in force and the usual ones.
    entries_.ICRDefaultSettings();
    entries_.ICRGetParam(box);
    entries_.ICRGetMethod(&usual.method);
    entries_.ICRGetSpaceValid(&usual.spaces);
    entries_.ICRGetDatabase(&usual.database);
    usual.box = {box[0], box[1], box[2]};
    with_engine_settings([&](EngineSettings &settings) { settings.handprint = settings.usualHandprint = usual; });
    // Cleared only after the values are stored: when ICRInit fails, the function has returned
    // above, and the next start still counts as the first.
    firstUse_ = false;
    return ZOV_OK;
}

// Only a host that wants speed gives up the safe method, whatever the setting says.
void OIcr::push_settings()
{
    const HandprintSettings settings = engine_settings().handprint;
    // The order is height, width, space, and ICRSetParam takes the three as one array, just as
    // ICRGetParam fills one in start().
    const int32_t box[3] = {settings.box.height, settings.box.width, settings.box.space};
    entries_.ICRSetMethod(manager().tradeoff != TRADEOFF_FAST);
    entries_.ICRSetParam(box);
    entries_.ICRSetSpaceValid(settings.spaces);
    entries_.ICRSetDatabase(settings.database);
    entries_.ICRSetHCHK(manager().check);
}

OIcr2::OIcr2() : ZoneEngine({"Handprint2.so", MODULE_HANDPRINT2, RM_RER, {FM_ICR}, true}) {}

ZOVERR OIcr2::start(int32_t &version)
{
    share(entries_.ICRSetCallback2, entries_.ICRRecognize2);
    if (ZOVERR code = entries_.ICRInit2())
        return code;
    entries_.ICRGetVer2(&version);
    Handprint2Settings usual;
    entries_.ICRGetParams2(&usual.record, &usual.accuracy, &usual.confidence);
    entries_.GetICR2SR(&usual.spaces);
    // Runs at every start, but writes only the usual values; `handprint2`, which push_settings()
    // hands over, is left alone. The code of storing them is the code of the start.
    return with_engine_settings([&](EngineSettings &settings) { settings.usualHandprint2 = usual; });
}

void OIcr2::push_settings()
{
    const EngineSettings settings = engine_settings();
    // The record goes by address and points into the local copy, which lives until this function
    // returns.
    entries_.ICRSetParams2(&settings.handprint2.record, settings.handprint2.accuracy, settings.handprint2.confidence);
    entries_.SetLoadICR2KnwlgBsParam(settings.knowledgeBase);
    entries_.SetICR2SR(settings.handprint2.spaces);
    entries_.SetICR2HCHK(manager().check);
}

// ---- Braille, and fonts for machines ----

OBraille::OBraille() : ZoneEngine({"Braille.so", MODULE_BRAILLE, RM_BRA, {FM_BRAILLE}, false}) {}

ZOVERR OBraille::start(int32_t &version)
{
    share(entries_.BrailSetCallback, entries_.BrailRecognize);
    return started(entries_.BrailInit(), version, entries_.GetBRAILVersion);
}

OMatrix::OMatrix() : ZoneEngine({"Matrix.so", MODULE_MATRIX, RM_MAT, {FM_OCRA, FM_OCRB, FM_MICR, 12, 13}, false}) {}

ZOVERR OMatrix::start(int32_t &version)
{
    share(entries_.MatrSetCallback, entries_.MatrRecognize);
    return started(entries_.MatrInit(), version, entries_.MatrGetVer);
}

// It knows nothing of the zones' character sets: what falls outside is marked as it comes.
ZOVERR OMatrix::Recognize(HIMG image, STATISTIC *statistics, ENGINE_LETTER_FN collect)
{
    PageJob *page = page_in_work();
    // Set before the engine runs, because letters reach `collect` during the call. There may be no
    // page in work, and then the engine reads without the mark.
    if (page)
        page->checkCharacters = true;
    const ZOVERR code = ZoneEngine::Recognize(image, statistics, collect);
    // Cleared whatever the code is, or the letters of the next engine on this page would be
    // checked too.
    if (page)
        page->checkCharacters = false;
    return code;
}
