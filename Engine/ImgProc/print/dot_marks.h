// What a zone shows of single dots: their number, how they stand in rows and columns, and how the strokes of larger shapes
// branch and end.
#pragma once

#include <algorithm>
#include <vector>

#include "IMG/pixel_rows.h"
#include "img.h"

// Sizes that follow from the resolution of a page.
struct DotSizes {
    explicit DotSizes(SIZE resolution)
        : xres(resolution.cx), yres(resolution.cy), speck(std::max(xres / 100, yres / 100)), dotWidth(2 * (xres / 60)),
          dotHeight(2 * (yres / 60))
    {
    }
    bool is_dot(const RECT &box) const { return box.right - box.left < dotWidth && box.bottom - box.top < dotHeight; }

    int xres, yres, speck, dotWidth, dotHeight;
};

struct DotCounts {
    int shapes = 0; // what is measured
    int others = 0; // what is too small or too large for that
    int dots = 0;
    int splitEnds = 0;          // strokes that part in two at their top or bottom
    int paired = 0, single = 0; // edges of strokes between two branchings
    int regular = 0, wide = 0;  // dots, and wider shapes, in even rows and columns
};

constexpr int MOST_DOT_SHAPES = 512;

class DotZone {
public:
    DotZone(CImage &zone, const DotSizes &sizes) : zone_(zone), sizes_(sizes) {}

    // Adds to the counts and to the histogram of heights; answers how many shapes of the zone are to be counted.
    int measure(DotCounts &counts, std::vector<int32_t> &heights);
    // Whether the dots gather to shapes as large as letters: they neither lie alone nor fill a picture.
    bool has_letters_of_dots() const;

private:
    static int32_t component(const RECT *box, int32_t x, int32_t y, void *user);
    bool sort(const RECT &box);

    CImage &zone_;
    const DotSizes &sizes_;
    int room_ = 0;
    DotCounts *counts_ = nullptr;
    std::vector<int32_t> *heights_ = nullptr;
    std::vector<RECT> shapes_, squares_, specks_;
};

// Adds the dots of even rows and columns. The shapes come by top edge, then left edge.
void count_dot_rows(const std::vector<RECT> &shapes, const std::vector<RECT> &squares, const DotSizes &sizes, SIZE zone,
                    DotCounts &counts);
void count_dot_columns(const std::vector<RECT> &shapes, const DotSizes &sizes, SIZE zone, DotCounts &counts);

// How the strokes of a shape branch and end. The marks of small shapes go to a record of their own.
void count_branches(const BitmapView &pixels, const RECT &box, const DotSizes &sizes, DotCounts &counts,
                    DotCounts &smallShapes);
