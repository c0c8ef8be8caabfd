// A paragraph sign has a ring at half its height.
#include <algorithm>
#include <tuple>

#include "chr.h"
#include "medians.h"
#include "signs/signs.h"

namespace reading {
namespace {

// The white around a point inside a letter, as far as ink encloses it; empty when it is open.
Box enclosed_white(const PlacedLetter &letter, int x, int y)
{
    const Box &box = letter.box;
    const int width = box.width(), height = box.height();
    std::vector<bool> seen(size_t(width * height));
    for (const Run &run : letter.ink)
        for (int i = run.left - box.left; i < run.right - box.left; ++i)
            seen[size_t((run.y - box.top) * width + i)] = true;
    Box white;
    for (std::vector<std::pair<int, int>> next = {{x, y}}; !next.empty();) {
        std::tie(x, y) = next.back();
        next.pop_back();
        if (x < 0 || y < 0 || x == width || y == height)
            return {};
        if (seen[size_t(y * width + x)])
            continue;
        seen[size_t(y * width + x)] = true;
        white.add({x, y, x + 1, y + 1});
        next.insert(next.end(), {{x - 1, y}, {x + 1, y}, {x, y - 1}, {x, y + 1}});
    }
    return white;
}

// It has a ring at half its height, where an 8, a dollar and the others are closed or open.
bool is_paragraph_sign(const PlacedLetter &letter)
{
    constexpr float LOWEST = 0.1f, HIGHEST = 0.65f, CENTRED = 0.12f; // heights of the letter: the white of the ring
    const int height = letter.box.height(), y = height / 2;
    int end = 0, x = 0, widest = 0; // of the white between strokes
    for (const Run &run : letter.ink)
        if (run.y - letter.box.top == y) {
            if (const int white = run.left - letter.box.left - end; end && white > widest) {
                widest = white;
                x = end + white / 2;
            }
            end = run.right - letter.box.left;
        }
    const Box ring = widest ? enclosed_white(letter, x, y) : Box{};
    return float(ring.height()) > LOWEST * float(height) && float(ring.height()) < HIGHEST * float(height) &&
           std::abs(float(ring.top + ring.bottom - height)) < 2 * CENTRED * float(height);
}

} // namespace

// One or two before a number, and higher than its figures. The German model and others know none, and on a line with nothing
// but "\u00A7 1" they see no space either.
void read_paragraph_signs(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view MISTAKEN = U"8$\u00A335&\u00A7";
    constexpr float HIGHER = 1.03f, FAR_HIGHER = 1.1f, SPACE = 0.15f; // in heights of a figure
    const auto begins_word = [&](size_t i) {
        return i == 0 || line[i].character.startsWord || is_any_of(line[i - 1], U"([");
    };
    for (size_t number = 1; number < line.size(); ++number) {
        if (!is_figure(line[number]))
            continue;
        const bool isApart = begins_word(number);
        const float height = float(line[number].box.height());
        if (!isApart && float(gap(line[number - 1], line[number])) < SPACE * height)
            continue;
        const size_t first = begins_word(number - 1) ? number - 1 : number - std::min<size_t>(number, 2);
        const std::span<PlacedLetter> signs(line.data() + first, number - first);
        const auto isSign = [&](const PlacedLetter &letter) {
            return MISTAKEN.find(letter.character.code) != MISTAKEN.npos &&
                   float(letter.box.height()) > (isApart ? HIGHER : FAR_HIGHER) * height && is_paragraph_sign(letter);
        };
        if (!begins_word(first) || !std::ranges::all_of(signs, isSign))
            continue;
        for (PlacedLetter &sign : signs)
            sign.character.code = U'\u00A7';
        line[number].character.startsWord = true;
    }
}

// "*S" and "5.50" come out as "*\u00A7" and "\u00A7.50": without its ring, and no higher than the letters around it. What stands at
// a figure may be a dollar.
void read_false_paragraph_signs(std::vector<PlacedLetter> &line)
{
    constexpr float LOWEST = 0.85f, HIGHEST = 1.08f; // heights of a tall letter
    std::vector<int> heights;                        // neither of brackets nor of true signs, which are higher
    for (const PlacedLetter &letter : line)
        if (ChrIsAlNum(U2I(char16_t(letter.character.code))))
            heights.push_back(letter.box.height());
    // In a cell of its own the sign tells by itself.
    const float tall = heights.empty() ? tall_height(line) : float(value_at(heights, heights.size() * 7 / 8));
    const auto goes_on = [&](size_t i) { return i < line.size() && !line[i].character.startsWord; };
    for (size_t i = 0; i < line.size(); ++i) {
        const float height = float(line[i].box.height());
        if (!is_any_of(line[i], U"\u00A7") || height < LOWEST * tall || height > HIGHEST * tall ||
            is_paragraph_sign(line[i]))
            continue;
        if (!goes_on(i + 1))
            line[i].character.code = U'S';
        else if (is_any_of(line[i + 1], U".,") && goes_on(i + 2) && is_figure(line[i + 2]))
            line[i].character.code = U'5';
    }
}

} // namespace reading
