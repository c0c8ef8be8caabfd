// The functions of characters that work on the context of the process.
#include "chr.h"

// Null means that no context is named. While an OwnCharacters lives in the calling thread, that
// stands for its copy, so these functions do not reach the process's context then. Arguments and
// results pass through unchanged; all checks are left to the function called.
ZOVERR ChrSetEnachrs(uint32_t filter) { return HChrSetEnachrs(nullptr, filter); }
ZOVERR ChrGetEnachrs(uint32_t *filter) { return HChrGetEnachrs(nullptr, filter); }
ZOVERR ChrSetEnabledplus(const uint16_t *codes) { return HChrSetEnabledplus(nullptr, codes); }
ZOVERR ChrGetEnabledplus(uint32_t size, uint16_t *codes) { return HChrGetEnabledplus(nullptr, size, codes); }
ZOVERR ChrSetLanguagesplus(const uint16_t *codes) { return HChrSetLanguagesplus(nullptr, codes); }
ZOVERR ChrGetLanguagesplus(uint32_t size, uint16_t *codes) { return HChrGetLanguagesplus(nullptr, size, codes); }
ZOVERR ChrSetSectionEnabled(const uint16_t *codes) { return HChrSetSectionEnabled(nullptr, codes); }
ZOVERR ChrRecommendFinancialPlus(uint32_t size, uint16_t *codes)
{
    return HChrRecommendFinancialPlus(nullptr, size, codes);
}
// The array has one flag for each of the ZOV_LANGUAGES languages, in the form that
// ChrSelectLanguages and ChrGetAvailableLanguages fill, so their output can be passed on here.
ZOVERR ChrSetLanguages(const LANG_ENA languages) { return HChrSetLanguages(nullptr, languages); }
ZOVERR ChrGetLanguages(LANG_ENA languages) { return HChrGetLanguages(nullptr, languages); }
ZOVERR ChrRecommendLanguage(uint32_t module, int32_t *language)
{
    return HChrRecommendLanguage(nullptr, module, language);
}
// The size is in bytes, so three codes make 6. The outcome depends on the context: a look-alike is
// put in only if it belongs to the context's languages.
ZOVERR ChrModify2Language(int32_t language, uint32_t size, uint16_t *codes)
{
    return HChrModify2Language(nullptr, language, size, codes);
}
ZOVERR ChrIsChrenabled(uint16_t code, uint32_t *enabled) { return HChrIsChrenabled(nullptr, code, enabled); }
// The answer itself is the return value here, whereas ChrIsChrenabled returns an error code and
// stores its answer through the pointer.
int32_t ChrIsEnabled(uint16_t code) { return HChrIsEnabled(nullptr, code); }
// The set comes before the value here, but after it in ChrConvFromPredef16. Both are integers, so
// exchanged arguments compile without an error.
int32_t ChrIsEnabledPredef16(uint32_t set, uint16_t value) { return HChrIsEnabledPredef16(nullptr, set, value); }
// The same holds for this order and that of ChrConvFromPredefBit8, which takes the byte first.
int32_t ChrIsEnabledPredefBit8(uint32_t set, uint8_t byte) { return HChrIsEnabledPredefBit8(nullptr, set, byte); }
ZOVERR ChrGetNumberOfEnabled(uint16_t *count) { return HChrGetNumberOfEnabled(nullptr, count); }
int32_t ChrIsEnabled4Rm(uint16_t code, uint32_t module) { return HChrIsEnabled4Rm(nullptr, code, module); }
ZOVERR ChrSetZoneCharset(uint32_t bit) { return HChrSetZoneCharset(nullptr, bit); }
ZOVERR ChrIsChrenabledInSet(uint16_t code, uint32_t *bits) { return HChrIsChrenabledInSet(nullptr, code, bits); }
ZOVERR ChrGetInfo(uint32_t nameSize, char *name, uint32_t descriptionSize, char *description, uint16_t *multilingual)
{
    return HChrGetInfo(nullptr, nameSize, name, descriptionSize, description, multilingual);
}
ZOVERR ChrGetfirstSet(uint32_t size, char *name, uint16_t *multilingual)
{
    return HChrGetfirstSet(nullptr, size, name, multilingual);
}
ZOVERR ChrGetnextSet(uint32_t size, char *name, uint16_t *multilingual)
{
    return HChrGetnextSet(nullptr, size, name, multilingual);
}
ZOVERR ChrSetExport(const char *set) { return HChrSetExport(nullptr, set); }
ZOVERR ChrSetExportI(uint32_t set) { return HChrSetExportI(nullptr, set); }
ZOVERR ChrRecommend8bitCodePage(uint32_t kind, uint32_t size, char *name, uint32_t *none)
{
    return HChrRecommend8bitCodePage(nullptr, kind, size, name, none);
}
ZOVERR ChrCheckSet(uint32_t size, uint16_t *codes) { return HChrCheckSet(nullptr, size, codes); }
ZOVERR ChrCheckSetFiltered(uint32_t filter, uint32_t size, uint16_t *codes)
{
    return HChrCheckSetFiltered(nullptr, filter, size, codes);
}
ZOVERR ChrSetRejected(uint16_t code) { return HChrSetRejected(nullptr, code); }
ZOVERR ChrGetRejected(uint16_t *code) { return HChrGetRejected(nullptr, code); }
ZOVERR ChrGetActRejected(uint16_t *value) { return HChrGetActRejected(nullptr, value); }
ZOVERR ChrSetMissing(uint16_t code) { return HChrSetMissing(nullptr, code); }
ZOVERR ChrGetMissing(uint16_t *code) { return HChrGetMissing(nullptr, code); }
ZOVERR ChrGetActMissing(uint16_t *value) { return HChrGetActMissing(nullptr, value); }
ZOVERR ChrConv2Export(uint16_t code, uint32_t size, uint8_t *bytes, uint32_t *count)
{
    return HChrConv2Export(nullptr, code, size, bytes, count);
}
// No length goes along with the bytes, so the function called cannot tell where the buffer ends;
// the caller must provide a whole character.
ZOVERR ChrConvFromExport(const uint8_t *bytes, uint16_t *code) { return HChrConvFromExport(nullptr, bytes, code); }
ZOVERR ChrConvExport2UnicodeString(const uint8_t *bytes, uint32_t size, char16_t *text)
{
    return HChrConvExport2UnicodeString(nullptr, bytes, size, text);
}
// The size goes by pointer here and by value in the opposite direction, so the caller needs a
// variable that may be changed.
ZOVERR ChrConvExportFromUnicodeString(const char16_t *text, uint32_t *size, uint8_t *bytes)
{
    return HChrConvExportFromUnicodeString(nullptr, text, size, bytes);
}
// These 8-bit conversions go through a context, while those with Predef in their names take the
// set as an argument and need none.
ZOVERR ChrConv2bit8(uint16_t code, uint8_t *byte) { return HChrConv2bit8(nullptr, code, byte); }
ZOVERR ChrConvFrombit8(uint8_t byte, uint16_t *code) { return HChrConvFrombit8(nullptr, byte, code); }
ZOVERR ChrConvBit8Unicode(uint8_t byte, char16_t *unicode) { return HChrConvBit8Unicode(nullptr, byte, unicode); }
ZOVERR ChrConvUnicodeBit8(char16_t unicode, uint8_t *byte) { return HChrConvUnicodeBit8(nullptr, unicode, byte); }
// The value is signed here but unsigned in ChrConv2Hyper and ChrConvFromHyper: 0x8001 there is
// -32767 here.
ZOVERR ChrConvBit8Hyper(uint8_t byte, int16_t *hyper) { return HChrConvBit8Hyper(nullptr, byte, hyper); }
ZOVERR ChrConvHyperBit8(int16_t hyper, uint8_t *byte) { return HChrConvHyperBit8(nullptr, hyper, byte); }
// The bytes are read by the export set that the context has at the time of the call, so the same
// two texts may compare differently after a change of that set.
ZOVERR Chr8CompIString(const char *a, const char *b, int32_t *difference)
{
    return HChr8CompIString(nullptr, a, b, difference);
}
// The text is changed in place and must be writable and end with 0. After ZOV_CHR_NO_EQUIVALENT
// the whole text has been worked through, and just the letters without a partner in the set are
// left; after ZOV_CHR_UNKNOWN the rest is untouched.
ZOVERR Chr8Conv2Lower(char *text) { return HChr8Conv2Lower(nullptr, text); }
ZOVERR Chr8Conv2Upper(char *text) { return HChr8Conv2Upper(nullptr, text); }
