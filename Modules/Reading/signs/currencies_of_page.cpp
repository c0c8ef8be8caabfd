// A till prints "RM" before every amount. In narrow letters some of them come out as "RH" or "RN", and the zero behind them as a
// letter; but the page has others that were read well.
#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "chr.h"
#include "figures/amounts.h"
#include "print/print_shape.h"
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

// What stands before an amount, in its word or in one of its own.
struct Currency {
    size_t first;
    Amount amount;
};

std::optional<Currency> currency_of(const ReadLine &line, const Amount &amount)
{
    constexpr size_t LONGEST = 3; // "EUR"
    size_t first = amount.first;
    while (first > 0 && amount.first - first < LONGEST && ChrIsUpper(line[first - 1].code) &&
           (first == amount.first || !line[first].startsWord))
        --first;
    const bool isWord = first < amount.first && (first == 0 || line[first].startsWord);
    return isWord ? std::optional(Currency{first, amount}) : std::nullopt;
}

template <class Use>
void for_each_currency(const PageToRead &page, std::vector<ReadZone> &zones, Use use)
{
    for (size_t zone = 0; zone < zones.size(); ++zone)
        if (!is_limited(page.jobs[zone].allowed))
            for (ReadLine &line : zones[zone].lines)
                for (size_t mark = 0; mark < line.size(); ++mark)
                    if (const auto amount = amount_at(line, mark, {RINGS, true}); amount && is_any_of(line[mark], u"."))
                        if (const auto currency = currency_of(line, *amount))
                            use(line, *currency);
}

// Narrow letters leave little of the strokes inside an M. The networks doubt what they see, and the ink still looks like that of others.
bool may_be_m(const PageToRead &page, const std::vector<ReadZone> &zones, const ReadLetter &letter)
{
    constexpr float SURE = 99;  // per cent
    constexpr float ALIKE = 52; // 13 to 49 on worn receipts; a clear H differs by 59
    if (!is_any_of(letter, u"HN") || letter.confidence >= SURE)
        return false;
    const PrintShape shape = measure_shape(page.bits, letter.box);
    const auto is_like = [&](const ReadLetter &other) {
        return is_any_of(other, u"M") && difference(shape, measure_shape(page.bits, other.box)) <= ALIKE;
    };
    return std::ranges::any_of(zones, [&](const ReadZone &zone) {
        return std::ranges::any_of(zone.lines,
                                   [&](const ReadLine &line) { return std::ranges::any_of(line, is_like); });
    });
}

std::u16string text_of(const ReadLine &line, const Currency &currency)
{
    std::u16string text;
    for (size_t i = currency.first; i < currency.amount.first; ++i)
        text += I2U(line[i].code);
    return text;
}

bool is_read_well(const ReadLine &line, const Amount &amount)
{
    return std::none_of(line.begin() + long(amount.first), line.begin() + long(amount.end()),
                        [](const ReadLetter &letter) { return is_any_of(letter, RINGS); });
}

// "RM4. 00" and "RM4.0 0".
void join_cents(ReadLine &line, const Amount &amount)
{
    ReadLetter &tens = line[amount.mark + 1], &ones = line[amount.mark + 2];
    if (ones.box.left - tens.box.right < tens.box.height() && has_false_spaces(line, amount))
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
    constexpr size_t NEARLY_ALL = 80;         // per cent
    std::map<std::u16string, size_t> amounts; // behind each currency, also where its M is none
    std::set<std::u16string> known;           // those before one that was read well
    size_t all = 0;
    const auto meant = [&](const ReadLine &line, const Currency &currency) {
        std::u16string text = text_of(line, currency);
        if (text.size() == SHORTEST && may_be_m(page, zones, line[currency.amount.first - 1]))
            text.back() = u'M';
        return text;
    };
    for_each_currency(page, zones, [&](ReadLine &line, const Currency &currency) {
        const std::u16string text = text_of(line, currency);
        ++amounts[meant(line, currency)];
        all += text.size() >= SHORTEST;
        if (is_read_well(line, currency.amount))
            known.insert(text);
    });
    for_each_currency(page, zones, [&](ReadLine &line, const Currency &currency) {
        if (const std::u16string usual = meant(line, currency);
            usual != text_of(line, currency) && known.contains(usual) && 100 * amounts[usual] >= NEARLY_ALL * all)
            change(line[currency.amount.first - 1], u'M');
        const std::u16string text = text_of(line, currency);
        if (text.size() < SHORTEST || line[currency.amount.first].startsWord || !known.contains(text))
            return;
        for (size_t i = currency.amount.first; i < currency.amount.end(); ++i)
            if (is_any_of(line[i], RINGS))
                change(line[i], u'0');
        if (amounts[text] >= SEVERAL)
            join_cents(line, currency.amount);
    });
}

} // namespace reading
