// A frame has ink along all four edges of its blob and is thin. A letter lacks that on one side at least; one that comes close
// has nothing inside.
#include <algorithm>
#include <cmath>

#include "around_text/around_text.h"
#include "dashed_sides.h"
#include "lines/lines.h"
#include "medians.h"

namespace reading {
namespace {

struct Frame {
    Box box;
    int level, upright; // pixels of its strokes
};

bool is_long(const Box &box) { return box.width() >= 2 * box.height(); }

int thickness(std::vector<int> widths) { return widths.empty() ? 0 : value_at(widths, widths.size() / 4); }

// Of the columns, how many have ink within reach of an edge.
int covered(std::span<const Run> runs, const Box &box, int first, int last)
{
    std::vector<bool> columns(size_t(box.width()));
    for (const Run &run : runs)
        if (run.y >= first && run.y < last)
            std::fill(columns.begin() + run.left - box.left, columns.begin() + run.right - box.left, true);
    return int(std::ranges::count(columns, true));
}

// The frame that a blob is or holds; its box is empty when there is none.
Frame find_frame(const Ink &ink, const Blob &blob)
{
    constexpr int NEAR = 10, THIN = 6; // parts of the height
    constexpr float STRAIGHT = 0.95f, ROUNDED = 0.6f;
    const Box &box = blob.box;
    const int height = box.height(), width = box.width(), near = std::max(2, height / NEAR);
    const std::span<const Run> runs = ink.runs_of(blob);
    std::vector<int> lefts(size_t(height), 0), rights = lefts; // how far the strokes reach that lie at the edges
    for (const Run &run : runs) {
        if (run.left - box.left <= near)
            lefts[size_t(run.y - box.top)] = std::max(lefts[size_t(run.y - box.top)], run.right - box.left);
        if (box.right - run.right <= near)
            rights[size_t(run.y - box.top)] = std::max(rights[size_t(run.y - box.top)], box.right - run.left);
    }
    const float least = (is_long(box) ? ROUNDED : STRAIGHT) * float(height);
    std::erase(lefts, 0);
    std::erase(rights, 0);
    const int corners = is_long(box) ? height / 2 : width / 20;
    if (float(std::min(lefts.size(), rights.size())) < least ||
        covered(runs, box, box.top, box.top + near) < width - corners ||
        covered(runs, box, box.bottom - near, box.bottom) < width - corners)
        return {};
    const int upright = std::max(thickness(lefts), thickness(rights));
    return THIN * upright > height ? Frame{} : Frame{box, near, upright};
}

// Whether a letter stands inside, clear of the frame's top or foot: the strokes of III reach from serif to serif. The two rows
// of figures that stand for a missing letter are smaller.
bool holds_letters(const Ink &ink, const Frame &frame)
{
    constexpr float HIGH = 0.5f, HIGH_IN_WORDS = 0.4f; // of the frame, which goes round descenders, too
    const Box inside{frame.box.left + frame.upright, frame.box.top + frame.level, frame.box.right - frame.upright,
                     frame.box.bottom - frame.level};
    const float least = (is_long(frame.box) ? HIGH_IN_WORDS : HIGH) * float(frame.box.height());
    return std::ranges::any_of(ink.blobs, [&](const Blob &blob) {
        if (common(blob.box, inside).empty())
            return false;
        Box held;
        for (const Run &run : ink.runs_of(blob))
            held.add(common({run.left, run.y, run.right, run.y + 1}, inside));
        return float(held.height()) > least && (held.top > inside.top || held.bottom < inside.bottom);
    });
}

// The circle around the number of a step. That of a copyright sign is no higher than a capital.
bool is_circle(const Ink &ink, const Blob &blob, int typical)
{
    constexpr float LOWEST = 1.8f, HIGHEST = 6; // times the height of most letters
    constexpr int ROUND = 12, THIN = 6;         // parts of the diameter
    constexpr int MOST_INK = 55;                // hundredths of its box
    const Box &box = blob.box;
    const int size = std::max(box.width(), box.height());
    if (float(size) < LOWEST * float(typical) || float(size) > HIGHEST * float(typical) ||
        ROUND * std::abs(box.width() - box.height()) > size || 100 * blob.area > MOST_INK * size * size)
        return false;
    const float outer = float(size) / 2, inner = outer - float(size) / THIN;
    const auto isOnCircle = [&](int x, int y) {
        const float away = std::hypot(float(x) + 0.5f - float(box.left + box.right) / 2,
                                      float(y) + 0.5f - float(box.top + box.bottom) / 2);
        return away >= inner;
    };
    int rows = 0, last = -1;
    for (const Run &run : ink.runs_of(blob)) {
        if (!isOnCircle(run.left, run.y) || !isOnCircle(run.right - 1, run.y))
            return false;
        rows += run.y != last;
        last = run.y;
    }
    return rows == box.height();
}

bool holds_number(const Ink &ink, const Box &circle)
{
    constexpr int RIM = 6, LEAST = 5; // parts of the diameter: clear of it, and the height of a figure
    const int rim = circle.height() / RIM;
    const Box inside{circle.left + rim, circle.top + rim, circle.right - rim, circle.bottom - rim};
    return std::ranges::any_of(ink.blobs, [&](const Blob &blob) {
        return LEAST * blob.box.height() > circle.height() && common(blob.box, inside) == blob.box;
    });
}

// What a blob holds beside its frame, which may slant a little.
void add_held(const Ink &ink, const Blob &blob, const Frame &frame, std::vector<Run> &runs)
{
    const Box &box = frame.box;
    for (Run run : ink.runs_of(blob)) {
        if (run.y < box.top + frame.level || run.y >= box.bottom - frame.level)
            continue;
        if (run.left - box.left <= frame.level)
            run.left += frame.upright + 1;
        if (box.right - run.right <= frame.level)
            run.right -= frame.upright + 1;
        if (run.left < run.right)
            runs.push_back(run);
    }
}

// There may be more dashes than letters.
float height_of_letters(const Ink &ink)
{
    Ink letters;
    std::ranges::copy_if(ink.blobs, std::back_inserter(letters.blobs), [](const Blob &blob) {
        const auto [least, most] = std::minmax({blob.box.width(), blob.box.height()});
        return 2 * least > most;
    });
    return float(typical_height(letters));
}

} // namespace

std::vector<Box> take_out_dashed_sides(Ink &ink)
{
    constexpr float HIGH = 0.7f, WIDE = 0.35f; // of a letter's height, at most
    constexpr int LEAST_HEIGHT = 3;            // of a side, in heights of a letter
    constexpr size_t FEWEST = 8;               // dashes
    constexpr float DOTS_APART = 0.4f;         // of a letter's height: commas below each other are farther
    const float typical = height_of_letters(ink);
    DashedSides<Box> sides(DOTS_APART * typical);
    for (uint32_t i = 0; i < ink.blobs.size(); ++i) { // they come from top to bottom
        const Box &box = ink.blobs[i].box;
        if (float(box.height()) <= HIGH * typical && float(box.width()) <= WIDE * typical)
            sides.add(i, box);
    }
    std::vector<bool> isDash(ink.blobs.size());
    std::vector<Box> dashes;
    for (const DashedSides<Box>::Side &side : sides.all())
        if (side.dashes.size() >= FEWEST && float(side.length()) >= LEAST_HEIGHT * typical)
            for (const uint32_t dash : side.dashes) {
                isDash[dash] = true;
                dashes.push_back(ink.blobs[dash].box);
            }
    drop_blobs(ink, isDash);
    return dashes;
}

std::vector<Box> take_out_frames(Ink &ink)
{
    constexpr int SMALLEST = 18;                // pixels; smaller letters look like frames
    constexpr float LOWEST = 1.1f, HIGHEST = 3; // times the height of most letters
    const int typical = typical_height(ink);
    const int least = std::max(SMALLEST, int(LOWEST * float(typical))), most = int(HIGHEST * float(typical));
    std::vector<Box> strokes;
    std::vector<Run> held;
    std::vector<Blob> others;
    for (const Blob &blob : ink.blobs) {
        const Box &box = blob.box;
        if (is_circle(ink, blob, typical) && holds_number(ink, box)) {
            for (const Run &run : ink.runs_of(blob))
                strokes.push_back({run.left, run.y, run.right, run.y + 1});
            continue;
        }
        const bool mayBe = box.height() >= least && box.height() <= most && 3 * box.width() >= 2 * box.height();
        const Frame frame = mayBe ? find_frame(ink, blob) : Frame{};
        if (frame.box.empty() || !holds_letters(ink, frame)) {
            others.push_back(blob);
            continue;
        }
        add_held(ink, blob, frame, held);
        strokes.insert(strokes.end(), {{box.left, box.top, box.right, box.top + frame.level},
                                       {box.left, box.bottom - frame.level, box.right, box.bottom},
                                       {box.left, box.top, box.left + frame.upright, box.bottom},
                                       {box.right - frame.upright, box.top, box.right, box.bottom}});
    }
    ink.blobs = std::move(others);
    if (!held.empty())
        add_blobs(ink, std::move(held));
    return strokes;
}

} // namespace reading
