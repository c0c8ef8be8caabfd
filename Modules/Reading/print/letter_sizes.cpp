// A line's baseline runs through the feet of its letters. Sizes follow from capital heights: letters that only reach the x-height are
// scaled up by the ratio that the page itself shows.
#include <algorithm>

#include "chr.h"
#include "medians.h"
#include "print/measured_lines.h"

namespace reading {
namespace {

bool stands_on_baseline(uint16_t code)
{
    uint32_t size = 0;
    return ChrIsAlNum(code) && ChrSizeAttrib(code, &size) == ZOV_OK && !(size & (SIZE_BELOW | SIZE_DEEP));
}

// Letters by height: capitals, letters with an ascender, letters as high as an x, and digits, which are as high as a
// capital in one font and as an x in the next.
enum class Stature { other, capital, ascender, small, figure };

Stature stature(uint16_t code)
{
    uint32_t size = 0;
    const char base = char(code & 0xFF);
    if (!ChrIsAlNum(code) || ChrSizeAttrib(code, &size) != ZOV_OK || (size & SIZE_ABOVE) || base == 't' ||
        base == 'i' || base == 'j')
        return Stature::other;
    if (base >= '0' && base <= '9')
        return Stature::figure;
    if (!(size & SIZE_CAPITAL))
        return Stature::small;
    return ChrIsLower(code) ? Stature::ascender : Stature::capital;
}

// Heights above the baseline, or above one that lies higher by `lift`.
std::vector<float> heights(const Line &line, size_t first, size_t last, Stature wanted, float lift = 0)
{
    std::vector<float> result;
    for (size_t i = first; i < last; ++i) {
        const ReadLetter &letter = (*line.letters)[i];
        if (stature(letter.code) == wanted)
            result.push_back(line.baseline.at(letter.box) - lift - float(letter.box.top));
    }
    return result;
}

// How much higher than its line a word stands, as a date does beside a large title; 0 for a little.
float lift_of(const Line &line, const Word &word)
{
    constexpr size_t FEWEST = 3;
    constexpr float LEAST = 0.15f; // of a capital
    std::vector<float> lifts;
    for (size_t i = word.first; i < word.last; ++i) {
        const ReadLetter &letter = (*line.letters)[i];
        if (stature(letter.code) != Stature::other)
            lifts.push_back(line.baseline.at(letter.box) - float(letter.box.bottom));
    }
    const float lift = lifts.size() < FEWEST ? 0 : median(lifts);
    return lift > LEAST * line.capital ? lift : 0;
}

bool has_letters(const Line &line, const Word &word)
{
    return std::any_of(line.letters->begin() + long(word.first), line.letters->begin() + long(word.last),
                       [](const ReadLetter &letter) { return ChrIsAlNum(letter.code) && !ChrIsDigit(letter.code); });
}

float capital_height(const Line &line, size_t first, size_t last, const Ratios &ratios, float lift = 0)
{
    std::vector<float> values = heights(line, first, last, Stature::capital, lift);
    for (float height : heights(line, first, last, Stature::ascender, lift))
        values.push_back(height * ratios.ascender);
    for (float height : heights(line, first, last, Stature::small, lift))
        values.push_back(height * ratios.small);
    if (!values.empty())
        return median(values);
    // Some figures may have taken in dots of the line above.
    std::vector<float> figures = heights(line, first, last, Stature::figure, lift);
    std::ranges::sort(figures);
    return figures.empty() ? 0 : figures[(figures.size() - 1) / 2];
}

// Those of a line. What rises far above its other letters is a box to tick, or the like.
std::vector<float> capital_heights(const Line &line)
{
    constexpr float HIGHEST = 1.15f; // over an ascender
    std::vector<float> capitals = heights(line, 0, line.letters->size(), Stature::capital);
    const float ascender = median(heights(line, 0, line.letters->size(), Stature::ascender));
    std::erase_if(capitals, [=](float height) { return ascender > 0 && height > HIGHEST * ascender; });
    return capitals;
}

// From the lines that show both; fonts differ.
float measure_ratio(std::span<const Line> lines, Stature other, float usual)
{
    std::vector<float> ratios;
    for (const Line &line : lines) {
        const std::vector<float> capitals = capital_heights(line);
        const std::vector<float> others = heights(line, 0, line.letters->size(), other);
        if (!capitals.empty() && others.size() >= 3 && median(others) > 0)
            ratios.push_back(median(capitals) / median(others));
    }
    constexpr size_t FEWEST = 3; // a single letter may be misread, and says little against the page
    const float less = ratios.size() < FEWEST ? 0.93f : 0.8f;
    return ratios.empty() ? usual : std::clamp(median(ratios), less * usual, usual / less);
}

// Of letters that do not tell how high a capital is: "it" may be all that a field holds.
float highest_letter(std::span<const Line> lines)
{
    float highest = 0;
    for (const Line &line : lines)
        for (const ReadLetter &letter : *line.letters)
            if (ChrIsAlNum(letter.code))
                highest = std::max(highest, line.baseline.at(letter.box) - float(letter.box.top));
    return highest;
}

} // namespace

Baseline fit_baseline(const ReadLine &line)
{
    std::vector<const Box *> feet;
    for (const ReadLetter &letter : line)
        if (stands_on_baseline(letter.code))
            feet.push_back(&letter.box);
    if (feet.empty())
        for (const ReadLetter &letter : line)
            feet.push_back(&letter.box);
    Baseline baseline;
    std::vector<float> values;
    const size_t half = (feet.size() + 1) / 2;
    if (feet.size() >= 8) {
        for (size_t i = 0; i + half < feet.size(); ++i)
            values.push_back(float(feet[i + half]->bottom - feet[i]->bottom) /
                             std::max(1.0f, float(feet[i + half]->left - feet[i]->left)));
        baseline.slope = median(values);
        values.clear();
    }
    for (const Box *box : feet)
        values.push_back(float(box->bottom) - baseline.slope * float(box->left + box->right) / 2);
    baseline.offset = median(values);
    return baseline;
}

Ratios measure_ratios(std::span<const Line> lines, const Ratios &usual)
{
    return {measure_ratio(lines, Stature::ascender, usual.ascender), measure_ratio(lines, Stature::small, usual.small)};
}

// Sizes that differ less than measuring allows are equal: a word takes its line's, a line its zone's.
void measure_sizes(std::span<Line> lines, const Ratios &ratiosOfPage)
{
    const Ratios ratios = measure_ratios(lines, ratiosOfPage);
    std::vector<float> all;
    for (Line &line : lines) {
        line.capital = capital_height(line, 0, line.letters->size(), ratios);
        if (line.capital > 0)
            all.push_back(line.capital);
    }
    const float common = all.empty() ? highest_letter(lines) : median(all);
    for (Line &line : lines) {
        if (line.capital <= 0 || alike(line.capital, common, 0.1f))
            line.capital = common;
        for (Word &word : line.words) {
            const float lift = lift_of(line, word);
            word.capital = capital_height(line, word.first, word.last, ratios, lift);
            word.figures = !has_letters(line, word);
            const float lowFigures = median(heights(line, word.first, word.last, Stature::figure, lift)) * ratios.small;
            if (word.capital <= 0 || word.last - word.first < 3 || alike(word.capital, line.capital, 0.2f) ||
                alike(lowFigures, line.capital, 0.1f))
                word.capital = line.capital;
        }
    }
}

} // namespace reading
