// tanh and the logistic function, as the recognition library draws them: straight between 4096 points, and 1 behind them.
#pragma once

namespace reading {

struct Curve {
    static constexpr int POINTS = 4096;
    static constexpr float POINTS_PER_UNIT = 256;

    float values[POINTS + 2]; // the last two are 1
};

struct Curves {
    Curves();

    Curve tanh, logistic;
};

extern const Curves CURVES;

} // namespace reading
