// Black and white for photographed pages: cells with thresholds of their own, and a smooth map between them.
//
//   GreyLines page(image);                       // any depth but 1, line by line in grey
//   CameraCells cells = rate_camera_cells(page, padding, brightness);
//   binarise(page, cells, doubled, out);
//
// A cell is 32 pixels wide and high. Its threshold comes from the darkest pixels in it; where a cell has no contrast, it
// takes what neighbours on the same paper found.
#pragma once

#include <vector>

#include "ImgProc/image_calls.h"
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

struct CameraCells {
    static constexpr int SIDE = 32; // pixels
    int across = 0, down = 0;
    std::vector<CELLTHR> cells;

    CELLTHR &at(int column, int row) { return cells[size_t(row) * across + column]; }
    CELLTHR &holding(int x, int y) { return at(x / SIDE, y / SIDE); }
};

// `padding` is the grey value of margins that were added to the page; they are no paper.
CameraCells rate_camera_cells(GreyLines &page, int padding, int brightness);

// Threshold, means and split of a histogram; flag 1 when it has no contrast.
CELLTHR rate_camera_cell(const uint32_t histogram[256], int brightness);

// Into a new 1-bit image, of twice the size when `doubled`.
void binarise(GreyLines &page, const CameraCells &cells, bool doubled, const CImage &source, CImage &out);
