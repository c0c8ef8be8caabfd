#include "typewritten_tables.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "chr.h"
#include "medians.h"

namespace reading {
namespace {

constexpr float SAME = 0.15f; // of the pitch

// From the middle of the letter before to that of this one.
float step_to(const ReadLine &line, size_t i)
{
    const Box &last = line[i - 1].box, &next = line[i].box;
    return float(next.left + next.right - last.left - last.right) / 2;
}

bool is_step(float step, float pitch) { return std::abs(step - pitch) <= SAME * pitch; }

// The step from letter to letter; 0 where they are not as even as a typewriter's.
float pitch_of(const ReadZone &zone)
{
    constexpr size_t ENOUGH = 20;
    std::vector<float> steps;
    for (const ReadLine &line : zone.lines)
        for (size_t i = 1; i < line.size(); ++i)
            if (!line[i].startsWord && ChrIsAlpha(line[i - 1].code) && ChrIsAlpha(line[i].code))
                steps.push_back(step_to(line, i));
    const float pitch = median(steps);
    const auto even = std::ranges::count_if(steps, [=](float step) { return is_step(step, pitch); });
    return steps.size() >= ENOUGH && 10 * size_t(even) >= 9 * steps.size() ? pitch : 0;
}

// All letters of the word before and of the one that begins here are a step apart.
bool stand_evenly(const ReadLine &line, size_t i, float pitch)
{
    for (size_t j = i; j == i || (j > 0 && !line[j].startsWord); --j)
        if (!is_step(step_to(line, j), pitch))
            return false;
    for (size_t j = i + 1; j < line.size() && !line[j].startsWord; ++j)
        if (!is_step(step_to(line, j), pitch))
            return false;
    return true;
}

// Capitals of other print may stand as evenly: "GUARANTEE COUPON" is two words, and a ball behind a number none of it.
bool may_be_number(const ReadLetter &last, const ReadLetter &next)
{
    const auto is_part = [](const ReadLetter &letter) {
        return ChrIsDigit(letter.code) ||
               std::u16string_view(u".,:-/").find(I2U(letter.code)) != std::u16string_view::npos;
    };
    return is_part(last) && is_part(next);
}

} // namespace

void join_typewritten_cells(std::vector<ReadZone> &zones)
{
    for (ReadZone &zone : zones)
        if (const float pitch = pitch_of(zone); pitch > 0)
            for (ReadLine &line : zone.lines)
                for (size_t i = 1; i < line.size(); ++i)
                    if (line[i].startsWord && may_be_number(line[i - 1], line[i]) && stand_evenly(line, i, pitch))
                        line[i].startsWord = false;
}

} // namespace reading
