// One open dictionary: words, suggestions and words that fit a pattern.
#pragma once

#include <hunspell/hunspell.hxx>

#include <string>
#include <vector>

#include "installed.h"
#include "word_coding.h"

class Dictionary {
public:
    explicit Dictionary(const DictionaryFiles &files);

    const WordCoding &coding() const { return m_coding; }
    bool knows(const void *word);

    // Words to hand out one after the other.
    void suggest();                  // for the word asked about last
    void match(const void *pattern); // known words with any letter for "?"
    bool next(void *word);

private:
    void match_from(size_t place, std::string word);

    std::string m_affixes;
    Hunspell m_words;
    WordCoding m_coding;
    std::string m_word;
    std::vector<std::string> m_letters; // that patterns are tried with, frequent ones first
    std::vector<std::string> m_found;
    size_t m_next = 0;
};
