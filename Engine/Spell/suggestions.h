// A search for words like another, dictionary by dictionary.
#pragma once

#include <mutex>
#include <string>

#include "Spell/check.h"

namespace spell {

class Suggestions {
public:
    Suggestions(std::u16string_view word, Dictionaries dictionaries)
        : m_word(word), m_dictionaries(std::move(dictionaries))
    {
    }

    // False after the last.
    bool next(std::u16string &suggestion);

private:
    const std::u16string m_word;
    const Dictionaries m_dictionaries;

    std::mutex m_mutex; // for all that follows
    size_t m_dictionary = 0;
    bool m_asked = false, m_listed = false; // of this dictionary: whether it knows the word, what it suggests
    std::vector<std::u16string> m_words;
    size_t m_next = 0;
};

} // namespace spell
