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

    const WordCoding &coding() const { return coding_; }
    bool is_of(const DictionaryFiles &files) const; // as they are now
    bool knows(const void *word);

    // Words to hand out one after the other.
    void suggest();                  // for the word asked about last
    void match(const void *pattern); // known words with any letter for "?"
    bool next(void *word);

private:
    void match_from(size_t place, std::string word);

    const DictionaryFiles files_;
    const std::string state_; // of the files when they were loaded
    Hunspell words_;
    WordCoding coding_;
    std::string word_;
    std::vector<std::string> letters_; // that patterns are tried with, frequent ones first
    std::vector<std::string> found_;
    size_t next_ = 0;
};
