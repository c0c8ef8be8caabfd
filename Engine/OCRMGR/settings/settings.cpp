// The manager's own settings, and those of the characters and of text output that pass through it.
#include "OCRMGR/engines/engines.h"
#include "chr.h"
#include "output.h"

namespace {

ZOVERR store(auto &word, auto value)
{
    word = value;
    return ZOV_OK;
}

// Calls a function of the character room with a pointer that must be there; the answer is recorded.
ZOVERR with(const void *pointer, auto &&call) { return record(pointer ? call() : ZOV_NULL_POINTER); }

// The same for text output, which must have been started.
ZOVERR output(auto &&call) { return is_loaded(MODULE_ATM) ? call() : ZOV_NOT_LOADED; }

} // namespace

// ---- characters and languages ----

ZOVERR OcrSetEnabledchrs(uint32_t filter) { return record(filter ? ChrSetEnachrs(filter) : ZOV_OK); }

ZOVERR OcrGetEnabledchrs(uint32_t *filter)
{
    return with(filter, [&] { return ChrGetEnachrs(filter); });
}

ZOVERR OcrGetLanguagesCapa(uint32_t *languages)
{
    return with(languages, [&] {
        const ZOVERR code = ChrGetAvailableLanguages(languages);
        return code != ZOV_OK ? code : core_module().NarrowLanguages(languages);
    });
}

ZOVERR OcrSetLanguages(const uint32_t *languages)
{
    return with(languages, [&] {
        LANG_ENA former{};
        ChrGetLanguages(former);
        const ZOVERR code = ChrSetLanguages(languages);
        for (int32_t i = 0; i < ZOV_LANGUAGES; ++i)
            if ((former[i] != 0) != (languages[i] != 0)) {
                spell_module().languages_changed(); // who hears of it reads the new ones
                break;
            }
        core_module().SetLanguage();
        return code;
    });
}

ZOVERR OcrGetLanguages(uint32_t *languages)
{
    return with(languages, [&] { return ChrGetLanguages(languages); });
}

ZOVERR OcrSetLanguagesplus(const uint16_t *codes)
{
    return with(codes, [&] { return ChrSetLanguagesplus(codes); });
}

ZOVERR OcrGetLanguagesplus(uint16_t *buffer, uint32_t size)
{
    return with(buffer, [&] { return ChrGetLanguagesplus(size, buffer); });
}

ZOVERR OcrSetNumbersplus(const uint16_t *codes)
{
    return with(codes, [&] { return ChrSetEnabledplus(codes); });
}

ZOVERR OcrGetNumbersplus(uint16_t *buffer, uint32_t size)
{
    return with(buffer, [&] { return ChrGetEnabledplus(size, buffer); });
}

ZOVERR OcrIsChrenabled(uint16_t code, uint32_t *enabled)
{
    return with(enabled, [&] { return ChrIsChrenabled(code, enabled); });
}

ZOVERR OcrSetSuspectChar(uint8_t character)
{
    char16_t unicode = 0;
    ChrConv8P_2_Unicode(character, CODESET_ANSI, &unicode);
    manager().suspectCharacter = unicode;
    return record(ZOV_OK);
}

ZOVERR OcrGetSuspectChar(uint8_t *character)
{
    return with(character, [&] {
        ChrConvUnicode_2_8P(manager().suspectCharacter, CODESET_ANSI, character);
        return ZOV_OK;
    });
}

// ---- the manager's words ----

ZOVERR OcrSetDecompMethod(uint32_t method) { return store(manager().decompMethod, method); }
ZOVERR OcrGetDecompMethod(uint32_t *method) { return read_setting(manager().decompMethod, method); }
ZOVERR OcrSetNongriddedTableParse(uint32_t mode) { return store(manager().nongriddedTables, mode); }
ZOVERR OcrGetNongriddedTableParse(uint32_t *mode) { return read_setting(manager().nongriddedTables, mode); }
ZOVERR OcrSetMethod(uint32_t tradeoff) { return store(manager().tradeoff, tradeoff); }
ZOVERR OcrGetMethod(uint32_t *tradeoff) { return read_setting(manager().tradeoff, tradeoff); }
ZOVERR OcrSetOmniFontEngineMode(uint32_t mode) { return store(manager().engineMode, mode); }
uint32_t OcrGetOmniFontEngineMode(void) { return manager().engineMode; }
ZOVERR OcrSetDefaultOcr(int32_t method) { return store(recognitionSettings.defaultMethod, method); }
ZOVERR OcrGetDefaultOcr(int32_t *method) { return read_setting(recognitionSettings.defaultMethod, method); }
ZOVERR OcrSetRMTimeOut(int32_t milliseconds) { return store(manager().timeOut, milliseconds); }
ZOVERR OcrGetRMTimeOut(int32_t *milliseconds) { return read_setting(manager().timeOut, milliseconds); }
ZOVERR OcrSetHCHK(HCHK check) { return store(manager().check, check); }
ZOVERR OcrGetActualHCHK(HCHK *check) { return read_setting(manager().check, check); }
ZOVERR OcrSetAtmSort(uint8_t on) { return store(manager().atmSort, on); }
ZOVERR OcrZoneCut(uint32_t on) { return store(manager().zoneCut, on); }
ZOVERR OcrSetLA2(uint32_t value) { return store(manager().la2, value); }
ZOVERR OcrGetLA2(uint32_t *value) { return read_setting(manager().la2, value); }
ZOVERR OcrSetLC2(uint32_t value) { return store(manager().lc2, value); }
ZOVERR OcrGetLC2(uint32_t *value) { return read_setting(manager().lc2, value); }
ZOVERR OcrGetRejectWordNum(uint32_t *count) { return read_setting(manager().rejectedWords, count); }

ZOVERR OcrSetCallback(LPCALLBACKFN callback)
{
    manager().callback = callback;
    return record(ZOV_OK);
}

ZOVERR OcrAbort(void)
{
    ZovTrace(TRACE_LINE, "OcrAbort\n");
    manager().abort = true;
    return record(ZOV_OK);
}

ZOVERR OcrSetForceSingleColumn(uint32_t on)
{
    decomp_module().singleColumn = on;
    return record(ZOV_OK);
}

ZOVERR OcrGetForceSingleColumn(uint32_t *on)
{
    return with(on, [&] { return read_setting(decomp_module().singleColumn, on); });
}

// ---- text output ----

ZOVERR OcrGetFirstTextFormat(char *buffer, uint32_t size)
{
    return output([&] { return TxtGetfirstTextformat(buffer, static_cast<int32_t>(size)); });
}

ZOVERR OcrGetNextTextFormat(char *buffer, uint32_t size)
{
    return output([&] { return TxtGetnextTextformat(buffer, static_cast<int32_t>(size)); });
}

ZOVERR OcrSetTextFormat(const char *name)
{
    return output([&] { return TxtSetTextformat(name); });
}

ZOVERR OcrGetTextFormat(char *buffer, uint32_t size)
{
    return output([&] { return TxtGetTextformat(buffer, static_cast<int32_t>(size)); });
}

ZOVERR OcrGetTextFormatInfo(const char *name, TXTFORMATINFO *info)
{
    return output([&] { return TxtGetTextformatinfo(name, info); });
}

ZOVERR OcrSetOutputLevel(uint32_t level)
{
    return output([&] { return TxtSetoutputLevel(static_cast<int32_t>(level)); });
}

ZOVERR OcrGetOutputLevel(uint32_t *level)
{
    return output([&] {
        int32_t current = 0;
        ZOVERR code = TxtGetoutputLevel(&current);
        if (level)
            *level = static_cast<uint32_t>(current);
        return code;
    });
}

ZOVERR OcrSetOutputParameters(const OUTDOCUMENT *document, const OUTPARAGRAPH *paragraph, const OUTCHARACTER *character,
                              const OUTMARK *mark)
{
    return output([&] { return TxtSetoutputParameters(document, paragraph, character, mark); });
}

ZOVERR OcrGetOutputParameters(OUTDOCUMENT *document, OUTPARAGRAPH *paragraph, OUTCHARACTER *character, OUTMARK *mark)
{
    return output([&] { return TxtGetoutputParameters(document, paragraph, character, mark); });
}
