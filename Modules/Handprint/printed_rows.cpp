/*
 * Finds rows of printed boxes and combs in a black-and-white picture and takes them out, so that
 * the writing stays. find_printed_rows collects level lines, seeks evenly spaced feet of uprights
 * on each, follows these sides up and looks for a line that closes them; rows that look like
 * writing are dropped. measure_thickness may then widen the lines of the rows found, and
 * erase_rows follows them pixel by pixel. slope_of_lines and erase_rules work without rows. Sizes
 * are mostly in inches and turned into pixels by the resolution.
 */
#include "printed_rows.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <optional>

#include "medians.h"

namespace handprint {
namespace {

// In parts of an inch.
constexpr float LEAST_PITCH = 0.1f, GREATEST_PITCH = 0.6f, GREATEST_HEIGHT = 0.6f, TOOTH = 0.03f, BROKEN = 0.03f,
                LEAST_STROKE = 0.07f, LONG_STROKE = 0.13f, PEN = 0.03f, HAIR = 0.008f,
                PRINTED = 0.028f; // the thickest line

// At least 1, so that no brick or reach becomes empty: at 300 pixels per inch 0.03 is 9, and at 50
// the 0.008 of a hairline is still 1.
int pixels(float inches, int resolution) { return std::max(1, int(std::lround(inches * float(resolution)))); }

// Outside the picture all is white. The searches below rely on this when they step past an edge.
bool is_black(Pix *ink, int x, int y)
{
    return x >= 0 && y >= 0 && x < pixGetWidth(ink) && y < pixGetHeight(ink) &&
           GET_DATA_BIT(pixGetData(ink) + ptrdiff_t(y) * pixGetWpl(ink), x);
}

// Thin level strokes, also those that a scanner broke into dots.
PixPtr level_strokes(Pix *ink, int resolution, float least)
{
    // What survives an upright opening is too tall for a line, and is subtracted; at 300 pixels
    // per inch that is 11 rows or more. Thickening by a row above and below keeps a slightly
    // slanted line in one piece when it changes rows. The closing bridges breaks, with `| 1` for
    // an odd width that has a middle. The last opening drops what is shorter than least.
    const PixPtr upright = made(pixOpenBrick(nullptr, ink, 1, pixels(PRINTED, resolution) + 3)),
                 thin = made(pixSubtract(nullptr, ink, upright.get())),
                 thick = made(pixDilateBrick(nullptr, thin.get(), 1, 3)),
                 closed = made(pixCloseSafeBrick(nullptr, thick.get(), pixels(BROKEN, resolution) | 1, 1));
    return made(pixOpenBrick(nullptr, closed.get(), pixels(least, resolution), 1));
}

// Covers row y from column `from` up to, but without, column `to`.
struct Piece {
    int y, from, to;
    int strokes = 0, covered = 0; // of its length, without and with the digits that stand on it
    int inked = 0;                // in the row itself
    bool isHair = false;          // thinner than any pen
};

// The stretches of a row of pixels that are mostly black. Where a digit stands on a line, its strokes bridge it.
std::vector<Piece> pieces_of_row(Pix *strokes, Pix *ink, int y, int resolution)
{
    const int bridged = pixels(0.09f, resolution), least = pixels(2 * LEAST_PITCH, resolution);
    std::vector<Piece> pieces;
    int white = 0, black = 0; // since the last stroke
    for (int x = 0, width = pixGetWidth(strokes); x < width; ++x) {
        if (!is_black(strokes, x, y)) {
            // Black that is not part of a level stroke is counted apart: it is probably a digit on
            // the line. White alone can end a piece, so a wide digit does not cut the line in two.
            ++(is_black(ink, x, y) ? black : white);
            continue;
        }
        if (pieces.empty() || white > bridged)
            pieces.push_back({y, x, x});
        else
            pieces.back().covered += black;
        pieces.back().to = x + 1;
        ++pieces.back().strokes;
        ++pieces.back().covered;
        white = black = 0;
    }
    // A piece must be long enough for two of the narrowest boxes, half of it level strokes and
    // seven tenths covered. Of 100 pixels, 60 of strokes and 8 of digits are 68 covered, which is
    // too few.
    std::erase_if(pieces, [&](const Piece &piece) {
        const int length = piece.to - piece.from;
        return length < least || 2 * piece.strokes < length || 10 * piece.covered < 7 * length;
    });
    return pieces;
}

int black_between(Pix *ink, int y, int from, int to)
{
    int black = 0;
    for (int x = from; x < to; ++x)
        black += is_black(ink, x, y);
    return black;
}

int thickness_of(Pix *ink, const Piece &line, int resolution)
{
    std::vector<int> runs;
    // Limits the run in both directions, so that the upright stroke of a digit does not count with
    // its full height. Columns that are white in this very row say nothing and are skipped; if all
    // are, the answer is 1.
    const int reach = pixels(PEN, resolution);
    for (int x = line.from; x < line.to; ++x) {
        int top = line.y, bottom = line.y + 1;
        if (!is_black(ink, x, line.y))
            continue;
        while (top > line.y - reach && is_black(ink, x, top - 1))
            --top;
        while (bottom < line.y + reach && is_black(ink, x, bottom))
            ++bottom;
        runs.push_back(bottom - top);
    }
    return runs.empty() ? 1 : value_at(runs, runs.size() / 4); // digits stand on the rest
}

// Hairlines vanish from a black-and-white scan in places: what lies in one row is one line.
std::vector<Piece> join_hairlines(Pix *ink, std::vector<Piece> pieces, int resolution)
{
    std::vector<Piece> lines;
    for (Piece &piece : pieces) {
        // The strict cover of nine tenths is asked of the single piece, before joining. A joined
        // line may have much less, as its gaps count in its length.
        piece.isHair = 10 * piece.covered >= 9 * (piece.to - piece.from) &&
                       thickness_of(ink, piece, resolution) <= pixels(HAIR, resolution);
        // Hairlines at most 2 rows apart become one, however far apart they are along the row. The
        // joined line keeps the y of the first, which is the upper one since the pieces come
        // sorted by y.
        const auto same = std::find_if(lines.begin(), lines.end(), [&](const Piece &line) {
            return piece.isHair && line.isHair && std::abs(piece.y - line.y) <= 2;
        });
        if (same == lines.end()) {
            lines.push_back(piece);
            continue;
        }
        same->from = std::min(same->from, piece.from);
        same->to = std::max(same->to, piece.to);
        same->strokes += piece.strokes;
        same->covered += piece.covered;
        same->inked += piece.inked;
    }
    return lines;
}

std::vector<int> black_of_rows(Pix *ink)
{
    std::vector<int> blacks(size_t(pixGetHeight(ink)));
    // If the counting fails, the rows stay at 0 and find_level_lines finds nothing. The counts
    // belong to this function, which has to destroy them.
    Numa *counts = pixCountPixelsByRow(ink, nullptr);
    for (size_t y = 0; counts && y < blacks.size(); ++y)
        numaGetIValue(counts, int(y), &blacks[y]);
    numaDestroy(&counts);
    return blacks;
}

// Of the rows that a line covers, the blackest.
std::vector<Piece> find_level_lines(Pix *ink, int resolution)
{
    const int near = pixels(0.06f, resolution);
    const PixPtr strokes = level_strokes(ink, resolution, LEAST_STROKE);
    const std::vector<int> blacks = black_of_rows(strokes.get());
    std::vector<Piece> pieces;
    for (int y = 0; y < pixGetHeight(ink); ++y) {
        if (blacks[size_t(y)] < pixels(LEAST_PITCH, resolution)) // half of the shortest line
            continue;
        for (Piece &piece : pieces_of_row(strokes.get(), ink, y, resolution)) {
            // Looks one row up and down as well, so that the end of a slightly slanted line is
            // reached. It stops at the edge of the picture, where is_black answers no.
            const auto goes_on = [&](int x) {
                return is_black(ink, x, y - 1) || is_black(ink, x, y) || is_black(ink, x, y + 1);
            };
            while (goes_on(piece.from - 1)) // to the first side, below a digit that stands there
                --piece.from;
            while (goes_on(piece.to))
                ++piece.to;
            piece.inked = black_between(ink, y, piece.from, piece.to);
            pieces.push_back(piece);
        }
    }
    // The blackest first, because the loop below keeps a piece only if no kept one overlaps it
    // within `near` rows. A thick line fills several rows, and its neighbours are dropped this
    // way. Equal ones keep their order, so the upper row wins.
    std::stable_sort(pieces.begin(), pieces.end(), [](const Piece &a, const Piece &b) { return a.inked > b.inked; });
    std::vector<Piece> lines;
    for (const Piece &piece : pieces)
        if (std::none_of(lines.begin(), lines.end(), [&](const Piece &line) {
                return std::abs(piece.y - line.y) <= near && piece.from < line.to && line.from < piece.to;
            }))
            lines.push_back(piece);
    // From top to bottom again, which join_hairlines and top_of_boxes count on.
    std::stable_sort(lines.begin(), lines.end(), [](const Piece &a, const Piece &b) { return a.y < b.y; });
    return join_hairlines(ink, std::move(lines), resolution);
}

// How much each column looks like the foot of a thin upright line that stands on a level one.
std::vector<float> feet_above(Pix *ink, int bottom, int from, int to, int thickness, int resolution)
{
    // Takes in `aside` more columns on both sides, so that the first and last column have
    // neighbours to compare with too.
    const int height = pixels(TOOTH, resolution), aside = thickness + 2;
    std::vector<float> inked;
    for (int x = from - aside; x < to + aside; ++x) {
        int black = 0;
        for (int y = bottom - height; y < bottom; ++y)
            black += is_black(ink, x, y);
        // Ink must come within three rows of the line. What hovers higher is part of a digit, not
        // a side.
        const bool stands =
            is_black(ink, x, bottom - 1) || is_black(ink, x, bottom - 2) || is_black(ink, x, bottom - 3);
        inked.push_back(stands ? float(black) / float(height) : 0);
    }
    std::vector<float> feet;
    // Subtracts the paler of the two neighbours. A thin upright has white beside it and keeps its
    // value, even if a digit touches it on one side; ink that runs on to both sides cancels out.
    // With 1 in the middle and 0.9 and 0 beside it the foot is 1, with 0.9 and 0.8 just 0.2.
    for (size_t x = size_t(aside); x + size_t(aside) < inked.size(); ++x)
        feet.push_back(inked[x] - std::min(inked[x - size_t(aside)], inked[x + size_t(aside)]));
    return feet;
}

// pitch runs from the left side of one box to that of the next, and gap is the space between two
// boxes, 0 if they share a side. With left 100, pitch 50, gap 6 and 4 boxes, the first box is 100
// to 144 and the last ends at 294.
struct Lattice {
    float left, pitch, gap;
    int boxes;
};

// The feet of upright lines along a level one.
class Feet {
public:
    // origin is the column of the picture that the first value belongs to.
    Feet(std::vector<float> values, int origin) : values_(std::move(values)), origin_(origin) {}

    // How clearly the sides of the boxes stand there, from 0 to 1; 0 when the first, the last or several others are
    // missing, or two sides are one line.
    float clearness(const Lattice &lattice) const
    {
        constexpr float SEEN = 0.4f, ENOUGH = 0.75f;
        const float right = lattice.left + lattice.pitch * float(lattice.boxes) - lattice.gap;
        // The outer sides are a condition and do not enter the mean, which is taken of the inner
        // ones.
        if (at(lattice.left) < SEEN || at(right) < SEEN)
            return 0;
        int seen = 0, sides = 0;
        float sum = 0;
        const auto look = [&](float x) {
            const float clear = at(x);
            ++sides;
            sum += clear;
            seen += clear >= SEEN;
        };
        int joined = 0;
        for (int box = 1; box < lattice.boxes; ++box) {
            const float left = lattice.left + lattice.pitch * float(box);
            look(left);
            // Boxes with a gap have two sides at each inner place, and white must show between
            // them. Otherwise one thick line would pass for both.
            if (lattice.gap > 0) {
                look(left - lattice.gap);
                joined += !is_open_between(left - lattice.gap, left);
            }
        }
        // Three quarters of the inner sides must be seen: with 9 boxes that share sides, 6 of 8.
        // Joined pairs may be a third of the number of boxes: with 6 boxes, 2 are accepted and 3
        // are not.
        return float(seen) < ENOUGH * float(sides) || 3 * joined > lattice.boxes ? 0 : sum / float(std::max(1, sides));
    }

private:
    float at(float x) const
    {
        // Takes the clearest of five columns, as a printed side may lie a little off its computed
        // place.
        constexpr int REACH = 2;
        const int middle = int(std::lround(x)) - origin_, from = std::max(0, middle - REACH),
                  to = std::min(int(values_.size()), middle + REACH + 1);
        return from < to ? *std::max_element(values_.begin() + from, values_.begin() + to) : 0;
    }
    bool is_open_between(float left, float right) const
    {
        constexpr float OPEN = 0.2f;
        // Looks at the columns strictly between the sides: for 100 and 103 these are 101 and 102.
        // If there are none, or they leave the measured stretch, the answer is no, and the pair
        // counts as joined.
        const int from = int(std::lround(left)) - origin_ + 1, to = int(std::lround(right)) - origin_;
        return from >= 0 && from < to && to <= int(values_.size()) &&
               *std::min_element(values_.begin() + from, values_.begin() + to) < OPEN;
    }

    std::vector<float> values_;
    int origin_;
};

// The narrowest boxes that are about as clear as the clearest: every second side is there as well.
std::optional<Lattice> find_lattice(const Feet &feet, int from, int to, float greatestPitch, int resolution)
{
    constexpr float ALMOST = 0.92f, WIDEST_GAP = 0.35f;
    constexpr int LEAST_GAP = 3;
    const float length = float(to - from);
    struct Tried {
        Lattice lattice;
        float clear;
    };
    std::vector<Tried> tried; // the best for each number of boxes
    float most = 0;
    // From many boxes to few, which puts the narrowest first in `tried`. A line of 600 pixels at
    // 300 per inch starts with 20 boxes.
    for (int boxes = int(length / (LEAST_PITCH * float(resolution))); boxes >= 2; --boxes) {
        Tried best{{}, 0};
        // Goes from 0 straight to 3, then on by ones.
        for (int gap = 0; float(gap) <= WIDEST_GAP * length / float(boxes); gap += gap ? 1 : LEAST_GAP) {
            // The pitch is chosen so that the last box ends where the line does: length 294, gap 6
            // and 6 boxes give 300 / 6 = 50. It grows with the gap, so once it is too great the
            // loop can stop.
            const Lattice lattice = {float(from), (length + float(gap)) / float(boxes), float(gap), boxes};
            if (lattice.pitch > greatestPitch)
                break;
            const float clear = feet.clearness(lattice);
            // Shared sides give way to boxes with a gap even if these are slightly less clear,
            // since both sides of a gap had to be found. After 0.80 without a gap, 0.75 with one
            // is enough, as the limit is 0.736.
            if (clear > best.clear || (best.lattice.gap == 0 && clear > 0 && clear >= ALMOST * best.clear))
                best = {lattice, clear};
        }
        tried.push_back(best);
        most = std::max(most, best.clear);
    }
    for (const Tried &candidate : tried)
        if (most > 0 && candidate.clear >= ALMOST * most)
            return candidate.lattice;
    return std::nullopt;
}

// Where an upright line that begins at (x, y) ends. It may lean a little.
int top_of_side(Pix *ink, int x, int y, int resolution)
{
    // Breaks up to `broken` rows are passed over. If nothing is black at all, the answer is y
    // itself.
    const int highest = std::max(0, y - pixels(GREATEST_HEIGHT, resolution)), broken = pixels(BROKEN, resolution);
    int top = y;
    for (int at = y; at >= highest && top - at <= broken; --at)
        for (const int aside : {0, -1, 1, -2, 2})
            if (is_black(ink, x + aside, at)) {
                // Straight up is tried first. An offset of 1 is halved to 0, so x moves by one
                // column only when the line is found 2 columns aside; a rough edge does not lead
                // the search astray.
                x += aside / 2;
                top = at;
                break;
            }
    return top;
}

// Of boxes that are closed: a line above them that is about as long.
std::optional<Piece> top_of_boxes(const std::vector<Piece> &lines, const PrintedRow &row, int resolution)
{
    constexpr float MOST = 0.7f; // a digit may hide an end
    const int near = pixels(0.05f, resolution);
    std::optional<Piece> top;
    // Each match replaces the one before, so with lines sorted from the top the lowest that fits
    // is taken. It must not lie clearly below the ends of the sides, and must keep within the row
    // on both sides.
    for (const Piece &line : lines) {
        const int height = row.bottom - line.y;
        if (line.y <= row.teeth + near && height > pixels(LEAST_PITCH, resolution) &&
            height < pixels(GREATEST_HEIGHT, resolution) && float(line.from) > row.left - float(near) &&
            float(line.to) < row.right() + float(near) && float(line.to - line.from) > MOST * (row.right() - row.left))
            top = line;
    }
    return top;
}

// Thicker than hairlines, so that short ones cannot be strokes of digits.
bool is_pen_thick(Pix *ink, int resolution)
{
    // At 300 pixels per inch the brick is 4 pixels wide and high. More than a quarter of the ink
    // must survive it.
    const int thick = pixels(HAIR, resolution) + 2;
    const PixPtr strokes = made(pixOpenBrick(nullptr, ink, thick, thick));
    int all = 0, inStrokes = 0;
    pixCountPixels(ink, &all, nullptr);
    pixCountPixels(strokes.get(), &inStrokes, nullptr);
    return 4 * inStrokes > all;
}

// Where hairlines stand side by side: the level one below them may have vanished from the scan.
std::optional<Piece> line_below_uprights(Pix *ink, int resolution)
{
    constexpr ptrdiff_t LEAST = 4;
    constexpr float TALL = 0.12f; // of an inch
    // With a thin pen, strokes of digits are as narrow as hairlines, so uprights must then be
    // taller to count.
    const int height = pixels(is_pen_thick(ink, resolution) ? TOOTH : TALL, resolution);
    const PixPtr runs = made(pixOpenBrick(nullptr, ink, 1, height));
    struct Upright {
        int x, bottom;
    };
    std::vector<Upright> uprights;
    Boxa *boxes = pixConnCompBB(runs.get(), 8);
    for (int i = 0, count = boxaGetCount(boxes); i < count; ++i) {
        int x, y, width, high;
        boxaGetBoxGeometry(boxes, i, &x, &y, &width, &high);
        // Keeps narrow runs alone, at most 3 pixels wide at 300 per inch. The bottom stored is the
        // row just below the run, where the level line should be.
        if (width <= pixels(HAIR, resolution) + 1)
            uprights.push_back({x + width / 2, y + high});
    }
    boxaDestroy(&boxes);
    std::optional<Piece> line;
    // At least four uprights must end at the same height, within 2 rows. Each one counts itself,
    // and among equal groups the first stays.
    ptrdiff_t most = LEAST - 1;
    for (const Upright &one : uprights) {
        const auto is_beside = [&](const Upright &other) { return std::abs(other.bottom - one.bottom) <= 2; };
        const ptrdiff_t beside = std::count_if(uprights.begin(), uprights.end(), is_beside);
        if (beside <= most)
            continue;
        most = beside;
        line = Piece{one.bottom, one.x, one.x};
        for (const Upright &other : uprights)
            if (is_beside(other)) {
                line->from = std::min(line->from, other.x);
                line->to = std::max(line->to, other.x);
            }
    }
    return line;
}

// Of the ink above a line, up to the next gap.
int height_of_writing(Pix *ink, const Piece &line, int resolution)
{
    // Goes up row by row until a white space higher than the gap, 30 rows at 300 per inch. The
    // sides of boxes count as well as the writing. With nothing above the line the height is 0,
    // and then no pitch is small enough for a lattice.
    const int highest = std::max(0, line.y - pixels(GREATEST_HEIGHT, resolution)), gap = pixels(0.1f, resolution);
    int top = line.y;
    for (int y = line.y; y >= highest && top - y <= gap; --y)
        if (black_between(ink, y, line.from, line.to))
            top = y;
    return line.y - top;
}

// A digit may hide one end of the line: that above the boxes shows it, then.
std::optional<Lattice> find_lattice_on(Pix *ink, const std::vector<Piece> &lines, const Piece &line, int thickness,
                                       float greatestPitch, int resolution)
{
    constexpr int BEYOND = 4;
    std::optional<Lattice> best;
    for (const Piece &other : lines) {
        const int height = line.y - other.y;
        // Tries the line itself, told by its address, and lines above it that reach at least as
        // far on both sides without being more than twice as long. `line` must therefore be an
        // element of `lines`, not a copy.
        if (&other != &line &&
            (height < pixels(LEAST_PITCH, resolution) || height > pixels(GREATEST_HEIGHT, resolution) ||
             other.from > line.from || other.to < line.to || 2 * (line.to - line.from) < other.to - other.from))
            continue;
        // The feet are measured on the lower line, but over the length of the other one. The few
        // columns beyond let the search around the outer sides see a full neighbourhood.
        const Feet feet(
            feet_above(ink, line.y - thickness / 2, other.from - BEYOND, other.to + BEYOND, thickness, resolution),
            other.from - BEYOND);
        const std::optional<Lattice> lattice = find_lattice(feet, other.from, other.to, greatestPitch, resolution);
        if (lattice && (!best || lattice->boxes > best->boxes))
            best = lattice;
    }
    return best;
}

// The teeth of a comb are equally long, but digits may touch some.
bool are_even(const std::vector<int> &tops, int resolution)
{
    constexpr ptrdiff_t FEW = 3, MANY = 5;
    const int middle = median(tops), near = pixels(TOOTH, resolution) / 2;
    const auto even = std::count_if(tops.begin(), tops.end(), [&](int top) { return std::abs(top - middle) <= near; });
    const ptrdiff_t sides = ptrdiff_t(tops.size());
    // Few sides prove little, so they must all agree: 3 of 3, then 3 of 5, and of 11 just 5.
    return sides > MANY ? 5 * even >= 2 * sides : sides > FEW ? 5 * even >= 3 * sides : even == sides;
}

// Strokes of digits do, such as that of a 4, and few cross the line of a comb.
bool goes_on_below(Pix *ink, const PrintedRow &row, int resolution)
{
    constexpr float FEW = 0.1f;
    // One row is tested, a little below the line's own thickness. Under a comb 300 pixels wide,
    // more than 30 black ones mean writing.
    const int below = row.bottom + row.thickness + pixels(TOOTH, resolution) / 2;
    return float(black_between(ink, below, int(row.left), int(row.right()))) > FEW * (row.right() - row.left);
}

// What looks like boxes within the boxes of a longer row is writing.
std::vector<PrintedRow> without_nested(std::vector<PrintedRow> rows)
{
    // More boxes first, and of equal numbers the taller row, so that the outer row is already kept
    // when one within it is tested.
    std::stable_sort(rows.begin(), rows.end(), [](const PrintedRow &a, const PrintedRow &b) {
        return std::pair(a.boxes, a.bottom - a.top) > std::pair(b.boxes, b.bottom - b.top);
    });
    std::vector<PrintedRow> outer;
    for (const PrintedRow &row : rows)
        if (std::none_of(outer.begin(), outer.end(), [&](const PrintedRow &other) {
                // Overlapping by no more than the thickness of a line is allowed: rows one above
                // the other may share a line.
                return std::min(row.right(), other.right()) > std::max(row.left, other.left) &&
                       std::min(row.bottom, other.bottom) > std::max(row.top, other.top) + other.thickness;
            }))
            outer.push_back(row);
    return outer;
}

bool is_written_beside(Pix *ink, const PrintedRow &row)
{
    // Half a pitch on either side is left out, as a digit may reach over the end of the row. The
    // bottom line itself is not looked at, since it may run on.
    const int reach = int(row.pitch / 2), left = int(row.left) - reach, right = int(row.right()) + reach;
    for (int y = row.top; y < row.bottom - row.thickness; ++y)
        if (black_between(ink, y, 0, left) || black_between(ink, y, right, pixGetWidth(ink)))
            return true;
    return false;
}

// The bars and strokes of 44 look like a comb of two places. That of a day in a date has a like one beside it.
std::vector<PrintedRow> without_written(Pix *ink, std::vector<PrintedRow> rows)
{
    constexpr int FEW = 3;
    constexpr float ALIKE = 0.1f; // of the distance between teeth
    // The test by address keeps a row from being its own match, so both arguments must be elements
    // of the same list. For a pitch of 50, the other must differ by less than 5, and its bottom by
    // less than 12.
    const auto is_like = [](const PrintedRow &a, const PrintedRow &b) {
        return &a != &b && std::abs(a.pitch - b.pitch) < ALIKE * a.pitch && std::abs(a.bottom - b.bottom) < a.pitch / 4;
    };
    std::vector<PrintedRow> printed;
    for (const PrintedRow &row : rows)
        if (row.isClosed || row.boxes > FEW || !is_written_beside(ink, row) ||
            std::any_of(rows.begin(), rows.end(), [&](const PrintedRow &other) { return is_like(row, other); }))
            printed.push_back(row);
    return printed;
}

// A place in the picture, or a direction of one pixel.
struct Point {
    int x, y;
};

// Follows a line from `at` for `length` steps, and takes it out. Where a stroke crosses it, it stays; a stroke that ends
// on it loses only the line.
void erase_line(Pix *ink, Point at, Point step, int length, int thickness)
{
    // The direction across the line: for a step to the right it is down, for a step up it is
    // right. This holds for level and upright steps.
    const Point across = {step.y != 0, step.x != 0};
    const int slack = std::max(2, thickness / 2);
    const auto black = [&](int aside) { return is_black(ink, at.x + aside * across.x, at.y + aside * across.y); };
    std::vector<Point> erased; // later, or the line's own ends would be strokes
    for (int i = 0; i < length; ++i, at.x += step.x, at.y += step.y) {
        // Searches for ink near the expected place, the closest first. Where there is none the
        // line has a break, and the walk goes on behind it.
        int near = 0;
        while (near <= slack && !black(near) && !black(-near))
            ++near;
        if (near > slack)
            continue;
        int from = black(near) ? near : -near, to = from + 1;
        // Measures the run of black across the line, at most a little over four thicknesses to
        // each side.
        while (from > -4 * thickness - slack && black(from - 1))
            --from;
        while (to < 4 * thickness + slack && black(to))
            ++to;
        const int half = thickness / 2 + 1;
        // A run too long for the line alone belongs to a stroke. With thickness 4, a run from -8
        // to 8 crosses and is left whole; one from -1 to 8 ends on the line and loses just the
        // part up to 3.
        if (to - from > thickness + slack) {
            if (from < -half - slack && to > half + slack + 1)
                continue;
            from = std::max(from, -half);
            to = std::min(to, half + 1);
        } else {
            // Here the run is the line alone. If its middle is one pixel off, the walk moves
            // along, which follows a slant; from and to are shifted back, so the same pixels are
            // erased. Greater offsets are not followed.
            const int moved = (from + to - 1) / 2;
            if (std::abs(moved) == 1) {
                at.x += moved * across.x;
                at.y += moved * across.y;
                from -= moved;
                to -= moved;
            }
        }
        for (int aside = from; aside < to; ++aside)
            erased.push_back({at.x + aside * across.x, at.y + aside * across.y});
    }
    // Every point was black when it was noted, so it lies within the picture and the bit can be
    // cleared without a test.
    for (const Point &point : erased)
        CLEAR_DATA_BIT(pixGetData(ink) + ptrdiff_t(point.y) * pixGetWpl(ink), point.x);
}

std::optional<PrintedRow> row_on_line(Pix *ink, const std::vector<Piece> &lines, const Piece &line, float greatestPitch,
                                      int resolution)
{
    const int thickness = thickness_of(ink, line, resolution), foot = line.y - thickness / 2 - 1;
    // The first of several tests that end the search on this line: too thick for print.
    if (thickness > pixels(PRINTED, resolution))
        return std::nullopt;
    const std::optional<Lattice> lattice = find_lattice_on(
        ink, lines, line, thickness, std::min(GREATEST_PITCH * float(resolution), greatestPitch), resolution);
    if (!lattice)
        return std::nullopt;
    std::vector<int> tops;
    // One side more than there are boxes. The last is the right side of the last box, so the gap
    // is taken off.
    for (int box = 0; box <= lattice->boxes; ++box) {
        const float side = lattice->left + lattice->pitch * float(box) - (box == lattice->boxes ? lattice->gap : 0);
        tops.push_back(top_of_side(ink, int(std::lround(side)), foot, resolution));
    }
    // top is filled in after this, because top_of_boxes needs the other values, above all the
    // teeth.
    PrintedRow row = {lattice->left, lattice->pitch, lattice->gap, lattice->boxes, 0,
                      line.y,        median(tops),   thickness,    false};
    const std::optional<Piece> top = top_of_boxes(lines, row, resolution);
    row.top = top ? top->y : row.teeth;
    row.isClosed = top.has_value();
    // A closed row needs no further proof. An open one must have sides of about equal height and
    // little ink below its line.
    if (!row.isClosed && (!are_even(tops, resolution) || goes_on_below(ink, row, resolution)))
        return std::nullopt;
    return row;
}

// Small writing leaves wide places in a comb. One that is seen in part would hide what stands beside it.
std::optional<PrintedRow> narrowest_row_on_line(Pix *ink, const std::vector<Piece> &lines, const Piece &line,
                                                int resolution)
{
    constexpr float WIDE = 1.4f, WIDEST = 1.8f; // of the writing's height
    const float height = float(height_of_writing(ink, line, resolution));
    // For writing 40 pixels high, places up to 56 wide are tried first. Up to 72 are accepted only
    // for an open row with nothing written beside it.
    if (std::optional<PrintedRow> row = row_on_line(ink, lines, line, WIDE * height, resolution))
        return row;
    std::optional<PrintedRow> row = row_on_line(ink, lines, line, WIDEST * height, resolution);
    return row && !row->isClosed && !is_written_beside(ink, *row) ? row : std::nullopt;
}

} // namespace

float slope_of_lines(Pix *ink, int resolution)
{
    constexpr float STEEPEST = 0.035f;
    // level_strokes thickens and bridges; the AND with the ink keeps the pixels that were really
    // there.
    const PixPtr thick = level_strokes(ink, resolution, LONG_STROKE), strokes = made(pixAnd(nullptr, thick.get(), ink));
    const int width = pixGetWidth(strokes.get()), height = pixGetHeight(strokes.get()),
              words = pixGetWpl(strokes.get());
    std::vector<uint8_t> counts; // of black pixels in each word
    // One count for each 32 pixels makes the many trials below cheap.
    for (int i = 0; i < height * words; ++i)
        counts.push_back(uint8_t(std::popcount(pixGetData(strokes.get())[i])));
    // One step moves the ends of a line by about half a pixel each, or by less in a picture
    // narrower than 200.
    const float step = 1 / float(std::max(width, 200));
    float best = 0;
    int64_t most = 0;
    for (int turn = 0; float(turn) * step <= STEEPEST; ++turn)
        for (const float slope : {float(turn) * step, -float(turn) * step}) {
            int64_t squares = 0;
            for (int y = 0; y < height; ++y) {
                int64_t sum = 0;
                for (int word = 0; word < words; ++word) {
                    // Shears the picture around its middle. With width 640 and slope 0.01, the
                    // first word is read 3 rows higher and the last 3 rows lower.
                    const int at = y + int(std::lround(slope * float(32 * word + 16 - width / 2)));
                    sum += at >= 0 && at < height ? counts[size_t(at * words + word)] : 0;
                }
                // Squares favour ink gathered in few rows: 10 and 0 give 100, while 5 and 5 give
                // 50. Level is tried first and only a greater sum replaces it, so without any
                // strokes the answer is 0.
                squares += sum * sum;
            }
            if (squares > most) {
                most = squares;
                best = slope;
            }
        }
    return best;
}

std::vector<PrintedRow> find_printed_rows(Pix *ink, int resolution)
{
    std::vector<Piece> lines = find_level_lines(ink, resolution);
    std::vector<PrintedRow> rows;
    const auto add_row = [&](const Piece &line) {
        if (const std::optional<PrintedRow> row = narrowest_row_on_line(ink, lines, line, resolution))
            rows.push_back(*row);
    };
    for (const Piece &line : lines)
        add_row(line);
    if (rows.empty())
        if (const std::optional<Piece> line = line_below_uprights(ink, resolution)) {
            // Has to be put into the list before the search, which recognises the line by its
            // address there.
            lines.push_back(*line);
            add_row(lines.back());
        }
    // Nested rows go first, or a false comb inside a row could serve as the like one that keeps
    // another.
    return without_written(ink, without_nested(std::move(rows)));
}

void measure_thickness(Pix *ink, std::vector<PrintedRow> &rows, int resolution)
{
    for (PrintedRow &row : rows)
        row.thickness = std::clamp(thickness_of(ink, {row.bottom, int(row.left), int(row.right())}, resolution),
                                   row.thickness, pixels(PRINTED, resolution));
}

void erase_rows(Pix *ink, const std::vector<PrintedRow> &rows)
{
    for (const PrintedRow &row : rows) {
        // Reaches one thickness beyond the outer sides, so that the corners go too.
        const int left = int(std::lround(row.left)) - row.thickness,
                  width = int(std::lround(row.right())) + row.thickness - left + 1;
        const auto erase_side = [&](float x, int top) {
            erase_line(ink, {int(std::lround(x)), row.bottom}, {0, -1}, row.bottom - top + 1, row.thickness);
        };
        for (int box = 0; box < row.boxes; ++box) {
            const float side = row.left + row.pitch * float(box);
            // Outer sides run up to the closing line, inner ones only as high as the teeth. In an
            // open row the two are the same.
            erase_side(side, box ? row.teeth : row.top);
            // Without a gap the right side of a box is the left one of the next, and is erased
            // there; the last box has no next.
            if (row.gap > 0 || box + 1 == row.boxes)
                erase_side(side + row.pitch - row.gap, box + 1 < row.boxes ? row.teeth : row.top);
        }
        erase_line(ink, {left, row.bottom}, {1, 0}, width, row.thickness);
        if (row.isClosed)
            erase_line(ink, {left, row.top}, {1, 0}, width, row.thickness);
    }
}

bool erase_rules(Pix *ink, int resolution)
{
    constexpr float LONG = 0.3f; // no stroke of a digit is
    bool found = false;
    for (const Piece &line : find_level_lines(ink, resolution)) {
        const int thickness = thickness_of(ink, line, resolution), length = line.to - line.from;
        // A joined hairline may be broken over two thirds of its length. Any other line must be
        // nearly whole: at 300 pixels per inch at least 90 long, with 86 of 90 covered, and no
        // thicker than print.
        const bool isRule = line.isHair ? 3 * line.covered > length
                                        : length >= pixels(LONG, resolution) && 20 * line.covered >= 19 * length &&
                                              thickness <= pixels(PRINTED, resolution);
        if (!isRule)
            continue;
        // Follows the rule to both edges of the picture. Breaks do no harm, as erase_line passes
        // over places without ink.
        erase_line(ink, {line.from, line.y}, {1, 0}, pixGetWidth(ink) - line.from,
                   thickness); // its ends may be broken off
        erase_line(ink, {line.from, line.y}, {-1, 0}, line.from, thickness);
        found = true;
    }
    return found;
}

} // namespace handprint
