// A box has a straight bar at its top and at its foot, equally long and as far apart as they are long, and ink all the way
// down on both sides. No letter has all that: D, O and 0 bulge beyond such bars. A tick may reach out of the box.
#include <algorithm>
#include <cstdlib>
#include <map>

#include "around_text/around_text.h"
#include "around_text/squares_at_bars.h"
#include "chr.h"
#include "lines/lines.h"
#include "lines/small_area.h"
#include "medians.h"

namespace reading {
namespace {

// Rows that hold a bar of at least that length.
std::vector<Run> find_bars(std::span<const Run> runs, int length)
{
    std::vector<Run> bars;
    for (const Run &run : runs)
        if (run.right - run.left >= length)
            bars.push_back(run);
    return bars;
}

// The longest one close to a row: the outermost ones of a stroke are frayed.
Run longest_near(const std::vector<Run> &bars, int y)
{
    constexpr int ROWS = 4;
    const auto length = [&](const Run &bar) { return std::abs(bar.y - y) < ROWS ? bar.right - bar.left : 0; };
    return *std::max_element(bars.begin(), bars.end(),
                             [&](const Run &a, const Run &b) { return length(a) < length(b); });
}

// The bowl of a P comes near to a box, but is round on one side.
bool has_corners(const Pixels &pixels, const Box &frame)
{
    constexpr int NEAR = 12, BULGE = 8; // parts of a side
    const int near = std::max(2, frame.width() / NEAR), reach = std::max(2, frame.width() / BULGE);
    const Box &area = pixels.area();
    std::vector<int> lefts, rights; // of the ink, halfway down
    for (int y = frame.top + frame.height() / 3; y < frame.bottom - frame.height() / 3; ++y) {
        int left = std::max(area.left, frame.left - reach), right = std::min(area.right, frame.right + reach);
        while (left < frame.right && !pixels.at(left, y))
            ++left;
        while (right > frame.left && !pixels.at(right - 1, y))
            --right;
        lefts.push_back(left);
        rights.push_back(right);
    }
    const int left = median(lefts), right = median(rights);
    for (const int x : {left, right - near})
        for (const int y : {frame.top, frame.bottom - near})
            if (!pixels.any(common({x, y, x + near, y + near}, area)))
                return false;
    return true;
}

// What four of five letters do not exceed.
int height_of_capitals(const Ink &ink)
{
    const int typical = typical_height(ink);
    std::vector<int> heights;
    for (const Blob &blob : ink.blobs)
        if (const int height = blob.box.height(); 2 * height >= typical && height <= 2 * typical)
            heights.push_back(height);
    return heights.empty() ? 0 : value_at(heights, heights.size() * 4 / 5);
}

// The outer edge of the box that a blob consists of, or holds; empty when there is none.
Box find_frame(const Ink &ink, const Blob &blob, int capital)
{
    constexpr float SMALLEST = 0.85f, LARGEST = 2.2f;               // of a capital
    constexpr int CLEAR = 18;                                       // pixels; the corners of smaller letters look sharp
    constexpr int SQUARE = 5, NEAR = 8, GAPS = 12, REACHES_OUT = 4; // parts of a side
    const int least = std::max(CLEAR, int(SMALLEST * float(capital))), most = int(LARGEST * float(capital));
    if (blob.box.width() < least || blob.box.height() < least || blob.box.width() > 2 * most ||
        blob.box.height() > 2 * most)
        return {};
    std::vector<Run> bars = find_bars(ink.runs_of(blob), least);
    if (bars.size() < 2)
        return {};
    const Run top = longest_near(bars, bars.front().y); // bars may slant
    const int side = top.right - top.left, near = std::max(2, side / NEAR), first = bars.front().y;
    std::erase_if(bars, [&](const Run &bar) {
        return std::abs(bar.left - top.left) > near || std::abs(bar.right - top.right) > near;
    });
    const Run foot = longest_near(bars, bars.back().y);
    // A tick may lengthen one of them.
    const Box frame{std::max(top.left, foot.left), first, std::min(top.right, foot.right), bars.back().y + 1};
    if (side > most || std::abs(frame.height() - frame.width()) * SQUARE > side)
        return {};
    Pixels pixels(blob.box);
    for (const Run &run : ink.runs_of(blob))
        pixels.add(run);
    int gaps = 0, outside = 0;
    for (int y = frame.top; y < frame.bottom; ++y) {
        for (const int x : {frame.left, frame.right - near})
            gaps += !pixels.any({x, y, x + near, y + 1});
        outside += pixels.any({blob.box.left, y, frame.left - near / 2, y + 1});
        outside += pixels.any({frame.right + near / 2, y, blob.box.right, y + 1});
    }
    return gaps * GAPS <= 2 * side && outside * REACHES_OUT <= 2 * side && has_corners(pixels, frame) ? frame : Box{};
}

// The longest row of ink along one direction.
int longest(const Pixels &pixels, const Box &box, bool upright)
{
    int most = 0;
    for (int i = upright ? box.left : box.top; i < (upright ? box.right : box.bottom); ++i)
        for (int j = upright ? box.top : box.left, run = 0; j < (upright ? box.bottom : box.right); ++j) {
            run = (upright ? pixels.at(i, j) : pixels.at(j, i)) ? run + 1 : 0;
            most = std::max(most, run);
        }
    return most;
}

// Ink on both diagonals, and none at the middle of the sides.
bool is_cross(const Pixels &pixels, const Box &box)
{
    constexpr int STEPS = 16, MOST_GAPS = 5;
    const int width = box.width(), height = box.height(), reach = std::max(1, width / 12);
    int gaps = 0;
    for (int i = 0; i < STEPS; ++i) {
        const int y = box.top + (2 * i + 1) * height / (2 * STEPS), x = (2 * i + 1) * width / (2 * STEPS);
        for (const int place : {box.left + x, box.right - 1 - x})
            gaps += !pixels.any({std::max(box.left, place - reach), y, std::min(box.right, place + reach + 1), y + 1});
    }
    const int x = (box.left + box.right) / 2, y = (box.top + box.bottom) / 2;
    return gaps <= MOST_GAPS && !pixels.at(x, box.top) && !pixels.at(x, box.bottom - 1) && !pixels.at(box.left, y) &&
           !pixels.at(box.right - 1, y);
}

// A stroke that goes down, up, or down and up: each column crosses it once.
bool is_one_stroke(const Pixels &pixels, const Box &box)
{
    int more = 0;
    for (int x = box.left; x < box.right; ++x) {
        int runs = 0;
        for (int y = box.top; y < box.bottom; ++y)
            runs += pixels.at(x, y) && (y == box.top || !pixels.at(x, y - 1));
        more += runs != 1;
    }
    return more * 6 <= box.width();
}

constexpr int BOLD = 7; // parts of a side: the strokes of boxes are thinner

constexpr float LEAST_INK = 0.03f, FILLED = 0.45f; // of a mark, parts of what is seen inside

enum class Inside { NOTHING, MARK, LETTER };

// Letters have upright or level strokes, as marks seldom do, or several strokes. Bold ones fill what their thick strokes
// leave.
Inside judge(const Pixels &inside, bool bold)
{
    constexpr float SMALL = 0.35f; // part of the box
    const Box &area = inside.area(), ink = inside.ink();
    const float share = float(inside.count()) / float(area.width() * area.height());
    if (share < LEAST_INK)
        return Inside::NOTHING;
    if (share > FILLED)
        return bold ? Inside::LETTER : Inside::MARK;
    if (float(ink.width()) < SMALL * float(area.width()) || float(ink.height()) < SMALL * float(area.height()))
        return Inside::LETTER;
    const bool straight =
        5 * longest(inside, ink, false) > 4 * ink.width() || 4 * longest(inside, ink, true) > 3 * ink.height();
    return is_cross(inside, ink) || (!straight && is_one_stroke(inside, ink)) ? Inside::MARK : Inside::LETTER;
}

struct Found {
    Box frame;
    int stroke;
    Inside inside;
    size_t blob;
    Box bar = {}; // that hides a part of it
    bool isSure = true;
};

constexpr int INSET = 10; // parts of a side, from the frame's stroke to where a mark counts

Found look_into(const Ink &ink, size_t blob, const Box &frame)
{
    int stroke = 0;
    for (const Run &run : find_bars(ink.runs_of(ink.blobs[blob]), frame.width() * 3 / 4))
        stroke += run.y - frame.top <= stroke;
    const int inset = stroke + std::max(1, frame.width() / INSET);
    Pixels inside({frame.left + inset, frame.top + inset, frame.right - inset, frame.bottom - inset});
    if (inside.area().empty() || 4 * stroke > frame.width()) // a solid square is a bullet
        return {{}, 0, Inside::LETTER, blob};
    for (const Blob &other : ink.blobs)
        if (!common(other.box, frame).empty())
            for (const Run &run : ink.runs_of(other))
                inside.add(run);
    return {frame, stroke, judge(inside, BOLD * stroke > frame.width()), blob};
}

// What is seen beside the bar tells whether it is ticked. Where that is little, and empty, the tick may be hidden.
Found look_beside_bar(const Ink &ink, size_t blob, const SquareAtBar &square, int stroke)
{
    constexpr float TELLS = 0.33f; // part of the inside: as much as half a box shows
    const Box &frame = square.frame;
    const int inset = stroke + std::max(1, frame.width() / INSET);
    Pixels inside({frame.left + inset, frame.top + inset, frame.right - inset, frame.bottom - inset});
    for (const Blob &other : ink.blobs)
        if (!common(other.box, frame).empty())
            for (const Run &run : runs_outside(ink.runs_of(other), square.bar))
                inside.add(run);
    const auto area = [](const Box &box) { return box.empty() ? 0 : box.width() * box.height(); };
    const int all = area(inside.area()), seen = all - area(common(inside.area(), square.bar)), black = inside.count();
    if (float(black) > FILLED * float(seen))
        return {frame, stroke, Inside::LETTER, blob};
    const bool isTicked = float(black) > LEAST_INK * float(seen);
    return {frame, stroke,     isTicked ? Inside::MARK : Inside::NOTHING,
            blob,  square.bar, isTicked || float(seen) > TELLS * float(all)};
}

// Boxes that a black bar covers in part. Letters that it cuts look like them: only boxes of their size tell that there are any.
std::vector<Found> find_boxes_at_bars(const Ink &ink, const std::vector<Found> &whole,
                                      const std::vector<TickBox> &known, int capital)
{
    constexpr int LIKE = 8; // parts of a side
    struct Kind {
        int side, stroke;
    };
    std::vector<Kind> kinds;
    for (const Found &box : whole)
        if (box.inside != Inside::LETTER)
            kinds.push_back({box.frame.width(), box.stroke});
    for (const TickBox &box : known)
        kinds.push_back({box.box.width(), box.stroke});
    std::vector<Found> boxes;
    if (kinds.empty())
        return boxes;
    for (size_t i = 0; i < ink.blobs.size(); ++i)
        if (ink.blobs[i].area > capital * capital && // a whole box with a heavy cross is as black
            std::ranges::none_of(whole, [&](const Found &box) { return box.blob == i; }))
            for (const SquareAtBar &square : find_squares_at_bar(ink, ink.blobs[i], capital / 2)) {
                const int side = square.frame.width();
                const auto like = std::ranges::find_if(
                    kinds, [&](const Kind &kind) { return LIKE * std::abs(kind.side - side) <= side; });
                if (like != kinds.end())
                    boxes.push_back(look_beside_bar(ink, i, square, like->stroke));
            }
    return boxes;
}

// Boxes for single characters stand side by side.
bool has_neighbour(const Found &box, const std::vector<Found> &all)
{
    const Box &own = box.frame;
    return std::any_of(all.begin(), all.end(), [&](const Found &other) {
        return &other != &box && 2 * overlap(own.top, own.bottom, other.frame.top, other.frame.bottom) > own.height() &&
               -2 * overlap(own.left, own.right, other.frame.left, other.frame.right) < own.width();
    });
}

// A box keeps its distance from the words beside it. Letters do not: a B looks much like a box. Bold ones, whose strokes are
// thicker than those of boxes, stand a little further apart.
bool stands_in_word(const Found &box, const std::vector<Found> &all, const Ink &ink)
{
    constexpr int CLEAR = 5, CLEAR_OF_BOLD = 3; // parts of a side
    const Box &own = box.frame;
    const int clear = BOLD * box.stroke > own.width() ? CLEAR_OF_BOLD : CLEAR;
    for (size_t i = 0; i < ink.blobs.size(); ++i) {
        const Box &other = ink.blobs[i].box;
        const int gap = -overlap(own.left, own.right, other.left, other.right);
        if (gap >= 0 && clear * gap < own.width() && 3 * other.height() > own.height() &&
            2 * overlap(own.top, own.bottom, other.top, other.bottom) > other.height() &&
            std::none_of(all.begin(), all.end(), [&](const Found &found) { return found.blob == i; }))
            return true;
    }
    return false;
}

// Pixels between a box and the nearest letter at its height; INT_MAX when the line passes above or below.
int distance(const ReadLine &line, const Box &box)
{
    const int middle = (box.top + box.bottom) / 2;
    int least = INT_MAX;
    for (const ReadLetter &letter : line)
        if (middle >= letter.box.top - letter.box.height() / 4 && middle <= letter.box.bottom + letter.box.height() / 4)
            least = std::min(least, -overlap(letter.box.left, letter.box.right, box.left, box.right));
    return least;
}

} // namespace

std::vector<TickBox> take_out_tick_boxes(Ink &ink, const std::vector<TickBox> &known)
{
    const int capital = height_of_capitals(ink);
    std::vector<Found> all;
    for (size_t i = 0; i < ink.blobs.size(); ++i)
        if (const Box frame = find_frame(ink, ink.blobs[i], capital); !frame.empty())
            if (const Found found = look_into(ink, i, frame); !found.frame.empty())
                all.push_back(found);
    const std::vector<Found> atBars = find_boxes_at_bars(ink, all, known, capital);
    all.insert(all.end(), atBars.begin(), atBars.end());
    std::vector<TickBox> boxes;
    std::vector<bool> gone(ink.blobs.size());
    std::map<size_t, std::vector<Run>> besides; // what else hangs on a bar
    for (const Found &found : all) {
        const bool forCharacter = has_neighbour(found, all);
        if (found.inside == Inside::LETTER || (forCharacter && found.inside == Inside::MARK) ||
            stands_in_word(found, all, ink))
            continue;
        if (!forCharacter)
            boxes.push_back({found.frame, found.inside == Inside::MARK, found.stroke, found.isSure});
        if (!found.bar.empty()) {
            std::vector<Run> &rest =
                besides.try_emplace(found.blob, runs_outside(ink.runs_of(ink.blobs[found.blob]), found.bar))
                    .first->second;
            rest = runs_outside(rest, found.frame);
        }
        for (size_t i = 0; i < ink.blobs.size(); ++i) {
            const Box &box = ink.blobs[i].box, shared = common(box, found.frame);
            if (i == found.blob ||
                (!shared.empty() && 2 * shared.width() * shared.height() > box.width() * box.height()))
                gone[i] = true;
        }
    }
    drop_blobs(ink, gone);
    for (auto &[blob, rest] : besides)
        add_blobs(ink, std::move(rest));
    return boxes;
}

void put_back_tick_boxes(const std::vector<TickBox> &boxes, std::vector<ReadLine> &lines)
{
    constexpr char16_t EMPTY = u'\u2610', TICKED = u'\u2612';
    constexpr float SURE = 100, UNSURE = 50; // per cent
    if (lines.empty())
        return;
    for (const TickBox &box : boxes) {
        uint16_t code = 0;
        ChrConvFromUnicode(box.ticked ? TICKED : EMPTY, &code);
        const ReadLetter sign{code, box.box, box.isSure ? SURE : UNSURE, float(box.stroke), true, false, 0};
        const auto home = std::min_element(lines.begin(), lines.end(), [&](const ReadLine &a, const ReadLine &b) {
            return distance(a, box.box) < distance(b, box.box);
        });
        if (home == lines.end() || distance(*home, box.box) == INT_MAX) {
            const auto below = std::find_if(lines.begin(), lines.end(),
                                            [&](const ReadLine &line) { return line.front().box.top > box.box.top; });
            lines.insert(below, {sign});
            continue;
        }
        const auto next = std::find_if(home->begin(), home->end(),
                                       [&](const ReadLetter &letter) { return letter.box.left > box.box.left; });
        if (next != home->end())
            next->startsWord = true;
        home->insert(next, sign);
    }
}

} // namespace reading
