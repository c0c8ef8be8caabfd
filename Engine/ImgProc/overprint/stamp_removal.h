// Gives back the print below a stamp.
#pragma once

#include <optional>
#include <vector>

#include "ImgProc/overprint/stamp_inks.h"
#include "rects.h"

// A value for each pixel of an area.
class PixelMap {
public:
    explicit PixelMap(const RECT &area) : area(area), values_(size_t(Area(area))) {}

    uint8_t &at(int x, int y) { return values_[index(x, y)]; }
    uint8_t at(int x, int y) const { return values_[index(x, y)]; }

    const RECT area;

private:
    size_t index(int x, int y) const { return size_t(y - area.top) * size_t(Width(area)) + size_t(x - area.left); }

    std::vector<uint8_t> values_;
};

enum StampPart : uint8_t { NO_STAMP, STAMP_INK, STAMPED_PRINT };

// In the greys of a page. `own` are the pixels near the stamp's ink. Answers the part that each pixel was, and nothing where there
// is no stamp: it is one when there is print below it, or when its own letters are slanted, by `slope` degrees. It may seem to touch
// print on free paper, too: where its ink is thick, it is as dark.
std::optional<PixelMap> take_out_stamp(const BitmapView &greys, StampInks &inks, const PixelMap &own, int dpi,
                                       bool touchesPrint, std::optional<double> slope);
