// Words of a rectangle: connected components that stand side by side on one line.
#include "decomp.h"

ZOVERR DecompSegment(HIMG, DECOMPSEGM **segments, uint16_t *count, int32_t *fixedPitch, const RECT *, int32_t *picture)
{
    if (!segments || !count)
        return ZOV_NULL_POINTER;
    *segments = nullptr;
    *count = 0;
    if (fixedPitch)
        *fixedPitch = 0;
    if (picture)
        *picture = 0;
    return ZOV_ENTRY_MISSING;
}
