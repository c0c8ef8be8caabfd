// Dashes are told by their length, and from other flat signs by their shape.
#include <algorithm>
#include <utility>

#include "chr.h"
#include "medians.h"
#include "signs/signs.h"
#include "spaces/spaces.h"

namespace reading {
namespace {

// How much lower the right half of a stroke is than the left one, against its height: a tilde rises first and falls then.
float wave_of(const PlacedLetter &letter)
{
    constexpr float FIRST = 0.1f, LAST = 0.4f; // of its width, from both ends
    float sums[2] = {}, counts[2] = {};
    for (const Run &run : letter.ink)
        for (int x = run.left; x < run.right; ++x) {
            const float at = (float(x - letter.box.left) + 0.5f) / float(letter.box.width());
            const bool isRight = at > 0.5f;
            const float fromEnd = isRight ? 1 - at : at;
            if (fromEnd > FIRST && fromEnd < LAST) {
                sums[isRight] += float(run.y - letter.box.top);
                ++counts[isRight];
            }
        }
    return counts[0] > 0 && counts[1] > 0 ? (sums[1] / counts[1] - sums[0] / counts[0]) / float(letter.box.height())
                                          : 1;
}

// An equals sign has white between its bars.
bool has_ink_in_all_rows(const PlacedLetter &letter)
{
    std::vector<bool> rows(size_t(letter.box.height()));
    for (const Run &run : letter.ink)
        rows[size_t(run.y - letter.box.top)] = true;
    return std::ranges::find(rows, false) == rows.end();
}

// A minus sign before its number, or a dash in a cell of its own.
bool insert_dash(std::vector<PlacedLetter> &line, const Box &box, std::span<const Run> runs, float tall)
{
    constexpr float LOWEST = 0.25f, HIGHEST = 0.65f, NEAR = 0.5f, FAR = 1; // heights of a tall letter
    if (std::ranges::any_of(line, [&](const PlacedLetter &l) { return !common(l.box, box).empty(); }))
        return false;
    const auto next = std::ranges::find_if(line, [&](const PlacedLetter &l) { return l.box.left > box.left; });
    const int foot = next == line.end() ? line.back().box.bottom : next->box.bottom;
    const float middle = float(2 * foot - box.top - box.bottom) / 2;
    const float before = next == line.begin() ? FAR * tall : float(box.left - next[-1].box.right),
                behind = next == line.end() ? FAR * tall : float(next->box.left - box.right);
    const bool isMinus =
                   next != line.end() && is_figure(*next) && behind <= NEAR * tall && !is_piece_of(*next, box, line),
               isAlone = before >= FAR * tall && behind >= FAR * tall;
    if (middle < LOWEST * tall || middle > HIGHEST * tall || !(isMinus || isAlone) ||
        (next != line.begin() && is_dash(next[-1]) && before < FAR * tall)) // it was read, and has other ink
        return false;
    PlacedLetter dash{{U'-', box, 100, true}, box, {runs.begin(), runs.end()}};
    if (isMinus)
        dash.character.startsWord = std::exchange(next->character.startsWord, false);
    line.insert(next, std::move(dash));
    return true;
}

} // namespace

// In cells that were read together, and before a number, the models overlook some. One that stands free is no part of a letter.
void read_overlooked_dashes(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs)
{
    constexpr float SHORTEST = 0.25f, THICKEST = 0.2f; // heights of a tall letter
    const float tall = tall_height(line);
    for (const uint32_t index : blobs) {
        const Blob &blob = ink.blobs[index];
        if (float(blob.box.width()) < SHORTEST * tall || float(blob.box.height()) > THICKEST * tall ||
            !blob.is_flat_bar())
            continue;
        std::optional<FigureWithMark> parted = part_from_figure(line, blob.box);
        if (!insert_dash(line, blob.box, ink.runs_of(blob), tall) && parted)
            line[parted->place] = std::move(parted->figure);
    }
}

// "-0.45" comes out as "~0.45", "=0.45" or "#0.45". None of these signs is a flat bar.
void read_flat_bars_as_dashes(std::vector<PlacedLetter> &line)
{
    constexpr float STRAIGHT = 0.16f, FLAT = 0.3f; // of its height; of its width
    for (PlacedLetter &letter : line)
        if (is_any_of(letter, U"~=*+#\u201C") && float(letter.box.height()) < FLAT * float(letter.box.width()) &&
            has_ink_in_all_rows(letter) && std::abs(wave_of(letter)) < STRAIGHT)
            letter.character.code = U'-';
}

// The point of "7.50" whose figures reach below the line, and the dot between two words, come out as hyphens: those are longer
// than a quarter of the figures' height. In "1 \u2013 0 \u2013 1" a dash may have a piece of the figure before it as its place.
void read_short_hyphens_as_points(std::vector<PlacedLetter> &line)
{
    constexpr float SHORT = 0.24f, ABOVE_FOOT = 0.35f; // heights of a digit
    for (size_t i = 1; i + 1 < line.size(); ++i) {
        const Box &before = line[i - 1].box, &after = line[i + 1].box, &point = line[i].box;
        const float height = float(std::max(before.height(), after.height()));
        const bool isPiece = point.left == before.right;
        if (line[i].character.code == U'-' && is_figure(line[i - 1]) && is_figure(line[i + 1]) && !isPiece &&
            float(std::max(point.width(), point.height())) < SHORT * height &&
            float(std::max(before.bottom, after.bottom) - point.bottom) < ABOVE_FOOT * height)
            line[i].character.code = U'.';
    }
}

// In 98 of a hundred fonts a hyphen is at most 0.51 of a capital's height long, a longer dash 0.5 to 0.86, and the longest 0.9
// and more. A typewriter has one for all. What stands in or behind a small word was read as a hyphen for a reason.
void tell_dashes(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view TALL = U"ABCDEFGHIJKLMNOPRSTUVWXYZ0123456789bdhkl";
    constexpr float LONG = 0.52f, LONGEST = 0.93f;
    std::vector<int> heights;
    for (const PlacedLetter &letter : line)
        if (TALL.find(letter.character.code) != TALL.npos)
            heights.push_back(letter.box.height());
    const std::optional<float> pitch = pitch_of(line);
    if (heights.empty() || pitch > 0.0f)
        return;
    const float tall = float(median(heights));
    const auto ends_small = [&](size_t i) {
        return !line[i].character.startsWord && i > 0 && ChrIsLower(U2I(char16_t(line[i - 1].character.code))) &&
               (i + 1 == line.size() || ChrIsLower(U2I(char16_t(line[i + 1].character.code))));
    };
    for (size_t i = 0; i < line.size(); ++i) {
        char32_t &code = line[i].character.code;
        if (!is_dash(line[i]) || (code == U'-' && (!pitch || ends_small(i))))
            continue;
        const float length = float(line[i].box.width()) / tall;
        code = length < LONG ? U'-' : length < LONGEST ? U'\u2013' : U'\u2014';
    }
}

} // namespace reading
