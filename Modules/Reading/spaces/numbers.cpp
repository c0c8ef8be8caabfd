// Numbers are in no list of words: between their figures, and between them and their units, the gap tells.
#include <algorithm>
#include <climits>
#include <cmath>

#include "chr.h"
#include "medians.h"
#include "spaces/steps.h"

namespace reading {
namespace {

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

bool is_one(const PlacedLetter &digit) { return is_any_of(digit, U"1"); }

// Tells whether the gap between two digits, of which one is a 1, is several times as wide as such gaps within the line's numbers. Some
// typefaces give a 1 as much room as others: the gap between two of them has it from both sides.
auto tell_spaces_beside_ones(const std::vector<PlacedLetter> &line)
{
    constexpr float WIDER = 2.6f;
    std::vector<int> gaps[2][2]; // by whether a 1 stands before and behind it
    for (size_t i = 1; i < line.size(); ++i)
        if (is_digit(line[i - 1].character.code) && is_digit(line[i].character.code) && !line[i].character.startsWord)
            gaps[is_one(line[i - 1])][is_one(line[i])].push_back(std::max(1, gap(line[i - 1], line[i])));
    const auto &[others, before] = gaps[0];
    const auto &[behind, between] = gaps[1];
    std::vector<int> beside = before;
    beside.insert(beside.end(), behind.begin(), behind.end());
    const int usual = beside.empty() ? INT_MAX : median(beside);
    int usualOfOnes = between.empty() ? usual : std::max(usual, std::ranges::min(between));
    if (!others.empty() && !before.empty() && !behind.empty())
        usualOfOnes = std::max(1, std::ranges::min(before) + std::ranges::min(behind) - std::ranges::min(others));
    return [=](const PlacedLetter &last, const PlacedLetter &next) {
        const int ones = is_one(last) + is_one(next);
        return ones > 0 && float(gap(last, next)) > WIDER * float(ones == 2 ? usualOfOnes : usual);
    };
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

} // namespace

// The digits of a number stand at most 0.98 of their height apart from middle to middle, or, where they are as low as
// an x, leave a gap of at most 0.3; a space makes it 1.1 and 0.4. A gap alone does not tell: a narrow 1 has wide ones.
// Between two numbers the step is half as wide again as inside them. But in many of today's typefaces a 1 takes less room than other
// digits, and the step over the space in "341 1234" is no longer than one within.
void part_numbers(std::vector<PlacedLetter> &line)
{
    constexpr float APART = 1.04f, GAP = 0.37f, WIDER = 1.25f, SAME = 1.1f;
    const float usual = usual_step(line);
    const auto is_space_beside_one = tell_spaces_beside_ones(line);
    for (size_t i = 1; i < line.size(); ++i) {
        PlacedLetter &last = line[i - 1], &next = line[i];
        if (!is_digit(last.character.code) || !is_digit(next.character.code))
            continue;
        const float height = float(std::max(last.box.height(), next.box.height())), apart = step(last, next);
        const bool isFar = (apart > APART * height && apart > WIDER * usual) || is_space_beside_one(last, next);
        if (isFar && float(gap(last, next)) > GAP * height && !is_as_far_as_point(line, i))
            next.character.startsWord = true;
        else if (apart < SAME * usual)
            next.character.startsWord = false;
    }
}

// The models see a space in "-18.6", as a narrow 1 has room on its left: in 85 of 87 fonts at most 0.36 of its height. A space makes it
// more, and stands on both sides of a dash between numbers.
void join_minus_signs(std::vector<PlacedLetter> &line)
{
    constexpr float ROOM = 0.37f;
    for (size_t i = 1; i < line.size(); ++i) {
        const int room = gap(line[i - 1], line[i]);
        const bool begins = i == 1 || (line[i - 1].character.startsWord && gap(line[i - 2], line[i - 1]) > 2 * room);
        if (is_dash(line[i - 1]) && is_any_of(line[i], U"1") && begins &&
            float(room) < ROOM * float(line[i].box.height()))
            line[i].character.startsWord = false;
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

} // namespace reading
