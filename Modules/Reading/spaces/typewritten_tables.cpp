#include <algorithm>
#include <cmath>
#include <string_view>

#include "chr.h"
#include "figures/amounts.h"
#include "medians.h"
#include "print/zones.h"
#include "spaces/spaces.h"

namespace reading {
namespace {

constexpr float SAME = 0.15f; // of the pitch

// From the middle of a letter to that of another.
float step(const ReadLetter &last, const ReadLetter &next)
{
    return float(next.box.left + next.box.right - last.box.left - last.box.right) / 2;
}

bool is_step(float step, float pitch) { return std::abs(step - pitch) <= SAME * pitch; }

template <class Is>
std::vector<float> steps_between(const ReadLine &line, Is is)
{
    std::vector<float> steps;
    for (size_t i = 1; i < line.size(); ++i)
        if (!line[i].startsWord && is(line[i - 1]) && is(line[i]))
            steps.push_back(step(line[i - 1], line[i]));
    return steps;
}

bool are_even(const std::vector<float> &steps, float pitch, size_t percent)
{
    const auto even = std::ranges::count_if(steps, [=](float step) { return is_step(step, pitch); });
    return 100 * size_t(even) >= percent * steps.size();
}

// The step from letter to letter in each line; 0 where they are not as even as a typewriter's. A till prints some lines in larger
// letters.
std::vector<float> pitches_of(const ReadZone &zone)
{
    constexpr size_t ENOUGH = 20, OF_LINE = 4;
    constexpr size_t EVEN = 90, EVEN_IN_LINES = 95; // per cent; capitals of one line are often as even by chance
    std::vector<float> all, ofLines, pitches;       // the second in steps of their line
    for (const ReadLine &line : zone.lines) {
        const std::vector<float> steps = steps_between(line, [](const ReadLetter &l) { return ChrIsAlpha(l.code); });
        const float pitch = steps.size() >= OF_LINE ? median(steps) : 0;
        all.insert(all.end(), steps.begin(), steps.end());
        for (const float step : steps)
            if (pitch > 0)
                ofLines.push_back(step / pitch);
        pitches.push_back(pitch);
    }
    const float usual = median(all);
    if (ofLines.size() >= ENOUGH && are_even(ofLines, 1, EVEN_IN_LINES))
        std::ranges::replace(pitches, 0.0f, usual);
    else
        pitches.assign(pitches.size(), all.size() >= ENOUGH && are_even(all, usual, EVEN) ? usual : 0);
    return pitches;
}

// Its ink may stand anywhere in its place, close to the figure before it.
bool is_decimal_point(const ReadLine &line, size_t i)
{
    return (line[i].code == U2I(u'.') || line[i].code == U2I(u',')) && i > 0 && is_figure(line[i - 1]) &&
           i + 1 < line.size() && is_figure(line[i + 1]);
}

// All letters of the word before and of the one that begins here are a step apart.
bool stand_evenly(const ReadLine &line, size_t i, float pitch)
{
    size_t last = i - 1, end = i + 1;
    while (last > 0 && !line[last].startsWord)
        --last;
    while (end < line.size() && !line[end].startsWord)
        ++end;
    for (size_t next = last + 1; next < end; ++next)
        if (!is_decimal_point(line, next)) {
            if (!is_step(step(line[last], line[next]) - float(next - last - 1) * pitch, pitch))
                return false;
            last = next;
        }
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

// The white between words, in steps of their line; 0 in other print than a till's. Its letters are all as wide, though it prints some
// lines larger, and a receipt is rarely flat.
float space_of_till(const std::vector<ReadZone> &zones)
{
    constexpr size_t ENOUGH = 50, OF_LINE = 4;
    constexpr size_t EVEN = 74;      // per cent; at most 73 on most pages in other print
    std::vector<float> steps, white; // in steps of their line
    for (const ReadZone &zone : zones)
        for (const ReadLine &line : zone.lines) {
            const std::vector<float> ofLine =
                steps_between(line, [](const ReadLetter &l) { return ChrIsAlpha(l.code); });
            const float pitch = ofLine.size() >= OF_LINE ? median(ofLine) : 0;
            if (pitch <= 0)
                continue;
            for (const float step : ofLine)
                steps.push_back(step / pitch);
            for (size_t i = 1; i < line.size(); ++i)
                if (line[i].startsWord && ChrIsAlpha(line[i - 1].code) && ChrIsAlpha(line[i].code))
                    white.push_back(float(line[i].box.left - line[i - 1].box.right) / pitch);
        }
    const bool isTill = steps.size() >= ENOUGH && !white.empty() && are_even(steps, 1, EVEN);
    return isTill ? value_at(white, white.size() / 4) : 0; // columns stand further apart
}

// "39. 80", "7.0 0" and "250 .00": the point stands at one side of its place, and the white beside it passes for a space. A space
// would have a place of its own, and be as wide as others: capitals and italics of other print may stand as evenly as a till's.
void join_cents(ReadLine &line, const Amount &amount, float space)
{
    constexpr float EVEN = 1.15f; // steps at most; in "9. 3 1/2 cups" it is one and a third from the 3 to the 1
    const ReadLetter &last = line[amount.mark - 1];
    ReadLetter &point = line[amount.mark], &tens = line[amount.mark + 1], &ones = line[amount.mark + 2];
    const float pitch = ones.startsWord ? step(last, tens) / 2 : step(tens, ones);
    const int figure = std::max(tens.box.width(), ones.box.width()); // a 1 is narrow
    const auto white_beside_point = [&](float fromFigure) {
        return fromFigure - float(point.box.width() + figure) / 2;
    };
    if (has_false_spaces(line, amount) &&
        (!point.startsWord || white_beside_point(step(last, point)) < space * pitch) &&
        (!tens.startsWord || white_beside_point(step(point, tens)) < space * pitch) &&
        (!ones.startsWord || step(tens, ones) < EVEN * pitch))
        point.startsWord = tens.startsWord = ones.startsWord = false;
}

bool is_comma(const ReadLetter &letter) { return letter.code == U2I(u','); }

// "13, 33, 34" in an index, whose other print may be as even as a till's.
bool has_lists_of_numbers(const std::vector<ReadZone> &zones)
{
    const auto is_list = [&](const ReadLine &line, size_t comma) {
        const auto amount = is_comma(line[comma]) ? amount_at(line, comma, {.spaces = true}) : std::nullopt;
        const size_t next = amount ? amount->end() : line.size();
        return next + 1 < line.size() && is_comma(line[next]) && is_figure(line[next + 1]);
    };
    for (const ReadZone &zone : zones)
        for (const ReadLine &line : zone.lines)
            for (size_t i = 0; i < line.size(); ++i)
                if (is_list(line, i))
                    return true;
    return false;
}

} // namespace

void join_typewritten_cells(std::vector<ReadZone> &zones)
{
    const bool hasLists = has_lists_of_numbers(zones);
    for (ReadZone &zone : zones) {
        const std::vector<float> pitches = pitches_of(zone);
        for (size_t i = 0; i < zone.lines.size(); ++i) {
            ReadLine &line = zone.lines[i];
            for (size_t j = 1; j < line.size() && pitches[i] > 0; ++j)
                if (line[j].startsWord && !(hasLists && is_comma(line[j - 1])) && may_be_number(line[j - 1], line[j]) &&
                    stand_evenly(line, j, pitches[i]))
                    line[j].startsWord = false;
        }
    }
    if (const float space = space_of_till(zones); space > 0 && !hasLists)
        for (ReadZone &zone : zones)
            for (ReadLine &line : zone.lines)
                for (size_t mark = 0; mark < line.size(); ++mark)
                    if (const auto amount = amount_at(line, mark, {.spaces = true}))
                        join_cents(line, *amount, space);
}

} // namespace reading
