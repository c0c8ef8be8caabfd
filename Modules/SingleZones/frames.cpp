// The ink's long straight runs are joined into lines, across small slopes. A filled box has no lines, but its edges serve
// as well. Two levels and two uprights that meet at all four corners are a frame.
#include "frames.h"

#include <algorithm>
#include <cmath>

namespace zones {
namespace {

// In parts of an inch.
constexpr float LEAST_SIDE = 0.07f, GREATEST_SIDE = 0.8f, THICKEST_LINE = 0.035f, CORNER = 0.01f;

struct Ruling {
    int from, to;    // along it
    int first, last; // across it
    bool isThin = true;
};

std::vector<Ruling> find_rulings(Pix *ink, int resolution, bool upright)
{
    const int length = std::max(4, int(0.8f * LEAST_SIDE * float(resolution)));
    const PixPtr thick(upright ? pixDilateBrick(nullptr, ink, 3, 1) : pixDilateBrick(nullptr, ink, 1, 3));
    const PixPtr runs(upright ? pixOpenBrick(nullptr, thick.get(), 1, length)
                              : pixOpenBrick(nullptr, thick.get(), length, 1));
    std::vector<Ruling> rulings;
    if (!runs)
        return rulings;
    Boxa *boxes = pixConnCompBB(runs.get(), 8);
    const int thickest = std::max(4, int(THICKEST_LINE * float(resolution)));
    for (int i = 0, count = boxaGetCount(boxes); i < count; ++i) {
        int x, y, width, height;
        boxaGetBoxGeometry(boxes, i, &x, &y, &width, &height);
        Ruling ruling =
            upright ? Ruling{y, y + height, x + 1, x + width - 1} : Ruling{x, x + width, y + 1, y + height - 1};
        if (ruling.last - ruling.first <= thickest) {
            rulings.push_back(ruling);
        } else { // something filled
            rulings.push_back({ruling.from, ruling.to, ruling.first, ruling.first + 1, false});
            rulings.push_back({ruling.from, ruling.to, ruling.last - 1, ruling.last, false});
        }
    }
    boxaDestroy(&boxes);
    std::sort(rulings.begin(), rulings.end(), [](const Ruling &a, const Ruling &b) { return a.first < b.first; });
    return rulings;
}

bool reaches(const Ruling &ruling, const Ruling &start, const Ruling &end, int tolerance)
{
    return ruling.from <= start.last + tolerance && ruling.to >= end.first - tolerance;
}

struct Candidate : Frame {
    bool isSure; // four thin lines
};

std::vector<Candidate> all_frames(const Zone &zone)
{
    const std::vector<Ruling> levels = find_rulings(zone.ink.get(), zone.resolution, false),
                              uprights = find_rulings(zone.ink.get(), zone.resolution, true);
    const int least = int(LEAST_SIDE * float(zone.resolution)), greatest = int(GREATEST_SIDE * float(zone.resolution)),
              corner = std::max(2, int(CORNER * float(zone.resolution)));
    const auto is_side = [&](const Ruling &a, const Ruling &b) {
        const int side = b.last - a.first;
        return side >= least && side <= greatest && b.first > a.last;
    };
    std::vector<Candidate> frames;
    for (size_t t = 0; t < levels.size(); ++t)
        for (size_t b = t + 1; b < levels.size() && levels[b].first - levels[t].first <= greatest; ++b) {
            const Ruling &top = levels[t], &bottom = levels[b];
            if (!is_side(top, bottom) || std::min(top.to, bottom.to) - std::max(top.from, bottom.from) < least / 2)
                continue;
            std::vector<const Ruling *> sides;
            for (const Ruling &upright : uprights)
                if (upright.last >= std::max(top.from, bottom.from) - corner &&
                    upright.first <= std::min(top.to, bottom.to) + corner && reaches(upright, top, bottom, corner))
                    sides.push_back(&upright);
            for (size_t l = 0; l < sides.size(); ++l)
                for (size_t r = l + 1; r < sides.size() && sides[r]->first - sides[l]->first <= greatest; ++r) {
                    const Ruling &left = *sides[l], &right = *sides[r];
                    if (is_side(left, right) && reaches(top, left, right, corner) &&
                        reaches(bottom, left, right, corner))
                        frames.push_back({{{left.first, top.first, right.last - left.first, bottom.last - top.first},
                                           {left.last, top.last, right.first - left.last, bottom.first - top.last}},
                                          top.isThin && bottom.isThin && left.isThin && right.isThin});
                }
        }
    return frames;
}

bool overlap(const Place &a, const Place &b)
{
    return std::min(a.right(), b.right()) > std::max(a.left, b.left) &&
           std::min(a.bottom(), b.bottom()) > std::max(a.top, b.top);
}

// 0 for anything that may pass as a square.
int crookedness(const Frame &frame)
{
    const float ratio = std::abs(std::log(float(frame.outer.width) / float(frame.outer.height)));
    return int(ratio / 0.25f);
}

bool is_alike(const Place &a, const Place &b)
{
    constexpr float LIKE = 0.15f;
    return std::abs(a.width - b.width) <= LIKE * float(b.width) &&
           std::abs(a.height - b.height) <= LIKE * float(b.height);
}

// The straight parts of a 0 have no corners between them.
bool has_corners(Pix *ink, const Place &outer, int reach)
{
    for (const int x : {outer.left, outer.right() - 1})
        for (const int y : {outer.top, outer.bottom() - 1}) {
            bool found = false;
            for (int dy = -reach; dy <= reach; ++dy)
                for (int dx = -reach; dx <= reach; ++dx) {
                    uint32_t pixel = 0;
                    found |= pixGetPixel(ink, x + dx, y + dy, &pixel) == 0 && pixel;
                }
            if (!found)
                return false;
        }
    return true;
}

// Thick strokes of a digit may look like a frame. One that is not sure must be as large as one that is, or the zone.
void drop_written(std::vector<Candidate> &frames, const Zone &zone)
{
    const float least = 0.12f * float(zone.resolution);
    const int width = pixGetWidth(zone.ink.get()), height = pixGetHeight(zone.ink.get());
    std::erase_if(frames, [&](const Candidate &frame) {
        return float(frame.outer.width) < least || float(frame.outer.height) < least ||
               !has_corners(zone.ink.get(), frame.outer, std::max(1, zone.resolution / 150));
    });
    std::vector<Place> sure;
    for (const Candidate &frame : frames)
        if (frame.isSure)
            sure.push_back(frame.outer);
    std::erase_if(frames, [&](const Candidate &frame) {
        const bool fillsZone = 3 * frame.outer.width > 2 * width && 3 * frame.outer.height > 2 * height;
        return !frame.isSure && !fillsZone &&
               std::none_of(sure.begin(), sure.end(), [&](const Place &place) { return is_alike(frame.outer, place); });
    });
}

} // namespace

std::vector<Frame> find_frames(const Zone &zone, FrameShape wanted)
{
    constexpr float TILED = 0.7f;
    std::vector<Candidate> frames = all_frames(zone);
    if (wanted == FrameShape::ANY)
        drop_written(frames, zone);
    const auto area = [](const Frame &frame) { return float(frame.outer.width * frame.outer.height); };
    const auto crooked = [&](const Frame &frame) { return wanted == FrameShape::SQUARE ? crookedness(frame) : 0; };
    std::stable_sort(frames.begin(), frames.end(), [&](const Candidate &a, const Candidate &b) {
        return crooked(a) != crooked(b) ? crooked(a) < crooked(b) : area(a) < area(b);
    });
    std::vector<Frame> chosen;
    for (const Candidate &frame : frames) {
        float covered = 0;
        bool isWorse = false;
        const auto shares = [&](const Frame &other) { return overlap(other.inner, frame.inner); };
        for (const Frame &other : chosen)
            if (shares(other)) {
                covered += area(other);
                isWorse |= crooked(other) < crooked(frame);
            }
        if (covered > 0 && (isWorse || covered > TILED * area(frame)))
            continue;
        std::erase_if(chosen, shares); // what a pen drew inside
        chosen.push_back(frame);
    }
    std::vector<Frame> ordered;
    for (const std::vector<Frame> &line : in_lines(chosen, [](const Frame &frame) { return frame.outer; }))
        ordered.insert(ordered.end(), line.begin(), line.end());
    return ordered;
}

} // namespace zones
