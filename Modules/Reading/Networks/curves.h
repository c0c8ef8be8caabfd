// tanh and the logistic function, as the recognition library draws them: straight between 4096 points.
#pragma once

namespace reading {

struct Curve {
    static constexpr int POINTS = 4096;
    static constexpr float POINTS_PER_UNIT = 256;

    struct Point {
        float value, step; // to the next value
    } points[POINTS];
};

struct Curves {
    Curves();

    Curve tanh, logistic;
};

extern const Curves CURVES;

} // namespace reading
