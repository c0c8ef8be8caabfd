// To a model the letters of another script are look-alikes, mostly doubtful ones: "Lenovo" is "Гепоуо" to the Russian one. What
// looks alike in both scripts, as "HP" and "на" do, goes by the words around it and by its kind.
//
// On 40 pages in four languages, with up to a third of English words among theirs, .994 of the characters are right.
#include "two_scripts.h"

#include <algorithm>
#include <cmath>

#include "chr.h"

namespace reading {
namespace {

using Part = std::span<const Character>;

// What both readings have between the same two gaps.
struct Place {
    Part own, other;
};

bool is_letter(const Character &character) { return ChrIsAlpha(U2I(char16_t(character.code))); }
bool has_letters(Part part) { return std::ranges::any_of(part, is_letter); }
bool is_latin(Part part) { return has_letters(part) && !has_other_script(part); }

// Where a word begins, or the second part of "USB-кабель"; the last one is the line's end.
std::vector<size_t> starts_of(const CharacterLine &line)
{
    std::vector<size_t> starts;
    for (size_t i = 1; i < line.size(); ++i)
        if (line[i].startsWord || line[i - 1].code == U'-')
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

// Abbreviations and the names of parts are mostly Latin, the short words of a text are not.
float doubt_in_latin(const Place &place)
{
    constexpr float CODE = -0.6f, SHORT = 0.6f;
    constexpr size_t FEW = 3; // letters
    const auto is_code = [](Part part) {
        return part.size() > 1 && std::ranges::none_of(part, [](const Character &character) {
                   return ChrIsLower(U2I(char16_t(character.code)));
               });
    };
    if (is_code(place.own) && is_code(place.other))
        return CODE;
    return std::min(place.own.size(), place.other.size()) <= FEW ? SHORT : 0;
}

float doubt(Part part, const Place &place) { return doubt(part) + (is_latin(part) ? doubt_in_latin(place) : 0); }

} // namespace

bool has_other_script(std::span<const Character> word)
{
    constexpr char32_t LAST_LATIN = 0x24F;
    return std::ranges::any_of(word, [](const Character &c) { return c.code > LAST_LATIN && is_letter(c); });
}

void choose_scripts(CharacterLine &line, const CharacterLine &other)
{
    constexpr float CHANGE = 0.15f; // doubt of a script that is not that of the last word
    std::vector<Place> places = common_places(line, other);
    if (std::ranges::all_of(places, tells_nothing))
        return;
    // The least doubt of all places up to one that is taken from the line, or from the other, and where the place before it is
    // taken from then.
    float own = 0, others = 0;
    std::vector<std::array<bool, 2>> wasOther;
    for (const Place &place : places) {
        const bool tells = !tells_nothing(place);
        wasOther.push_back({others + CHANGE < own, others <= own + CHANGE});
        const float last = own;
        own = std::min(own, others + CHANGE) + (tells ? doubt(place.own, place) : 0);
        others = std::min(others, last + CHANGE) + (tells ? doubt(place.other, place) : 0);
    }
    bool isOther = others < own;
    for (size_t i = places.size(); i-- > 0; isOther = wasOther[i][isOther])
        if (isOther && !tells_nothing(places[i]))
            places[i].own = places[i].other;
    CharacterLine result;
    for (const Place &place : places)
        result.insert(result.end(), place.own.begin(), place.own.end());
    line = std::move(result);
}

} // namespace reading
