#include "dictionary.h"

#include <algorithm>
#include <fstream>

namespace {

// The letters of the dictionary's language as its affix file lists them.
std::vector<std::string> read_letters(const std::string &affixes, bool utf8)
{
    std::ifstream file(affixes);
    std::vector<std::string> letters;
    std::string word;
    while (letters.empty() && file >> word) {
        if (word == "TRY" && file >> word)
            for (char byte : word) {
                bool continues = utf8 && (uint8_t(byte) & 0xC0) == 0x80 && !letters.empty();
                if (!continues)
                    letters.emplace_back();
                letters.back() += byte;
            }
        std::getline(file, word);
    }
    return letters;
}

}

Dictionary::Dictionary(const DictionaryFiles &files)
    : m_affixes(files.affixes), m_words(files.affixes.c_str(), files.words.c_str()),
      m_coding(int32_t(files.record.language), m_words.get_dict_encoding())
{
}

bool Dictionary::knows(const void *word) { return m_coding.to_dictionary(word, m_word) && m_words.spell(m_word); }

void Dictionary::suggest()
{
    m_found = m_words.suggest(m_word);
    m_next = 0;
}

void Dictionary::match(const void *pattern)
{
    constexpr int MostWildcards = 2; // each multiplies the work by the number of letters
    if (m_letters.empty())
        m_letters = read_letters(m_affixes, m_words.get_dict_encoding() == "UTF-8");
    m_found.clear();
    m_next = 0;
    std::string word;
    if (m_coding.to_dictionary(pattern, word) && std::count(word.begin(), word.end(), '?') <= MostWildcards)
        match_from(0, word);
}

void Dictionary::match_from(size_t place, std::string word)
{
    place = word.find('?', place);
    if (place == word.npos) {
        if (m_words.spell(word))
            m_found.push_back(word);
        return;
    }
    for (const std::string &letter : m_letters)
        match_from(place + letter.size(), std::string(word).replace(place, 1, letter));
}

bool Dictionary::next(void *word)
{
    while (m_next < m_found.size())
        if (m_coding.from_dictionary(m_found[m_next++], word))
            return true;
    return false;
}
