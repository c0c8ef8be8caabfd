// I, l and 1, O and 0, S and 5, Z and 2, B and 8. The networks see the word that they expect: "lan" for Ian, "110" for the code I10,
// "AI termine" for "Al termine".
//
// A word is decided as a whole: each way to spell it costs what speaks against it, its print (letter_prints.h), the words around it
// (words_around.h), an unusual pattern of letters and figures, and that no list has it (spellings.h).
#include <algorithm>
#include <utility>

#include "chr.h"
#include "letters/letter_prints.h"
#include "letters/letters.h"
#include "letters/words_around.h"
#include "readers/languages.h"
#include "readers/listed_words.h"
#include "readers/read_piece.h"

namespace reading {
namespace {

using enum Kind;

constexpr std::u16string_view NONE, LETTERS = STROKES.substr(1);

// What a sign may be that looks like one of these.
std::u16string_view signs_like(char16_t code)
{
    constexpr std::pair<std::u16string_view, std::u16string_view> ALIKE[] = {
        {u"1Iil|[]!T", STROKES}, {u"0OQ", RINGS}, {u"5S", u"5S"},           {u"$\u00A3", u"S$\u00A3"},
        {u"2Z", u"2Z"},          {u"8B", u"8B"},  {u"\u00A7", u"5S\u00A7"}, {u"L", u"lL"}};
    for (const auto &[read, signs] : ALIKE)
        if (is_any_of(code, read))
            return signs;
    return NONE;
}

// "$7607" for S7607, but not "$9.41".
bool may_be_code_behind_currency(std::u16string_view text)
{
    constexpr size_t SHORTEST = 4;
    return text.find_first_of(u".,") == text.npos && text.size() >= SHORTEST;
}

bool has_cents(std::u16string_view text)
{
    constexpr size_t CENTS = 3; // with their point
    return text.size() > CENTS && is_any_of(text[text.size() - CENTS], u".,");
}

// A number is one, also in "RM20.40" and "G20130", but for the first sign of a code, and for a litre: "51" for 5 l.
std::u16string_view choices_beside_figures(const Word &word, size_t at)
{
    const std::u16string &text = word.text;
    const auto is_figure = [&](size_t i) { return i < text.size() && kind_of(text[i]) == FIGURE; };
    const std::u16string_view signs = signs_like(text[at]);
    if (has_only(text, STROKES) || (at == 0 && is_code(text)))
        return signs;
    if (!is_number(text))
        return is_figure(at) && (has_cents(text) || (is_figure(at - 1) && is_figure(at + 1))) ? NONE : signs;
    const bool isLitre = at > 0 && at + 1 == text.size() && (word.endsApart || text.size() == 2);
    return isLitre && !has_cents(text) && text[at] == u'1' ? u"1l" : NONE;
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
    std::u16string_view choices_in_text(std::u16string_view word, size_t at) const;
    std::vector<Spelling> spellings_of(const ReadLine &line, size_t first, const Word &read);
    bool is_listed(std::u16string_view word) const;

    const PageToRead &page_;
    LetterPrints prints_;
    std::vector<std::shared_ptr<const LoadedModel>> models_;
};

Lookalikes::Lookalikes(const PageToRead &page, const std::vector<ReadZone> &zones) : page_(page), prints_(page)
{
    for (size_t i = 0; i < zones.size(); ++i)
        if (!is_limited(page.jobs[i].allowed))
            for (const ReadLine &line : zones[i].lines)
                prints_.add(line);
    for (const std::string &language : single_models(page.mode.languages))
        if (auto model = load_model(language))
            models_.push_back(std::move(model));
}

// Of words with figures, those like "1st" and "11pm".
bool Lookalikes::is_listed(std::u16string_view word) const
{
    const std::u16string_view ending = word.substr(std::min(word.find_first_not_of(u"0123456789"), word.size()));
    if (ending.size() != word.size() && (ending.size() < 2 || has(ending, CAPITAL) || has(ending, FIGURE)))
        return false;
    const KnownAs known = ending.size() == word.size() ? KnownAs::WORD : KnownAs::NUMBER;
    const std::u32string text(word.begin(), word.end());
    return std::ranges::any_of(models_, [&](const auto &model) { return known_as(*model->model, text) == known; });
}

// What a letter of a word may be; nothing: only what it was read as.
std::u16string_view Lookalikes::choices_for(const Word &word, size_t at) const
{
    const std::u16string &text = word.text;
    const std::u16string_view signs = signs_like(text[at]);
    if (signs.empty() || (at > 0 && (word.isCode || is_any_of(text[at], u"$\u00A3\u00A7"))))
        return NONE;
    if (text[at] == u'\u00A7')
        return signs; // "*\u00A7" for *S, and "\u00A7.50" for 5.50
    if (is_any_of(text[at], u"$\u00A3"))
        return word.isCode || may_be_code_behind_currency(text) ? signs : signs.substr(1);
    if (word.isCode || word.expected != OTHER)
        return signs;
    if (text[at] == u'L')
        return has_only(text, u"IL") || has(text, SMALL) ? signs : NONE;
    if (text.size() == 1)
        return signs;
    if (word.isNumeral || has_only(text, u"Il"))
        return LETTERS;
    if (is_any_of(text[at], u"|[]") || has_only(text, u"1Il|[]!T"))
        return signs; // "Award]" for Award1, and "11!" for III
    if (at > 0 && text[at] != u'T' && !has(text, FIGURE) && !has(text, SMALL) && !is_listed(text))
        return signs; // "IEOOB"
    return has(text, FIGURE) ? choices_beside_figures(word, at) : choices_in_text(text, at);
}

// "lan" and "AI", and the ends of "Awardl" and "Ql"; of the others each word has many.
std::u16string_view Lookalikes::choices_in_text(std::u16string_view word, size_t at) const
{
    const std::u16string_view signs = signs_like(word[at]);
    const size_t strokes = std::min(word.find_first_not_of(u"Iil"), word.size());
    if (at < strokes && is_listed(std::u16string(strokes, u'1').append(word.substr(strokes))))
        return signs; // "Ist" and "llth"
    const bool endsWord = at + 1 == word.size() || has_only(word.substr(at), u"il") || !ChrIsAlpha(U2I(word[at + 1]));
    if ((signs == RINGS && word.substr(0, 2) == u"Ox") ||
        (at > 0 && endsWord && is_any_of(word[at], u"il") && (word.size() == 2 || !is_listed(word))))
        return signs;
    if (signs != STROKES || (at > 0 && (at > 1 || word[at] != u'I')) ||
        (at == 0 && is_any_of(word[0], u"iTI") && is_listed(word)))
        return NONE;
    std::u16string other(word);
    other[at] = at == 0 && word[at] != u'I' ? u'I' : u'l';
    return is_listed(other) || word[0] == u'i' || (at == 1 && !is_listed(word)) ? LETTERS : NONE;
}

// The one that was read comes first.
std::vector<Lookalikes::Spelling> Lookalikes::spellings_of(const ReadLine &line, size_t first, const Word &read)
{
    constexpr size_t MANY = 1024;
    constexpr float CLEAR = 3.5f; // doubt
    std::vector<Spelling> spellings = {{read, 0}};
    for (size_t at = 0; at < read.text.size() && spellings.size() < MANY; ++at) {
        const std::u16string_view choices = choices_for(read, at);
        if (choices.empty())
            continue;
        const size_t count = spellings.size();
        for (const char16_t sign : choices)
            if (sign != read.text[at])
                if (const float doubt = prints_.doubt(line, first + at, sign); doubt < CLEAR)
                    for (size_t i = 0; i < count; ++i) {
                        spellings.push_back(spellings[i]);
                        spellings.back().word.text[at] = sign;
                        spellings.back().cost += doubt;
                    }
        const float doubt = prints_.doubt(line, first + at, read.text[at]);
        for (size_t i = 0; i < count; ++i)
            spellings[i].cost += doubt;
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
    ReadLetter &end = line[first + word.text.size() - 1];
    end.startsWord |= word.endsApart && I2U(end.code) == u'l';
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
                return !ChrIsAlNum(line[i].code) && signs_like(I2U(line[i].code)).empty();
            };
            while (first < end && is_sign(first))
                ++first;
            while (first < end && is_sign(end - 1))
                --end;
            const auto is = [&](std::u16string_view signs) {
                return std::any_of(line.begin() + long(first), line.begin() + long(end),
                                   [&](const ReadLetter &letter) { return is_any_of(I2U(letter.code), signs); });
            };
            if (first == end || is(u"'\u2019") ||
                !(is(u"1Il0OiL|[]!") || is_any_of(I2U(line[first].code), u"528$\u00A3\u00A7T")))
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
