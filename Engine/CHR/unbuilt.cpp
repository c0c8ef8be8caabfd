// Entries that are not built yet: they answer that their module is not loaded.
#include "chr.h"

ZOVERR ChrInit() { return ZOV_NOT_LOADED; }
ZOVERR ChrQuit() { return ZOV_NOT_LOADED; }
int32_t ChrGetVer() { return {}; }
int32_t ChrGetNumberOfCharacters() { return {}; }
int32_t ChrIsInternal(uint16_t) { return {}; }
int32_t ChrConv2Index(uint16_t) { return {}; }
uint16_t ChrConvFromIndex(uint32_t) { return {}; }
char16_t ChrConvIndex2Unicode(uint32_t) { return {}; }
int32_t ChrConvUnicode2Index(char16_t) { return {}; }
const CHRINFO * ChrGetChrInfo(int32_t) { return {}; }
ZOVERR ChrIsChravailable(uint16_t, uint32_t *) { return ZOV_NOT_LOADED; }
int32_t ChrIsAvailable(uint16_t) { return {}; }
int32_t ChrIsAvailable4Rm(uint16_t, uint32_t) { return {}; }
ZOVERR ChrConv2Unicode(uint16_t, char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvFromUnicode(char16_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConv2UnicodeString(const uint16_t *, char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvFromUnicodeString(const char16_t *, uint16_t *) { return ZOV_NOT_LOADED; }
char16_t I2U(uint16_t) { return {}; }
char16_t qI2U(uint16_t) { return {}; }
uint16_t U2I(char16_t) { return {}; }
int32_t ChrIsUpper(uint16_t) { return {}; }
int32_t ChrIsLower(uint16_t) { return {}; }
int32_t ChrIsDigit(uint16_t) { return {}; }
int32_t ChrIsPunct(uint16_t) { return {}; }
int32_t ChrIsMisc(uint16_t) { return {}; }
int32_t ChrIsAlpha(uint16_t) { return {}; }
int32_t ChrIsAlNum(uint16_t) { return {}; }
int32_t ChrIsSpace(uint16_t) { return {}; }
int32_t ChrUIsUpper(char16_t) { return {}; }
int32_t ChrUIsLower(char16_t) { return {}; }
int32_t ChrUIsDigit(char16_t) { return {}; }
int32_t ChrUIsPunct(char16_t) { return {}; }
int32_t ChrUIsMisc(char16_t) { return {}; }
int32_t ChrUIsAlpha(char16_t) { return {}; }
int32_t ChrUIsAlNum(char16_t) { return {}; }
int32_t ChrUIsSpace(char16_t) { return {}; }
ZOVERR ChrSizeAttrib(uint16_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrUSizeAttrib(char16_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConv2Upper(uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConv2Lower(uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrUConv2Upper(char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrUConv2Lower(char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrUConv2UpperString(char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrUConv2LowerString(char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrUCompString(const char16_t *, const char16_t *, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrUCompIString(const char16_t *, const char16_t *, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR Chr8CompString(const char *, const char *, int32_t *) { return ZOV_NOT_LOADED; }
char16_t * ChrUstrtok(char16_t *, const char16_t *) { return {}; }
HCHR HChrCreate() { return {}; }
HCHR HChrClone(HCHR) { return {}; }
HCHR HChrCloneDefault() { return {}; }
void HChrFree(HCHR) {}
ZOVERR HChrSetEnachrs(HCHR, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ChrSetEnachrs(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR HChrGetEnachrs(HCHR, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetEnachrs(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrSetEnabledplus(HCHR, const uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrSetEnabledplus(const uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrGetEnabledplus(HCHR, uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetEnabledplus(uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrSetLanguagesplus(HCHR, const uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrSetLanguagesplus(const uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrGetLanguagesplus(HCHR, uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetLanguagesplus(uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrSetSectionEnabled(HCHR, const uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrSetSectionEnabled(const uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrRecommendFinancialPlus(HCHR, uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrRecommendFinancialPlus(uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetAvailableLanguages(LANG_ENA) { return ZOV_NOT_LOADED; }
ZOVERR HChrSetLanguages(HCHR, const LANG_ENA) { return ZOV_NOT_LOADED; }
ZOVERR ChrSetLanguages(const LANG_ENA) { return ZOV_NOT_LOADED; }
ZOVERR HChrGetLanguages(HCHR, LANG_ENA) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetLanguages(LANG_ENA) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetLanguageInfo(int32_t, LANGINFO *) { return ZOV_NOT_LOADED; }
ZOVERR ChrSelectLanguages(const uint16_t *, const uint16_t *, uint32_t, uint32_t, uint16_t, const char *, uint32_t, const char *, LANG_ENA) { return ZOV_NOT_LOADED; }
ZOVERR HChrRecommendLanguage(HCHR, uint32_t, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrRecommendLanguage(uint32_t, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrModify2Language(HCHR, int32_t, uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrModify2Language(int32_t, uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrCollectSimilarAccents(int32_t, uint16_t, uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrIsChrenabled(HCHR, uint16_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrIsChrenabled(uint16_t, uint32_t *) { return ZOV_NOT_LOADED; }
int32_t HChrIsEnabled(HCHR, uint16_t) { return {}; }
int32_t ChrIsEnabled(uint16_t) { return {}; }
int32_t HChrIsEnabledPredef16(HCHR, uint32_t, uint16_t) { return {}; }
int32_t ChrIsEnabledPredef16(uint32_t, uint16_t) { return {}; }
int32_t HChrIsEnabledPredefBit8(HCHR, uint32_t, uint8_t) { return {}; }
int32_t ChrIsEnabledPredefBit8(uint32_t, uint8_t) { return {}; }
ZOVERR HChrGetNumberOfEnabled(HCHR, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetNumberOfEnabled(uint16_t *) { return ZOV_NOT_LOADED; }
int32_t HChrIsEnabled4Rm(HCHR, uint16_t, uint32_t) { return {}; }
int32_t ChrIsEnabled4Rm(uint16_t, uint32_t) { return {}; }
ZOVERR HChrSetZoneCharset(HCHR, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ChrSetZoneCharset(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR HChrIsChrenabledInSet(HCHR, uint16_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrIsChrenabledInSet(uint16_t, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetCodePageInfo(const char *, uint32_t, char *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetCodePageInfoStruc(const char *, CODEPAGEINFO *) { return ZOV_NOT_LOADED; }
ZOVERR HChrGetInfo(HCHR, uint32_t, char *, uint32_t, char *, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetInfo(uint32_t, char *, uint32_t, char *, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrGetfirstSet(HCHR, uint32_t, char *, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetfirstSet(uint32_t, char *, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrGetnextSet(HCHR, uint32_t, char *, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetnextSet(uint32_t, char *, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrSetExport(HCHR, const char *) { return ZOV_NOT_LOADED; }
ZOVERR ChrSetExport(const char *) { return ZOV_NOT_LOADED; }
ZOVERR HChrSetExportI(HCHR, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ChrSetExportI(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR HChrRecommend8bitCodePage(HCHR, uint32_t, uint32_t, char *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrRecommend8bitCodePage(uint32_t, uint32_t, char *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrCheckSet(HCHR, uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrCheckSet(uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrCheckSetFiltered(HCHR, uint32_t, uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrCheckSetFiltered(uint32_t, uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrSetRejected(HCHR, uint16_t) { return ZOV_NOT_LOADED; }
ZOVERR ChrSetRejected(uint16_t) { return ZOV_NOT_LOADED; }
ZOVERR HChrGetRejected(HCHR, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetRejected(uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrGetActRejected(HCHR, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetActRejected(uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrSetMissing(HCHR, uint16_t) { return ZOV_NOT_LOADED; }
ZOVERR ChrSetMissing(uint16_t) { return ZOV_NOT_LOADED; }
ZOVERR HChrGetMissing(HCHR, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetMissing(uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrGetActMissing(HCHR, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetActMissing(uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrConv2Export(HCHR, uint16_t, uint32_t, uint8_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConv2Export(uint16_t, uint32_t, uint8_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrConvFromExport(HCHR, const uint8_t *, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvFromExport(const uint8_t *, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrConvExport2UnicodeString(HCHR, const uint8_t *, uint32_t, char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvExport2UnicodeString(const uint8_t *, uint32_t, char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrConvExportFromUnicodeString(HCHR, const char16_t *, uint32_t *, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvExportFromUnicodeString(const char16_t *, uint32_t *, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrConv2bit8(HCHR, uint16_t, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConv2bit8(uint16_t, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrConvFrombit8(HCHR, uint8_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvFrombit8(uint8_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrConvBit8Unicode(HCHR, uint8_t, char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvBit8Unicode(uint8_t, char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrConvUnicodeBit8(HCHR, char16_t, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvUnicodeBit8(char16_t, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrConvBit8Hyper(HCHR, uint8_t, int16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvBit8Hyper(uint8_t, int16_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChrConvHyperBit8(HCHR, int16_t, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvHyperBit8(int16_t, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChr8CompIString(HCHR, const char *, const char *, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR Chr8CompIString(const char *, const char *, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR HChr8Conv2Lower(HCHR, char *) { return ZOV_NOT_LOADED; }
ZOVERR Chr8Conv2Lower(char *) { return ZOV_NOT_LOADED; }
ZOVERR HChr8Conv2Upper(HCHR, char *) { return ZOV_NOT_LOADED; }
ZOVERR Chr8Conv2Upper(char *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvFromPredefBit8(uint8_t, uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvToPredefBit8(uint16_t, uint32_t, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvFromPredefBit8String(const char *, uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvToPredefBit8String(const uint16_t *, uint32_t, char *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConv2Predef16(uint16_t, uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvFromPredef16(uint16_t, uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConv2Predef16String(const uint16_t *, uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvFromPredef16String(const uint16_t *, uint32_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConv2Hyper(uint16_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvFromHyper(uint16_t, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConv2HyperString(const uint16_t *, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvFromHyperString(const uint16_t *, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConv8P_2_Unicode(uint8_t, uint32_t, char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvUnicode_2_8P(char16_t, uint32_t, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConv8O_2_Unicode(uint8_t, uint32_t, char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvUnicode_2_8O(char16_t, uint32_t *, uint32_t *, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrRecommendANSIForInternal(uint16_t, uint32_t *, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrGetFilteredGroup(uint32_t, const char *, uint32_t, void *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConv8_2_Unicode(uint8_t, const char *, char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConv8_2_UnicodeString(const char *, const char *, char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvUnicode_2_8(char16_t, const char *, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvUnicode_2_8String(const char16_t *, const char *, char *) { return ZOV_NOT_LOADED; }
ZOVERR ChrCreateTmpSet(const char *, EXPORTSET **) { return ZOV_NOT_LOADED; }
ZOVERR ChrFreeTmpSet(EXPORTSET *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvTmpSet2Bit8(uint16_t, const EXPORTSET *, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvTmpSetFromBit8(uint8_t, const EXPORTSET *, uint16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvTmpSetFromUnicode2Bit8(char16_t, const EXPORTSET *, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvTmpSetFromUnicode2Bit8String(const char16_t *, const EXPORTSET *, char *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvTmpSetFromBit82Unicode(uint8_t, const EXPORTSET *, char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrConvTmpSetFromBit82UnicodeString(const char *, const EXPORTSET *, char16_t *) { return ZOV_NOT_LOADED; }
ZOVERR ChrRecommendFontExt(const char *, uint32_t, char *) { return ZOV_NOT_LOADED; }
ZOVERR ChrRecommendFont(uint32_t, const char *, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, char *) { return ZOV_NOT_LOADED; }
uint8_t ChrRecommendBulletFont(char16_t, const char **) { return {}; }
