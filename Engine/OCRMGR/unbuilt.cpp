// Functions whose modules are not there yet: each says so.
#include "ocr.h"
ZOVERR OcrInit(OCR_RESOLVER, uint16_t, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrQuit(int32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrReset() { return ZOV_NOT_LOADED; }
int32_t OcrGetVer() { return 0; }
ZOVERR OcrGetModInfo(ModuleInfoRecord * *, uint32_t *) { return ZOV_NOT_LOADED; }
int32_t OcrGetOcrCapability(int32_t, int32_t) { return 0; }
int32_t OcrmgrDllMain(void *, uint32_t, void *) { return 0; }
ZOVERR ZoneLocate(HIMG, const RECT *) { return ZOV_NOT_LOADED; }
ZOVERR ZoneLocateTable(HIMG, int32_t, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR ZoneProgress(PROGRESSMONITOR *) { return ZOV_NOT_LOADED; }
void ZoneThreadQuit() {}
ZOVERR ZoneGetCount(HIMG, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ZoneAddRect(HIMG, const RECT *, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR ZoneDelete(HIMG, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR ZoneDeleteAll(HIMG) { return ZOV_NOT_LOADED; }
ZOVERR ZoneGetInfo(HIMG, CZone *, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR ZoneUpdate(HIMG, const CZone *, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR ZoneInsert(HIMG, const CZone *, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR ZoneSaveZones(HIMG, const char *) { return ZOV_NOT_LOADED; }
ZOVERR ZoneSaveZonesFilter(HIMG, const char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ZoneSaveZonesI(HIMG, const char *, int32_t, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ZoneLoadZones(HIMG, const char *) { return ZOV_NOT_LOADED; }
ZOVERR ZoneLoadAppendZones(HIMG, const char *) { return ZOV_NOT_LOADED; }
ZOVERR ZoneLoadZonesI(HIMG, const char *, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR ZoneLoadZones2(HIMG, const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrRecognize(HIMG, const char *, STATISTIC *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrRecognizeZones(HIMG, uint32_t, uint32_t *, const char *, STATISTIC *) { return ZOV_NOT_LOADED; }
ZOVERR OcrRunPasses(HIMG, STATISTIC *) { return ZOV_NOT_LOADED; }
ZOVERR OcrPasses(HIMG, STATISTIC *) { return ZOV_NOT_LOADED; }
ZOVERR CorvinaRec(HIMG, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrAtmSort(HIMG) { return ZOV_NOT_LOADED; }
ZOVERR OcrSpellAll(HIMG, STATISTIC *, HCHK) { return ZOV_NOT_LOADED; }
ZOVERR OcrWriteAtm(HIMG, const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrReadAtm(HIMG, const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrConvert2Doc(const char *, const char *) { return ZOV_NOT_LOADED; }
ZOVERR CollectLetters(const LETTER *) { return ZOV_NOT_LOADED; }
ZOVERR CollectLettersU(const LETTER *) { return ZOV_NOT_LOADED; }
ZOVERR OcrProgress(PROGRESSMONITOR *) { return ZOV_NOT_LOADED; }
uint32_t OcrmgrCheck(int32_t, const char16_t *, uint32_t *, void *) { return 0; }
ZOVERR OcrGetLetters(HIMG, LETTER * *, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetLettersU(HIMG, LETTER * *, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrPutLetters(HIMG, const LETTER *, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrPutLettersU(HIMG, const LETTER *, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrFreeLettersU(HIMG, LETTER *) { return ZOV_NOT_LOADED; }
ZOVERR OcrReleaseLetters(HIMG) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetZoneText(HIMG, int32_t, uint32_t, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrWriteLcs(HIMG, const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrWriteLcs2(const LETTER *, int32_t, const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrReadLcs(HIMG, const char *) { return ZOV_NOT_LOADED; }
int32_t OcrRmAvailable(int32_t) { return 0; }
int32_t OcrGetZoneEngine(HIMG, int32_t) { return 0; }
int32_t OcrVoteChoice(HIMG) { return 0; }
int32_t OcrCanVote(HIMG) { return 0; }
int32_t OcrZonesMissEngine(HIMG) { return 0; }
int32_t OcrGetFirstEngine(int32_t) { return 0; }
int32_t OcrGetNextEngine() { return 0; }
int32_t OcrGetFirstFM(int32_t) { return 0; }
int32_t OcrGetNextFM() { return 0; }
ZOVERR OcrSetRMResident(int32_t, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetRMResident(int32_t, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetEngineSpecParams(int32_t, const char *, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetEngineSpecParams(int32_t, char *, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetEnabledchrs(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetEnabledchrs(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetLanguagesCapa(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetLanguages(const uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetLanguages(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetLanguagesplus(const uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetLanguagesplus(uint16_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetNumbersplus(const uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetNumbersplus(uint16_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrIsChrenabled(uint16_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetSuspectChar(uint8_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetSuspectChar(uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrDefaultSettings() { return ZOV_NOT_LOADED; }
ZOVERR OcrGetSettings(char * *) { return ZOV_NOT_LOADED; }
ZOVERR OcrChangeSetting(const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrChangeSettings(const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrFreeSettingsBuffer(char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetCallback(LPCALLBACKFN) { return ZOV_NOT_LOADED; }
ZOVERR OcrAbort() { return ZOV_NOT_LOADED; }
ZOVERR OcrSetRMTimeOut(int32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetRMTimeOut(int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetDecompMethod(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetDecompMethod(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetForceSingleColumn(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetForceSingleColumn(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetNongriddedTableParse(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetNongriddedTableParse(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetMethod(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetMethod(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetOmniFontEngineMode(uint32_t) { return ZOV_NOT_LOADED; }
uint32_t OcrGetOmniFontEngineMode() { return 0; }
ZOVERR OcrSetDefaultOcr(int32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetDefaultOcr(int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetHCHK(HCHK) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetActualHCHK(HCHK *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetAtmSort(uint8_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrZoneCut(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetLA2(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetLA2(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetLC2(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetLC2(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetRejectWordNum(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetFaxed(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetFaxed(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetSureText(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetSureText(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetTextSizes(int32_t, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetTextSizes(int32_t *, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetProporcText(int32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetProporcText(int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetActualImage(HIMG) { return ZOV_NOT_LOADED; }
ZOVERR OcrLoadTree(const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetTree(char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrSaveTree(const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetTreeInfo() { return ZOV_NOT_LOADED; }
ZOVERR OcrEmptyTree() { return ZOV_NOT_LOADED; }
ZOVERR OcrStartLearn(uintptr_t, uintptr_t, uintptr_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrLinkShape(uintptr_t, uintptr_t, uintptr_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrRubShape(uintptr_t, uintptr_t, uintptr_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrDoLearn(uintptr_t, uintptr_t, uintptr_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrCheckLearn(uintptr_t, uintptr_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrIsEnabled(uintptr_t) { return ZOV_NOT_LOADED; }
uintptr_t OcrCanComposeInternal(uintptr_t, uintptr_t) { return 0; }
uintptr_t OcrComposeInternal(uintptr_t, uintptr_t) { return 0; }
uintptr_t OcrDecomposeInternal(uintptr_t, uintptr_t, uintptr_t) { return 0; }
uintptr_t OcrInternalLength(uintptr_t) { return 0; }
uintptr_t OcrNextARTChar(uintptr_t) { return 0; }
uintptr_t OcrGetARTCharBitmap(uintptr_t) { return 0; }
uintptr_t OcrDelARTChar(uintptr_t) { return 0; }
uintptr_t OcrGetARTChar(uintptr_t, uintptr_t) { return 0; }
uintptr_t OcrSetARTChar(uintptr_t, uintptr_t, uintptr_t) { return 0; }
uintptr_t OcrCoreAllocMem(uintptr_t) { return 0; }
uintptr_t OcrCoreReAllocMem(uintptr_t, uintptr_t) { return 0; }
uintptr_t OcrCoreFreeMem(uintptr_t) { return 0; }
uintptr_t OcrCoreLockMem(uintptr_t) { return 0; }
uintptr_t OcrCoreUnlockMem(uintptr_t) { return 0; }
ZOVERR OcrCoreGetWarning() { return ZOV_NOT_LOADED; }
ZOVERR OcrCoreGetUsedmem() { return ZOV_NOT_LOADED; }
ZOVERR OcrTestRecognize(HIMG, int32_t *, int32_t *, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetFirstTextFormat(char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetNextTextFormat(char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetTextFormat(const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetTextFormat(char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetTextFormatInfo(const char *, TXTFORMATINFO *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetOutputLevel(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetOutputLevel(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetOutputParameters(const OUTDOCUMENT *, const OUTPARAGRAPH *, const OUTCHARACTER *, const OUTMARK *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetOutputParameters(OUTDOCUMENT *, OUTPARAGRAPH *, OUTCHARACTER *, OUTMARK *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetUpSpell(HIMG, HCHK) { return ZOV_NOT_LOADED; }
ZOVERR OcrSpellSetupHCHK(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetSpLang(int32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetSpLang(int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetSpell(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetSpell(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetCorrection(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetCorrection(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetSuspect(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetSuspect(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetLA(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetLA(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetLC(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetLC(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetUserDictionary(const char *, const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetUserDictionary(char *, uint32_t, char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetVerticalDictionary(const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetVerticalDictionary(char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrSpellGetCorrWordNum(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetVote(uint32_t, const uint32_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetVote(uint32_t, uint32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrBarGetTypeName(int32_t, const char * *) { return ZOV_NOT_LOADED; }
ZOVERR OcrBarSetEnabled(const uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrBarGetEnabled(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrBarGetLastType(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrICRSetParams(const int32_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrICRGetParams(int32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrICRSetMethod(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrICRGetMethod(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrICRSetDatabase(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrICRGetDatabase(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrICR2SetParams(const void *, uint32_t, uint8_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrICR2GetParams(void *, uint32_t *, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrICR2SetSR(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrICR2GetSR(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetICR2KBParam(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrOmrSetParams(uint32_t, uint32_t, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrOmrGetParams(uint32_t *, uint32_t *, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetFirstPlugIn(const char * *, uint32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetNextPlugIn(const char * *, uint32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetFirstImgPlugIn(const char * *, uint32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetNextImgPlugIn(const char * *, uint32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrFilterImg(HIMG *, uint32_t) { return ZOV_NOT_LOADED; }
