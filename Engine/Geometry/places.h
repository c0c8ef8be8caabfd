// Where the pixels of a row of the page lie in its photograph.
//
// Along a row the position is linear, or the ratio of two linear terms, so it is worked out for a stretch of pixels at
// once.
#pragma once

#include "geometry.h"

constexpr int STRETCH = 256; // pixels worked out together

class Places {
public:
    Places(const CTransform &t, double y) { t.LineTransform(y, projective_, p0_, p1_, q0_, q1_, w0_, xmin, xmax); }

    int32_t xmin, xmax;            // columns that the camera can see
    double u[STRETCH], v[STRETCH]; // of the last stretch

    void locate(int x, int n)
    {
        if (!projective_) {
            for (int i = 0; i < n; ++i)
                u[i] = p0_ + p1_ * (x + i), v[i] = q0_ + q1_ * (x + i);
            return;
        }
        for (int i = 0; i < n; ++i) {
            const double place = x + i, scale = 1 / (w0_ + place);
            u[i] = (p0_ + p1_ * place) * scale, v[i] = (q0_ + q1_ * place) * scale;
        }
    }

private:
    int32_t projective_;
    double p0_, p1_, q0_, q1_, w0_;
};
