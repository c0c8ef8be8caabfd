#include "readers/listed_words.h"

#include <algorithm>
#include <string_view>

#include "chr.h"

namespace reading {
namespace {

constexpr size_t SHORTEST = 4; // letters; shorter words are names and abbreviations as often

// Letters that touch look like one, and one letter sometimes like two.
struct Touching {
    char32_t one;
    std::u32string_view two;
};
constexpr Touching TOUCHING[] = {{U'm', U"rn"}, {U'm', U"nt"}, {U'm', U"tu"}, {U'm', U"in"},
                                 {U'k', U"lt"}, {U'h', U"li"}, {U'b', U"fi"}};

// The least that the network must give to a letter in the place of another, also in a long word, which is seldom one letter away
// from another by chance, to one that looks the same, to a letter in the place of two, and to two in the place of one, of which it
// sees next to nothing.
constexpr float OTHER = 0.02f, OTHER_IN_LONG = 0.003f, SAME = 0.0005f, JOINED = 0.001f, PARTED = 0.00001f;
constexpr float BEYOND_DOUBT = 0.999f; // what is read so is right, be it a name or a rare word that no list has
constexpr size_t LONG = 7;             // letters

KnownAs known_as(const Model &model, std::span<const int> word)
{
    std::vector<WordPlace> places = model.words.start(), next;
    WordLists::Step step;
    for (int sign : word) {
        next.clear();
        step = model.words.follow(places, sign, model.signs[size_t(sign)].isDigit, next);
        if (step.known == KnownAs::NOTHING)
            return step.known;
        std::swap(places, next);
    }
    return step.mayEnd ? step.known : KnownAs::NOTHING;
}

bool is_listed(const Model &model, std::span<const int> word) { return known_as(model, word) == KnownAs::WORD; }

// 0 when the sign is none.
char16_t letter_of(const Sign &sign)
{
    const bool single = sign.text.size() == 1 && sign.text[0] <= 0xFFFF;
    return single && ChrUIsAlpha(char16_t(sign.text[0])) ? char16_t(sign.text[0]) : u'\0';
}

bool is_stroke(char16_t letter) { return letter == u'I' || letter == u'l'; }

// The bar of an e fades in a black-and-white scan, and in many fonts an I and an l are one stroke.
bool may_look_the_same(char16_t letter, char16_t other)
{
    return (letter == u'c' && other == u'e') || (is_stroke(letter) && is_stroke(other));
}

// A c closes in a dark scan, and a slanted J has the top of an F. Short names are often one such letter away from another word:
// "Loeke" and "Wiek".
bool may_have_changed(char16_t letter, char16_t other, bool inLong)
{
    return (letter == u'e' && other == u'c' && inLong) || (letter == u'F' && other == u'J');
}

// Accents are seen better than the lists know them: "Crème" is not there, "Creme" is. A capital is told from a small letter by
// its size, but not an I from an l: "ldap" comes out as "Idap". Behind other letters an I may be a word of its own.
bool may_be_taken_for(char16_t letter, char16_t other, bool isFirst)
{
    return uint8_t(U2I(letter)) != uint8_t(U2I(other)) &&
           (!ChrUIsUpper(letter) == !ChrUIsUpper(other) || (isFirst && is_stroke(letter) && is_stroke(other)));
}

// For each sign that may be read and is a single code, the most that any step of the read one gives it.
std::vector<float> likelihoods_of(const Model &model, const Likelihoods &seen, const std::vector<bool> &allowed,
                                  const ReadSign &read)
{
    std::vector<float> most(model.signs.size());
    for (int code = 0; code < std::min(model.codes->count(), seen.codes); ++code) {
        const int sign = code == model.noCode ? Codes::NO_SIGN : model.codes->sign_of({&code, 1});
        if (sign == Codes::NO_SIGN || (!allowed.empty() && !allowed[size_t(sign)]))
            continue;
        for (int step = read.from; step < read.to; ++step)
            most[size_t(sign)] = std::max(most[size_t(sign)], seen.values[size_t(step * seen.codes + code)]);
    }
    return most;
}

// Signs in the place of others.
struct Change {
    size_t place = 0, taken = 0;
    std::vector<int> given;

    template <class Element>
    void make(std::vector<Element> &word, const std::vector<Element> &signs) const
    {
        const auto first = word.begin() + long(place);
        word.insert(word.erase(first, first + long(taken)), signs.begin(), signs.end());
    }
};

// Looks for the likeliest change that makes a word a listed one.
class Search {
public:
    Search(const Model &model, const Likelihoods &seen, const std::vector<bool> &allowed,
           std::span<const ReadSign> read)
        : model_(model)
    {
        size_t letters = 0;
        for (const ReadSign &sign : read) {
            letters += letter_of(model.signs[size_t(sign.sign)]) != 0;
            word_.push_back(sign.sign);
            likelihoods_.push_back(likelihoods_of(model, seen, allowed, sign));
        }
        isLong_ = letters >= LONG;
    }

    Change best()
    {
        for (size_t place = 0; place < word_.size(); ++place) {
            try_letters(place);
            try_ligature(place);
            for (const Touching &touching : TOUCHING)
                try_touching(place, touching);
        }
        return std::move(best_);
    }

private:
    void try_letters(size_t place)
    {
        const char16_t own = letter_of(model_.signs[size_t(word_[place])]);
        for (size_t sign = 0; own && sign < model_.signs.size(); ++sign)
            if (const float likelihood = likelihoods_[place][sign]; likelihood >= SAME)
                if (const char16_t other = letter_of(model_.signs[sign]);
                    other && may_be_taken_for(own, other, place == 0))
                    offer({place, 1, {int(sign)}}, likelihood / least_for(place, own, other));
    }

    // What the network must give to another letter than its own.
    float least_for(size_t place, char16_t own, char16_t other) const
    {
        if (may_look_the_same(own, other))
            return SAME;
        if (likelihoods_[place][size_t(word_[place])] >= BEYOND_DOUBT)
            return OTHER;
        return may_have_changed(own, other, isLong_) ? SAME : isLong_ ? OTHER_IN_LONG : OTHER;
    }

    // "ffi" and "ffl" are narrow as one piece of type, and read as "fi" and "fl".
    void try_ligature(size_t place)
    {
        const int f = sign_of(U'f');
        std::u32string text;
        for (size_t i = place; i < word_.size() && text.size() < 2; ++i)
            text += model_.signs[size_t(word_[i])].text;
        if (f != Model::SPACE && (text.starts_with(U"fi") || text.starts_with(U"fl")))
            offer({place, 1, {f, word_[place]}}, 1);
    }

    void try_touching(size_t place, const Touching &touching)
    {
        const int one = sign_of(touching.one), first = sign_of(touching.two[0]), second = sign_of(touching.two[1]);
        const auto likelihood = [&](size_t at, int sign) { return likelihoods_[at][size_t(sign)]; };
        if (word_[place] == one)
            offer({place, 1, {first, second}}, std::min(likelihood(place, first), likelihood(place, second)) / PARTED);
        else if (word_[place] == first && place + 1 < word_.size() && word_[place + 1] == second)
            offer({place, 2, {one}}, std::max(likelihood(place, one), likelihood(place + 1, one)) / JOINED);
    }

    // The space, which is in no word, for a letter that the model does not know.
    int sign_of(char32_t letter) const
    {
        const auto sign = std::find_if(model_.signs.begin(), model_.signs.end(), [&](const Sign &other) {
            return other.text.size() == 1 && other.text[0] == letter;
        });
        return sign == model_.signs.end() ? Model::SPACE : int(sign - model_.signs.begin());
    }

    // likelihood: against what is enough.
    void offer(Change change, float likelihood)
    {
        if (likelihood < 1 || likelihood <= likelihood_)
            return;
        std::vector<int> other = word_;
        change.make(other, change.given);
        if (!is_listed(model_, other))
            return;
        best_ = std::move(change);
        likelihood_ = likelihood;
    }

    const Model &model_;
    std::vector<int> word_;
    std::vector<std::vector<float>> likelihoods_; // of all signs, at each place
    bool isLong_;
    Change best_;
    float likelihood_ = 0;
};

// Two signs share the steps of one.
std::vector<ReadSign> signs_given(const Change &change, std::span<const ReadSign> taken)
{
    const int from = taken.front().from, to = taken.back().to, count = int(change.given.size());
    std::vector<ReadSign> signs;
    for (int i = 0; i < count; ++i) {
        signs.push_back(taken.front());
        signs.back().sign = change.given[size_t(i)];
        signs.back().certainty = std::min(taken.front().certainty, taken.back().certainty);
        signs.back().from = from + (to - from) * i / count;
        signs.back().to = from + (to - from) * (i + 1) / count;
        signs.back().seen = from + (taken.back().seen - from) * (i + 1) / count;
        signs.back().afterSpace &= i == 0;
    }
    return signs;
}

// "C ontrol": some fonts have narrow capitals with room behind them. The lists have "V době" and "X server".
bool joins_capital(const Model &model, std::span<const ReadSign> signs, size_t first, std::vector<int> word)
{
    if (first == 0 || (first > 1 && !signs[first - 1].afterSpace) ||
        !ChrUIsUpper(letter_of(model.signs[size_t(signs[first - 1].sign)])))
        return false;
    word.insert(word.begin(), signs[first - 1].sign);
    return is_listed(model, word);
}

} // namespace

KnownAs known_as(const Model &model, std::u32string_view word)
{
    std::vector<int> signs;
    for (char32_t letter : word) {
        const auto sign = std::ranges::find(model.signs, std::u32string_view(&letter, 1), &Sign::text);
        if (sign == model.signs.end())
            return KnownAs::NOTHING;
        signs.push_back(int(sign - model.signs.begin()));
    }
    return known_as(model, signs);
}

void prefer_listed_words(const Model &model, const Likelihoods &read, const std::vector<bool> &allowed,
                         std::vector<ReadSign> &signs)
{
    for (size_t first = 0, last; first < signs.size(); first = last) {
        std::vector<int> word;
        size_t letters = 0;
        for (last = first; last < signs.size() && (last == first || !signs[last].afterSpace); ++last) {
            word.push_back(signs[last].sign);
            letters += letter_of(model.signs[size_t(word.back())]) != 0;
        }
        if (letters < SHORTEST || is_listed(model, word))
            continue;
        if (joins_capital(model, signs, first, word)) {
            signs[first].afterSpace = false;
            continue;
        }
        Change change = Search(model, read, allowed, {signs.data() + first, last - first}).best();
        if (change.given.empty())
            continue;
        change.place += first;
        change.make(signs, signs_given(change, {signs.data() + change.place, change.taken}));
        last += change.given.size() - change.taken;
        for (size_t i = first; i < last; ++i)
            signs[i].known = true;
    }
}

void find_joined_words(const Model &model, std::vector<ReadSign> &signs)
{
    constexpr size_t SHORT = 8; // letters
    for (size_t first = 0, last; first < signs.size(); first = last) {
        std::vector<int> word;
        for (last = first; last < signs.size() && (last == first || !signs[last].afterSpace); ++last)
            word.push_back(signs[last].sign);
        const size_t size = signs[first].known ? 0 : word.size();
        const auto is_word = [&](size_t from, size_t to) {
            return is_listed(model, std::span(word).subspan(from, to - from));
        };
        const auto are_three = [&](size_t second, size_t third) { // short names have syllables that are words, too
            return size > SHORT && second > 1 && third - second > 1 && size - third > 1 && is_word(second, third);
        };
        for (size_t i = 1; i < size; ++i)
            for (size_t j = is_word(0, i) ? i : size; j < size; ++j)
                if ((j == i || are_three(i, j)) && is_word(j, size))
                    signs[first + i].mayStartWord = signs[first + j].mayStartWord = true;
    }
}

} // namespace reading
