// Words between UTF-16 and the bytes of a code set.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "chr.h"

namespace spell {

class CodeSet {
public:
    // Throws ZOV_SPELL_CHARACTER when there is no such set.
    explicit CodeSet(const std::string &name)
    {
        if (ChrCreateTmpSet(name.c_str(), &set_))
            throw ZOV_SPELL_CHARACTER;
        for (size_t byte = 0; byte < letters_.size(); ++byte)
            if (ChrConvTmpSetFromBit82Unicode(uint8_t(byte), set_, &letters_[byte]))
                letters_[byte] = 0;
    }
    ~CodeSet() { ChrFreeTmpSet(set_); }
    CodeSet(const CodeSet &) = delete;
    CodeSet &operator=(const CodeSet &) = delete;

    // False for text that is none in this set.
    bool decode(std::string_view text, std::u16string &letters) const
    {
        const size_t before = letters.size();
        letters.resize(before + text.size());
        for (size_t i = 0; i < text.size(); ++i)
            if (!(letters[before + i] = letters_[uint8_t(text[i])]))
                return false;
        return true;
    }

    // False for a word with a letter that the set lacks.
    bool encode(std::u16string_view word, std::string &bytes) const
    {
        for (char16_t letter : word) {
            int32_t index = ChrConvUnicode2Index(letter);
            const uint16_t value = index < 0 || index >= CHR_COUNT ? uint16_t(0) : set_->codes[index];
            if (!value || value > UINT8_MAX)
                return false;
            bytes += char(value);
        }
        return true;
    }

    // With the symbols for what was not read and what the set lacks.
    std::string shown(std::u16string_view word) const
    {
        std::string bytes;
        for (char16_t letter : word) {
            uint8_t byte = 0;
            ChrConvTmpSet2Bit8(U2I(letter), set_, &byte);
            bytes += char(byte);
        }
        return bytes;
    }

private:
    EXPORTSET *set_ = nullptr;
    std::array<char16_t, 256> letters_{}; // of each byte; 0 none
};

} // namespace spell
