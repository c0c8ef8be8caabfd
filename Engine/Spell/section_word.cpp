// Words for hosts that ask about a section of the user dictionary in use and about the language of the spell module.
#include <mutex>
#include <utility>

#include "Ground/guard.h"
#include "Spell/check.h"
#include "Spell/settings.h"
#include "Spell/user_dictionary.h"
#include "spell.h"
#include "zovcore.h"

using namespace spell;

namespace {

// That of the settings. It stays loaded between words, and is read again when its file has changed.
ZOVERR user_dictionary_in_use(std::shared_ptr<UserDictionary> &dictionary)
{
    struct Loaded {
        std::mutex mutex;
        std::string file;
        std::shared_ptr<UserDictionary> dictionary;
    };
    static Loaded &loaded = *new Loaded;
    std::lock_guard lock(loaded.mutex);
    std::string file = user_dictionary_setting();
    if (!loaded.dictionary || loaded.file != file) {
        auto fresh = std::make_shared<UserDictionary>(file, "");
        if (ZOVERR result = fresh->load())
            return result;
        loaded.dictionary = std::move(fresh);
        loaded.file = file;
    }
    loaded.dictionary->refresh();
    dictionary = loaded.dictionary;
    return ZOV_OK;
}

bool has_sections(const UserDictionary &dictionary)
{
    return dictionary.read([](const UserDictionary::Contents &contents) { return !contents.words.sections.empty(); });
}

// Null for -1, no language.
ZOVERR dictionary_in_use(DictionaryPointer &dictionary)
{
    int32_t language;
    SpellGetLang(&language);
    if (language == NO_LANGUAGE)
        return ZOV_OK;
    for (const DictionaryPointer &candidate : registered_dictionaries())
        if (candidate->description().kind == CHK_KIND_LANGUAGE && candidate->description().language == language) {
            dictionary = candidate;
            return candidate->open();
        }
    return ZovSetError(ZOV_SPELL_NOT_FOUND, language, nullptr);
}

} // namespace

ZOVERR SpellCheckSectionWord(const char *section, const char16_t *word, uint32_t *verdict)
{
    return guarded([&]() -> ZOVERR {
        *verdict = CHK_NOT_CHECKED;
        std::shared_ptr<UserDictionary> user;
        DictionaryPointer language;
        ZOVERR result = dictionary_in_use(language);
        if (!result)
            result = user_dictionary_in_use(user);
        std::u16string_view letters = word ? word : u"";
        if (result || letters.size() >= LONGEST_WORD)
            return result;
        uint32_t found = CHK_NOT_CHECKED;
        if (!user->check_in(section ? section : "", letters, found) && has_sections(*user))
            return ZOV_SPELL_SECTION;
        *verdict = found;
        if (!language)
            return ZOV_OK;
        if (found >= CHK_FOUND) {
            *verdict = CHK_FOUND;
            return ZOV_OK;
        }
        return language->check(letters, *verdict);
    });
}
