// Functions of this room that have no body yet. Each answers a failure, so that a caller never takes the missing work
// for a result; an entry leaves this file when its function arrives.

#include "imgproc.h"
#include "line_test.h"

namespace {

constexpr ZOVERR Missing = ZOV_NOT_LOADED;

} // namespace

ZOVERR ImgConvert2BWX(CImage *, uint16_t, int32_t, CImage *, CELLTHR **) { return Missing; }
ZOVERR ImgCutLine(CImage *, CImage *) { return Missing; }
ZOVERR Img3DCut(CImage *, int32_t, CImage *) { return Missing; }

void ImgTestEngineFree(void) {}

ZOVERR ImgIsEmpty(HIMG, int32_t *empty)
{
    *empty = 1;
    return Missing;
}
ZOVERR OcrTypeDetection(CImage *, int32_t *) { return Missing; }
ZOVERR DotTypeDetection(CImage *, int32_t *, int32_t *) { return Missing; }
ZOVERR ImgAutoZonePosition(CImage *) { return Missing; }
int32_t TextSegmentation(CImage *, const RECT *, tagZONE **zones, uint16_t *count)
{
    *zones = nullptr;
    *count = 0;
    return 0;
}
int test_lines(CImage &, const LinedGlyphs &, UpDownVote &, int, bool) { return 0; }
