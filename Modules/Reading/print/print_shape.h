// What a letter looks like on the page, whatever its place: how dark each part of its box is.
//
// The same letter of one type differs by 2 to 10 from print to print, a c from an e by 20, a five from a nine by 70.
#pragma once

#include <array>

#include "lines/ink.h"

namespace reading {

struct PrintShape {
    static constexpr int COLUMNS = 8, ROWS = 12;

    Box box;
    std::array<uint8_t, size_t(COLUMNS) * ROWS> parts; // 0 white, 255 black
};

// Of what lies on the page; white where nothing does.
PrintShape measure_shape(const Bitmap &page, const Box &box);

bool have_one_size(const Box &a, const Box &b);
// Of their parts, the mean.
float difference(const PrintShape &a, const PrintShape &b);

// How far a shape is from those of one sign that are most like it.
class NearestShapes {
public:
    static constexpr float UNKNOWN = 255;

    void add(float difference);
    // Of three, or of as many as there are.
    float mean(size_t fewest) const;

private:
    std::array<float, 3> least_{UNKNOWN, UNKNOWN, UNKNOWN};
    size_t count_ = 0;
};

} // namespace reading
