// User dictionaries for hosts: those of the registry, by their own handles, and those of the spell contexts.
#include "Ground/guard.h"
#include "Spell/context.h"
#include "Spell/registry.h"
#include "Spell/user_edits.h"
#include "spell.h"
#include "zovcore.h"

using namespace spell;

namespace {

// Calls `work` with the dictionary and what else it takes.
template <class Work, class... Arguments>
ZOVERR with(HDICT handle, Work &&work, Arguments &&...arguments)
{
    return guarded([&]() -> ZOVERR {
        // Zero has an error of its own. A handle that finds nothing and one of another kind of
        // dictionary both give ZOV_SPELL_HANDLE.
        if (!handle)
            return ZOV_SPELL_NO_DICTIONARY;
        DictionaryPointer found = find_dictionary(handle);
        if (!found || found->description().kind != CHK_KIND_USER)
            return ZOV_SPELL_HANDLE;
        // static_cast tests nothing itself and rests on the kind just compared. The arguments are
        // passed by name, and a nullptr among them keeps its own type, so it still converts to any
        // pointer parameter.
        return work(static_cast<UserDictionary &>(*found), arguments...);
    });
}

// Runs the work on the user dictionary of a context and returns the bare result. Entries call it
// directly when they want a text with the error, or no record of it at all.
template <class Work, class... Arguments>
ZOVERR ask(int16_t handle, Work &&work, Arguments &&...arguments)
{
    return with_context(handle, [&](Context &context) -> ZOVERR { return work(*context.user, arguments...); });
}

// The same; a failure becomes the last error.
ZOVERR recorded(ZOVERR result, const char *text = "")
{
    // These results go back without ZovSetError. All others pass through it, even
    // ZOV_SPELL_NO_MORE at the ordinary end of a listing.
    bool isKept = !result || result == ZOV_SPELL_HANDLE || result == ZOV_SPELL_NO_USER_DICTIONARY;
    return isKept ? result : ZovSetError(result, 0, text ? text : "");
}

// The type of the handle picks between the two forms of with: int16_t comes here and has failures
// recorded, HDICT goes to the registry and has not.
template <class Work, class... Arguments>
ZOVERR with(int16_t handle, Work &&work, Arguments &&...arguments)
{
    return recorded(ask(handle, work, arguments...));
}

} // namespace

// ---- of the registry ----

ZOVERR ChkGetSectNum(HDICT dictionary, uint32_t *count) { return with(dictionary, section_count, count); }

ZOVERR ChkGetSect(HDICT dictionary, uint32_t index, char *name, uint32_t size)
{
    return with(dictionary, section_name, index, name, size);
}

// A missing section gives ZOV_OK and index -1, so hosts have to test the index as well as the
// result.
ZOVERR ChkGetSectionIndex(HDICT dictionary, const char *section, int32_t *index)
{
    return with(dictionary, section_index, section, index);
}

// Starts the one section listing of the dictionary again, also for anyone else in the middle of
// it.
ZOVERR ChkGetFirstUDSection(HDICT dictionary, char *name, uint32_t size, uint32_t *count)
{
    return with(dictionary, first_section, name, size, count);
}

ZOVERR ChkGetNextUDSection(HDICT dictionary, char *name, uint32_t size)
{
    return with(dictionary, next_section, name, size);
}

ZOVERR ChkGetSectionAttributes(HDICT dictionary, const char *section, uint32_t *attributes)
{
    return with(dictionary, section_attributes, section, attributes);
}

ZOVERR ChkSetSectionAttributes(HDICT dictionary, const char *section, uint32_t attributes)
{
    return with(dictionary, set_section_attributes, section, attributes);
}

ZOVERR ChkCreateUDSection(HDICT dictionary, const char *section) { return with(dictionary, create_section, section); }
ZOVERR ChkDeleteUDSection(HDICT dictionary, const char *section) { return with(dictionary, delete_section, section); }

ZOVERR ChkGetSectWordNum(HDICT dictionary, uint32_t index, uint32_t *count)
{
    return with(dictionary, word_count, index, count);
}

ZOVERR ChkGetSectWord(HDICT dictionary, uint32_t index, uint32_t wordIndex, char16_t *word, uint32_t size,
                      uint32_t *attributes, char16_t *replacement, uint32_t replacementSize)
{
    // The temporary WordOut lives until the whole call has returned, so the work may hold a
    // reference to it. Its sizes are in bytes.
    return with(dictionary, word_at, index, wordIndex, WordOut{word, size, attributes, replacement, replacementSize});
}

ZOVERR ChkGetSectLatestInsertPos(HDICT dictionary, uint32_t index, int32_t *position)
{
    return with(dictionary, latest_word, index, position);
}

ZOVERR ChkGetFirstUDWord(HDICT dictionary, const char *section, char16_t *word, uint32_t size, uint32_t *attributes,
                         uint32_t *count)
{
    // The fields left out default to null and 0, so the replacement is passed over.
    return with(dictionary, first_word, section, WordOut{word, size, attributes}, count);
}

ZOVERR ChkGetNextUDWord(HDICT dictionary, char16_t *word, uint32_t size, uint32_t *attributes)
{
    return with(dictionary, next_word, WordOut{word, size, attributes});
}

ZOVERR ChkAddUDWord(HDICT dictionary, const char *section, const char16_t *word, uint32_t attributes)
{
    // Words added here carry no replacement; add_word stores an empty one for the null.
    return with(dictionary, add_word, section, word, attributes, nullptr);
}

ZOVERR ChkDeleteUDWord(HDICT dictionary, const char *section, const char16_t *word, uint32_t attributes)
{
    return with(dictionary, delete_word, section, word, attributes);
}

// size counts characters here, while the entries that list words take bytes.
ZOVERR ChkReplaceWord(HDICT dictionary, const char *section, const char16_t *word, char16_t *replacement, uint32_t size,
                      uint32_t *verdict, uint32_t *replaced)
{
    return with(dictionary, replace_word, section, word, replacement, size, verdict, replaced);
}

ZOVERR ChkGetLastReplacement(HDICT dictionary, const char *section, char16_t *replacement, uint32_t size,
                             uint32_t *replaced)
{
    return with(dictionary, latest_replacement, section, replacement, size, replaced);
}

ZOVERR ChkIsUDChanged(HDICT dictionary, uint32_t *changed) { return with(dictionary, is_changed, changed); }
ZOVERR ChkGetUDName(HDICT dictionary, char *name, uint32_t size) { return with(dictionary, file_name, name, size); }

ZOVERR ChkSaveUD(HDICT dictionary, const char *file, uint32_t format, const char *codeSet)
{
    // The host gives a plain number, so anything above the last accepted format is turned away
    // before the cast. This comes ahead of the handle: a bad format with a zero handle gives
    // ZOV_PARAMETER.
    if (format > uint32_t(SaveAs::AS_LOADED))
        return ZOV_PARAMETER;
    return with(dictionary, save, file, SaveAs(format), codeSet);
}

// ---- of the spell contexts ----

ZOVERR SpellLoadUD(int16_t handle, const char *file)
{
    // Null and an empty name are the same request, the one SpellCloseUD makes.
    ZOVERR result = with_context(handle, [&](Context &context) { return context.load_user_words(file ? file : ""); });
    // The file name goes with the error, so the host can tell which file failed.
    return recorded(result, file);
}

ZOVERR SpellCloseUD(int16_t handle) { return SpellLoadUD(handle, nullptr); }

// In the form of contexts.
ZOVERR SpellSaveUD(int16_t handle, const char *file)
{
    // An empty name counts as none, and save then asks the settings. In ChkSaveUD it would be
    // passed on and fail with ZOV_SPELL_OPEN.
    return recorded(ask(handle, save, file && *file ? file : nullptr, SaveAs::CONTEXTS, nullptr), file);
}

ZOVERR SpellGetUDState(int16_t handle, uint32_t *changed) { return with(handle, is_changed, changed); }
ZOVERR SpellCreateSect(int16_t handle, const char *section) { return with(handle, create_section, section); }

ZOVERR SpellDeleteSection(int16_t handle, const char *section)
{
    // Does what with does, but adds the name of the section to the error.
    return recorded(ask(handle, delete_section, section), section);
}

ZOVERR SpellGetSectionIndex(int16_t handle, const char *section, uint32_t *index)
{
    // The -1 for a missing section reaches the host as 4294967295, again with ZOV_OK.
    return with(handle, section_index, section, reinterpret_cast<int32_t *>(index));
}

ZOVERR SpellGetSectNum(int16_t handle, uint32_t *count) { return with(handle, section_count, count); }

ZOVERR SpellGetSect(int16_t handle, uint32_t index, char *name, uint32_t size)
{
    return with(handle, section_name, index, name, size);
}

ZOVERR SpellGetFirstSection(int16_t handle, char *name, uint32_t size)
{
    // This entry has no count to fill, and the null is passed over.
    return with(handle, first_section, name, size, nullptr);
}

ZOVERR SpellGetNextSection(int16_t handle, char *name, uint32_t size) { return with(handle, next_section, name, size); }

ZOVERR SpellSetSectionAttributes(int16_t handle, const char *section, uint32_t attributes)
{
    return with(handle, set_section_attributes, section, attributes);
}

ZOVERR SpellGetSectionAttributes(int16_t handle, const char *section, uint32_t *attributes)
{
    return with(handle, section_attributes, section, attributes);
}

ZOVERR SpellAddWordUD(int16_t handle, const char *section, const char16_t *word, uint32_t attributes,
                      const char16_t *replacement)
{
    // Stands before any use of the handle, so an empty word with a bad handle gives
    // ZOV_SPELL_WORD_REFUSED, and that is recorded.
    if (!word || !*word)
        return recorded(ZOV_SPELL_WORD_REFUSED);
    return with(handle, add_word, section, word, attributes, replacement);
}

ZOVERR SpellDeleteWordUD(int16_t handle, const char *section, const char16_t *word, uint32_t attributes)
{
    return with(handle, delete_word, section, word, attributes);
}

ZOVERR SpellGetSectWordNum(int16_t handle, uint32_t index, uint32_t *count)
{
    return with(handle, word_count, index, count);
}

ZOVERR SpellGetSectWord(int16_t handle, uint32_t index, uint32_t wordIndex, char16_t *word, uint32_t size,
                        uint32_t *attributes, char16_t *replacement, uint32_t replacementSize)
{
    return with(handle, word_at, index, wordIndex, WordOut{word, size, attributes, replacement, replacementSize});
}

ZOVERR SpellGetSectLatestInsertPos(int16_t handle, uint32_t index, int32_t *position)
{
    return with(handle, latest_word, index, position);
}

// A dictionary without any section has no words either.
ZOVERR SpellGetFirstWordUD(int16_t handle, const char *section, char16_t *word, uint32_t size, uint32_t *attributes,
                           char16_t *replacement, uint32_t replacementSize)
{
    return with(handle, [&](UserDictionary &dictionary) {
        uint32_t sections = 0;
        section_count(dictionary, &sections);
        // Runs even without sections, where it fails but still gets its say on the out parameters;
        // the result is settled below.
        ZOVERR result =
            first_word(dictionary, section, {word, size, attributes, replacement, replacementSize}, nullptr);
        // With no sections at all, ZOV_SPELL_SECTION turns into the end of the list. If there are
        // sections and just the name is wrong, the error stays.
        return sections ? result : ZOV_SPELL_NO_MORE;
    });
}

ZOVERR SpellGetNextWordUD(int16_t handle, char16_t *word, uint32_t size, uint32_t *attributes, char16_t *replacement,
                          uint32_t replacementSize)
{
    return with(handle, next_word, WordOut{word, size, attributes, replacement, replacementSize});
}

ZOVERR SpellReplaceWord(int16_t handle, const char *section, const char16_t *word, char16_t *replacement, uint32_t size,
                        uint32_t *verdict, uint32_t *replaced)
{
    // Goes through ask alone, so a missing section is returned but not recorded as the last error.
    // size is in characters.
    return ask(handle, replace_word, section, word, replacement, size, verdict, replaced);
}

ZOVERR SpellGetLastReplacement(int16_t handle, const char *section, char16_t *replacement, uint32_t size,
                               uint32_t *replaced)
{
    // Not recorded either. Between SpellReplaceWord and this call another check of the section may
    // change the answer.
    return ask(handle, latest_replacement, section, replacement, size, replaced);
}
