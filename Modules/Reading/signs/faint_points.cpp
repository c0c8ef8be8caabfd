// A till's head wears off where it prints the point of every amount. What is left is paler than the figures, or smaller than the page's
// ink may be, but the shades show a spot on the line, in white that is clean above and beside it.
#include <algorithm>
#include <cmath>

#include "lines/shades.h"
#include "medians.h"
#include "signs/signs.h"

namespace reading {
namespace {

// The white between two figures, in pixels of the shades.
struct White {
    int left, right, top, foot, figure; // the last is the height of the figures

    // A spot may stand a little above or below the line.
    int around() const { return std::max(1, figure / 10); }
};

int ink_of(const Shades &shades, const PlacedLetter &letter)
{
    const float by = shades.enlarged();
    std::vector<uint8_t> all;
    for (const Run &run : letter.ink)
        all.push_back(shades.line(std::min(
            int(float(run.y) / by),
            shades.page().bottom - 1))[std::min(int(float(run.left + run.right) / 2 / by), shades.page().right - 1)]);
    return median(std::move(all));
}

// Squares as large as a point, and how dark they are: 0 as the paper, 1 as the figures.
class Squares {
public:
    Squares(const Shades &shades, const White &white, int ink)
        : size(std::max(SMALLEST, int(std::lround(SIZE * float(white.figure))))), shades_(shades)
    {
        std::vector<uint8_t> all;
        for (int y = white.top; y < white.foot; ++y)
            all.insert(all.end(), shades.line(y) + white.left, shades.line(y) + white.right);
        paper_ = median(std::move(all));
        range_ = float(std::max(1, paper_ - ink));
    }

    // The paper's grain is no spot, nor is white print on a dark ground.
    bool is_ink(float darkness) const { return darkness * range_ > GRAIN; }
    float darkness(int x, int y) const
    {
        int sum = 0;
        for (int row = y; row < y + size; ++row)
            for (int column = x; column < x + size; ++column)
                sum += paper_ - shades_.line(row)[column];
        return float(sum) / (float(size * size) * range_);
    }

    const int size;

private:
    static constexpr int SMALLEST = 2;   // pixels
    static constexpr float SIZE = 0.11f; // of the figures
    static constexpr float GRAIN = 8;    // levels

    const Shades &shades_;
    int paper_;
    float range_;
};

struct Spot {
    float darkness = 0;
    int x = 0, y = 0;
};

// The darkest place in some rows that has white on both sides; the soft edge of a figure has it on one.
Spot find_spot(const Squares &squares, const White &white, int top, int bottom)
{
    constexpr float SIDE = 0.5f; // of the spot's darkness
    std::vector<Spot> columns;   // also below the figures' arms
    for (int x = white.left - squares.size; x <= white.right; ++x) {
        Spot darkest;
        for (int y = top; y + squares.size <= bottom; ++y)
            if (const float darkness = squares.darkness(x, y); darkness > darkest.darkness)
                darkest = {darkness, x, y};
        columns.push_back(darkest);
    }
    Spot spot;
    for (auto column = columns.begin(); column != columns.end(); ++column) {
        const auto is_white = [&](const Spot &other) { return other.darkness <= SIDE * column->darkness; };
        if (column->darkness > spot.darkness && std::any_of(columns.begin(), column, is_white) &&
            std::any_of(column, columns.end(), is_white))
            spot = *column;
    }
    return spot;
}

// Something as dark above it makes a colon or dirty paper, and below it the tail of a comma.
bool is_alone(const Spot &spot, const Squares &squares, const White &white)
{
    constexpr float CLEAN = 0.35f; // of the spot's darkness
    const int band = squares.size + 2 * white.around();
    const int below = white.foot + white.around();
    if (find_spot(squares, white, below, below + squares.size + white.around()).darkness > CLEAN * spot.darkness)
        return false;
    for (int top = white.foot - white.figure / 3 - band; top >= white.top; top -= squares.size)
        if (find_spot(squares, white, top, top + band).darkness > CLEAN * spot.darkness)
            return false;
    return true;
}

// Close behind its figure, or, where a till gives it as much room as a figure, halfway to the next one.
bool is_in_place(const Spot &spot, int size, const White &white)
{
    constexpr float CLOSE = 0.75f, WIDEST = 1.4f, UNEVEN = 0.25f; // heights of a figure
    const float figure = float(white.figure), room = float(white.right - white.left);
    const float behind = float(spot.x - white.left), ahead = float(white.right - spot.x - size);
    return room <= CLOSE * figure || (room <= WIDEST * figure && std::abs(behind - ahead) <= UNEVEN * figure);
}

// Where a figure ends, above a point that touches its foot.
int right_end(const PlacedLetter &figure)
{
    constexpr int FOOT = 5; // a fifth of the height
    int end = figure.box.left;
    for (const Run &run : figure.ink)
        if (run.y < figure.box.bottom - figure.box.height() / FOOT)
            end = std::max(end, run.right);
    return end;
}

// The box of the point between two figures, in pixels of the black-and-white page; empty where there is none.
Box find_point(const Shades &shades, const PlacedLetter &last, const PlacedLetter &next)
{
    constexpr float LEVEL = 0.12f;                   // of a figure's height
    constexpr float PALEST = 0.09f;                  // of the figures; what a JPEG leaves around them is paler
    constexpr int LEAST_ROOM = 4, LEAST_FIGURE = 10; // pixels
    const float by = shades.enlarged(), height = float(std::max(last.box.height(), next.box.height()));
    const White white = {int(std::ceil(float(right_end(last)) / by)), int(float(next.box.left) / by),
                         int(float(std::max(last.box.top, next.box.top)) / by),
                         int(std::lround(float(last.box.bottom + next.box.bottom) / 2 / by)),
                         int(std::lround(height / by))};
    if (float(std::abs(last.box.bottom - next.box.bottom)) > LEVEL * height || white.right - white.left < LEAST_ROOM ||
        white.figure < LEAST_FIGURE || white.left < white.figure || white.right + white.figure > shades.page().right ||
        white.foot + white.figure / 2 > shades.page().bottom)
        return {};
    const Squares squares(shades, white, ink_of(shades, last));
    const Spot spot =
        find_spot(squares, white, white.foot - squares.size - white.around(), white.foot + white.around());
    if (!squares.is_ink(spot.darkness) || spot.darkness < PALEST || !is_in_place(spot, squares.size, white) ||
        !is_alone(spot, squares, white))
        return {};
    const auto enlarged = [=](int length) { return int(std::lround(float(length) * by)); };
    return {enlarged(spot.x), enlarged(spot.y), enlarged(spot.x + squares.size), enlarged(spot.y + squares.size)};
}

// In "337" there is none.
bool has_room_for_point(const std::vector<PlacedLetter> &line, size_t first)
{
    constexpr float WIDER = 1.25f; // than from figure to figure
    const auto step = [&](size_t i) {
        const Box &last = line[i - 1].box, &next = line[i].box;
        return float(next.left + next.right - last.left - last.right);
    };
    return step(first) > WIDER * step(first + 1);
}

// "01 44 55 10": a speck between two of them is dust.
bool is_one_of_many(const std::vector<PlacedLetter> &line, size_t first, size_t start, size_t end)
{
    constexpr float WIDER = 2; // than the room between both numbers; a 1 has some of its own
    const float most = WIDER * float(gap(line[first - 1], line[first]));
    const auto stand_close = [&](size_t i) {
        return i > 0 && i < line.size() && is_figure(line[i - 1]) && is_figure(line[i]) &&
               float(gap(line[i - 1], line[i])) <= most;
    };
    return stand_close(start) || stand_close(end);
}

// Whether the two figures from there on end an amount that has no point yet, nor a colon or a stroke, as times and dates.
bool may_be_cents(const std::vector<PlacedLetter> &line, size_t first)
{
    constexpr size_t CENTS = 2;
    constexpr std::u32string_view OF_OTHERS = U".,:/-";
    const size_t end = first + CENTS;
    size_t start = first - 1;
    while (start > 0 && !line[start].character.startsWord && is_figure(line[start - 1]))
        --start;
    const bool isPart = start > 0 && !line[start].character.startsWord && is_any_of(line[start - 1], OF_OTHERS);
    return end <= line.size() && is_figure(line[first - 1]) && is_figure(line[first]) && is_figure(line[first + 1]) &&
           !line[first + 1].character.startsWord && !isPart && !is_one_of_many(line, first, start, end) &&
           (end == line.size() || line[end].character.startsWord ||
            (!is_figure(line[end]) && !is_any_of(line[end], OF_OTHERS)));
}

// What touched it belongs to it alone.
void take_out(const Box &point, PlacedLetter &figure)
{
    PlacedLetter rest{figure.character, {}, {}};
    for (const Run &run : figure.ink)
        if (run.y < point.top || run.y >= point.bottom || run.right <= point.left || run.left >= point.right)
            rest.take(run);
    if (!rest.ink.empty())
        figure = std::move(rest);
}

} // namespace

void read_faint_points(std::vector<PlacedLetter> &line, const Shades &shades)
{
    constexpr float DOUBTFUL = 90; // per cent
    for (size_t i = 1; i < line.size(); ++i) {
        if (!may_be_cents(line, i) || !has_room_for_point(line, i))
            continue;
        const Box box = find_point(shades, line[i - 1], line[i]);
        if (box.empty())
            continue;
        PlacedLetter point{{U'.', box, std::min(DOUBTFUL, line[i - 1].character.confidence), false}, {}, {}};
        for (int y = box.top; y < box.bottom; ++y)
            point.take({y, box.left, box.right});
        line[i].character.startsWord = false;
        take_out(box, line[i - 1]);
        line.insert(line.begin() + long(i), std::move(point));
    }
}

} // namespace reading
