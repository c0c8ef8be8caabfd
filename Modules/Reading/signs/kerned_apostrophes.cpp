// An accent stands above the middle of its letter, an apostrophe beside it. Behind a capital it may be the tip of a broken C.
#include <algorithm>
#include <string_view>

#include "chr.h"
#include "signs/signs.h"

namespace reading {
namespace {

constexpr char32_t APOSTROPHE = U'\u2019';

// Of one piece that ends on the line, so that another one high above it is none of theirs.
bool is_whole(const PlacedLetter &letter)
{
    constexpr std::u32string_view WHOLE = U"abcdehklmnorstuvwxz";
    return WHOLE.find(letter.character.code) != WHOLE.npos;
}

// "moons" and "well" are words, too; in others that a list knows the mark is a piece of a letter.
bool may_begin(const std::vector<PlacedLetter> &line, size_t place)
{
    constexpr std::u32string_view ENDINGS[] = {U"s", U"t", U"d", U"m", U"ll", U"re", U"ve"};
    std::u32string ending;
    for (size_t i = place; i < line.size() && (i == place || !line[i].character.startsWord); ++i)
        if (ChrIsAlpha(U2I(char16_t(line[i].character.code))))
            ending += line[i].character.code;
    return !line[place].character.known || std::ranges::find(ENDINGS, ending) != std::end(ENDINGS);
}

bool is_high_mark(const Box &mark, const Box &letter, float tall)
{
    constexpr int LEGIBLE = 5;                     // pixels
    constexpr float LOWEST = 0.2f, HIGHEST = 0.5f; // heights of a tall letter
    constexpr float WIDEST = 0.32f, TOP = 0.85f, ABOVE_FOOT = 0.45f;
    const float height = float(mark.height());
    return mark.height() >= LEGIBLE && height > LOWEST * tall && height < HIGHEST * tall &&
           float(mark.width()) < WIDEST * tall && mark.width() < mark.height() &&
           float(letter.bottom - mark.top) > TOP * tall && float(letter.bottom - mark.bottom) > ABOVE_FOOT * tall;
}

PlacedLetter without(const PlacedLetter &letter, const Box &mark)
{
    PlacedLetter rest{letter.character, {}, {}};
    for (const Run &run : letter.ink)
        if (const Box piece{run.left, run.y, run.right, run.y + 1}; common(piece, mark) != piece)
            rest.take(run);
    return rest;
}

} // namespace

void read_kerned_apostrophes(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs)
{
    constexpr float ASIDE = 0.35f; // of the letter's width, from its middle
    const float tall = tall_height(line);
    for (const uint32_t blob : blobs) {
        const Box &mark = ink.blobs[blob].box;
        const auto holds = [&](const PlacedLetter &letter) {
            return is_whole(letter) && common(letter.box, mark) == mark && is_high_mark(mark, letter.box, tall);
        };
        const auto letter = std::ranges::find_if(line, holds);
        if (letter == line.end())
            continue;
        const PlacedLetter rest = without(*letter, mark);
        const float aside = float(mark.left + mark.right - rest.box.left - rest.box.right) / 2;
        const auto place = aside < 0 ? letter : letter + 1;
        if (std::abs(aside) < ASIDE * float(rest.box.width()) || place == line.begin() || place == line.end() ||
            place->character.startsWord || !is_small((place - 1)->character.code) ||
            !ChrIsAlpha(U2I(char16_t(place->character.code))) || !may_begin(line, size_t(place - line.begin())))
            continue;
        const std::span<const Run> runs = ink.runs_of(ink.blobs[blob]);
        const PlacedLetter apostrophe{
            {APOSTROPHE, mark, letter->character.confidence, false}, mark, {runs.begin(), runs.end()}};
        *letter = rest;
        line.insert(place, apostrophe);
    }
}

} // namespace reading
