#include <algorithm>
#include <optional>

#include "chr.h"
#include "lines/stops.h"
#include "signs/signs.h"

namespace reading {
namespace {

constexpr int READABLE = 14; // pixels of a figure; a tail has one in smaller print

// A comma reaches below the line on which at least one of both figures stands; old-style ones may hang as low.
bool is_comma(const Print &comma, const Print &last, const Print &next)
{
    constexpr float SHORTEST = 0.2f, LONGEST = 0.5f, BROADEST = 0.3f; // heights of a figure
    constexpr float DEEP = 0.06f, DEEPEST = 0.35f, HIGHEST = 0.3f;    // its foot below the line, its top above it
    const float height = float(std::max(last.box.height(), next.box.height()));
    const int line = std::min(last.box.bottom, next.box.bottom);
    const auto is_within = [=](int length, float least, float most) {
        return float(length) >= least * height && float(length) <= most * height;
    };
    const Box &box = comma.box;
    return height >= READABLE && is_within(box.height(), SHORTEST, LONGEST) && is_within(box.width(), 0, BROADEST) &&
           box.height() > box.width() && is_within(box.bottom - line, DEEP, DEEPEST) &&
           float(line - box.top) <= HIGHEST * height && room_between(comma, last) > 0 && room_between(comma, next) > 0;
}

// Of a one that it touches, which may look like an L: what hangs below the line, to the right of the stem.
std::optional<PlacedLetter> take_comma(PlacedLetter &one, const Box &next)
{
    constexpr float DEEP = 0.06f, ROOM = 0.35f, HIGH = 0.2f, DOUBTFUL = 90; // heights of the next figure; per cent
    const float height = float(next.height());
    if (!is_any_of(one, U"1L") || height < READABLE || float(one.box.bottom - next.bottom) < DEEP * height)
        return std::nullopt;
    const int middle = (one.box.top + one.box.bottom) / 2;
    int stem = one.box.left;
    for (const Run &run : one.ink)
        if (run.y == middle)
            stem = std::max(stem, run.right);
    PlacedLetter comma{{U',', {}, DOUBTFUL, false}, {}, {}}, rest{one.character, {}, {}};
    for (const Run &run : one.ink)
        (run.y > middle && run.right > stem + 1 ? comma : rest).take(run);
    if (rest.ink.empty() || float(next.left - stem) < ROOM * height || comma.box.bottom != one.box.bottom ||
        float(comma.box.height()) < HIGH * height)
        return std::nullopt;
    comma.character.rough = comma.box;
    rest.character.code = U'1';
    one = std::move(rest);
    return comma;
}

// The old-style figures on both sides of a stop may reach below the line; letters near them tell where it runs.
bool stands_on_line(const Box &stop, const std::vector<PlacedLetter> &line, int height)
{
    constexpr int NEAR = 12, LEVEL = 10; // heights of a figure, a tenth of it
    constexpr int FEWEST = 2;            // letters
    return std::ranges::count_if(line, [&](const PlacedLetter &letter) {
               const uint16_t code = U2I(char16_t(letter.character.code));
               return (ChrIsAlpha(code) || ChrIsDigit(code)) && std::abs(letter.box.left - stop.left) < NEAR * height &&
                      LEVEL * std::abs(letter.box.bottom - stop.bottom) <= height;
           }) >= FEWEST;
}

// A model that did not see a stop is often wrong about the figures behind it, too: 55.75 came out as 55609.
void read_again(std::vector<PlacedLetter> &line, size_t first, const ReadPlace &read)
{
    constexpr float SURE = 95, DOUBTFUL = 90; // per cent
    size_t end = first;
    Box box;
    for (; end < line.size() && is_figure(line[end]) && (end == first || !line[end].character.startsWord); ++end)
        box.add(line[end].box);
    std::vector<PlacedLetter> figures = read(box);
    const auto is_same = [](const PlacedLetter &a, const PlacedLetter &b) {
        return a.character.code == b.character.code;
    };
    if (figures.empty() || std::ranges::equal(figures, std::span(line).subspan(first, end - first), is_same) ||
        std::ranges::any_of(figures, [](const PlacedLetter &f) { return f.character.confidence < SURE; }))
        return;
    for (PlacedLetter &figure : figures) {
        figure.character.startsWord = false;
        figure.character.confidence = DOUBTFUL;
    }
    line.erase(line.begin() + long(first), line.begin() + long(end));
    line.insert(line.begin() + long(first), figures.begin(), figures.end());
}

// A stop or a comma between two figures. Answers its place in the line.
std::optional<size_t> insert_stop(std::vector<PlacedLetter> &line, const Print &print)
{
    constexpr float LITTLE_ROOM = 0.04f; // will do for what no letter took as a piece of its own
    const auto next = std::ranges::find_if(line, [&](const PlacedLetter &l) { return l.box.left > print.box.left; });
    if (next == line.begin() || next == line.end())
        return std::nullopt;
    const PlacedLetter &last = *(next - 1);
    const auto is_point = [&](auto letter) { return letter != line.end() && is_any_of(*letter, U".,"); };
    const bool isOther =
        (next - line.begin() > 1 && is_point(next - 2)) || is_point(next + 1); // it has the ink of a figure
    const bool isLeftOut = common(print.box, last.box).empty() && common(print.box, next->box).empty();
    const auto is_of_no_word = [](const PlacedLetter &letter) {
        return ChrIsAlpha(U2I(char16_t(letter.character.code))) && !letter.character.known;
    };
    const bool isInAddress = isLeftOut && is_of_no_word(last) && is_of_no_word(*next) && !next->character.startsWord;
    if (isOther || !(isInAddress || (is_figure(last) && is_figure(*next) && !is_piece_of(last, print.box, line) &&
                                     !is_piece_of(*next, print.box, line))))
        return std::nullopt;
    Box before = last.box;
    if (stands_on_line(print.box, line, before.height()))
        before.bottom = print.box.bottom;
    const bool isStop = is_stop(print, {before, last.ink}, {next->box, next->ink}, before.height(),
                                isLeftOut && !isInAddress ? LITTLE_ROOM : ROOM);
    const bool isComma = !isStop && isLeftOut && !isInAddress && !next->character.startsWord &&
                         is_comma(print, {last.box, last.ink}, {next->box, next->ink});
    if (!isStop && !isComma)
        return std::nullopt;
    PlacedLetter stop{{isComma ? U',' : U'.', print.box, last.character.confidence, false}, print.box, {}};
    stop.ink.assign(print.ink.begin(), print.ink.end());
    next->character.startsWord = false;
    const size_t place = size_t(next - line.begin());
    line.insert(next, std::move(stop));
    return place;
}

} // namespace

void read_stops_taken_for_figures(std::vector<PlacedLetter> &line, const ReadPlace &read)
{
    constexpr float LARGEST = 0.4f, DEEPEST = 0.12f; // heights of the lower figure beside it; no figure is as small
    for (size_t i = 1; i + 1 < line.size(); ++i) {
        PlacedLetter &mark = line[i];
        const PlacedLetter &last = line[i - 1], &next = line[i + 1];
        const float height = float(std::min(last.box.height(), next.box.height()));
        const int foot = std::max(last.box.bottom, next.box.bottom);
        if (!is_figure(mark) || !is_figure(last) || !is_figure(next) || mark.ink.empty() ||
            float(std::max(mark.box.width(), mark.box.height())) > LARGEST * height ||
            float(std::abs(mark.box.bottom - foot)) > DEEPEST * height)
            continue;
        mark.character.code = is_comma({mark.box, mark.ink}, {last.box, last.ink}, {next.box, next.ink}) ? U',' : U'.';
        read_again(line, i + 1, read);
    }
}

void read_overlooked_stops(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                           const ReadPlace &read)
{
    const float tall = tall_height(line);
    for (uint32_t blob : blobs) {
        const Print print = print_of(ink, blob);
        if (2 * float(print.box.height()) > tall)
            continue;
        std::optional<FigureWithMark> parted = part_from_figure(line, print.box);
        const std::optional<size_t> place = insert_stop(line, print);
        if (!place && parted)
            line[parted->place] = std::move(parted->figure);
        if (place && is_any_of(line[*place], U"."))
            read_again(line, *place + 1, read);
    }
    const auto is_in_number = [&](size_t i) {
        return i == 0 || line[i].character.startsWord || !ChrIsAlpha(U2I(char16_t(line[i - 1].character.code)));
    };
    for (size_t i = 0; i + 1 < line.size(); ++i)
        if (is_figure(line[i + 1]) && !line[i + 1].character.startsWord && is_in_number(i))
            if (std::optional<PlacedLetter> comma = take_comma(line[i], line[i + 1].box)) {
                line.insert(line.begin() + long(i) + 1, std::move(*comma));
            }
}

} // namespace reading
