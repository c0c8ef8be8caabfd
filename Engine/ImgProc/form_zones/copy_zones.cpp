// Zones of one image on another of a different size.

#include <algorithm>

#include "IMG/image_calls.h"

namespace {

// Fits one direction of a scaled zone into an image. The last line and column stay free, but every zone keeps a pixel.
void fit(int32_t &near, int32_t &far, int32_t size)
{
    far = std::max(std::min(far, size - 1), 1);
    near = std::clamp(near, 0, far - 1);
}

} // namespace

int32_t CImage::CopyZones(CImage *source, float factor)
{
    return success_of([&] {
        if (!(factor > 0))
            throw ZOV_PARAMETER;
        if (source == this)
            return;
        check(AllocZoneBuffer(source->ZoneCount()));
        for (int i = 0; i < source->ZoneCount(); ++i) {
            const RECT &from = source->Zone(i).rect;
            auto scaled = [factor](int32_t v) { return int32_t(v * double(factor)); };
            RECT rect = {scaled(from.left), scaled(from.top), scaled(from.right), scaled(from.bottom)};
            if (rect.left >= Width() || rect.top >= Height())
                throw ZOV_IMG_RECT;
            fit(rect.left, rect.right, Width());
            fit(rect.top, rect.bottom, Height());
            Zone(i) = source->Zone(i);
            check(RescaleZone(i, &rect));
        }
    });
}
