// Addresses, paths, names of functions and what else is written around signs: the models part it where no space is.
#include <algorithm>

#include "chr.h"
#include "medians.h"
#include "spaces/steps.h"

namespace reading {
namespace {

// Whether the word from there on is one like "ports.org".
bool is_host(std::u32string_view word)
{
    const size_t dot = word.find(U'.');
    return dot != word.npos && dot > 0 && dot + 1 < word.size() && is_latin(word[0]) && is_latin(word[dot + 1]);
}

} // namespace

// The models part "7. 4", "42 ,453", "www. ports", "a /b", "on _exit", "exit (0)" and, at a line's end, "inde -" where no space
// is; a real one makes the gap 0.3 of the letters' height and more. After http: they even do it where a thin font leaves more room.
//
// Within "aero.yaw" the point may leave more, but never as much as between the words around: 31 abbreviations before a small
// letter had 0.95 of it and more.
void join_at_signs(std::vector<PlacedLetter> &line, const std::vector<int> &spaces)
{
    constexpr float SPACE = 0.25f, WIDEST = 0.5f; // heights of a letter, and of a tall one
    constexpr float OF_SPACES = 0.85f;
    constexpr size_t ENOUGH = 3;
    const float usual = spaces.size() < ENOUGH ? 0 : float(median(spaces)), tall = tall_height(line);
    const float widest = spaces.size() < ENOUGH ? 0 : float(*std::max_element(spaces.begin(), spaces.end()));
    for (size_t i = 1; i < line.size(); ++i) {
        const PlacedLetter &last = line[i - 1];
        PlacedLetter &next = line[i];
        const char32_t before = last.character.code, behind = next.character.code;
        const bool decimal =
            i > 1 && is_digit(line[i - 2].character.code) && (before == U'.' || before == U',') && is_digit(behind);
        const bool point = is_digit(before) && (behind == U'.' || behind == U',');
        const bool dotted = i > 1 && is_small(line[i - 2].character.code) && before == U'.' && is_latin(behind);
        const int height = std::max(last.box.height(), next.box.height());
        const float space = float(gap(last, next));
        const bool close = space < SPACE * float(height);
        const bool tight = close && (widest == 0 || space < OF_SPACES * widest); // lines may be set closely
        const bool inside = dotted && is_small(behind) && space < std::min(WIDEST * tall, OF_SPACES * usual);
        const bool divided = i + 1 == line.size() && behind == U'-' && ChrIsLower(U2I(char16_t(before)));
        const bool address = behind == U'/' && (before == U':' || before == U'/');
        const bool call = behind == U'(' && (is_small(before) || before == U'_'); // no rating or heading
        const bool inName = before == U'/' || behind == U'/' || before == U'_' || behind == U'_' || call;
        if (address || inside || (tight && (decimal || point || dotted)) || (close && (divided || inName)))
            next.character.startsWord = false;
    }
}

// "21 / 44" comes out as "21/44". Spaces stand on both sides of a stroke, or on none; it may lean into one of them.
void part_at_strokes(std::vector<PlacedLetter> &line, const std::vector<int> &spaces)
{
    constexpr float WIDER = 0.7f, NARROWER = 0.35f; // of a usual one
    constexpr float UNEVEN = 2;                     // a path begins behind a space: "in /etc/"
    const float usual = float(median(spaces));
    for (size_t i = 1; i + 1 < line.size() && !spaces.empty(); ++i) {
        const auto other = [&](size_t j) { return j < line.size() && line[j].character.code == U'/'; };
        const bool isDate = other(i - 3) || other(i + 3);
        const bool isAddress = line[i - 1].character.code == U':' || other(i - 1) || other(i + 1);
        if (!other(i) || isDate || isAddress)
            continue;
        const auto [narrower, wider] = std::minmax({gap(line[i - 1], line[i]), gap(line[i], line[i + 1])});
        if (float(narrower) >= NARROWER * usual && float(wider) >= WIDER * usual &&
            float(wider) < UNEVEN * float(narrower))
            line[i].character.startsWord = line[i + 1].character.startsWord = true;
    }
}

// "jan.yates @ports.org", "www. ports -and-ships.org" and "std:: string" are parted where a letter leaves a little more room
// than others.
void join_addresses(std::vector<PlacedLetter> &line, const std::vector<int> &spaces, float height)
{
    constexpr float OF_SPACE = 0.5f, OF_HEIGHT = 0.5f;
    std::u32string text;
    for (const PlacedLetter &letter : line)
        text += letter.character.code;
    const float widest = spaces.empty() ? 0 : float(*std::max_element(spaces.begin(), spaces.end()));
    const float close = std::min(OF_SPACE * widest, OF_HEIGHT * height);
    const auto join = [&](size_t i, float most) {
        const bool joins =
            i < line.size() && (!line[i].character.startsWord || float(gap(line[i - 1], line[i])) < most);
        if (joins)
            line[i].character.startsWord = false;
        return joins;
    };
    constexpr std::u32string_view WEB = U"www.";
    for (size_t at = text.find(WEB); at != text.npos; at = text.find(WEB, at + 1))
        join(at + WEB.size(), height);
    constexpr std::u32string_view SCOPE = U"::";
    for (size_t at = text.find(SCOPE); at != text.npos; at = text.find(SCOPE, at + 1))
        if (const size_t next = at + SCOPE.size(); at > 0 && is_latin(text[at - 1]) && !line[at].character.startsWord &&
                                                   next < line.size() && is_latin(text[next]))
            join(next, height);
    for (size_t at = text.find(U"://"); at != text.npos; at = text.find(U"://", at + 1))
        while (join(++at, close)) {}
    for (size_t at = text.find(U'@'); at != text.npos; at = text.find(U'@', at + 1)) {
        size_t end = at + 2;
        while (end < line.size() && !line[end].character.startsWord)
            ++end;
        const float most = is_host(std::u32string_view(text).substr(at + 1, end - at - 1)) ? height : close;
        if (at > 0 && join(at, most))
            for (size_t i = at - 1; i > 0 && join(i, close); --i) {}
        if (join(at + 1, most))
            for (size_t i = at + 2; join(i, close); ++i) {}
    }
}

} // namespace reading
