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
