// Watermarks and broad stripes: what is pale and wide, and lies beneath the print as if that were not there.
//
// Panels, bars and drawings hold their print: it begins and ends inside them. Lines of text run on over the edges of a watermark.
#pragma once

#include <cstdint>
#include <vector>

#include "IMG/pixel_rows.h"
#include "img.h"

class Watermarks {
public:
    explicit Watermarks(CImage *page);

    bool may_be_any() const { return mayBeAny_; }
    bool find(); // whether there is one
    // Takes them out of the page's greys; panels, and the print on them, keep their shades.
    void clear_from(CImage &greys) const;

private:
    int usual_share(const BitmapView &greys) const;

    CImage *const page_;
    const bool mayBeAny_;
    const int size_, columns_, rows_; // of squares, the first in pixels
    // Of squares, line by line, and empty where there are no marks: how much darker these make it, per cent, and the level beneath.
    std::vector<uint8_t> shades_, papers_;
};
