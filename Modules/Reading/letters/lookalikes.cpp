// I, l and 1, and O and 0. The networks see the word that they expect: "lan" for Ian, "110" for the code I10, "AI termine" for "Al
// termine".
//
// A word is decided as a whole: each way to spell it costs what speaks against it, its print (letter_prints.h), the words around it
// (words_around.h), an unusual pattern of letters and figures, and that no list has it (spellings.h). But hardly anything is changed for
// which the print does not speak.
#include <algorithm>
#include <utility>

#include "chr.h"
#include "figures/figure_network.h"
#include "letters/letter_prints.h"
#include "letters/letters.h"
#include "letters/words_around.h"
#include "readers/languages.h"
#include "readers/listed_words.h"
#include "readers/read_piece.h"

namespace reading {
namespace {

using enum Kind;

std::u16string_view signs_like(char16_t code)
{
    return is_any_of(code, STROKES) ? STROKES : is_any_of(code, RINGS) ? RINGS : std::u16string_view();
}

std::u16string_view capital_like(char16_t code)
{
    constexpr std::u16string_view SIGNS = u"1l|[05$\u00A328", CAPITALS = u"IIIIOSSSZB";
    const size_t place = SIGNS.find(code);
    return place == SIGNS.npos ? std::u16string_view() : CAPITALS.substr(place, 1);
}

// "O1395": two figures and more make a number of what looks like one.
bool is_number_with(std::u16string_view text, char16_t sign)
{
    return kind_of(sign) == FIGURE && has_only(text, u"0123456789IO") && text.back() != u'I' &&
           std::ranges::count_if(text, [](char16_t code) { return kind_of(code) == FIGURE; }) >= 2;
}

// In a word with figures, its first sign may be a letter, and a letter beside a figure another one.
bool may_be_figure_or_letter(std::u16string_view text, size_t at)
{
    const auto may_be_figure = [&](size_t i) {
        return i < text.size() && (kind_of(text[i]) == FIGURE || !signs_like(text[i]).empty());
    };
    return kind_of(text[at]) == FIGURE ? at == 0 : may_be_figure(at - 1) || may_be_figure(at + 1);
}

// The words around it speak for a sign, and the print need not.
bool is_expected(const Word &word, size_t at, char16_t sign)
{
    if (word.text == u"l" && sign == u'I')
        return word.isInText && !word.isBehindNumber;
    if (word.text == u"I" && sign == u'l')
        return word.isBehindNumber && !word.isBeforeWord;
    return (word.isNumeral && sign == u'I') ||
           (word.expected != OTHER && kind_of(sign) == word.expected && !is_any_of(word.text[at], u"1I"));
}

class Lookalikes {
public:
    Lookalikes(const PageToRead &page, const std::vector<ReadZone> &zones);
    void read(ReadZone &zone);

private:
    struct Spelling {
        Word word;
        float cost;
    };

    void read_word(ReadLine &line, size_t first, const Word &word);
    std::u16string_view choices_for(const Word &word, size_t at) const;
    bool may_be(const ReadLine &line, size_t first, const Word &word, size_t at, char16_t sign);
    std::vector<Spelling> spellings_of(const ReadLine &line, size_t first, const Word &read);
    bool is_clear_figure(const ReadLetter &letter) const;
    bool is_listed(std::u16string_view word) const;

    const PageToRead &page_;
    LetterPrints prints_;
    std::vector<std::shared_ptr<const LoadedModel>> models_;
};

Lookalikes::Lookalikes(const PageToRead &page, const std::vector<ReadZone> &zones) : page_(page)
{
    for (size_t i = 0; i < zones.size(); ++i)
        if (!is_limited(page.jobs[i].allowed))
            for (const ReadLine &line : zones[i].lines)
                prints_.add(line);
    for (const std::string &language : single_models(page.mode.languages))
        if (auto model = load_model(language))
            models_.push_back(std::move(model));
}

bool Lookalikes::is_listed(std::u16string_view word) const
{
    const std::u32string text(word.begin(), word.end());
    return std::ranges::any_of(models_, [&](const auto &model) { return reading::is_listed(*model->model, text); });
}

// What a letter of a word may be; nothing: only what it was read as.
std::u16string_view Lookalikes::choices_for(const Word &word, size_t at) const
{
    constexpr std::u16string_view NONE, LETTERS = STROKES.substr(1);
    const std::u16string &text = word.text;
    const std::u16string_view signs = signs_like(text[at]);
    if (word.isCode)
        return at == 0 ? capital_like(text[0]) : NONE;
    if (signs.empty())
        return word.isNumeral && text[at] == u'i' ? LETTERS : NONE;
    if (word.expected != OTHER)
        return signs;
    if (text.size() == 1)
        return kind_of(text[0]) != FIGURE || (text[0] == u'1' && word.isBehindNumber) ? signs : NONE;
    if (has_only(text, u"Il") || word.isNumeral)
        return LETTERS;
    if (has(text, FIGURE)) {
        const bool hasSmall = std::ranges::any_of(text, [](char16_t c) { return c != u'l' && kind_of(c) == SMALL; });
        if (kind_of(text[at]) != FIGURE && hasSmall)
            return NONE;
        return may_be_figure_or_letter(text, at) ? signs : signs == STROKES && text[at] != u'1' ? LETTERS : NONE;
    }
    if (at > 1 || text[at] != (at == 0 ? u'l' : u'I')) // "lan" and "AI"; of the others each word has many
        return NONE;
    std::u16string other = text;
    other[at] = at == 0 ? u'I' : u'l';
    return is_listed(other) || !is_listed(text) ? LETTERS : NONE;
}

// A Z, an S and a B look less like a 2, a 5 and an 8 than these do.
bool Lookalikes::is_clear_figure(const ReadLetter &letter) const
{
    constexpr float CLEAR = 0.95f;
    const char16_t code = I2U(letter.code);
    return is_any_of(code, u"258") && see_figures(page_, {&letter.box, 1}).front()[size_t(code - u'0')] > CLEAR;
}

bool Lookalikes::may_be(const ReadLine &line, size_t first, const Word &word, size_t at, char16_t sign)
{
    constexpr float CLEAR = 3.5f; // doubt
    if (word.isCode)
        return !is_clear_figure(line[first + at]) && prints_.doubt(line, first + at, sign) < CLEAR;
    return is_expected(word, at, sign) || prints_.may_be(line, first + at, sign) ||
           (is_number_with(word.text, sign) && prints_.doubt(line, first + at, sign) == 0);
}

// The one that was read comes first.
std::vector<Lookalikes::Spelling> Lookalikes::spellings_of(const ReadLine &line, size_t first, const Word &read)
{
    constexpr size_t MANY = 64;
    std::vector<Spelling> spellings = {{read, 0}};
    for (size_t at = 0; at < read.text.size() && spellings.size() < MANY; ++at) {
        const std::u16string_view choices = choices_for(read, at);
        const size_t count = spellings.size();
        for (char16_t sign : choices)
            if (sign != read.text[at] && may_be(line, first, read, at, sign))
                for (size_t i = 0; i < count; ++i) {
                    spellings.push_back(spellings[i]);
                    spellings.back().word.text[at] = sign;
                }
        for (Spelling &spelling : spellings)
            if (!choices.empty())
                spelling.cost += prints_.doubt(line, first + at, spelling.word.text[at]);
    }
    for (Spelling &spelling : spellings)
        spelling.cost += cost_of(spelling.word, is_listed(spelling.word.text));
    return spellings;
}

void Lookalikes::read_word(ReadLine &line, size_t first, const Word &word)
{
    const std::vector<Spelling> spellings = spellings_of(line, first, word);
    const Spelling &best = *std::ranges::min_element(spellings, {}, &Spelling::cost);
    if (best.word.text != word.text && best.cost + least_gain(word.text, best.word.text) <= spellings.front().cost)
        for (size_t i = 0; i < word.text.size(); ++i)
            line[first + i].code = U2I(best.word.text[i]);
}

void Lookalikes::read(ReadZone &zone)
{
    const WordsAround around(page_.bits, zone);
    const ReadLetter *last = nullptr;
    const bool isEnglish = page_.mode.languages.find("eng") != page_.mode.languages.npos; // "At 3 I know"
    for (ReadLine &line : zone.lines)
        for_each_word(line, [&](size_t first, size_t end) {
            const ReadLetter *const before = std::exchange(last, &line[end - 1]);
            const auto is_sign = [&](size_t i) {
                return !ChrIsAlNum(line[i].code) && !capital_like(I2U(line[i].code)).size();
            };
            while (first < end && is_sign(first))
                ++first;
            while (first < end && is_sign(end - 1))
                --end;
            const auto is = [&](std::u16string_view signs) {
                return std::any_of(line.begin() + long(first), line.begin() + long(end),
                                   [&](const ReadLetter &letter) { return is_any_of(I2U(letter.code), signs); });
            };
            if (first == end || is(u"'\u2019") || !(is(u"1Il0Oi") || is_any_of(I2U(line[first].code), u"528$\u00A3[")))
                return;
            Word word = around.see(line, first, end, before);
            word.isBeforeWord &= isEnglish;
            read_word(line, first, word);
        });
}

} // namespace

void read_lookalikes(const PageToRead &page, std::vector<ReadZone> &zones)
{
    Lookalikes all(page, zones);
    for (size_t i = 0; i < zones.size(); ++i)
        if (!is_limited(page.jobs[i].allowed))
            all.read(zones[i]);
}

} // namespace reading
