// To a model the letters of another script are look-alikes, mostly doubtful ones: "Lenovo" is "Гепоуо" to the Russian one. What
// looks alike in both scripts, as "HP" and "на" do, goes by the words around it and by its kind.
#include "two_scripts.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "chr.h"

namespace reading {
namespace {

using Part = std::span<const Character>;

// What both readings have between the same two gaps.
struct Place {
    Part own, other;
};

bool is_letter(const Character &character) { return ChrIsAlpha(U2I(char16_t(character.code))); }
bool is_digit(const Character &character) { return character.code >= U'0' && character.code <= U'9'; }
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

char32_t latin_look(char32_t capital)
{
    constexpr std::u32string_view OTHERS = U"АВЕКМНОРСТУХІЅЈΑΒΕΖΗΙΚΜΝΟΡΤΥΧ", LATIN = U"ABEKMHOPCTYXISJABEZHIKMNOPTYX";
    const size_t at = OTHERS.find(capital);
    return at == OTHERS.npos ? capital : LATIN[at];
}

// Capitals that are the same ink in both scripts: "СНТ" and "CHT".
bool looks_alike(const Place &place)
{
    const auto look = [](const Character &character) { return latin_look(character.code); };
    return std::ranges::equal(place.own, place.other, {}, look, look);
}

// Letters before a number, as "X5" and "HX-200". Forms and small devices have one or two figures: "КС-2", "РТ-40".
bool is_code(Part part)
{
    constexpr std::ptrdiff_t FEW = 2; // figures
    const bool hasHyphen = std::ranges::any_of(part, [](const Character &c) { return c.code == U'-'; });
    const auto figures = std::ranges::count_if(part, is_digit);
    return figures > 0 && is_letter(part.front()) && !(hasHyphen && figures <= FEW);
}

// Part numbers, units and the first parts of names are mostly Latin, as in "X5", "32 GB" and "HP LaserJet"; the short words of a
// text are not, nor are its abbreviations and forms, as "СНТ" and "КС-2".
float doubt_in_latin(std::span<const Place> places, size_t at)
{
    constexpr float CODE = -0.6f, FORM = -0.2f, SHORT = 0.6f, SHORT_ALIKE = 0.8f, OTHER = 0.1f;
    constexpr size_t FEW = 3; // letters
    const auto [own, other] = places[at];
    const bool isNumber = std::ranges::any_of(own, is_digit),
               isCapital = std::ranges::none_of(own, is_small) && std::ranges::none_of(other, is_small);
    const size_t letters = size_t(std::ranges::count_if(own, is_letter));
    if (!isCapital || (letters < 2 && !isNumber))
        return letters <= FEW ? SHORT : OTHER;
    const bool isUnit = at > 0 && is_digit(places[at - 1].own.back()),
               isName = at + 1 < places.size() && is_latin(places[at + 1]) &&
                        std::ranges::any_of(places[at + 1].other, is_small);
    if (isUnit || isName || is_code(own))
        return CODE;
    if (looks_alike(places[at]))
        return letters <= FEW ? SHORT_ALIKE : OTHER; // "HTTP" is more likely
    return isNumber && is_letter(own.front()) ? FORM : 0;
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
    std::vector<Place> places = common_places(line, other);
    if (std::ranges::all_of(places, tells_nothing))
        return;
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
            const float latin = doubt_in_latin(places, i);
            least[0] += doubt(place.own) + (is_latin(place.own) ? latin : 0);
            least[1] += doubt(place.other) + (is_latin(place.other) ? latin : 0);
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
