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

    int32_t bytesPerLine() const { return m_lineBytes; }
    int32_t pixels() const { return m_pixels; } // of a line
    int32_t linesLeft() const { return m_linesLeft; }
    // Answers the bytes written; 0 after the last line (780).
    int32_t read(uint8_t *out);

private:
    explicit LineReader(CImage &image);
    void start(const RECT &rect, int32_t rotation, bool backwards);
    void readRow(uint8_t *out);
    void readColumn(uint8_t *out);
    void turnBlock();

    CImage &m_image;
    BitmapLock m_lock;
    const int32_t m_depth;
    bool m_exchange = false;
    bool m_turned = false;    // a quarter turn: the lines are columns of the image
    bool m_reversed = false;  // pixels from right to left
    int32_t m_pixels = 0, m_lineBytes = 0, m_linesLeft = 0;
    int32_t m_position = 0, m_step = 1; // the next row or column, and the way to the one after it

    const uint8_t *m_first = nullptr; // where row 0, or the first pixel's row of a turned line, begins
    ptrdiff_t m_stride = 0;
    int32_t m_left = 0, m_right = 0;

    // Turned lines are made for a block of neighbouring columns at a time. A mirrored row is made here as well.
    std::vector<uint8_t> m_block;
    int32_t m_blockStart = 0, m_blockEnd = 0;
};
