#include "Vote/text_layer.h"

namespace voting {

void join_text_layer(HIMG, HCHK, PDFINFO *, const Letters &, const Letters &, const RECT *, int32_t, Letters &)
{
    throw ZOV_NOT_LOADED;
}

} // namespace voting
