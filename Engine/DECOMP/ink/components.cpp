// Runs of neighbouring rows are joined into sets; a set is a component. Holes are found the same way: the component is
// seen as its own small page, and its white regions that do not reach the border are the holes.
#include <bit>
#include <cstring>

#include "DECOMP/ink/ink.h"
#include "bit_words.h"
#include "joined_numbers.h"

namespace decomp {

namespace {

void row_runs(const uint8_t *row, int width, int y, std::vector<Run> &runs)
{
    // Each word's changes are where a pixel differs from the one before it.
    int start = -1;
    uint64_t before = 0;
    for (int x = 0; x < width; x += 64) {
        uint64_t word = load_word(row + x / 8);
        if (width - x < 64)
            word &= first_bits(width - x);
        uint64_t changes = word ^ (word >> 1 | before << 63);
        before = word & 1;
        while (changes) {
            const int at = std::countl_zero(changes);
            changes &= ~(uint64_t(1) << (63 - at));
            if (start < 0) {
                start = x + at;
            } else {
                runs.push_back({y, start, x + at});
                start = -1;
            }
        }
    }
    if (start >= 0)
        runs.push_back({y, start, width});
}

// Joins runs that touch; reach is 1 when corners count.
JoinedNumbers join_runs(const std::vector<Run> &runs, int reach)
{
    JoinedNumbers sets(runs.size()); // the earliest run is the head
    size_t above = 0;                // first run of the row above that can touch
    for (size_t i = 0; i < runs.size(); ++i) {
        while (above < i && runs[above].y < runs[i].y - 1)
            ++above;
        while (above < i && runs[above].y == runs[i].y - 1 && runs[above].end + reach <= runs[i].start)
            ++above;
        for (size_t k = above; k < i && runs[k].y == runs[i].y - 1 && runs[k].start < runs[i].end + reach; ++k)
            sets.join(uint32_t(k), uint32_t(i));
    }
    return sets;
}

RECT rect_of(const Run &run) { return {run.start, run.y, run.end, run.y + 1}; }

// A record for each component, to which `add` gives its runs.
template <class Record, class Add>
std::vector<Record> collect(const ReducedBitmap &bitmap, Add add)
{
    std::vector<Run> runs;
    for (int y = 0; y < bitmap.height(); ++y)
        row_runs(bitmap.row(y), bitmap.width(), y, runs);
    JoinedNumbers sets = join_runs(runs, 1);
    std::vector<Record> found;
    std::vector<int> number(runs.size());
    for (size_t i = 0; i < runs.size(); ++i) {
        const size_t head = sets.find(uint32_t(i));
        if (head == i) {
            number[i] = int(found.size());
            found.emplace_back();
        }
        add(found[size_t(number[head])], runs[i]);
    }
    return found;
}

} // namespace

std::vector<Component> FindComponents(const ReducedBitmap &bitmap)
{
    return collect<Component>(bitmap, [](Component &component, const Run &run) {
        component.box = Hull(component.box, rect_of(run));
        component.ink += run.end - run.start;
        component.runs.push_back(run);
    });
}

std::vector<RECT> FindComponentBoxes(const ReducedBitmap &bitmap)
{
    return collect<RECT>(bitmap, [](RECT &box, const Run &run) { box = Hull(box, rect_of(run)); });
}

std::vector<Hole> FindHoles(const Component &component, const ReducedBitmap &page)
{
    // White runs between the component's own, row by row; what is left and right of them is outside.
    const RECT &box = component.box;
    std::vector<Run> white;
    std::vector<bool> open;
    size_t next = 0;
    for (int y = box.top; y < box.bottom; ++y) {
        int x = box.left;
        for (; next < component.runs.size() && component.runs[next].y == y; ++next) {
            const Run &run = component.runs[next];
            if (run.start > x) {
                white.push_back({y, x, run.start});
                open.push_back(x == box.left || y == box.top || y == box.bottom - 1);
            }
            x = run.end;
        }
        if (x < box.right) {
            white.push_back({y, x, box.right});
            open.push_back(true);
        }
    }
    JoinedNumbers sets = join_runs(white, 0);
    std::vector<bool> outside(white.size());
    for (size_t i = 0; i < white.size(); ++i)
        if (open[i])
            outside[size_t(sets.find(int(i)))] = true;

    std::vector<Hole> holes;
    std::vector<int> number(white.size());
    for (size_t i = 0; i < white.size(); ++i) {
        const size_t head = sets.find(uint32_t(i));
        if (outside[head])
            continue;
        if (head == i) {
            number[i] = int(holes.size());
            holes.push_back({rect_of(white[i]), 0, 0, {}});
        }
        Hole &hole = holes[size_t(number[head])];
        hole.box = Bounds(hole.box, rect_of(white[i]));
        hole.area += white[i].end - white[i].start;
        hole.ink += CountInk(page, rect_of(white[i]));
        hole.runs.push_back(white[i]);
    }
    return holes;
}

void Erase(ReducedBitmap &bitmap, const std::vector<Run> &runs)
{
    for (const Run &run : runs)
        ClearRect(bitmap, rect_of(run));
}

} // namespace decomp
