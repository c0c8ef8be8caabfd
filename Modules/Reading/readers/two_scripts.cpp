// To a model the letters of another script are look-alikes, mostly doubtful ones: "Lenovo" is "Гепоуо" to the Russian one. What
// looks alike in both scripts, as "HP" and "на" do, goes by the words around it and by its kind.
#include "readers/two_scripts.h"

#include <algorithm>
#include <cmath>
#include <deque>

#include "chr.h"
#include "readers/alike_letters.h"
#include "readers/known_letters.h"

namespace reading {
namespace {

using Part = std::span<const Character>;

// What both readings have between the same two gaps.
struct Place {
    Part own, other;
};

bool is_letter(const Character &character) { return ChrIsAlpha(U2I(char16_t(character.code))); }
bool is_small(const Character &character) { return ChrIsLower(U2I(char16_t(character.code))); }
bool has_letters(Part part) { return std::ranges::any_of(part, is_letter); }
bool is_latin(Part part) { return has_letters(part) && !has_other_script(part); }

// Where a word begins, or the second part of "USB-кабель"; the last one is the line's end.
std::vector<size_t> starts_of(const CharacterLine &line)
{
    std::vector<size_t> starts;
    for (size_t i = 1; i < line.size(); ++i)
        if (line[i].startsWord || (line[i - 1].code == U'-' && is_small(line[i])))
            starts.push_back(i);
    starts.push_back(line.size());
    return starts;
}

std::vector<Place> common_places(const CharacterLine &line, const CharacterLine &other)
{
    const int near = line.front().rough.height() / 2;
    const std::vector<size_t> own = starts_of(line), theirs = starts_of(other);
    std::vector<Place> places;
    size_t first = 0, otherFirst = 0;
    const auto add = [&](size_t end, size_t otherEnd) {
        places.push_back({{line.data() + first, end - first}, {other.data() + otherFirst, otherEnd - otherFirst}});
        first = end;
        otherFirst = otherEnd;
    };
    for (size_t i = 0, j = 0; i + 1 < own.size() && j + 1 < theirs.size();) {
        const int apart = line[own[i]].rough.left - other[theirs[j]].rough.left;
        if (std::abs(apart) < near)
            add(own[i], theirs[j]);
        i += apart < near;
        j += apart > -near;
    }
    add(line.size(), other.size());
    return places;
}

// Both readings have a word there, or both none, and in the same script.
bool tells_nothing(const Place &place)
{
    return has_letters(place.own) == has_letters(place.other) &&
           has_other_script(place.own) == has_other_script(place.other);
}

// Mean of the letters' doubts as logarithms: a single accent that a model is not sure of makes no other script.
float doubt(Part part)
{
    constexpr float SUREST = 99.6f;
    float sum = 0;
    for (const Character &character : part)
        sum += std::log(100 - std::min(character.confidence, SUREST));
    return sum / float(part.size());
}

// Latin for those who see no other words.
bool is_latin(const Place &place)
{
    return !tells_nothing(place) && is_latin(doubt(place.own) < doubt(place.other) ? place.own : place.other);
}

TwoScripts scripts_of(const Place &place)
{
    return is_latin(place.own) ? TwoScripts{place.own, place.other} : TwoScripts{place.other, place.own};
}

bool is_capital(const Place &place)
{
    return std::ranges::none_of(place.own, is_small) && std::ranges::none_of(place.other, is_small);
}

// The first part of a name, as in "HP LaserJet".
bool is_before_latin_name(std::span<const Place> places, size_t at)
{
    constexpr std::ptrdiff_t FEW = 2; // letters
    if (at + 1 == places.size())
        return false;
    const Place &next = places[at + 1];
    return is_latin(next) && std::ranges::any_of(next.other, is_small) &&
           std::ranges::count_if(next.other, is_letter) > FEW && !looks_alike(scripts_of(next));
}

// Letters before a number, as "X5" and "HX-200". Forms and small devices have one or two figures: "КС-2", "РТ-40".
bool is_code(Part part)
{
    constexpr std::ptrdiff_t FEW = 2; // figures
    const bool hasHyphen = std::ranges::any_of(part, [](const Character &c) { return c.code == U'-'; });
    const auto figures = std::ranges::count_if(part, is_digit, &Character::code);
    return figures > 0 && is_letter(part.front()) && !(hasHyphen && figures <= FEW);
}

// "HX-200", but not "КТ-315": few abbreviations of other scripts have an X.
bool is_latin_code(Part latin)
{
    const auto has = [&](char32_t code) {
        return std::ranges::any_of(latin, [=](const Character &c) { return c.code == code; });
    };
    return is_code(latin) && (has(U'X') || !has(U'-'));
}

// Capitals, and words as "το", that are the same ink in both scripts: how sure a model is of them tells nothing.
bool is_same_ink(const Place &place)
{
    constexpr std::ptrdiff_t FEW = 2; // letters
    return is_latin(place.own) != is_latin(place.other) && looks_alike(scripts_of(place)) &&
           (is_capital(place) || std::ranges::count_if(place.own, is_letter) <= FEW);
}

// Letters that both scripts have may be read better by the model of the wrong one: "NOK" is "ΝΟΚ" where the Greek model reads "ΝΟΙ".
// What `place` is given then lies in `kept`.
void read_shared_letters(Place &place, std::deque<CharacterLine> &kept)
{
    const TwoScripts word = scripts_of(place);
    if (!has_other_script(word.other) || !is_latin(word.latin) || !is_capital(place) || looks_alike(word) ||
        own_letter(word) != OwnLetter::NONE || doubt(word.latin) >= doubt(word.other))
        return;
    CharacterLine shared = in_other_script(word);
    if (!shared.empty())
        (is_latin(place.own) ? place.other : place.own) = kept.emplace_back(std::move(shared));
}

// What speaks against the Latin reading, or for it when below 0.
constexpr float OF_LATIN_NAMES = -0.6f, OF_ANY_WORD = 0.1f;

// Names, units and part numbers are Latin, as "HP LaserJet", "32 MB" and "X5"; the abbreviations of a text are not, nor its forms
// and short words: "СНТ", "КС-2".
float doubt_in_same_ink(std::span<const Place> places, size_t at)
{
    constexpr float SHORT = 0.2f; // between two Latin words it is one
    const Part latin = scripts_of(places[at]).latin;
    if (!is_capital(places[at]))
        return SHORT;
    if (is_latin_code(latin))
        return OF_LATIN_NAMES;
    if (std::ranges::count_if(latin, is_letter) < 2)
        return SHORT;
    const bool isUnit = at > 0 && is_digit(places[at - 1].own.back().code) && is_latin_unit(latin);
    return isUnit || is_latin_name(latin) || is_before_latin_name(places, at) ? OF_LATIN_NAMES : OF_ANY_WORD;
}

float doubt_in_latin(std::span<const Place> places, size_t at)
{
    constexpr float SHORT = 0.6f;
    constexpr std::ptrdiff_t FEW = 3; // letters
    const Place &place = places[at];
    const auto letters = std::ranges::count_if(place.own, is_letter);
    if (!is_capital(place))
        return letters <= FEW ? SHORT : OF_ANY_WORD;
    return is_code(place.own) || (letters > 1 && is_before_latin_name(places, at)) ? OF_LATIN_NAMES : OF_ANY_WORD;
}

// A letter that only one script has outweighs how sure the models are.
float doubt_of_letters(const Place &place)
{
    constexpr float SURE = 0.7f;
    const OwnLetter found =
        is_latin(place.own) != is_latin(place.other) ? own_letter(scripts_of(place)) : OwnLetter::NONE;
    return found == OwnLetter::LATIN ? -SURE : found == OwnLetter::OTHER ? SURE : 0;
}

// In taking a place from the line, and from the other one.
std::array<float, 2> doubts(std::span<const Place> places, size_t at)
{
    const auto [own, other] = places[at];
    const bool isSameInk = is_same_ink(places[at]);
    const float latin =
        isSameInk ? doubt_in_same_ink(places, at) : doubt_in_latin(places, at) + doubt_of_letters(places[at]);
    return {(isSameInk ? 0 : doubt(own)) + (is_latin(own) ? latin : 0),
            (isSameInk ? 0 : doubt(other)) + (is_latin(other) ? latin : 0)};
}

} // namespace

bool has_other_script(std::span<const Character> word)
{
    constexpr char32_t LAST_LATIN = 0x24F;
    return std::ranges::any_of(word, [](const Character &c) { return c.code > LAST_LATIN && is_letter(c); });
}

void choose_scripts(CharacterLine &line, const CharacterLine &other)
{
    constexpr float CHANGE = 0.15f; // doubt of a word that is not of the last one's script
    use_known_letters(line, {});    // "Ἡ" is no "H"
    std::vector<Place> places = common_places(line, other);
    if (std::ranges::all_of(places, tells_nothing))
        return;
    std::deque<CharacterLine> kept;
    for (Place &place : places)
        read_shared_letters(place, kept);
    // The least doubt of all places up to one that is taken from the line, or from the other, and where the place before it is
    // taken from then.
    std::array<float, 2> least{};
    std::vector<std::array<bool, 2>> wasOther;
    for (size_t i = 0; i < places.size(); ++i) {
        const auto [own, others] = least;
        const float change = places[i].own.front().startsWord ? CHANGE : 0;
        wasOther.push_back({others + change < own, others <= own + change});
        least = {std::min(own, others + change), std::min(others, own + change)};
        if (const Place &place = places[i]; !tells_nothing(place)) {
            const auto [ofOwn, ofOther] = doubts(places, i);
            least[0] += ofOwn;
            least[1] += ofOther;
        }
    }
    bool isOther = least[1] < least[0];
    for (size_t i = places.size(); i-- > 0; isOther = wasOther[i][isOther])
        if (isOther && !tells_nothing(places[i]))
            places[i].own = places[i].other;
    CharacterLine result;
    for (const Place &place : places)
        result.insert(result.end(), place.own.begin(), place.own.end());
    line = std::move(result);
}

} // namespace reading
