// Entries that are not built yet: they answer that their module is not loaded.
#include "chk.h"
#include "spell.h"

ZOVERR ChkLangHasDict(int32_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetFirstLangDict(DICTDESC *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetNextLangDict(DICTDESC *) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetFirstLangExtDict(DICTDESC *, uint32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetNextLangExtDict(DICTDESC *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkLoadUserDict(const char *, HDICT *, const char *) { return ZOV_NOT_LOADED; }
ZOVERR ChkLoadLangExtDict(const char *, HDICT *) { return ZOV_NOT_LOADED; }
ZOVERR ChkReleaseDict(HDICT) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetDictDesc(HDICT, DICTDESC *) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetDictID(HDICT, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkAttachDicts(const HDICT *, uint32_t, HCHK *) { return ZOV_NOT_LOADED; }
ZOVERR ChkFreeCheckHandle(HCHK) { return ZOV_NOT_LOADED; }
ZOVERR ChkReAttachDicts(HCHK, const HDICT *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ChkAttachDictSet(HCHK, HCHK *) { return ZOV_NOT_LOADED; }
ZOVERR ChkAddLangDicts(HCHK, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR ChkAddDict(HCHK, HDICT) { return ZOV_NOT_LOADED; }
ZOVERR ChkRemoveDict(HCHK, HDICT) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetFirstDict(HCHK, HDICT *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetNextDict(HCHK, HDICT *) { return ZOV_NOT_LOADED; }
ZOVERR ChkInclLang(HCHK, int32_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkWord(HCHK, const char16_t *, uint32_t *, HDICT *) { return ZOV_NOT_LOADED; }
ZOVERR ChkLangWord(HCHK, int32_t, const char16_t *, uint32_t *, HDICT *) { return ZOV_NOT_LOADED; }
ZOVERR ChkEngineWord(HCHK, const char16_t *, uint32_t *, HDICT *, uint32_t, const char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkEngineLangWord(HCHK, int32_t, const char16_t *, uint32_t *, HDICT *, uint32_t, const char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkZoneWord(HIMG, uint16_t, HCHK, int32_t, const char16_t *, uint32_t *, HDICT *) { return ZOV_NOT_LOADED; }
ZOVERR ChkSuggestFirst(HCHK, const char16_t *, char16_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ChkSuggestNext(HCHK, char16_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ChkText(HIMG, HCHK) { return ZOV_NOT_LOADED; }
ZOVERR ChkConsolidateLang(HIMG) { return ZOV_NOT_LOADED; }
void ChkMarkWordEnds(LETTER *, uint32_t) {}
ZOVERR ChkGetSectNum(HDICT, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetSect(HDICT, uint32_t, char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetSectionIndex(HDICT, const char *, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetSectWordNum(HDICT, uint32_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetSectWord(HDICT, uint32_t, uint32_t, char16_t *, uint32_t, uint32_t *, char16_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetSectLatestInsertPos(HDICT, uint32_t, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetFirstUDSection(HDICT, char *, uint32_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetNextUDSection(HDICT, char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetFirstUDWord(HDICT, const char *, char16_t *, uint32_t, uint32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetNextUDWord(HDICT, char16_t *, uint32_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetSectionAttributes(HDICT, const char *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkSetSectionAttributes(HDICT, const char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ChkAddUDWord(HDICT, const char *, const char16_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ChkDeleteUDWord(HDICT, const char *, const char16_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ChkReplaceWord(HDICT, const char *, const char16_t *, char16_t *, uint32_t, uint32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetLastReplacement(HDICT, const char *, char16_t *, uint32_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkCreateUDSection(HDICT, const char *) { return ZOV_NOT_LOADED; }
ZOVERR ChkDeleteUDSection(HDICT, const char *) { return ZOV_NOT_LOADED; }
ZOVERR ChkIsUDChanged(HDICT, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChkGetUDName(HDICT, char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ChkSaveUD(HDICT, const char *, uint32_t, const char *) { return ZOV_NOT_LOADED; }
int32_t SpellGetVer() { return {}; }
ZOVERR SpellInit() { return ZOV_NOT_LOADED; }
ZOVERR SpellQuit() { return ZOV_NOT_LOADED; }
ZOVERR SpellSetCallback(LPCALLBACKFN) { return ZOV_NOT_LOADED; }
ZOVERR SpellSetLang(int32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetLang(int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellEnable(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellIsEnabled(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellSetSusLevel(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetSusLevel(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellSetCloseMode(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetCloseMode(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellSetUD(const char *, const char *) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetUD(char *, uint32_t, char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellSetPDName(const char *) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetPDName(char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetHandle(uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellSetCorrections(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetCorrections(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetLastRegexpErr(uint32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetFirstLang(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetNextLang(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetFirstFileName(uint32_t, char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetNextFileName(char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellLangInit(int32_t, int16_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellLangClose(int16_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetCodePage(int16_t, char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellAll(HIMG) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetWordNum(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetCorrWordNum(uint32_t *, uint32_t *, uint32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetRejectWordNum(HIMG, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetFirstCorrWord(int16_t, LETTER *, uint32_t, char *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetNextCorrWord(int16_t, LETTER *, char *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellZoneWord(int16_t, HIMG, uint16_t, const uint16_t *, uint32_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellZoneHasCB(int16_t, HIMG, uint16_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellSectionWord(int16_t, const char *, const uint16_t *, uint32_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellCheckSectionWord(const char *, const char16_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellCheckWord(int16_t, const char *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellInternalWord(int16_t, const uint16_t *, uint32_t, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellSuggFirst(int16_t, char *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellSuggNext(int16_t, char *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellSuggInternalFirst(int16_t, uint16_t *, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellSuggInternalNext(int16_t, uint16_t *, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellLoadUD(int16_t, const char *) { return ZOV_NOT_LOADED; }
ZOVERR SpellSaveUD(int16_t, const char *) { return ZOV_NOT_LOADED; }
ZOVERR SpellCloseUD(int16_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetUDState(int16_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellCreateSect(int16_t, const char *) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetSectionIndex(int16_t, const char *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellDeleteSection(int16_t, const char *) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetSectNum(int16_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetSect(int16_t, uint32_t, char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetFirstSection(int16_t, char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetNextSection(int16_t, char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellSetSectionAttributes(int16_t, const char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetSectionAttributes(int16_t, const char *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellAddWordUD(int16_t, const char *, const char16_t *, uint32_t, const char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellDeleteWordUD(int16_t, const char *, const char16_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetSectWordNum(int16_t, uint32_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetSectWord(int16_t, uint32_t, uint32_t, char16_t *, uint32_t, uint32_t *, char16_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetSectLatestInsertPos(int16_t, uint32_t, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetFirstWordUD(int16_t, const char *, char16_t *, uint32_t, uint32_t *, char16_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetNextWordUD(int16_t, char16_t *, uint32_t, uint32_t *, char16_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellReplaceWord(int16_t, const char *, const char16_t *, char16_t *, uint32_t, uint32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetLastReplacement(int16_t, const char *, char16_t *, uint32_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellLoadPD(int16_t, const char *) { return ZOV_NOT_LOADED; }
ZOVERR SpellSavePD(int16_t, const char *) { return ZOV_NOT_LOADED; }
ZOVERR SpellClosePD(int16_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetPDState(int16_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR SpellAddWordToPD(int16_t, const uint16_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellDeleteWordFromPD(int16_t, const uint16_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetFirstFromPD(int16_t, uint16_t *, uint32_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR SpellGetNextFromPD(int16_t, uint16_t *, uint32_t *, uint32_t) { return ZOV_NOT_LOADED; }
