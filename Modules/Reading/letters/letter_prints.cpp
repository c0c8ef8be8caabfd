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

float proportion(const ReadLetter &letter) { return float(letter.box.width()) / float(letter.box.height()); }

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

// Figures of numbers, but no "11", which may be II, and letters by what stands beside them.
bool LetterPrints::is_sure(const ReadLine &line, size_t at)
{
    const char16_t code = I2U(line[at].code), before = at > 0 && !line[at].startsWord ? I2U(line[at - 1].code) : u'\0',
                   behind = at + 1 < line.size() && !line[at + 1].startsWord ? I2U(line[at + 1].code) : u'\0';
    const auto is_other_figure = [](char16_t beside) { return ChrIsDigit(U2I(beside)) && beside != u'1'; };
    if (is_figure(line[at]))
        return ChrIsDigit(U2I(before)) && (code != u'1' || is_other_figure(before) || is_other_figure(behind));
    return code == u'l'   ? ChrIsLower(U2I(before))
           : code == u'O' ? ChrIsLower(U2I(behind))
                          : is_any_of(code, u"QGCDFEPBRT");
}

void LetterPrints::add(const ReadLine &line)
{
    constexpr float SURE = 97; // per cent
    add_ratios(line);
    for (size_t i = 0; i < line.size(); ++i) {
        if (line[i].confidence < SURE)
            continue;
        if (const Kind kind = kind_of(line, i); kind == CAPITALS || kind == TALL)
            (kind == CAPITALS ? capitals_ : tall_).push_back({&line, i});
        if (is_sure(line, i))
            sure_[line[i].code].push_back({&line, i});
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

// The nearest ones in the same type.
std::vector<const LetterPrints::Print *> LetterPrints::others_near(const Prints &others, const Print &print,
                                                                   size_t most)
{
    std::vector<std::pair<int, const Print *>> around;
    for (const Print &other : others)
        if (&other.letter() != &print.letter() && are_of_one_type(other.letter(), print.letter()))
            around.emplace_back(distance(other.letter(), print.letter()), &other);
    return nearest(std::move(around), most);
}

const std::vector<float> &LetterPrints::look_at(const Print &print)
{
    const auto [look, isNew] = looks_.try_emplace(&print.letter());
    if (!isNew)
        return look->second;
    auto line = lines_.find(print.line);
    if (line == lines_.end()) {
        std::vector<LetterInLine> letters;
        for (const ReadLetter &letter : *print.line)
            letters.push_back({I2U(letter.code), letter.box});
        line = lines_.emplace(print.line, LineMeasures(letters)).first;
    }
    return look->second = see_letter(page_, print.letter().box, line->second);
}

float LetterPrints::doubt_of_look(const Print &print, char16_t sign)
{
    constexpr float LEAST = 1e-6f;
    const std::vector<float> &seen = look_at(print);
    const float most = *std::max_element(seen.begin(), seen.end() - 1);
    return std::min(MOST, std::log((most + LEAST) / (seen[LOOKALIKES.find(sign)] + LEAST)));
}

// How much less the letters that look like a figure are in doubt.
float LetterPrints::doubt_beside_letters(const Print &print, char16_t figure)
{
    constexpr std::pair<char16_t, std::u16string_view> LETTERS[] = {
        {u'1', u"Il"}, {u'0', u"O"}, {u'5', u"S"}, {u'2', u"Z"}, {u'8', u"B"}};
    float least = MOST;
    for (const char16_t letter :
         std::ranges::find(LETTERS, figure, [](const auto &pair) { return pair.first; })->second)
        least = std::min(least, doubt_of_look(print, letter));
    return doubt_of_look(print, figure) - least;
}

// Some typefaces have zeros that look like an O in others: so a figure is compared with those of numbers nearby.
float LetterPrints::doubt_of_shape(const Print &print, char16_t sign)
{
    constexpr size_t FEW = 3, ENOUGH = 7;
    const auto figures = sure_.find(U2I(sign));
    std::vector<float> usual;
    if (ChrIsDigit(U2I(sign)) && figures != sure_.end())
        for (const Print *other : others_near(figures->second, print, ENOUGH))
            usual.push_back(doubt_beside_letters(*other, sign));
    return usual.size() < FEW
               ? doubt_of_look(print, sign)
               : std::clamp(doubt_beside_letters(print, sign) - value_at(usual, 3 * usual.size() / 4), 0.0f, MOST);
}

// How far it is lower than the others, or higher, measured by how much they differ.
float LetterPrints::doubt_beside(const Prints &others, const Print &print, bool isLow)
{
    constexpr float LEAST_ERROR = 0.35f; // pixels
    constexpr float NINE_IN_TEN = 1.6f;  // errors
    constexpr size_t FEW = 3, ENOUGH = 24;
    std::vector<float> heights;
    for (const Print *other : others_near(others, print, ENOUGH))
        if (const float value = height(*other); value > 0)
            heights.push_back(value);
    const float own = height(print);
    if (heights.size() < FEW || own == 0)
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
    constexpr float LOW = 0.85f; // of a capital
    if (I2U(print.letter().code) == u'1' && height(print) < LOW && height(print) > 0)
        return MOST; // one of old style looks like a small I
    const float capital = doubt_beside(capitals_, print, false), tall = doubt_beside(tall_, print, true);
    return (sign == u'I' ? capital : tall) - std::min(capital, tall);
}

// How wide a sign is beside others, as in most typefaces. What looks like it is narrower, or wider.
struct LetterPrints::Width {
    char16_t sign, alike;
    bool isWider;
    std::vector<std::pair<char16_t, float>> beside;
};
const LetterPrints::Width *LetterPrints::width_of(char16_t sign)
{
    static const Width WIDTHS[] = {
        {u'O', u'0', true, {{u'O', 1}, {u'Q', 1}, {u'G', 1.04f}, {u'C', 1.1f}, {u'D', 1.1f}}},
        {u'0', u'O', false, {{u'0', 1}, {u'8', 1.03f}, {u'6', 1.04f}, {u'9', 1.04f}}},
        {u'L', u'l', true, {{u'F', 1}, {u'E', 0.96f}, {u'P', 0.9f}, {u'B', 0.88f}, {u'R', 0.84f}, {u'T', 0.83f}}},
        {u'l', u'L', false, {{u'l', 1}}},
    };
    const auto width = std::ranges::find(WIDTHS, sign, &Width::sign);
    return width == std::end(WIDTHS) ? nullptr : &*width;
}

// As in most typefaces beside the letters nearby; 0: too few of them.
float LetterPrints::usual_width(const Print &print, const Width &width) const
{
    constexpr size_t FEW = 3, ENOUGH = 9;
    std::vector<float> widths;
    for (const auto &[other, wider] : width.beside)
        if (const auto same = sure_.find(U2I(other)); same != sure_.end())
            for (const Print *near : others_near(same->second, print, ENOUGH))
                widths.push_back(proportion(near->letter()) * wider);
    return widths.size() < FEW ? 0 : median(widths);
}

float LetterPrints::doubt_of_width(const Print &print, char16_t sign)
{
    constexpr float OF_TYPEFACES = 0.06f, PIXELS = 0.7f; // errors
    constexpr float APART = 1.15f;                       // but in type whose letters all have one width
    const Width *const width = width_of(sign);
    if (!width || (sign == u'l' && I2U(print.letter().code) != u'L'))
        return 0; // an l is told from an I and a 1 by its height
    const float usual = usual_width(print, *width), other = usual_width(print, *width_of(width->alike));
    if (std::max(usual, other) < APART * std::min(usual, other))
        return 0;
    const float error = std::hypot(OF_TYPEFACES, PIXELS / float(print.letter().box.width()));
    const auto doubt_of = [&](float expected, bool isWider) {
        const float change = expected > 0 ? proportion(print.letter()) / expected - 1 : 0;
        const float errors = std::max(0.0f, isWider ? -change : change) / error;
        return std::min(MOST, errors * errors / 2);
    };
    return std::max(0.0f, doubt_of(usual, width->isWider) - doubt_of(other, !width->isWider));
}

float LetterPrints::doubt(const ReadLine &line, size_t at, char16_t sign)
{
    constexpr int LEAST_HEIGHT = 10; // pixels
    const Print print{&line, at};
    if (print.letter().box.height() < LEAST_HEIGHT)
        return 0;
    return (is_any_of(sign, LOOKALIKES) ? doubt_of_shape(print, sign) : 0) + doubt_of_width(print, sign) +
           (sign == u'I' || sign == u'l' ? doubt_of_height(print, sign) : 0);
}

} // namespace reading
