// Black pixels as runs and blobs.
//
// A Bitmap is a copy of the page's pixels. find_ink() gives the blobs of an area: connected black pixels,
// each with its box and its runs, in the order of their first pixels. Runs can be drawn into another
// picture, so that a blob goes with its text line and not with a rectangle that its neighbours reach into.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace reading {

struct Box {
    int left = 0, top = 0, right = 0, bottom = 0; // right and bottom are outside

    int width() const { return right - left; }
    int height() const { return bottom - top; }
    bool empty() const { return right <= left || bottom <= top; }
    void add(const Box &other);
    bool operator==(const Box &) const = default;
};

Box common(const Box &a, const Box &b);
// Pixels that two ranges share; negative: the gap between them.
int overlap(int start1, int end1, int start2, int end2);
// And at the same height, as two ones of a number.
bool are_as_large(const Box &a, const Box &b);

// One bit for each pixel, 1 is black, the leftmost pixel in the highest bit of a 64-bit word.
class Bitmap {
public:
    Bitmap() = default;
    Bitmap(int width, int height);
    // Copies lines of bytes whose leftmost pixel is the highest bit.
    Bitmap(int width, int height, const uint8_t *lines, int64_t bytesPerLine);

    int width() const { return width_; }
    int height() const { return height_; }
    const uint64_t *line(int y) const { return words_.data() + size_t(y) * stride_; }
    uint64_t *line(int y) { return words_.data() + size_t(y) * stride_; }
    bool is_black(int x, int y) const { return line(y)[x / 64] >> (63 - x % 64) & 1; }
    bool operator==(const Bitmap &) const = default;

private:
    int width_ = 0, height_ = 0, stride_ = 0;
    std::vector<uint64_t> words_;
};

struct Run {
    int y, left, right;
};
// Row by row, from left to right.
inline bool comes_before(const Run &a, const Run &b) { return a.y != b.y ? a.y < b.y : a.left < b.left; }

struct Blob {
    Box box;
    int area;
    uint32_t firstRun, runCount;

    // Letters are drawn with strokes; dots, dashes and screens are full.
    bool has_strokes() const { return 4 * area < 3 * box.width() * box.height(); }
    // A dash, whose ends and edges may be soft.
    bool is_flat_bar() const { return box.width() >= 2 * box.height() && 2 * area > box.width() * box.height(); }
    // A frame, a piece of it, or what was drawn with a pen: an eighth of its box at most is ink.
    bool is_sparse() const { return area * 8LL < int64_t(box.width()) * box.height(); }
};

struct Ink {
    std::vector<Run> runs; // blob by blob, from top to bottom
    std::vector<Blob> blobs;

    std::span<const Run> runs_of(const Blob &blob) const { return {runs.data() + blob.firstRun, blob.runCount}; }
};

Ink find_ink(const Bitmap &page, const Box &area);

// Joins runs into blobs of their own.
void add_blobs(Ink &ink, std::vector<Run> runs);

// `gone`: whether each of them goes.
void drop_blobs(Ink &ink, const std::vector<bool> &gone);

int median_height(const Ink &ink, std::span<const uint32_t> blobs);

} // namespace reading
