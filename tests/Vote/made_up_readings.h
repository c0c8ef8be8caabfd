// Pages of random words, and what engines with bad eyes read there: misread, lost and rejected letters, specks, wrong word
// ends, and lines that are missing, mixed or in another order.
#pragma once

#include <random>
#include <set>

#include "reading.h"

class MadeUpPage {
public:
    MadeUpPage(uint32_t seed, const std::vector<std::string> &words, int count) : random_(seed)
    {
        constexpr int COLUMNS = 80; // characters in a line
        std::u16string text;
        for (int i = 0, column = 0; i < count; ++i) {
            const std::u16string word = make_word(words);
            column += int(word.size()) + 1;
            text += !i ? u"" : column > COLUMNS ? u"\n" : u" ";
            column = column > COLUMNS ? int(word.size()) + 1 : column;
            text += word;
        }
        printed_ = lines_of(Reading(text).letters);
    }

    Letters printed() const { return joined(printed_); }

    // `rate`: mistakes in a thousand letters; `mixes`: also lines.
    Letters read(int rate, bool mixes)
    {
        std::vector<Letters> lines = printed_;
        for (Letters &line : lines)
            for (size_t i = 0; i < line.size(); ++i)
                if (below(1000) < rate)
                    misread(line, i);
        for (int i = mixes ? below(4) : 0; i > 0 && lines.size() > 2; --i)
            mix(lines);
        return joined(lines);
    }

private:
    int below(int end) { return int(random_() % uint32_t(end)); }
    bool chance(int in) { return below(in) == 0; }

    static std::vector<Letters> lines_of(const Letters &letters)
    {
        std::vector<Letters> lines(1);
        for (const LETTER &letter : letters) {
            lines.back().push_back(letter);
            if (letter.ends & LETTER_END_LINE)
                lines.emplace_back();
        }
        lines.pop_back();
        return lines;
    }

    static Letters joined(const std::vector<Letters> &lines)
    {
        Letters letters;
        for (const Letters &line : lines) {
            letters.insert(letters.end(), line.begin(), line.end());
            letters[letters.size() - line.size()].spaces = 0;
            for (size_t i = letters.size() - line.size(); i < letters.size(); ++i)
                letters[i].ends = i + 1 == letters.size() ? LETTER_END_LINE : 0;
        }
        return letters;
    }

    std::u16string make_word(const std::vector<std::string> &words)
    {
        std::string word = words[size_t(below(int(words.size())))];
        switch (below(40)) {
        case 0: word = std::to_string(below(100000)); break;
        case 1: word = std::to_string(1900 + below(120)); break;
        case 2: word = "$" + std::to_string(1 + below(900)) + "." + std::to_string(10 + below(80)); break;
        case 3: word = "(" + word + ")"; break;
        case 4: word = "\"" + word + "\""; break;
        case 5:
        case 6:
        case 7: word += ".,;:!?"[below(6)]; break;
        }
        return std::u16string(word.begin(), word.end());
    }

    void misread(Letters &line, size_t i)
    {
        LETTER &letter = line[i];
        switch (below(9)) {
        case 0:
        case 1:
        case 2: confuse(line, i); break;
        case 3:
            letter.code = U2I(u"abcdefghijklmnopqrstuvwxyz0123456789.,'"[below(39)]);
            letter.doubt = uint8_t(below(100));
            break;
        case 4: letter.spaces = i && !letter.spaces; break;
        case 5:
            letter.code = CHR_REJECTED;
            letter.doubt = 100;
            break;
        case 6:
            if (line.size() > 1) {
                const uint8_t spaces = letter.spaces;
                line.erase(line.begin() + ptrdiff_t(i));
                if (i < line.size())
                    line[i].spaces = std::max(line[i].spaces, spaces);
            }
            break;
        case 7: {
            LETTER speck = letter;
            speck.code = U2I(u".,'-~"[below(5)]);
            speck.left = uint16_t(speck.left + below(Reading::WIDTH));
            speck.width = 4, speck.height = 5, speck.baseline = 5;
            speck.spaces = i && chance(2);
            line.insert(line.begin() + ptrdiff_t(i), speck);
            break;
        }
        case 8: // a letter by itself
            letter.spaces = i > 0;
            if (i + 1 < line.size())
                line[i + 1].spaces = 1;
            break;
        }
    }

    // What looks alike; the new letters share the old ones' place.
    void confuse(Letters &line, size_t i)
    {
        constexpr std::u16string_view PAIRS[][2] = {{u"rn", u"m"}, {u"m", u"rn"}, {u"l", u"1"},  {u"1", u"l"},
                                                    {u"0", u"O"},  {u"e", u"c"},  {u"c", u"e"},  {u"h", u"b"},
                                                    {u"i", u"l"},  {u".", u","},  {u",", u"."},  {u"u", u"ii"},
                                                    {u"d", u"cl"}, {u"cl", u"d"}, {u"\"", u"'"}, {u"t", u"f"}};
        for (const auto &[from, to] : PAIRS) {
            size_t n = 0;
            while (n < from.size() && i + n < line.size() && line[i + n].code == U2I(from[n]) &&
                   (!n || !line[i + n].spaces))
                ++n;
            if (n < from.size())
                continue;
            const LETTER first = line[i], last = line[i + n - 1];
            const int width = last.left + last.width - first.left;
            const uint8_t doubt = uint8_t(chance(2) ? 40 + below(50) : below(30));
            line.erase(line.begin() + ptrdiff_t(i), line.begin() + ptrdiff_t(i + n));
            for (size_t k = 0; k < to.size(); ++k) {
                LETTER letter = first;
                letter.code = U2I(to[k]);
                letter.left = uint16_t(first.left + width * int(k) / int(to.size()));
                letter.width = uint16_t(width / int(to.size()));
                letter.spaces = k ? uint8_t(0) : first.spaces;
                letter.doubt = doubt;
                line.insert(line.begin() + ptrdiff_t(i + k), letter);
            }
            return;
        }
    }

    void mix(std::vector<Letters> &lines)
    {
        const size_t from = size_t(below(int(lines.size()))), to = size_t(below(int(lines.size())));
        Letters &line = lines[from];
        size_t word = size_t(below(int(line.size())));
        while (word > 0 && !line[word].spaces)
            --word;
        switch (below(4)) {
        case 0: std::swap(lines[from], lines[to]); break;
        case 1: lines.erase(lines.begin() + ptrdiff_t(from)); break;
        case 2: // read across: the end comes after the next line
            if (word && from + 1 < lines.size()) {
                const Letters end(line.begin() + ptrdiff_t(word), line.end());
                line.resize(word);
                lines.insert(lines.begin() + ptrdiff_t(from + 2), end);
            }
            break;
        case 3: // the end within another line
            if (word && from != to) {
                lines[to].insert(lines[to].end(), line.begin() + ptrdiff_t(word), line.end());
                line.resize(word);
            }
            break;
        }
    }

    std::mt19937 random_;
    std::vector<Letters> printed_;
};

// The words of a reading with their places.
inline std::multiset<std::pair<std::u16string, uint32_t>> places_of_words(const Letters &letters)
{
    std::multiset<std::pair<std::u16string, uint32_t>> words;
    std::u16string word;
    uint32_t place = 0;
    for (size_t i = 0; i < letters.size(); ++i) {
        const LETTER &letter = letters[i];
        if (word.empty())
            place = uint32_t(letter.left) << 16 | uint32_t(letter.top + letter.height);
        word += I2U(letter.code);
        if (i + 1 == letters.size() || letters[i + 1].spaces || letter.ends & LETTER_END_LINE) {
            words.insert({word, place});
            word.clear();
        }
    }
    return words;
}
