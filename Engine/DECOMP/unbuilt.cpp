// Functions that are declared and not available: they answer an error and change nothing.
#include "decomp.h"

namespace {

constexpr ZOVERR NOT_AVAILABLE = ZOV_ENTRY_MISSING;

void no_lines(tagZOVLINE **lines, int32_t *count)
{
    if (lines)
        *lines = nullptr;
    if (count)
        *count = 0;
}

} // namespace

ZOVERR DecompFindNonGriddedTables(HIMG, int32_t, const LETTER *, int32_t, const tagZOVLINE *, int32_t,
                                  const tagZOVLINE *, int32_t)
{
    return NOT_AVAILABLE;
}

ZOVERR DecompCreateWordRects(const LETTER *, int32_t, SIZE, RECT **words, int32_t *wordCount)
{
    if (words)
        *words = nullptr;
    if (wordCount)
        *wordCount = 0;
    return NOT_AVAILABLE;
}

ZOVERR AddTable(HIMG, const RECT *, int32_t, int32_t, int32_t) { return NOT_AVAILABLE; }

int32_t FindGriddedTables(HIMG, const RECT *, tagZOVLINE **horizontal, int32_t *horizontalCount, tagZOVLINE **vertical,
                          int32_t *verticalCount)
{
    no_lines(horizontal, horizontalCount);
    no_lines(vertical, verticalCount);
    return 0;
}

int32_t FindNonGriddedTables(HIMG, int32_t, const tagZOVLINE *, int32_t, const tagZOVLINE *, int32_t) { return 0; }
int32_t TableParse(HIMG, tagZOVLINE **, int32_t *, tagZOVLINE **, int32_t *) { return 0; }
