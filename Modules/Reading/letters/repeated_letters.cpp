// The models end a letter where they see another one, and see nothing between two narrow ones that are alike. The ink of the
// second one then belongs to no letter. Among small letters it may be another one's, whose dot or accent was lost.
#include <algorithm>
#include <cstdlib>

#include "chr.h"
#include "letters/letters.h"
#include "letters/strokes.h"

namespace reading {
namespace {

// Also as black.
bool are_alike(const PlacedLetter &letter, const Blob &blob)
{
    int area = 0;
    for (const Run &run : letter.ink)
        area += run.right - run.left;
    return are_as_large(letter.box, blob.box) && 10 * std::abs(area - blob.area) <= area;
}

// "K 11" comes out as "Ki".
bool is_stroke_as_i(const PlacedLetter &letter) { return is_any_of(letter, U"i") && is_upright_stroke(letter); }

// "III." comes out as "II." where the first stroke was passed over.
bool is_stroke_before(const PlacedLetter &first, const Blob &blob)
{
    return (is_any_of(first, U"I") || is_stroke_as_i(first)) && are_as_large(first.box, blob.box) &&
           3 * (first.box.left - blob.box.right) <= first.box.height();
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

} // namespace

void read_repeated_letters(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs)
{
    const float tall = tall_height(line);
    for (uint32_t index : blobs) {
        const Blob &blob = ink.blobs[index];
        const int middle = (blob.box.left + blob.box.right) / 2;
        const auto next = std::ranges::find_if(line, [=](const PlacedLetter &l) { return l.box.right > middle; });
        if (next != line.end() && next->box.left <= middle)
            continue;
        if (next != line.end() && is_stroke_before(*next, blob)) {
            line.insert(next, repeated(*next, ink, blob))[1].character.startsWord = false;
            continue;
        }
        if (next == line.begin())
            continue;
        const PlacedLetter &last = *(next - 1);
        const bool isAlike = is_stroke_as_i(last) ? are_as_large(last.box, blob.box)
                                                  : !is_small(last.character.code) && are_alike(last, blob);
        const bool isApart = 3 * (blob.box.left - last.box.right) > last.box.height();
        const bool isRepeated = isAlike && !isApart && ChrIsAlNum(U2I(char16_t(last.character.code))) &&
                                2 * float(last.box.height()) >= tall;
        if (!isRepeated && !is_stroke_behind(last, blob))
            continue;
        PlacedLetter letter = repeated(last, ink, blob);
        letter.character.startsWord = isApart;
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
