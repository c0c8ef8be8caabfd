// I, l and 1, and O and 0. The networks see the word that they expect: "lan" for Ian, "110" for the code I10, "AI termine" for "Al
// termine".
//
// A word is decided as a whole: each way to spell it costs what speaks against it, its print, an unusual pattern of letters and
// figures, and that no list has it. But nothing is changed for which the print does not speak.
#include <algorithm>

#include "chr.h"
#include "letters/letter_prints.h"
#include "letters/letters.h"
#include "readers/languages.h"
#include "readers/listed_words.h"
#include "readers/read_piece.h"

namespace reading {
namespace {

constexpr std::u16string_view STROKES = u"1Il", ROUND = u"0O";

bool is_any_of(char16_t code, std::u16string_view codes) { return codes.find(code) != codes.npos; }
bool has_only(std::u16string_view text, std::u16string_view codes)
{
    return text.find_first_not_of(codes) == text.npos;
}

std::u16string_view signs_like(char16_t code)
{
    return is_any_of(code, STROKES) ? STROKES : is_any_of(code, ROUND) ? ROUND : std::u16string_view();
}

enum Kind { FIGURE, CAPITAL, SMALL, OTHER };

Kind kind_of(char16_t code)
{
    const uint16_t letter = U2I(code);
    return ChrIsDigit(letter) ? FIGURE : ChrIsUpper(letter) ? CAPITAL : ChrIsLower(letter) ? SMALL : OTHER;
}

bool has(std::u16string_view text, Kind kind)
{
    return std::ranges::any_of(text, [&](char16_t code) { return kind_of(code) == kind; });
}

// "I10", "O80.1" and "O-02", but neither "I992" nor "O.05".
bool is_code(std::u16string_view text)
{
    constexpr std::u16string_view FIGURES = u"0123456789";
    const bool hasDash = text.size() > 1 && text[1] == u'-';
    const std::u16string_view number = text.substr(hasDash ? 2 : 1);
    const size_t point = std::min(number.find_first_not_of(FIGURES), number.size());
    const bool isWhole =
        point == number.size() || (number[point] == u'.' && has_only(number.substr(point + 1), FIGURES));
    return text[0] != u'l' && isWhole && (hasDash ? point > 0 : point == 2 && number[0] != u'0');
}

// What stands on both sides of it in the line.
struct Word {
    std::u16string text;
    bool beginsSentence, isBehindNumber, isBeforeWord;
};

// Of the pattern of letters and figures.
float cost_of_pattern(std::u16string_view text)
{
    constexpr float NEXT[3][3] = {{0, 1.5f, 2}, {1, 0, 0}, {2.5f, 4, 0}}; // after a figure, a capital, a small letter
    constexpr float SMALL_AMID_CAPITALS = 3, NO_CODE = 4, NO_NUMERAL = 8;
    float cost = 0;
    Kind last = OTHER;
    for (size_t i = 0; i < text.size(); ++i) {
        const Kind kind = kind_of(text[i]);
        if (last != OTHER && kind != OTHER)
            cost += NEXT[last][kind];
        if (i > 1 && kind == SMALL && last == CAPITAL && kind_of(text[i - 2]) == CAPITAL)
            cost += SMALL_AMID_CAPITALS; // "AIfred"
        if (kind != OTHER || !is_any_of(text[i], u".,"))
            last = kind;
    }
    if (is_any_of(text[0], u"IOl") && has(text, FIGURE) && !has(text.substr(1), CAPITAL) &&
        !has(text.substr(1), SMALL) && !is_code(text))
        cost += NO_CODE;
    if (has(text, SMALL) && has_only(text, u"IVXLCDMl") && text != u"Il" && text != u"Ill")
        cost += NO_NUMERAL; // "VIl"
    return cost;
}

// The litre of "2 l", the word I, and a number.
float cost_alone(char16_t sign, const Word &word)
{
    constexpr float SMALL_ALONE = 3, NO_LITRE = 2, PERHAPS_LITRE = 0.5f, TWO_NUMBERS = 1;
    if (!word.isBehindNumber)
        return sign == u'l' ? SMALL_ALONE : 0;
    return sign == u'I' ? (word.isBeforeWord ? PERHAPS_LITRE : NO_LITRE) : sign == u'l' ? 0 : TWO_NUMBERS;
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

    void read_word(ReadLine &line, size_t first, size_t end);
    std::u16string_view choices_for(const Word &word, size_t at) const;
    std::vector<Spelling> spellings_of(const ReadLine &line, size_t first, const Word &read);
    float cost_of(const Word &word) const;
    bool is_listed(std::u16string_view word) const;

    LetterPrints prints_;
    std::vector<std::shared_ptr<const LoadedModel>> models_;
    const ReadLetter *last_ = nullptr; // before the word
};

Lookalikes::Lookalikes(const PageToRead &page, const std::vector<ReadZone> &zones)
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

float Lookalikes::cost_of(const Word &word) const
{
    constexpr float UNLISTED = 3, SMALL_FIRST = 1.5f;
    const std::u16string &text = word.text;
    if (text.size() == 1)
        return cost_alone(text[0], word);
    const bool isName = has(text, FIGURE) || has(text, OTHER)
                            ? std::ranges::count_if(text, [](char16_t c) { return kind_of(c) == SMALL; }) > 2
                            : !is_listed(text);
    return cost_of_pattern(text) + (isName ? UNLISTED : 0) +
           (word.beginsSentence && kind_of(text[0]) == SMALL ? SMALL_FIRST : 0);
}

// What a letter of a word may be; nothing: only what it was read as.
std::u16string_view Lookalikes::choices_for(const Word &word, size_t at) const
{
    const std::u16string &text = word.text;
    const std::u16string_view signs = signs_like(text[at]), letters = STROKES.substr(1);
    const bool isFigure = kind_of(text[at]) == FIGURE;
    if (signs.empty())
        return {};
    if (text.size() == 1)
        return !isFigure || (text[at] == u'1' && word.isBehindNumber) ? signs : std::u16string_view();
    if (has_only(text, u"Il"))
        return letters;
    const auto is_small = [](char16_t code) { return code != u'l' && kind_of(code) == SMALL; };
    if (has(text, FIGURE))
        return isFigure ? (at == 0 ? signs : std::u16string_view())
                        : (std::ranges::any_of(text, is_small) ? std::u16string_view() : signs);
    if (text[at] != (at == 0 ? u'l' : u'I') || at > 1) // of the other two each word has many
        return {};
    std::u16string other = text;
    other[at] = at == 0 ? u'I' : u'l';
    return is_listed(other) || !is_listed(text) ? letters : std::u16string_view();
}

// The one that was read comes first.
std::vector<Lookalikes::Spelling> Lookalikes::spellings_of(const ReadLine &line, size_t first, const Word &read)
{
    std::vector<Spelling> spellings = {{read, 0}};
    for (size_t i = 0; i < read.text.size(); ++i) {
        const std::u16string_view choices = choices_for(read, i);
        if (choices.empty())
            continue;
        const size_t count = spellings.size();
        for (char16_t sign : choices)
            if (sign != read.text[i] && prints_.may_be(line, first + i, sign))
                for (size_t old = 0; old < count; ++old) {
                    spellings.push_back(spellings[old]);
                    spellings.back().word.text[i] = sign;
                }
        for (Spelling &spelling : spellings)
            spelling.cost += prints_.doubt(line, first + i, spelling.word.text[i]);
    }
    for (Spelling &spelling : spellings)
        spelling.cost += cost_of(spelling.word);
    return spellings;
}

// By how much another spelling has to be better.
float least_gain(std::u16string_view read, std::u16string_view other)
{
    constexpr float LETTER = 3, STROKE = 1.5f, TO_FIGURE = 1.5f, FROM_FIGURE = 3; // a false letter in a number is worse
    for (size_t i = 0; i < read.size(); ++i)
        if ((kind_of(read[i]) == FIGURE) != (kind_of(other[i]) == FIGURE))
            return kind_of(read[i]) == FIGURE ? FROM_FIGURE : TO_FIGURE;
    return has_only(read, STROKES) ? STROKE : LETTER;
}

void Lookalikes::read_word(ReadLine &line, size_t first, size_t end)
{
    const auto is_sign = [&](size_t i) { return ChrIsAlNum(line[i].code) == 0; };
    while (first < end && is_sign(first))
        ++first;
    while (first < end && is_sign(end - 1))
        --end;
    Word read{};
    for (size_t i = first; i < end; ++i)
        read.text += I2U(line[i].code);
    if (read.text.find_first_of(u"1Il0O") == read.text.npos || read.text.find_first_of(u"'\u2019") != read.text.npos)
        return;
    read.beginsSentence = !last_ || is_any_of(I2U(last_->code), u".!?");
    read.isBehindNumber = first > 0 && is_figure(line[first - 1]) &&
                          line[first].box.left - line[first - 1].box.right < line[first].box.height();
    read.isBeforeWord = end < line.size() && !is_sign(end);
    const std::vector<Spelling> spellings = spellings_of(line, first, read);
    const Spelling &best = *std::ranges::min_element(spellings, {}, &Spelling::cost);
    if (best.word.text != read.text && best.cost + least_gain(read.text, best.word.text) <= spellings.front().cost)
        for (size_t i = first; i < end; ++i)
            line[i].code = U2I(best.word.text[i - first]);
}

void Lookalikes::read(ReadZone &zone)
{
    last_ = nullptr;
    for (ReadLine &line : zone.lines)
        for (size_t first = 0, end; first < line.size(); first = end) {
            for (end = first + 1; end < line.size() && !line[end].startsWord;)
                ++end;
            read_word(line, first, end);
            last_ = &line[end - 1];
        }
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
