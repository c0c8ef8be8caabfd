// A bullet comes out as any round letter: "e", "©". Size, shape and distance tell it.
#include <algorithm>

#include "medians.h"
#include "signs/signs.h"

namespace reading {
namespace {

constexpr char32_t BULLET = U'\u2022', MIDDLE_DOT = U'\u00B7';

// As wide as high, rounded or square, and full but for the shine of a ball.
bool is_solid_dot(const PlacedLetter &letter)
{
    const int width = letter.box.width(), height = letter.box.height();
    int area = 0;
    for (const Run &run : letter.ink)
        area += run.right - run.left;
    return std::abs(width - height) <= std::max(1, height / 5) && 3 * int(letter.ink.size()) <= 4 * height &&
           area * 10 >= width * height * 7;
}

// In "d. h., u. a." there are more stops and commas than letters.
bool is_stop(const PlacedLetter &letter) { return is_any_of(letter, U".,"); }

// The foot of the letters around one: lines may slant.
int foot_around(const std::vector<PlacedLetter> &line, size_t i)
{
    constexpr size_t BESIDE = 3;
    std::vector<int> bottoms;
    for (size_t j = i - std::min(i, BESIDE); j < line.size() && bottoms.size() < 2 * BESIDE; ++j)
        if (j != i && !is_stop(line[j]))
            bottoms.push_back(line[j].box.bottom);
    return median(bottoms);
}

} // namespace

// Within a line bullets and middle dots stand alone, at half the height of the letters around them. The small ones are taken
// for what they are only between two words: full stops and hyphens of coarse scans look alike.
void mark_bullets(std::vector<PlacedLetter> &line)
{
    constexpr float SMALL = 0.4f, APART = 0.25f; // heights of the letters
    constexpr float ABOVE_FOOT = 0.07f, SMALL_ABOVE_FOOT = 0.2f;
    std::vector<int> heights;
    for (const PlacedLetter &letter : line)
        if (!is_stop(letter))
            heights.push_back(letter.box.height());
    const float height = float(median(heights));
    for (size_t i = 1; i < line.size() && line.size() >= 3; ++i) {
        if (!is_solid_dot(line[i]))
            continue;
        const int bottom = foot_around(line, i);
        const float size = float(line[i].box.height());
        const float middle = 0.5f * float(line[i].box.top + line[i].box.bottom);
        const auto apart = [&](size_t next) { return float(gap(line[next - 1], line[next])) >= APART * height; };
        const bool isSmall = size < SMALL * height, isLast = i + 1 == line.size();
        const float foot = float(bottom) - (isSmall ? SMALL_ABOVE_FOOT : ABOVE_FOOT) * height;
        if (size > height || middle < float(bottom) - height || middle > float(bottom) - height / 4 ||
            float(line[i].box.bottom) > foot || !apart(i) || (!isLast && !apart(i + 1)))
            continue;
        if (isSmall && (isLast || !line[i].character.startsWord || !line[i + 1].character.startsWord))
            continue;
        line[i].character.code = isSmall ? MIDDLE_DOT : BULLET;
        line[i].character.confidence = 100;
        line[i].character.startsWord = true;
        if (!isLast)
            line[i + 1].character.startsWord = true;
    }
}

} // namespace reading
