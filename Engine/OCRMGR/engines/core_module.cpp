// Starting the omnifont engine, and its two passes over a page: common print, then that of 24-pin printers.
//
// The engine may come and go; the host's settings stay here and are handed to it after every start.
#include "OCRMGR/engines/core_module.h"

#include "OCRMGR/reading/page_job.h"
#include "Platform/library.h"
#include "chr.h"

namespace {

// Sorts zones into the two passes. No zone belongs to both, and one for another engine belongs to
// neither.
bool belongs(const CZone &zone, bool dot24)
{
    if (zone.rm != RM_KEL)
        return false;
    return dot24 ? zone.fm == FM_DOT24 : zone.fm == FM_OMNIFONT || zone.fm == FM_OCRA || zone.fm == FM_OCRB;
}

bool has_zones(const CImage &image, bool dot24)
{
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        if (belongs(image.Zone(i), dot24))
            return true;
    return false;
}

} // namespace

OCore::OCore() : OModule({ZOV_CORE_LIBRARY, MODULE_CORE, RM_KEL, {FM_OMNIFONT, FM_DOT24, FM_OCRA, FM_OCRB}, true}) {}

void OCore::SetResolver(ENGINE_RESOLVER resolver, uint16_t word)
{
    // Only kept here; the engine receives both values in CoreInit at its next start.
    resolver_ = resolver;
    word_ = word;
}

// The first start takes the engine's own settings, later ones give it the host's.
ZOVERR OCore::start()
{
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "    OCore::Use Init");
    if (ZOVERR code = entries.CoreInit(resolver_, word_))
        return code;
    ZovTrace(TRACE_LINE | TRACE_DETAIL, " OK\n");
    // The flag falls only after CoreInit has succeeded, so a failed first start leaves the reading
    // of these values to the next one. The tree is not asked for, as it comes from the host alone.
    if (firstUse_) {
        entries.CoreGetFaxed(&settings.faxed);
        entries.CoreGetSureText(&settings.sureText);
        entries.CoreGetTextSizes(&settings.capitals, &settings.small);
        entries.CoreGetProportional(&settings.proportional);
        firstUse_ = false;
    }
    push_settings();
    push_languages();
    return ZOV_OK;
}

void OCore::push_settings()
{
    entries.CoreSetFaxed(settings.faxed);
    entries.CoreSetSureText(settings.sureText);
    entries.CoreSetTextSizes(settings.capitals, settings.small);
    entries.CoreSetProportional(settings.proportional);
    if (!settings.tree.empty())
        entries.CoreLoadTree(settings.tree.c_str());
}

ZOVERR OCore::push_languages()
{
    LANG_ENA languages{};
    const ZOVERR code = ChrGetLanguages(languages);
    return code != ZOV_OK ? code : entries.CoreSetLanguage(languages);
}

ZOVERR OCore::SetLanguage()
{
    const std::lock_guard lock(mutex_);
    // Nothing is lost while the engine is not loaded, because start() hands over the current
    // languages.
    return loaded_ ? push_languages() : ZOV_OK;
}

ZOVERR OCore::NarrowLanguages(uint32_t *languages)
{
    const std::lock_guard lock(mutex_);
    if (!loaded_)
        return ZOV_OK;
    // Looked up by name at each call. An engine without this entry leaves the flags as they are.
    const auto narrow = reinterpret_cast<CORE_GET_LANGUAGES_FN *>(platform::library_entry(handle_, "CoreGetLanguages"));
    return narrow ? narrow(languages) : ZOV_OK;
}

ZOVERR OCore::start_up()
{
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "OCore::Use\n");
    // An engine already loaded skips all of this, so its settings are not pushed again.
    if (!loaded_) {
        ZovTrace(TRACE_LINE | TRACE_DETAIL, "    OCore::Use load");
        if (ZOVERR code = Load()) {
            SetVersion(0);
            return SetError(code);
        }
        ZovTrace(TRACE_LINE | TRACE_DETAIL, " OK\n");
        int32_t version = -1;
        ZOVERR code = entries.bind(handle_);
        if (code == ZOV_OK)
            code = start();
        if (code == ZOV_OK) {
            entries.CoreGetVer(&version);
            // Keeps the low 16 bits with their sign: 65537 becomes 1.
            version = static_cast<int16_t>(version);
            setCallback_ = entries.CoreSetCallback;
            recognize_ = entries.CoreRecognize;
        } else {
            // A library that loaded but did not bind or start is let go again, and the table is
            // emptied so that no entry points into it.
            Unload();
            entries = {};
        }
        SetVersion(version);
        if (SetError(code) != ZOV_OK)
            return code;
        if (manager().engineMode == MODE_TOP_WINDOW)
            entries.CoreSetTextTopWindow(1);
    }
    entries.CoreSetTextTopWindow(0);
    return ZOV_OK;
}

ZOVERR OCore::shut_down()
{
    try {
        entries.CoreQuit();
    } catch (...) { // it is unloaded all the same
    }
    Unload();
    entries = {};
    return ZOV_OK;
}

ZOVERR OCore::DefaultSettings()
{
    // Changes the stored values only; the engine gets them with the next push_settings(). Text
    // sizes and tree stay as they are.
    settings.faxed = settings.sureText = 0;
    recognitionSettings.languageAnalysis = 1;
    settings.proportional = -1;
    return ZOV_OK;
}

namespace {

// For the pass, zones that are not meant are shown as pictures, and the others as common print.
void show_zones(CImage &image, bool dot24)
{
    for (int32_t i = 0; i < image.ZoneCount(); ++i) {
        CZone &zone = image.Zone(i);
        // Has to be asked before the filling method is overwritten: afterwards a zone of the
        // 24-pin pass would count as common print. Whoever needs the page's own values must save
        // them first.
        if (!belongs(zone, dot24))
            zone.type = ZONE_LARGE_PICTURE;
        else
            zone.fm = FM_OMNIFONT;
    }
}

} // namespace

ZOVERR OCore::ReadAhead(CImage &copy)
{
    const ModuleUse use(*this);
    const auto begin = use.code == ZOV_OK
                           ? reinterpret_cast<CORE_PAGE_FN *>(platform::library_entry(handle_, "CoreReadAhead"))
                           : nullptr;
    // One run ahead can serve only one pass, so a page that also has 24-pin zones is refused. An
    // engine that did not start or lacks the entry gives the same answer. The zones are judged
    // while the copy is still unchanged; after that they are altered for good.
    if (!begin || !has_zones(copy, false) || has_zones(copy, true))
        return ZOV_OCR_NO_ZONES;
    show_zones(copy, false);
    return begin(copy.Handle());
}

void OCore::Forget(HIMG copy)
{
    const std::lock_guard lock(mutex_);
    if (const auto forget =
            loaded_ ? reinterpret_cast<CORE_PAGE_FN *>(platform::library_entry(handle_, "CoreForget")) : nullptr)
        forget(copy);
}

// The engine reads every zone that is no picture.
ZOVERR OCore::recognize_pass(CImage &image, bool dot24, STATISTIC *statistics, ENGINE_LETTER_FN collect)
{
    // Type and filling method are put back after the pass, also when it failed. Without that,
    // 24-pin zones would still be pictures in the second pass, and the engine would skip them.
    std::vector<std::pair<char, int32_t>> before;
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        before.emplace_back(image.Zone(i).type, image.Zone(i).fm);
    show_zones(image, dot24);
    PageJob *page = page_in_work();
    // There may be no page in work. The flag holds for this one pass and is cleared whatever the
    // result.
    if (page)
        page->checkCharacters = true;
    ZOVERR code = OModule::Recognize(image.Handle(), statistics, collect);
    if (page)
        page->checkCharacters = false;
    for (int32_t i = 0; i < image.ZoneCount(); ++i) {
        image.Zone(i).type = before[size_t(i)].first;
        image.Zone(i).fm = before[size_t(i)].second;
    }
    return code;
}

ZOVERR OCore::Recognize(HIMG handle, STATISTIC *statistics, ENGINE_LETTER_FN collect)
{
    if (!loaded_)
        return last_error();
    CImage *image = CImage::CheckHandle(handle);
    if (!image)
        return ZOV_IMG_HANDLE;
    const ManagerState &state = manager();
    const uint32_t speed = state.tradeoff == TRADEOFF_FAST       ? ENGINE_FAST
                           : state.tradeoff == TRADEOFF_BALANCED ? ENGINE_BALANCED
                                                                 : ENGINE_ACCURATE;
    // The mode is set at each call, so a change of tradeoff takes effect with the next page. A
    // value that is neither fast nor balanced means accurate.
    entries.CoreSetMethode(speed, recognitionSettings.languageAnalysis, recognitionSettings.spellLanguage);
    entries.CoreSetDot24(0);
    entries.CoreSetHCHK(state.check);
    if (image->ZoneCount() == 0)
        return ZOV_OCR_NO_ZONES;

    ZOVERR code = ZOV_OK;
    // An error here ends the page before the 24-pin pass. If neither pass has zones, the engine is
    // not called to read and the result is ZOV_OK.
    if (has_zones(*image, false)) {
        code = recognize_pass(*image, false, statistics, collect);
        if (code != ZOV_OK) {
            ZovTrace(TRACE_LINE, "Core recognition error (omni): %x\n", code);
            return code;
        }
    }
    if (has_zones(*image, true)) {
        entries.CoreSetDot24(1);
        code = recognize_pass(*image, true, statistics, collect);
        if (code != ZOV_OK)
            ZovTrace(TRACE_LINE, "Core recognition error (dot24): %x\n", code);
        // Switched back even after an error, so that the engine is not left in 24-pin mode.
        entries.CoreSetDot24(0);
    }
    return code;
}
