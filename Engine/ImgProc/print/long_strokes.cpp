// A component is a stroke when most of its outline runs along one axis, or along one axis and one diagonal. Strokes of
// one kind that begin on a common line form a group; bars stand close together and have little else between them.

#include "ImgProc/print/long_strokes.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "IMG/image_calls.h"
#include "medians.h"
#include "qvkit/kernels.h"

namespace {

constexpr size_t MOST_STROKES = 512, MOST_GROUPS = 64;
constexpr int32_t MOST_RUNS = 64;

int width_of(const RECT &r) { return r.right - r.left; }
int height_of(const RECT &r) { return r.bottom - r.top; }

// The kind of a stroke from the steps of its outline; -1 when it is none.
int kind_of(const std::vector<uint8_t> &outline)
{
    int steps[8] = {};
    for (const uint8_t direction : outline)
        ++steps[direction];
    const int upright = steps[0] + steps[4], flat = steps[2] + steps[6];
    const int rising = steps[1] + steps[5], falling = steps[3] + steps[7];
    const int sums[] = {upright, flat, rising + upright, upright + falling, rising + flat, falling + flat};
    const int *const most = std::max_element(std::begin(sums), std::end(sums));
    if (4 * *most <= 3 * int(outline.size()))
        return -1;
    const bool slanted = 100 * std::abs(rising - falling) >= 3 * *most;
    switch (most - sums) {
    case 0: return LongStroke::UPRIGHT;
    case 1: return LongStroke::FLAT;
    case 2: return slanted ? LongStroke::UPRIGHT_RIGHT : LongStroke::UPRIGHT;
    case 3: return slanted ? LongStroke::UPRIGHT_LEFT : LongStroke::UPRIGHT;
    case 4: return slanted ? LongStroke::FLAT_RIGHT : LongStroke::FLAT;
    default: return slanted ? LongStroke::FLAT_LEFT : LongStroke::FLAT;
    }
}

int runs_across(const LockedPixels &pixels, const RECT &box, int y)
{
    RUN runs[MOST_RUNS];
    const int32_t count = GetRuns(pixels.line(y), runs, MOST_RUNS, box.left, box.right);
    return count < 0 ? MOST_RUNS : count;
}

bool is_branched(const LockedPixels &pixels, const RECT &box)
{
    constexpr int MOST = 4; // on three lines
    int runs = 0;
    for (int quarter = 1; quarter <= 3; ++quarter)
        runs += runs_across(pixels, box, box.top + quarter * height_of(box) / 4);
    return runs > MOST;
}

// How often the outline goes over from long ways up to long ways down, or back.
int turns_of(const std::vector<uint8_t> &outline, int longWay)
{
    constexpr uint8_t UP = 0, DOWN = 4;
    std::vector<uint8_t> ways;
    for (size_t i = 0; i < outline.size();) {
        const size_t start = i;
        while (i < outline.size() && outline[i] == outline[start])
            ++i;
        if ((outline[start] == UP || outline[start] == DOWN) && int(i - start) >= longWay)
            ways.push_back(outline[start]);
    }
    int turns = 0;
    for (size_t i = 0; i < ways.size(); ++i)
        turns += ways[i] != ways[(i + 1) % ways.size()];
    return turns;
}

// Whether a begins on the line on which b begins; strokes of a slanted group begin along the slant.
bool lines_up(const LongStroke &a, const LongStroke &b, SIZE resolution)
{
    if (a.kind != b.kind)
        return false;
    if ((b.kind == LongStroke::UPRIGHT || b.kind == LongStroke::UPRIGHT_RIGHT) && a.top > b.bottom)
        return false;
    int64_t w = width_of(b), h = height_of(b), across = b.left - a.left;
    switch (b.kind) {
    case LongStroke::UPRIGHT: w = 0; break;
    case LongStroke::FLAT: h = 0; break;
    case LongStroke::UPRIGHT_RIGHT:
    case LongStroke::FLAT_RIGHT: across = b.right - a.right; break;
    case LongStroke::UPRIGHT_LEFT:
    case LongStroke::FLAT_LEFT: w = -w; break;
    }
    return std::abs((a.top - b.top) * h + across * w) < std::abs(w) * resolution.cx / 10 + h * resolution.cy / 10;
}

std::vector<LongStroke> largest_group(const std::vector<LongStroke> &strokes, SIZE resolution)
{
    std::vector<std::vector<LongStroke>> groups;
    for (const LongStroke &stroke : strokes) {
        const auto own = std::find_if(groups.begin(), groups.end(),
                                      [&](const auto &group) { return lines_up(stroke, group.front(), resolution); });
        if (own != groups.end())
            own->push_back(stroke);
        else if (groups.size() < MOST_GROUPS)
            groups.push_back({stroke});
    }
    const auto largest = std::max_element(groups.begin(), groups.end(),
                                          [](const auto &a, const auto &b) { return a.size() < b.size(); });
    return largest == groups.end() ? std::vector<LongStroke>{} : *largest;
}

// Between two neighbours; half of the gaps are smaller.
int middle_gap(const std::vector<LongStroke> &sorted)
{
    std::vector<int> gaps;
    for (size_t i = 1; i < sorted.size(); ++i)
        gaps.push_back(sorted[i].is_upright() ? sorted[i].left - sorted[i - 1].right
                                              : sorted[i].top - sorted[i - 1].bottom);
    return median(std::move(gaps));
}

// Whether the line through the middle of the bars, across them, is black enough.
bool is_dense(CImage &zone, const RECT &span, bool upright)
{
    const LockedPixels pixels(&zone);
    const int x = (span.left + span.right) / 2, y = (span.top + span.bottom) / 2;
    int black = 0;
    if (upright)
        for (int i = span.left; i < span.right; ++i)
            black += pBittest(pixels.line(y), i) != 0;
    else
        for (int i = span.top; i < span.bottom; ++i)
            black += pBittest(pixels.line(i), x) != 0;
    return 7 * black > (upright ? width_of(span) : height_of(span));
}

} // namespace

void add_stroke(std::vector<LongStroke> &strokes, const RECT &box, const std::vector<uint8_t> &outline, CImage &zone,
                SIZE resolution)
{
    const int least = std::max(resolution.cx, resolution.cy) / 10;
    if (strokes.size() == MOST_STROKES || (width_of(box) < least && height_of(box) < least))
        return;
    const int kind = kind_of(outline);
    if (kind < 0)
        return;
    LongStroke stroke;
    static_cast<RECT &>(stroke) = box;
    stroke.kind = LongStroke::Kind(kind);
    if (stroke.is_upright() &&
        (is_branched(LockedPixels(&zone), box) || turns_of(outline, std::max(resolution.cy / 100, 1)) > 2))
        return;
    strokes.push_back(stroke);
}

bool is_bar_code(const std::vector<LongStroke> &strokes, const std::vector<RECT> &letters, CImage &zone,
                 SIZE resolution)
{
    constexpr int MANY_BARS = 15, FEWEST_BARS = 7;
    std::vector<LongStroke> bars = largest_group(strokes, resolution);
    const int count = int(bars.size());
    if (count < FEWEST_BARS)
        return false;
    const LongStroke::Kind kind = bars.front().kind;
    std::stable_sort(bars.begin(), bars.end(), [](const LongStroke &a, const LongStroke &b) {
        return a.is_upright() ? a.left < b.left : a.top < b.top;
    });
    RECT span;
    RUnionRect(&span, &bars.front(), &bars.back());
    const int height = height_of(span);
    const auto is_speck = [&](const RECT &box) {
        return width_of(box) <= resolution.cx / 30 && height_of(box) <= resolution.cx / 30;
    };
    const auto beside = std::count_if(letters.begin(), letters.end(), [&](const RECT &box) {
        RECT common;
        return !is_speck(box) && !RIntersectRect(&common, &span, &box);
    });
    if (beside > 2 * count) // a receipt with a bar code on it, say
        return false;
    if (count >= MANY_BARS && height > resolution.cy / 3 && kind == LongStroke::UPRIGHT)
        return true;

    const int inside = int(std::count_if(
        letters.begin(), letters.end(), [&](const RECT &box) { return RContainsRect(&span, &box) && !is_speck(box); }));
    if (middle_gap(bars) >= resolution.cx / 6 || count <= int(strokes.size()) / 10 || inside - count > 2 * count)
        return false;
    const bool upright = bars.front().is_upright();
    const int length = upright ? height : width_of(span);
    return length >= resolution.cy / 6 && is_dense(zone, span, upright); // letters have strokes, too, but short ones
}
