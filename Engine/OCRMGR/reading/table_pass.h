// After recognition, on zones that a zoning engine made.
#pragma once

#include "zovtypes.h"

class CImage;

// Such zones know no tables, and some hold only noise. The letters show both: tables become zones, noise goes, and the
// zones are put in reading order again. ZOV_OCR_NO_TEXT when nothing is left.
ZOVERR find_tables_in_letters(CImage &, STATISTIC &);
