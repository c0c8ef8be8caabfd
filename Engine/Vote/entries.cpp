#include "Vote/voting.h"
#include "vote.h"

ZOVERR _VoteInit(void) { return ZOV_NOT_LOADED; }
ZOVERR _VoteQuit(void) { return ZOV_NOT_LOADED; }
ZOVERR _Vote(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t) { return ZOV_PARAMETER; }
ZOVERR _VotePlusA(HIMG, HCHK, const LETTER *, uint16_t, const LETTER *, uint16_t, LETTER **, uint16_t *, int32_t,
                  int32_t, int32_t, int32_t)
{
    return ZOV_NOT_LOADED;
}
ZOVERR _VotePlusB(HIMG, HCHK, const LETTER *, uint16_t, const LETTER *, uint16_t, const LETTER *, uint16_t, LETTER **,
                  uint16_t *)
{
    return ZOV_NOT_LOADED;
}
ZOVERR _SpellText(HIMG, HCHK, LETTER *, uint16_t, int32_t, int32_t, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR mergePD(HIMG, HCHK, PDFINFO *, const LETTER *, uint16_t, const LETTER *, uint16_t, LETTER **, uint16_t *,
               const RECT *, int32_t)
{
    return ZOV_NOT_LOADED;
}

namespace voting {

ZOVERR vote(HIMG, HCHK, const Letters &, const Letters &, const Letters &, Letters &) { return ZOV_NOT_LOADED; }
ZOVERR merge_text_layer(HIMG, HCHK, PDFINFO *, const Letters &, const Letters &, Letters &) { return ZOV_NOT_LOADED; }

} // namespace voting
