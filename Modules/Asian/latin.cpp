#include "latin.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <string_view>

namespace asian {
namespace {

using reading::Character;
using reading::CharacterLine;
using Part = std::span<const Character>;

constexpr char32_t UNREAD = 0; // ink without a sign

bool is_letter(const Character &sign)
{
    return (sign.code >= U'A' && sign.code <= U'Z') || (sign.code >= U'a' && sign.code <= U'z');
}

bool is_any_of(const Character &sign, std::u32string_view codes) { return codes.find(sign.code) != codes.npos; }

// Mean of the doubts as logarithms: one letter that the model is not sure of makes no other word.
float doubt(Part part)
{
    constexpr float SUREST = 99.6f; // per cent
    float sum = 0;
    for (const Character &sign : part)
        sum += std::log(100 - std::min(sign.confidence, SUREST));
    return part.empty() ? 0 : sum / float(part.size());
}

CharacterLine with_unread_ink(const CharacterLine &line, const SignPlaces &places)
{
    constexpr float WITHIN = 1, AT_END = 0.6f; // syllables: a letter between two spaces, or alone
    CharacterLine result;
    const auto add = [&](Gap left, Gap right) {
        if (places.has_ink_between(left, right))
            result.push_back(
                {.code = UNREAD, .rough = {left.to, 0, right.from, 1}, .startsWord = true, .seen = right.from});
    };
    for (size_t i = 0; i < line.size(); ++i) {
        const int before = i > 0 ? line[i - 1].seen : 0;
        const float room = float(line[i].seen - before) / places.pitch() - 1;
        if (is_syllable(line[i]) && (i > 0 ? is_syllable(line[i - 1]) && room > WITHIN : room > AT_END))
            add(i > 0 ? places.end_of(line[i - 1]) : places.start_of_line(), places.start_of(line, i));
        result.push_back(line[i]);
    }
    if (is_syllable(line.back()) && float(places.end_of_line().to - line.back().seen) > AT_END * places.pitch())
        add(places.end_of(line.back()), places.end_of_line());
    return result;
}

class LatinWords {
public:
    LatinWords(const CharacterLine &line, const SignPlaces &places, const ReadLetters &read)
        : line_(with_unread_ink(line, places)), places_(places), read_(read)
    {
    }
    CharacterLine put_in();

private:
    struct Reading {
        CharacterLine signs;
        float doubt = 0; // of all its width, in syllables
        bool isLatin = false;
    };

    Part part(size_t first, size_t last) const { return {line_.data() + first, last - first}; }
    Gap before(size_t i) const { return i == 0 ? places_.start_of_line() : places_.end_of(line_[i - 1]); }
    Gap behind(size_t i) const { return i == line_.size() ? places_.end_of_line() : places_.start_of(line_, i); }
    float width(size_t first, size_t last) const;

    Reading as_given(size_t first, size_t last) const;
    Reading as_latin(size_t first, size_t last) const;
    Reading best_of(size_t first, size_t last) const;
    CharacterLine letters_between(Gap left, Gap right) const;
    bool are_letters(Part letters, Part given) const;

    const CharacterLine line_;
    const SignPlaces &places_;
    const ReadLetters &read_;
};

float LatinWords::width(size_t first, size_t last) const
{
    constexpr float LEAST = 0.1f;
    return std::max(LEAST, float(behind(last).from - before(first).to) / places_.pitch());
}

LatinWords::Reading LatinWords::as_given(size_t first, size_t last) const
{
    constexpr float BLIND = 0.4f; // a model that knows no letters is sure of figures
    const Part given = part(first, last);
    const float each = doubt(given) + (is_syllable(given.front()) ? 0 : BLIND);
    return {{given.begin(), given.end()}, each * width(first, last), false};
}

CharacterLine LatinWords::letters_between(Gap left, Gap right) const
{
    constexpr int PAPER = 4; // pixels beside the letters
    CharacterLine letters = read_(std::max(left.from, left.to - PAPER), std::min(right.to, right.from + PAPER));
    for (size_t i = 0; i < letters.size(); ++i) {
        letters[i].startsWord = i == 0 || (letters[i].startsWord && places_.has_space_at(letters[i].rough.left));
        if (i > 0 && !letters[i].startsWord && is_any_of(letters[i - 1], U"\u2013\u2014"))
            letters[i - 1].code = U'-';
    }
    return letters;
}

// What looked like a syllable has to be a letter: a "로" is no "=".
bool LatinWords::are_letters(Part letters, Part given) const
{
    const auto was_syllable = [&](const Character &letter) {
        return std::ranges::any_of(given, [&](const Character &sign) {
            return is_syllable(sign) && letter.seen <= sign.seen &&
                   float(letter.seen) > float(sign.seen) - places_.pitch();
        });
    };
    return std::ranges::any_of(letters, [](const Character &l) { return is_letter(l) || l.code == U'%'; }) &&
           std::ranges::all_of(letters, [&](const Character &l) { return is_letter(l) || !was_syllable(l); });
}

// As it was given where there are no letters, or doubtful ones. Stops behind a syllable end its sentence.
LatinWords::Reading LatinWords::as_latin(size_t first, size_t last) const
{
    constexpr float CHANGE = 1; // doubt of a syllable that is none
    size_t start = first;
    while (first > 0 && start < last && is_any_of(line_[start], U".,:;!?)"))
        ++start;
    Reading given = as_given(first, last);
    if (start == last)
        return given;
    CharacterLine letters = letters_between(before(start), behind(last));
    const auto changed = std::ranges::count_if(part(first, last), is_syllable);
    const float found = doubt(letters) * width(first, last) + CHANGE * float(changed);
    if (found > given.doubt || !are_letters(letters, part(start, last)))
        return given;
    letters.front().startsWord = start == 0 || places_.is_space(before(start));
    letters.insert(letters.begin(), line_.begin() + long(first), line_.begin() + long(start));
    return {std::move(letters), found, true};
}

// Which doubtful syllables are letters is what leaves the least doubt.
LatinWords::Reading LatinWords::best_of(size_t first, size_t last) const
{
    constexpr size_t MOST = 5;          // parts of a word
    std::vector<size_t> borders{first}; // a syllable is a part, and all signs between two of them are one
    for (size_t i = first + 1; i < last; ++i)
        if (is_syllable(line_[i]) || is_syllable(line_[i - 1]))
            borders.push_back(i);
    borders.push_back(last);
    std::vector<Reading> best(borders.size());
    for (size_t end = 1; end < borders.size(); ++end)
        for (size_t start = end; start-- > 0 && end - start <= MOST;) {
            const size_t from = borders[start], to = borders[end];
            const bool isOnePart = end - start == 1;
            if (!isOnePart && std::ranges::all_of(part(from, to), is_syllable))
                continue;
            Reading next = isOnePart && is_syllable(line_[from]) ? as_given(from, to) : as_latin(from, to);
            next.doubt += best[start].doubt;
            if (!isOnePart && (!next.isLatin || next.doubt >= best[end].doubt))
                continue;
            if (best[start].isLatin && is_syllable(line_[from]))
                next.signs.front().startsWord = places_.is_space(behind(from));
            next.signs.insert(next.signs.begin(), best[start].signs.begin(), best[start].signs.end());
            best[end] = std::move(next);
        }
    return best.back();
}

CharacterLine LatinWords::put_in()
{
    CharacterLine result;
    bool isBehindLatin = false;
    for (size_t first = 0, last; first < line_.size(); first = last) {
        const bool isSure = is_sure_syllable(line_[first]);
        for (last = first + 1; last < line_.size() && is_sure_syllable(line_[last]) == isSure;)
            ++last;
        const Reading next = isSure ? as_given(first, last) : best_of(first, last);
        const size_t start = result.size();
        result.insert(result.end(), next.signs.begin(), next.signs.end());
        if (isBehindLatin)
            result[start].startsWord = places_.is_space(behind(first));
        isBehindLatin = next.isLatin;
    }
    std::erase_if(result, [](const Character &sign) { return sign.code == UNREAD; });
    return result;
}

} // namespace

void put_in_latin(CharacterLine &line, const SignPlaces &places, const ReadLetters &read)
{
    if (!line.empty())
        line = LatinWords(line, places, read).put_in();
}

} // namespace asian
