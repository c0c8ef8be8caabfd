#include "Spell/check_handle.h"

#include <algorithm>
#include <mutex>

#include "Ground/guard.h"
#include "Platform/locks.h"
#include "Spell/suggestions.h"

namespace spell {
namespace {

struct Handle {
    HCHK name; // a number that no other handle ever gets
    Dictionaries dictionaries;
    size_t cursor = 0;
    std::shared_ptr<Suggestions> suggestions{};
};

struct Handles {
    platform::Mutex mutex;
    std::vector<Handle> live; // a few
    uintptr_t last = 0;

    auto find(HCHK check)
    {
        return std::find_if(live.begin(), live.end(), [&](const Handle &handle) { return handle.name == check; });
    }
};

Handles &handles()
{
    static Handles &all = *new Handles;
    return all;
}

// Calls with the handle while it cannot change.
template <class Call>
ZOVERR with_handle(HCHK check, Call &&call)
{
    return guarded([&]() -> ZOVERR {
        if (!registry_started() || !check)
            return ZOV_SPELL_NO_DICTIONARY;
        std::lock_guard lock(handles().mutex);
        auto found = handles().find(check);
        return found == handles().live.end() ? ZOV_SPELL_HANDLE : call(*found);
    });
}

// An additional dictionary belongs to its language when that has a dictionary here.
void find_independent(AttachedList &list)
{
    auto belongs = [&](const DICTDESC &additional) {
        return std::any_of(list.begin(), list.end(), [&](const Attached &other) {
            const DICTDESC &description = other.dictionary->description();
            return description.kind == CHK_KIND_LANGUAGE && description.language == additional.language;
        });
    };
    for (Attached &entry : list) {
        const DICTDESC &description = entry.dictionary->description();
        entry.independent =
            description.kind == CHK_KIND_USER || (description.kind == CHK_KIND_ADDITIONAL && !belongs(description));
    }
}

bool is_attached(const AttachedList &list, const Dictionary &dictionary)
{
    return std::any_of(list.begin(), list.end(),
                       [&](const Attached &entry) { return entry.dictionary.get() == &dictionary; });
}

// One that cannot be opened stays attached and answers nothing.
ZOVERR attach(AttachedList &list, const DictionaryPointer &dictionary)
{
    if (is_attached(list, *dictionary))
        return ZOV_OK;
    list.push_back({dictionary, false});
    ZOVERR result = dictionary->open();
    find_independent(list);
    return result;
}

ZOVERR attach_all(AttachedList &list, const HDICT *dictionaries, uint32_t count)
{
    for (uint32_t i = 0; i < count; ++i) {
        DictionaryPointer dictionary = find_dictionary(dictionaries[i]);
        ZOVERR result = dictionary ? attach(list, dictionary) : ZOV_SPELL_HANDLE;
        if (result)
            return result;
    }
    return ZOV_OK;
}

HCHK new_handle(Dictionaries dictionaries)
{
    std::lock_guard lock(handles().mutex);
    HCHK check = reinterpret_cast<HCHK>(++handles().last);
    handles().live.push_back({check, std::move(dictionaries)});
    return check;
}

// Opening a dictionary takes long, so the list is changed as a copy; one change waits for another.
template <class Change>
ZOVERR change(HCHK check, Change &&change)
{
    static auto &changes = *new platform::Mutex;
    return guarded([&]() -> ZOVERR {
        std::lock_guard lock(changes);
        Dictionaries old;
        if (ZOVERR result = attached_to(check, old))
            return result;
        auto list = std::make_shared<AttachedList>(*old);
        ZOVERR result = change(*list);
        with_handle(check, [&](Handle &handle) {
            handle.dictionaries = list;
            return ZOV_OK;
        });
        return result;
    });
}

ZOVERR next_dictionary(Handle &handle, HDICT *dictionary)
{
    if (handle.cursor >= handle.dictionaries->size())
        return ZOV_SPELL_NO_MORE;
    *dictionary = (*handle.dictionaries)[handle.cursor++].dictionary->handle();
    return ZOV_OK;
}

} // namespace

ZOVERR attached_to(HCHK check, Dictionaries &dictionaries)
{
    return with_handle(check, [&](Handle &handle) {
        dictionaries = handle.dictionaries;
        return ZOV_OK;
    });
}

} // namespace spell

using namespace spell;

ZOVERR ChkAttachDicts(const HDICT *dictionaries, uint32_t count, HCHK *check)
{
    *check = nullptr;
    return guarded([&]() -> ZOVERR {
        if (!registry_started())
            return ZOV_SPELL_NO_DICTIONARY;
        auto list = std::make_shared<AttachedList>();
        if (ZOVERR result = attach_all(*list, dictionaries, count))
            return result;
        *check = new_handle(list);
        return ZOV_OK;
    });
}

ZOVERR ChkFreeCheckHandle(HCHK check)
{
    std::optional<Handle> freed; // outside the lock, as dictionaries may go with it
    return guarded([&]() -> ZOVERR {
        if (!check)
            return ZOV_SPELL_NO_DICTIONARY;
        std::lock_guard lock(handles().mutex);
        auto found = handles().find(check);
        if (found == handles().live.end())
            return ZOV_SPELL_HANDLE;
        freed = std::move(*found);
        handles().live.erase(found);
        return ZOV_OK;
    });
}

ZOVERR ChkReAttachDicts(HCHK check, const HDICT *dictionaries, uint32_t count)
{
    ZOVERR result = change(check, [&](AttachedList &list) {
        list.clear();
        return attach_all(list, dictionaries, count);
    });
    if (result)
        ChkFreeCheckHandle(check);
    return result;
}

ZOVERR ChkAttachDictSet(HCHK check, HCHK *copy)
{
    *copy = nullptr;
    return guarded([&]() -> ZOVERR {
        Dictionaries dictionaries;
        ZOVERR result = attached_to(check, dictionaries);
        if (!result)
            *copy = new_handle(dictionaries);
        return result;
    });
}

ZOVERR ChkAddLangDicts(HCHK check, int32_t language)
{
    return change(check, [&](AttachedList &list) -> ZOVERR {
        for (const DictionaryPointer &dictionary : registered_dictionaries()) {
            const DICTDESC &description = dictionary->description();
            if (description.kind == CHK_KIND_LANGUAGE && description.language == language)
                if (ZOVERR result = attach(list, dictionary))
                    return result;
        }
        return ZOV_OK;
    });
}

ZOVERR ChkAddDict(HCHK check, HDICT dictionary)
{
    return change(check, [&](AttachedList &list) -> ZOVERR {
        DictionaryPointer found = find_dictionary(dictionary);
        return found ? attach(list, found) : ZOV_OK;
    });
}

ZOVERR ChkRemoveDict(HCHK check, HDICT dictionary)
{
    return change(check, [&](AttachedList &list) -> ZOVERR {
        size_t removed =
            std::erase_if(list, [&](const Attached &entry) { return entry.dictionary->handle() == dictionary; });
        find_independent(list);
        return removed ? ZOV_OK : ZOV_SPELL_HANDLE;
    });
}

ZOVERR ChkGetFirstDict(HCHK check, HDICT *dictionary, uint32_t *count)
{
    return with_handle(check, [&](Handle &handle) {
        *count = uint32_t(handle.dictionaries->size());
        handle.cursor = 0;
        return next_dictionary(handle, dictionary);
    });
}

ZOVERR ChkGetNextDict(HCHK check, HDICT *dictionary)
{
    return with_handle(check, [&](Handle &handle) { return next_dictionary(handle, dictionary); });
}

ZOVERR ChkInclLang(HCHK check, int32_t language, uint32_t *included)
{
    return with_handle(check, [&](Handle &handle) {
        bool wantsIndependent = language == NO_LANGUAGE || language == USER_LANGUAGE;
        *included = std::any_of(handle.dictionaries->begin(), handle.dictionaries->end(), [&](const Attached &entry) {
            const DICTDESC &description = entry.dictionary->description();
            return wantsIndependent ? entry.independent
                                    : description.kind == CHK_KIND_LANGUAGE && description.language == language;
        });
        return ZOV_OK;
    });
}

ZOVERR ChkSuggestFirst(HCHK check, const char16_t *word, char16_t *text, uint32_t size)
{
    std::u16string_view letters = word;
    if (letters.size() >= LONGEST_WORD)
        return ZOV_SPELL_NO_MORE;
    ZOVERR result = with_handle(check, [&](Handle &handle) {
        handle.suggestions = std::make_shared<Suggestions>(letters, handle.dictionaries);
        return ZOV_OK;
    });
    return result ? result : ChkSuggestNext(check, text, size);
}

ZOVERR ChkSuggestNext(HCHK check, char16_t *text, uint32_t size)
{
    std::shared_ptr<Suggestions> suggestions;
    ZOVERR result = with_handle(check, [&](Handle &handle) {
        suggestions = handle.suggestions;
        return ZOV_OK;
    });
    if (result)
        return result;
    return guarded([&]() -> ZOVERR {
        std::u16string suggestion;
        bool found = suggestions && suggestions->next(suggestion);
        if (size)
            text[suggestion.copy(text, size - 1)] = 0;
        return found ? ZOV_OK : ZOV_SPELL_NO_MORE;
    });
}
