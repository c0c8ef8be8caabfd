// A shape is cut into sections where its strokes branch. At the top and bottom of a section every stroke leaves the marks
// of its two edges. Strokes that run straight through give pairs of one kind, those that move aside give others.

#include <array>
#include <cmath>

#include "ImgProc/print/dot_marks.h"
#include "qvkit/kernels.h"

namespace {

// Walks a shape line by line and counts how its strokes branch. Each line is read as runs, and
// comparing it with the line above opens a section where the runs multiply and closes it where
// they merge, vanish or the shape ends. The edges on the first and last line of a section go into
// one small table, from which paired and single are counted. Only the current and the previous
// line are held, and opened is below zero while no section is open.
constexpr int32_t MOST_RUNS = 32;
constexpr int MOST_MARKS = 128; // two for each column

struct Runs {
    std::array<RUN, MOST_RUNS + 1> run;
    int count = 0;

    void read(const uint8_t *line, const RECT &box)
    {
        count = std::max(GetRuns(line, run.data(), MOST_RUNS + 1, box.left, box.right), 0); // too many: none
    }
    const RUN &first() const { return run[0]; }
    const RUN &last() const { return run[size_t(count - 1)]; }
};

// True when line has three or more runs where other has one or two and the outer runs carry over;
// a single run in other may match either side. Against a blank other, one run is enough. With
// tolerance 5, runs 10..20 and 12..24 agree, but 10..20 and 15..20 do not.
bool branches_from(const Runs &line, const Runs &other, int tolerance)
{
    if (other.count == 0)
        return line.count > 0;
    if (line.count < 3 || other.count > 2)
        return false;
    const auto agree = [&](const RUN &a, const RUN &b) {
        return std::abs(a.start - b.start) < tolerance && std::abs(a.end - b.end) < tolerance;
    };
    if (other.count == 1)
        return agree(line.first(), other.first()) || agree(line.last(), other.first());
    return agree(line.first(), other.first()) && agree(line.last(), other.last());
}

// Whether a single run lies above (below) the white between two.
bool parts(const Runs &one, const Runs &two)
{
    if (one.count != 1 || two.count != 2)
        return false;
    const int middle = one.first().start + (one.first().end - one.first().start) / 2;
    return two.first().end < middle && middle < two.last().start;
}

class Section {
public:
    void mark(const Runs &runs, int left, bool bottom)
    {
        for (int i = 0; i < runs.count; ++i) {
            const RUN &run = runs.run[size_t(i)];
            if (run.end - left >= MOST_MARKS)
                continue;
            set(run.start - left, bottom, bottom ? 1 : -1);
            set(run.end - left, bottom, bottom ? -1 : 1);
        }
    }

    void count_marks(DotCounts &counts) const
    {
        std::vector<int> mark{}, place{};
        for (int i = 0; i < MOST_MARKS; ++i) {
            if (marks_[size_t(i)]) {
                mark.push_back(marks_[size_t(i)]);
                place.push_back(i);
            }
        }
        const int n = int(mark.size());
        int pairs = 0, i = 0;
        // A straight stroke from column 10 to 14 gives -1, 1, 1, -1: one pair, and 1 / 2 adds
        // nothing. Two such strokes give eight marks with three pairs, so paired grows by 1 and
        // single by (4 - 3) / 2, which is 0.
        while (i < n && i < MOST_MARKS - 1) {
            const bool pair = i + 1 < n && mark[size_t(i)] == mark[size_t(i + 1)];
            pairs += pair;
            i += pair && !is_straight_stroke(mark, place, i) ? 2 : 1;
        }
        counts.paired += pairs / 2;
        counts.single += (i / 2 - pairs) / 2;
    }

private:
    void set(int column, bool bottom, int value)
    {
        // Top and bottom marks of a column lie side by side: column 10 has places 20 and 21.
        // Columns from 64 on leave no mark.
        const int i = 2 * column + bottom;
        if (i < MOST_MARKS)
            marks_[size_t(i)] = int8_t(value);
    }

    static bool is_straight_stroke(const std::vector<int> &mark, const std::vector<int> &place, int at)
    {
        const size_t i = size_t(at);
        return i >= 2 && i + 2 < mark.size() && mark[i - 1] == -1 && mark[i] == 1 && mark[i + 2] == -1 &&
               place[i] - place[i - 1] == 1 && place[i + 2] - place[i + 1] == 1;
    }

    std::array<int8_t, MOST_MARKS> marks_{};
};

} // namespace

void count_branches(const BitmapView &pixels, const RECT &box, const DotSizes &sizes, DotCounts &counts,
                    DotCounts &smallShapes)
{
    const int height = box.bottom - box.top, tolerance = sizes.xres / 60;
    const bool small = box.right - box.left < 3 * sizes.dotWidth && height < sizes.dotHeight;
    Runs before, now;
    Section section;
    int opened = -1;
    bool followed = true; // until a section becomes too long
    for (int y = 0; y < height; ++y, std::swap(before, now)) {
        now.read(pixels.line(box.top + y), box);
        if (height > 2 && ((y == 1 && parts(before, now)) || (y == height - 1 && parts(now, before))))
            ++counts.splitEnds;
        // The loop still runs on, because a split end at the last line remains to be tested.
        if (!followed)
            continue;
        if (opened < 0) {
            if (!branches_from(now, before, tolerance))
                continue;
            opened = y;
            section = {};
            section.mark(now, box.left, false);
        }
        // At xres 300 this gives up on the eighth line after the opening, and no later section of
        // the shape is measured.
        if (40 * (y - opened) >= sizes.xres) {
            followed = false;
            continue;
        }
        const bool last = y == height - 1;
        if (!last && !branches_from(before, now, tolerance))
            continue;
        // The closing line already holds the merged runs, so the bottom marks come from the line
        // before it, except at the end of the shape.
        section.mark(last ? now : before, box.left, true);
        section.count_marks(small ? smallShapes : counts);
        opened = -1;
    }
}
