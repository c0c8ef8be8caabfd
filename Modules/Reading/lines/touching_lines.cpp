// The tail of a letter that touches one of the next line makes one blob of both.
#include <algorithm>

#include "lines/growing_lines.h"

namespace reading {
namespace {

// The row between two lines where a blob that reaches over both is thinnest.
int thinnest_row(const Ink &ink, const Blob &blob, int from, int to)
{
    std::vector<int> widths(size_t(std::max(1, to - from)));
    for (const Run &run : ink.runs_of(blob))
        if (run.y >= from && run.y < from + int(widths.size()))
            widths[size_t(run.y - from)] += run.right - run.left;
    return from + int(std::min_element(widths.begin(), widths.end()) - widths.begin());
}

// A blob's runs lie in the order of their rows, so both parts are blobs again. Answers the new one, the lower part.
uint32_t split_blob(Ink &ink, uint32_t index, int row)
{
    const auto rebuild = [&](Blob &blob) {
        blob.box = {};
        blob.area = 0;
        for (const Run &run : ink.runs_of(blob)) {
            blob.box.add({run.left, run.y, run.right, run.y + 1});
            blob.area += run.right - run.left;
        }
    };
    Blob upper = ink.blobs[index], lower = upper;
    const auto runs = ink.runs_of(upper);
    upper.runCount =
        uint32_t(std::find_if(runs.begin(), runs.end(), [&](const Run &run) { return run.y >= row; }) - runs.begin());
    lower.firstRun += upper.runCount;
    lower.runCount -= upper.runCount;
    rebuild(upper);
    rebuild(lower);
    ink.blobs[index] = upper;
    ink.blobs.push_back(lower);
    return uint32_t(ink.blobs.size() - 1);
}

} // namespace

// Where a tail touches a letter of the next line, the blob is cut. A drop capital covers two lines as well, but the
// second one begins beside it.
void part_touching_lines(Ink &ink, int typical, std::vector<Growing> &lines)
{
    for (size_t home = 0; home < lines.size(); ++home)
        for (size_t i = 0; i < lines[home].blobs.size(); ++i) {
            const uint32_t index = lines[home].blobs[i];
            const Box box = ink.blobs[index].box;
            const int x = (box.left + box.right) / 2;
            if (box.height() < 2 * typical)
                continue;
            for (size_t other = 0; other < lines.size(); ++other) {
                const Growing &line = lines[other];
                if (other == home || x < line.course.front().x - typical / 2 ||
                    x > line.course.back().x + typical / 2 || line.match(box) < 0.8f || lines[home].match(box) < 0.8f)
                    continue;
                const auto &own = lines[home].at(x), &theirs = line.at(x);
                const bool above = own.top < theirs.top;
                const int row = thinnest_row(ink, ink.blobs[index], int(above ? own.bottom : theirs.bottom),
                                             int(above ? theirs.top : own.top));
                if (row <= box.top || row >= box.bottom)
                    continue;
                const uint32_t lower = split_blob(ink, index, row);
                lines[home].blobs[i] = above ? index : lower;
                lines[other].insert(ink, above ? lower : index);
                break;
            }
        }
}

} // namespace reading
