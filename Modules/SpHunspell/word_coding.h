// Words between the code set of a handle and the encoding of a dictionary.
//
// The handle's set is the Windows set that has all letters of the language, "Unicode" where none has.
#pragma once

#include <array>
#include <string>
#include <unordered_map>

#include "chr.h"

class WordCoding {
public:
    WordCoding(int32_t language, const std::string &dictionaryEncoding);

    const std::string &set() const { return set_; }

    // False when the dictionary cannot hold the word.
    bool to_dictionary(const void *word, std::string &encoded) const;
    // Writes the word with its end; false when it does not fit or the set lacks a letter.
    bool from_dictionary(const std::string &encoded, void *word) const;

private:
    bool encode(char16_t letter, std::string &encoded) const;
    std::u16string decode(const std::string &encoded) const;

    std::string set_;
    bool unicode_ = false;
    std::array<std::string, 256> encoded_;     // each byte of the set as the dictionary writes it
    std::unordered_map<char16_t, char> bytes_; // of the set
    bool utf8_;
    std::array<char16_t, 256> letters_{}; // of a dictionary in an 8-bit encoding
};
