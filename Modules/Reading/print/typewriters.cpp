// A typewriter's letters stand at one distance, others as far apart as their widths ask for.
#include <algorithm>

#include "chr.h"
#include "medians.h"
#include "print/measured_lines.h"
#include "print/place.h"

namespace reading {
namespace {

// Mean distance from the median, against it.
float scatter(const std::vector<float> &values)
{
    const float usual = median(values);
    if (usual <= 0) // letters read twice
        return 1;
    float sum = 0;
    for (const float value : values)
        sum += std::abs(value - usual);
    return sum / (usual * float(values.size()));
}

// A typewriter's letters stand at one distance, others as far apart as their widths ask for: lower than 0.7 for the one,
// higher for the others.
float unevenness(const Steps &steps)
{
    constexpr float INACCURACY = 0.02f;
    std::vector<float> stretched;
    for (size_t i = 0; i < steps.seen.size(); ++i)
        stretched.push_back(steps.seen[i] / steps.usual[i]);
    return std::max(scatter(steps.seen), INACCURACY / 2) / (scatter(stretched) + INACCURACY);
}

constexpr size_t ENOUGH_STEPS = 12;

// A few words in a typewriter's letters make no typewritten line.
bool is_typewritten(const Steps &steps)
{
    constexpr float SAME = 0.12f, TYPEWRITTEN = 0.6f;
    const float usual = median(steps.seen);
    const auto same = std::ranges::count_if(steps.seen, [=](float step) { return alike(step, usual, SAME); });
    return steps.seen.size() >= ENOUGH_STEPS && 10 * size_t(same) >= 9 * steps.seen.size() &&
           unevenness(steps) < TYPEWRITTEN;
}

} // namespace

Steps measure_steps(const ReadLine &line)
{
    constexpr float BETWEEN = 0.16f; // letters, in heights of a capital
    const LetterWidths widths;
    Steps steps;
    for (size_t i = 1; i < line.size(); ++i)
        if (const ReadLetter &last = line[i - 1], &next = line[i];
            !next.startsWord && is_letter(next) && is_letter(last)) {
            steps.seen.push_back(float(next.box.left + next.box.right - last.box.left - last.box.right) / 2);
            steps.usual.push_back((widths.of(I2U(last.code)) + widths.of(I2U(next.code))) / 2 + BETWEEN);
        }
    return steps;
}

// How many more lines are typewritten than not, of those long enough to be told for sure.
int count_typewritten(std::span<const Line> lines)
{
    int count = 0;
    for (const Line &line : lines)
        if (line.steps.seen.size() >= ENOUGH_STEPS)
            count += is_typewritten(line.steps) ? 1 : -1;
    return count;
}

Typewriter find_typewriter(std::span<const Line> lines)
{
    constexpr float WIDEST = 1.5f;
    std::vector<float> steps, spaced, feet; // the second of letters with spaces between them, as in "A C G T"
    for (const Line &line : lines)
        if (line.capital > 0 && is_typewritten(line.steps)) {
            const float step = median(line.steps.seen) / line.capital;
            (step < WIDEST ? steps : spaced).push_back(step);
            add(feet, line.feet);
        }
    return {median(steps.empty() ? spaced : steps), median(feet)};
}

// A line is what its zone or its page is, unless its letters say otherwise.
void mark_typewritten(std::span<Line> zone, bool page, const Typewriter &typewriter)
{
    constexpr size_t FEWEST = 5;
    constexpr float UNEVEN = 0.85f, SAME_STEP = 0.15f;
    const bool expected = page || count_typewritten(zone) > 0;
    for (Line &line : zone) {
        const float foot = median(line.feet);
        const bool lacksSerifs = typewriter.foot > CLEAR_SERIF && foot > 0 && foot < CLEARLY_NONE;
        const bool fits = line.steps.seen.size() < FEWEST
                              ? !lacksSerifs
                              : unevenness(line.steps) < UNEVEN &&
                                    alike(median(line.steps.seen), typewriter.step * line.capital, SAME_STEP);
        line.fixedPitch = expected ? fits : is_typewritten(line.steps);
    }
}

} // namespace reading
