// Black and white for photographed pages: cells with thresholds of their own, and a smooth map between them.
//
//   GreyLines page(image);                       // any depth but 1, line by line in grey
//   CameraCells cells = rate_camera_cells(page, padding, brightness);
//   binarise(page, cells, doubled, out);
//
// A cell is 32 pixels wide and high. Its threshold comes from the darkest pixels in it; where a cell has no contrast, it
// takes what neighbours on the same paper found. Within a cell the threshold follows the light of the paper.
#pragma once

#include <vector>

#include "IMG/image_calls.h"
#include "imgproc.h"

class GreyLines {
public:
    explicit GreyLines(CImage &image); // 775 for a depth without grey values
    int width() const { return pixels_.width; }
    int height() const { return pixels_.height; }
    // Of the image itself, or valid until the next call.
    const uint8_t *line(int y);

private:
    LockedPixels pixels_;
    int depth_;
    std::vector<uint8_t> table_, line_;
};

// A value for every 4 by 4 pixels of a page.
struct GreyMap {
    static constexpr int REDUCTION = 4;

    GreyMap(int pageWidth, int pageHeight, uint8_t value)
        : width((pageWidth + REDUCTION - 1) / REDUCTION), height((pageHeight + REDUCTION - 1) / REDUCTION),
          values(size_t(width) * size_t(height), value)
    {
    }
    uint8_t *line(int y) { return &values[size_t(y) * size_t(width)]; }
    const uint8_t *line(int y) const { return &values[size_t(y) * size_t(width)]; }

    int width, height;
    std::vector<uint8_t> values;
};

// The paper that a cell lies on.
struct CellPaper {
    uint8_t light;       // its mean
    bool even;           // no edge of a shadow or of something dark
    bool known = false;  // it is paper indeed
    uint8_t darkest = 0; // less light is no paper
};

constexpr uint8_t CELL_LOW_CONTRAST = 1; // in the flags of a cell

// Grey between two letters, from the one above to the one below.
struct Bridge {
    RECT place;
    uint8_t threshold; // that breaks it
};

struct CameraCells {
    static constexpr int SIDE = 32; // pixels
    int across = 0, down = 0;
    std::vector<CELLTHR> cells;
    std::vector<CellPaper> paper; // of every cell
    std::vector<Bridge> bridges;
    GreyMap light{0, 0, 0}; // the page without its print

    CELLTHR &at(int column, int row) { return cells[size_t(row) * across + column]; }
    CELLTHR &holding(int x, int y) { return at(x / SIDE, y / SIDE); }
};

// `padding` is the grey value of margins that were added to the page; they are no paper.
CameraCells rate_camera_cells(GreyLines &page, int padding, int brightness);

// Threshold, means and split of a histogram; flag 1 when it has no contrast.
CELLTHR rate_camera_cell(const uint32_t histogram[256], int brightness);

// The page without what is dark and small; the edges of shadows stay where they are.
GreyMap without_print(const GreyMap &darkest);
std::vector<CellPaper> paper_of_cells(const GreyMap &light, int across, int down);
// Cells on paper take the share of its light that is usual around them for their threshold.
void learn_from_paper(CameraCells &cells);

// Into a new 1-bit image, of twice the size when `doubled`.
void binarise(GreyLines &page, const CameraCells &cells, bool doubled, const CImage &source, CImage &out);
