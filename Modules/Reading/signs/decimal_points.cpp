// A comma that lost its tail looks like a point, so its shape alone does not tell. But a page writes its numbers in one way: where others
// have points, and none has a comma with its tail, it is a point, as commas do not all lose their tails; and where most
// amounts have commas, a point in the same place is one that lost it.
#include <algorithm>
#include <string_view>

#include "chr.h"
#include "figures/amounts.h"
#include "medians.h"
#include "print/zones.h"
#include "signs/signs.h"

namespace reading {
namespace {

constexpr char16_t POINT = u'.', COMMA = u',';

bool is_mark(const ReadLetter &letter) { return letter.code == U2I(POINT) || letter.code == U2I(COMMA); }

float figure_height(const ReadLine &line, size_t comma)
{
    return float(std::max(line[comma - 1].box.height(), line[comma + 1].box.height()));
}

float pixels_below(const ReadLine &line, size_t comma)
{
    return float(line[comma].box.bottom - std::max(line[comma - 1].box.bottom, line[comma + 1].box.bottom));
}

bool has_tail(const ReadLine &line, size_t comma)
{
    constexpr float HIGH = 0.25f, BELOW = 0.045f; // heights of a figure
    const float figure = figure_height(line, comma);
    return float(line[comma].box.height()) > HIGH * figure || pixels_below(line, comma) > BELOW * figure;
}

// A point of a coarse scan may reach a pixel below the line. On a shade it may reach further, but there the dots around it join it to
// its figures.
bool has_clear_tail(const ReadLine &line, size_t comma)
{
    constexpr float POINT_BELOW = 1, BELOW = 0.06f; // pixels, heights of a figure
    const Box &box = line[comma].box;
    return pixels_below(line, comma) > std::max(POINT_BELOW, BELOW * figure_height(line, comma)) &&
           box.left > line[comma - 1].box.right && box.right < line[comma + 1].box.left;
}

// Groups of figures with points or commas between them.
struct Number {
    ReadLine *line;
    size_t first, end;
    std::vector<size_t> marks; // their places

    ReadLetter &mark(size_t i) const { return (*line)[marks[i]]; }
    // Behind a mark.
    size_t figures(size_t i) const { return (i + 1 < marks.size() ? marks[i + 1] : end) - marks[i] - 1; }
};

std::vector<Number> find_numbers(std::vector<ReadZone> &zones)
{
    std::vector<Number> numbers;
    for (ReadZone &zone : zones)
        for (ReadLine &line : zone.lines)
            for (size_t first = 0, end; first < line.size(); first = end) {
                const auto goes_on = [&](size_t i) { return i < line.size() && !line[i].startsWord; };
                Number number{&line, first, 0, {}};
                for (end = first + 1; is_figure(line[first]) && goes_on(end); ++end)
                    if (is_mark(line[end]) && is_figure(line[end - 1]) && goes_on(end + 1) && is_figure(line[end + 1]))
                        number.marks.push_back(end);
                    else if (!is_figure(line[end]))
                        break;
                number.end = end;
                if (!number.marks.empty())
                    numbers.push_back(std::move(number));
            }
    return numbers;
}

void read_points(const std::vector<Number> &numbers)
{
    bool hasPoints = false, hasCommas = false;
    std::vector<ReadLetter *> doubtful;
    for (const Number &number : numbers)
        for (const size_t i : number.marks) {
            ReadLetter &mark = (*number.line)[i];
            if (mark.code == U2I(POINT))
                hasPoints = true;
            else if (has_tail(*number.line, i))
                hasCommas = true;
            else
                doubtful.push_back(&mark);
        }
    if (hasPoints && !hasCommas)
        for (ReadLetter *letter : doubtful)
            letter->code = U2I(POINT);
}

constexpr size_t THOUSAND = 3, CENTS = Amount::CENTS; // figures

// "192.168.200.38": four groups, none above 255.
bool is_address(const Number &number)
{
    constexpr size_t GROUPS = 4, LAST = 255;
    for (size_t i = number.first, value = 0; i < number.end; ++i) {
        value = is_figure((*number.line)[i]) ? 10 * value + ((*number.line)[i].code - U2I(u'0')) : 0;
        if (value > LAST)
            return false;
    }
    return number.marks.size() + 1 == GROUPS;
}

// "69,334", also before cents; but neither "0.334" nor the "1.250 kg" of a scale.
bool has_thousands(const Number &number)
{
    const ReadLine &line = *number.line;
    const size_t before = number.marks[0] - number.first, last = number.marks.size() - 1;
    const bool isMeasure = number.end < line.size() && ChrIsAlpha(line[number.end].code);
    for (size_t i = 0; i < last; ++i)
        if (number.figures(i) != THOUSAND)
            return false;
    return before <= THOUSAND && line[number.first].code != U2I(u'0') &&
           (last > 0 ? number.figures(last) == THOUSAND || number.figures(last) == CENTS
                     : number.figures(0) == THOUSAND && !isMeasure);
}

bool has_cents(const Number &number) { return number.figures(number.marks.size() - 1) == CENTS; }

// "17.64 €" and "775.43"; others may be a time or a day, and dollars have a point everywhere.
bool is_money(const Number &number)
{
    constexpr std::u16string_view WITH_POINTS = u"$\u00A3\u00A5";
    constexpr int LAST_DAY = 31;
    const ReadLine &line = *number.line;
    const auto has = [&](size_t i, std::u16string_view signs) {
        return i < line.size() && signs.find(I2U(line[i].code)) != signs.npos;
    };
    const auto figure = [&](size_t i) { return line[i].code - U2I(u'0'); };
    const size_t figures = number.marks[0] - number.first;
    const bool isNoDay =
        figures > 2 || (figures == 2 && 10 * figure(number.first) + figure(number.first + 1) > LAST_DAY);
    return !has(number.first - 1, WITH_POINTS) && !has(number.end, WITH_POINTS) &&
           (isNoDay || has(number.first - 1, u"\u20AC") || has(number.end, u"\u20AC"));
}

// How the numbers of a page are written: how many have a point there, and how many a comma.
struct Habits {
    size_t cents[2] = {}, thousands[2] = {};
    size_t amounts[2] = {};   // of those with cents, those that stand in no sentence
    bool clearCommas = false; // whether any is surely none of the points
};

// The points of a till grow with the heat, and those of a photograph with its blur, but none reaches below the line as the commas
// of a page do. Those of small print may not.
bool is_on_page_of_points(const Number &number, const Habits &habits)
{
    constexpr size_t ENOUGH = 3;
    constexpr float SMALL = 22; // pixels
    return !habits.clearCommas && habits.cents[false] >= std::max(ENOUGH, habits.cents[true]) &&
           habits.amounts[false] >= habits.amounts[true] && figure_height(*number.line, number.marks[0]) >= SMALL;
}

// As most do, if they are enough.
bool is_usual(const size_t (&counts)[2], bool comma)
{
    constexpr size_t ENOUGH = 5, TIMES = 2;
    return counts[comma] >= std::max(ENOUGH, TIMES * counts[!comma]);
}

// The commas of some typefaces stand on the line, and those of a dark copy touch their figures. But they are higher than the points
// of their page, and reach lower.
bool has_clear_commas(const std::vector<Number> &numbers)
{
    constexpr float HIGHER = 1.4f, LOWER = 1; // times a point, where grown ones reach 1.3; pixels
    std::vector<float> heights, below;        // of the points, in heights of a figure
    const auto height = [](const ReadLine &line, size_t i) {
        return float(line[i].box.height()) / figure_height(line, i);
    };
    for (const Number &number : numbers)
        for (const size_t i : number.marks)
            if (const ReadLine &line = *number.line; line[i].code == U2I(POINT)) {
                heights.push_back(height(line, i));
                below.push_back(pixels_below(line, i) / figure_height(line, i));
            }
    const float usual = median(heights), reach = median(below);
    const auto is_clear = [&](const ReadLine &line, size_t i) {
        return has_clear_tail(line, i) ||
               (height(line, i) > HIGHER * usual && pixels_below(line, i) > reach * figure_height(line, i) + LOWER);
    };
    return std::ranges::any_of(numbers, [&](const Number &number) {
        const ReadLine &line = *number.line;
        return std::ranges::any_of(number.marks,
                                   [&](size_t i) { return line[i].code == U2I(COMMA) && is_clear(line, i); });
    });
}

Habits habits_of(const std::vector<Number> &numbers)
{
    Habits habits;
    habits.clearCommas = has_clear_commas(numbers);
    for (const Number &number : numbers) {
        if (number.marks.size() == 1) {
            const bool comma = number.mark(0).code == U2I(COMMA);
            if (has_cents(number)) {
                ++habits.cents[comma];
                habits.amounts[comma] += !is_in_sentence(*number.line, {number.first, number.marks[0]});
            } else if (has_thousands(number))
                ++habits.thousands[comma];
        }
    }
    return habits;
}

// "1.250.80" and "442.667.88".
bool has_like_marks(const Number &number)
{
    const auto is_like_first = [&](size_t i) { return (*number.line)[i].code == number.mark(0).code; };
    return number.marks.size() > 1 && std::ranges::all_of(number.marks, is_like_first);
}

const Box &end_of(const Number &number) { return (*number.line)[number.end - 1].box; }

// Amounts end below each other, and many have no thousands. Article numbers have a column of their own.
bool is_below_amounts(const Number &number, const std::vector<Number> &others)
{
    int amounts = 0;
    for (const Number &other : others)
        if (has_cents(other) && std::abs(end_of(other).right - end_of(number).right) < end_of(number).height())
            amounts += has_like_marks(other) ? -1 : 1;
    return amounts >= 0;
}

// A price list, or a bill. Faded points that look like commas stand on the line; where one clearly has a tail, the column mixes
// prices with times, or euros with dollars. Figures that are listed in a sentence, as "12,14", stand below no such numbers.
bool is_in_column_of_points(const Number &number, const std::vector<Number> &others)
{
    constexpr int ENOUGH = 2;
    int points = 0;
    for (const Number &other : others) {
        if (!has_cents(other) || std::abs(end_of(other).right - end_of(number).right) >= end_of(number).height())
            continue;
        if (other.mark(other.marks.size() - 1).code == U2I(POINT))
            ++points;
        else if (has_clear_tail(*other.line, other.marks.back()))
            return false;
    }
    return points >= ENOUGH;
}

// A point may stand for a comma that lost its tail; the other way round only where both marks of a number are alike, or it
// stands in a column of points, or on a page of them.
void read_marks(const Number &number, const std::vector<Number> &others, const Habits &habits)
{
    constexpr float DOUBTFUL = 90; // per cent
    const size_t last = number.marks.size() - 1;
    const bool commaBeforeCents = is_usual(habits.cents, true);
    if (last == 0) {
        ReadLetter &mark = number.mark(0);
        if (mark.code == U2I(COMMA)) {
            if (has_cents(number) && (is_on_page_of_points(number, habits) ||
                                      (is_usual(habits.cents, false) && is_in_column_of_points(number, others))))
                mark.code = U2I(POINT);
            return;
        }
        if (has_cents(number) && commaBeforeCents && is_money(number)) {
            mark.code = U2I(COMMA);
            mark.confidence = std::min(mark.confidence, DOUBTFUL);
        } else if (has_thousands(number) && !habits.cents[false] && is_usual(habits.thousands, true)) {
            mark.code = U2I(COMMA);
        }
    } else if (has_thousands(number) && has_cents(number) && !is_address(number) && has_like_marks(number) &&
               (commaBeforeCents || is_usual(habits.cents, false)) && is_below_amounts(number, others)) {
        for (size_t i = 0; i <= last; ++i)
            number.mark(i).code = U2I((i == last) == commaBeforeCents ? COMMA : POINT);
    }
}

} // namespace

void correct_decimal_points(std::vector<ReadZone> &zones)
{
    const std::vector<Number> numbers = find_numbers(zones);
    read_points(numbers);
    const Habits habits = habits_of(numbers);
    for (const Number &number : numbers)
        read_marks(number, numbers, habits);
}

} // namespace reading
