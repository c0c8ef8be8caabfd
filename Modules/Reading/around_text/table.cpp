#include <algorithm>
#include <array>
#include <map>
#include <numeric>

#include "around_text/around_text.h"
#include "lines/lines.h"

namespace reading {
namespace {

// One side of a cell: a column or row of pixels from start to end.
struct Edge {
    bool upright;
    int position, start, end;
};

void whiten(Bitmap &page, int x, int y) { page.line(y)[x / 64] &= ~(uint64_t{1} << (63 - x % 64)); }
void invert(Bitmap &page, int x, int y) { page.line(y)[x / 64] ^= uint64_t{1} << (63 - x % 64); }

bool is_black(const Bitmap &page, const Edge &edge, int across, int along)
{
    return edge.upright ? page.is_black(across, along) : page.is_black(along, across);
}

void whiten(Bitmap &page, const Edge &edge, int across, int along)
{
    edge.upright ? whiten(page, across, along) : whiten(page, along, across);
}

// White text on a dark ground, as headings have it.
void invert_if_dark(Bitmap &page, const Box &cell)
{
    const Box area = common(cell, {0, 0, page.width(), page.height()});
    int64_t black = 0;
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x)
            black += page.is_black(x, y);
    if (black * 5 <= int64_t(area.width()) * area.height() * 3)
        return;
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x)
            invert(page, x, y);
}

// A lane along the edge belongs to a rule when it is black for the greater part. A tall letter in a low cell is not:
// it fills less than six tenths of the height. Answers the lanes that were cleared.
std::vector<Edge> clear_edge(Bitmap &page, const Edge &edge, int reach)
{
    constexpr int PARTS = 3, OF = 4;
    const int width = edge.upright ? page.width() : page.height(), length = edge.upright ? page.height() : page.width();
    const int first = std::max(0, edge.position - reach), last = std::min(width, edge.position + reach + 1);
    const int start = std::max(0, edge.start), end = std::min(length, edge.end);
    if (start >= end) // a host's cell may lie outside the page
        return {};
    std::vector<bool> ruled(size_t(std::max(0, last - first)));
    for (int across = first; across < last; ++across) {
        int count = 0;
        for (int along = start; along < end; ++along)
            count += is_black(page, edge, across, along);
        ruled[size_t(across - first)] = count * OF > (end - start) * PARTS;
    }
    std::vector<Edge> lanes;
    for (int across = first; across < last; ++across) {
        const size_t i = size_t(across - first);
        if (!ruled[i] && !(i > 0 && ruled[i - 1]) && !(i + 1 < ruled.size() && ruled[i + 1])) // frayed beside it
            continue;
        for (int along = start; along < end; ++along)
            whiten(page, edge, across, along);
        lanes.push_back({edge.upright, across, start, end});
    }
    return lanes;
}

// What is left of a rule that ends beside the corners of its cells.
void clear_ends(Bitmap &page, const Edge &lane)
{
    const int length = lane.upright ? page.height() : page.width();
    for (int along = lane.start - 1; along >= 0 && is_black(page, lane, lane.position, along); --along)
        whiten(page, lane, lane.position, along);
    for (int along = lane.end; along < length && is_black(page, lane, lane.position, along); ++along)
        whiten(page, lane, lane.position, along);
}

int distance(const Box &box, int x, int y)
{
    return std::max({0, box.left - x, x - box.right}) + std::max({0, box.top - y, y - box.bottom});
}

// Pale lines come as rows of dashes. One that stays would belong to the letters above it.
bool is_piece_of_rule(const Box &piece, const TableCell &cell, int resolution)
{
    const int thickest = std::max(2, resolution / 75), near = resolution / 40;
    const auto on = [&](bool ruled, int y) { return ruled && std::abs(piece.top + piece.bottom - 2 * y) < 2 * near; };
    return piece.height() <= thickest && piece.width() >= piece.height() &&
           (on(cell.topRule, cell.box.top) || on(cell.bottomRule, cell.box.bottom));
}

Box box_of(const ReadLine &line)
{
    Box box;
    for (const ReadLetter &letter : line)
        box.add(letter.box);
    return box;
}

// Beside the large amounts of a total the small ones above it would pass for marks. A column is cut where its print gets larger or
// smaller: the number of each cell's part.
std::vector<int> parts_of_columns(const Ink &ink, const std::vector<TableCell> &cells, const std::vector<size_t> &homes)
{
    constexpr float OTHER_SIZE = 1.5f;
    const int lowest = typical_height(ink) / 3;             // dots and dashes alone are no print of another size
    std::vector<std::pair<int, int>> heights(cells.size()); // of the two highest letters: others may be broken
    for (size_t i = 0; i < homes.size(); ++i)
        if (const Blob &blob = ink.blobs[i];
            blob.box.height() > lowest && !is_thin(blob.box) && !blob.is_sparse() && blob.has_strokes()) {
            auto &[highest, next] = heights[homes[i]];
            next = std::max(next, std::min(highest, blob.box.height()));
            highest = std::max(highest, blob.box.height());
        }
    std::vector<size_t> downwards(cells.size());
    std::iota(downwards.begin(), downwards.end(), 0);
    std::ranges::stable_sort(downwards, {}, [&](size_t cell) { return cells[cell].box.top; });
    const auto differ = [](int a, int b) { return float(std::max(a, b)) > OTHER_SIZE * float(std::min(a, b)); };
    struct Part {
        int number = 0;
        std::pair<int, int> heights;
        std::vector<size_t> unsure; // cells with one letter or none
    };
    std::map<std::pair<int, int>, Part> last; // of each column
    std::vector<int> parts(cells.size());
    for (const size_t cell : downwards) {
        Part &part = last[{cells[cell].box.left, cells[cell].box.right}];
        const auto [highest, next] = heights[cell];
        if (!next) {
            part.unsure.push_back(cell);
        } else {
            // "made" has one high letter and "wrapper" has two: that is no other size.
            if (part.heights.second && differ(highest, part.heights.first) && differ(next, part.heights.second)) {
                ++part.number;
                for (const size_t other : part.unsure)
                    if (const int own = heights[other].first;
                        std::abs(own - next) < std::abs(own - part.heights.second))
                        parts[other] = part.number;
            }
            part.heights = heights[cell];
            part.unsure.clear();
        }
        parts[cell] = part.number;
    }
    return parts;
}

} // namespace

std::vector<Box> clean_cells(Bitmap &page, const std::vector<TableCell> &cells, int resolution)
{
    const int reach = std::max(3, resolution / 20), longest = resolution / 3; // a long rule may lie aslant
    for (const TableCell &cell : cells)
        invert_if_dark(page, cell.box);
    std::vector<Edge> cleared;
    for (const TableCell &cell : cells) {
        const Box &box = cell.box;
        const std::pair<bool, Edge> sides[] = {{cell.leftRule, {true, box.left, box.top, box.bottom}},
                                               {cell.rightRule, {true, box.right, box.top, box.bottom}},
                                               {cell.topRule, {false, box.top, box.left, box.right}},
                                               {cell.bottomRule, {false, box.bottom, box.left, box.right}}};
        for (const auto &[ruled, edge] : sides) {
            const int length = edge.end - edge.start, pieces = ruled ? std::max(1, length / longest) : 0;
            for (int i = 0; i < pieces; ++i) {
                const Edge piece = {edge.upright, edge.position, edge.start + length * i / pieces,
                                    edge.start + length * (i + 1) / pieces};
                const std::vector<Edge> lanes = clear_edge(page, piece, reach);
                cleared.insert(cleared.end(), lanes.begin(), lanes.end());
            }
        }
    }
    std::vector<Box> rules;
    for (const Edge &lane : cleared) {
        clear_ends(page, lane);
        rules.push_back(lane.upright ? Box{lane.position, lane.start, lane.position + 1, lane.end}
                                     : Box{lane.start, lane.position, lane.end, lane.position + 1});
    }
    return rules;
}

std::vector<Ink> share_ink(const Ink &ink, const std::vector<TableCell> &cells, int resolution)
{
    std::vector<size_t> homes;
    for (const Blob &blob : ink.blobs) {
        const int x = (blob.box.left + blob.box.right) / 2, y = (blob.box.top + blob.box.bottom) / 2;
        const auto nearer = [&](const TableCell &a, const TableCell &b) {
            return distance(a.box, x, y) < distance(b.box, x, y);
        };
        homes.push_back(size_t(std::ranges::min_element(cells, nearer) - cells.begin()));
    }
    const std::vector<int> parts = parts_of_columns(ink, cells, homes);
    std::map<std::array<int, 3>, Ink> columns; // by left and right edge, and part
    for (size_t i = 0; i < homes.size(); ++i) {
        const Blob &blob = ink.blobs[i];
        const TableCell &home = cells[homes[i]];
        if (is_piece_of_rule(blob.box, home, resolution))
            continue;
        Ink &column = columns[{home.box.left, home.box.right, parts[homes[i]]}];
        Blob moved = blob;
        moved.firstRun = uint32_t(column.runs.size());
        const std::span<const Run> runs = ink.runs_of(blob);
        column.runs.insert(column.runs.end(), runs.begin(), runs.end());
        column.blobs.push_back(moved);
    }
    std::vector<Ink> result;
    for (auto &[edges, column] : columns)
        result.push_back(std::move(column));
    return result;
}

std::vector<ReadLine> join_columns(std::vector<ReadLine> lines)
{
    struct Row {
        Box box;
        ReadLine letters;
    };
    std::vector<Row> parts, rows;
    for (ReadLine &line : lines)
        parts.push_back({box_of(line), std::move(line)});
    std::stable_sort(parts.begin(), parts.end(), [](const Row &a, const Row &b) { return a.box.top < b.box.top; });
    for (Row &part : parts) {
        const Box &box = part.box;
        const auto row = std::find_if(rows.rbegin(), rows.rend(), [&](const Row &other) {
            const int shared = overlap(other.box.top, other.box.bottom, box.top, box.bottom);
            return 2 * shared > std::min(other.box.height(), box.height()) &&
                   std::none_of(other.letters.begin(), other.letters.end(), [&](const ReadLetter &letter) {
                       return overlap(letter.box.left, letter.box.right, box.left, box.right) > 0;
                   });
        });
        if (row == rows.rend()) {
            rows.push_back(std::move(part));
            continue;
        }
        const auto next = std::find_if(row->letters.begin(), row->letters.end(),
                                       [&](const ReadLetter &letter) { return letter.box.left > box.left; });
        row->letters.insert(next, part.letters.begin(), part.letters.end());
        row->box.add(box);
    }
    std::vector<ReadLine> result;
    for (Row &row : rows)
        result.push_back(std::move(row.letters));
    return result;
}

} // namespace reading
