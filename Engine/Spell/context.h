// Spell contexts: a language's dictionary, a user dictionary and a private one, that a host asks word by word.
//
// A context takes its language's dictionary from the registry, where everyone shares it. Its user dictionary is its own:
// the file of the settings as it was when the context was opened. Calls with one context wait for each other.
#pragma once

#include <mutex>

#include "Ground/guard.h"
#include "Platform/locks.h"
#include "Spell/check_handle.h"
#include "Spell/code_set.h"
#include "Spell/private_words.h"
#include "Spell/user_dictionary.h"

namespace spell {

class LibraryDictionary;

class Context {
public:
    // No language for -1. Throws the status code of what cannot be had.
    Context(int32_t language, std::shared_ptr<UserDictionary> user);

    ZOVERR load_user_words(const std::string &file);
    // Opens the language's dictionary again when somebody closed it. False when it does not know the word, or is none.
    bool is_in_language(std::u16string_view word) const;
    // The verdict of a section, then of the language.
    ZOVERR check_in_section(const char *section, std::u16string_view word, uint32_t &verdict) const;

    const int32_t language;
    const std::shared_ptr<LibraryDictionary> words; // of the language; may be null
    const CodeSet set;                              // of 8-bit texts
    std::shared_ptr<UserDictionary> user;
    PrivateWords own;

    // The word asked about last, for suggestions, and the punctuation around it.
    struct {
        std::u16string leading, text, trailing;
        bool found = false;
    } last;
    std::vector<std::u16string> listed, corrections;
    size_t nextListed = 0, nextCorrection = 0;
    bool isListed = false;

    platform::RecursiveMutex mutex; // a host's callback may ask the context again
};

// With the language and the user dictionary of the settings, for one call.
ZOVERR context_in_use(std::unique_ptr<Context> &context);

ZOVERR context_of(int16_t handle, std::shared_ptr<Context> &context); // records the handle when there is none
void close_contexts();

template <class Call>
ZOVERR with_context(int16_t handle, Call &&call)
{
    return guarded([&]() -> ZOVERR {
        std::shared_ptr<Context> context;
        if (ZOVERR result = context_of(handle, context))
            return result;
        std::lock_guard lock(context->mutex);
        return call(*context);
    });
}

} // namespace spell
