/*
 * Turns recognised letters into runs and the runs into text lines. cut_runs() splits the letters
 * at end marks and has measure_run() reduce each piece to its edges, a size and a baseline at
 * either end. build_lines() sorts the runs by baseline and joins each to the current line or
 * starts a new one. Lines hold indices into the sorted runs, so the two belong together.
 */
#include "Letters/zones/text_runs.h"

#include <algorithm>
#include <cstdlib>

#include "Ground/stop_point.h"

namespace letters {

namespace {

constexpr int SIZES_PER_INCH = 100; // of 72 points: a letter's body without the room above and below it

bool is_dash(uint16_t code) { return code == 0x202D || code == 0x482D || code == 0x4D2D; }
bool is_quote(uint16_t code) { return code == 0x2027 || code == 0x2060 || code == 0x2022; }

// The median: 3, 9 and 5 give 5.
int middle(int a, int b, int c) { return std::max(std::min(a, b), std::min(std::max(a, b), c)); }

// What the boxes of a run tell where no letter knows its size.
int size_of_boxes(const LETTER *letters, int first, int count, int width)
{
    // The mean of average letter width and total height: 10 letters over 200 pixels, 30 high, give
    // (20 + 30) / 2 = 25. The count must not be 0.
    int top = letters[first].top, bottom = top;
    for (int i = first; i < first + count; ++i) {
        top = std::min<int>(top, letters[i].top);
        bottom = std::max(bottom, letters[i].top + letters[i].height);
    }
    return (width / count + bottom - top) / 2;
}

constexpr int SLACK = 3; // pixels by which neighbours on a line may overlap

bool same_baseline(int a, int b, const TextRun &x, const TextRun &y)
{
    // Apart by at most two thirds of the smaller size: for sizes 30 and 40, 20 pixels pass (20 +
    // 10) and 21 do not (21 + 10).
    const int apart = std::abs(a - b);
    return apart + apart / 2 <= std::min(x.size, y.size);
}

// Puts a run into its place on the line. False when it does not continue the line there.
bool join(RunLine &line, const std::vector<TextRun> &runs, int added)
{
    const TextRun &run = runs[size_t(added)];
    // The first run that starts right of the added one; the new run goes before it.
    const auto behind =
        std::find_if(line.begin(), line.end(), [&](int i) { return runs[size_t(i)].left + SLACK >= run.right; });
    if (behind != line.begin()) {
        const TextRun &before = runs[size_t(behind[-1])];
        // Only the ends that face each other are compared, so a slanted line can still be joined.
        if (before.right > run.left + SLACK || !same_baseline(run.firstBase, before.lastBase, run, before))
            return false;
    }
    if (behind != line.end() &&
        !same_baseline(run.lastBase, runs[size_t(*behind)].firstBase, run, runs[size_t(*behind)]))
        return false;
    line.insert(behind, added);
    return true;
}

} // namespace

TextRun measure_run(const LETTER *letters, int first, int count, int yres, Baseline baseline)
{
    TextRun run{first, count, letters[first].left, 0, 0, 0, 0};
    for (int i = first; i < first + count; ++i) {
        run.left = std::min<int>(run.left, letters[i].left);
        run.right = std::max(run.right, letters[i].left + letters[i].width);
    }
    const int fallback = size_of_boxes(letters, first, count, run.right - run.left);
    const auto size = [&](int i) {
        // 10 points at 300 pixels per inch make 30 pixels.
        return known_size(letters[i].size) ? letters[i].size * yres / SIZES_PER_INCH : fallback;
    };
    const auto base = [&](int i) {
        const LETTER &letter = letters[i];
        if (baseline == Baseline::OF_ENGINE)
            return letter.top + letter.baseline;
        // The box of a dash or quote ends above the baseline, so the baseline is reckoned down
        // from its top.
        if (is_dash(letter.code))
            return letter.top + size(i) / 3;
        return is_quote(letter.code) ? letter.top + size(i) : letter.top + letter.height - 1;
    };
    const int last = first + count - 1;
    if (count < 3) {
        run.firstBase = run.lastBase = (base(first) + base(last)) / 2;
        run.size = (size(first) + size(last)) / 2;
    } else {
        // The median of three letters at each end keeps one odd letter, such as one with a
        // descender, from moving the baseline.
        run.firstBase = middle(base(first), base(first + 1), base(first + 2));
        run.lastBase = middle(base(last), base(last - 1), base(last - 2));
        run.size = middle(size(first), size((first + last) / 2), size(last));
    }
    return run;
}

std::vector<TextRun> cut_runs(const LETTER *letters, int count, uint8_t ends, int yres, Baseline baseline)
{
    std::vector<TextRun> runs;
    // The last letter closes a run even without a mark.
    for (int i = 0, first = 0; i < count; ++i)
        if (i + 1 == count || letters[i].ends & ends) {
            runs.push_back(measure_run(letters, first, i + 1 - first, yres, baseline));
            first = i + 1;
        }
    return runs;
}

std::vector<RunLine> build_lines(std::vector<TextRun> &runs)
{
    std::stable_sort(runs.begin(), runs.end(), [](const TextRun &a, const TextRun &b) {
        return a.bases() != b.bases() ? a.bases() < b.bases() : a.left < b.left;
    });
    std::vector<RunLine> lines;
    for (int i = 0; i < int(runs.size()); ++i) {
        stop_point();
        // Sorting makes it enough to try the latest line. Each line starts with one run, so none
        // is empty.
        if (lines.empty() || !join(lines.back(), runs, i))
            lines.push_back({i});
    }
    return lines;
}

} // namespace letters
