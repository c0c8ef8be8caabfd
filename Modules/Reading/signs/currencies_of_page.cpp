// A till prints "RM" before every amount. In narrow letters some of them come out as "RH" or "RN", and the zero behind them as a
// letter; but the page has others that were read well.
#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <string_view>

#include "chr.h"
#include "print/zones.h"
#include "signs/signs.h"

namespace reading {
namespace {

constexpr float DOUBTFUL = 90; // per cent
constexpr std::u16string_view RINGS = u"ODQ";

bool is_any_of(const ReadLetter &letter, std::u16string_view codes)
{
    return codes.find(I2U(letter.code)) != codes.npos;
}

// "12.50", also where its cents are parted, as "4.0 0".
bool is_amount(const ReadLine &line, size_t first, std::u16string_view alsoFigures)
{
    constexpr size_t CENTS = 2;
    const auto is_part = [&](size_t i) {
        return i < line.size() && (i == first || !line[i].startsWord) &&
               (is_figure(line[i]) || is_any_of(line[i], alsoFigures));
    };
    size_t point = first;
    while (is_part(point))
        ++point;
    return point > first && point + CENTS < line.size() && !line[point].startsWord && is_any_of(line[point], u".") &&
           is_figure(line[point + 1]) && is_figure(line[point + CENTS]);
}

// What stands before an amount, in its word or in one of its own.
struct Currency {
    size_t first, amount;
};

template <class Use>
void for_each_currency(const PageToRead &page, std::vector<ReadZone> &zones, Use use)
{
    constexpr size_t LONGEST = 3; // "EUR"
    for (size_t zone = 0; zone < zones.size(); ++zone)
        if (!is_limited(page.jobs[zone].allowed))
            for (ReadLine &line : zones[zone].lines)
                for (size_t first = 0; first < line.size(); ++first)
                    for (size_t end = first + 1; end < line.size() && end <= first + LONGEST; ++end) {
                        if ((first > 0 && !line[first].startsWord) || !ChrIsUpper(line[end - 1].code) ||
                            (end - 1 > first && line[end - 1].startsWord))
                            break;
                        if (is_amount(line, end, RINGS)) {
                            use(line, Currency{first, end});
                            break;
                        }
                    }
}

std::u16string text_of(const ReadLine &line, const Currency &currency)
{
    std::u16string text;
    for (size_t i = currency.first; i < currency.amount; ++i)
        text += I2U(line[i].code);
    return text;
}

// "RM4. 00" and "RM4.0 0": a point has no more room than a figure, and a space would have its own.
void join_cents(ReadLine &line, size_t point)
{
    constexpr float SPACE = 2.5f; // steps from figure to figure
    ReadLetter &tens = line[point + 1], &ones = line[point + 2];
    const auto step = [](const ReadLetter &last, const ReadLetter &next) {
        return float(next.box.left + next.box.right - last.box.left - last.box.right) / 2;
    };
    const bool isEnd = point + 3 == line.size() || line[point + 3].startsWord || !is_figure(line[point + 3]);
    if (isEnd && ones.box.left - tens.box.right < tens.box.height() &&
        step(line[point - 1], tens) < SPACE * step(tens, ones))
        tens.startsWord = ones.startsWord = false;
}

void change(ReadLetter &letter, char16_t code)
{
    letter.code = U2I(code);
    letter.confidence = std::min(letter.confidence, DOUBTFUL);
}

} // namespace

void compare_currencies(const PageToRead &page, std::vector<ReadZone> &zones)
{
    constexpr size_t SHORTEST = 2; // "NO.15" is a number, also where an N stands before amounts
    constexpr size_t SEVERAL = 2;
    std::map<std::u16string, size_t> amounts; // behind each currency
    std::set<std::u16string> known;           // those before one that was read well
    for_each_currency(page, zones, [&](ReadLine &line, const Currency &currency) {
        const std::u16string text = text_of(line, currency);
        ++amounts[text];
        if (is_amount(line, currency.amount, {}))
            known.insert(text);
    });
    const auto is_known_with_m = [&](std::u16string text) {
        text.back() = u'M';
        return text.size() == 2 && known.contains(text);
    };
    for_each_currency(page, zones, [&](ReadLine &line, const Currency &currency) {
        ReadLetter &last = line[currency.amount - 1];
        if (is_any_of(last, u"HNWK") && is_known_with_m(text_of(line, currency)))
            change(last, u'M');
        const std::u16string text = text_of(line, currency);
        if (text.size() < SHORTEST || line[currency.amount].startsWord || !known.contains(text))
            return;
        size_t point = currency.amount;
        for (; !is_any_of(line[point], u"."); ++point)
            if (!is_figure(line[point]))
                change(line[point], u'0');
        if (amounts[text] >= SEVERAL)
            join_cents(line, point);
    });
}

} // namespace reading
