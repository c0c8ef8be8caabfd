// The models end a letter where they see another one, and see nothing between two narrow ones that are alike. The ink of the
// second one then belongs to no letter, or to its neighbour. Among small letters it may be another one's, whose dot or accent was lost.
#include <algorithm>
#include <cstdlib>

#include "chr.h"
#include "figures/figure_network.h"
#include "letters/letters.h"
#include "letters/strokes.h"

namespace reading {
namespace {

int area_of(const PlacedLetter &letter)
{
    int area = 0;
    for (const Run &run : letter.ink)
        area += run.right - run.left;
    return area;
}

// Also as black, but for a column of one of them.
bool are_alike(const PlacedLetter &letter, const Blob &blob)
{
    const int area = area_of(letter);
    return are_as_large(letter.box, blob.box) && std::abs(area - blob.area) <= std::max(area / 10, letter.box.height());
}

// "K 11" comes out as "Ki".
bool is_stroke_as_i(const PlacedLetter &letter) { return is_any_of(letter, U"i") && is_upright_stroke(letter); }

// "III." comes out as "II." where the first stroke was passed over.
bool is_stroke_before(const PlacedLetter &first, const Blob &blob)
{
    return (is_any_of(first, U"I") || is_stroke_as_i(first)) && are_as_large(first.box, blob.box) &&
           3 * (first.box.left - blob.box.right) <= first.box.height();
}

// "4111" comes out as "41".
bool is_one_before(const std::vector<PlacedLetter> &line, size_t i, const Blob &blob)
{
    return i > 0 && is_any_of(line[i], U"1") && !line[i].character.startsWord && is_figure(line[i - 1]) &&
           line[i - 1].box.right <= blob.box.left && are_alike(line[i], blob);
}

// "1 l" comes out as "1", and "\u00BC l" as "\u00BC".
bool is_stroke_behind(const PlacedLetter &last, const Blob &blob)
{
    const int height = blob.box.height();
    return is_any_of(last, U"1\u00BC\u00BD\u00BE") && 2 * blob.box.width() < height &&
           4 * std::abs(height - last.box.height()) <= height && blob.box.left - last.box.right <= height;
}

PlacedLetter repeated(const PlacedLetter &letter, const Ink &ink, const Blob &blob)
{
    PlacedLetter same{letter.character, blob.box, {}};
    same.character.rough = blob.box;
    const std::span<const Run> runs = ink.runs_of(blob);
    same.ink.assign(runs.begin(), runs.end());
    return same;
}

// "all" comes out as "alll" where the stem of a round a looks like an l. But it is as low as the a.
bool has_stem_behind(const std::vector<PlacedLetter> &line, size_t i)
{
    constexpr size_t THIRD = 3;
    for (size_t l = i + 1; l <= i + THIRD; ++l)
        if (l >= line.size() || !is_any_of(line[l], U"l") || line[l].character.startsWord)
            return false;
    return is_any_of(line[i], U"a") && line[i + 1].box.top >= line[i].box.top;
}

// "built in 1950"
bool stands_behind_word(const std::vector<PlacedLetter> &line, size_t figure)
{
    const auto before = std::find_if(line.rend() - long(figure), line.rend(), [](const PlacedLetter &letter) {
        return !is_figure(letter) && !is_any_of(letter, U".,");
    });
    return before != line.rend() && is_small(before->character.code);
}

// "16.50" comes out as "16.50." where half of the last figure is taken for a full stop, with some doubt. In soft print the stop of a
// sentence has no ink of its own either.
bool is_half_behind(const std::vector<PlacedLetter> &line, size_t i)
{
    constexpr float SURE = 98; // per cent
    const PlacedLetter &stop = line[i + 1];
    return is_figure(line[i]) && is_any_of(stop, U".") && stop.character.confidence < SURE &&
           2 * stop.box.height() > line[i].box.height() && gap(line[i], stop) <= 0 &&
           (i + 2 == line.size() || (line[i + 2].character.startsWord && !is_figure(line[i + 2]))) &&
           !stands_behind_word(line, i);
}

// Its pieces, from left to right; none where it shares one with another letter.
std::vector<const Blob *> pieces_of(const PlacedLetter &letter, const Ink &ink, const std::vector<uint32_t> &blobs)
{
    std::vector<const Blob *> pieces;
    int area = 0;
    for (uint32_t index : blobs)
        if (const Blob &blob = ink.blobs[index]; common(blob.box, letter.box) == blob.box) {
            pieces.push_back(&blob);
            area += blob.area;
        }
    if (area != area_of(letter))
        return {};
    std::ranges::sort(pieces, {}, [](const Blob *piece) { return piece->box.left; });
    return pieces;
}

// Alone, each piece shows what it is.
std::vector<PlacedLetter> figures_in(const PlacedLetter &letter, const Ink &ink, const std::vector<uint32_t> &blobs,
                                     const Bitmap &page, const Shades &shades)
{
    constexpr float HIGH = 0.85f, SURE = 0.8f; // of the letter's height
    std::vector<PlacedLetter> figures;
    std::vector<Box> places;
    for (const Blob *const piece : pieces_of(letter, ink, blobs)) {
        if (float(piece->box.height()) < HIGH * float(letter.box.height()))
            return {};
        figures.push_back(repeated(letter, ink, *piece));
        figures.back().character.startsWord &= places.empty();
        places.push_back(piece->box);
    }
    if (figures.size() < 2)
        return {};
    const std::vector<FigureLikelihoods> seen = see_figures(page, shades, places);
    for (size_t i = 0; i < seen.size(); ++i) {
        const auto best = std::ranges::max_element(seen[i]);
        if (*best < SURE || best + 1 == seen[i].end())
            return {};
        figures[i].character.code = char32_t(U'0' + (best - seen[i].begin()));
    }
    return figures;
}

std::span<const PlacedLetter> word_around(const std::vector<PlacedLetter> &line, size_t i)
{
    size_t first = i, end = i + 1;
    while (first > 0 && !line[first].character.startsWord)
        --first;
    while (end < line.size() && !line[end].character.startsWord)
        ++end;
    return std::span(line).subspan(first, end - first);
}

// "4711" comes out as "471" where a figure has the ink of two, and "4111" as "4M". Where letters share ink, they stand beside their own, and
// none is missing.
void part_figures(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                  const Bitmap &page, const Shades &shades)
{
    const auto is_apart = [&](const PlacedLetter &letter) { return !pieces_of(letter, ink, blobs).empty(); };
    for (size_t i = 0; i < line.size(); ++i) {
        const bool isBehindFigure = i > 0 && !line[i].character.startsWord && is_figure(line[i - 1]);
        if (!is_figure(line[i]) && !(isBehindFigure && ChrIsAlpha(U2I(char16_t(line[i].character.code)))))
            continue;
        const std::vector<PlacedLetter> figures = figures_in(line[i], ink, blobs, page, shades);
        if (figures.empty() || !std::ranges::all_of(word_around(line, i), is_apart))
            continue;
        line[i] = figures.front();
        line.insert(line.begin() + long(i) + 1, figures.begin() + 1, figures.end());
        i += figures.size() - 1;
    }
}

} // namespace

void read_repeated_letters(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                           const Bitmap &page, const Shades &shades)
{
    part_figures(line, ink, blobs, page, shades);
    const float tall = tall_height(line);
    for (uint32_t index : blobs) {
        const Blob &blob = ink.blobs[index];
        const int middle = (blob.box.left + blob.box.right) / 2;
        const auto next = std::ranges::find_if(line, [=](const PlacedLetter &l) { return l.box.right > middle; });
        if (next != line.end() && next->box.left <= middle)
            continue;
        if (next != line.end() &&
            (is_stroke_before(*next, blob) || is_one_before(line, size_t(next - line.begin()), blob))) {
            line.insert(next, repeated(*next, ink, blob))[1].character.startsWord = false;
            continue;
        }
        if (next == line.begin())
            continue;
        const PlacedLetter &last = *(next - 1);
        const bool isAlike = is_stroke_as_i(last) ? are_as_large(last.box, blob.box)
                                                  : !is_small(last.character.code) && are_alike(last, blob);
        const bool isApart = 3 * (blob.box.left - last.box.right) > last.box.height();
        const bool isTall = ChrIsAlNum(U2I(char16_t(last.character.code))) && 2 * float(last.box.height()) >= tall;
        const bool isThirdPoint = next != line.end() && is_any_of(last, U".") && is_any_of(*next, U"."); // "..."
        const bool isRepeated = isAlike && ((isTall && !isApart) || isThirdPoint);
        if (!isRepeated && !is_stroke_behind(last, blob))
            continue;
        PlacedLetter letter = repeated(last, ink, blob);
        letter.character.startsWord = isApart && !isThirdPoint;
        if (!isRepeated)
            letter.character.code = U'1'; // read_lookalikes() tells
        line.insert(next, std::move(letter));
    }
}

void join_doubled_letters(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs)
{
    constexpr std::u32string_view CAPITALS = U"COSUVWXZ", SMALL = U"cosuvwxz";
    constexpr float CAPITAL = 0.85f; // tall letters
    const float tall = tall_height(line);
    for (size_t i = 0; i + 1 < line.size(); ++i) {
        PlacedLetter &letter = line[i];
        const PlacedLetter &other = line[i + 1];
        const size_t which = CAPITALS.find(letter.character.code);
        const bool isCapital = which != CAPITALS.npos && other.character.code == SMALL[which];
        if (other.character.startsWord || !(isCapital || has_stem_behind(line, i) || is_half_behind(line, i)))
            continue;
        const bool isOne = std::ranges::any_of(blobs, [&](uint32_t blob) {
            const Box &box = ink.blobs[blob].box;
            return box.left <= letter.box.left && box.right >= other.box.right && box.width() < 2 * box.height();
        });
        if (!isOne)
            continue;
        letter.box.add(other.box);
        letter.ink.insert(letter.ink.end(), other.ink.begin(), other.ink.end());
        if (isCapital && float(letter.box.height()) < CAPITAL * tall)
            letter.character.code = SMALL[which];
        line.erase(line.begin() + long(i) + 1);
    }
}

} // namespace reading
