// The outline of a block is a staircase. Taking the way from two steps behind to two steps ahead for every step smooths it
// and makes it four times as large, which is just the size of the page it was reduced from. Neighbours of nearly the same
// direction are then joined, in two rounds with a coarse and a finer tolerance.

#include "Geometry/block_outlines.h"

#include "IMG/answers.h"
#include "ImgProc/rules/chain_codes.h"
#include "qvkit/kernels.h"

namespace {

struct Vertex : BlockSide {
    bool corner;
};

int64_t cross(const BlockSide &a, const BlockSide &b) { return int64_t(a.dx) * b.dy - int64_t(a.dy) * b.dx; }
int64_t dot(const BlockSide &a, const BlockSide &b) { return int64_t(a.dx) * b.dx + int64_t(a.dy) * b.dy; }

// More than 45 degrees apart for a tolerance of 8, 30 for 4.
bool bends(const BlockSide &a, const BlockSide &b, int tolerance)
{
    const double sine = double(cross(a, b));
    return 16 * sine * sine > double(tolerance) * double(dot(a, a)) * double(dot(b, b));
}

// A step aside and back at once is the grain of the picture.
void flatten(std::vector<Vertex> &outline)
{
    for (size_t i = 0; i < outline.size(); ++i) {
        Vertex &v = outline[i], &next = outline[(i + 1) % outline.size()];
        if (std::abs(v.dx) == 1 && v.dx == -next.dx)
            next.x -= v.dx, v.dx = next.dx = 0;
        else if (std::abs(v.dy) == 1 && v.dy == -next.dy)
            next.y -= v.dy, v.dy = next.dy = 0;
    }
}

size_t first_corner(const std::vector<Vertex> &outline, int tolerance)
{
    for (size_t i = 0; i + 1 < outline.size(); ++i) {
        const Vertex &v = outline[i], &next = outline[i + 1];
        if (dot(v, v) == 0 || dot(v, next) < 0 || bends(v, next, tolerance))
            return i + 1;
    }
    return outline.size() - 1;
}

// Marks where the direction leaves the fan of directions seen since the last corner.
void mark_corners(std::vector<Vertex> &outline, int tolerance)
{
    const size_t start = first_corner(outline, tolerance);
    Vertex left = outline[start], right = left; // the fan
    outline[start].corner = true;
    for (size_t i = 1; i < outline.size(); ++i) {
        Vertex &v = outline[(start + i) % outline.size()];
        bool corner = (dot(left, left) == 0 && dot(right, right) == 0) || dot(left, v) < 0 || dot(right, v) < 0;
        if (!corner && cross(left, v) < 0) {
            left = v;
            corner = bends(right, v, tolerance);
        } else if (!corner && cross(right, v) > 0) {
            right = v;
            corner = bends(left, v, tolerance);
        }
        if (corner) {
            v.corner = true;
            left = right = v;
        }
    }
}

void simplify(std::vector<Vertex> &outline, int tolerance)
{
    flatten(outline);
    mark_corners(outline, tolerance);
    std::erase_if(outline, [](const Vertex &v) { return !v.corner; });
    for (size_t i = 0; i < outline.size(); ++i) {
        Vertex &v = outline[i];
        const Vertex &next = outline[(i + 1) % outline.size()];
        v.dx = next.x - v.x, v.dy = next.y - v.y;
        v.corner = false;
    }
}

} // namespace

std::vector<BlockSide> block_sides(CImage &image, POINT seed, int32_t steps)
{
    std::vector<uint8_t> codes(size_t(steps) + 1);
    const int32_t count = ImageContur(&image, &seed, codes.data(), steps + 1, nullptr);
    if (count < 1)
        return {};
    constexpr int STEP_X[8] = {0, 1, 1, 1, 0, -1, -1, -1}, STEP_Y[8] = {-1, -1, 0, 1, 1, 1, 0, -1};
    const std::vector<uint8_t> directions = eight_directions(codes.data(), count);
    const size_t n = directions.size();
    if (n < 5)
        return {};
    std::vector<Vertex> outline;
    int32_t x = 4 * seed.x, y = 4 * seed.y;
    for (size_t i = 0; i < n; ++i) {
        int32_t dx = 0, dy = 0;
        for (size_t step = i + n - 2; step < i + n + 2; ++step)
            dx += STEP_X[directions[step % n]], dy += STEP_Y[directions[step % n]];
        outline.push_back({{x, y, dx, dy}, false});
        x += dx, y += dy;
    }
    simplify(outline, 8);
    simplify(outline, 4);
    return {outline.begin(), outline.end()};
}
