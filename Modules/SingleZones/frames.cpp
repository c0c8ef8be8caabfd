// The ink's long straight runs are joined into lines, across small slopes. A filled box has no lines, but its edges serve
// as well. Two levels and two uprights that meet at all four corners are a frame.
#include "frames.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <list>
#include <optional>

#include "medians.h"

namespace zones {
namespace {

// In parts of an inch.
constexpr float LEAST_SIDE = 0.07f, GREATEST_SIDE = 0.8f, THICKEST_LINE = 0.035f, CORNER = 0.01f;

// Both ranges leave out their end, so last - first is the thickness. For a level, from and to are
// x, first and last are y; for an upright it is the other way round.
struct Ruling {
    int from, to;    // along it
    int first, last; // across it
    bool isThin = true;
};

std::vector<Ruling> find_rulings(Pix *ink, int resolution, bool upright)
{
    const int length = std::max(4, int(0.8f * LEAST_SIDE * float(resolution)));
    // Thickening across the line lets a sloping one survive the opening, which at 300 dpi wants
    // runs of 16. Ten pixels in row 10 followed by ten in row 11 become rows 9 to 11 and 10 to 12,
    // so that rows 10 and 11 run for 20.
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
        // Takes off the pixel that the thickening added on either side: a line of one pixel has
        // become three and is one again here.
        Ruling ruling =
            upright ? Ruling{y, y + height, x + 1, x + width - 1} : Ruling{x, x + width, y + 1, y + height - 1};
        if (ruling.last - ruling.first <= thickest) {
            rulings.push_back(ruling);
        } else { // something filled
            // Its two edges stand in as rulings one pixel thick. A frame that uses one of them is
            // not sure.
            rulings.push_back({ruling.from, ruling.to, ruling.first, ruling.first + 1, false});
            rulings.push_back({ruling.from, ruling.to, ruling.last - 1, ruling.last, false});
        }
    }
    boxaDestroy(&boxes);
    // all_frames breaks off its searches once two firsts lie too far apart, which is right only in
    // this order.
    std::sort(rulings.begin(), rulings.end(), [](const Ruling &a, const Ruling &b) { return a.first < b.first; });
    return rulings;
}

bool reaches(const Ruling &ruling, const Ruling &start, const Ruling &end, int tolerance)
{
    // The other two cross the ruling, so their extent across is measured along it. It may run on
    // past them, as the lines of a table do, but may fall short by no more than the tolerance.
    return ruling.from <= start.last + tolerance && ruling.to >= end.first - tolerance;
}

struct Candidate : Frame {
    bool isSure; // four thin lines
};

// Graph paper has a corner every few pixels, and each would begin hundreds of frames: there, only few of its lines are
// tried.
std::vector<Candidate> all_frames(const Zone &zone, int mostLines = INT_MAX)
{
    constexpr size_t MANY = 500'000;
    constexpr int FEW = 4;
    const std::vector<Ruling> levels = find_rulings(zone.ink.get(), zone.resolution, false),
                              uprights = find_rulings(zone.ink.get(), zone.resolution, true);
    const int least = int(LEAST_SIDE * float(zone.resolution)), greatest = int(GREATEST_SIDE * float(zone.resolution)),
              corner = std::max(2, int(CORNER * float(zone.resolution)));
    // Measured from outer edge to outer edge. As last is one past the line, the final test leaves
    // at least one pixel between the two, so no inner place is empty.
    const auto is_side = [&](const Ruling &a, const Ruling &b) {
        const int side = b.last - a.first;
        return side >= least && side <= greatest && b.first > a.last;
    };
    std::vector<Candidate> frames;
    std::vector<int> bottoms(uprights.size()); // that a corner of the top has met
    for (size_t t = 0; t < levels.size(); ++t) {
        std::fill(bottoms.begin(), bottoms.end(), 0);
        for (size_t b = t + 1; b < levels.size() && levels[b].first - levels[t].first <= greatest; ++b) {
            const Ruling &top = levels[t], &bottom = levels[b];
            if (!is_side(top, bottom) || std::min(top.to, bottom.to) - std::max(top.from, bottom.from) < least / 2)
                continue;
            std::vector<const Ruling *> sides;
            for (const Ruling &upright : uprights)
                if (upright.last >= std::max(top.from, bottom.from) - corner &&
                    upright.first <= std::min(top.to, bottom.to) + corner && reaches(upright, top, bottom, corner))
                    sides.push_back(&upright);
            for (size_t l = 0; l < sides.size(); ++l) {
                // met counts the bottoms that gave a frame with this top and this left side, found
                // the right sides for the present bottom. With a limit of 4, one corner begins at
                // most 16 frames.
                int &met = bottoms[size_t(sides[l] - uprights.data())], found = 0;
                for (size_t r = l + 1; r < sides.size() && sides[r]->first - sides[l]->first <= greatest &&
                                       met < mostLines && found < mostLines;
                     ++r) {
                    const Ruling &left = *sides[l], &right = *sides[r];
                    if (is_side(left, right) && reaches(top, left, right, corner) &&
                        reaches(bottom, left, right, corner)) {
                        ++found;
                        frames.push_back({{{left.first, top.first, right.last - left.first, bottom.last - top.first},
                                           {left.last, top.last, right.first - left.last, bottom.first - top.last}},
                                          top.isThin && bottom.isThin && left.isThin && right.isThin});
                    }
                }
                met += found > 0;
                if (frames.size() > MANY && mostLines > FEW) {
                    // Lets go of what was found and starts over with the lower limit. In that
                    // second round mostLines equals FEW, so it cannot come here again.
                    frames = {};
                    return all_frames(zone, FEW);
                }
            }
        }
    }
    return frames;
}

// 0 for anything that may pass as a square.
int crookedness(const Frame &frame)
{
    // The logarithm treats wide and tall alike. Sides of 5 to 4 give 0.22 and so 0; 3 to 2 gives
    // 0.41 and 1; 2 to 1 gives 0.69 and 2.
    const float ratio = std::abs(std::log(float(frame.outer.width) / float(frame.outer.height)));
    return int(ratio / 0.25f);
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
                    // Outside the picture pixGetPixel returns an error, so points beyond the
                    // zone's edge count as blank.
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
    // Gathered after the first removal, so that a small or cornerless frame of four thin lines
    // cannot vouch for others.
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

// In squares of the zone, so that a candidate meets only its neighbours: graph paper has a million of them.
class ChosenFrames {
public:
    using Entry = std::list<Frame>::iterator;

    explicit ChosenFrames(const Zone &zone)
        : side_(std::max(4, int(LEAST_SIDE * float(zone.resolution)))),
          columns_(pixGetWidth(zone.ink.get()) / side_ + 1),
          squares_(size_t(columns_) * size_t(pixGetHeight(zone.ink.get()) / side_ + 1))
    {
    }

    // Those whose inside shares some of the place, while see(frame) wants more.
    template <class See>
    std::vector<Entry> find(const Place &place, See &&see)
    {
        std::vector<Entry> found;
        for (int y = place.top / side_; y <= (place.bottom() - 1) / side_; ++y)
            for (int x = place.left / side_; x <= (place.right() - 1) / side_; ++x)
                for (const Entry entry : squares_[size_t(y) * size_t(columns_) + size_t(x)]) {
                    const Place &other = entry->inner;
                    // An entry stands in each square that its inside touches, but is taken only
                    // where the shared part begins. With squares of 21, a place from 30 and an
                    // entry from 50 share what starts at 50, so column 2 reports it and column 3
                    // does not.
                    const bool isFirst = std::max(place.left, other.left) / side_ == x &&
                                         std::max(place.top, other.top) / side_ == y; // of the squares they share
                    if (!isFirst || !overlap(other, place))
                        continue;
                    found.push_back(entry);
                    if (!see(*entry))
                        return found;
                }
        return found;
    }
    void add(const Frame &frame)
    {
        const Entry entry = frames_.insert(frames_.end(), frame);
        for_squares(frame.inner, [&](std::vector<Entry> &square) { square.push_back(entry); });
    }
    void erase(Entry entry)
    {
        // The squares come first: they are found by the entry's own place, which is gone once the
        // list has erased it.
        for_squares(entry->inner, [&](std::vector<Entry> &square) { std::erase(square, entry); });
        frames_.erase(entry);
    }
    std::vector<Frame> all() const { return {frames_.begin(), frames_.end()}; }

private:
    template <class See>
    void for_squares(const Place &place, See &&see)
    {
        // Nothing here checks bounds: the place must lie within the zone and measure at least one
        // pixel each way.
        for (int y = place.top / side_; y <= (place.bottom() - 1) / side_; ++y)
            for (int x = place.left / side_; x <= (place.right() - 1) / side_; ++x)
                see(squares_[size_t(y) * size_t(columns_) + size_t(x)]);
    }

    // A list, because its iterators stay good while other frames come and go, and the squares hold
    // such iterators.
    std::list<Frame> frames_;
    const int side_, columns_;
    std::vector<std::vector<Entry>> squares_;
};

// Frames of the lowest rank first, then small ones. One that the chosen ones tile, or that shares its place with one of lower
// rank, is none.
template <class Rank>
std::vector<Frame> choose(const Zone &zone, std::vector<Candidate> frames, Rank &&rank)
{
    constexpr float TILED = 0.7f;
    const auto area = [](const Frame &frame) { return float(frame.outer.width * frame.outer.height); };
    // Within a rank, the cells of a table are chosen before the box around them is judged.
    std::stable_sort(frames.begin(), frames.end(), [&](const Candidate &a, const Candidate &b) {
        return rank(a) != rank(b) ? rank(a) < rank(b) : area(a) < area(b);
    });
    ChosenFrames chosen(zone);
    for (const Candidate &frame : frames) {
        float covered = 0;
        bool isWorse = false;
        // Four cells of 50 by 50 cover 10000 of a box of 100 by 100, more than the 7000 allowed,
        // and the box is dropped; a lone scrawl of 30 by 30 covers 900 and is erased instead. The
        // search stops early only when the frame has lost, so the list is complete when it is used
        // for erasing.
        const std::vector<ChosenFrames::Entry> shared = chosen.find(frame.inner, [&](const Frame &other) {
            covered += area(other);
            isWorse |= rank(other) < rank(frame);
            return !isWorse && covered <= TILED * area(frame);
        });
        if (isWorse || covered > TILED * area(frame))
            continue;
        for (const ChosenFrames::Entry other : shared) // what a pen drew inside
            chosen.erase(other);
        chosen.add(frame);
    }
    return chosen.all();
}

// Of the cells of a table: two or more of them often make a square.
std::optional<Place> usual_size(const std::vector<Frame> &frames)
{
    constexpr size_t FEW = 3;
    constexpr float MOST = 0.7f;
    for (const Frame &frame : frames) {
        const auto alike = std::count_if(frames.begin(), frames.end(),
                                         [&](const Frame &other) { return is_alike(other.outer, frame.outer); });
        if (frames.size() >= FEW && float(alike) >= MOST * float(frames.size()))
            return frame.outer;
    }
    return std::nullopt;
}

} // namespace

float slope_of(std::vector<Place> places)
{
    std::stable_sort(places.begin(), places.end(), [](const Place &a, const Place &b) { return a.left < b.left; });
    std::vector<float> slopes;
    for (size_t i = 0; i < places.size(); ++i) {
        const Place &a = places[i];
        for (size_t j = i + 1; j < places.size() && places[j].left < a.right() + 2 * a.width; ++j) {
            const Place &b = places[j];
            // The neighbour's middle must lie past the right edge, which passes over boxes above
            // and below. Likeness in width then keeps the divisor above zero. Tops at 100 and 102
            // with lefts 50 apart give 0.04; a rising line gives a negative slope.
            if (b.left + b.width / 2 > a.right() && 2 * std::abs(b.top - a.top) < a.height && is_alike(a, b)) {
                slopes.push_back(float(b.top - a.top) / float(b.left - a.left));
                break;
            }
        }
    }
    return median(std::move(slopes));
}

std::vector<std::vector<Frame>> find_frames(const Zone &zone, FrameShape wanted)
{
    std::vector<Candidate> frames = all_frames(zone);
    if (wanted == FrameShape::ANY)
        drop_written(frames, zone);
    std::vector<Frame> chosen = choose(zone, frames, [](const Frame &) { return 0; });
    // A second round over the same candidates, using what the first has shown. Two cells of 30 by
    // 60 side by side make a square of crookedness 0, against 2 for one cell; rank -1 puts cells
    // of the usual size before it.
    if (wanted == FrameShape::SQUARE)
        chosen = choose(zone, frames, [size = usual_size(chosen)](const Frame &frame) {
            return size && is_alike(frame.outer, *size) ? -1 : crookedness(frame);
        });
    return in_rows(std::move(chosen), [](const Frame &frame) { return frame.outer; });
}

} // namespace zones
