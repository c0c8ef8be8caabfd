#include <algorithm>
#include <string_view>

#include "print/ink_rows.h"
#include "print/lifts.h"
#include "raised/raised.h"

namespace reading {
namespace {

constexpr char32_t DAGGER = U'\u2020', DOUBLE_DAGGER = U'\u2021';

// Signs on the line reach down to its foot, and quotation marks are lower than most figures.
bool may_be_figure(const PlacedLetter &letter, float lift, float tall)
{
    constexpr std::u32string_view MISTAKEN = U"?!])}|/\\lI\u2022'\"\u2018\u2019\u201C\u201D\u00AE\u00A9\u00B0*%;:$=-";
    constexpr float LEAST = 0.44f, MOST = 0.82f, RAISED = 0.23f; // heights of a tall letter
    const float own = float(letter.box.height()) / tall;
    return lift > RAISED && own > LEAST && own < MOST && MISTAKEN.find(letter.character.code) != MISTAKEN.npos;
}

// A degree sign and a mark in a circle look like a small 0, quotation marks like 66, 99 and 33, an asterisk like nothing.
// No figure of a number may be overlooked. What is as low as a quotation mark has to be a figure without doubt.
bool are_sure(const std::vector<PlacedLetter> &figures, const PlacedLetter &sign, float tall)
{
    constexpr std::u32string_view QUOTES = U"'\"\u2018\u2019\u201C\u201D";
    constexpr std::u32string_view ALIKE = U"69", ROUND = U"369"; // one, and two of them
    constexpr float SURE = 90, SURE_OF_LOW = 98.9f;
    constexpr float LOW = 0.55f, WIDEST = 0.9f; // heights of a tall letter; of its height
    const Box &box = sign.box;
    const float sure = float(box.height()) < LOW * tall ? SURE_OF_LOW : SURE;
    const bool isPair = figures.size() == 2 && is_any_of(figures[0], ROUND) && is_any_of(figures[1], ROUND);
    if (QUOTES.find(sign.character.code) != QUOTES.npos && !figures.empty() &&
        (isPair || ALIKE.find(figures.front().character.code) != ALIKE.npos))
        return false;
    return !figures.empty() && figures.front().character.code != U'0' &&
           float(box.width()) < WIDEST * float(box.height()) * float(figures.size()) &&
           std::all_of(figures.begin(), figures.end(),
                       [=](const PlacedLetter &figure) { return figure.character.confidence > sure; });
}

// One bar across a stem, or two of them; 0 for other shapes. A t bends at its foot, an f at its top; an apostrophe is lower.
char32_t dagger_of(const PlacedLetter &letter, float tall)
{
    constexpr std::u32string_view MISTAKEN = U"tfTlI?!'*+\u2018\u2019\u2022}|";
    constexpr float BAR = 0.8f, STEM = 0.6f, ASIDE = 0.15f; // of its width
    constexpr float NARROWEST = 4, WIDEST = 1.6f;           // times as high as wide
    constexpr float LEAST = 0.65f;                          // of a tall letter
    const std::vector<InkRow> rows = rows_of(letter);
    const float width = float(letter.box.width()), height = float(rows.size());
    if (MISTAKEN.find(letter.character.code) == MISTAKEN.npos || height < LEAST * tall || height < WIDEST * width ||
        height > NARROWEST * width)
        return U'\0';
    const auto is_bar = [&](float at) { return float(row_at(rows, at).width()) > BAR * width; };
    const auto is_stem = [&](float at) {
        const InkRow &row = row_at(rows, at);
        return row.ink > 0 && float(row.width()) < STEM * width &&
               std::abs(float(row.left + row.right) - width) < 2 * ASIDE * width;
    };
    const auto has_bar = [&](float from, float to) {
        for (float at = from; at < to; at += 1 / height)
            if (is_bar(at))
                return true;
        return false;
    };
    if (!is_stem(0.06f) || !is_stem(0.5f) || !is_stem(0.94f) || !has_bar(0.12f, 0.45f))
        return U'\0';
    return has_bar(0.55f, 0.88f) ? DOUBLE_DAGGER : is_stem(0.65f) && is_stem(0.8f) ? DAGGER : U'\0';
}

} // namespace

void read_raised_marks(std::vector<PlacedLetter> &line, const ReadPlace &read)
{
    constexpr float RAISED = 0.2f, SPACE = 0.25f; // heights of a tall letter
    const float tall = tall_height(line);
    for (size_t i = 0; i < line.size() && tall > 0; ++i) {
        const float lift = lift_of(line, i, tall);
        if (lift < RAISED)
            continue;
        if (const char32_t dagger = dagger_of(line[i], tall)) {
            line[i].character.code = dagger;
            continue;
        }
        const bool isInWord =
            i + 1 < line.size() && !line[i + 1].character.startsWord && is_small(line[i + 1].character.code);
        if (!may_be_figure(line[i], lift, tall) || (isInWord && is_any_of(line[i], U"'\u2019")))
            continue;
        std::vector<PlacedLetter> figures = read(line[i].box);
        if (!are_sure(figures, line[i], tall))
            continue;
        figures.front().character.startsWord =
            i == 0 || (line[i].character.startsWord && float(line[i].box.left - line[i - 1].box.right) > SPACE * tall);
        line.erase(line.begin() + long(i));
        line.insert(line.begin() + long(i), figures.begin(), figures.end());
        i += figures.size() - 1;
    }
}

} // namespace reading
