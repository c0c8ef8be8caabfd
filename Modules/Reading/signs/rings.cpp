#include <algorithm>

#include "print/lifts.h"
#include "signs/signs.h"

namespace reading {
namespace {

// White that no way leads out of, in its upper part: the 4 and the 8 of a fraction have some below.
bool has_ring(const PlacedLetter &letter)
{
    const int width = letter.box.width() + 2, height = letter.box.height() + 2; // with white around it
    std::vector<bool> taken(size_t(width * height));
    for (const Run &run : letter.ink)
        std::fill_n(taken.begin() + (run.y - letter.box.top + 1) * width + run.left - letter.box.left + 1,
                    run.right - run.left, true);
    std::vector<int> next{0};
    taken[0] = true;
    while (!next.empty()) {
        const int at = next.back(), x = at % width;
        next.pop_back();
        const auto go = [&](bool isInside, int to) {
            if (isInside && !taken[size_t(to)]) {
                taken[size_t(to)] = true;
                next.push_back(to);
            }
        };
        go(x > 0, at - 1);
        go(x + 1 < width, at + 1);
        go(at >= width, at - width);
        go(at + width < width * height, at + width);
    }
    return !std::all_of(taken.begin(), taken.begin() + width * (height * 3 / 8), [](bool isTaken) { return isTaken; });
}

// What a model that does not know the sign makes of a small raised ring.
bool is_raised_ring(const std::vector<PlacedLetter> &line, size_t i, float tall)
{
    constexpr std::u32string_view MISTAKEN = U"*\"'?\u2018\u2019\u201C\u201D\u00B0";
    constexpr float RAISED = 0.2f, HIGHEST = 0.75f; // heights of a tall letter
    return is_any_of(line[i], MISTAKEN) && float(line[i].box.height()) < HIGHEST * tall &&
           lift_of(line, i, tall) > RAISED && has_ring(line[i]);
}

} // namespace

void doubt_signs_without_ring(std::vector<PlacedLetter> &line)
{
    constexpr float DOUBTFUL = 90; // per cent
    for (PlacedLetter &letter : line)
        if ((letter.character.code == U'%' || letter.character.code == U'\u00B0') && !has_ring(letter))
            letter.character.confidence = std::min(letter.character.confidence, DOUBTFUL);
}

void read_ordinal_signs(std::vector<PlacedLetter> &line)
{
    const float tall = tall_height(line);
    for (size_t i = 2; i < line.size(); ++i)
        if (!line[i].character.startsWord && is_any_of(line[i - 1], U".") &&
            (is_figure(line[i - 2]) || is_any_of(line[i - 2], U"nN")) && is_raised_ring(line, i, tall))
            line[i].character.code = U'\u00BA';
}

void read_degrees(std::vector<PlacedLetter> &line)
{
    const float tall = tall_height(line);
    const auto has_scale = [&](size_t i) {
        return i + 1 < line.size() && is_any_of(line[i + 1], U"CF") && !line[i + 1].character.startsWord;
    };
    for (size_t i = 1; i < line.size(); ++i)
        if (is_figure(line[i - 1]) && (!line[i].character.startsWord || has_scale(i)) && is_raised_ring(line, i, tall))
            line[i].character.code = U'\u00B0';
}

} // namespace reading
