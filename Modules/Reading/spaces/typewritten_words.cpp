// A typewriter's letters stand in step, and a space is one of them.
#include <algorithm>
#include <climits>
#include <cmath>

#include "chr.h"
#include "medians.h"
#include "spaces/steps.h"

namespace reading {
namespace {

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

} // namespace reading
