// Pages whose print is hardly darker than their paper: small parts of them do not show it, so the whole page tells.
#pragma once

#include "img.h"

struct PageLook {
    bool faint = false;     // it was cut a little darker, because the layout needs the white between the columns
    bool patterned = false; // the pattern of its paper was left out, which parts of the page do not show either
};

// ImgConvert2BW with local thresholds.
ZOVERR convert_and_judge(CImage *page, uint16_t brightness, int32_t enhancement, CImage *out, PageLook &look);
// A part of a faint page, to be read: letters worn in places come out whole, and somewhat bolder than the layout likes them.
ZOVERR convert_faint_part(CImage *part, int32_t enhancement, CImage *out);
