#include <algorithm>

#include "medians.h"
#include "print/place.h"

namespace reading {
namespace {

// The letters were placed wrongly.
bool has_ink_of_two(const Box &figure) { return 5 * figure.width() > 4 * figure.height(); }

} // namespace

std::optional<FigureWithMark> part_from_figure(std::vector<PlacedLetter> &line, const Box &mark)
{
    const auto is_inside = [&](const Run &run) {
        return run.y >= mark.top && run.y < mark.bottom && run.left >= mark.left && run.right <= mark.right;
    };
    const auto figure = std::ranges::find_if(line, [&](const PlacedLetter &letter) {
        return is_figure(letter) && common(letter.box, mark) == mark && std::ranges::any_of(letter.ink, is_inside);
    });
    if (figure == line.end())
        return std::nullopt;
    PlacedLetter rest{figure->character, {}, {}};
    for (const Run &run : figure->ink)
        if (!is_inside(run))
            rest.take(run);
    const int middle = (mark.left + mark.right) / 2;
    if (rest.ink.empty() || has_ink_of_two(rest.box) || (rest.box.left <= middle && rest.box.right > middle))
        return std::nullopt;
    std::swap(*figure, rest);
    return FigureWithMark{size_t(figure - line.begin()), std::move(rest)};
}

bool is_piece_of(const PlacedLetter &figure, const Box &mark, const std::vector<PlacedLetter> &line)
{
    constexpr float USUAL = 0.75f, USUAL_ONE = 0.63f, BROADER = 1.15f; // of its height; than the others
    const bool isOne = is_any_of(figure, U"1");
    std::vector<int> others;
    for (const PlacedLetter &other : line)
        if (&other != &figure && is_figure(other) && is_any_of(other, U"1") == isOne && !has_ink_of_two(other.box))
            others.push_back(other.box.width());
    Box whole = figure.box;
    whole.add(mark);
    const float usual = (isOne ? USUAL_ONE : USUAL) * float(figure.box.height());
    return float(whole.width()) <= (others.empty() ? usual : BROADER * float(median(others)));
}

} // namespace reading
