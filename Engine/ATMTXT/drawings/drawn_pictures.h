// Charts, plans and maps among the pictures of a page: few shades with paper between them, where photographs have many and none.
#pragma once

#include <optional>

#include "ATMTXT/pixels.h"

namespace atm {

class DrawnPictures {
public:
    DrawnPictures(CImage &image, int resolution);

    bool is_drawn(const RECT &picture) const;

    bool has_few_shades(const RECT &picture) const; // as a bar, a slice, or the marks of a legend

    bool have_tones() const { return pixels_ && !pixels_.black_and_white(); }

    // Whether a small place has one shade, and that is not the paper's.
    bool is_toned(const RECT &place) const;

    // The rectangle, and the areas in other shades than the paper that go on at its sides: slices and bars that are too pale to be
    // seen in black and white.
    RECT with_pale_parts(RECT drawing) const;

    // With the strokes that its edges cut: turned names, dots, numbers of an axis.
    RECT with_cut_strokes(const RECT &drawing) const;

    // The shade in the middle of a mark before a word, right of `from`.
    std::optional<int> mark_before(const RECT &name, int from) const;

    // Those of a legend differ, or are hollow where black and white leaves no other way; those of a list are equal.
    bool are_of_legend(const std::vector<int> &marks) const;

private:
    bool is_striped(const RECT &picture) const;
    bool goes_on(const RECT &strip) const;
    bool is_paper(int grey) const;
    int cut_strokes_beside(const RECT &line, POINT step) const;

    const Pixels pixels_;
    const RECT all_;
    const int resolution_;
    int paper_ = 0; // its shade
};

} // namespace atm
