// Zones of one image on another of a different size.

#include "image_calls.h"

#include <algorithm>

int32_t CImage::CopyZones(CImage *source, float factor)
{
    return success_of([&] {
        // Negated so that NaN is refused along with zero and negative factors.
        if (!(factor > 0))
            throw ZOV_PARAMETER;
        if (source == this)
            return;
        check(AllocZoneBuffer(source->ZoneCount()));
        for (int i = 0; i < source->ZoneCount(); ++i) {
            const RECT &from = source->Zone(i).rect;
            auto scaled = [factor](int32_t v) { return int32_t(v * double(factor)); };
            // At factor 0.5 a right edge of 801 becomes 400, and on an image 400 wide it is cut to
            // 399.
            const RECT rect = {scaled(from.left), scaled(from.top), std::min(scaled(from.right), Width() - 1),
                               std::min(scaled(from.bottom), Height() - 1)};
            Zone(i) = source->Zone(i);
            // Left and top are not cut, so a zone that starts beyond the image ends the copy here,
            // with earlier zones already written.
            if (rect.left >= Width() || rect.top >= Height())
                throw ZOV_IMG_RECT;
            check(RescaleZone(i, &rect));
        }
    });
}
