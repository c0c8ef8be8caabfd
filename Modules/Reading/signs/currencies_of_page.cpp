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
    ReadLine *line;
    size_t first;
    Amount amount;

    ReadLetter &last() const { return (*line)[amount.first - 1]; }
    std::u16string text() const
    {
        std::u16string text;
        for (size_t i = first; i < amount.first; ++i)
            text += I2U((*line)[i].code);
        return text;
    }
};

std::optional<Currency> currency_of(ReadLine &line, const Amount &amount)
{
    constexpr size_t LONGEST = 3; // "EUR"
    size_t first = amount.first;
    while (first > 0 && amount.first - first < LONGEST && ChrIsUpper(line[first - 1].code) &&
           (first == amount.first || !line[first].startsWord))
        --first;
    const bool isWord = first < amount.first && (first == 0 || line[first].startsWord);
    return isWord ? std::optional(Currency{&line, first, amount}) : std::nullopt;
}

std::vector<Currency> find_currencies(const PageToRead &page, std::vector<ReadZone> &zones)
{
    std::vector<Currency> found;
    for (size_t zone = 0; zone < zones.size(); ++zone)
        if (!is_limited(page.jobs[zone].allowed))
            for (ReadLine &line : zones[zone].lines)
                for (size_t mark = 0; mark < line.size(); ++mark)
                    if (const auto amount = amount_at(line, mark, {RINGS, true}); amount && is_any_of(line[mark], u"."))
                        if (const auto currency = currency_of(line, *amount))
                            found.push_back(*currency);
    return found;
}

// Narrow letters leave little of the strokes inside an M. The networks doubt what they see, and the ink still looks like that of the
// page's others.
class LettersLikeM {
public:
    LettersLikeM(const PageToRead &page, const std::vector<ReadZone> &zones) : page_(page), zones_(zones) {}

    bool include(const ReadLetter &letter)
    {
        constexpr float SURE = 99;  // per cent
        constexpr float ALIKE = 52; // 13 to 49 on worn receipts; a clear H differs by 59
        if (!is_any_of(letter, u"HN") || letter.confidence >= SURE)
            return false;
        if (!others_)
            measure_others();
        const PrintShape shape = measure_shape(page_.bits, letter.box);
        return std::ranges::any_of(*others_, [&](const PrintShape &m) { return difference(shape, m) <= ALIKE; });
    }

private:
    void measure_others()
    {
        others_.emplace();
        for (const ReadZone &zone : zones_)
            for (const ReadLine &line : zone.lines)
                for (const ReadLetter &letter : line)
                    if (is_any_of(letter, u"M"))
                        others_->push_back(measure_shape(page_.bits, letter.box));
    }

    const PageToRead &page_;
    const std::vector<ReadZone> &zones_;
    std::optional<std::vector<PrintShape>> others_; // few pages need them
};

bool has_amount_read_well(const Currency &currency)
{
    const auto first = currency.line->begin();
    return std::none_of(first + long(currency.amount.first), first + long(currency.amount.end()),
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
    constexpr size_t NEARLY_ALL = 80; // per cent
    const std::vector<Currency> currencies = find_currencies(page, zones);
    LettersLikeM lettersLikeM(page, zones);
    std::vector<std::u16string> meant;        // of each currency, "RM" for "RH"
    std::map<std::u16string, size_t> amounts; // behind what is meant
    std::set<std::u16string> known;           // those before an amount that was read well
    size_t all = 0;
    for (const Currency &currency : currencies) {
        const std::u16string text = currency.text();
        meant.push_back(text);
        if (text.size() == SHORTEST && lettersLikeM.include(currency.last()))
            meant.back().back() = u'M';
        ++amounts[meant.back()];
        all += text.size() >= SHORTEST;
        if (has_amount_read_well(currency))
            known.insert(text);
    }
    for (size_t i = 0; i < currencies.size(); ++i) {
        const Currency &currency = currencies[i];
        if (meant[i] != currency.text() && known.contains(meant[i]) && 100 * amounts[meant[i]] >= NEARLY_ALL * all)
            change(currency.last(), u'M');
        ReadLine &line = *currency.line;
        const Amount &amount = currency.amount;
        const std::u16string text = currency.text();
        if (text.size() < SHORTEST || line[amount.first].startsWord || !known.contains(text))
            continue;
        for (size_t place = amount.first; place < amount.end(); ++place)
            if (is_any_of(line[place], RINGS))
                change(line[place], u'0');
        if (amounts[text] >= SEVERAL)
            join_cents(line, amount);
    }
}

} // namespace reading
