/*
 * Measures each blob by the smallest rectangle around its ink, tries every possible number of
 * cells on it, and redraws the one whose middle shows the rings best. The outline gives the frame,
 * and the frame maps cells to image points, both for testing the rings and for drawing. A blob
 * yields one redrawn code at most.
 */
#include "aztec.h"

#include <algorithm>
#include <cmath>

namespace {

struct Point {
    double x, y;
};
Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
Point operator*(double f, Point p) { return {f * p.x, f * p.y}; }
double dot(Point a, Point b) { return a.x * b.x + a.y * b.y; }
double cross(Point a, Point b) { return a.x * b.y - a.y * b.x; }

// In image pixels. The sides carry their full length, so a fraction of each, added to the corner,
// reaches any point of the code.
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
        // Pixels are squares, so a row gives the corners at its upper and its lower edge; the
        // right one lies a pixel further.
        for (double edge : {double(y), y + 1.0}) {
            points.push_back({double(left), edge});
            points.push_back({right + 1.0, edge});
        }
    }
    std::sort(points.begin(), points.end(), [](Point a, Point b) { return a.x != b.x ? a.x < b.x : a.y < b.y; });
    std::vector<Point> hull;
    // One half of the hull from left to right, the other back over the reversed points. Points
    // that make no real turn are dropped, and with them the duplicates that neighbouring rows
    // share; frame_of divides by the length of each side, so none may be zero. The blob must hold
    // ink.
    for (int half = 0; half < 2; ++half) {
        const size_t start = hull.size();
        for (const Point &point : points) {
            while (hull.size() >= start + 2 &&
                   cross(hull.back() - hull[hull.size() - 2], point - hull[hull.size() - 2]) <= 0)
                hull.pop_back();
            hull.push_back(point);
        }
        // The last point of a half is the first of the other.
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
    // The smallest rectangle has a side along one of the hull's, so trying each of these is
    // enough. The frame may come out turned by a quarter, but not mirrored, since beside is always
    // along turned the same way.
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

std::vector<int> sizes()
{
    std::vector<int> all;
    for (int layers = 1; layers <= 4; ++layers)
        all.push_back(11 + 4 * layers);
    for (int layers = 1; layers <= 32; ++layers) { // every sixteenth line is a ruler
        const int cells = 14 + 4 * layers;
        // 4 layers: 30 cells, 14 / 15 is 0, so 31. 5 layers: 34 cells, 16 / 15 is 1, so 37. All
        // sizes are odd, which gives matching_rings a middle cell at cells / 2.
        all.push_back(cells + 1 + 2 * ((cells / 2 - 1) / 15));
    }
    return all;
}

// A cell is black when most of nine places around its middle are.
bool is_black(const BlackWhite &image, const Frame &frame, int cells, int column, int row)
{
    int black = 0;
    for (double dy : {0.25, 0.5, 0.75})
        for (double dx : {0.25, 0.5, 0.75}) {
            const Point at = frame.corner + ((column + dx) / cells) * frame.across + ((row + dy) / cells) * frame.down;
            // Rounded down, not towards zero, so that a point just outside the image does not land
            // in column or row 0. Points outside count as white.
            const int x = int(std::floor(at.x)), y = int(std::floor(at.y));
            black += x >= 0 && y >= 0 && x < image.width && y < image.height && image.is_black(x, y);
        }
    return black >= 5;
}

// Cells of the inner rings that are as they must be: black in the middle, then white, black, white, black.
int matching_rings(const BlackWhite &image, const Frame &frame, int cells)
{
    // 9 by 9 cells, 81 in all; cells at an even distance from the middle are black. The pattern
    // looks the same after a quarter turn, so the turn of the frame does not matter.
    constexpr int RINGS = 4;
    int matching = 0;
    for (int y = -RINGS; y <= RINGS; ++y)
        for (int x = -RINGS; x <= RINGS; ++x)
            matching += is_black(image, frame, cells, cells / 2 + x, cells / 2 + y) ==
                        (std::max(std::abs(x), std::abs(y)) % 2 == 0);
    return matching;
}

BlackWhite draw(const BlackWhite &image, const Frame &frame, int cells)
{
    constexpr int CELL = 5, MARGIN = 3;
    // 15 cells make an image of (15 + 6) * 5 = 105 pixels a side.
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

std::vector<Redrawn> redraw_aztec(const BlackWhite &image, const std::vector<RECT> &blobs)
{
    constexpr double LEAST_CELL = 2;
    constexpr int ALL = 81, LEAST_MATCH = 73;
    static const std::vector<int> known = sizes();
    std::vector<Redrawn> found;
    for (const RECT &blob : blobs) {
        const std::vector<Point> hull = outline(image, blob);
        if (hull.size() < 4)
            continue;
        const Frame frame = frame_of(hull);
        const double across = std::sqrt(dot(frame.across, frame.across)), down = std::sqrt(dot(frame.down, frame.down));
        // The sides may differ by a tenth of the longer: 100 by 91 passes, 100 by 89 does not.
        if (std::abs(across - down) > 0.1 * std::max(across, down))
            continue;
        // One below the limit, so that 73 matching cells are the first to count; eight may be
        // wrong.
        int best = LEAST_MATCH - 1;
        Redrawn redrawn;
        // The sizes do not simply rise, 27 is followed by 19, so one that is too large is passed
        // over and does not end the loop. On a tie the earlier size stays.
        for (int cells : known)
            if (cells * LEAST_CELL <= across)
                if (const int match = matching_rings(image, frame, cells); match > best) {
                    best = match;
                    redrawn = {draw(image, frame, cells), blob};
                    if (match == ALL)
                        break;
                }
        if (best >= LEAST_MATCH)
            found.push_back(std::move(redrawn));
    }
    return found;
}
