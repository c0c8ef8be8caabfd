// Runs are found word by word and joined to those of the line above (also over corners) by union-find.
#include "lines/ink.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <iterator>

#include "bit_words.h"
#include "joined_numbers.h"
#include "medians.h"

namespace reading {

void Box::add(const Box &other)
{
    if (other.empty())
        return;
    if (empty()) {
        *this = other;
        return;
    }
    left = std::min(left, other.left);
    top = std::min(top, other.top);
    right = std::max(right, other.right);
    bottom = std::max(bottom, other.bottom);
}

Box common(const Box &a, const Box &b)
{
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

int overlap(int start1, int end1, int start2, int end2) { return std::min(end1, end2) - std::max(start1, start2); }

bool are_as_large(const Box &a, const Box &b)
{
    return std::abs(a.top - b.top) <= 1 && std::abs(a.bottom - b.bottom) <= 1 && std::abs(a.width() - b.width()) <= 1;
}

Bitmap::Bitmap(int width, int height)
    : width_(width), height_(height), stride_((width + 63) / 64), words_(size_t(stride_) * height)
{
}

Bitmap::Bitmap(int width, int height, const uint8_t *lines, int64_t bytesPerLine) : Bitmap(width, height)
{
    const size_t bytes = (width + 7) / 8;
    const uint64_t lastWord = width % 64 ? first_bits(width % 64) : ~uint64_t{0};
    for (int y = 0; y < height; ++y) {
        uint64_t *to = line(y);
        std::memcpy(to, lines + y * bytesPerLine, bytes);
        for (int i = 0; i < stride_; ++i)
            to[i] = first_bit_highest(to[i]);
        to[stride_ - 1] &= lastWord;
    }
}

namespace {

// Position of the next black (or white) pixel in [x, end), or end.
int next_pixel(const uint64_t *line, int x, int end, uint64_t flip)
{
    while (x < end) {
        const uint64_t word = (line[x / 64] ^ flip) << (x % 64);
        if (word)
            return std::min(end, x + std::countl_zero(word));
        x = (x / 64 + 1) * 64;
    }
    return end;
}

// Joins the runs [above, current) with the runs [current, end) of the next line.
void join_lines(const std::vector<Run> &runs, JoinedNumbers &groups, size_t above, size_t current, size_t end)
{
    size_t up = above;
    for (size_t i = current; i < end; ++i) {
        while (up < current && runs[up].right < runs[i].left)
            ++up;
        for (size_t j = up; j < current && runs[j].left <= runs[i].right; ++j)
            groups.join(uint32_t(i), uint32_t(j));
    }
}

Ink sort_by_blob(const std::vector<Run> &runs, JoinedNumbers &groups)
{
    Ink ink;
    std::vector<uint32_t> blobOf(runs.size());
    for (size_t i = 0; i < runs.size(); ++i) {
        const uint32_t root = groups.find(uint32_t(i));
        if (root == i) {
            blobOf[i] = uint32_t(ink.blobs.size());
            ink.blobs.push_back({{runs[i].left, runs[i].y, runs[i].right, runs[i].y + 1}, 0, 0, 0});
        } else {
            blobOf[i] = blobOf[root];
        }
        Blob &blob = ink.blobs[blobOf[i]];
        blob.box.add({runs[i].left, runs[i].y, runs[i].right, runs[i].y + 1});
        blob.area += runs[i].right - runs[i].left;
        ++blob.runCount;
    }
    uint32_t start = 0;
    for (Blob &blob : ink.blobs) {
        blob.firstRun = start;
        start += blob.runCount;
    }
    ink.runs.resize(runs.size());
    std::vector<uint32_t> next(ink.blobs.size());
    for (size_t i = 0; i < runs.size(); ++i)
        ink.runs[ink.blobs[blobOf[i]].firstRun + next[blobOf[i]]++] = runs[i];
    return ink;
}

// Runs line by line, from left to right.
Ink join_runs(const std::vector<Run> &runs)
{
    JoinedNumbers groups;
    size_t above = 0, current = 0;
    for (size_t i = 0; i < runs.size(); ++i) {
        groups.add();
        if (i + 1 < runs.size() && runs[i + 1].y == runs[i].y)
            continue;
        const bool follows = current > 0 && runs[current].y == runs[above].y + 1;
        join_lines(runs, groups, follows ? above : current, current, i + 1);
        above = current;
        current = i + 1;
    }
    return sort_by_blob(runs, groups);
}

} // namespace

Ink find_ink(const Bitmap &page, const Box &wanted)
{
    const Box area = common(wanted, {0, 0, page.width(), page.height()});
    std::vector<Run> runs;
    for (int y = area.top; y < area.bottom; ++y) {
        const uint64_t *line = page.line(y);
        for (int x = next_pixel(line, area.left, area.right, 0); x < area.right;) {
            const int end = next_pixel(line, x, area.right, ~uint64_t{0});
            runs.push_back({y, x, end});
            x = next_pixel(line, end, area.right, 0);
        }
    }
    return join_runs(runs);
}

void add_blobs(Ink &ink, std::vector<Run> runs)
{
    std::ranges::sort(runs, comes_before);
    Ink added = join_runs(runs);
    for (Blob &blob : added.blobs) {
        blob.firstRun += uint32_t(ink.runs.size());
        ink.blobs.push_back(blob);
    }
    ink.runs.insert(ink.runs.end(), added.runs.begin(), added.runs.end());
}

void drop_blobs(Ink &ink, const std::vector<bool> &gone)
{
    std::vector<Blob> others;
    for (size_t i = 0; i < ink.blobs.size(); ++i)
        if (!gone[i])
            others.push_back(ink.blobs[i]);
    ink.blobs = std::move(others);
}

int median_height(const Ink &ink, std::span<const uint32_t> blobs)
{
    std::vector<int> heights;
    for (uint32_t blob : blobs)
        heights.push_back(ink.blobs[blob].box.height());
    return median(std::move(heights));
}

} // namespace reading
