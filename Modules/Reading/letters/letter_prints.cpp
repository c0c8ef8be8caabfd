#include "letters/letter_prints.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <string_view>

#include "chr.h"
#include "letters/spellings.h"
#include "medians.h"

namespace reading {
namespace {

constexpr float MOST = 6; // doubt

int distance(const ReadLetter &a, const ReadLetter &b)
{
    constexpr int BESIDE = 4; // counts a fourth of what lies below
    return std::abs(a.box.top - b.box.top) + std::abs(a.box.left - b.box.left) / BESIDE;
}

// Of one size and weight.
bool are_of_one_type(const ReadLetter &a, const ReadLetter &b)
{
    constexpr float OTHER_SIZE = 0.15f, OTHER_WEIGHT = 0.15f, BLUR = 1.2f; // of the larger one; pixels
    const auto [low, high] = std::minmax({a.box.height(), b.box.height()});
    return float(high - low) <= OTHER_SIZE * float(high) &&
           std::abs(a.stroke - b.stroke) <= BLUR + OTHER_WEIGHT * std::max(a.stroke, b.stroke);
}

// From the first value on there is doubt, from the last one on there is no more of it.
float doubt_between(float first, float last, float value)
{
    return MOST * std::clamp((value - first) / (last - first), 0.0f, 1.0f);
}

// The nearest ones of these, which have their distances first.
template <class Value>
std::vector<Value> nearest(std::vector<std::pair<int, Value>> all, size_t most)
{
    const size_t count = std::min(all.size(), most);
    std::partial_sort(all.begin(), all.begin() + long(count), all.end());
    std::vector<Value> values;
    for (size_t i = 0; i < count; ++i)
        values.push_back(all[i].second);
    return values;
}

} // namespace

LetterPrints::Kind LetterPrints::kind_of(const ReadLine &line, size_t at)
{
    constexpr std::u16string_view OF[KINDS] = {u"ABDEFHKLMNPRTVWXY", u"hkl", u"1247", u"mnruvwxz"};
    const char16_t code = I2U(line[at].code);
    const bool begins = at == 0 || line[at].startsWord;
    if ((code == u'l' && (begins || !ChrIsLower(line[at - 1].code))) || (code == u'1' && begins))
        return KINDS; // may be an I
    if (code == u'I' && begins && line[at].known && at + 1 < line.size() && !line[at + 1].startsWord &&
        ChrIsLower(line[at + 1].code))
        return CAPITALS; // "In" and "Isla"; a text may have no others
    return Kind(std::ranges::find_if(OF, [&](std::u16string_view codes) { return is_any_of(code, codes); }) - OF);
}

void LetterPrints::add_ratios(const ReadLine &line)
{
    std::array<float, KINDS> heights{}, counts{};
    for (size_t i = 0; i < line.size(); ++i)
        if (const Kind kind = kind_of(line, i); kind != KINDS) {
            heights[kind] += float(line[i].box.height());
            ++counts[kind];
        }
    for (size_t kind = 0; kind < KINDS; ++kind)
        if (counts[kind] > 0 && counts[CAPITALS] > 0)
            ratios_[kind].push_back(heights[kind] / counts[kind] / (heights[CAPITALS] / counts[CAPITALS]));
}

void LetterPrints::add(const ReadLine &line)
{
    constexpr float SURE = 97; // per cent
    add_ratios(line);
    for (size_t i = 0; i < line.size(); ++i) {
        if (line[i].confidence < SURE)
            continue;
        const char16_t code = I2U(line[i].code);
        const Kind kind = kind_of(line, i);
        const bool isBehindFigure = i > 0 && !line[i].startsWord && is_figure(line[i - 1]);
        const bool isBeforeLetter = i + 1 < line.size() && !line[i + 1].startsWord && ChrIsAlpha(line[i + 1].code);
        const auto put = [&](Prints &prints, bool isOne) {
            if (isOne)
                prints.push_back({&line, i});
        };
        put(capitals_, kind == CAPITALS);
        put(tall_, kind == TALL);
        put(smallLs_, kind == TALL && code == u'l');
        put(capitalIs_, code == u'I' && line[i].known && isBeforeLetter);
        put(ones_, code == u'1' && isBehindFigure);
        put(zeros_, code == u'0' && isBehindFigure);
        put(broad_, is_any_of(code, u"CDGHNQU"));
    }
}

float LetterPrints::capital_height(const Print &print)
{
    constexpr size_t NEAR = 8; // photographed lines grow to one side
    std::vector<std::pair<int, float>> around;
    for (size_t i = 0; i < print.line->size(); ++i)
        if (const Kind kind = kind_of(*print.line, i); i != print.at && kind != KINDS && !ratios_[kind].empty())
            around.emplace_back(distance((*print.line)[i], print.letter()),
                                float((*print.line)[i].box.height()) / median(ratios_[kind]));
    std::vector<float> heights = nearest(std::move(around), NEAR);
    std::ranges::sort(heights);
    const auto rim = long(heights.size() / 4); // misread, or broken
    return heights.empty() ? 0
                           : std::accumulate(heights.begin() + rim, heights.end() - rim, 0.0f) /
                                 float(long(heights.size()) - 2 * rim);
}

float LetterPrints::height(const Print &print)
{
    const auto [place, isNew] = heights_.try_emplace(&print.letter());
    if (const float capital = isNew ? capital_height(print) : 0; capital > 0)
        place->second = float(print.letter().box.height()) / capital;
    return place->second;
}

float LetterPrints::width(const Print &print)
{
    return float(print.letter().box.width()) / float(print.letter().box.height());
}

// None where there are too few.
std::vector<float> LetterPrints::values_near(const Prints &others, const Print &print, Measure measure)
{
    constexpr size_t FEW = 3, ENOUGH = 24;
    std::vector<std::pair<int, const Print *>> around;
    for (const Print &other : others)
        if (&other.letter() != &print.letter() && are_of_one_type(other.letter(), print.letter()))
            around.emplace_back(distance(other.letter(), print.letter()), &other);
    std::vector<float> values;
    for (const Print *other : nearest(std::move(around), ENOUGH))
        if (const float value = (this->*measure)(*other); value > 0)
            values.push_back(value);
    return values.size() < FEW ? std::vector<float>() : values;
}

// That part of them is narrower; 0 unknown.
float LetterPrints::width_near(const Prints &others, const Print &print, float part)
{
    const std::vector<float> widths = values_near(others, print, &LetterPrints::width);
    return widths.empty() ? 0 : value_at(widths, size_t(part * float(widths.size())));
}

float LetterPrints::doubt_of_width(const Print &print, char16_t sign)
{
    constexpr float NARROW = 0.2f, USUAL = 0.5f, BROAD = 0.9f; // parts of them are narrower
    constexpr float OTHER = 1.6f, TWICE = 2.1f;
    const float own = width(print);
    if (sign == u'1')
        return doubt_between(OTHER, TWICE, width_near(ones_, print, NARROW) / own);
    if (sign == u'I' || sign == u'l') {
        const float usual = width_near(sign == u'I' ? capitalIs_ : smallLs_, print, BROAD);
        return usual > 0 ? doubt_between(OTHER, TWICE, own / usual) : 0;
    }
    constexpr float TYPICAL = 1.3f, ALIKE = 1.14f; // widths of a zero
    const float zero = width_near(zeros_, print, USUAL), broad = width_near(broad_, print, 0.8f);
    const float capital = broad > 0 ? broad : TYPICAL * zero;
    if (zero == 0 || capital < ALIKE * zero) // as on a typewriter
        return 0;
    const float broader = (own - zero) / (capital - zero);
    return doubt_between(0.4f, 0.8f, sign == u'0' ? broader : 1 - broader);
}

// How far it is lower than the others, or higher, measured by how much they differ.
float LetterPrints::doubt_beside(const Prints &others, const Print &print, bool isLow)
{
    constexpr float LEAST_ERROR = 0.35f; // pixels
    constexpr float NINE_IN_TEN = 1.6f;  // errors
    std::vector<float> heights = values_near(others, print, &LetterPrints::height);
    const float own = height(print);
    if (heights.empty() || own == 0)
        return 0;
    const float usual = median(heights);
    for (float &other : heights)
        other = std::abs(other - usual);
    const float error = std::max(LEAST_ERROR / float(print.letter().box.height()),
                                 value_at(heights, heights.size() * 9 / 10) / NINE_IN_TEN);
    const float errors = std::max(0.0f, isLow ? usual - own : own - usual) / error;
    return std::min(MOST, errors * errors / 2);
}

float LetterPrints::doubt_of_height(const Print &print, char16_t sign)
{
    const float capital = doubt_beside(capitals_, print, false), tall = doubt_beside(tall_, print, true);
    return (sign == u'I' ? capital : tall) - std::min(capital, tall);
}

float LetterPrints::doubt(const ReadLine &line, size_t at, char16_t sign)
{
    constexpr int LEAST_HEIGHT = 10; // pixels
    const Print print{&line, at};
    if (print.letter().box.height() < LEAST_HEIGHT || !is_any_of(sign, u"1Il0O"))
        return 0;
    return doubt_of_width(print, sign) + (sign == u'I' || sign == u'l' ? doubt_of_height(print, sign) : 0);
}

bool LetterPrints::may_be(const ReadLine &line, size_t at, char16_t sign)
{
    constexpr float SEEN = 1.5f;
    const char16_t read = I2U(line[at].code);
    const bool isOfOneKind = ChrIsDigit(U2I(read)) == ChrIsDigit(U2I(sign)); // others are told by their widths only
    const auto doubt_of = [&](char16_t one) {
        return isOfOneKind ? doubt(line, at, one) : doubt_of_width({&line, at}, one);
    };
    const float own = doubt_of(read);
    return own >= SEEN && own >= doubt_of(sign) + SEEN;
}

} // namespace reading
