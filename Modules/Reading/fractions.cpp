// A slanted stroke with a small figure above it on the left and another below it on the right. A per cent sign has rings
// there, and the figures of a date are as high as their stroke.
#include "fractions.h"

#include <algorithm>
#include <string_view>

#include "ink_rows.h"

namespace reading {
namespace {

PlacedLetter letter_of(const Ink &ink, uint32_t blob)
{
    const std::span<const Run> runs = ink.runs_of(ink.blobs[blob]);
    return {{}, ink.blobs[blob].box, {runs.begin(), runs.end()}};
}

// From the lower left to the upper right.
bool is_slanted_stroke(const Ink &ink, uint32_t blob)
{
    constexpr int LEAST = 10;                    // pixels
    constexpr float SLANT = 0.3f, THICK = 0.35f; // of its height
    const Box &box = ink.blobs[blob].box;
    if (box.height() < LEAST || box.width() > box.height() || ink.blobs[blob].runCount > uint32_t(box.height()) + 2)
        return false;
    const std::vector<InkRow> rows = rows_of(letter_of(ink, blob));
    const float height = float(box.height());
    return float(row_at(rows, 0.1f).left - row_at(rows, 0.9f).left) > SLANT * height &&
           std::all_of(rows.begin(), rows.end(),
                       [=](const InkRow &row) { return float(row.width()) < THICK * height; });
}

bool is_ring(const PlacedLetter &letter)
{
    const InkRow middle = row_at(rows_of(letter), 0.5f);
    return middle.width() * 4 > letter.box.width() * 3 && middle.ink * 10 < middle.width() * 8;
}

// The small figure at one end of a stroke; its own index when there is none.
uint32_t figure_beside(const Ink &ink, const std::vector<uint32_t> &blobs, uint32_t stroke, bool above)
{
    constexpr float LOWEST = 0.3f, HIGHEST = 0.7f, NEAR = 0.2f, FAR = 0.8f; // heights of the stroke
    const Box &own = ink.blobs[stroke].box;
    const float height = float(own.height());
    const auto found = std::find_if(blobs.begin(), blobs.end(), [&](uint32_t blob) {
        const Box &box = ink.blobs[blob].box;
        const float size = float(box.height()) / height;
        const int away = above ? box.top - own.top : own.bottom - box.bottom;
        const int outer = above ? own.left - box.left : box.right - own.right,
                  inner = above ? own.right - box.right : box.left - own.left;
        const bool isSmall = size > LOWEST && size < HIGHEST, isLevel = float(std::abs(away)) < NEAR * height;
        const bool isClose = float(outer) > -NEAR * height && float(outer) < FAR * height;
        return blob != stroke && isSmall && isLevel && isClose && inner > 0;
    });
    return found == blobs.end() ? stroke : *found;
}

bool is_common(char32_t above, char32_t below)
{
    return above < below && std::u32string_view(U"23458").find(below) != std::u32string_view::npos;
}

// What stands for the whole, or its parts where no character does.
std::vector<PlacedLetter> fraction_of(PlacedLetter above, PlacedLetter stroke, PlacedLetter below)
{
    const auto is = [&](char32_t one, char32_t other) {
        return above.character.code == one && below.character.code == other;
    };
    const char32_t whole = is(U'1', U'2') ? U'\u00BD' : is(U'1', U'4') ? U'\u00BC' : is(U'3', U'4') ? U'\u00BE' : U'\0';
    if (!whole) {
        stroke.character = {U'/', stroke.box, above.character.confidence, false};
        return {above, stroke, below};
    }
    above.character.code = whole;
    for (const PlacedLetter *part : {&stroke, &below}) {
        above.box.add(part->box);
        above.ink.insert(above.ink.end(), part->ink.begin(), part->ink.end());
    }
    return {above};
}

bool is_figure(char32_t code) { return code >= U'0' && code <= U'9'; }

// In the place of the letters that were seen there.
void put(std::vector<PlacedLetter> fraction, std::vector<PlacedLetter> &line)
{
    const int left = fraction.front().box.left, right = std::max(fraction.front().box.right, fraction.back().box.right);
    const auto middle = [](const PlacedLetter &letter) { return (letter.box.left + letter.box.right) / 2; };
    const auto first = std::find_if(line.begin(), line.end(), [&](const PlacedLetter &l) { return middle(l) >= left; });
    const auto last = std::find_if(first, line.end(), [&](const PlacedLetter &l) { return middle(l) >= right; });
    const bool isBehindFigure = first != line.begin() && is_figure(std::prev(first)->character.code);
    const bool startsWord = first == line.begin() || (first != last && first->character.startsWord) ||
                            (isBehindFigure && fraction.size() > 1); // "1 1/3", not "11/3"
    for (PlacedLetter &letter : fraction)
        letter.character.startsWord = false;
    fraction.front().character.startsWord = startsWord;
    line.insert(line.erase(first, last), fraction.begin(), fraction.end());
}

} // namespace

void read_fractions(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                    const std::function<std::vector<PlacedLetter>(const Box &)> &read)
{
    for (uint32_t stroke : blobs) {
        if (!is_slanted_stroke(ink, stroke))
            continue;
        const uint32_t above = figure_beside(ink, blobs, stroke, true),
                       below = figure_beside(ink, blobs, stroke, false);
        if (above == stroke || below == stroke || above == below || is_ring(letter_of(ink, above)))
            continue;
        const std::vector<PlacedLetter> numerator = read(ink.blobs[above].box),
                                        denominator = read(ink.blobs[below].box);
        if (numerator.size() == 1 && denominator.size() == 1 &&
            is_common(numerator.front().character.code, denominator.front().character.code))
            put(fraction_of(numerator.front(), letter_of(ink, stroke), denominator.front()), line);
    }
}

} // namespace reading
