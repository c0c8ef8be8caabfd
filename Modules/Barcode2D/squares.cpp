/*
 * Finds QR, Data Matrix and Aztec codes among blobs and draws each one anew as an even grid. A
 * blob goes from the hull of its ink to the smallest rectangle around it, and that frame is cut
 * into cells for one kind after another. The kind whose fixed cells agree best wins, if enough of
 * them do. Turning a frame never mirrors it, so a mirrored code is not tried. The table of kinds
 * is built once and then only read.
 */
#include "squares.h"

#include <algorithm>
#include <cmath>

#include "codes.h"

namespace {

// In pixels, with y running down. Whole numbers are pixel edges: the pixel at x covers x to x + 1.
struct Point {
    double x, y;
};
Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
Point operator*(double f, Point p) { return {f * p.x, f * p.y}; }
double dot(Point a, Point b) { return a.x * b.x + a.y * b.y; }
double cross(Point a, Point b) { return a.x * b.y - a.y * b.x; }

struct Frame { // a corner and two sides
    Point corner, across, down;
};

// Around all black pixels of the blob.
std::vector<Point> outline(const BlackWhite &image, const RECT &blob)
{
    std::vector<Point> points; // by rows: leftmost and rightmost corners of the ink
    for (int y = blob.top; y < blob.bottom; ++y) {
        int left = blob.left, right = blob.right - 1;
        while (left <= right && !image.is_black(left, y))
            ++left;
        while (right > left && !image.is_black(right, y))
            --right;
        if (left > right)
            continue;
        // Pixels have an area, so both edges of the row count: a single black pixel gives the four
        // corners of a unit square.
        for (double edge : {double(y), y + 1.0}) {
            points.push_back({double(left), edge});
            points.push_back({right + 1.0, edge});
        }
    }
    std::sort(points.begin(), points.end(), [](Point a, Point b) { return a.x != b.x ? a.x < b.x : a.y < b.y; });
    std::vector<Point> hull;
    // The first pass goes from left to right, the second back, and each gives half of the hull.
    // start keeps the second from removing points of the first.
    for (int half = 0; half < 2; ++half) {
        const size_t start = hull.size();
        for (const Point &point : points) {
            // A point that makes no strict turn goes. Equal points give 0 and go too, so no side
            // has length zero and frame_of can divide by it.
            while (hull.size() >= start + 2 &&
                   cross(hull.back() - hull[hull.size() - 2], point - hull[hull.size() - 2]) <= 0)
                hull.pop_back();
            hull.push_back(point);
        }
        hull.pop_back();
        std::reverse(points.begin(), points.end());
    }
    return hull;
}

// The smallest rectangle around the outline.
Frame frame_of(const std::vector<Point> &hull)
{
    Frame best{};
    double least = 0;
    // The smallest rectangle around a convex shape has a side along one of the hull's, so trying
    // these directions is enough.
    for (size_t i = 0; i < hull.size(); ++i) {
        const Point side = hull[(i + 1) % hull.size()] - hull[i];
        const Point along = (1 / std::sqrt(dot(side, side))) * side, beside{-along.y, along.x};
        double left = 1e9, right = -1e9, top = 1e9, bottom = -1e9;
        for (const Point &point : hull) {
            left = std::min(left, dot(point, along));
            right = std::max(right, dot(point, along));
            top = std::min(top, dot(point, beside));
            bottom = std::max(bottom, dot(point, beside));
        }
        const double area = (right - left) * (bottom - top);
        if (i == 0 || area < least) {
            least = area;
            best = {left * along + top * beside, (right - left) * along, (bottom - top) * beside};
        }
    }
    return best;
}

enum Cell { ANY, WHITE, BLACK };
constexpr Cell cell(bool black) { return black ? BLACK : WHITE; }

// Rings around the middle.
Cell aztec_cell(int cells, int x, int y)
{
    // The larger distance numbers the square rings, from 0 in the middle to 4 at the border of a 9
    // by 9 core. These 81 cells look alike in all four turns.
    const int ring = std::max(std::abs(x - cells / 2), std::abs(y - cells / 2));
    return ring > 4 ? ANY : cell(ring % 2 == 0);
}

// A square in a square in three corners, with white around them.
Cell qr_cell(int cells, int x, int y)
{
    // Rings 0, 1 and 3 are black, 2 and 4 white. The fourth corner has no such square, which tells
    // the turns apart.
    for (const POINT &middle : {POINT{3, 3}, POINT{cells - 4, 3}, POINT{3, cells - 4}})
        if (const int ring = std::max(std::abs(x - middle.x), std::abs(y - middle.y)); ring <= 4)
            return cell(ring != 2 && ring != 4);
    return ANY;
}

// Two full sides, and two of every other cell.
Cell matrix_cell(int cells, int x, int y)
{
    if (x == 0 || y == cells - 1)
        return BLACK;
    if (y == 0)
        return cell(x % 2 == 0);
    return x == cells - 1 ? cell(y % 2 == 1) : ANY;
}

struct Kind {
    uint32_t format;
    int cells;
    Cell (*fixed)(int cells, int x, int y);
};

std::vector<Kind> all_kinds()
{
    std::vector<Kind> kinds;
    for (int layers = 1; layers <= 4; ++layers)
        kinds.push_back({CODE_AZTEC, 11 + 4 * layers, aztec_cell});
    for (int layers = 1; layers <= 32; ++layers) { // every sixteenth line is a ruler
        const int cells = 14 + 4 * layers;
        // The 1 is the middle line, and rulers come in pairs around it. 4 layers give 30 + 1 = 31;
        // 5 layers give (17 - 1) / 15 = 1 pair, so 34 + 1 + 2 = 37.
        kinds.push_back({CODE_AZTEC, cells + 1 + 2 * ((cells / 2 - 1) / 15), aztec_cell});
    }
    for (int version = 1; version <= 40; ++version)
        kinds.push_back({CODE_QR, 17 + 4 * version, qr_cell});
    for (int cells :
         {10, 12, 14, 16, 18, 20, 22, 24, 26, 32, 36, 40, 44, 48, 52, 64, 72, 80, 88, 96, 104, 120, 132, 144})
        kinds.push_back({CODE_DATA_MATRIX, cells, matrix_cell});
    return kinds;
}

// A cell is black when most of nine places around its middle are.
bool is_black(const BlackWhite &image, const Frame &frame, int cells, int column, int row)
{
    int black = 0;
    for (double dy : {0.25, 0.5, 0.75})
        for (double dx : {0.25, 0.5, 0.75}) {
            const Point at = frame.corner + ((column + dx) / cells) * frame.across + ((row + dy) / cells) * frame.down;
            // A plain cast would turn -0.5 into 0 and so into the image; floor gives -1. Places
            // outside count as white.
            const int x = int(std::floor(at.x)), y = int(std::floor(at.y));
            black += x >= 0 && y >= 0 && x < image.width && y < image.height && image.is_black(x, y);
        }
    return black >= 5;
}

// The old upper right corner comes first: corner (0, 0) with sides (10, 0) and (0, 10) becomes
// (10, 0) with (0, 10) and (-10, 0).
Frame turned(const Frame &frame) { return {frame.corner + frame.across, frame.down, -1 * frame.across}; }

// How many of the fixed cells are as they must be, from 0 to 1.
double match(const BlackWhite &image, const Frame &frame, const Kind &kind)
{
    int fixed = 0, right = 0;
    for (int y = 0; y < kind.cells; ++y)
        for (int x = 0; x < kind.cells; ++x)
            if (const Cell wanted = kind.fixed(kind.cells, x, y); wanted != ANY) {
                ++fixed;
                right += is_black(image, frame, kind.cells, x, y) == (wanted == BLACK);
                // Looked at once, at the fortieth fixed cell. A 10 by 10 matrix has only 36 of
                // them and is counted to the end.
                if (fixed == 40 && right < 30) // most are nothing of the kind
                    return 0;
            }
    return double(right) / fixed;
}

BlackWhite draw(const BlackWhite &image, const Frame &frame, int cells)
{
    constexpr int CELL = 5, MARGIN = 3;
    // 21 cells give (21 + 6) * 5 = 135 pixels, and cell (0, 0) starts at pixel (15, 15).
    const int side = (cells + 2 * MARGIN) * CELL;
    BlackWhite drawn{std::vector<uint8_t>(size_t(side) * size_t(side), 255), side, side};
    for (int row = 0; row < cells; ++row)
        for (int column = 0; column < cells; ++column)
            if (is_black(image, frame, cells, column, row))
                for (int y = 0; y < CELL; ++y)
                    std::fill_n(&drawn.pixels[size_t((row + MARGIN) * CELL + y) * size_t(side) +
                                              size_t((column + MARGIN) * CELL)],
                                CELL, 0);
    return drawn;
}

} // namespace

std::vector<Square> find_squares(const BlackWhite &image, const std::vector<RECT> &blobs)
{
    constexpr double LEAST_CELL = 2, LEAST_MATCH = 0.9;
    static const std::vector<Kind> kinds = all_kinds();
    std::vector<Square> found;
    for (const RECT &blob : blobs) {
        const std::vector<Point> hull = outline(image, blob);
        if (hull.size() < 4)
            continue;
        Frame frame = frame_of(hull);
        const double across = std::sqrt(dot(frame.across, frame.across)), down = std::sqrt(dot(frame.down, frame.down));
        if (std::abs(across - down) > 0.1 * std::max(across, down))
            continue;
        // A match must be above this: of 36 fixed cells, 33 must be right, as 32 give 0.89. On a
        // tie the earlier turn and kind stay.
        double best = LEAST_MATCH;
        Frame bestFrame{};
        const Kind *bestKind = nullptr;
        // The first side of the frame may be any side of the code, so all turns are tried, but
        // Aztec only once. With 50 pixels across, kinds of up to 25 cells are tried.
        for (int quarter = 0; quarter < 4; ++quarter, frame = turned(frame))
            for (const Kind &kind : kinds)
                if (kind.cells * LEAST_CELL <= across && (quarter == 0 || kind.format != CODE_AZTEC))
                    if (const double how = match(image, frame, kind); how > best) {
                        best = how;
                        bestFrame = frame;
                        bestKind = &kind;
                    }
        if (bestKind)
            found.push_back({draw(image, bestFrame, bestKind->cells), bestKind->format, blob});
    }
    return found;
}
