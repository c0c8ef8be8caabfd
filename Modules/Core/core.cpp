// The omnifont engine as the recognition manager sees it.
//
// Settings that this engine has no use for (fax quality, text sizes, spacing, speed) are kept and handed back. It
// learns no shapes, so that whole family answers 203, and it has nothing to check after a page.
#include <algorithm>
#include <cstdlib>
#include <memory>
#include <thread>

#include "Platform/locks.h"
#include "answer_value.h"
#include "chr.h"
#include "guarded.h"
#include "ocr.h"
#include "readers/languages.h"
#include "recognizer.h"
#include "spell.h"
#include "zovcore.h"

#define DECLARE(result, name, arguments) extern "C" QV_EXPORT result name arguments;
CORE_ENTRIES(DECLARE)
DECLARE(ZOVERR, CoreGetLanguages, (uint32_t * languages))
DECLARE(ZOVERR, CoreReadAhead, (HIMG image))
DECLARE(ZOVERR, CoreForget, (HIMG image))

namespace {

platform::Mutex mutex;                           // of all that follows
std::shared_ptr<reading::Recognizer> recognizer; // a call holds its own, so that none is pulled from under it
ENGINE_PROGRESS_FN progress;

struct Settings {
    uint32_t faxed = 0, sureText = 0, topWindow = 0;
    int32_t capitals = 0, small = 0, proportional = -1;
    uint32_t speed = ENGINE_ACCURATE, la = 1;
    int32_t language = -2;
} settings;

template <class Value>
ZOVERR set(Value &place, Value value)
{
    std::lock_guard lock(mutex);
    place = value;
    return ZOV_OK;
}

template <class Value>
ZOVERR get(const Value &place, Value *out)
{
    std::lock_guard lock(mutex);
    return answer_value(place, out);
}

std::shared_ptr<reading::Recognizer> current()
{
    std::lock_guard lock(mutex);
    return recognizer;
}

// By SpellAll, which needs to know what else a letter may be: the host has chosen its language.
bool words_are_corrected()
{
    int32_t language = -1;
    uint32_t corrects = 0;
    return !SpellGetLang(&language) && language >= 0 && !OcrGetCorrection(&corrects) && corrects;
}

} // namespace

// ---- start, stop, reading ----

ZOVERR CoreGetVer(int32_t *version) { return get(int32_t{1200}, version); }

ZOVERR CoreInit(ENGINE_RESOLVER, uint16_t)
{
    static std::once_flag once;
    std::call_once(once, [] { std::atexit([] { CoreQuit(); }); });
    return guarded([] {
        const int threads = std::clamp(int(std::thread::hardware_concurrency()), 1, 8);
        auto made = std::make_shared<reading::Recognizer>(threads, reading::NETWORKS, reading::network_reader);
        // The models load while the host goes on with its first page, unless nobody knows whether they are there.
        if (!reading::has_model("eng") && !made->ready())
            return ZOV_MODULE_LOAD;
        std::lock_guard lock(mutex);
        recognizer = std::move(made);
        return ZOV_OK;
    });
}

ZOVERR CoreQuit()
{
    std::shared_ptr<reading::Recognizer> last;
    {
        std::lock_guard lock(mutex);
        last.swap(recognizer);
    }
    if (last)
        last->stop();
    return ZOV_OK;
}

ZOVERR CoreSetLanguage(const uint32_t *languages)
{
    if (!languages)
        return ZOV_NULL_POINTER;
    return guarded([&] {
        const auto engine = current();
        if (!engine)
            return ZOV_NOT_INIT;
        engine->set_languages(languages);
        return ZOV_OK;
    });
}

ZOVERR CoreGetLanguages(uint32_t *languages)
{
    if (!languages)
        return ZOV_NULL_POINTER;
    return guarded([&] {
        for (int i = 0; i < ZOV_LANGUAGES; ++i) {
            uint32_t alone[ZOV_LANGUAGES] = {};
            alone[i] = languages[i];
            languages[i] = languages[i] && reading::missing_languages(alone).empty();
        }
        return ZOV_OK;
    });
}

ZOVERR CoreSetCallback(ENGINE_PROGRESS_FN callback) { return set(progress, callback); }

ZOVERR CoreRecognize(HIMG image, uint32_t *counts, ENGINE_LETTER_FN deliver)
{
    return guarded([&] {
        const auto engine = current();
        ENGINE_PROGRESS_FN report = nullptr;
        get(progress, &report);
        return engine ? engine->recognize(image, counts, report, deliver, words_are_corrected()) : ZOV_NOT_INIT;
    });
}

ZOVERR CoreReadAhead(HIMG image)
{
    return guarded([&] {
        const auto engine = current();
        return engine ? engine->read_ahead(image, words_are_corrected()) : ZOV_NOT_INIT;
    });
}

ZOVERR CoreForget(HIMG image)
{
    return guarded([&] {
        if (const auto engine = current())
            engine->forget(image);
        return ZOV_OK;
    });
}

// Reads beside a page in work, and reports nothing to its host.
ZOVERR CoreTestRecognize(HIMG image, uint16_t *letters, uint16_t *rejects, ENGINE_LETTER_FN deliver)
{
    return guarded([&] {
        const auto engine = current();
        if (!engine)
            return ZOV_NOT_INIT;
        uint32_t counts[3] = {};
        const ZOVERR code = engine->recognize(image, counts, nullptr, deliver);
        *letters = uint16_t(std::min(counts[0], 0x7FFFu));
        *rejects = uint16_t(std::min(counts[2], 0x7FFFu));
        return code;
    });
}

ZOVERR CoreGetWarning() { return ZOV_OK; }
ZOVERR CoreSetActualImage(HIMG) { return ZOV_OK; }
ZOVERR CorePutLetters(HIMG, const LETTER *, int32_t) { return ZOV_OK; }
ZOVERR CoreCheckStart(ENGINE_LETTER_FN, uint32_t) { return ZOVERR(ENGINE_NOTHING_TO_CHECK); }
ZOVERR CoreCheckChar(const LETTER *) { return ZOV_NOT_LOADED; }
ZOVERR CoreCheckStop(HIMG, LETTER *) { return ZOV_NOT_LOADED; }

// ---- settings ----

ZOVERR CoreSetFaxed(uint32_t on) { return set(settings.faxed, on); }
ZOVERR CoreGetFaxed(uint32_t *on) { return get(settings.faxed, on); }
ZOVERR CoreSetSureText(uint32_t on) { return set(settings.sureText, on); }
ZOVERR CoreGetSureText(uint32_t *on) { return get(settings.sureText, on); }
ZOVERR CoreSetTextTopWindow(uint32_t on) { return set(settings.topWindow, on); }
ZOVERR CoreGetTextTopWindow(uint32_t *on) { return get(settings.topWindow, on); }
ZOVERR CoreSetProportional(int32_t value) { return set(settings.proportional, value); }
ZOVERR CoreGetProportional(int32_t *value) { return get(settings.proportional, value); }
ZOVERR CoreSetDot24(uint32_t) { return ZOV_OK; } // the models read dot-matrix print as any other
ZOVERR CoreSetHCHK(HCHK) { return ZOV_OK; }      // they have their own words
uint32_t CoreIsEnabled(uint32_t) { return 0; }

ZOVERR CoreSetTextSizes(int32_t capitals, int32_t small)
{
    set(settings.capitals, capitals);
    return set(settings.small, small);
}

ZOVERR CoreGetTextSizes(int32_t *capitals, int32_t *small)
{
    const ZOVERR code = get(settings.capitals, capitals);
    return code ? code : get(settings.small, small);
}

ZOVERR CoreSetMethode(uint32_t speed, uint32_t la, int32_t language)
{
    set(settings.speed, speed);
    set(settings.la, la);
    return set(settings.language, language);
}

ZOVERR CoreGetMethode(uint32_t *speed, uint32_t *la, int32_t *language)
{
    const ZOVERR code = get(settings.speed, speed);
    get(settings.la, la);
    get(settings.language, language);
    return code;
}

// ---- learning ----

ZOVERR CoreLoadTree(const char *name) { return name && *name ? ZOV_NOT_LOADED : ZOV_OK; }
ZOVERR CoreGetTree(char *buffer, uint32_t size)
{
    if (!buffer || !size)
        return ZOV_NULL_POINTER;
    *buffer = 0;
    return ZOV_OK;
}
ZOVERR CoreSaveTree(const char *) { return ZOV_NOT_LOADED; }
ZOVERR CoreEmptyTree() { return ZOV_OK; }
ZOVERR CoreGetTreeInfo() { return ZOV_NOT_LOADED; }
ZOVERR CoreStartLearn(uintptr_t, uintptr_t, uintptr_t) { return ZOV_NOT_LOADED; }
ZOVERR CoreLinkShape(uintptr_t, uintptr_t, uintptr_t) { return ZOV_NOT_LOADED; }
ZOVERR CoreRubShape(uintptr_t, uintptr_t, uintptr_t) { return ZOV_NOT_LOADED; }
ZOVERR CoreDoLearn(uintptr_t, uintptr_t, uintptr_t) { return ZOV_NOT_LOADED; }
ZOVERR CoreCheckLearn(uintptr_t, uintptr_t) { return ZOV_NOT_LOADED; }
uintptr_t CoreNextARTChar(uintptr_t) { return ZOV_NOT_LOADED; }
uintptr_t CoreGetARTChar(uintptr_t, uintptr_t) { return ZOV_NOT_LOADED; }
uintptr_t CoreGetARTCharBitmap(uintptr_t) { return ZOV_NOT_LOADED; }
uintptr_t CoreSetARTChar(uintptr_t, uintptr_t, uintptr_t) { return ZOV_NOT_LOADED; }
uintptr_t CoreDelARTChar(uintptr_t) { return ZOV_NOT_LOADED; }

// ---- internal codes: the accent lies in the high byte, the base character in the low one ----

uintptr_t CoreComposeInternal(uintptr_t base, uintptr_t accent)
{
    const uint16_t code = uint16_t((accent & 0xFF) << 8 | (base & 0xFF));
    return ChrIsInternal(code) ? code : 0;
}

uintptr_t CoreCanComposeInternal(uintptr_t base, uintptr_t accent) { return CoreComposeInternal(base, accent) != 0; }

uintptr_t CoreDecomposeInternal(uintptr_t code, uintptr_t base, uintptr_t accent)
{
    if (!ChrIsInternal(uint16_t(code)) || !base || !accent)
        return 0;
    *reinterpret_cast<uint8_t *>(base) = uint8_t(code);
    *reinterpret_cast<uint8_t *>(accent) = uint8_t(code >> 8);
    return 1;
}

uintptr_t CoreInternalLength(uintptr_t text)
{
    const auto *codes = reinterpret_cast<const uint16_t *>(text);
    uintptr_t length = 0;
    while (codes && codes[length])
        ++length;
    return length;
}

// ---- memory: blocks of the program allocator, which need no locking ----

uintptr_t CoreAllocMem(uintptr_t size) { return reinterpret_cast<uintptr_t>(ZovMemAlloc(ZOV_MEM_PLAIN, size)); }
uintptr_t CoreReAllocMem(uintptr_t block, uintptr_t size)
{
    return reinterpret_cast<uintptr_t>(ZovMemRealloc(reinterpret_cast<void *>(block), size, ZOV_MEM_PLAIN));
}
uintptr_t CoreFreeMem(uintptr_t block) { return uintptr_t(ZovMemFree(reinterpret_cast<void *>(block))); }
uintptr_t CoreLockMem(uintptr_t block) { return block; }
uintptr_t CoreUnlockMem(uintptr_t) { return 0; }
ZOVERR CoreGetusedMem() { return ZOV_OK; }
