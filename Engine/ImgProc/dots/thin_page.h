// A black-and-white page that becomes thinner and thinner. Dots that touch part from each other long before they are gone, while the
// strokes of common print stay whole until they vanish.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "img.h"

class ThinPage {
public:
    // Each pixel becomes so many to either side, 1 or 2.
    ThinPage(CImage *page, int enlarged);

    // Takes the outermost pixels of all that is black.
    void thin();
    // Those of a needle printer, where they lie close together on rows that are a pin apart.
    int count_dots(double pin) const;
    std::unique_ptr<CImage> image() const;

private:
    uint64_t *line(int y) { return pixels_.data() + ptrdiff_t(y) * pitch_ + 1; }
    const uint64_t *line(int y) const { return pixels_.data() + ptrdiff_t(y) * pitch_ + 1; }

    const int width_, height_, resolution_, words_, pitch_;
    std::vector<uint64_t> pixels_; // with a white word before and behind each line
};
