// A bar is rows that are about equally long, one below the other, and most of the blob's ink. The piece that is left
// without it shows at least one whole side, which tells how far the square goes on below the bar.
#include "around_text/squares_at_bars.h"

#include <algorithm>

#include "lines/small_area.h"
#include "medians.h"

namespace reading {
namespace {

// The longest sequence of rows that lie on each other.
std::span<const Run> most_rows(const std::vector<Run> &rows)
{
    std::span<const Run> most;
    for (size_t first = 0, end = 1; first < rows.size(); first = end++) {
        while (end < rows.size() && rows[end].y == rows[end - 1].y + 1)
            ++end;
        if (end - first > most.size())
            most = std::span(rows).subspan(first, end - first);
    }
    return most;
}

// Empty when there is none.
Box find_bar(std::span<const Run> runs, int thick)
{
    constexpr int SHORTER =
        8; // parts of its length: its corners are worn. Beside a level side of the square it seems longer.
    std::vector<int> lengths;
    for (const Run &run : runs)
        if (run.right - run.left >= thick)
            lengths.push_back(run.right - run.left);
    const int usual = median(lengths);
    std::vector<Run> rows;
    for (const Run &run : runs)
        if (usual && (run.right - run.left) * SHORTER >= usual * (SHORTER - 1))
            rows.push_back(run);
    const std::span<const Run> most = most_rows(rows);
    if (int(most.size()) < thick)
        return {};
    std::vector<int> lefts, rights;
    for (const Run &row : most) {
        lefts.push_back(row.left);
        rights.push_back(row.right);
    }
    return {median(lefts), most.front().y, median(rights), most.back().y + 1};
}

// Goes on below the bar where the piece is shorter than its longer side.
Box square_of(const Box &piece, const Box &bar)
{
    const int side = std::max(piece.width(), piece.height());
    Box square = piece;
    if (piece.left + piece.right > bar.left + bar.right)
        square.left = piece.right - side;
    else
        square.right = piece.left + side;
    if (piece.top + piece.bottom > bar.top + bar.bottom)
        square.top = piece.bottom - side;
    else
        square.bottom = piece.top + side;
    return square;
}

// Whether there is ink all along its four sides, be it the bar's.
bool has_sides(const Ink &ink, const Blob &blob, const Box &square)
{
    constexpr int NEAR = 10, GAPS = 12; // parts of a side
    const int side = square.width(), near = std::max(2, side / NEAR);
    Pixels pixels(square);
    for (const Run &run : ink.runs_of(blob))
        pixels.add(run);
    int gaps = 0;
    for (int i = 0; i < side; ++i) {
        const int x = square.left + i, y = square.top + i;
        gaps += !pixels.any({x, square.top, x + 1, square.top + near});
        gaps += !pixels.any({x, square.bottom - near, x + 1, square.bottom});
        gaps += !pixels.any({square.left, y, square.left + near, y + 1});
        gaps += !pixels.any({square.right - near, y, square.right, y + 1});
    }
    return gaps * GAPS <= 4 * side;
}

} // namespace

std::vector<Run> runs_outside(std::span<const Run> runs, const Box &box)
{
    std::vector<Run> outside;
    for (const Run &run : runs)
        if (run.y < box.top || run.y >= box.bottom) {
            outside.push_back(run);
        } else {
            if (run.left < box.left)
                outside.push_back({run.y, run.left, std::min(run.right, box.left)});
            if (run.right > box.right)
                outside.push_back({run.y, std::max(run.left, box.right), run.right});
        }
    return outside;
}

std::vector<SquareAtBar> find_squares_at_bar(const Ink &ink, const Blob &blob, int thick)
{
    constexpr int FRAYED = 2; // pixels
    constexpr int LEAST = 5;  // part of a side that has to be seen
    const std::span<const Run> runs = ink.runs_of(blob);
    const Box bar = find_bar(runs, thick);
    if (bar.empty())
        return {};
    const Box whole{bar.left - FRAYED, bar.top - FRAYED, bar.right + FRAYED, bar.bottom + FRAYED};
    Ink pieces;
    add_blobs(pieces, runs_outside(runs, whole));
    std::vector<SquareAtBar> squares;
    for (const Blob &piece : pieces.blobs) {
        const int side = std::max(piece.box.width(), piece.box.height());
        if (side < thick || LEAST * std::min(piece.box.width(), piece.box.height()) < side)
            continue;
        const Box square = square_of(piece.box, bar);
        if (has_sides(ink, blob, square))
            squares.push_back({square, whole});
    }
    return squares;
}

} // namespace reading
