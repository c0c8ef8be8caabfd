// Spell module over the dictionaries of Hunspell.
#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>
#include <fstream>
#include <memory>
#include <mutex>

#include "Platform/locks.h"
#include "dictionary.h"

namespace {

enum Answer : uint32_t { Done = 0, Failed = 1 };

// Open dictionaries by handle, less one. The library closes a handle only when no call works with it.
std::array<std::atomic<Dictionary *>, 256> openDictionaries;

Dictionary *dictionary_of(uint32_t handle)
{
    return handle - 1 < openDictionaries.size() ? openDictionaries[handle - 1].load() : nullptr;
}

template <class Call>
uint32_t with_dictionary(uint32_t handle, Call &&call) noexcept
{
    try {
        Dictionary *dictionary = dictionary_of(handle);
        if (!dictionary)
            return Failed;
        call(*dictionary);
        return Done;
    } catch (...) {
        return Failed;
    }
}

// Closed dictionaries lie here for whoever opens them again: loading one takes as long as a small page, and so does taking it
// apart, which a program that ends need not wait for.
class ClosedDictionaries {
public:
    std::unique_ptr<Dictionary> take(const DictionaryFiles &files)
    {
        const std::lock_guard lock(mutex_);
        for (std::unique_ptr<Dictionary> &dictionary : closed_)
            if (dictionary && dictionary->is_of(files))
                return std::move(dictionary);
        return nullptr;
    }
    void add(std::unique_ptr<Dictionary> dictionary)
    {
        const std::lock_guard lock(mutex_);
        std::rotate(closed_.begin(), closed_.end() - 1, closed_.end());
        closed_.front().swap(dictionary); // the oldest goes
    }

private:
    platform::Mutex mutex_;
    std::array<std::unique_ptr<Dictionary>, 2> closed_;
};

ClosedDictionaries &closed_dictionaries()
{
    static ClosedDictionaries &all = *new ClosedDictionaries;
    return all;
}

uint32_t open(const DictionaryFiles &files, uint32_t *handle)
{
    std::ifstream words(files.words), affixes(files.affixes); // a missing file would pass for an empty dictionary
    if (!words || !affixes)
        return Failed;
    std::unique_ptr<Dictionary> dictionary = closed_dictionaries().take(files);
    if (!dictionary)
        dictionary = std::make_unique<Dictionary>(files);
    for (uint32_t i = 0; i < openDictionaries.size(); ++i) {
        Dictionary *none = nullptr;
        if (openDictionaries[i].compare_exchange_strong(none, dictionary.get())) {
            dictionary.release();
            *handle = i + 1;
            return Done;
        }
    }
    return Failed;
}

// What the calling thread is being told of.
thread_local std::vector<DictionaryFiles> list;
thread_local size_t nextList, nextFile;
thread_local uint32_t fileLanguage;

} // namespace

extern "C" {

QV_EXPORT uint32_t SP_GetNextLang(SPLANGREC *record) noexcept
try {
    if (nextList >= list.size())
        return Failed;
    *record = list[nextList++].record;
    return Done;
} catch (...) {
    return Failed;
}

QV_EXPORT uint32_t SP_GetFirstLang(SPLANGREC *record) noexcept
try {
    list = installed_dictionaries();
    nextList = 0;
    return SP_GetNextLang(record);
} catch (...) {
    return Failed;
}

QV_EXPORT uint32_t SP_GetNextFileName(char *name, uint32_t size) noexcept
try {
    while (nextFile < list.size() && list[nextFile].record.language != fileLanguage)
        ++nextFile;
    if (nextFile >= list.size() || list[nextFile].words.size() >= size)
        return Failed;
    std::strcpy(name, list[nextFile++].words.c_str());
    return Done;
} catch (...) {
    return Failed;
}

QV_EXPORT uint32_t SP_GetFirstFileName(uint32_t language, char *name, uint32_t size) noexcept
try {
    list = installed_dictionaries();
    nextFile = 0;
    fileLanguage = language;
    return SP_GetNextFileName(name, size);
} catch (...) {
    return Failed;
}

QV_EXPORT uint32_t SP_Init(const SPLANGREC *record, uint32_t *handle) noexcept
try {
    for (const DictionaryFiles &files : installed_dictionaries())
        if (files.record.language == record->language &&
            !std::strncmp(files.record.text, record->text, sizeof record->text))
            return open(files, handle);
    return Failed;
} catch (...) {
    return Failed;
}

QV_EXPORT uint32_t SP_Load(const char *file, uint32_t *handle, SPFILEINFO *info) noexcept
try {
    DictionaryFiles files = dictionary_at(file);
    info->language = files.record.language;
    std::memcpy(info->text, files.record.text, sizeof info->text);
    return open(files, handle);
} catch (...) {
    return Failed;
}

QV_EXPORT uint32_t SP_Close(uint32_t handle)
{
    if (handle - 1 >= openDictionaries.size())
        return Failed;
    if (Dictionary *dictionary = openDictionaries[handle - 1].exchange(nullptr))
        closed_dictionaries().add(std::unique_ptr<Dictionary>(dictionary));
    return Done;
}

QV_EXPORT uint32_t SP_GetCodePage(uint32_t handle, char *name, uint32_t size)
{
    return with_dictionary(handle, [&](Dictionary &dictionary) {
        const std::string &set = dictionary.coding().set();
        name[set.copy(name, size - 1)] = 0;
    });
}

QV_EXPORT uint32_t SP_IsGoodWord(uint32_t handle, const void *word, uint32_t *found)
{
    return with_dictionary(handle, [&](Dictionary &dictionary) { *found = dictionary.knows(word); });
}

QV_EXPORT uint32_t SP_SuggNext(uint32_t handle, void *text, uint32_t *more)
{
    return with_dictionary(handle, [&](Dictionary &dictionary) { *more = dictionary.next(text); });
}

QV_EXPORT uint32_t SP_SuggFirst(uint32_t handle, void *text, uint32_t *more)
{
    return with_dictionary(handle, [&](Dictionary &dictionary) {
        dictionary.suggest();
        *more = dictionary.next(text);
    });
}

QV_EXPORT uint32_t SP_WildNext(uint32_t handle, void *match, uint32_t *found)
{
    return SP_SuggNext(handle, match, found);
}

QV_EXPORT uint32_t SP_WildFirst(uint32_t handle, const void *pattern, void *match, uint32_t *found)
{
    return with_dictionary(handle, [&](Dictionary &dictionary) {
        dictionary.match(pattern);
        *found = dictionary.next(match);
    });
}
}
