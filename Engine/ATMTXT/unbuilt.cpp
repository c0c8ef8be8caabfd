// Functions of this room that are not written yet; they answer that the module is not started.

#include "output.h"

int32_t AtmGetVer() { return 1200; }
ZOVERR AtmInit() { return ZOV_TXT_NOT_STARTED; }
ZOVERR AtmReset() { return ZOV_TXT_NOT_STARTED; }
ZOVERR AtmQuit() { return ZOV_TXT_NOT_STARTED; }
ZOVERR AtmSort(HIMG) { return ZOV_TXT_NOT_STARTED; }
ZOVERR AtmConvert(HIMG, const char *, uint32_t) { return ZOV_TXT_NOT_STARTED; }
ZOVERR AtmReadAtm(const char *, uint32_t, HIMG) { return ZOV_TXT_NOT_STARTED; }
void CharSimit(LETTER *, int32_t, int32_t) {}
void BoldIgazit(LETTER *, int32_t) {}
int32_t TxtGetVer() { return 1200; }
ZOVERR TxtInit(LPCALLBACKFN) { return ZOV_TXT_NOT_STARTED; }
ZOVERR TxtReset() { return ZOV_TXT_NOT_STARTED; }
ZOVERR TxtQuit() { return ZOV_TXT_NOT_STARTED; }
ZOVERR TxtSetTextformat(const char *) { return ZOV_TXT_NOT_STARTED; }
ZOVERR TxtGetTextformat(char *, int32_t) { return ZOV_TXT_NOT_STARTED; }
ZOVERR TxtGetfirstTextformat(char *, int32_t) { return ZOV_TXT_NOT_STARTED; }
ZOVERR TxtGetnextTextformat(char *, int32_t) { return ZOV_TXT_NOT_STARTED; }
ZOVERR TxtGetTextformatinfo(const char *, TXTFORMATINFO *) { return ZOV_TXT_NOT_STARTED; }
int32_t DisableFilter(const char *) { return 0; }
ZOVERR TxtSetoutputLevel(int32_t) { return ZOV_TXT_NOT_STARTED; }
ZOVERR TxtGetoutputLevel(int32_t *) { return ZOV_TXT_NOT_STARTED; }
ZOVERR TxtSetoutputParameters(const OUTDOCUMENT *, const OUTPARAGRAPH *, const OUTCHARACTER *, const OUTMARK *)
{
    return ZOV_TXT_NOT_STARTED;
}
ZOVERR TxtGetoutputParameters(OUTDOCUMENT *, OUTPARAGRAPH *, OUTCHARACTER *, OUTMARK *) { return ZOV_TXT_NOT_STARTED; }
ZOVERR TxtConvert(TXTCONVERT *) { return ZOV_TXT_NOT_STARTED; }
ZOVERR ICFConvert(TXTCONVERT *) { return ZOV_TXT_NOT_STARTED; }
