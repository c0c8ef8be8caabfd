// The words that were read on a page, and whether a document has them: each once, and zone by zone.
#pragma once

#include <algorithm>
#include <array>
#include <map>
#include <numeric>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "document_text.h"
#include "rects.h"
#include "zovapi.h"

struct Word {
    std::string text; // letters and figures
    RECT place{};
    int zone = 0;
    bool endsLine = false;
};
using Words = std::vector<Word>;

inline RECT box_of(const LETTER &letter)
{
    return {letter.left, letter.top, letter.left + letter.width, letter.top + letter.height};
}

inline Words read_words(HIMG page)
{
    LETTER *letters = nullptr;
    int32_t count = 0;
    ZovGetLetters(page, &letters, &count);
    Words words;
    for (int32_t i = 0; i < count; ++i) {
        const LETTER &letter = letters[i];
        const RECT box = box_of(letter);
        if (i == 0 || letter.spaces || (letters[i - 1].ends & LETTER_END_LINE) || letter.zone != words.back().zone)
            words.push_back({{}, box, letter.zone});
        Word &word = words.back();
        word.text += letter.code < 0x80 ? core_of(std::string(1, char(letter.code))) : "";
        word.place = Hull(word.place, box);
        word.endsLine = letter.ends & LETTER_END_LINE;
    }
    ZovFreeLetters(page, letters);
    return words;
}

inline size_t letters_in(const Words &words)
{
    return std::accumulate(words.begin(), words.end(), size_t(0),
                           [](size_t sum, const Word &word) { return sum + word.text.size(); });
}

inline POINT middle_of(const RECT &rect) { return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}; }

inline bool is_on(const Word &word, const std::vector<RECT> &places)
{
    const POINT middle = middle_of(word.place);
    return std::ranges::any_of(places, [&](const RECT &place) {
        return Contains(place, {middle.x, middle.y, middle.x, middle.y});
    });
}

// Documents join the words that a line end divided, and may part a word at a change of its look. So what remains when all common
// words are taken away has the same letters on both sides.
class Difference {
public:
    // Of equal words, those on pictures are the first to be missing.
    Difference(const Words &expected, const std::string &document, const std::vector<RECT> &pictures = {})
    {
        std::map<std::string, int> found;
        std::vector<std::string> words = words_of(document);
        for (const std::string &word : words)
            ++found[word];
        for (const bool shown : {false, true})
            std::ranges::copy_if(expected, std::back_inserter(shown ? shown_ : missing_), [&](const Word &word) {
                return is_on(word, pictures) == shown && !word.text.empty() && found[word.text]-- <= 0;
            });
        std::ranges::reverse(words);
        std::ranges::copy_if(words, std::back_inserter(more_),
                             [&](const std::string &word) { return found[word]-- > 0; });
    }

    const Words &missing() const { return missing_; }
    bool lacks() const { return holds_more({&missing_}, more_, 1); }
    bool repeats() const { return holds_more({&missing_, &shown_}, more_, -1); }

    std::string text() const
    {
        std::string text;
        for (const Word &word : missing_)
            text += " -" + word.text;
        for (const std::string &word : more_)
            text += " +" + word;
        return text;
    }

private:
    // Whether a letter is more often in the words than in the document, or the other way round.
    static bool holds_more(std::initializer_list<const Words *> lists, const std::vector<std::string> &document,
                           int sign)
    {
        std::array<int, 128> letters{};
        for (const Words *const words : lists)
            for (const Word &word : *words)
                for (const char c : word.text)
                    letters[size_t(c)] += sign;
        for (const std::string &word : document)
            for (const char c : word)
                letters[size_t(c)] -= sign;
        return std::ranges::any_of(letters, [](int left) { return left > 0; });
    }

    Words missing_, shown_;
    std::vector<std::string> more_;
};

// The text of each zone comes behind that of the zone before it.
inline bool is_in_order(const Words &expected, const std::string &document)
{
    const std::string text = core_of(document);
    size_t at = 0;
    for (size_t first = 0, end; first < expected.size(); first = end) {
        std::string zone;
        for (end = first; end < expected.size() && expected[end].zone == expected[first].zone; ++end)
            zone += expected[end].text;
        std::string same = text.substr(std::min(at, text.size()), zone.size());
        at += zone.size();
        std::ranges::sort(zone);
        std::ranges::sort(same);
        if (zone != same)
            return false;
    }
    return true;
}

inline std::string sorted_core(const std::string &text)
{
    std::string letters = core_of(text);
    std::ranges::sort(letters);
    return letters;
}

// Whether each row is a line, told by its letters.
inline bool has_rows(const std::vector<std::string> &rows, const std::string &document)
{
    std::set<std::string> lines;
    std::istringstream stream(document);
    for (std::string line; std::getline(stream, line);)
        lines.insert(sorted_core(line));
    return std::ranges::all_of(rows, [&](const std::string &row) { return lines.contains(sorted_core(row)); });
}
