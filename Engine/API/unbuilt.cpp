// Functions for hosts that have no body yet. Each says that what it needs is not there.
#include "zovapi.h"

ZOVERR ZovScanPage(const char *, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR ZovScanPages(const char *, int32_t, PROC_CALLBACKFN) { return ZOV_NOT_LOADED; }
ZOVERR Zov2SetScanPageCallback(SCAN_PAGE_CALLBACKFN, void *) { return ZOV_NOT_LOADED; }
