// The omnifont engine's settings and tools. Settings are kept here and reach the engine at once when it is loaded;
// tools need it.
#include "OCRMGR/engines/engines.h"

namespace {

// Calls the engine, or answers 203; either is recorded.
template <class... Arguments>
ZOVERR engine(ZOVERR (*OCore::Entries::*entry)(Arguments...), auto... arguments)
{
    // The entry's own parameter types and the types of what is passed are deduced apart, so a
    // caller's argument need not match exactly and is converted in the call. The entry is reached
    // only after loaded() says yes.
    OCore &core = core_module();
    return record(core.loaded() ? (core.entries.*entry)(arguments...) : ZOV_NOT_LOADED);
}

// Answers the engine's result, 0 without it.
template <class Result, class... Arguments>
uintptr_t engine_value(Result (*OCore::Entries::*entry)(Arguments...), auto... arguments)
{
    // Nothing is recorded here, unlike in engine(). A 0 can be the engine's own answer or mean
    // that it is not loaded, and a caller who must tell them apart has to ask loaded() first.
    OCore &core = core_module();
    return core.loaded() ? static_cast<uintptr_t>((core.entries.*entry)(arguments...)) : 0;
}

// Shared by the getters of kept settings: they answer from the settings and never ask the engine,
// so they work before it is loaded. A null pointer is recorded as an error and nothing is written.
ZOVERR get(auto value, auto *out)
{
    if (!out)
        return record(ZOV_NULL_POINTER);
    *out = value;
    return record(ZOV_OK);
}

using Entries = OCore::Entries;

} // namespace

// The value is kept first, so it is there even when the engine refuses it or is not loaded.
// Without the engine the call still succeeds, which is why loaded() is asked here: engine() alone
// would answer ZOV_NOT_LOADED.
ZOVERR OcrSetFaxed(uint32_t on)
{
    core_module().settings.faxed = on;
    return core_module().loaded() ? engine(&Entries::CoreSetFaxed, on) : record(ZOV_OK);
}

ZOVERR OcrGetFaxed(uint32_t *on) { return get(core_module().settings.faxed, on); }

ZOVERR OcrSetSureText(uint32_t on)
{
    core_module().settings.sureText = on;
    return core_module().loaded() ? engine(&Entries::CoreSetSureText, on) : record(ZOV_OK);
}

ZOVERR OcrGetSureText(uint32_t *on) { return get(core_module().settings.sureText, on); }

// The engine takes both sizes in one call, so both are kept before it is told. Its answer is
// passed on without being recorded, and without the engine the call answers 0.
ZOVERR OcrSetTextSizes(int32_t capitals, int32_t small)
{
    core_module().settings.capitals = capitals;
    core_module().settings.small = small;
    return static_cast<ZOVERR>(engine_value(&Entries::CoreSetTextSizes, capitals, small));
}

// The capitals are written first. If that pointer is null the call stops with the error and small
// is left as it was; a null small is found only after capitals has been written.
ZOVERR OcrGetTextSizes(int32_t *capitals, int32_t *small)
{
    ZOVERR code = get(core_module().settings.capitals, capitals);
    return code != ZOV_OK ? code : get(core_module().settings.small, small);
}

ZOVERR OcrSetProporcText(int32_t value)
{
    core_module().settings.proportional = value;
    return static_cast<ZOVERR>(engine_value(&Entries::CoreSetProportional, value));
}

ZOVERR OcrGetProporcText(int32_t *value) { return get(core_module().settings.proportional, value); }

// A null name is kept as an empty text, since the setting cannot hold a null, but the engine is
// handed the null itself. Without the engine the name is still kept, though the answer is
// ZOV_NOT_LOADED.
ZOVERR OcrLoadTree(const char *name)
{
    core_module().settings.tree = name ? name : "";
    return engine(&Entries::CoreLoadTree, name);
}

ZOVERR OcrSetActualImage(HIMG image) { return engine(&Entries::CoreSetActualImage, image); }
ZOVERR OcrGetTree(char *buffer, uint32_t size) { return engine(&Entries::CoreGetTree, buffer, size); }
ZOVERR OcrSaveTree(const char *name) { return engine(&Entries::CoreSaveTree, name); }
// This goes through engine_value, so unlike the tree calls around it the result is not recorded,
// and it is 0 rather than ZOV_NOT_LOADED when there is no engine.
ZOVERR OcrGetTreeInfo(void) { return static_cast<ZOVERR>(engine_value(&Entries::CoreGetTreeInfo)); }
ZOVERR OcrEmptyTree(void) { return engine(&Entries::CoreEmptyTree); }
ZOVERR OcrStartLearn(uintptr_t a, uintptr_t b, uintptr_t c) { return engine(&Entries::CoreStartLearn, a, b, c); }
ZOVERR OcrLinkShape(uintptr_t a, uintptr_t b, uintptr_t c) { return engine(&Entries::CoreLinkShape, a, b, c); }
ZOVERR OcrRubShape(uintptr_t a, uintptr_t b, uintptr_t c) { return engine(&Entries::CoreRubShape, a, b, c); }
ZOVERR OcrDoLearn(uintptr_t a, uintptr_t b, uintptr_t c) { return engine(&Entries::CoreDoLearn, a, b, c); }
ZOVERR OcrCheckLearn(uintptr_t a, uintptr_t b) { return engine(&Entries::CoreCheckLearn, a, b); }
ZOVERR OcrCoreGetWarning(void) { return engine(&Entries::CoreGetWarning); }
ZOVERR OcrCoreGetUsedmem(void) { return engine(&Entries::CoreGetusedMem); }

// The engine's answer is handed back as it comes and is not recorded; only a missing engine is
// recorded as an error.
ZOVERR OcrIsEnabled(uintptr_t feature)
{
    return core_module().loaded()
               ? static_cast<ZOVERR>(core_module().entries.CoreIsEnabled(static_cast<uint32_t>(feature)))
               : record(ZOV_NOT_LOADED);
}

uintptr_t OcrCanComposeInternal(uintptr_t a, uintptr_t b)
{
    return engine_value(&Entries::CoreCanComposeInternal, a, b);
}
uintptr_t OcrComposeInternal(uintptr_t a, uintptr_t b) { return engine_value(&Entries::CoreComposeInternal, a, b); }
uintptr_t OcrDecomposeInternal(uintptr_t a, uintptr_t b, uintptr_t c)
{
    return engine_value(&Entries::CoreDecomposeInternal, a, b, c);
}
uintptr_t OcrInternalLength(uintptr_t a) { return engine_value(&Entries::CoreInternalLength, a); }
uintptr_t OcrNextARTChar(uintptr_t a) { return engine_value(&Entries::CoreNextARTChar, a); }
uintptr_t OcrGetARTCharBitmap(uintptr_t a) { return engine_value(&Entries::CoreGetARTCharBitmap, a); }
uintptr_t OcrDelARTChar(uintptr_t a) { return engine_value(&Entries::CoreDelARTChar, a); }
uintptr_t OcrGetARTChar(uintptr_t a, uintptr_t b) { return engine_value(&Entries::CoreGetARTChar, a, b); }
uintptr_t OcrSetARTChar(uintptr_t a, uintptr_t b, uintptr_t c)
{
    return engine_value(&Entries::CoreSetARTChar, a, b, c);
}
// The memory calls go to the engine's own entries, so a block from here has to be resized, locked
// and freed through these calls too. Without the engine the answer is 0.
uintptr_t OcrCoreAllocMem(uintptr_t size) { return engine_value(&Entries::CoreAllocMem, size); }
uintptr_t OcrCoreReAllocMem(uintptr_t block, uintptr_t size)
{
    return engine_value(&Entries::CoreReAllocMem, block, size);
}
uintptr_t OcrCoreFreeMem(uintptr_t block) { return engine_value(&Entries::CoreFreeMem, block); }
uintptr_t OcrCoreLockMem(uintptr_t block) { return engine_value(&Entries::CoreLockMem, block); }
uintptr_t OcrCoreUnlockMem(uintptr_t block) { return engine_value(&Entries::CoreUnlockMem, block); }

// Not offered: hosts recognise pages, and the page's orientation has an engine of its own.
ZOVERR OcrTestRecognize(HIMG, int32_t *a, int32_t *b, int32_t *c)
{
    // The outputs are optional: those that were passed are set to 0, null ones are skipped, so a
    // caller never reads old values after the refusal.
    for (int32_t *out : {a, b, c})
        if (out)
            *out = 0;
    return core_module().loaded() ? ZOV_NOT_LOADED : record(ZOV_NOT_LOADED);
}
