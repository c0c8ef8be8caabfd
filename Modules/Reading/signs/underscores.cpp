// An underscore shows by its stroke, also on an underline: it lies a little lower, and of 300 such underscores and 2,270 spaces
// it made the line 0.03 to 0.14 of a tall letter's height thicker and at most 0.05. Where that leaves a doubt, the gap tells:
// most underscores are wider than a space.
#include <algorithm>
#include <climits>

#include "chr.h"
#include "medians.h"
#include "signs/signs.h"

namespace reading {
namespace {

// In heights of a tall letter.
constexpr float POSSIBLE = 0.02f; // a stroke may be there
constexpr float REACH = 0.4f;     // of what lies below the foot of a line

bool is_alphanumeric(const PlacedLetter &letter) { return ChrIsAlNum(U2I(char16_t(letter.character.code))); }

// Whether the word that ends there may be the first part of a name. "16.1 Notes" and "A Notes" are headings with a wide space.
bool is_name(const std::vector<PlacedLetter> &line, size_t end)
{
    size_t first = end - 1;
    while (first > 0 && !line[first].character.startsWord)
        --first;
    return end - first > 1 &&
           std::any_of(line.begin() + long(first), line.begin() + long(end),
                       [](const PlacedLetter &letter) { return ChrIsAlpha(U2I(char16_t(letter.character.code))); });
}

// Black rows of an area, on average.
float ink_in(const Bitmap &page, const Box &area)
{
    int count = 0;
    for (int y = area.top; y < std::min(area.bottom, page.height()); ++y)
        for (int x = area.left; x < area.right; ++x)
            count += page.is_black(x, y);
    return float(count) / float(std::max(1, area.width()));
}

// The rows that are mostly black.
Box stroke_in(const Bitmap &page, const Box &area)
{
    Box stroke;
    for (int y = area.top; y < std::min(area.bottom, page.height()); ++y)
        if (const Box row{area.left, y, area.right, y + 1}; ink_in(page, row) > 0.5f)
            stroke.add(row);
    return stroke;
}

// What lies below the foot of the line, from one letter to another.
struct Below {
    Box stroke;
    float thicker = 0; // than below the letters around, in heights of a tall one
    bool underlined = false;
};

Below look_below(const std::vector<PlacedLetter> &line, size_t last, size_t next, float tall, const Bitmap &page)
{
    constexpr std::u32string_view HANGING = U"gjpqyQJ,;()[]{}|/_";
    constexpr size_t BESIDE = 8;
    const auto below = [&](int left, int right, int foot) {
        return Box{left, foot + 1, right, foot + 1 + int(REACH * tall)};
    };
    const int left = line[last].box.right, right = line[next].box.left, rim = (right - left) / 4;
    int foot = 0, nearest = INT_MAX;
    std::vector<float> around;
    for (size_t j = next - std::min(next, BESIDE); j < std::min(line.size(), next + BESIDE); ++j) {
        const Box &box = line[j].box;
        if (HANGING.find(line[j].character.code) != HANGING.npos || 2 * float(box.height()) < tall)
            continue;
        around.push_back(ink_in(page, below(box.left, box.right, box.bottom)));
        if (const int away = -overlap(left, right, box.left, box.right); away < nearest) {
            nearest = away;
            foot = box.bottom;
        }
    }
    if (around.empty())
        return {};
    const float usual = median(around);
    const Box middle = below(left + rim, right - rim, foot);
    Box stroke = stroke_in(page, middle);
    stroke.left = left + 1;
    stroke.right = right - 1;
    return {stroke, (ink_in(page, middle) - usual) / tall, usual > 0.5f};
}

// Whether the line that a letter is part of runs on below one of its neighbours.
bool goes_on(const Box &stroke, const Box &neighbour, const Bitmap &page)
{
    constexpr int SLOPE = 1; // pixels
    const int middle = (neighbour.left + neighbour.right) / 2;
    return ink_in(page,
                  {middle, std::max(neighbour.bottom + 1, stroke.top - SLOPE), middle + 1, stroke.bottom + SLOPE}) > 0;
}

// Without an underline a stroke of its own, with white around it: not the frame of a link, nor the top of the next line.
bool stands_alone(const Below &below, const Box &last, const Box &next, float tall, const Bitmap &page)
{
    constexpr float THICKEST = 0.2f, LOWEST = REACH - 0.05f; // heights of a tall letter
    const Box &stroke = below.stroke;
    return float(stroke.height()) < THICKEST * tall && below.thicker < THICKEST &&
           float(stroke.bottom - std::min(last.bottom, next.bottom)) < LOWEST * tall && !goes_on(stroke, last, page) &&
           !goes_on(stroke, next, page);
}

// Where rows stand close, the bar of an E or a T in the next one lies as high as an underscore, and so many letters reach up there
// that the line seems underlined.
bool is_top_of_letter(const Box &stroke, const Bitmap &page)
{
    return ink_in(page, {stroke.left, stroke.bottom + 1, stroke.right, stroke.bottom + 2}) > 0;
}

// Browsers leave the tail of a g out of an underline; what is left of it below a space was read as an underscore.
void drop_pieces_of_underlines(std::vector<PlacedLetter> &line, float tall, const Bitmap &page)
{
    for (size_t i = line.size(); i-- > 2;) {
        const Box &stroke = line[i - 1].box;
        if (line[i - 1].character.code != U'_' || line[i].character.startsWord ||
            !(goes_on(stroke, line[i - 2].box, page) || goes_on(stroke, line[i].box, page)))
            continue;
        if (const Below below = look_below(line, i - 2, i, tall, page); below.underlined && below.thicker < POSSIBLE) {
            line[i].character.startsWord = true;
            line.erase(line.begin() + long(i) - 1);
        }
    }
}

PlacedLetter underscore(const Box &box)
{
    PlacedLetter letter{{U'_', box, 100, false}, box, {}};
    for (int y = box.top; y < box.bottom; ++y)
        letter.ink.push_back({y, box.left, box.right});
    return letter;
}

} // namespace

void read_underscores(std::vector<PlacedLetter> &line, const Bitmap &page)
{
    constexpr float NARROWEST = 0.55f, WIDE = 0.68f, WIDEST = 1.15f, SURE = 0.055f; // heights of a tall letter
    constexpr float WIDER = 1.35f; // than the line's spaces, which may be wide themselves
    struct Found {
        size_t letter; // behind it
        Box stroke;
        bool shows; // else it is one with the underline
    };
    std::vector<Found> all; // from the last to the first
    std::vector<int> spaces;
    const float tall = tall_height(line);
    drop_pieces_of_underlines(line, tall, page);
    const auto gap = [&](size_t i) { return line[i].box.left - line[i - 1].box.right; };
    for (size_t i = line.size(); i-- > 1;) {
        if (!line[i].character.startsWord || !is_alphanumeric(line[i - 1]) || !is_alphanumeric(line[i]))
            continue;
        const float width = float(gap(i)) / tall;
        const bool fits = width >= NARROWEST && width <= WIDEST, isWide = width >= WIDE;
        const Below below = fits ? look_below(line, i - 1, i, tall, page) : Below();
        const bool shows = below.thicker > SURE || (below.thicker > POSSIBLE && isWide);
        const bool isOwn = below.underlined || stands_alone(below, line[i - 1].box, line[i].box, tall, page);
        if (!below.stroke.empty() && isOwn && !is_top_of_letter(below.stroke, page) &&
            (shows || (below.underlined && isWide && is_name(line, i))))
            all.push_back({i, below.stroke, shows});
        else
            spaces.push_back(gap(i));
    }
    const float space = float(median(spaces));
    for (const Found &found : all)
        if (found.shows || (!spaces.empty() && float(gap(found.letter)) > WIDER * space)) {
            line[found.letter].character.startsWord = false;
            line.insert(line.begin() + long(found.letter), underscore(found.stroke));
        }
}

} // namespace reading
