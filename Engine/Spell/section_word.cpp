// Words for hosts that ask about a section of the user dictionary in use and about the language of the spell module.
#include <mutex>

#include "Ground/guard.h"
#include "Platform/locks.h"
#include "Spell/context.h"
#include "Spell/settings.h"
#include "spell.h"
#include "zovcore.h"

namespace spell {
namespace {

// It stays loaded between calls, and is read again when its file has changed.
ZOVERR user_dictionary_in_use(std::shared_ptr<UserDictionary> &dictionary)
{
    struct Loaded {
        platform::Mutex mutex;
        std::string file;
        std::shared_ptr<UserDictionary> dictionary;
    };
    static Loaded &loaded = *new Loaded;
    const std::string file = user_dictionary_setting();
    {
        const std::lock_guard lock(loaded.mutex);
        if (loaded.file == file)
            dictionary = loaded.dictionary;
    }
    if (!dictionary) { // without the lock, as the host is asked about a file that cannot be read
        dictionary = std::make_shared<UserDictionary>(file, "");
        if (ZOVERR result = dictionary->load())
            return result;
        const std::lock_guard lock(loaded.mutex);
        loaded.dictionary = dictionary;
        loaded.file = file;
    }
    dictionary->refresh();
    return ZOV_OK;
}

} // namespace

ZOVERR context_in_use(std::unique_ptr<Context> &context)
{
    int32_t language;
    SpellGetLang(&language);
    return guarded([&] {
        std::shared_ptr<UserDictionary> user;
        ZOVERR result = user_dictionary_in_use(user);
        if (!result)
            context = std::make_unique<Context>(language, user);
        return result;
    });
}

} // namespace spell

using namespace spell;

ZOVERR SpellCheckSectionWord(const char *section, const char16_t *word, uint32_t *verdict)
{
    *verdict = CHK_NOT_CHECKED;
    std::unique_ptr<Context> context;
    if (ZOVERR result = context_in_use(context)) {
        int32_t language;
        SpellGetLang(&language);
        ZovSetError(ZOV_SPELL_NOT_FOUND, language, nullptr);
        return result;
    }
    return guarded([&]() -> ZOVERR {
        std::u16string_view letters = word ? word : u"";
        return letters.size() < LONGEST_WORD ? context->check_in_section(section, letters, *verdict) : ZOV_OK;
    });
}
