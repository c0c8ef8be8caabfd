// Reads an area of an image line by line, as its lines lie after a quarter turn, a half turn or a mirroring. The image
// stays locked while the reader lives.
#pragma once

#include <vector>

#include "img.h"

class LineReader {
public:
    // Null with the reason in the error word. rotation: IMG_ROTATE, IMG_ROTATE_MIRROR added to mirror. A rectangle
    // whose edges are exchanged (top and bottom; for quarter turns left and right) is read the other way round.
    static std::unique_ptr<LineReader> open(CImage &image, const RECT *rect, int32_t rotation,
                                            bool exchangeColors = false);
    ~LineReader();
    LineReader(const LineReader &) = delete;
    LineReader &operator=(const LineReader &) = delete;

    int32_t bytes_per_line() const { return lineBytes_; }
    int32_t pixels() const { return pixels_; } // of a line
    int32_t lines_left() const { return linesLeft_; }
    // Answers the bytes written; 0 after the last line (780).
    int32_t read(uint8_t *out);

private:
    explicit LineReader(CImage &image);
    void start(const RECT &rect, int32_t rotation, bool backwards);
    void read_row(uint8_t *out);
    void read_column(uint8_t *out);
    void turn_block();

    CImage &image_;
    BitmapLock lock_;
    const int32_t depth_;
    bool exchange_ = false;
    bool turned_ = false;   // a quarter turn: the lines are columns of the image
    bool reversed_ = false; // pixels from right to left
    int32_t pixels_ = 0, lineBytes_ = 0, linesLeft_ = 0;
    int32_t position_ = 0, step_ = 1; // the next row or column, and the way to the one after it

    const uint8_t *first_ = nullptr; // where row 0, or the first pixel's row of a turned line, begins
    ptrdiff_t stride_ = 0;
    int32_t left_ = 0, right_ = 0;

    // Turned lines are made for a block of neighbouring columns at a time. A mirrored row is made here as well.
    std::vector<uint8_t> block_;
    int32_t blockStart_ = 0, blockEnd_ = 0;
};
