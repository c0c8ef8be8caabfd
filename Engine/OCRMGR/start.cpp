// Starting and stopping the manager with all its modules.
//
// Levels nest: 1 page decomposition, 2 spelling, 3 the engines, 4 and above the output. A module that does not start
// is recorded, and the others start all the same; only the full level reports it.
#include <algorithm>

#include "Ground/job_worker.h"
#include "OCRMGR/engines/engines.h"
#include "OCRMGR/engines/plug_ins.h"
#include "OCRMGR/reading/page_job.h"
#include "OCRMGR/reading/result_file.h"
#include "OCRMGR/settings/engine_settings.h"
#include "chr.h"
#include "output.h"
#include "spell.h"

namespace {

constexpr int32_t SPELLING = 2, ENGINES = 3;

// In the order in which they start; they stop in the reverse order.
constexpr struct {
    int32_t module;
    const char *trace;
    bool resident; // whatever the host chose before
} OTHER_ENGINES[] = {
    {RM_MTX, "\n\tTovan... ", true},   {RM_GLK, "\n\tGlimmrok... ", true}, {RM_DOT, "\n\tDOT... ", false},
    {RM_BAR, "\n\tBarCode...", false}, {RM_HNR, "\n\tIcr... ", false},     {RM_RER, "\n\tIcr2... ", false},
    {RM_OMR, "\tOMR... ", false},      {RM_BRA, "\n\tBRAIL... ", false},   {RM_MAT, "\n\tMARTIX... ", false},
    {RM_SEA, "\n\t2DBAR... ", false},  {RM_PLUS2W, "\n\tPLUS... ", false}, {RM_ASN, "\n\tAsian... ", false}};

OModule &object_of(int32_t module)
{
    return module == RM_PLUS2W ? static_cast<OModule &>(voter_module()) : *engine_of(module);
}

void clear_state(ManagerState &state)
{
    state.records = {};
    state.callback = nullptr;
    state.abort = false;
    state.timeOut = 180000;
    state.suspectCharacter = u'^';
    state.rejectedWords = 0;
    state.zoneOrigin = ORIGIN_NONE;
    state.atmSort = 1;
    if (state.engineMode != MODE_ASIAN)
        state.engineMode = MODE_CHOOSE;
}

void start_resident(OModule &module, const char *trace)
{
    ZovTrace(TRACE_LINE, "%s", trace);
    module.resident = true;
    module.Init();
}

void start_engines(OCR_RESOLVER resolver, uint16_t word)
{
    manager().hasEngines = true;
    core_module().SetResolver(resolver, word);
    start_resident(core_module(), "\n\tCore... ");
    start_resident(zoning_module(), "\n\tPirra... ");
    for (const auto &engine : OTHER_ENGINES) {
        ZovTrace(TRACE_LINE, "%s", engine.trace);
        if (engine.resident)
            object_of(engine.module).resident = true;
        object_of(engine.module).Init();
    }
    scan_plug_ins();
    static constexpr uint32_t FIRST_VOTE[] = {RM_MTX, RM_KEL};
    OcrSetVote(1, FIRST_VOTE, 2);
}

// Keeps a failed start of an output half in its record.
bool start_half(int32_t module, ZOVERR code, int32_t version)
{
    manager().records[size_t(module)] = {code == ZOV_OK ? version : -1, static_cast<int32_t>(code)};
    if (code != ZOV_OK)
        record(code);
    return code == ZOV_OK;
}

void start_output()
{
    start_resident(output_module(), "\n\tATM... ");
    if (output_module().loaded())
        start_half(MODULE_ATM, AtmInit(), AtmGetVer());
    ZovTrace(TRACE_LINE, "\n\tTXT... ");
    if (is_loaded(MODULE_ATM))
        start_half(MODULE_TXT, TxtInit(OcrProgress), TxtGetVer());
}

ZOVERR stop_output()
{
    ZOVERR code = ZOV_OK;
    if (is_loaded(MODULE_TXT)) {
        code = TxtQuit();
        manager().records[MODULE_TXT].version = 0;
    }
    if (is_loaded(MODULE_ATM)) {
        code = output_module().ForceRelease();
        manager().records[MODULE_ATM].version = 0;
    }
    return code;
}

void stop_engines()
{
    manager().hasEngines = false;
    std::for_each(std::rbegin(OTHER_ENGINES), std::rend(OTHER_ENGINES),
                  [](const auto &engine) { object_of(engine.module).ForceRelease(); });
    zoning_module().ForceRelease();
    core_module().ForceRelease();
}

} // namespace

int32_t OcrmgrDllMain(void *, uint32_t, void *)
{
    manager();
    return 1;
}

int32_t OcrGetVer(void) { return MANAGER_VERSION; }

ZOVERR OcrGetModInfo(ModuleInfoRecord **records, uint32_t *count)
{
    if (!records || !count)
        return ZOV_NULL_POINTER;
    *records = manager().records.data();
    *count = MODULE_COUNT;
    return ZOV_OK;
}

ZOVERR OcrInit(OCR_RESOLVER resolver, uint16_t word, int32_t level)
{
    ManagerState &state = manager();
    bool whole = level < 1 || level > ENGINES;
    clear_state(state);
    ZovTrace(TRACE_LINE, "Init OCR Module, version: %d. Engines:\n", MANAGER_VERSION);
    record(ZOV_OK);
    state.records[MODULE_OCRMGR].version = MANAGER_VERSION;

    start_resident(decomp_module(), "\n\tPage Decomp... ");
    if (whole || level >= SPELLING)
        start_resident(spell_module(), "\n\tSpell... ");
    if (whole || level >= ENGINES)
        start_engines(resolver, word);
    if (whole && state.engineMode != MODE_ASIAN)
        start_output();

    state.initialised = true;
    OcrDefaultSettings();
    const auto failed = std::find_if(state.records.begin(), state.records.end(),
                                     [](const ModuleInfoRecord &module) { return module.version == -1; });
    if (!whole || failed == state.records.end()) {
        ZovTrace(TRACE_LINE, "OCRInit: ZOV_OK;\n");
        return record(ZOV_OK);
    }
    ZovTrace(TRACE_LINE, "return API_INIT_WARN;\n");
    record(static_cast<ZOVERR>(failed->error));
    return ZOV_INIT_WARNING;
}

ZOVERR OcrQuit(int32_t level)
{
    ManagerState &state = manager();
    ZovTrace(TRACE_LINE, "Quit OCRMGR Module...");
    if (!state.initialised) {
        ZovTrace(TRACE_LINE, "No Init\n");
        return ZOV_NOT_INIT;
    }
    bool whole = level < 1 || level > ENGINES;
    forget_temporary_results();
    ZOVERR code = whole ? stop_output() : ZOV_OK;
    if (whole || level >= ENGINES) {
        stop_recognition_worker();
        ZoneThreadQuit();
        forget_plug_ins();
        stop_engines();
    }
    if ((whole || level >= SPELLING) && is_loaded(MODULE_SPELL)) {
        spell_module().FreeCheckHandle();
        spell_module().ForceRelease();
        state.records[MODULE_SPELL].version = 0;
    }
    decomp_module().ForceRelease();
    state.initialised = false;
    return record(code);
}

// While a call is still inside an engine, the engines stay as they are: each keeps the state of a call in that call.
// The page decomposition has nothing to start afresh, and may be at work on another page.
ZOVERR OcrReset(void)
{
    manager().zoneCut = 0;
    if (abandoned_jobs() > 0)
        return ZOV_OK;
    core_module().Reload();
    for (const auto &engine : OTHER_ENGINES)
        object_of(engine.module).Reload();
    stop_recognition_worker();
    ZoneThreadQuit();
    return ZOV_OK;
}

int32_t OcrGetOcrCapability(int32_t kind, int32_t filter)
{
    constexpr int32_t NUMBERS = CHR_DIGIT | CHR_PLUS;
    uint32_t current = 0;
    if (filter == 0 && ChrGetEnachrs(&current) == ZOV_OK)
        filter = static_cast<int32_t>(current);
    switch (kind) {
    case FM_OMNIFONT: return is_loaded(MODULE_CORE) || is_loaded(MODULE_PAGE_ENGINE) || is_loaded(MODULE_THIRD_ENGINE);
    case FM_DOT9: return is_loaded(MODULE_PAGE_ENGINE) || is_loaded(MODULE_DOT);
    case FM_BARCODE: return is_loaded(MODULE_BARCODE);
    case FM_OMR: return is_loaded(MODULE_OMR);
    case FM_ICR: return is_loaded(MODULE_HANDPRINT) && filter == NUMBERS;
    default: return 0;
    }
}

ZOVERR OcrDefaultSettings(void)
{
    static constexpr uint16_t NONE[] = {0}, NUMBERS_PLUS[] = {0x202E, 0x202C, 0};
    ChrSetEnachrs(CHR_ALL);
    ChrSetLanguagesplus(NONE);
    ChrSetEnabledplus(NUMBERS_PLUS);
    ChrSetExport("Windows ANSI");
    ChrSetRejected(0x207E);
    ChrSetMissing(0x205E);

    ManagerState &state = manager();
    state.decompMethod = 0;
    if (state.engineMode != MODE_ASIAN)
        state.engineMode = MODE_CHOOSE;
    state.tradeoff = TRADEOFF_ACCURATE;
    recognitionSettings.defaultMethod = FM_OMNIFONT;
    recognitionSettings.spell = 1;
    state.correction = 1;
    state.la2 = state.lc2 = 0;
    state.suspectLevel = 3;
    SpellSetSusLevel(3);
    state.zoneCut = 0;
    state.nongriddedTables = 1;
    LANG_ENA english = {};
    english[LANG_ENGLISH] = 1;
    OcrSetLanguages(english);

    spell_module().SetLanguage(EVERY_LANGUAGE);
    decomp_module().DefaultSettings();
    core_module().DefaultSettings();
    reset_engine_settings();
    if (core_module().loaded())
        core_module().entries.CoreSetFaxed(0);
    return record(ZOV_OK);
}
