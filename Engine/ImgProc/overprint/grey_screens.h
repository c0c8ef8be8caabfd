// Tints that are printed as dots, on a grey or colour page.
#pragma once

#include <cstdint>
#include <vector>

#include "IMG/image_calls.h"

// Where a page is covered with dots, cell by cell.
class Screens {
public:
    explicit Screens(CImage *page); // of 8 or 24 bits

    bool any() const;
    // The cell, or one near it: screens end within cells.
    bool reaches(int column, int row) const;
    // Makes paper of light tints in the page's greys; dark ones, with white print on them, become even shades.
    void clear_from(CImage &greys) const;

private:
    template <class Is>
    int near(int column, int row, int reach, Is is) const;
    bool is_screen(int column, int row) const;
    const uint8_t *line(int y, std::vector<uint8_t> &grey) const;
    void look_at_lines(int count);
    void mark(const uint8_t *above, const uint8_t *line, const uint8_t *below, uint8_t *__restrict dots,
              uint8_t *__restrict even) const;

    const LockedPixels page_;
    const bool colour_;
    const int apart_, columns_, rows_;
    std::vector<uint8_t> dotted_; // cells, line by line
};
