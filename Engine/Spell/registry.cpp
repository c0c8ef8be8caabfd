#include "Spell/registry.h"

#include <algorithm>
#include <atomic>
#include <mutex>

#include "Ground/guard.h"
#include "Platform/locks.h"
#include "Spell/library_dictionary.h"
#include "Spell/user_dictionary.h"

namespace spell {
namespace {

struct Registry {
    platform::Mutex mutex;
    std::atomic<int> uses{0};
    std::vector<DictionaryPointer> dictionaries;
};

Registry &registry()
{
    static Registry &the = *new Registry; // checks of other threads may outlive static objects
    return the;
}

// Where the calling thread's lists stand.
thread_local size_t nextLanguage, nextAdditional;

bool serves_language(const Dictionary &dictionary) { return dictionary.description().kind != CHK_KIND_USER; }
bool is_additional(const Dictionary &dictionary) { return dictionary.description().kind == CHK_KIND_ADDITIONAL; }

template <class Wanted>
ZOVERR next(size_t &place, Wanted &&wanted, DICTDESC *description, uint32_t *id)
{
    std::vector<DictionaryPointer> all = registered_dictionaries();
    while (place < all.size() && !wanted(*all[place]))
        ++place;
    if (place >= all.size())
        return ZOV_SPELL_NO_MORE;
    *description = all[place]->description();
    if (id)
        *id = all[place]->id();
    ++place;
    return ZOV_OK;
}

template <class Wanted>
uint32_t count(Wanted &&wanted)
{
    std::vector<DictionaryPointer> all = registered_dictionaries();
    return uint32_t(std::count_if(all.begin(), all.end(), [&](const auto &dictionary) { return wanted(*dictionary); }));
}

HDICT enter(const DictionaryPointer &dictionary)
{
    std::lock_guard lock(registry().mutex);
    registry().dictionaries.push_back(dictionary);
    return dictionary->handle();
}

template <class Call>
ZOVERR with_registry(Call &&call)
{
    return guarded([&]() -> ZOVERR { return registry_started() ? call() : ZOV_SPELL_NO_DICTIONARY; });
}

template <class Call>
ZOVERR with_dictionary(HDICT handle, Call &&call)
{
    return with_registry([&]() -> ZOVERR {
        DictionaryPointer dictionary = find_dictionary(handle);
        if (!dictionary)
            return handle ? ZOV_SPELL_HANDLE : ZOV_SPELL_NO_DICTIONARY;
        call(*dictionary);
        return ZOV_OK;
    });
}

} // namespace

void start_registry(const std::vector<WordList> &lists)
{
    std::vector<DictionaryPointer> dictionaries;
    for (const WordList &list : lists)
        dictionaries.push_back(std::make_shared<LibraryDictionary>(list));
    std::lock_guard lock(registry().mutex);
    if (registry().uses++ == 0)
        registry().dictionaries = std::move(dictionaries);
}

void stop_registry()
{
    std::vector<DictionaryPointer> ended;
    std::lock_guard lock(registry().mutex);
    if (registry().uses > 0 && --registry().uses == 0)
        ended.swap(registry().dictionaries);
    for (const DictionaryPointer &dictionary : ended)
        dictionary->close();
}

bool registry_started() { return registry().uses > 0; }

std::vector<DictionaryPointer> registered_dictionaries()
{
    std::lock_guard lock(registry().mutex);
    return registry().dictionaries;
}

DictionaryPointer find_dictionary(HDICT handle)
{
    std::lock_guard lock(registry().mutex);
    for (const DictionaryPointer &dictionary : registry().dictionaries)
        if (dictionary->handle() == handle)
            return dictionary;
    return nullptr;
}

bool language_has_dictionary(int32_t language)
{
    return count([&](const Dictionary &dictionary) {
        return serves_language(dictionary) && dictionary.description().language == language;
    });
}

} // namespace spell

using namespace spell;

ZOVERR ChkLangHasDict(int32_t language, uint32_t *has)
{
    return with_registry([&]() -> ZOVERR {
        *has = language_has_dictionary(language);
        return ZOV_OK;
    });
}

ZOVERR ChkGetFirstLangDict(DICTDESC *description, uint32_t *number)
{
    nextLanguage = 0;
    return with_registry([&] {
        *number = count(serves_language);
        return next(nextLanguage, serves_language, description, nullptr);
    });
}

ZOVERR ChkGetNextLangDict(DICTDESC *description)
{
    return with_registry([&] { return next(nextLanguage, serves_language, description, nullptr); });
}

ZOVERR ChkGetFirstLangExtDict(DICTDESC *description, uint32_t *id, uint32_t *number)
{
    nextAdditional = 0;
    return with_registry([&] {
        *number = count(is_additional);
        return next(nextAdditional, is_additional, description, id);
    });
}

ZOVERR ChkGetNextLangExtDict(DICTDESC *description, uint32_t *id)
{
    return with_registry([&] { return next(nextAdditional, is_additional, description, id); });
}

ZOVERR ChkLoadLangExtDict(const char *file, HDICT *dictionary)
{
    *dictionary = nullptr;
    return with_registry([&]() -> ZOVERR {
        auto loaded = std::make_shared<LibraryDictionary>(file);
        if (ZOVERR result = loaded->open())
            return result;
        *dictionary = enter(loaded);
        return ZOV_OK;
    });
}

ZOVERR ChkLoadUserDict(const char *file, HDICT *dictionary, const char *codeSet)
{
    *dictionary = nullptr;
    return with_registry([&]() -> ZOVERR {
        auto loaded = std::make_shared<UserDictionary>(file ? file : "", codeSet ? codeSet : "");
        if (ZOVERR result = loaded->load())
            return result;
        *dictionary = enter(loaded);
        return ZOV_OK;
    });
}

ZOVERR ChkReleaseDict(HDICT dictionary)
{
    return with_dictionary(dictionary, [](Dictionary &found) { found.close(); });
}

ZOVERR ChkGetDictDesc(HDICT dictionary, DICTDESC *description)
{
    return with_dictionary(dictionary, [&](Dictionary &found) { *description = found.description(); });
}

ZOVERR ChkGetDictID(HDICT dictionary, uint32_t *id)
{
    return with_dictionary(dictionary, [&](Dictionary &found) { *id = found.id(); });
}
