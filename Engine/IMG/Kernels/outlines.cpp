// Walks around one region of a plain bitmap: boxes, areas, centroids, marks, and steps for a callback.
#include <climits>

#include "IMG/Kernels/outline_paths.h"
#include "qvkit/kernels.h"

namespace {

// A white region is enclosed by black, so the end of a line is bound enough.
RECT whole_lines(int32_t stride) { return {0, 0, stride * 8, INT_MAX}; }

// Hands each step to a callback, with the black pixel beside it: on the right of a black region's walk, on the left of
// a white one's.
template <class Region>
class StepPath {
public:
    StepPath(uint8_t *bits, int32_t stride, KonturStepCallback step, void *user)
        : bits_(bits), stride_(stride), step_(step), user_(user)
    {
    }

    // x and y are the corner the step arrives at. Corner (x, y) is the top left of pixel (x, y),
    // so a step up passes line y and a step down passes line y - 1.
    bool up(int32_t x, int32_t y) { return step(x, y, x - !BLACK, y, KONTUR_UP); }
    bool down(int32_t x, int32_t y) { return step(x, y, x - BLACK, y - 1, KONTUR_DOWN); }
    bool right(int32_t from, int32_t to, int32_t y)
    {
        while (from++ < to)
            if (!step(from, y, from - 1, y - !BLACK, KONTUR_RIGHT))
                return false;
        return true;
    }
    bool left(int32_t from, int32_t to, int32_t y)
    {
        // Once lowered, from is both the corner reached and the column passed: 5 to 3 reports 4,
        // then 3.
        while (from-- > to)
            if (!step(from, y, from, y - BLACK, KONTUR_LEFT))
                return false;
        return true;
    }

    // 0 if the callback stopped nothing, otherwise the value with which it ended the walk.
    int32_t result() const { return result_; }

private:
    // Serves as 0 or 1 in the offsets above: true moves the pixel of a down or left step back by
    // one, false that of an up or right step.
    static constexpr bool BLACK = Region::OVER_CORNERS;

    bool step(int32_t x, int32_t y, int32_t pixelX, int32_t pixelY, int32_t direction)
    {
        // The top bit is the leftmost pixel: pixelX 10 is byte 1 with mask 0x20.
        uint8_t *pixel = bits::line_at(bits_, pixelY, stride_) + (pixelX >> 3);
        result_ = step_(x, y, pixel, uint8_t(0x80 >> (pixelX & 7)), direction, stride_, user_);
        return result_ == 0;
    }

    uint8_t *bits_;
    int32_t stride_, result_ = 0;
    KonturStepCallback step_;
    void *user_;
};

template <class Region>
int32_t walk_steps(uint8_t *bits, int32_t stride, int32_t x, int32_t y, const RECT &bounds, KonturStepCallback step,
                   void *user)
{
    StepPath<Region> path(bits, stride, step, user);
    // What run answers is dropped; callers learn only what the callback said last.
    RegionWalk<Region>(bits, stride, bounds).run(x, y, path);
    return path.result();
}

// Sets one bit and keeps the others, so the marks of several walks can gather in one bitmap. It
// must have the same stride as the bitmap walked.
void mark(uint8_t *marks, int32_t stride, int32_t x, int32_t y)
{
    if (x < stride * 8) // a span that fills its line has no pixel after it
        bits::line_at(marks, y, stride)[x >> 3] |= uint8_t(0x80 >> (x & 7));
}

// Each vertical edge marks the pixel to its right, so a span of pixels 3 to 5 gets marks at 3 and
// 6.
struct LineMarks : StillPath {
    uint8_t *marks;
    int32_t stride;

    LineMarks(uint8_t *marks, int32_t stride) : marks(marks), stride(stride) {}
    bool up(int32_t x, int32_t y) { return mark(marks, stride, x, y), true; }
    bool down(int32_t x, int32_t y) { return mark(marks, stride, x, y - 1), true; }
};

struct ColumnMarks : StillPath {
    uint8_t *marks;
    int32_t stride, bottom;

    ColumnMarks(uint8_t *marks, int32_t stride, int32_t bottom) : marks(marks), stride(stride), bottom(bottom) {}
    bool right(int32_t from, int32_t to, int32_t y)
    {
        while (from < to)
            mark(marks, stride, from++, y);
        return true;
    }
    bool left(int32_t from, int32_t to, int32_t y)
    {
        // from has to move even when nothing is marked, or the loop would not end.
        while (from > to)
            if (from--; y < bottom) // likewise
                mark(marks, stride, from, y);
        return true;
    }
};

// Sums of the columns and lines of all pixels inside.
struct Moments {
    int64_t area = 0, x = 0, y = 0;

    bool up(int32_t cornerX, int32_t cornerY)
    {
        area -= cornerX;
        y -= int64_t{cornerX} * cornerY;
        return true;
    }
    bool down(int32_t cornerX, int32_t cornerY)
    {
        area += cornerX;
        // The corner is the one below the edge, so the line passed is cornerY - 1, whereas a step
        // up arrives at the top of its line.
        y += int64_t{cornerX} * (cornerY - 1);
        return true;
    }
    bool right(int32_t from, int32_t to, int32_t cornerY)
    {
        x -= columns(from, to) * cornerY;
        return true;
    }
    bool left(int32_t from, int32_t to, int32_t cornerY)
    {
        x += columns(to, from) * cornerY;
        return true;
    }

private:
    // Sum of the columns first to end - 1: 3 and 5 give 2 * 7 / 2 = 7. One factor is even, so
    // halving loses nothing.
    static int64_t columns(int64_t first, int64_t end) { return (end - first) * (first + end - 1) / 2; }
};

template <class Region>
int32_t centroid(const uint8_t *bits, int32_t stride, int32_t x, int32_t y, const RECT &bounds, int32_t *centroidX,
                 int32_t *centroidY)
{
    Moments moments;
    // Without an area there is nothing to divide by; both outputs then stay as they were.
    if (!RegionWalk<Region>(bits, stride, bounds).run(x, y, moments) || moments.area == 0)
        return 0;
    *centroidX = int32_t(moments.x / moments.area);
    *centroidY = int32_t(moments.y / moments.area);
    // Negative when the walk went around a hole. The sums are negative too, so the signs cancel in
    // the quotients above.
    return int32_t(moments.area);
}

// Ends the walk where it shows that the start borders a hole: it then comes down past the start's line further left.
struct OuterPath : BoxPath {
    using BoxPath::BoxPath;
    // -1 stands for no such corner, which is what Kontur1l tests for.
    int32_t passed = -1; // the corner where it did

    bool down(int32_t x, int32_t y)
    {
        // y is the corner after the step, so y0 + 1 means that the edge just passed lies beside
        // the start's own line.
        if (y == y0 + 1 && x < x0) {
            passed = x;
            return false;
        }
        return BoxPath::down(x, y);
    }
};

} // namespace

int32_t KonturWalk(int32_t x, int32_t y, int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t bytesPerLine,
                   uint8_t *bits, KonturStepCallback step, void *user)
{
    return walk_steps<BlackRegion>(bits, bytesPerLine, x, y, {left, top, right, bottom}, step, user);
}

int32_t KonturWalk0(int32_t x, int32_t y, int32_t bytesPerLine, uint8_t *bits, KonturStepCallback step, void *user)
{
    // The right bound is eight times bytesPerLine, so the stride must be positive. No bound stops
    // the walk below, so black pixels have to close the region there.
    return walk_steps<WhiteRegion>(bits, bytesPerLine, x, y, whole_lines(bytesPerLine), step, user);
}

int32_t Kontur1x(uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, const RECT *bounds, KonturStepCallback step,
                 void *user)
{
    return walk_steps<BlackRegion>(bits, bytesPerLine, x, y, *bounds, step, user);
}

int32_t Kontur0x(uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, KonturStepCallback step, void *user)
{
    return KonturWalk0(x, y, bytesPerLine, bits, step, user);
}

int32_t Kontur0r(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, RECT *box)
{
    BoxPath path(x, y);
    // The box is handed over whatever run answers; without a step it stays {x, y, x, y}.
    RegionWalk<WhiteRegion>(bits, bytesPerLine, whole_lines(bytesPerLine)).run(x, y, path);
    *box = path.box;
    return 1;
}

int32_t Kontur1l(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, const RECT *bounds, RECT *box)
{
    const RegionWalk<BlackRegion> walk(bits, bytesPerLine, *bounds);
    // end is the column after a run. Take a ring over columns 2 to 10 with a hole at 5 to 7 and x
    // = 9: the first start is 8, that walk goes around the hole and comes down at corner 5, and
    // the run ending there starts at 2, from where the outside is walked.
    for (int32_t end = x + 1;;) {
        // A run that goes on past the left bound is taken to start at the bound.
        const int32_t start = std::max(RunStartLeft(end, y, bytesPerLine, bits), bounds->left);
        OuterPath path(start, y);
        walk.run(start, y, path);
        *box = path.box;
        // Each further round starts more to the left, and the box of an abandoned walk is
        // overwritten by the next one.
        if (path.passed < 0)
            return start;
        end = path.passed;
    }
}

int32_t Kontur1k(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, const RECT *bounds, uint8_t *marks)
{
    RegionWalk<BlackRegion>(bits, bytesPerLine, *bounds).run(x, y, LineMarks(marks, bytesPerLine));
    return 0;
}

int32_t Kontur0k(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, uint8_t *marks)
{
    RegionWalk<WhiteRegion>(bits, bytesPerLine, whole_lines(bytesPerLine)).run(x, y, LineMarks(marks, bytesPerLine));
    return 0;
}

int32_t Kontur1h(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, const RECT *bounds, uint8_t *marks)
{
    // The lower bound goes along because a left edge on it has no line beneath to mark.
    RegionWalk<BlackRegion>(bits, bytesPerLine, *bounds).run(x, y, ColumnMarks(marks, bytesPerLine, bounds->bottom));
    return 0;
}

int32_t Kontur0h(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, uint8_t *marks)
{
    // With INT_MAX each left edge is marked, which needs a line below the region; the black that
    // encloses it provides one.
    RegionWalk<WhiteRegion>(bits, bytesPerLine, whole_lines(bytesPerLine))
        .run(x, y, ColumnMarks(marks, bytesPerLine, INT_MAX));
    return 0;
}

int32_t Kontur1ts(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, const RECT *bounds,
                  int32_t *centroidX, int32_t *centroidY)
{
    return centroid<BlackRegion>(bits, bytesPerLine, x, y, *bounds, centroidX, centroidY);
}

int32_t Kontur0ts(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, int32_t *centroidX,
                  int32_t *centroidY)
{
    return centroid<WhiteRegion>(bits, bytesPerLine, x, y, whole_lines(bytesPerLine), centroidX, centroidY);
}

int32_t ConturArea(int32_t x, int32_t y, RECT *box, int32_t left, int32_t top, int32_t right, int32_t bottom,
                   int32_t bytesPerLine, const uint8_t *bits, int32_t stopLine, int32_t budget)
{
    // The budget counts single steps: a block of two by two pixels has an outline of 8, so 8 is
    // enough and 7 runs out on the last.
    AreaPath path(x, y, stopLine, budget);
    // 0 stands for a walk that was given up, and the box is then left alone.
    if (!RegionWalk<BlackRegion>(bits, bytesPerLine, {left, top, right, bottom}).run(x, y, path))
        return 0;
    *box = path.box;
    return int32_t(path.area);
}
