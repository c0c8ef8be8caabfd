#include "readers/several_languages.h"

#include <algorithm>
#include <map>
#include <span>

#include "chr.h"
#include "readers/languages.h"
#include "readers/two_scripts.h"

namespace reading {
namespace {

using Word = std::span<const Character>;

std::vector<Word> words_of(const CharacterLine &line)
{
    std::vector<Word> words;
    for (size_t first = 0, last; first < line.size(); first = last) {
        for (last = first + 1; last < line.size() && !line[last].startsWord;)
            ++last;
        words.emplace_back(line.data() + first, last - first);
    }
    return words;
}

// That of its worst letter.
float confidence(Word word)
{
    return std::min_element(word.begin(), word.end(),
                            [](const Character &a, const Character &b) { return a.confidence < b.confidence; })
        ->confidence;
}

Box box_of(Word word)
{
    Box box;
    for (const Character &character : word)
        box.add(character.rough);
    return box;
}

// The letter without its accent.
uint8_t plain(const Character &character) { return uint8_t(U2I(char16_t(character.code))); }

bool differ_in_accents_only(Word a, Word b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](const Character &x, const Character &y) { return plain(x) == plain(y); });
}

constexpr float SURE = 97; // of the letters below, every other one is wrong
constexpr float LOST = 90;

bool is_doubtful(Word word) { return confidence(word) < SURE; }

// Words of another script are read without much doubt, in letters that look alike.
bool may_be_better_elsewhere(Word word)
{
    constexpr float SURE_OF_SCRIPT = 99.1f;
    return confidence(word) < (has_other_script(word) ? SURE_OF_SCRIPT : SURE);
}

bool has_doubts(const std::vector<CharacterLine> &lines)
{
    return std::any_of(lines.begin(), lines.end(), [](const CharacterLine &line) {
        const std::vector<Word> words = words_of(line);
        return std::any_of(words.begin(), words.end(), may_be_better_elsewhere);
    });
}

// The word in the same place; none where the other language parts the line in another way.
Word same_word(Word word, const std::vector<CharacterLine> &lines)
{
    const Box box = box_of(word);
    const int tolerance = box.height() / 2;
    for (const CharacterLine &line : lines)
        for (Word other : words_of(line)) {
            const Box place = box_of(other);
            if (std::abs(place.left - box.left) < tolerance && std::abs(place.right - box.right) < tolerance &&
                2 * overlap(place.top, place.bottom, box.top, box.bottom) > box.height())
                return other;
        }
    return {};
}

// A letter of another script is none: many look alike.
bool has_accent(const Character &letter)
{
    constexpr char32_t LAST_ASCII = 0x7F, LAST_LATIN = 0x24F;
    return letter.code > LAST_ASCII && letter.code <= LAST_LATIN && ChrIsAlpha(U2I(char16_t(letter.code)));
}

// A language that lacks a letter takes it for another, often without doubt; one that surely sees it is right.
bool sees_more(Word other, Word word)
{
    return !is_doubtful(other) && std::any_of(other.begin(), other.end(), has_accent) &&
           std::none_of(word.begin(), word.end(), has_accent);
}

// A language that lacks a letter reads it without its accent, and is in doubt.
void add_accents(std::span<Character> word, Word other)
{
    for (size_t i = 0; i < word.size(); ++i)
        if (!has_accent(word[i]) && has_accent(other[i]) && other[i].confidence > word[i].confidence)
            word[i].code = other[i].code;
}

bool is_amount(Word line)
{
    return std::none_of(line.begin(), line.end(), [](const Character &c) { return ChrIsAlpha(U2I(char16_t(c.code))); });
}

// All languages know digits, but some read them badly when they stand alone.
bool is_better(Word other, Word line)
{
    return is_amount(other) ? confidence(other) > confidence(line)
                            : confidence(line) < LOST && !is_doubtful(other) && !has_other_script(line);
}

// Null where the other language read nothing.
const CharacterLine *same_line(Word line, const std::vector<CharacterLine> &others)
{
    const Box box = box_of(line);
    for (const CharacterLine &other : others) {
        const Box place = box_of(other);
        if (2 * overlap(place.top, place.bottom, box.top, box.bottom) > box.height() &&
            2 * overlap(place.left, place.right, box.left, box.right) > box.width())
            return &other;
    }
    return nullptr;
}

// Words that the other language reads better, and lines, such as prices, that are lost on the first one.
void improve(std::vector<CharacterLine> &lines, const std::vector<CharacterLine> &others)
{
    for (CharacterLine &line : lines) {
        const CharacterLine *other = same_line(line, others);
        if (other && is_better(*other, line)) {
            line = *other;
            continue;
        }
        if (other)
            choose_scripts(line, *other);
        CharacterLine result;
        for (Word word : words_of(line)) {
            const Word other = has_other_script(word) ? Word() : same_word(word, others);
            const bool sameLetters = differ_in_accents_only(word, other);
            const bool better = !other.empty() && !sameLetters && !has_other_script(other) &&
                                (sees_more(other, word) || (confidence(word) < LOST && !is_doubtful(other)));
            const size_t start = result.size();
            result.insert(result.end(), better ? other.begin() : word.begin(), better ? other.end() : word.end());
            result[start].startsWord = word.front().startsWord;
            if (sameLetters)
                add_accents({result.data() + start, word.size()}, other);
        }
        line = std::move(result);
    }
}

bool has_figure(Word word)
{
    return std::ranges::any_of(word, [](const Character &c) { return ChrIsDigit(U2I(char16_t(c.code))); });
}

bool has_figures(const std::vector<CharacterLine> &lines) { return std::ranges::any_of(lines, has_figure); }

// Behind an amount a lone sign, such as "€", belongs to it.
std::vector<Word> amounts_of(const CharacterLine &line)
{
    std::vector<Word> amounts;
    for (Word word : words_of(line))
        if (is_amount(word) && has_figure(word))
            amounts.push_back(word);
        else if (is_amount(word) && !amounts.empty() && amounts.back().data() + amounts.back().size() == word.data())
            amounts.back() = {amounts.back().data(), amounts.back().size() + word.size()};
    return amounts;
}

// "2,40 €" for "2 40 ε": whole words, as the two models see the letters in other places.
void take_amounts(CharacterLine &line, const CharacterLine &other)
{
    constexpr long MOST_LETTERS = 1; // that a currency is taken for
    for (Word amount : amounts_of(other)) {
        const Box box = box_of(amount);
        const std::vector<Word> words = words_of(line);
        const auto is_inside = [&](Word word) {
            const Box place = box_of(word);
            return 2 * overlap(place.left, place.right, box.left, box.right) > place.width();
        };
        const auto first = std::ranges::find_if(words, is_inside),
                   last = std::find_if_not(first, words.end(), is_inside);
        if (first == words.end() || is_doubtful(amount))
            continue;
        const long from = first->data() - line.data(),
                   to = last == words.end() ? long(line.size()) : last->data() - line.data();
        const Word read(line.data() + from, size_t(to - from));
        const auto letters =
            std::ranges::count_if(read, [](const Character &c) { return ChrIsAlpha(U2I(char16_t(c.code))); });
        if (!has_figure(read) || letters > MOST_LETTERS)
            continue;
        const bool startsWord = read.front().startsWord;
        const auto put = line.insert(line.erase(line.begin() + from, line.begin() + to), amount.begin(), amount.end());
        put->startsWord = startsWord;
    }
}

// A text in another language than the rest of the page: nearly all of its words are read with less doubt by that one. A few
// words prove nothing.
bool is_home_of(const std::vector<CharacterLine> &others, const std::vector<CharacterLine> &lines)
{
    constexpr int FEW = 3;
    int better = 0, worse = 0;
    for (const CharacterLine &line : lines)
        for (Word word : words_of(line)) {
            const Word other = same_word(word, others);
            better += !other.empty() && confidence(other) > confidence(word);
            worse += other.empty() || confidence(other) < confidence(word);
        }
    return better > FEW + 2 * worse;
}

constexpr const char *FIGURES = "eng"; // the model that reads them best

class SeveralLanguages : public Reader {
public:
    explicit SeveralLanguages(const MakeReader &make) : make_(make) {}
    bool start(const std::string &languages) override;
    // The first language does: what it lacks is read rightly only where another one was surer.
    bool knows(char32_t character) const override { return readers_.at(first_)->knows(character); }
    std::vector<CharacterLine> read(const Picture &picture, const ReadingMode &mode, const StopTest &stop) override
    {
        const Picture *const one[] = {&picture};
        return read_all(one, mode, stop).front();
    }
    std::vector<std::vector<CharacterLine>> read_all(std::span<const Picture *const> pictures, const ReadingMode &mode,
                                                     const StopTest &stop) override;

private:
    bool add(const std::string &name);
    // The Greek model reads every fifth number wrong, and knows no currency.
    bool needs_help_with_amounts(const std::string &name) const
    {
        return !readers_.at(name)->knows(U'$') && has_model(FIGURES);
    }

    const MakeReader make_;
    std::map<std::string, std::unique_ptr<Reader>> readers_; // by language
    std::string first_;
};

bool SeveralLanguages::add(const std::string &name)
{
    if (readers_.contains(name))
        return true;
    auto reader = make_();
    if (!reader->start(name))
        return false;
    readers_[name] = std::move(reader);
    return true;
}

bool SeveralLanguages::start(const std::string &languages)
{
    std::vector<std::string> names = single_models(languages);
    if (!add(names.front()))
        return false;
    first_ = names.front();
    if (needs_help_with_amounts(names.front()))
        names.emplace_back(FIGURES);
    if (std::all_of(names.begin(), names.end(), [&](const std::string &name) { return readers_.contains(name); }))
        return true;
    std::erase_if(readers_, [&](const auto &reader) {
        return std::find(names.begin(), names.end(), reader.first) == names.end();
    });
    return std::ranges::all_of(names, [&](const std::string &name) { return add(name); });
}

std::vector<std::vector<CharacterLine>> SeveralLanguages::read_all(std::span<const Picture *const> pictures,
                                                                   const ReadingMode &mode, const StopTest &stop)
{
    if (!start(mode.languages))
        throw NoModel{};
    const std::vector<std::string> names = single_models(mode.languages);
    const bool needsHelp = needs_help_with_amounts(names.front());
    ReadingMode own = mode;
    own.languages = names.front();
    std::vector<std::vector<CharacterLine>> all = readers_[own.languages]->read_all(pictures, own, stop);
    for (size_t i = 0; i < pictures.size(); ++i) {
        std::vector<CharacterLine> &lines = all[i];
        for (size_t next = 1; next < names.size() && (lines.empty() || has_doubts(lines)); ++next) {
            own.languages = names[next];
            std::vector<CharacterLine> others = readers_[own.languages]->read(*pictures[i], own, stop);
            if (lines.empty() || is_home_of(others, lines))
                std::swap(others, lines);
            improve(lines, others);
        }
        if (needsHelp && has_figures(lines)) {
            own.languages = FIGURES;
            const std::vector<CharacterLine> others = readers_[own.languages]->read(*pictures[i], own, stop);
            for (CharacterLine &line : lines)
                if (const CharacterLine *other = same_line(line, others))
                    take_amounts(line, *other);
        }
    }
    return all;
}

} // namespace

std::unique_ptr<Reader> reader_of_several_languages(const MakeReader &make)
{
    return std::make_unique<SeveralLanguages>(make);
}

} // namespace reading
