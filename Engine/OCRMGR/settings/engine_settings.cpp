// What a host sets for the engines that read bar codes, marks, hand print and Asian pages, and the lists of engines that vote. All
// of it is kept whether the engine is there or not.
#include "OCRMGR/settings/engine_settings.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>
#include <vector>

#include "OCRMGR/engines/engines.h"
#include "Platform/locks.h"

namespace {

// Modes 0 to 15 are accepted; OcrSetVote and OcrGetVote both refuse 16 and above before they touch
// the map.
constexpr uint32_t VOTING_MODES = 16;

struct Kept {
    // One mutex guards both the settings and the votes. Code that reads or writes either has to
    // hold it.
    platform::Mutex mutex;
    EngineSettings settings;
    std::map<uint32_t, std::vector<uint32_t>> votes; // engines by voting mode
};

Kept &kept()
{
    // Made on first use and never deleted, so the mutex and settings can still be used while other
    // static objects are being destroyed at exit.
    static Kept &all = *new Kept;
    return all;
}

// Lets the getters treat each output as optional: a null pointer is skipped and the rest are still
// filled.
template <class Value>
void read_setting(const Value &value, Value *out)
{
    if (out)
        *out = value;
}

// The position is the type number, as in EngineSettings::barcodes, so names cannot be reordered
// alone. The null after the last name ends a caller's walk. These texts also become setting keys
// in setting_keys.cpp, where the double blank in the second one is reduced to one.
constexpr const char *BARCODES[ZOV_BAR_TYPES + 1] = {"EAN 8/13",
                                                     "EAN/UPC  with 2 & 5 digit supplement",
                                                     "UPC-A",
                                                     "UPC-E",
                                                     "ITF",
                                                     "ITF with check digit control",
                                                     "CODE 39",
                                                     "CODE 39 with check digit control",
                                                     "CODE 39 with start-stop char transmit",
                                                     "CODE 39 full ASCII mode",
                                                     "CODE 128",
                                                     "CODE 128 with check digit transmit",
                                                     "CODABAR",
                                                     "CODABAR with start-stop char transmit",
                                                     "Postnet",
                                                     "Airline 2 of 5",
                                                     "UCC COde 128",
                                                     "Code 2 of 5",
                                                     "Code 93",
                                                     nullptr};

} // namespace

// The lock is held for as long as work runs, so fields changed together in one call are seen by
// others either all old or all new. Nothing is recorded here; callers that want that wrap the
// result in record or TraceReturn.
ZOVERR with_engine_settings(const std::function<void(EngineSettings &)> &work)
{
    std::lock_guard lock(kept().mutex);
    work(kept().settings);
    return ZOV_OK;
}

// Answers a copy taken under the lock, so the caller can read it at leisure. Changing the copy
// changes nothing that is kept.
EngineSettings engine_settings()
{
    std::lock_guard lock(kept().mutex);
    return kept().settings;
}

// Starts from the defaults in the struct and carries over what is not a host's choice: the last
// bar code read and the engines' usual hand print values. The voting lists lie outside
// EngineSettings and stay as they are.
void reset_engine_settings()
{
    with_engine_settings([](EngineSettings &settings) {
        EngineSettings usual;
        usual.lastBarcode = settings.lastBarcode;
        // Assigned from right to left, so the usual values are kept and also become the current
        // ones.
        usual.handprint = usual.usualHandprint = settings.usualHandprint;
        usual.handprint2 = usual.usualHandprint2 = settings.usualHandprint2;
        // By position in BARCODES these are EAN 8/13, ITF, CODE 39, CODE 128 and CODABAR; the
        // other types start switched off.
        for (int type : {0, 4, 6, 10, 12})
            usual.barcodes[type] = 1;
        settings = usual;
    });
}

// ---- bar codes ----

// The list ends with a null.
ZOVERR OcrBarGetTypeName(int32_t type, const char **name)
{
    // ZOV_BAR_TYPES itself is allowed and answers success with a null name, which is how a loop
    // over the types finds its end. A null pointer is reported before a bad type.
    if (!name || type < 0 || type > ZOV_BAR_TYPES)
        return record(name ? ZOV_PARAMETER : ZOV_NULL_POINTER);
    *name = BARCODES[type];
    return record(ZOV_OK);
}

ZOVERR OcrBarSetEnabled(const uint32_t *types)
{
    if (!types)
        return record(ZOV_NULL_POINTER);
    // The size comes from the kept array, so types must point to a full BAR_ENA, one entry for
    // each type. The values are copied as they are.
    return record(with_engine_settings([&](EngineSettings &s) { std::memcpy(s.barcodes, types, sizeof s.barcodes); }));
}

ZOVERR OcrBarGetEnabled(uint32_t *types)
{
    if (!types)
        return record(ZOV_NULL_POINTER);
    return record(
        with_engine_settings([&](const EngineSettings &s) { std::memcpy(types, s.barcodes, sizeof s.barcodes); }));
}

ZOVERR OcrBarGetLastType(uint32_t *type)
{
    return record(with_engine_settings([&](const EngineSettings &s) { read_setting(s.lastBarcode, type); }));
}

// ---- marks ----

ZOVERR OcrOmrSetParams(uint32_t fill, uint32_t frame, int32_t sensitivity)
{
    ZovTrace(TRACE_LINE, "OcrOmrSetParams(%d, %d, %d)\n", fill, frame, sensitivity);
    return TraceReturn(with_engine_settings([&](EngineSettings &s) {
        s.markFill = fill;
        s.markFrame = frame;
        s.markSensitivity = sensitivity;
    }));
}

ZOVERR OcrOmrGetParams(uint32_t *fill, uint32_t *frame, int32_t *sensitivity)
{
    // The trace is written inside the lock, so it shows the same values that the caller receives.
    return TraceReturn(with_engine_settings([&](const EngineSettings &s) {
        read_setting(s.markFill, fill);
        read_setting(s.markFrame, frame);
        read_setting(s.markSensitivity, sensitivity);
        ZovTrace(TRACE_LINE, "OcrOmrGetParams(%d, %d, %d)\n", s.markFill, s.markFrame, s.markSensitivity);
    }));
}

// ---- hand print ----

ZOVERR OcrICRSetParams(const int32_t *box, uint32_t spaces)
{
    return record(with_engine_settings([&](EngineSettings &s) {
        // Three numbers are read from box. A null box keeps the old one, while spaces is stored in
        // either case.
        if (box)
            s.handprint.box = {box[0], box[1], box[2]};
        s.handprint.spaces = spaces;
    }));
}

ZOVERR OcrICRGetParams(int32_t *box, uint32_t *spaces)
{
    return record(with_engine_settings([&](const EngineSettings &s) {
        // The whole HNR_BOXDATA is copied out, so the caller's array needs room for that many
        // bytes.
        if (box)
            std::memcpy(box, &s.handprint.box, sizeof s.handprint.box);
        read_setting(s.handprint.spaces, spaces);
    }));
}

ZOVERR OcrICRSetMethod(uint32_t method)
{
    return record(with_engine_settings([&](EngineSettings &s) { s.handprint.method = method; }));
}

ZOVERR OcrICRGetMethod(uint32_t *method)
{
    return record(with_engine_settings([&](const EngineSettings &s) { read_setting(s.handprint.method, method); }));
}

ZOVERR OcrICRSetDatabase(uint32_t database)
{
    return with_engine_settings([&](EngineSettings &s) { s.handprint.database = database; });
}

ZOVERR OcrICRGetDatabase(uint32_t *database)
{
    return with_engine_settings([&](const EngineSettings &s) { read_setting(s.handprint.database, database); });
}

// ---- the second engine for hand print ----

ZOVERR OcrICR2SetParams(const void *parameters, uint32_t accuracy, uint8_t confidence)
{
    return with_engine_settings([&](EngineSettings &s) {
        // The parameters must be as long as an ICR2PLUS record. Null leaves the record alone, but
        // accuracy and confidence are still replaced.
        if (parameters)
            std::memcpy(&s.handprint2.record, parameters, sizeof s.handprint2.record);
        s.handprint2.accuracy = accuracy;
        s.handprint2.confidence = confidence;
    });
}

ZOVERR OcrICR2GetParams(void *parameters, uint32_t *accuracy, uint8_t *confidence)
{
    return with_engine_settings([&](const EngineSettings &s) {
        if (parameters)
            std::memcpy(parameters, &s.handprint2.record, sizeof s.handprint2.record);
        read_setting(s.handprint2.accuracy, accuracy);
        read_setting(s.handprint2.confidence, confidence);
    });
}

ZOVERR OcrICR2SetSR(uint32_t value)
{
    return with_engine_settings([&](EngineSettings &s) { s.handprint2.spaces = value; });
}

ZOVERR OcrICR2GetSR(uint32_t *value)
{
    return with_engine_settings([&](const EngineSettings &s) { read_setting(s.handprint2.spaces, value); });
}

ZOVERR OcrSetICR2KBParam(uint32_t value)
{
    return with_engine_settings([&](EngineSettings &s) { s.knowledgeBase = value; });
}

// ---- Asian pages ----

ZOVERR OcrAsnSetLanguages(uint32_t language, uint32_t fullCharacterSet)
{
    // Languages 0 to 3 pass; 4 and above are refused before either value is changed, and the
    // refusal is not recorded.
    if (language >= ASIAN_LANGUAGES)
        return ZOV_PARAMETER;
    return with_engine_settings([&](EngineSettings &s) {
        s.asian.language = language;
        s.asian.fullCharacterSet = fullCharacterSet;
    });
}

ZOVERR OcrAsnGetLanguages(uint32_t *language, uint32_t *fullCharacterSet)
{
    return with_engine_settings([&](const EngineSettings &s) {
        read_setting(s.asian.language, language);
        read_setting(s.asian.fullCharacterSet, fullCharacterSet);
    });
}

ZOVERR OcrAsnSetSettings(uint32_t format, uint32_t detailedXml, uint32_t verticalPunctuation, uint32_t flag)
{
    return with_engine_settings([&](EngineSettings &s) {
        s.asian.format = format;
        s.asian.detailedXml = detailedXml;
        s.asian.verticalPunctuation = verticalPunctuation;
        // Only this value is reduced to 0 or 1, so a 5 is kept as 1. The other three are stored as
        // given.
        s.asian.flag = flag != 0;
    });
}

ZOVERR OcrAsnGetSettings(uint32_t *format, uint32_t *detailedXml, uint32_t *verticalPunctuation, uint32_t *flag)
{
    return with_engine_settings([&](const EngineSettings &s) {
        read_setting(s.asian.format, format);
        read_setting(s.asian.detailedXml, detailedXml);
        read_setting(s.asian.verticalPunctuation, verticalPunctuation);
        read_setting(s.asian.flag, flag);
    });
}

// ---- votes ----

ZOVERR OcrSetVote(uint32_t mode, const uint32_t *modules, uint32_t count)
{
    // A null list is allowed when count is 0, and that empties the mode's list.
    if (mode >= VOTING_MODES || (count && !modules))
        return ZOV_PARAMETER;
    std::lock_guard lock(kept().mutex);
    // The new list replaces the old one whole, in the order given.
    kept().votes[mode].assign(modules, modules + count);
    return ZOV_OK;
}

// The buffer holds the whole list.
ZOVERR OcrGetVote(uint32_t mode, uint32_t *modules, uint32_t *count)
{
    if (mode >= VOTING_MODES || !count)
        return ZOV_PARAMETER;
    std::lock_guard lock(kept().mutex);
    // Asking for a mode that was never set adds an empty list for it, so the answer is then
    // success with a count of 0.
    const std::vector<uint32_t> &list = kept().votes[mode];
    // count is only written, never read as the size of the buffer. A call with null modules
    // answers the length alone, and the caller can make room with it before asking for the list.
    if (modules)
        std::copy(list.begin(), list.end(), modules);
    *count = static_cast<uint32_t>(list.size());
    return ZOV_OK;
}
