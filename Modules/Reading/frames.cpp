// A frame has ink along all four edges of its blob and is thin. A letter lacks that on one side at least; one that comes close
// has nothing inside.
#include "frames.h"

#include <algorithm>

#include "lines.h"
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

} // namespace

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
