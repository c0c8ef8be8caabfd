// An engine for hand print that reads nothing: it answers each of its zones with the accuracy that it was set to, and
// the confidence says how it behaves.
#include <atomic>
#include <chrono>
#include <string>
#include <thread>

#include "engine_abi.h"
#include "img.h"

#define ENTRY extern "C" __attribute__((visibility("default")))

namespace {
enum { READS, FAILS, THROWS, HANGS };
uint32_t accuracy;
uint8_t behaviour;
std::atomic<bool> letGo{false};

struct OwnTrouble { // its end is code of this engine
    std::string what = "longer than what a string keeps without a block of its own";
    ~OwnTrouble() { behaviour = READS; }
};
} // namespace

ENTRY ZOVERR ICRInit2(void) { return ZOV_OK; }
ENTRY ZOVERR ICRQuit2(void) { return ZOV_OK; }
ENTRY ZOVERR ICRSetCallback2(ENGINE_PROGRESS_FN) { return ZOV_OK; }
ENTRY ZOVERR ICRTTSet2(uintptr_t) { return ZOV_OK; }
ENTRY ZOVERR SetLoadICR2KnwlgBsParam(uint32_t) { return ZOV_OK; }
ENTRY ZOVERR SetICR2SR(uint32_t) { return ZOV_OK; }
ENTRY ZOVERR SetICR2HCHK(HCHK) { return ZOV_OK; }

ENTRY ZOVERR ICRGetVer2(int32_t *version)
{
    *version = 7;
    return ZOV_OK;
}

ENTRY ZOVERR GetICR2SR(uint32_t *on)
{
    *on = 1;
    return ZOV_OK;
}

ENTRY ZOVERR ICRGetParams2(ICR2PLUS *parameters, uint32_t *usualAccuracy, uint8_t *confidence)
{
    parameters->lineSpace = 40;
    *usualAccuracy = 2;
    *confidence = READS;
    return ZOV_OK;
}

ENTRY ZOVERR ICRSetParams2(const ICR2PLUS *, uint32_t wanted, uint8_t confidence)
{
    accuracy = wanted;
    behaviour = confidence;
    return ZOV_OK;
}

ENTRY void LetGo(void) { letGo = true; }

ENTRY ZOVERR ICRRecognize2(HIMG handle, uint32_t *counts, ENGINE_LETTER_FN deliver)
{
    if (behaviour == FAILS)
        return ZOV_NO_MEMORY;
    if (behaviour == THROWS)
        throw OwnTrouble();
    while (behaviour == HANGS && !letGo)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    const CImage *image = CImage::CheckHandle(handle);
    for (int32_t i = 0; i < image->ZoneCount(); ++i) {
        const CZone &zone = image->Zone(i);
        if (zone.rm != RM_RER || zone.fm != FM_ICR)
            continue;
        LETTER letter{};
        letter.left = static_cast<uint16_t>(zone.rect.left);
        letter.top = static_cast<uint16_t>(zone.rect.top);
        letter.width = letter.height = 20;
        letter.code = static_cast<uint16_t>(0x2030 + accuracy);
        letter.zone = static_cast<uint16_t>(i);
        letter.ends = LETTER_END_LINE;
        ++counts[0];
        if (ZOVERR code = deliver(&letter))
            return code;
    }
    return ZOV_OK;
}
