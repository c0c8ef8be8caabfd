#include "raised_figures.h"

#include <algorithm>
#include <string_view>

#include "medians.h"

namespace reading {
namespace {

// Signs on the line reach down to its foot, and quotation marks are far lower than a figure.
bool may_be_figure(const PlacedLetter &letter, const PlacedLetter &before, float height)
{
    constexpr std::u32string_view MISTAKEN = U"?!])}|/\\\u2022'\"\u2018\u2019\u201C\u201D\u00AE\u00A9\u00B0*%";
    constexpr float LEAST = 0.7f, MOST = 1.25f, RAISED = 0.35f; // usual heights of a letter
    const float own = float(letter.box.height()), raised = float(before.box.bottom - letter.box.bottom);
    return !letter.character.startsWord && MISTAKEN.find(letter.character.code) != MISTAKEN.npos &&
           std::clamp(own, LEAST * height, MOST * height) == own && raised > RAISED * height;
}

// A degree sign and a mark in a circle look like a small 0, quotation marks like 66 and 99, an asterisk like nothing.
// No figure of a number may be overlooked.
bool are_sure(const std::vector<PlacedLetter> &figures, const PlacedLetter &sign)
{
    constexpr std::u32string_view QUOTES = U"'\"\u2018\u2019\u201C\u201D", ALIKE = U"69";
    constexpr float SURE = 90, WIDEST = 0.9f; // of its height
    const Box &box = sign.box;
    if (QUOTES.find(sign.character.code) != QUOTES.npos && !figures.empty() &&
        ALIKE.find(figures.front().character.code) != ALIKE.npos)
        return false;
    return !figures.empty() && figures.front().character.code != U'0' &&
           float(box.width()) < WIDEST * float(box.height()) * float(figures.size()) &&
           std::all_of(figures.begin(), figures.end(),
                       [](const PlacedLetter &figure) { return figure.character.confidence > SURE; });
}

} // namespace

void read_raised_figures(std::vector<PlacedLetter> &line,
                         const std::function<std::vector<PlacedLetter>(const Box &)> &read)
{
    std::vector<int> heights;
    for (const PlacedLetter &letter : line)
        heights.push_back(letter.box.height());
    const float height = float(median(heights));
    for (size_t i = 1; i < line.size(); ++i) {
        if (!may_be_figure(line[i], line[i - 1], height))
            continue;
        std::vector<PlacedLetter> figures = read(line[i].box);
        if (!are_sure(figures, line[i]))
            continue;
        figures.front().character.startsWord = false;
        line.erase(line.begin() + long(i));
        line.insert(line.begin() + long(i), figures.begin(), figures.end());
        i += figures.size() - 1;
    }
}

} // namespace reading
