#include "Spell/context.h"

#include <algorithm>

#include "Ground/text.h"
#include "Platform/ascii.h"
#include "Platform/locks.h"
#include "Spell/library_dictionary.h"
#include "Spell/settings.h"
#include "spell.h"
#include "zovcore.h"

namespace spell {
namespace {

struct Contexts {
    platform::Mutex mutex;
    std::vector<std::shared_ptr<Context>> open; // by handle; closed ones leave their place to the next
};

Contexts &contexts()
{
    static Contexts &all = *new Contexts;
    return all;
}

// The language's own comes before additional ones.
std::shared_ptr<LibraryDictionary> dictionary_of(int32_t language)
{
    if (language == NO_LANGUAGE)
        return nullptr;
    for (const DictionaryPointer &dictionary : registered_dictionaries())
        if (dictionary->description().kind != CHK_KIND_USER && dictionary->description().language == language) {
            if (ZOVERR result = dictionary->open())
                throw result;
            return std::static_pointer_cast<LibraryDictionary>(dictionary);
        }
    throw ZOV_SPELL_NOT_FOUND;
}

std::string set_of(const std::shared_ptr<LibraryDictionary> &words)
{
    std::string name = words ? words->code_page() : DEFAULT_CODE_SET;
    return ascii::same(name, "Unicode") ? DEFAULT_CODE_SET : name;
}

int16_t keep(std::shared_ptr<Context> context)
{
    std::lock_guard lock(contexts().mutex);
    auto &open = contexts().open;
    auto place = std::find(open.begin(), open.end(), nullptr);
    if (place - open.begin() > INT16_MAX)
        throw std::bad_alloc();
    if (place == open.end())
        place = open.insert(place, nullptr);
    *place = std::move(context);
    return int16_t(place - open.begin());
}

} // namespace

Context::Context(int32_t language, std::shared_ptr<UserDictionary> user)
    : language(language), words(dictionary_of(language)), set(set_of(words)), user(std::move(user))
{
}

// A file that cannot be read leaves none.
ZOVERR Context::load_user_words(const std::string &file)
{
    user = std::make_shared<UserDictionary>("", "");
    auto loaded = std::make_shared<UserDictionary>(file, "");
    ZOVERR result = loaded->load();
    if (!result)
        user = std::move(loaded);
    return result;
}

bool Context::is_in_language(std::u16string_view word) const
{
    uint32_t verdict = CHK_NOT_FOUND;
    return words && !words->open() && !words->check(word, verdict) && verdict >= CHK_FOUND;
}

ZOVERR Context::check_in_section(const char *section, std::u16string_view word, uint32_t &verdict) const
{
    uint32_t found = CHK_NOT_CHECKED, sections = 0;
    verdict = CHK_NOT_CHECKED;
    if (!user->check_in(section ? section : "", word, found)) {
        user->read([&](const UserDictionary::Contents &contents) { return sections = contents.words.sections.size(); });
        if (sections)
            return ZOV_SPELL_SECTION;
    }
    if (!words)
        verdict = found;
    else
        verdict = found >= CHK_FOUND || is_in_language(word) ? CHK_FOUND : CHK_NOT_FOUND;
    return ZOV_OK;
}

ZOVERR context_of(int16_t handle, std::shared_ptr<Context> &context)
{
    std::lock_guard lock(contexts().mutex);
    if (handle >= 0 && size_t(handle) < contexts().open.size())
        context = contexts().open[size_t(handle)];
    return context ? ZOV_OK : ZovSetError(ZOV_SPELL_HANDLE, handle, nullptr);
}

void close_contexts()
{
    std::vector<std::shared_ptr<Context>> ended; // goes after the lock
    std::lock_guard lock(contexts().mutex);
    ended.swap(contexts().open);
}

} // namespace spell

using namespace spell;

ZOVERR SpellLangInit(int32_t language, int16_t *handle)
{
    *handle = -1;
    set_current_context(uint16_t(-1));
    return guarded([&]() -> ZOVERR {
        auto context = std::make_shared<Context>(language, nullptr);
        if (ZOVERR result = context->load_user_words(user_dictionary_setting()))
            return result;
        *handle = keep(std::move(context));
        set_current_context(uint16_t(*handle));
        return ZOV_OK;
    });
}

ZOVERR SpellLangClose(int16_t handle)
{
    set_current_context(uint16_t(-1));
    std::shared_ptr<Context> ended;
    std::lock_guard lock(contexts().mutex);
    if (handle < 0 || size_t(handle) >= contexts().open.size() || !contexts().open[size_t(handle)])
        return ZOV_SPELL_HANDLE;
    ended.swap(contexts().open[size_t(handle)]);
    return ZOV_OK;
}

ZOVERR SpellGetCodePage(int16_t handle, char *name, uint32_t size)
{
    return with_context(handle, [&](Context &context) {
        copy_text(name, size, (context.words ? context.words->code_page() : DEFAULT_CODE_SET).c_str());
        return ZOV_OK;
    });
}
