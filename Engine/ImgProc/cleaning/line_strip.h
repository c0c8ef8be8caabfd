// The pixels at a line along or across the scan, as grey levels of one colour. In the strip the line runs down, whichever way it
// lies on the sheet.
#pragma once

#include "ImgProc/cleaning/scan_lines.h"

class LineStrip {
public:
    // Reaches so far that there is room for letters and paper on both sides. A line too near to the sheet's side has no strip.
    static bool fits(const Sheet &sheet, const ScanLine &line);
    LineStrip(const Sheet &sheet, const ScanLine &line, int colour);

    uint8_t *operator[](int y) { return levels_.data() + size_t(y) * size_t(width_); }
    const uint8_t *operator[](int y) const { return levels_.data() + size_t(y) * size_t(width_); }
    int length() const { return length_; }
    int dpi() const { return dpi_; } // along the line
    bool is_grey() const { return sheet_.depth > 1; }

    // The places beside the line, and how much more there is on each side.
    int left() const { return reach_; }
    int right() const { return width_ - 1 - reach_; }
    int reach() const { return reach_; }

    bool on_paper(int y) const; // on both sides
    bool is_dark(int y) const;  // the line, beside what lies at its sides

    void write(int from, int to) const;

private:
    uint8_t *byte(int y, int x) const;
    uint8_t bit(int y, int x) const { return uint8_t(0x80 >> (lying_ ? y : x) % 8); }

    const Sheet &sheet_;
    const bool lying_;
    const int colour_, reach_, first_, width_, length_, dpi_;
    std::vector<uint8_t> levels_;
};
