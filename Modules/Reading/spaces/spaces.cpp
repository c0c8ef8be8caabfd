// The networks tell spaces from the letters around them, and rightly so in all but one of a thousand words: a gap alone says
// less, as it depends on the two letters beside it. They err where no word is in their lists: between numbers, in addresses,
// around slashes, and in typewritten text, which they see as if it were spaced.
#include "spaces/spaces.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "chr.h"
#include "medians.h"

namespace reading {
namespace {

bool is_latin(char32_t code) { return (code >= U'A' && code <= U'Z') || (code >= U'a' && code <= U'z'); }

// From the middle of a letter to that of the next.
float step(const PlacedLetter &last, const PlacedLetter &next)
{
    return float(next.box.left + next.box.right - last.box.left - last.box.right) / 2;
}

// The step from digit to digit, which most fonts keep the same for all of them; 0 where too few stand together.
float usual_step(const std::vector<PlacedLetter> &line)
{
    constexpr size_t ENOUGH = 3;
    std::vector<float> steps;
    for (size_t i = 1; i < line.size(); ++i)
        if (is_digit(line[i - 1].character.code) && is_digit(line[i].character.code) && !line[i].character.startsWord)
            steps.push_back(step(line[i - 1], line[i]));
    return steps.size() < ENOUGH ? 0 : median(steps);
}

// A till leaves as much room between two digits as between a digit and its point.
bool is_as_far_as_point(const std::vector<PlacedLetter> &line, size_t i)
{
    constexpr float SAME = 0.12f;
    const float apart = step(line[i - 1], line[i]);
    const auto is_point = [&](size_t j) {
        return j < line.size() && (line[j].character.code == U'.' || line[j].character.code == U',');
    };
    const auto is_same = [&](float other) { return std::abs(other - apart) <= SAME * apart; };
    return (i > 1 && is_point(i - 2) && is_same(step(line[i - 2], line[i - 1]))) ||
           (is_point(i + 1) && is_same(step(line[i], line[i + 1])));
}

// The digits of a number stand at most 0.98 of their height apart from middle to middle, or, where they are as low as
// an x, leave a gap of at most 0.3; a space makes it 1.1 and 0.4. A gap alone does not tell: a narrow 1 has wide ones.
// Between two numbers the step is half as wide again as inside them.
void part_numbers(std::vector<PlacedLetter> &line)
{
    constexpr float APART = 1.04f, GAP = 0.37f, WIDER = 1.25f, SAME = 1.1f;
    const float usual = usual_step(line);
    for (size_t i = 1; i < line.size(); ++i) {
        PlacedLetter &last = line[i - 1], &next = line[i];
        if (!is_digit(last.character.code) || !is_digit(next.character.code))
            continue;
        const float height = float(std::max(last.box.height(), next.box.height())), apart = step(last, next);
        if (apart > APART * height && float(gap(last, next)) > GAP * height && apart > WIDER * usual &&
            !is_as_far_as_point(line, i))
            next.character.startsWord = true;
        else if (apart < SAME * usual)
            next.character.startsWord = false;
    }
}

// On a typewriter the comma of "84,504.96" has as much room as a figure. Other commas stand close to the figure before them, and
// in the middle between two of one number, though a narrow 1 leaves room.
void join_typewritten_thousands(std::vector<PlacedLetter> &line)
{
    constexpr float SAME = 0.2f; // of the step from figure to figure
    constexpr size_t GROUP = 3;  // figures
    const float usual = usual_step(line);
    const auto is_even = [&](size_t i) { return std::abs(step(line[i - 1], line[i]) - usual) <= SAME * usual; };
    const auto is_in_middle = [&](size_t i) {
        return step(line[i], line[i + 1]) < (1 + SAME) * step(line[i - 1], line[i]);
    };
    const auto figures_from = [&](size_t i) {
        size_t count = 0;
        while (i + count < line.size() && is_digit(line[i + count].character.code) &&
               (count == 0 || !line[i + count].character.startsWord))
            ++count;
        return count;
    };
    for (size_t i = 2; i < line.size(); ++i) {
        const char32_t sign = line[i - 1].character.code;
        size_t before = 0;
        while (before < i - 1 && is_digit(line[i - 2 - before].character.code))
            ++before;
        if ((sign == U',' || sign == U'.') && before > 0 && before <= GROUP && figures_from(i) == GROUP &&
            ((is_even(i - 1) && is_even(i)) || is_in_middle(i - 1)))
            line[i].character.startsWord = false;
    }
}

// "10, 752" of an index is two numbers. Behind the comma of one the gap was at most 0.27 of a tall letter's height on 1,500 of
// them, or less than twice the one before it; a narrow 1 has room around it. On a typewriter the comma has as much as a figure.
void part_listed_numbers(std::vector<PlacedLetter> &line)
{
    constexpr float SPACE = 0.29f, BEFORE_ONE = 0.41f; // heights of a tall letter
    constexpr float WIDER = 2.5f, FARTHER = 1.4f;      // than the gap before the comma, and the step to it
    const float tall = tall_height(line);
    for (size_t i = 2; i < line.size(); ++i) {
        const char32_t next = line[i].character.code;
        const float space = float(gap(line[i - 1], line[i]));
        if (line[i - 1].character.code == U',' && is_digit(line[i - 2].character.code) && is_digit(next) &&
            space > (next == U'1' ? BEFORE_ONE : SPACE) * tall &&
            space > WIDER * float(gap(line[i - 2], line[i - 1])) &&
            step(line[i - 1], line[i]) > FARTHER * step(line[i - 2], line[i - 1]))
            line[i].character.startsWord = true;
    }
}

// Of the gaps between words, without those between columns.
std::vector<int> spaces_of(const std::vector<PlacedLetter> &line, float height)
{
    constexpr float COLUMNS = 1.2f; // heights of a letter
    std::vector<int> spaces;
    for (size_t i = 1; i < line.size(); ++i)
        if (const int space = gap(line[i - 1], line[i]);
            line[i].character.startsWord && float(space) < COLUMNS * height)
            spaces.push_back(space);
    return spaces;
}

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

// Of single letters only a and I are words.
bool may_be_word(const std::vector<PlacedLetter> &line, size_t first, size_t end)
{
    constexpr std::u32string_view WORDS = U"aAI";
    return end - first > 1 || WORDS.find(line[first].character.code) != WORDS.npos;
}

// The models overlook the space in "A small" and "on a lead". A gap like the other spaces, and unlike those between letters, is
// one, unless it holds ink: that of a letter that was not read.
void part_words(std::vector<PlacedLetter> &line, const std::vector<int> &spaces, const Ink &ink,
                const std::vector<uint32_t> &blobs)
{
    constexpr size_t ENOUGH_SPACES = 3, ENOUGH_GAPS = 6;
    constexpr float LEAST = 0.75f, MOST = 1.4f;                     // of a usual space
    constexpr float WIDER = 1.8f;                                   // than all but the widest gaps within words
    constexpr float LEAST_UNLISTED = 0.52f, WIDER_UNLISTED = 1.55f; // in "thename", which is no word of the language
    const auto is_letter = [](const PlacedLetter &letter) { return ChrIsAlpha(U2I(char16_t(letter.character.code))); };
    const auto has_ink = [&](int left, int right) {
        return std::ranges::any_of(blobs, [&](uint32_t blob) {
            const Box &box = ink.blobs[blob].box;
            return box.left >= left && box.right <= right;
        });
    };
    std::vector<size_t> within;
    std::vector<int> gaps;
    for (size_t i = 1; i < line.size(); ++i)
        if (!line[i].character.startsWord && is_letter(line[i - 1]) && is_letter(line[i])) {
            within.push_back(i);
            gaps.push_back(gap(line[i - 1], line[i]));
        }
    if (spaces.size() < ENOUGH_SPACES || gaps.size() < ENOUGH_GAPS)
        return;
    const float usual = float(median(spaces));
    const float wide = float(std::max(1, value_at(gaps, gaps.size() - 2 - gaps.size() / 20)));
    for (size_t i : within) {
        const float space = float(gap(line[i - 1], line[i]));
        const bool isUnlisted = !line[i].character.known && is_small(line[i].character.code) && // no name in capitals
                                !is_any_of(line[i - 1], U"j"); // which has room behind it
        if (space < (isUnlisted ? LEAST_UNLISTED : LEAST) * usual || space > MOST * usual ||
            space < (isUnlisted ? WIDER_UNLISTED : WIDER) * wide || has_ink(line[i - 1].box.right, line[i].box.left))
            continue;
        size_t first = i - 1, end = i + 1;
        while (first > 0 && !line[first].character.startsWord)
            --first;
        while (end < line.size() && !line[end].character.startsWord)
            ++end;
        line[i].character.startsWord = may_be_word(line, first, i) && may_be_word(line, i, end);
    }
}

// The steps in the two words that meet at a letter, as far as they are near, and the one between them. `aside`: how far a
// bracket's ink stands beside the middle of its place.
std::vector<float> steps_around(const std::vector<PlacedLetter> &line, size_t i, float aside)
{
    constexpr size_t BESIDE = 8;
    constexpr std::u32string_view OPENING = U"([", CLOSING = U")]";
    const auto beside = [&](size_t j) {
        const char32_t code = line[j].character.code;
        return OPENING.find(code) != OPENING.npos ? aside : CLOSING.find(code) != CLOSING.npos ? -aside : 0;
    };
    std::vector<float> steps;
    const auto add = [&](size_t j) { steps.push_back(step(line[j - 1], line[j]) - beside(j) + beside(j - 1)); };
    for (size_t j = i; j > 0 && i - j < BESIDE && (j == i || !line[j].character.startsWord); --j)
        add(j);
    for (size_t j = i + 1; j < line.size() && j - i < BESIDE && !line[j].character.startsWord; ++j)
        add(j);
    return steps;
}

// Code and addresses in printed text are typewritten, and the models part them at signs: "summary. tex", "text [#1]".
// Where a word begins there, the next letter is as far away as those in the words around. Figures are even in all print, and
// capitals nearly so: "1997 (974" and "RECORD (OR" stay parted.
void join_typewritten(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view BEFORE_SPACES = U",:;";
    constexpr size_t ENOUGH = 6, ENOUGH_FOR_SPACES = 10;
    constexpr float SAME = 0.12f, ASIDE = 0.17f, BEFORE_BRACKET = 1.06f; // of the step from letter to letter
    const auto is_sign = [](const PlacedLetter &letter) { return !ChrIsAlNum(U2I(char16_t(letter.character.code))); };
    for (size_t i = 1; i < line.size(); ++i) {
        if (!line[i].character.startsWord || !(is_sign(line[i - 1]) || is_sign(line[i])))
            continue;
        const std::vector<float> steps = steps_around(line, i, 0);
        const float pitch = median(steps);
        const auto are_even = [=](const std::vector<float> &all, float farthest, float same) {
            return all.front() <= farthest * pitch &&
                   std::ranges::all_of(all, [=](float s) { return std::abs(s - pitch) <= same * pitch; });
        };
        const char32_t last = line[i - 1].character.code;
        const bool isEven = is_digit(last) || ChrIsUpper(U2I(char16_t(last)));
        const bool mayEnd = BEFORE_SPACES.find(last) != BEFORE_SPACES.npos;
        if (steps.size() < (mayEnd ? ENOUGH_FOR_SPACES : ENOUGH))
            continue;
        if (are_even(steps, 1 + SAME, SAME) ||
            (!isEven && are_even(steps_around(line, i, ASIDE * pitch), BEFORE_BRACKET, SAME)))
            line[i].character.startsWord = false;
    }
}

// "reset ()" and "umask ( )" in typewriter's letters, which stand in step: a space makes two steps of one there. In other print
// "yes ( )" is a box to tick.
void join_calls(std::vector<PlacedLetter> &line)
{
    constexpr float SPACE = 1.25f, SAME = 0.15f; // steps
    constexpr size_t ENOUGH = 2;
    for (size_t i = 2; i + 1 < line.size(); ++i) {
        PlacedLetter &open = line[i], &close = line[i + 1];
        if (open.character.code != U'(' || close.character.code != U')' || !is_latin(line[i - 1].character.code))
            continue;
        std::vector<float> steps;
        for (size_t j = i - 1; j > 0 && !line[j].character.startsWord; --j)
            steps.push_back(step(line[j - 1], line[j]));
        const float pitch = median(steps);
        if (steps.size() < ENOUGH ||
            std::ranges::any_of(steps, [=](float s) { return std::abs(s - pitch) > SAME * pitch; }))
            continue;
        if (step(line[i - 1], open) < SPACE * pitch)
            open.character.startsWord = false;
        if (!open.character.startsWord && step(open, close) < SPACE * pitch)
            close.character.startsWord = false;
    }
}

// Whether the word from there on is one like "ports.org".
bool is_host(std::u32string_view word)
{
    const size_t dot = word.find(U'.');
    return dot != word.npos && dot > 0 && dot + 1 < word.size() && is_latin(word[0]) && is_latin(word[dot + 1]);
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

// The models see no spaces in "~5km, 3>2, Ctrl+N". Between a number and a letter or a sign of arithmetic the gap tells: in a
// word it is at most 0.29 of a tall letter's height, unless all letters stand apart, and 0.41 beside a narrow 1.
void part_measures(std::vector<PlacedLetter> &line)
{
    constexpr float SPACE = 0.31f, BESIDE_ONE = 0.47f; // heights of a tall letter
    constexpr float WIDER = 2.2f;                      // than the gaps within the line's words
    constexpr size_t ENOUGH = 6;
    constexpr std::u32string_view SIGNS = U"=<>+~&\u00B1\u00D7";
    std::vector<int> gaps;
    for (size_t i = 1; i < line.size(); ++i)
        if (!line[i].character.startsWord)
            gaps.push_back(gap(line[i - 1], line[i]));
    if (gaps.empty())
        return;
    const float tall = tall_height(line), space = SPACE * tall;
    const float least = std::max(space, WIDER * float(value_at(gaps, gaps.size() / 4)));
    const bool isShort = gaps.size() < ENOUGH; // in "A & B" all gaps are spaces
    const auto is_sign = [&](char32_t code) { return SIGNS.find(code) != SIGNS.npos; };
    const auto is_letter = [](char32_t code) { return ChrIsAlpha(U2I(char16_t(code))); };
    for (size_t i = 1; i < line.size(); ++i) {
        const char32_t last = line[i - 1].character.code, next = line[i].character.code;
        const auto are_parted = [&](char32_t one, char32_t other) {
            return (is_digit(one) && (is_letter(other) || is_sign(other))) || (is_sign(one) && is_letter(other));
        };
        const bool besideSign = is_sign(last) || is_sign(next), besideOne = last == U'1' || next == U'1';
        const float apart = float(gap(line[i - 1], line[i]));
        if (apart > (isShort && besideSign ? space : least) && (!besideOne || apart > BESIDE_ONE * tall) &&
            (are_parted(last, next) || are_parted(next, last)))
            line[i].character.startsWord = true;
    }
}

// Narrow spaces in print whose capitals stand as evenly: each is wider than all gaps within the words, and none a step.
bool has_narrow_spaces(const std::vector<PlacedLetter> &line, float pitch)
{
    constexpr float SPACE = 1.5f, WIDER = 1.3f;
    constexpr int SEVERAL = 2;
    int widest = 1, narrowest = INT_MAX, spaces = 0;
    for (size_t i = 1; i < line.size(); ++i) {
        const int room = gap(line[i - 1], line[i]);
        if (!line[i].character.startsWord) {
            widest = std::max(widest, room);
            continue;
        }
        narrowest = std::min(narrowest, room);
        ++spaces;
        if (step(line[i - 1], line[i]) > SPACE * pitch)
            return false;
    }
    return spaces >= SEVERAL && float(narrowest) > WIDER * float(widest);
}

// A typewriter's words are parted by whole steps. A few capitals may stand as evenly, but not the space between them: it is far
// wider than their gaps, and no step.
void part_typewritten(std::vector<PlacedLetter> &line, float pitch)
{
    constexpr float SPACE = 1.5f, NO_STEP = 1.15f, WIDER = 1.6f;
    int widest = 1; // gap within words
    for (size_t i = 1; i < line.size(); ++i)
        if (!line[i].character.startsWord)
            widest = std::max(widest, gap(line[i - 1], line[i]));
    for (size_t i = 1; i < line.size(); ++i) {
        const float apart = step(line[i - 1], line[i]);
        const bool isClear = apart > NO_STEP * pitch && float(gap(line[i - 1], line[i])) > WIDER * float(widest);
        line[i].character.startsWord = apart > SPACE * pitch || (line[i].character.startsWord && isClear);
    }
}

} // namespace

std::optional<float> pitch_of(const std::vector<PlacedLetter> &line)
{
    constexpr size_t ENOUGH = 8;
    constexpr float SAME = 0.15f, NEAR = 0.25f, WIDE = 3.5f; // of the pitch
    std::vector<float> steps, letters;
    for (size_t i = 1; i < line.size(); ++i) {
        steps.push_back(step(line[i - 1], line[i]));
        if (is_latin(line[i - 1].character.code) && is_latin(line[i].character.code) && !line[i].character.startsWord)
            letters.push_back(steps.back());
    }
    if (letters.size() < ENOUGH)
        return std::nullopt;
    const float pitch = median(letters);
    const auto equal =
        std::count_if(letters.begin(), letters.end(), [=](float s) { return std::abs(s - pitch) <= SAME * pitch; });
    if (pitch <= 0 || 10 * size_t(equal) < 9 * letters.size())
        return 0.0f;
    std::erase_if(steps, [=](float s) { return s > WIDE * pitch; });
    const auto astray = std::count_if(steps.begin(), steps.end(), [=](float s) {
        return std::abs(s / pitch - std::max(1.0f, std::round(s / pitch))) > NEAR;
    });
    return 20 * size_t(astray) <= steps.size() ? pitch : 0.0f;
}

void join_thin_spaces(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view OPENING = U"\u201C\u2018", CLOSING = U":;!?\u201D\u2019", DASH = U"\u2014";
    constexpr size_t ENOUGH = 3;
    constexpr float CLEARLY = 0.88f;    // thinner than a usual space: some print has whole ones before its signs
    constexpr float BESIDE_DASH = 0.8f; // of the narrowest space: all of today's print may have whole ones there
    const auto begins = [&](size_t i) { return i == line.size() || line[i].character.startsWord; };
    const auto is_alnum = [&](size_t i) { return ChrIsAlNum(U2I(char16_t(line[i].character.code))) != 0; };
    std::vector<int> spaces; // between letters
    for (size_t i = 1; i < line.size(); ++i)
        if (begins(i) && is_alnum(i - 1) && is_alnum(i))
            spaces.push_back(gap(line[i - 1], line[i]));
    if (spaces.size() < ENOUGH || pitch_of(line).value_or(0) > 0)
        return;
    const float usual = float(median(spaces)), narrowest = float(std::ranges::min(spaces));
    const auto is_thinner = [&](size_t i, float space) { return float(gap(line[i - 1], line[i])) < space; };
    for (size_t i = 1; i < line.size(); ++i) {
        const bool opens = is_any_of(line[i - 1], OPENING) && (i == 1 || begins(i - 1));
        const bool closes = // not in "a != b"
            is_any_of(line[i], CLOSING) && (begins(i + 1) || !(is_alnum(i + 1) || is_any_of(line[i + 1], U"=")));
        if ((opens || closes) && is_thinner(i, CLEARLY * usual))
            line[i].character.startsWord = false;
        if (is_any_of(line[i], DASH) && i + 1 < line.size() && is_thinner(i, BESIDE_DASH * narrowest) &&
            is_thinner(i + 1, BESIDE_DASH * narrowest))
            line[i].character.startsWord = line[i + 1].character.startsWord = false;
    }
}

void correct_spaces(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs)
{
    if (const float pitch = pitch_of(line).value_or(0); pitch > 0 && !has_narrow_spaces(line, pitch)) {
        part_typewritten(line, pitch);
        part_listed_numbers(line); // of another font
        return;
    }
    part_numbers(line);
    part_listed_numbers(line);
    join_typewritten_thousands(line);
    part_measures(line);
    std::vector<int> heights;
    for (const PlacedLetter &letter : line)
        heights.push_back(letter.box.height());
    const float height = float(median(heights));
    join_at_signs(line, spaces_of(line, height));
    const std::vector<int> spaces = spaces_of(line, height);
    part_words(line, spaces, ink, blobs);
    part_at_strokes(line, spaces);
    join_addresses(line, spaces, height);
    join_typewritten(line);
    join_calls(line);
}

} // namespace reading
