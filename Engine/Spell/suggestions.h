// A search for words like another, dictionary by dictionary.
#pragma once

#include <mutex>
#include <string>

#include "Platform/locks.h"
#include "Spell/check_handle.h"

namespace spell {

class Suggestions {
public:
    Suggestions(std::u16string_view word, Dictionaries dictionaries)
        : word_(word), dictionaries_(std::move(dictionaries))
    {
    }

    // False after the last.
    bool next(std::u16string &suggestion);

private:
    const std::u16string word_;
    const Dictionaries dictionaries_;

    platform::Mutex mutex_; // for all that follows
    size_t dictionary_ = 0;
    bool asked_ = false, listed_ = false; // of this dictionary: whether it knows the word, what it suggests
    std::vector<std::u16string> words_;
    size_t next_ = 0;
};

} // namespace spell
