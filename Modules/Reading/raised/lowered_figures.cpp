#include <algorithm>

#include "print/put_letters.h"
#include "raised/raised.h"

namespace reading {
namespace {

bool is_capital(const PlacedLetter &letter) { return letter.character.code >= U'A' && letter.character.code <= U'Z'; }

// The symbol of an element, or a group in brackets.
bool ends_part_of_formula(const std::vector<PlacedLetter> &line, size_t i)
{
    return is_capital(line[i]) || line[i].character.code == U')' ||
           (i > 0 && line[i].character.code >= U'a' && line[i].character.code <= U'z' &&
            !line[i].character.startsWord && is_capital(line[i - 1]));
}

// How a piece of ink stands to the line of the letter before it, in heights of a tall letter.
struct Stand {
    float height, sunk, above; // `above` the line: what it has there
};

Stand stand_of(const Box &box, const Box &letter, float tall)
{
    const float line = std::min(float(letter.bottom), float(letter.top) + tall); // brackets reach below it
    return {float(box.height()) / tall, (float(box.bottom) - line) / tall, (line - float(box.top)) / tall};
}

bool is_lowered(const Stand &stand)
{
    constexpr float LEAST = 0.48f, MOST = 0.95f, SUNK = 0.06f, HIGHEST = 0.8f;
    constexpr float COMMA = 0.3f,
                    WHOLE_COMMA = 0.6f; // the highest ones above the line, and from end to end, in bold print
    return stand.height >= LEAST && stand.height <= MOST && stand.sunk >= SUNK && stand.above <= HIGHEST &&
           (stand.above > COMMA || stand.height > WHOLE_COMMA);
}

// A small letter stands on the line but for a pixel.
bool may_be_figure(const PlacedLetter &letter, float sunk)
{
    constexpr float SUNK = 0.12f; // heights of a tall letter
    return is_any_of(letter, U",;.:>)\u00BB\u201A\u201E'\"?!") || (is_any_of(letter, U"azs") && sunk > SUNK);
}

// With what broke off it. What the sign that was read there has behind it is a comma or full stop.
Box whole_figure(Box figure, const PlacedLetter &sign)
{
    const int right = figure.right;
    for (const Run &run : sign.ink)
        if (run.right <= right)
            figure.add({run.left, run.y, run.right, run.y + 1});
    return figure;
}

// Where nothing was read, the ink was given to a letter beside it, and may be a part of a broken one.
bool may_be_overlooked(const PlacedLetter &before, const Box &figure)
{
    constexpr float SUNK = 0.12f, WIDTH = 0.55f; // heights of the capital
    Box rest;
    for (const Run &run : before.ink)
        if (run.left < figure.left)
            rest.add({run.left, run.y, run.right, run.y + 1});
    const float height = float(rest.height());
    return is_capital(before) && float(figure.bottom - rest.bottom) > SUNK * height &&
           float(rest.width()) > WIDTH * height;
}

} // namespace

void read_lowered_figures(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                          const ReadPlace &read)
{
    constexpr float SURE = 95, NEAR = 0.25f; // per cent; heights of a tall letter
    const float tall = tall_height(line);
    if (tall <= 0)
        return;
    for (const uint32_t blob : blobs) {
        const Box &box = ink.blobs[blob].box;
        const auto next =
            std::ranges::find_if(line, [&](const PlacedLetter &l) { return l.box.left + l.box.right > 2 * box.left; });
        if (box.width() >= box.height() || next == line.begin())
            continue;
        const size_t before = size_t(next - line.begin()) - 1;
        const Box &letter = line[before].box;
        const Stand stand = stand_of(box, letter, tall);
        if (!is_lowered(stand) || !ends_part_of_formula(line, before) || float(box.left - letter.right) > NEAR * tall)
            continue;
        const bool isThere = next != line.end() && next->box.left < box.right;
        if (isThere ? next->character.startsWord || !may_be_figure(*next, stand.sunk)
                    : !may_be_overlooked(line[before], box))
            continue;
        const Box place = isThere ? whole_figure(box, *next) : box;
        std::vector<PlacedLetter> figures = read(place);
        if (figures.size() == 1 && figures.front().character.confidence > SURE)
            put_letters(line, place, std::move(figures));
    }
}

} // namespace reading
