// Spelling for hosts: its settings, and questions about words. All answer 203 when the spell module is not started.
#include "OCRMGR/engines/engines.h"
#include "answer_value.h"
#include "chk.h"
#include "spell.h"

namespace {

ZOVERR spelling(auto &&call) { return is_loaded(MODULE_SPELL) ? call() : ZOV_NOT_LOADED; }

// The same for a call that cannot do without these.
template <class... Pointers>
ZOVERR spelling_with(auto &&call, const Pointers *...needed)
{
    return spelling([&] { return (needed && ...) ? call() : ZOV_NULL_POINTER; });
}

template <class Value>
ZOVERR set(std::atomic<Value> &word, Value value)
{
    return spelling([&] {
        word = value;
        return ZOV_OK;
    });
}

template <class Value>
ZOVERR get(const std::atomic<Value> &word, Value *out)
{
    return spelling([&] { return read_setting(word, out); });
}

thread_local int32_t listedLanguage; // by the calling thread, as the place in the list itself

// Goes on past the additional dictionaries, which belong to a language that has one of its own, and past those of further
// countries.
ZOVERR next_language(ZOVERR code, DICTDESC &dictionary, int32_t *language)
{
    while (code == ZOV_OK && (dictionary.kind == CHK_KIND_ADDITIONAL || dictionary.language == listedLanguage))
        code = ChkGetNextLangDict(&dictionary);
    if (code != ZOV_OK)
        return code;
    listedLanguage = dictionary.language;
    if (language)
        *language = dictionary.language;
    return code;
}

} // namespace

// ---- settings ----

ZOVERR OcrSetUpSpell(HIMG image, HCHK check)
{
    return spell_module().SetupCheckHandle(image ? CImage::CheckHandle(image) : nullptr, check);
}

ZOVERR OcrSpellSetupHCHK(uint32_t)
{
    return spelling([] { return spell_module().SetupCheckHandle(nullptr, nullptr); });
}

ZOVERR OcrSetUserDictionary(const char *file, const char *section)
{
    return spelling([&] { return spell_module().SetUserDictionary(file, section); });
}

ZOVERR OcrGetUserDictionary(char *file, uint32_t fileSize, char *section, uint32_t sectionSize)
{
    return spelling([&] { return spell_module().GetUserDictionary(file, fileSize, section, sectionSize); });
}

ZOVERR OcrSetVerticalDictionary(const char *file) { return spell_module().SetVerticalDictionary(file); }
ZOVERR OcrGetVerticalDictionary(char *file, uint32_t size) { return spell_module().GetVerticalDictionary(file, size); }

ZOVERR OcrSetSpLang(int32_t language)
{
    return spelling([&] {
        spell_module().SetLanguage(language);
        return ZOV_OK;
    });
}

ZOVERR OcrGetSpLang(int32_t *language) { return get(recognitionSettings.spellLanguage, language); }
ZOVERR OcrSetSpell(uint32_t on) { return set(recognitionSettings.spell, on); }
ZOVERR OcrGetSpell(uint32_t *on) { return get(recognitionSettings.spell, on); }
ZOVERR OcrSetCorrection(uint32_t on) { return set(manager().correction, on); }
ZOVERR OcrGetCorrection(uint32_t *on) { return get(manager().correction, on); }

ZOVERR OcrSetSuspect(uint32_t level)
{
    ZOVERR code = set(manager().suspectLevel, level);
    if (code == ZOV_OK)
        SpellSetSusLevel(level);
    return code;
}

ZOVERR OcrGetSuspect(uint32_t *level)
{
    ZOVERR code = get(manager().suspectLevel, level);
    if (code == ZOV_OK)
        SpellGetSusLevel(level);
    return code;
}

ZOVERR OcrSetLC(uint32_t value)
{
    return spelling([&] {
        SpellEnable(value);
        return ZOV_OK;
    });
}

ZOVERR OcrGetLC(uint32_t *value)
{
    return spelling_with([&] { return SpellIsEnabled(value); }, value);
}

ZOVERR OcrSetLA(uint32_t value)
{
    recognitionSettings.languageAnalysis = value;
    return ZOV_OK;
}

ZOVERR OcrGetLA(uint32_t *value) { return answer_value(recognitionSettings.languageAnalysis, value); }

// ---- languages with a dictionary ----

ZOVERR OcrGetFirstSpLang(int32_t *language)
{
    return spelling([&] {
        DICTDESC dictionary;
        uint32_t count = 0;
        listedLanguage = -1;
        ZOVERR code = ChkGetFirstLangDict(&dictionary, &count);
        return next_language(code, dictionary, language);
    });
}

ZOVERR OcrGetNextSpLang(int32_t *language)
{
    return spelling([&] {
        DICTDESC dictionary;
        ZOVERR code = ChkGetNextLangDict(&dictionary);
        return next_language(code, dictionary, language);
    });
}

// ---- words, with the dictionaries of recognition ----

ZOVERR OcrSpCheckWord(const char16_t *word, uint32_t *found)
{
    return spelling_with(
        [&] {
            uint32_t verdict = CHK_NOT_FOUND;
            HDICT dictionary = nullptr;
            ZOVERR code = ChkWord(manager().check, word, &verdict, &dictionary);
            if (found)
                *found = verdict == CHK_FOUND || verdict == CHK_FOUND_USER;
            return code;
        },
        word);
}

ZOVERR OcrGetSpFirstSuggWord(const char16_t *word, char16_t *text, uint32_t size)
{
    return spelling_with([&] { return ChkSuggestFirst(manager().check, word, text, size); }, word, text);
}

ZOVERR OcrGetSpNextSuggWord(char16_t *text, uint32_t size)
{
    return spelling_with([&] { return ChkSuggestNext(manager().check, text, size); }, text);
}

ZOVERR OcrSpellZoneWord(HCHK check, HIMG image, uint16_t zone, int32_t language, const char16_t *word, uint32_t,
                        uint32_t *verdict, HDICT *dictionary)
{
    return spelling_with([&] { return ChkZoneWord(image, zone, check, language, word, verdict, dictionary); }, word,
                         verdict);
}

ZOVERR OcrSpellCheckSectionWord(const char *section, const char16_t *word, uint32_t *verdict)
{
    return spelling_with(
        [&] {
            ZOVERR code = spell_module().SetupCheckHandle(nullptr, nullptr);
            return code != ZOV_OK ? code : SpellCheckSectionWord(section, word, verdict);
        },
        verdict);
}

// ---- passed on to the spell module ----

ZOVERR OcrInitSpLang(int32_t language, int16_t *handle)
{
    return spelling_with([&] { return SpellLangInit(language, handle); }, handle);
}

ZOVERR OcrCloseSpLang(int16_t handle)
{
    return spelling([&] { return SpellLangClose(handle); });
}

ZOVERR OcrSetCloseSpMode(uint32_t mode)
{
    return spelling([&] { return SpellSetCloseMode(mode); });
}

ZOVERR OcrGetCloseSpMode(uint32_t *mode)
{
    return spelling_with([&] { return SpellGetCloseMode(mode); }, mode);
}

ZOVERR OcrSpCheckInternalWord(const uint16_t *word, uint32_t length, int32_t *found, int16_t handle)
{
    return spelling_with([&] { return SpellInternalWord(handle, word, length, found); }, word, found);
}

ZOVERR OcrGetSpFirstSuggInternalWord(uint16_t *word, uint16_t *length, int16_t handle)
{
    return spelling_with([&] { return SpellSuggInternalFirst(handle, word, length); }, word, length);
}

ZOVERR OcrGetSpNextSuggInternalWord(uint16_t *word, uint16_t *length, int16_t handle)
{
    return spelling_with([&] { return SpellSuggInternalNext(handle, word, length); }, word, length);
}

ZOVERR OcrSpellGetCorrWordNum(uint32_t *total, uint32_t *alternatives, uint32_t *confusions, uint32_t *wildcards)
{
    return spelling([&] { return SpellGetCorrWordNum(total, alternatives, confusions, wildcards); });
}

ZOVERR OcrSpellSectionWord(int16_t handle, const char *section, const uint16_t *word, uint32_t length,
                           uint32_t *verdict)
{
    return spelling_with([&] { return SpellSectionWord(handle, section, word, length, verdict); }, word, verdict);
}

ZOVERR OcrSpellReplaceWord(int16_t handle, const char *section, const char16_t *word, char16_t *replacement,
                           uint32_t size, uint32_t *verdict, uint32_t *replaced)
{
    return spelling([&] { return SpellReplaceWord(handle, section, word, replacement, size, verdict, replaced); });
}

ZOVERR OcrSpellGetLastReplacement(int16_t handle, const char *section, char16_t *replacement, uint32_t size,
                                  uint32_t *replaced)
{
    return spelling([&] { return SpellGetLastReplacement(handle, section, replacement, size, replaced); });
}

ZOVERR OcrSpellCreateSect(int16_t handle, const char *section)
{
    return spelling([&] { return SpellCreateSect(handle, section); });
}

ZOVERR OcrSpellGetSectionIndex(int16_t handle, const char *section, uint32_t *index)
{
    return spelling([&] { return SpellGetSectionIndex(handle, section, index); });
}

ZOVERR OcrSpellGetSectNum(int16_t handle, uint32_t *count)
{
    return spelling([&] { return SpellGetSectNum(handle, count); });
}

ZOVERR OcrSpellGetSect(int16_t handle, uint32_t index, char *name, uint32_t size)
{
    return spelling([&] { return SpellGetSect(handle, index, name, size); });
}

ZOVERR OcrSpellGetSectWordNum(int16_t handle, uint32_t index, uint32_t *count)
{
    return spelling([&] { return SpellGetSectWordNum(handle, index, count); });
}

ZOVERR OcrSpellGetSectWord(int16_t handle, uint32_t index, uint32_t wordIndex, char16_t *word, uint32_t size,
                           uint32_t *attributes, char16_t *replacement, uint32_t replacementSize)
{
    return spelling([&] {
        return SpellGetSectWord(handle, index, wordIndex, word, size, attributes, replacement, replacementSize);
    });
}

ZOVERR OcrSpellGetSectLatestInsertPos(int16_t handle, uint32_t index, int32_t *position)
{
    return spelling([&] { return SpellGetSectLatestInsertPos(handle, index, position); });
}
