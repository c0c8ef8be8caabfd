// Functions of this room that have no body yet. Each answers a failure, so that a caller never takes the missing work
// for a result; an entry leaves this file when its function arrives.

#include "geometry.h"

ZOVERR Img3DDeskew(HIMG, HIMG *out)
{
    *out = nullptr;
    return ZOV_NOT_LOADED;
}
