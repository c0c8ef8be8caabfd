// A till's head wears off where it prints the point of every amount. What is left is paler than the figures, or smaller than the page's
// ink may be, but the shades show a spot on the line, in white that is clean above and beside it.
#include <algorithm>
#include <cmath>

#include "figures/amounts.h"
#include "medians.h"
#include "print/zones.h"
#include "signs/signs.h"

namespace reading {
namespace {

// The white between two figures, in pixels of the shades.
struct White {
    int left, right, top, foot, figure; // the last is the height of the figures

    // A spot may stand a little above or below the line.
    int around() const { return std::max(1, figure / 10); }
};

int ink_of(const PageToRead &page, const Box &letter)
{
    const Shades &shades = page.shades;
    const float by = shades.enlarged();
    std::vector<uint8_t> all;
    for (const Run &run : find_ink(page.bits, letter).runs)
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
int right_end(const PageToRead &page, const Box &figure)
{
    constexpr int FOOT = 5; // a fifth of the height
    const Box area{figure.left, figure.top, figure.right, figure.bottom - figure.height() / FOOT};
    int end = figure.left;
    for (const Blob &blob : find_ink(page.bits, area).blobs)
        end = std::max(end, blob.box.right);
    return end;
}

// The box of the point between two figures, in pixels of the black-and-white page; empty where there is none.
Box find_point(const PageToRead &page, const Box &last, const Box &next)
{
    constexpr float LEVEL = 0.12f;                   // of a figure's height
    constexpr float PALEST = 0.09f;                  // of the figures; what a JPEG leaves around them is paler
    constexpr int LEAST_ROOM = 4, LEAST_FIGURE = 10; // pixels
    const Shades &shades = page.shades;
    const float by = shades.enlarged(), height = float(std::max(last.height(), next.height()));
    const White white = {int(std::ceil(float(right_end(page, last)) / by)), int(float(next.left) / by),
                         int(float(std::max(last.top, next.top)) / by),
                         int(std::lround(float(last.bottom + next.bottom) / 2 / by)), int(std::lround(height / by))};
    if (float(std::abs(last.bottom - next.bottom)) > LEVEL * height || white.right - white.left < LEAST_ROOM ||
        white.figure < LEAST_FIGURE || white.left < white.figure || white.right + white.figure > shades.page().right ||
        white.foot + white.figure / 2 > shades.page().bottom)
        return {};
    const Squares squares(shades, white, ink_of(page, last));
    const Spot spot =
        find_spot(squares, white, white.foot - squares.size - white.around(), white.foot + white.around());
    if (!squares.is_ink(spot.darkness) || spot.darkness < PALEST || !is_in_place(spot, squares.size, white) ||
        !is_alone(spot, squares, white))
        return {};
    const auto enlarged = [=](int length) { return int(std::lround(float(length) * by)); };
    return {enlarged(spot.x), enlarged(spot.y), enlarged(spot.x + squares.size), enlarged(spot.y + squares.size)};
}

// In "337" there is none.
bool has_room_for_point(const ReadLine &line, size_t first)
{
    constexpr float WIDER = 1.25f; // than from figure to figure
    const auto step = [&](size_t i) {
        const Box &last = line[i - 1].box, &next = line[i].box;
        return float(next.left + next.right - last.left - last.right);
    };
    return step(first) > WIDER * step(first + 1);
}

// "01 44 55 10": a speck between two of them is dust.
bool is_one_of_many(const ReadLine &line, size_t first, size_t start, size_t end)
{
    constexpr float WIDER = 2; // than the room between both numbers; a 1 has some of its own
    const auto white_before = [&](size_t i) { return float(line[i].box.left - line[i - 1].box.right); };
    const auto stand_close = [&](size_t i) {
        return i > 0 && i < line.size() && is_figure(line[i - 1]) && is_figure(line[i]) &&
               white_before(i) <= WIDER * white_before(first);
    };
    return stand_close(start) || stand_close(end);
}

// Whether the two figures from there on end an amount that has no point yet, nor a colon or a stroke, as times and dates.
bool may_be_cents(const ReadLine &line, size_t first)
{
    const auto is_of_others = [&](size_t i) {
        return std::u16string_view(u".,:/-").find(I2U(line[i].code)) != std::u16string_view::npos;
    };
    const size_t end = first + Amount::CENTS;
    size_t start = first - 1;
    while (start > 0 && !line[start].startsWord && is_figure(line[start - 1]))
        --start;
    const bool isPart = start > 0 && !line[start].startsWord && is_of_others(start - 1);
    return end <= line.size() && is_figure(line[first - 1]) && is_figure(line[first]) && is_figure(line[first + 1]) &&
           !line[first + 1].startsWord && !isPart && !is_one_of_many(line, first, start, end) &&
           (end == line.size() || line[end].startsWord || (!is_figure(line[end]) && !is_of_others(end)));
}

struct FaintPoint {
    ReadLine *line;
    size_t next; // the letter behind it
    Box box;
};

void put_in(const PageToRead &page, const FaintPoint &faint)
{
    constexpr float DOUBTFUL = 90; // per cent
    ReadLetter &last = (*faint.line)[faint.next - 1], &next = (*faint.line)[faint.next];
    ReadLetter point = last;
    point.code = U2I(u'.');
    point.box = faint.box;
    point.confidence = std::min(DOUBTFUL, last.confidence);
    point.others = {};
    point.startsWord = next.startsWord = false;
    last.box.right = std::min(last.box.right, std::max(right_end(page, last.box), faint.box.left)); // they may touch
    faint.line->insert(faint.line->begin() + long(faint.next), point);
}

} // namespace

void read_faint_points(const PageToRead &page, std::vector<ReadZone> &zones)
{
    constexpr size_t FEWEST = 3; // amounts with a point; else it is dust
    std::vector<FaintPoint> faint;
    size_t others = 0;
    for (size_t zone = 0; zone < zones.size() && !page.shades.empty(); ++zone)
        if (!is_limited(page.jobs[zone].allowed))
            for (ReadLine &line : zones[zone].lines)
                for (size_t i = line.size(); i-- > 1;) {
                    others += line[i].code == U2I(u'.') && amount_at(line, i);
                    if (may_be_cents(line, i) && has_room_for_point(line, i))
                        if (const Box box = find_point(page, line[i - 1].box, line[i].box); !box.empty())
                            faint.push_back({&line, i, box});
                }
    if (faint.size() + others >= FEWEST)
        for (const FaintPoint &point : faint) // those of a line from right to left
            put_in(page, point);
}

} // namespace reading
