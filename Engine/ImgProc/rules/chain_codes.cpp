// Two edges of the same direction in a row are a step in that direction, a turn to the left is a diagonal step, and a
// turn to the right belongs to the same pixel.

#include "ImgProc/rules/chain_codes.h"

#include "IMG/image_calls.h"
#include "qvkit/kernels.h"

std::vector<uint8_t> eight_directions(const uint8_t *codes, int count)
{
    std::vector<uint8_t> directions;
    for (int i = 0; i < count; ++i) {
        const int code = codes[i], turn = (code - codes[i ? i - 1 : count - 1]) & 3;
        if (turn == 0 || count < 5)
            directions.push_back(uint8_t(2 * code));
        else if (turn == 3)
            directions.push_back(uint8_t(2 * code + 1));
    }
    return directions;
}

namespace {

// A quarter of the way from two steps behind to two steps ahead, for every step.
std::vector<EdgeVector> smooth_steps(const std::vector<uint8_t> &directions)
{
    constexpr int STEP_X[8] = {0, 1, 1, 1, 0, -1, -1, -1}, STEP_Y[8] = {-1, -1, 0, 1, 1, 1, 0, -1};
    const size_t n = directions.size();
    std::vector<EdgeVector> vectors;
    for (size_t i = 0; n >= 5 && i < n; ++i) {
        EdgeVector vector{0, 0};
        for (size_t step = i + n - 2; step < i + n + 2; ++step) {
            vector.dx += STEP_X[directions[step % n]] / 4.0;
            vector.dy += STEP_Y[directions[step % n]] / 4.0;
        }
        vectors.push_back(vector);
    }
    return vectors;
}

} // namespace

std::vector<PlacedVector> outline_vectors(CImage *image, POINT pixel)
{
    constexpr int LONGEST_OUTLINE = 65536;
    RECT box;
    const POINT start = {ImageSegment1l(image, &pixel, &box, nullptr), pixel.y};
    std::vector<uint8_t> codes(LONGEST_OUTLINE);
    const int count = ImageContur(image, &start, codes.data(), LONGEST_OUTLINE, nullptr);
    if (count < 1)
        return {};
    std::vector<EdgeVector> vectors = smooth_steps(eight_directions(codes.data(), count));
    simplify(vectors);
    std::vector<PlacedVector> placed;
    double x = start.x, y = start.y;
    for (const EdgeVector &v : vectors) {
        placed.push_back({x, y, v.dx, v.dy});
        x += v.dx;
        y += v.dy;
    }
    return placed;
}
