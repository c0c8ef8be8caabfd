// A till may print the code of the tax close behind each amount: "16.90SR". Where its first letter comes out as a figure, the amount has
// three decimals. So have weights, as "0.508KG", but other amounts of the page have no such code with one more letter, nor do the
// networks doubt the 8.
#include <algorithm>
#include <set>
#include <string>

#include "chr.h"
#include "figures/amounts.h"
#include "letters/letters.h"
#include "print/zones.h"

namespace reading {
namespace {

// The capitals from there to the end of their word; none in longer words.
std::u16string code_at(const ReadLine &line, size_t first)
{
    constexpr size_t LONGEST = 3; // "ZRL"
    std::u16string code;
    for (size_t i = first; i < line.size() && (i == first || !line[i].startsWord); ++i)
        if (ChrIsUpper(line[i].code) && code.size() < LONGEST)
            code += I2U(line[i].code);
        else
            return {};
    return code;
}

std::set<std::u16string> codes_of(const std::vector<ReadZone> &zones)
{
    std::set<std::u16string> codes;
    for (const ReadZone &zone : zones)
        for (const ReadLine &line : zone.lines)
            for (size_t mark = 0; mark < line.size(); ++mark)
                if (const auto amount = amount_at(line, mark))
                    codes.insert(code_at(line, amount->end()));
    return codes;
}

// The letter that a figure looks like; 0 for others.
char16_t letter_like(const ReadLetter &figure)
{
    constexpr std::u16string_view FIGURES = u"0258", LETTERS = u"OZSS";
    const size_t place = FIGURES.find(I2U(figure.code));
    return place == FIGURES.npos ? u'\0' : LETTERS[place];
}

// The third figure behind a point, before capitals in the same word.
bool is_behind_cents(const ReadLine &line, size_t i)
{
    return i > Amount::CENTS && i + 1 < line.size() && !line[i].startsWord && !line[i + 1].startsWord &&
           amount_at(std::span(line).first(i), i - Amount::CENTS - 1);
}

} // namespace

void read_codes_behind_amounts(const PageToRead &page, std::vector<ReadZone> &zones)
{
    constexpr float SURE = 99, DOUBTFUL = 90; // per cent
    const std::set<std::u16string> codes = codes_of(zones);
    const auto ends_one = [&](const std::u16string &end) {
        return !end.empty() && std::ranges::any_of(codes, [&](const std::u16string &code) {
            return code.size() == end.size() + 1 && code.ends_with(end);
        });
    };
    for (size_t zone = 0; zone < zones.size(); ++zone)
        if (!is_limited(page.jobs[zone].allowed))
            for (ReadLine &line : zones[zone].lines)
                for (size_t i = 0; i < line.size(); ++i)
                    if (const char16_t letter = letter_like(line[i]); letter && line[i].confidence < SURE &&
                                                                      is_behind_cents(line, i) &&
                                                                      ends_one(code_at(line, i + 1))) {
                        line[i].code = U2I(letter);
                        line[i].confidence = std::min(line[i].confidence, DOUBTFUL);
                    }
}

} // namespace reading
