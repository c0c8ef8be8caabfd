// Where a page is mostly black: square cells, regions of neighbouring cells, and the rectangles in a region.
#pragma once

#include <cstdint>
#include <vector>

#include "IMG/pixel_rows.h"
#include "rects.h"

struct DarkRegion {
    RECT bounds{}; // in cells
    std::vector<POINT> cells{};
};

class DarkCells {
public:
    static constexpr int PER_INCH = 18;

    DarkCells(const BitmapView &page, int resolution);

    std::vector<DarkRegion> regions() const;
    // Bold white letters, and the white lines between the cells of a table's head, leave less than half of a cell black: such
    // cells are dark from now on where they lie between dark ones.
    void bridge_print();
    // Rows of them within some cells, in pixels.
    std::vector<RECT> dark_in(const RECT &area) const;
    RECT in_pixels(const RECT &cells) const
    {
        return {cells.left * size, cells.top * size, cells.right * size, cells.bottom * size};
    }

    const int size; // of a cell: whole bytes

private:
    const int columns_, rows_;
    std::vector<int> black_; // pixels of each cell
    std::vector<uint8_t> dark_;
};

// The largest rectangle of a region, then the largest of what is left of it, and so on; none is lower or narrower than
// `least` cells. The strokes of white letters do not interrupt them.
std::vector<RECT> rectangles_in(const DarkRegion &region, int least);

// The dark cells of a low row: the thick lines of its frame join them with the white ones between them.
std::vector<RECT> labels_in(const DarkRegion &row);
