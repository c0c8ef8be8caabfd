// What a host sets for the engines that read bar codes, marks and hand print, and the lists of engines that vote. All
// of it is kept whether the engine is there or not.
#include "OCRMGR/engine_settings.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>
#include <vector>

#include "OCRMGR/engines.h"

namespace {

// The initial values here are also what reset_engine_settings() goes back to, apart from the bar
// codes that it turns on and the last type that it keeps.
struct Settings {
    BAR_ENA barcodes = {};
    uint32_t lastBarcode = 0;
    uint32_t markFill = 0, markFrame = 0;
    int32_t markSensitivity = 0;
    HNR_BOXDATA box = {};
    uint32_t boxSpaces = 1, safeMethod = 1, database = 0;
    ICR2PLUS handprint2 = {};
    uint32_t accuracy = 0, spaceRecognition = 0, knowledgeBase = 0;
    uint8_t confidence = 0;
};

// Modes run from 0 to 15.
constexpr uint32_t VOTING_MODES = 16;

// The mutex guards the settings and the votes alike.
struct Kept {
    std::mutex mutex;
    Settings settings;
    std::map<uint32_t, std::vector<uint32_t>> votes; // engines by voting mode
};

// Created at the first call and never deleted, so that calls made while the program shuts down
// still find it.
Kept &kept()
{
    static Kept &all = *new Kept;
    return all;
}

// Does something with the settings, which stay the caller's alone meanwhile.
template <class Work>
ZOVERR with_settings(const Work &work)
{
    // The mutex is not recursive: work that called with_settings() or a vote function again would
    // lock itself out.
    std::lock_guard lock(kept().mutex);
    work(kept().settings);
    return ZOV_OK;
}

// A null pointer means that the caller does not want this value. Getters call this under the lock,
// so the values of one call belong together.
template <class Value>
void read_setting(const Value &value, Value *out)
{
    if (out)
        *out = value;
}

// The position is the type number that hosts pass to OcrBarGetTypeName(), so the order must stay
// as it is.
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

// Votes are kept outside Settings and survive this, as does the last bar code type, which is a
// result and not a setting.
void reset_engine_settings()
{
    with_settings([](Settings &settings) {
        const uint32_t last = settings.lastBarcode;
        settings = {};
        settings.lastBarcode = last;
        // By their place in BARCODES: EAN 8/13, ITF, CODE 39, CODE 128 and CODABAR, each without
        // its variants.
        for (int usual : {0, 4, 6, 10, 12})
            settings.barcodes[usual] = 1;
    });
}

// ---- bar codes ----

// The list ends with a null.
ZOVERR OcrBarGetTypeName(int32_t type, const char **name)
{
    // The type ZOV_BAR_TYPES itself is let through and gives the null, so a host can count up from
    // 0 until the name is null.
    if (!name || type < 0 || type > ZOV_BAR_TYPES)
        return record(name ? ZOV_PARAMETER : ZOV_NULL_POINTER);
    *name = BARCODES[type];
    return record(ZOV_OK);
}

// Replaces the flags of all types at once, so the array must be as large as BAR_ENA. To change a
// single type, a host reads the flags with OcrBarGetEnabled(), alters one and sets them again.
ZOVERR OcrBarSetEnabled(const uint32_t *types)
{
    if (!types)
        return record(ZOV_NULL_POINTER);
    return record(with_settings([&](Settings &s) { std::memcpy(s.barcodes, types, sizeof s.barcodes); }));
}

// The buffer must hold a whole BAR_ENA.
ZOVERR OcrBarGetEnabled(uint32_t *types)
{
    if (!types)
        return record(ZOV_NULL_POINTER);
    return record(with_settings([&](const Settings &s) { std::memcpy(types, s.barcodes, sizeof s.barcodes); }));
}

// A null pointer is no error here, unlike in OcrBarGetEnabled(): nothing is written and the result
// is ZOV_OK.
ZOVERR OcrBarGetLastType(uint32_t *type)
{
    return record(with_settings([&](const Settings &s) { read_setting(s.lastBarcode, type); }));
}

// ---- marks ----

ZOVERR OcrOmrSetParams(uint32_t fill, uint32_t frame, int32_t sensitivity)
{
    ZovTrace(TRACE_LINE, "OcrOmrSetParams(%d, %d, %d)\n", fill, frame, sensitivity);
    return TraceReturn(with_settings([&](Settings &s) {
        s.markFill = fill;
        s.markFrame = frame;
        s.markSensitivity = sensitivity;
    }));
}

ZOVERR OcrOmrGetParams(uint32_t *fill, uint32_t *frame, int32_t *sensitivity)
{
    return TraceReturn(with_settings([&](const Settings &s) {
        read_setting(s.markFill, fill);
        read_setting(s.markFrame, frame);
        read_setting(s.markSensitivity, sensitivity);
        // Traces the kept values and not the caller's pointers, which may be null. It stands
        // inside the work because the settings may only be read under the lock.
        ZovTrace(TRACE_LINE, "OcrOmrGetParams(%d, %d, %d)\n", s.markFill, s.markFrame, s.markSensitivity);
    }));
}

// ---- hand print ----

ZOVERR OcrICRSetParams(const int32_t *box, uint32_t spaces)
{
    return record(with_settings([&](Settings &s) {
        // Without a box the old one stays, while the spaces are set in any case. A box is three
        // numbers.
        if (box)
            s.box = {box[0], box[1], box[2]};
        s.boxSpaces = spaces;
    }));
}

ZOVERR OcrICRGetParams(int32_t *box, uint32_t *spaces)
{
    return record(with_settings([&](const Settings &s) {
        // Copies the whole HNR_BOXDATA, so the caller's array needs room for all of it. Either
        // pointer may be null.
        if (box)
            std::memcpy(box, &s.box, sizeof s.box);
        read_setting(s.boxSpaces, spaces);
    }));
}

ZOVERR OcrICRSetMethod(uint32_t method)
{
    return record(with_settings([&](Settings &s) { s.safeMethod = method; }));
}

ZOVERR OcrICRGetMethod(uint32_t *method)
{
    return record(with_settings([&](const Settings &s) { read_setting(s.safeMethod, method); }));
}

ZOVERR OcrICRSetDatabase(uint32_t database)
{
    return with_settings([&](Settings &s) { s.database = database; });
}

ZOVERR OcrICRGetDatabase(uint32_t *database)
{
    return with_settings([&](const Settings &s) { read_setting(s.database, database); });
}

// ---- the second engine for hand print ----

ZOVERR OcrICR2SetParams(const void *parameters, uint32_t accuracy, uint8_t confidence)
{
    return with_settings([&](Settings &s) {
        // The parameters must point to a full ICR2PLUS. Null keeps the earlier ones, but accuracy
        // and confidence are replaced all the same.
        if (parameters)
            std::memcpy(&s.handprint2, parameters, sizeof s.handprint2);
        s.accuracy = accuracy;
        s.confidence = confidence;
    });
}

ZOVERR OcrICR2GetParams(void *parameters, uint32_t *accuracy, uint8_t *confidence)
{
    return with_settings([&](const Settings &s) {
        // The buffer needs the size of an ICR2PLUS; null skips it, as with the other two values.
        if (parameters)
            std::memcpy(parameters, &s.handprint2, sizeof s.handprint2);
        read_setting(s.accuracy, accuracy);
        read_setting(s.confidence, confidence);
    });
}

ZOVERR OcrICR2SetSR(uint32_t value)
{
    return with_settings([&](Settings &s) { s.spaceRecognition = value; });
}

ZOVERR OcrICR2GetSR(uint32_t *value)
{
    return with_settings([&](const Settings &s) { read_setting(s.spaceRecognition, value); });
}

ZOVERR OcrSetICR2KBParam(uint32_t value)
{
    return with_settings([&](Settings &s) { s.knowledgeBase = value; });
}

// ---- votes ----

ZOVERR OcrSetVote(uint32_t mode, const uint32_t *modules, uint32_t count)
{
    // A null list is accepted with a count of 0, which empties the votes of the mode.
    if (mode >= VOTING_MODES || (count && !modules))
        return ZOV_PARAMETER;
    // Votes are not part of Settings, so these two functions take the lock themselves instead of
    // using with_settings().
    std::lock_guard lock(kept().mutex);
    // The new list replaces the old one of this mode; other modes keep theirs.
    kept().votes[mode].assign(modules, modules + count);
    return ZOV_OK;
}

// The buffer holds the whole list.
ZOVERR OcrGetVote(uint32_t mode, uint32_t *modules, uint32_t *count)
{
    if (mode >= VOTING_MODES || !count)
        return ZOV_PARAMETER;
    std::lock_guard lock(kept().mutex);
    // A mode that was never set gets an empty list here and reports 0. This lookup can add to the
    // map, so even reading needs the lock.
    const std::vector<uint32_t> &list = kept().votes[mode];
    // With null for the modules a host learns the length first and can then call again with a
    // buffer of that size. The count is only written, never read as the size of the buffer.
    if (modules)
        std::copy(list.begin(), list.end(), modules);
    *count = static_cast<uint32_t>(list.size());
    return ZOV_OK;
}
