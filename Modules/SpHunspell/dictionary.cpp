#include "dictionary.h"

#include <algorithm>
#include <fstream>

#include "file_state.h"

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

std::string state_of(const DictionaryFiles &files)
{
    return file_state(files.affixes) + '\n' + file_state(files.words);
}

} // namespace

Dictionary::Dictionary(const DictionaryFiles &files)
    : files_(files), state_(state_of(files)), words_(files.affixes.c_str(), files.words.c_str()),
      coding_(int32_t(files.record.language), words_.get_dict_encoding())
{
}

bool Dictionary::is_of(const DictionaryFiles &files) const
{
    return files.words == files_.words && files.affixes == files_.affixes && state_of(files) == state_;
}

bool Dictionary::knows(const void *word) { return coding_.to_dictionary(word, word_) && words_.spell(word_); }

void Dictionary::suggest()
{
    found_ = words_.suggest(word_);
    next_ = 0;
}

void Dictionary::match(const void *pattern)
{
    constexpr int MOST_WILDCARDS = 2; // each multiplies the work by the number of letters
    if (letters_.empty())
        letters_ = read_letters(files_.affixes, words_.get_dict_encoding() == "UTF-8");
    found_.clear();
    next_ = 0;
    std::string word;
    if (coding_.to_dictionary(pattern, word) && std::count(word.begin(), word.end(), '?') <= MOST_WILDCARDS)
        match_from(0, word);
}

void Dictionary::match_from(size_t place, std::string word)
{
    place = word.find('?', place);
    if (place == word.npos) {
        if (words_.spell(word))
            found_.push_back(word);
        return;
    }
    for (const std::string &letter : letters_)
        match_from(place + letter.size(), std::string(word).replace(place, 1, letter));
}

bool Dictionary::next(void *word)
{
    while (next_ < found_.size())
        if (coding_.from_dictionary(found_[next_++], word))
            return true;
    return false;
}
