// The user dictionary, open for maintenance: one for the process.
//
// It is the file that the recognition settings name when it is opened. Changes reach the file with ZovSaveUD alone.
#include <mutex>
#include <utility>

#include "API/answers.h"
#include "API/open_things.h"
#include "Platform/locks.h"
#include "chk.h"
#include "ocr.h"
#include "zovapi.h"

namespace {

constexpr uint32_t NAME_SIZE = 512;

// The lock guards the handle alone: while a dictionary is at work the host may be called, and may then ask this one.
struct OpenDictionary {
    platform::Mutex mutex;
    HDICT handle = nullptr;
};

OpenDictionary &dictionary()
{
    static OpenDictionary &state = *new OpenDictionary;
    return state;
}

HDICT open_dictionary()
{
    const std::lock_guard lock(dictionary().mutex);
    return dictionary().handle;
}

// False when there is one already.
bool keep_open(HDICT handle)
{
    const std::lock_guard lock(dictionary().mutex);
    if (dictionary().handle)
        return false;
    dictionary().handle = handle;
    return true;
}

// Null when there was none.
HDICT take_open()
{
    const std::lock_guard lock(dictionary().mutex);
    return std::exchange(dictionary().handle, nullptr);
}

// Runs `call` on the open dictionary; 2305 when there is none.
template <class Call>
ZOVERR with_dictionary(Call call)
{
    const HDICT handle = open_dictionary();
    return TraceReturn(handle ? call(handle) : ZOV_SPELL_NO_USER_DICTIONARY);
}

} // namespace

void close_maintenance_dictionary()
{
    if (const HDICT handle = take_open())
        ChkReleaseDict(handle);
}

ZOVERR ZovOpenMaintenanceUD(void)
{
    ZovTrace(TRACE_LINE, "ZovOpenMaintenanceUD(void);\n");
    if (open_dictionary())
        return TraceReturn(ZOV_ALREADY_OPEN);
    char file[NAME_SIZE] = "", section[NAME_SIZE] = "";
    HDICT handle = nullptr;
    ZOVERR code = OcrGetUserDictionary(file, sizeof file, section, sizeof section);
    if (code == ZOV_OK)
        code = ChkLoadUserDict(file, &handle, nullptr);
    if (code == ZOV_OK && !keep_open(handle)) { // another thread was faster
        ChkReleaseDict(handle);
        code = ZOV_ALREADY_OPEN;
    }
    return TraceReturn(code);
}

ZOVERR ZovCloseMaintenanceUD(void)
{
    ZovTrace(TRACE_LINE, "ZovCloseMaintenanceUD(void);\n");
    const HDICT handle = take_open();
    return TraceReturn(handle ? ChkReleaseDict(handle) : ZOV_SPELL_NO_USER_DICTIONARY);
}

ZOVERR ZovSaveUD(const char *file)
{
    ZovTrace(TRACE_LINE, "ZovSaveUD(LPCSTR = %s);\n", TraceStr(file));
    return with_dictionary([=](HDICT handle) { return file ? ChkSaveUD(handle, file, 0, nullptr) : ZOV_OK; });
}

ZOVERR ZovGetUDState(uint32_t *changed)
{
    ZovTrace(TRACE_LINE, "ZovGetUDState(BOOL * = %p);\n", changed);
    return with_dictionary([=](HDICT handle) {
        ZOVERR code = ChkIsUDChanged(handle, changed);
        if (changed)
            ZovTrace(TRACE_LINE, "*pChanged = %d\n", *changed);
        return code;
    });
}

ZOVERR ZovGetFirstSectionUD(char *section, uint32_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetFirstSectionUD(LPSTR = %p, int = %d);\n", section, size);
    return with_dictionary([=](HDICT handle) {
        uint32_t count;
        return ChkGetFirstUDSection(handle, section, size, &count);
    });
}

ZOVERR ZovGetNextSectionUD(char *section, uint32_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetNextSectionUD(LPSTR = %p, int = %d);\n", section, size);
    return with_dictionary([=](HDICT handle) { return ChkGetNextUDSection(handle, section, size); });
}

ZOVERR ZovDeleteSectionUD(const char *section)
{
    ZovTrace(TRACE_LINE, "ZovDeleteSectionUD(LPCSTR = %s);\n", TraceStr(section));
    return with_dictionary([=](HDICT handle) { return ChkDeleteUDSection(handle, section); });
}

ZOVERR ZovSetSectionAttributesUD(const char *section, uint32_t flags)
{
    ZovTrace(TRACE_LINE, "ZovSetSectionAttributesUD(LPCSTR = %s, DWORD = %X);\n", TraceStr(section), flags);
    return with_dictionary([=](HDICT handle) { return ChkSetSectionAttributes(handle, section, flags); });
}

ZOVERR ZovGetSectionAttributesUD(const char *section, uint32_t *flags)
{
    ZovTrace(TRACE_LINE, "ZovGetSectionAttributesUD(LPCSTR = %s, DWORD * = %p);\n", TraceStr(section), flags);
    return with_dictionary([=](HDICT handle) {
        ZOVERR code = ChkGetSectionAttributes(handle, section, flags);
        if (flags)
            ZovTrace(TRACE_LINE, "*pflags = %X\n", *flags);
        return code;
    });
}

ZOVERR ZovGetFirstItemUD(const char *section, char16_t *word, uint32_t size, uint32_t *flags)
{
    ZovTrace(TRACE_LINE, "ZovGetFirstItemUD(LPCSTR = %s, LPWSTR = %p, int = %d, DWORD * = %p);\n", TraceStr(section),
             word, size, flags);
    return with_dictionary([=](HDICT handle) {
        uint32_t count;
        return ChkGetFirstUDWord(handle, section, word, size, flags, &count);
    });
}

ZOVERR ZovGetNextItemUD(char16_t *word, uint32_t size, uint32_t *flags)
{
    ZovTrace(TRACE_LINE, "ZovGetNextItemUD(LPWSTR = %p, int = %d, DWORD * = %p);\n", word, size, flags);
    return with_dictionary([=](HDICT handle) { return ChkGetNextUDWord(handle, word, size, flags); });
}

// Replacements are not listed here: theirs is always empty.
ZOVERR ZovGetFirstItemUDRep(const char *section, char16_t *word, uint32_t size, uint32_t *flags, char16_t *replacement,
                            uint32_t replacementSize)
{
    if (replacement && replacementSize >= sizeof *replacement)
        *replacement = 0;
    return ZovGetFirstItemUD(section, word, size, flags);
}

ZOVERR ZovGetNextItemUDRep(char16_t *word, uint32_t size, uint32_t *flags, char16_t *replacement,
                           uint32_t replacementSize)
{
    if (replacement && replacementSize >= sizeof *replacement)
        *replacement = 0;
    return ZovGetNextItemUD(word, size, flags);
}

ZOVERR ZovAddItemUD(const char *section, const char16_t *word, uint16_t flag)
{
    ZovTrace(TRACE_LINE, "ZovAddItemUD(LPCSTR = %s, LPCWSTR = %p, WORD = %X);\n", TraceStr(section), word, flag);
    return with_dictionary([=](HDICT handle) { return ChkAddUDWord(handle, section, word, flag); });
}

// The replacement is not stored: ZovSpellReplaceWord keeps those.
ZOVERR ZovAddItemUDRep(const char *section, const char16_t *word, uint16_t flag, const char16_t *replacement)
{
    ZovTrace(TRACE_LINE, "ZovAddItemUDRep(LPCWSTR = %p);\n", replacement);
    return ZovAddItemUD(section, word, flag);
}

ZOVERR ZovDeleteItemUD(const char16_t *word, const char *section, uint32_t flags)
{
    ZovTrace(TRACE_LINE, "ZovDeleteItemUD(LPCWSTR = %p, LPCSTR = %s, DWORD = %X);\n", word, TraceStr(section), flags);
    return with_dictionary([=](HDICT handle) { return ChkDeleteUDWord(handle, section, word, flags); });
}

ZOVERR ZovSpellReplaceWord(const char *section, const char16_t *word, char16_t *replacement, uint32_t size,
                           uint32_t *verdict, uint32_t *replaced)
{
    ZovTrace(TRACE_LINE, "ZovSpellReplaceWord(LPCSTR = %s, LPCWSTR = %p);\n", TraceStr(section), word);
    return with_dictionary(
        [=](HDICT handle) { return ChkReplaceWord(handle, section, word, replacement, size, verdict, replaced); });
}

ZOVERR ZovSpellGetLastReplacement(const char *section, char16_t *replacement, uint32_t size, uint32_t *replaced)
{
    ZovTrace(TRACE_LINE, "ZovSpellGetLastReplacement(LPCSTR = %s);\n", TraceStr(section));
    return with_dictionary(
        [=](HDICT handle) { return ChkGetLastReplacement(handle, section, replacement, size, replaced); });
}

ZOVERR ZovGetSectNum(uint32_t *count)
{
    return with_dictionary([=](HDICT handle) { return ChkGetSectNum(handle, count); });
}

ZOVERR ZovGetSect(uint32_t index, char *section, uint32_t size)
{
    return with_dictionary([=](HDICT handle) { return ChkGetSect(handle, index, section, size); });
}

ZOVERR ZovGetSectWordNum(uint32_t section, uint32_t *count)
{
    return with_dictionary([=](HDICT handle) { return ChkGetSectWordNum(handle, section, count); });
}

ZOVERR ZovGetSectWord(uint32_t section, uint32_t index, char16_t *word, uint32_t size, uint32_t *flags,
                      char16_t *replacement, uint32_t replacementSize)
{
    return with_dictionary([=](HDICT handle) {
        return ChkGetSectWord(handle, section, index, word, size, flags, replacement, replacementSize);
    });
}

ZOVERR ZovGetSectLatestInsertPos(uint32_t section, int32_t *position)
{
    return with_dictionary([=](HDICT handle) { return ChkGetSectLatestInsertPos(handle, section, position); });
}

// Asks all dictionaries of the recognition settings, and the open one with what is not saved yet.
ZOVERR ZovSpellZoneWord(HIMG image, int32_t zone, const char16_t *word, int32_t size, uint32_t *verdict)
{
    constexpr int32_t AUTOMATIC = -2;
    ZovTrace(TRACE_LINE, "ZovSpellZoneWord(HIMG = %p, int = %d, LPCWSTR = %p, int = %d, %p);\n", image, zone, word,
             size, verdict);
    return with_dictionary([=](HDICT open) {
        HCHK recognition = nullptr, check = nullptr;
        HDICT found = nullptr;
        OcrGetActualHCHK(&recognition);
        if (!recognition) { // no page has been read yet
            OcrSpellSetupHCHK(0);
            OcrGetActualHCHK(&recognition);
        }
        ZOVERR code = recognition ? ChkAttachDictSet(recognition, &check) : ChkAttachDicts(nullptr, 0, &check);
        if (code != ZOV_OK)
            return code;
        code = ChkAddDict(check, open);
        if (code == ZOV_OK)
            code = OcrSpellZoneWord(check, image, static_cast<uint16_t>(zone), AUTOMATIC, word,
                                    static_cast<uint32_t>(size), verdict, &found);
        ChkFreeCheckHandle(check);
        return code;
    });
}
