// At which offsets a zone fits around what is printed, frames included.
#pragma once

#include "IMG/pixel_rows.h"
#include "ImgProc/form_zones/offset_set.h"

// The black pixels of a page without specks of dust, in white that reaches further than a zone moves.
class Print {
public:
    explicit Print(const BitmapView &page);

    // 64 pixels from x on.
    uint64_t at(int x, int y) const;
    // The first pixel from x on that is black, or white; at most `end`.
    int next(bool black, int x, int end, int y) const;

private:
    static constexpr int BORDER = FARTHEST_SHIFT / 64 + 2; // words

    size_t line(int y) const { return size_t(y) * size_t(pitch_) + BORDER; }

    const int height_, words_, pitch_;
    BitLines pixels_;
};

struct ZoneFit {
    ZoneFit(const Print &print, const RECT &zone);

    OffsetSet free;   // the zone's sides cut nothing
    OffsetSet around; // and it holds print
};
