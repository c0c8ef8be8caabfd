#include "two_of_five.h"

#include <algorithm>
#include <numeric>
#include <optional>

namespace {

constexpr size_t FEWEST = 4; // digits: fewer are seen in letters, too
constexpr float QUIET = 5;   // widths of a narrow bar that must be white beside a code

struct Form {
    const char *start, *stop; // widths, from the first bar on
    size_t step;              // runs of a digit
    size_t next;              // from one run that counts to the next
};

constexpr Form FORMS[] = {{"1111", "311", 10, 2}, {"313111", "31113", 10, 2}, {"411111", "41111", 6, 1}};

// Whether the runs have the widths. Wide ones may be two to three times as wide as narrow ones, the widest up to four.
bool has_widths(const float *runs, const char *widths, float narrow)
{
    for (; *widths; ++widths, ++runs)
        if (*widths == '1' ? *runs < 0.4f * narrow || *runs > 1.6f * narrow
                           : *runs < 1.6f * narrow || *runs > float(*widths - '0' + 1) * narrow)
            return false;
    return true;
}

// Two of the five that count are wide; the others, and all that do not count, are narrow.
std::optional<int> read_digit(const float *runs, const Form &form, float &narrow)
{
    constexpr int PARITY = 16;
    static constexpr int WEIGHTS[] = {1, 2, 4, 7, PARITY};
    float narrowSum = 0;
    int narrowCount = 0, value = 0, wide = 0;
    const float total = std::accumulate(runs, runs + form.step, 0.0f);
    const float limit = 1.7f * total / (form.step == 10 ? 13.0f : 9.0f); // of wide bars that are 2.5 times as wide
    for (size_t i = 0; i < form.step; ++i) {
        if (runs[i] < limit) {
            narrowSum += runs[i];
            ++narrowCount;
        } else if (i % form.next || i / form.next > 4) {
            return {};
        } else {
            value += WEIGHTS[i / form.next];
            ++wide;
        }
    }
    if (wide != 2)
        return {};
    narrow = narrowSum / float(narrowCount);
    value %= PARITY;
    return value == 11 ? 0 : value; // 4 and 7
}

std::optional<Digits> read_from(const std::vector<float> &runs, size_t first, const Form &form)
{
    const size_t start = std::char_traits<char>::length(form.start), stop = std::char_traits<char>::length(form.stop);
    Digits digits{"", std::accumulate(runs.begin(), runs.begin() + long(first), 0.0f), 0};
    size_t at = first + start;
    float narrow = 0;
    while (at + form.step <= runs.size()) {
        float own = 0;
        const auto digit = read_digit(&runs[at], form, own);
        if (!digit || (narrow > 0 && (own < narrow / 1.5f || own > narrow * 1.5f)))
            break;
        if (narrow == 0 && (!has_widths(&runs[first], form.start, own) || runs[first - 1] < QUIET * own))
            return {};
        narrow = own;
        digits.text += char('0' + *digit);
        at += form.step;
    }
    if (digits.text.size() < FEWEST || at + stop >= runs.size() || !has_widths(&runs[at], form.stop, narrow) ||
        runs[at + stop] < QUIET * narrow)
        return {};
    digits.end = std::accumulate(runs.begin(), runs.begin() + long(at + stop), 0.0f);
    return digits;
}

} // namespace

std::vector<Digits> read_two_of_five(const std::vector<float> &runs, TwoOfFive kind)
{
    const Form &form = FORMS[int(kind)];
    std::vector<Digits> found;
    std::vector<float> way = runs;
    const float length = std::accumulate(runs.begin(), runs.end(), 0.0f);
    for (bool back : {false, true}) {
        for (size_t first = 1; first < way.size(); first += 2)
            if (auto digits = read_from(way, first, form)) {
                if (back)
                    *digits = {digits->text, length - digits->end, length - digits->start};
                found.push_back(*digits);
            }
        std::reverse(way.begin(), way.end());
    }
    return found;
}
