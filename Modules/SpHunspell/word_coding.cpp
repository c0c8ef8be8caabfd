#include "word_coding.h"

#include <algorithm>
#include <cstring>
#include <iconv.h>

#include "spmodule.h"
#include "utf8.h"

namespace {

enum { GreekSet = 5, CyrillicSet = 9 };

bool holds_language(uint32_t set, const LANGINFO &language)
{
    if (language.script == SCRIPT_GREEK || language.script == SCRIPT_CYRILLIC)
        return set == (language.script == SCRIPT_GREEK ? GreekSet : CyrillicSet);
    for (const uint16_t *letter = language.letters; *letter; ++letter)
        if (!ChrGetChrInfo(ChrConv2Index(*letter))->bytes[set])
            return false;
    return true;
}

const char *set_for(int32_t language)
{
    constexpr struct {
        uint32_t number;
        const char *name;
    } SETS[] = {
        {2, "Windows ANSI"},    {6, "Windows Eastern"}, {5, "Windows Greek"},
        {7, "Windows Turkish"}, {8, "Windows Baltic"},  {9, "Windows Cyrillic"},
    };
    constexpr int32_t ROMANIAN = 21; // no Windows set has commas below its letters
    LANGINFO info;
    if (ChrGetLanguageInfo(language, &info))
        return SETS[0].name;
    if (language == ROMANIAN)
        return "Unicode";
    for (auto [number, name] : SETS)
        if (holds_language(number, info))
            return name;
    return "Unicode";
}

// The characters of an 8-bit encoding; 0 where it has none.
std::array<char16_t, 256> letters_of(std::string encoding)
{
    constexpr char MICROSOFT[] = "microsoft-";
    if (encoding.compare(0, sizeof MICROSOFT - 1, MICROSOFT) == 0)
        encoding.erase(0, sizeof MICROSOFT - 1);
    std::array<char16_t, 256> letters{};
    iconv_t converter = iconv_open("UTF-16LE", encoding.c_str());
    for (size_t i = 1; converter != iconv_t(-1) && i < letters.size(); ++i) {
        char byte = char(i), *in = &byte, *out = reinterpret_cast<char *>(&letters[i]);
        size_t inSize = 1, outSize = sizeof letters[i];
        if (iconv(converter, &in, &inSize, &out, &outSize) == size_t(-1))
            letters[i] = 0;
    }
    if (converter != iconv_t(-1))
        iconv_close(converter);
    return letters;
}

} // namespace

WordCoding::WordCoding(int32_t language, const std::string &dictionaryEncoding)
    : set_(set_for(language)), unicode_(set_ == "Unicode"), utf8_(dictionaryEncoding == "UTF-8")
{
    if (!utf8_)
        letters_ = letters_of(dictionaryEncoding);
    for (int byte = 1; byte < 256 && !unicode_; ++byte) {
        char16_t letter;
        if (ChrConv8_2_Unicode(uint8_t(byte), set_.c_str(), &letter))
            continue;
        bytes_.emplace(letter, char(byte));
        encode(letter, encoded_[size_t(byte)]);
    }
}

bool WordCoding::encode(char16_t letter, std::string &encoded) const
{
    if (letter == u'’') // all dictionaries write it as it is typed, and only some know it as it is printed
        letter = u'\'';
    if (utf8_) {
        append_utf8(encoded, letter);
        return true;
    }
    auto place = std::find(letters_.begin() + 1, letters_.end(), letter);
    if (place == letters_.end())
        return false;
    encoded += char(place - letters_.begin());
    return true;
}

bool WordCoding::to_dictionary(const void *word, std::string &encoded) const
{
    encoded.clear();
    if (unicode_) {
        for (auto letter = static_cast<const char16_t *>(word); *letter; ++letter)
            if (!encode(*letter, encoded))
                return false;
        return true;
    }
    // ASCII is the same in all encodings.
    auto isAscii = [](char byte) { return uint8_t(byte) < 0x80; };
    std::string_view bytes = static_cast<const char *>(word);
    if (std::all_of(bytes.begin(), bytes.end(), isAscii)) {
        encoded = bytes;
        return true;
    }
    for (char byte : bytes) {
        if (encoded_[uint8_t(byte)].empty())
            return false;
        encoded += encoded_[uint8_t(byte)];
    }
    return true;
}

std::u16string WordCoding::decode(const std::string &encoded) const
{
    std::u16string word;
    if (!utf8_) {
        for (const char byte : encoded)
            word += letters_[uint8_t(byte)];
        return word;
    }
    for (std::string_view rest = encoded; !rest.empty();) {
        const char32_t letter = take_character(rest);
        word += letter <= 0xFFFF ? char16_t(letter) : u'\0'; // matches no set
    }
    return word;
}

bool WordCoding::from_dictionary(const std::string &encoded, void *word) const
{
    std::u16string letters = decode(encoded);
    if (letters.size() >= SP_TEXT || letters.find(u'\0') != letters.npos)
        return false;
    if (unicode_) {
        std::memcpy(word, letters.c_str(), (letters.size() + 1) * sizeof(char16_t));
        return true;
    }
    char *byte = static_cast<char *>(word);
    for (char16_t letter : letters) {
        auto found = bytes_.find(letter);
        if (found == bytes_.end())
            return false;
        *byte++ = found->second;
    }
    *byte = 0;
    return true;
}
