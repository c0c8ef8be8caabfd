// The engine for Japanese, Chinese and Korean pages as the program sees it at its start.
#include "engine_abi.h"
#include "late_module.h"

#define DECLARE(result, name, arguments) extern "C" QV_EXPORT result name arguments;
ASIAN_ENTRIES(DECLARE)

namespace {

constinit LateModule engine("AsianEngine.so");

} // namespace

#define OWN(entry) engine.find(entry, #entry)
#define PASS_ON(entry, ...)                                                                                            \
    if (!engine.is_loaded())                                                                                           \
        if (const auto start = OWN(AsianInit))                                                                         \
            start();                                                                                                   \
    const auto own = OWN(entry);                                                                                       \
    return own ? own(__VA_ARGS__) : ZOV_MODULE_LOAD

ZOVERR AsianInit() { return engine.is_loaded() ? OWN(AsianInit)() : ZOV_OK; }
ZOVERR AsianQuit() { return engine.is_loaded() ? OWN(AsianQuit)() : ZOV_OK; }
ZOVERR AsianSetDef() { return engine.is_loaded() ? OWN(AsianSetDef)() : ZOV_OK; }

ZOVERR AsianRec(HIMG image, STATISTIC *statistics, ENGINE_PROGRESS_FN progress, uintptr_t reserved, uint8_t byte1,
                uint8_t byte2, const char *document)
{
    PASS_ON(AsianRec, image, statistics, progress, reserved, byte1, byte2, document);
}

ZOVERR AsianDecomp(HIMG image, const RECT *area) { PASS_ON(AsianDecomp, image, area); }
ZOVERR AsianSetCallBack(ENGINE_PROGRESS_FN progress) { PASS_ON(AsianSetCallBack, progress); }
ZOVERR AsianSetSettings(const ASIAN_SETTINGS *settings) { PASS_ON(AsianSetSettings, settings); }
ZOVERR AsianGetSettings(ASIAN_SETTINGS *settings) { PASS_ON(AsianGetSettings, settings); }
ZOVERR AsianImgAnalyse(HIMG image, int32_t *slope, int32_t *rotation)
{
    PASS_ON(AsianImgAnalyse, image, slope, rotation);
}
