/* Characters, languages and code sets.
 *
 * Every character inside the library is a 16-bit internal code: the base character in the low byte, its accent
 * in the high byte (0x20 none). 0x7F7F stands for a letter that was not read and is U+FFFD in Unicode.
 *
 * A character context (HCHR) holds the enabled languages, the filter, the extra characters and the export code
 * set. Each HChr function works on the context that it is given (null: that of the process), the Chr function of
 * the same name on the context of the process. Every context may be used by several threads at once.
 *
 * Types tell the texts apart: uint16_t internal codes, char16_t Unicode, char and uint8_t bytes of a code set.
 * Texts end with 0. Sizes are in bytes, also those of 16-bit buffers. Pointers to texts and results must not be null.
 */
#ifndef CHR_H
#define CHR_H

#include "zovtypes.h"

/* ---- records ---- */

enum { CHR_COUNT = 545 }; /* characters in the table; as an index: no character */

enum CHR_SCRIPT {
    SCRIPT_LISTED = 0, /* usable only where a language lists the letter */
    SCRIPT_COMMON = 1, /* usable with every language */
    SCRIPT_LATIN = 2, SCRIPT_GREEK = 4, SCRIPT_CYRILLIC = 8
};

/* Bands of a text line that a glyph reaches. */
enum CHR_SIZE {
    SIZE_DEEP = 1, SIZE_BELOW = 2, SIZE_X = 4, SIZE_CAPITAL = 8, SIZE_ABOVE = 16
};

typedef struct CHRINFO {
    uint8_t base, accent;
    uint8_t bytes[18];      /* in the 8-bit sets 0 to 17; 0 none */
    char16_t unicode;
    uint16_t wordPerfect;   /* character set in the high byte, character in the low one */
    int16_t hyper;
    uint16_t vorelTarvik;
    uint16_t partner;       /* the letter in the other case, or the character itself */
    uint32_t charClass;     /* one bit of tagCHR_FILTER */
    uint32_t script;        /* CHR_SCRIPT */
    uint32_t size;          /* CHR_SIZE bits */
    uint32_t available;
    uint16_t partnerIndex;
    uint32_t modules;       /* bit n: recognition module n can read the character */
} CHRINFO;

typedef struct LANGINFO {
    const uint16_t *letters;    /* beyond the script's own */
    const uint16_t *financial;  /* letters of its currency signs; may be null */
    uint32_t script;
    uint32_t regions;           /* 1 Europe, 2 Asia, 4 Africa, 8 Oceania, 16 South and 32 North America, 64 others */
    uint32_t lcid;
    const char *name;
    uint32_t modules;           /* bit n: recognition module n knows the language */
    const char *code;
} LANGINFO;

/* Code sets are numbered: 0 to 17 built-in 8-bit sets, 18 to 21 built-in 16-bit sets, then the loaded ones. */
enum {
    CODESET_DOS = 0, CODESET_ANSI = 2, CODESET_BIT8 = 18, CODESET_UNICODE = 18, CODESET_WORDPERFECT = 19,
    CODESET_HYPER = 20, CODESET_VOREL_TARVIK = 21,
    CODESET_BUILT_IN = 22
};

/* The 16-bit sets have numbers of their own in the Predef16 functions. */
enum { PREDEF16_UNICODE = 0, PREDEF16_WORDPERFECT = 1, PREDEF16_HYPER = 2, PREDEF16_VOREL_TARVIK = 3 };

enum OUTCODEPAGETYPE {
    CODEPAGE_OTHER = 0, CODEPAGE_MULTILINGUAL = 1, CODEPAGE_DOS = 2, CODEPAGE_WINDOWS = 3, CODEPAGE_MAC = 4,
    CODEPAGE_SPECIAL = 5
};

typedef struct CODEPAGEINFO {
    char name[17];
    char description[17];
    char file[514];        /* of a loaded set */
    int32_t offset;        /* of its definition in the file */
    uint32_t kind;         /* OUTCODEPAGETYPE */
    uint32_t fontCharset;  /* 255 none */
    char charsetTag[20];   /* suffix of font names */
    uint32_t codePage;     /* 0 none */
    int32_t order;         /* place in the enumeration, -1 none */
} CODEPAGEINFO;

/* A code set ready for conversion. */
typedef struct EXPORTSET {
    const CODEPAGEINFO *info;
    uint32_t number;            /* of the set */
    uint8_t width;              /* bytes of a value */
    uint8_t flavour;            /* of WordPerfect: the byte around extended characters, 1 none */
    uint16_t codes[CHR_COUNT];  /* value of each character; 0 none */
    uint16_t characters[256];   /* 8-bit sets: index of each byte's character */
} EXPORTSET;

typedef struct tagCHRCONTEXT *HCHR;

/* ---- start and stop ---- */

ZOVAPI ZOVERR ChrInit(void);
ZOVAPI ZOVERR ChrQuit(void);
ZOVAPI int32_t ChrGetVer(void);

/* ---- the character table ---- */

ZOVAPI int32_t ChrGetNumberOfCharacters(void);
ZOVAPI int32_t ChrIsInternal(uint16_t code);
ZOVAPI int32_t ChrConv2Index(uint16_t code);            /* -1 not in the table */
ZOVAPI uint16_t ChrConvFromIndex(uint32_t index);
ZOVAPI char16_t ChrConvIndex2Unicode(uint32_t index);
ZOVAPI int32_t ChrConvUnicode2Index(char16_t unicode);  /* -1 not in the table */
ZOVAPI const CHRINFO *ChrGetChrInfo(int32_t index);
ZOVAPI ZOVERR ChrIsChravailable(uint16_t code, uint32_t *available);
ZOVAPI int32_t ChrIsAvailable(uint16_t code);
ZOVAPI int32_t ChrIsAvailable4Rm(uint16_t code, uint32_t module);

/* Internal code and Unicode. I2U gives the missing symbol for an unknown code, qI2U (quicker) 0. */
ZOVAPI ZOVERR ChrConv2Unicode(uint16_t code, char16_t *unicode);
ZOVAPI ZOVERR ChrConvFromUnicode(char16_t unicode, uint16_t *code);
ZOVAPI ZOVERR ChrConv2UnicodeString(const uint16_t *codes, char16_t *unicode);
ZOVAPI ZOVERR ChrConvFromUnicodeString(const char16_t *unicode, uint16_t *codes);
ZOVAPI char16_t I2U(uint16_t code);
ZOVAPI char16_t qI2U(uint16_t code);
ZOVAPI uint16_t U2I(char16_t unicode);

/* Classes. Misc are the signs that are no punctuation. */
ZOVAPI int32_t ChrIsUpper(uint16_t code);
ZOVAPI int32_t ChrIsLower(uint16_t code);
ZOVAPI int32_t ChrIsDigit(uint16_t code);
ZOVAPI int32_t ChrIsPunct(uint16_t code);
ZOVAPI int32_t ChrIsMisc(uint16_t code);
ZOVAPI int32_t ChrIsAlpha(uint16_t code);
ZOVAPI int32_t ChrIsAlNum(uint16_t code);
ZOVAPI int32_t ChrIsSpace(uint16_t code);
ZOVAPI int32_t ChrUIsUpper(char16_t unicode);
ZOVAPI int32_t ChrUIsLower(char16_t unicode);
ZOVAPI int32_t ChrUIsDigit(char16_t unicode);
ZOVAPI int32_t ChrUIsPunct(char16_t unicode);
ZOVAPI int32_t ChrUIsMisc(char16_t unicode);
ZOVAPI int32_t ChrUIsAlpha(char16_t unicode);
ZOVAPI int32_t ChrUIsAlNum(char16_t unicode);
ZOVAPI int32_t ChrUIsSpace(char16_t unicode);
ZOVAPI ZOVERR ChrSizeAttrib(uint16_t code, uint32_t *size);
ZOVAPI ZOVERR ChrUSizeAttrib(char16_t unicode, uint32_t *size);

/* Case, in place. */
ZOVAPI ZOVERR ChrConv2Upper(uint16_t *code);
ZOVAPI ZOVERR ChrConv2Lower(uint16_t *code);
ZOVAPI ZOVERR ChrUConv2Upper(char16_t *unicode);
ZOVAPI ZOVERR ChrUConv2Lower(char16_t *unicode);
ZOVAPI ZOVERR ChrUConv2UpperString(char16_t *text);
ZOVAPI ZOVERR ChrUConv2LowerString(char16_t *text);

/* Comparisons: accented letters follow their base letter. The I form ignores case. */
ZOVAPI ZOVERR ChrUCompString(const char16_t *a, const char16_t *b, int32_t *difference);
ZOVAPI ZOVERR ChrUCompIString(const char16_t *a, const char16_t *b, int32_t *difference);
ZOVAPI ZOVERR Chr8CompString(const char *a, const char *b, int32_t *difference);

/* Cuts a text at delimiters; null goes on in the calling thread's last text. A token counts only when a
 * delimiter follows it. */
ZOVAPI char16_t *ChrUstrtok(char16_t *text, const char16_t *delimiters);

/* ---- contexts ---- */

ZOVAPI HCHR HChrCreate(void);
ZOVAPI HCHR HChrClone(HCHR context);
ZOVAPI HCHR HChrCloneDefault(void);
ZOVAPI void HChrFree(HCHR context);

/* Filter: tagCHR_FILTER bits. */
ZOVAPI ZOVERR HChrSetEnachrs(HCHR context, uint32_t filter);
ZOVAPI ZOVERR ChrSetEnachrs(uint32_t filter);
ZOVAPI ZOVERR HChrGetEnachrs(HCHR context, uint32_t *filter);
ZOVAPI ZOVERR ChrGetEnachrs(uint32_t *filter);

/* Lists of characters; null stands for all. Plus characters count with CHR_PLUS in the filter, languages-plus
 * characters as if a language had them; a section restricts everything to its characters. */
ZOVAPI ZOVERR HChrSetEnabledplus(HCHR context, const uint16_t *codes);
ZOVAPI ZOVERR ChrSetEnabledplus(const uint16_t *codes);
ZOVAPI ZOVERR HChrGetEnabledplus(HCHR context, uint32_t size, uint16_t *codes);
ZOVAPI ZOVERR ChrGetEnabledplus(uint32_t size, uint16_t *codes);
ZOVAPI ZOVERR HChrSetLanguagesplus(HCHR context, const uint16_t *codes);
ZOVAPI ZOVERR ChrSetLanguagesplus(const uint16_t *codes);
ZOVAPI ZOVERR HChrGetLanguagesplus(HCHR context, uint32_t size, uint16_t *codes);
ZOVAPI ZOVERR ChrGetLanguagesplus(uint32_t size, uint16_t *codes);
ZOVAPI ZOVERR HChrSetSectionEnabled(HCHR context, const uint16_t *codes);
ZOVAPI ZOVERR ChrSetSectionEnabled(const uint16_t *codes);
ZOVAPI ZOVERR HChrRecommendFinancialPlus(HCHR context, uint32_t size, uint16_t *codes);
ZOVAPI ZOVERR ChrRecommendFinancialPlus(uint32_t size, uint16_t *codes);

/* Languages. */
ZOVAPI ZOVERR ChrGetAvailableLanguages(LANG_ENA languages);
ZOVAPI ZOVERR HChrSetLanguages(HCHR context, const LANG_ENA languages);
ZOVAPI ZOVERR ChrSetLanguages(const LANG_ENA languages);
ZOVAPI ZOVERR HChrGetLanguages(HCHR context, LANG_ENA languages);
ZOVAPI ZOVERR ChrGetLanguages(LANG_ENA languages);
ZOVAPI ZOVERR ChrGetLanguageInfo(int32_t language, LANGINFO *info);
/* Marks the languages that meet every criterion; null and 0 (regions: 127) ask for nothing. */
ZOVAPI ZOVERR ChrSelectLanguages(const uint16_t *letters, const uint16_t *financial, uint32_t script,
                                 uint32_t regions, uint16_t lcid, const char *name, uint32_t reserved,
                                 const char *code, LANG_ENA languages);
ZOVAPI ZOVERR HChrRecommendLanguage(HCHR context, uint32_t module, int32_t *language);
ZOVAPI ZOVERR ChrRecommendLanguage(uint32_t module, int32_t *language);
/* Latin letters become the Greek or Cyrillic letters that look the same. */
ZOVAPI ZOVERR HChrModify2Language(HCHR context, int32_t language, uint32_t size, uint16_t *codes);
ZOVAPI ZOVERR ChrModify2Language(int32_t language, uint32_t size, uint16_t *codes);
ZOVAPI ZOVERR ChrCollectSimilarAccents(int32_t language, uint16_t code, uint32_t size, uint16_t *codes);

/* Which characters may be read. */
ZOVAPI ZOVERR HChrIsChrenabled(HCHR context, uint16_t code, uint32_t *enabled);
ZOVAPI ZOVERR ChrIsChrenabled(uint16_t code, uint32_t *enabled);
ZOVAPI int32_t HChrIsEnabled(HCHR context, uint16_t code);
ZOVAPI int32_t ChrIsEnabled(uint16_t code);
ZOVAPI int32_t HChrIsEnabledPredef16(HCHR context, uint32_t set, uint16_t value);
ZOVAPI int32_t ChrIsEnabledPredef16(uint32_t set, uint16_t value);
ZOVAPI int32_t HChrIsEnabledPredefBit8(HCHR context, uint32_t set, uint8_t byte);
ZOVAPI int32_t ChrIsEnabledPredefBit8(uint32_t set, uint8_t byte);
ZOVAPI ZOVERR HChrGetNumberOfEnabled(HCHR context, uint16_t *count);
ZOVAPI ZOVERR ChrGetNumberOfEnabled(uint16_t *count);
ZOVAPI int32_t HChrIsEnabled4Rm(HCHR context, uint16_t code, uint32_t module);
ZOVAPI int32_t ChrIsEnabled4Rm(uint16_t code, uint32_t module);
/* Keeps the characters enabled now under one bit, and tells the bits of a character. */
ZOVAPI ZOVERR HChrSetZoneCharset(HCHR context, uint32_t bit);
ZOVAPI ZOVERR ChrSetZoneCharset(uint32_t bit);
ZOVAPI ZOVERR HChrIsChrenabledInSet(HCHR context, uint16_t code, uint32_t *bits);
ZOVAPI ZOVERR ChrIsChrenabledInSet(uint16_t code, uint32_t *bits);

/* ---- code sets ---- */

ZOVAPI ZOVERR ChrGetCodePageInfo(const char *set, uint32_t size, char *description, uint32_t *kind);
ZOVAPI ZOVERR ChrGetCodePageInfoStruc(const char *set, CODEPAGEINFO *info);
/* Name and description of the export set; outputs may be null. */
ZOVAPI ZOVERR HChrGetInfo(HCHR context, uint32_t nameSize, char *name, uint32_t descriptionSize,
                          char *description, uint16_t *multilingual);
ZOVAPI ZOVERR ChrGetInfo(uint32_t nameSize, char *name, uint32_t descriptionSize, char *description,
                         uint16_t *multilingual);
ZOVAPI ZOVERR HChrGetfirstSet(HCHR context, uint32_t size, char *name, uint16_t *multilingual);
ZOVAPI ZOVERR ChrGetfirstSet(uint32_t size, char *name, uint16_t *multilingual);
ZOVAPI ZOVERR HChrGetnextSet(HCHR context, uint32_t size, char *name, uint16_t *multilingual);
ZOVAPI ZOVERR ChrGetnextSet(uint32_t size, char *name, uint16_t *multilingual);
ZOVAPI ZOVERR HChrSetExport(HCHR context, const char *set);
ZOVAPI ZOVERR ChrSetExport(const char *set);
ZOVAPI ZOVERR HChrSetExportI(HCHR context, uint32_t set);
ZOVAPI ZOVERR ChrSetExportI(uint32_t set);

/* The 8-bit set (kind 0 any, 2 DOS, 3 Windows) that lacks the fewest letters of the languages. none: no set does
 * better than the present one (or the first of the kind), and the name stays as it is. */
ZOVAPI ZOVERR HChrRecommend8bitCodePage(HCHR context, uint32_t kind, uint32_t size, char *name, uint32_t *none);
ZOVAPI ZOVERR ChrRecommend8bitCodePage(uint32_t kind, uint32_t size, char *name, uint32_t *none);
/* Characters of the languages that the export set lacks. */
ZOVAPI ZOVERR HChrCheckSet(HCHR context, uint32_t size, uint16_t *codes);
ZOVAPI ZOVERR ChrCheckSet(uint32_t size, uint16_t *codes);
ZOVAPI ZOVERR HChrCheckSetFiltered(HCHR context, uint32_t filter, uint32_t size, uint16_t *codes);
ZOVAPI ZOVERR ChrCheckSetFiltered(uint32_t filter, uint32_t size, uint16_t *codes);

/* Symbols written for letters not read and for characters that a set lacks. Act: in the export set. */
ZOVAPI ZOVERR HChrSetRejected(HCHR context, uint16_t code);
ZOVAPI ZOVERR ChrSetRejected(uint16_t code);
ZOVAPI ZOVERR HChrGetRejected(HCHR context, uint16_t *code);
ZOVAPI ZOVERR ChrGetRejected(uint16_t *code);
ZOVAPI ZOVERR HChrGetActRejected(HCHR context, uint16_t *value);
ZOVAPI ZOVERR ChrGetActRejected(uint16_t *value);
ZOVAPI ZOVERR HChrSetMissing(HCHR context, uint16_t code);
ZOVAPI ZOVERR ChrSetMissing(uint16_t code);
ZOVAPI ZOVERR HChrGetMissing(HCHR context, uint16_t *code);
ZOVAPI ZOVERR ChrGetMissing(uint16_t *code);
ZOVAPI ZOVERR HChrGetActMissing(HCHR context, uint16_t *value);
ZOVAPI ZOVERR ChrGetActMissing(uint16_t *value);

/* ---- conversion through the export set ---- */

/* One character in 1, 2 or 4 bytes. ZOV_CHR_NO_EQUIVALENT: a similar character was written. */
ZOVAPI ZOVERR HChrConv2Export(HCHR context, uint16_t code, uint32_t size, uint8_t *bytes, uint32_t *count);
ZOVAPI ZOVERR ChrConv2Export(uint16_t code, uint32_t size, uint8_t *bytes, uint32_t *count);
ZOVAPI ZOVERR HChrConvFromExport(HCHR context, const uint8_t *bytes, uint16_t *code);
ZOVAPI ZOVERR ChrConvFromExport(const uint8_t *bytes, uint16_t *code);
ZOVAPI ZOVERR HChrConvExport2UnicodeString(HCHR context, const uint8_t *bytes, uint32_t size, char16_t *text);
ZOVAPI ZOVERR ChrConvExport2UnicodeString(const uint8_t *bytes, uint32_t size, char16_t *text);
/* size: room in bytes, then the bytes written. */
ZOVAPI ZOVERR HChrConvExportFromUnicodeString(HCHR context, const char16_t *text, uint32_t *size, uint8_t *bytes);
ZOVAPI ZOVERR ChrConvExportFromUnicodeString(const char16_t *text, uint32_t *size, uint8_t *bytes);

ZOVAPI ZOVERR HChrConv2bit8(HCHR context, uint16_t code, uint8_t *byte);
ZOVAPI ZOVERR ChrConv2bit8(uint16_t code, uint8_t *byte);
ZOVAPI ZOVERR HChrConvFrombit8(HCHR context, uint8_t byte, uint16_t *code);
ZOVAPI ZOVERR ChrConvFrombit8(uint8_t byte, uint16_t *code);
ZOVAPI ZOVERR HChrConvBit8Unicode(HCHR context, uint8_t byte, char16_t *unicode);
ZOVAPI ZOVERR ChrConvBit8Unicode(uint8_t byte, char16_t *unicode);
ZOVAPI ZOVERR HChrConvUnicodeBit8(HCHR context, char16_t unicode, uint8_t *byte);
ZOVAPI ZOVERR ChrConvUnicodeBit8(char16_t unicode, uint8_t *byte);
ZOVAPI ZOVERR HChrConvBit8Hyper(HCHR context, uint8_t byte, int16_t *hyper);
ZOVAPI ZOVERR ChrConvBit8Hyper(uint8_t byte, int16_t *hyper);
ZOVAPI ZOVERR HChrConvHyperBit8(HCHR context, int16_t hyper, uint8_t *byte);
ZOVAPI ZOVERR ChrConvHyperBit8(int16_t hyper, uint8_t *byte);

ZOVAPI ZOVERR HChr8CompIString(HCHR context, const char *a, const char *b, int32_t *difference);
ZOVAPI ZOVERR Chr8CompIString(const char *a, const char *b, int32_t *difference);
ZOVAPI ZOVERR HChr8Conv2Lower(HCHR context, char *text);
ZOVAPI ZOVERR Chr8Conv2Lower(char *text);
ZOVAPI ZOVERR HChr8Conv2Upper(HCHR context, char *text);
ZOVAPI ZOVERR Chr8Conv2Upper(char *text);

/* ---- conversion through the built-in sets ---- */

ZOVAPI ZOVERR ChrConvFromPredefBit8(uint8_t byte, uint32_t set, uint16_t *code);
ZOVAPI ZOVERR ChrConvToPredefBit8(uint16_t code, uint32_t set, uint8_t *byte);
/* codes may lie in the memory of bytes. */
ZOVAPI ZOVERR ChrConvFromPredefBit8String(const char *bytes, uint32_t set, uint16_t *codes);
ZOVAPI ZOVERR ChrConvToPredefBit8String(const uint16_t *codes, uint32_t set, char *bytes);
ZOVAPI ZOVERR ChrConv2Predef16(uint16_t code, uint32_t set, uint16_t *value);
ZOVAPI ZOVERR ChrConvFromPredef16(uint16_t value, uint32_t set, uint16_t *code);
ZOVAPI ZOVERR ChrConv2Predef16String(const uint16_t *codes, uint32_t set, uint16_t *values);
ZOVAPI ZOVERR ChrConvFromPredef16String(const uint16_t *values, uint32_t set, uint16_t *codes);
ZOVAPI ZOVERR ChrConv2Hyper(uint16_t code, uint16_t *value);
ZOVAPI ZOVERR ChrConvFromHyper(uint16_t value, uint16_t *code);
ZOVAPI ZOVERR ChrConv2HyperString(const uint16_t *codes, uint16_t *values);
ZOVAPI ZOVERR ChrConvFromHyperString(const uint16_t *values, uint16_t *codes);
ZOVAPI ZOVERR ChrConv8P_2_Unicode(uint8_t byte, uint32_t set, char16_t *unicode);
ZOVAPI ZOVERR ChrConvUnicode_2_8P(char16_t unicode, uint32_t set, uint8_t *byte);

/* The Windows sets by font character set. */
ZOVAPI ZOVERR ChrConv8O_2_Unicode(uint8_t byte, uint32_t fontCharset, char16_t *unicode);
ZOVAPI ZOVERR ChrConvUnicode_2_8O(char16_t unicode, uint32_t *set, uint32_t *fontCharset, uint8_t *byte);
ZOVAPI ZOVERR ChrRecommendANSIForInternal(uint16_t code, uint32_t *fontCharset, uint8_t *byte);

/* The characters of some classes in a set; internal codes for a null name. 8-bit sets give bytes. */
ZOVAPI ZOVERR ChrGetFilteredGroup(uint32_t filter, const char *set, uint32_t size, void *list);

/* ---- conversion through a set of one's own ---- */

ZOVAPI ZOVERR ChrConv8_2_Unicode(uint8_t byte, const char *set, char16_t *unicode);
ZOVAPI ZOVERR ChrConv8_2_UnicodeString(const char *bytes, const char *set, char16_t *unicode);
ZOVAPI ZOVERR ChrConvUnicode_2_8(char16_t unicode, const char *set, uint8_t *byte);
ZOVAPI ZOVERR ChrConvUnicode_2_8String(const char16_t *unicode, const char *set, char *bytes);

ZOVAPI ZOVERR ChrCreateTmpSet(const char *set, EXPORTSET **created);
ZOVAPI ZOVERR ChrFreeTmpSet(EXPORTSET *set);
ZOVAPI ZOVERR ChrConvTmpSet2Bit8(uint16_t code, const EXPORTSET *set, uint8_t *byte);
ZOVAPI ZOVERR ChrConvTmpSetFromBit8(uint8_t byte, const EXPORTSET *set, uint16_t *code);
ZOVAPI ZOVERR ChrConvTmpSetFromUnicode2Bit8(char16_t unicode, const EXPORTSET *set, uint8_t *byte);
ZOVAPI ZOVERR ChrConvTmpSetFromUnicode2Bit8String(const char16_t *unicode, const EXPORTSET *set, char *bytes);
ZOVAPI ZOVERR ChrConvTmpSetFromBit82Unicode(uint8_t byte, const EXPORTSET *set, char16_t *unicode);
/* unicode may lie in the memory of bytes. */
ZOVAPI ZOVERR ChrConvTmpSetFromBit82UnicodeString(const char *bytes, const EXPORTSET *set, char16_t *unicode);

/* ---- fonts ---- */

ZOVAPI ZOVERR ChrRecommendFontExt(const char *set, uint32_t size, char *font);
ZOVAPI ZOVERR ChrRecommendFont(uint32_t useSet, const char *set, uint32_t useStyle, uint32_t underline,
                               uint32_t bold, uint32_t italic, uint32_t useFamily, uint32_t serif,
                               uint32_t proportional, uint32_t size, char *font);
/* The byte that draws a bullet, and the font; null and 0 when no font is known for it. */
ZOVAPI uint8_t ChrRecommendBulletFont(char16_t unicode, const char **font);

#endif
