// Pages whose print is hardly darker than their paper: small parts of them do not show it, so the whole page tells.
#pragma once

#include "img.h"

// ImgConvert2BW with local thresholds. `faint` says whether the page was found faint: it is cut a little darker then, because
// the layout needs the white between the columns.
ZOVERR convert_and_judge(CImage *page, uint16_t brightness, int32_t enhancement, CImage *out, bool &faint);
// A part of a faint page, to be read: letters worn in places come out whole, and somewhat bolder than the layout likes them.
ZOVERR convert_faint_part(CImage *part, int32_t enhancement, CImage *out);
