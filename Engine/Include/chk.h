/* Dictionaries and word checks.
 *
 * The registry holds every dictionary of the process: those of the spell modules, dictionary files and user
 * dictionaries. A check handle bundles some of them; words are checked against a handle. One handle may be used
 * by several threads at once.
 *
 * Words are UTF-16. Verdicts are those of tagCHECKWORDRETURNCODE. Languages: -1 and -3 ask the dictionaries that
 * belong to no language. The out parameters named dictionary receive the dictionary that decided, or null; they may
 * be null themselves, other pointers only where a line says so.
 */
#ifndef CHK_H
#define CHK_H

#include "zovtypes.h"

typedef struct tagCHKDICT *HDICT;

enum CHK_KIND { CHK_KIND_LANGUAGE = 1, CHK_KIND_ADDITIONAL = 2, CHK_KIND_USER = 3 };

typedef struct DICTDESC {
    HDICT handle;
    int32_t language;  /* -3 user dictionary */
    char text[64];
    uint32_t kind;     /* CHK_KIND */
} DICTDESC;

/* ---- registry ---- */

ZOVAPI ZOVERR ChkLangHasDict(int32_t language, uint32_t *has);
ZOVAPI ZOVERR ChkGetFirstLangDict(DICTDESC *description, uint32_t *count);
ZOVAPI ZOVERR ChkGetNextLangDict(DICTDESC *description);
ZOVAPI ZOVERR ChkGetFirstLangExtDict(DICTDESC *description, uint32_t *id, uint32_t *count);
ZOVAPI ZOVERR ChkGetNextLangExtDict(DICTDESC *description, uint32_t *id);
ZOVAPI ZOVERR ChkLoadUserDict(const char *file, HDICT *dictionary, const char *codeSet);
ZOVAPI ZOVERR ChkLoadLangExtDict(const char *file, HDICT *dictionary);
ZOVAPI ZOVERR ChkReleaseDict(HDICT dictionary);
ZOVAPI ZOVERR ChkGetDictDesc(HDICT dictionary, DICTDESC *description);
ZOVAPI ZOVERR ChkGetDictID(HDICT dictionary, uint32_t *id);

/* ---- check handles ---- */

ZOVAPI ZOVERR ChkAttachDicts(const HDICT *dictionaries, uint32_t count, HCHK *check);
ZOVAPI ZOVERR ChkFreeCheckHandle(HCHK check);
/* A failure frees the handle. */
ZOVAPI ZOVERR ChkReAttachDicts(HCHK check, const HDICT *dictionaries, uint32_t count);
ZOVAPI ZOVERR ChkAttachDictSet(HCHK check, HCHK *copy);
ZOVAPI ZOVERR ChkAddLangDicts(HCHK check, int32_t language);
ZOVAPI ZOVERR ChkAddDict(HCHK check, HDICT dictionary);
ZOVAPI ZOVERR ChkRemoveDict(HCHK check, HDICT dictionary);
ZOVAPI ZOVERR ChkGetFirstDict(HCHK check, HDICT *dictionary, uint32_t *count);
ZOVAPI ZOVERR ChkGetNextDict(HCHK check, HDICT *dictionary);
ZOVAPI ZOVERR ChkInclLang(HCHK check, int32_t language, uint32_t *included);

/* ---- words ---- */

ZOVAPI ZOVERR ChkWord(HCHK check, const char16_t *word, uint32_t *verdict, HDICT *dictionary);
ZOVAPI ZOVERR ChkLangWord(HCHK check, int32_t language, const char16_t *word, uint32_t *verdict, HDICT *dictionary);
/* The Engine forms first drop punctuation and signs (strip) and the characters of stripCharacters (may be null)
 * from both ends. */
ZOVAPI ZOVERR ChkEngineWord(HCHK check, const char16_t *word, uint32_t *verdict, HDICT *dictionary, uint32_t strip,
                            const char16_t *stripCharacters);
ZOVAPI ZOVERR ChkEngineLangWord(HCHK check, int32_t language, const char16_t *word, uint32_t *verdict,
                                HDICT *dictionary, uint32_t strip, const char16_t *stripCharacters);
/* Under the spelling settings of an image's zone; language -2 asks all. */
ZOVAPI ZOVERR ChkZoneWord(HIMG image, uint16_t zone, HCHK check, int32_t language, const char16_t *word,
                          uint32_t *verdict, HDICT *dictionary);
/* size in characters. The suggestions of a handle are handed out to one thread at a time. */
ZOVAPI ZOVERR ChkSuggestFirst(HCHK check, const char16_t *word, char16_t *text, uint32_t size);
ZOVAPI ZOVERR ChkSuggestNext(HCHK check, char16_t *text, uint32_t size);

/* ---- the letters of an image ---- */

/* Checks every word and marks or clears its letters. */
ZOVAPI ZOVERR ChkText(HIMG image, HCHK check);
ZOVAPI ZOVERR ChkConsolidateLang(HIMG image);
ZOVAPI void ChkMarkWordEnds(LETTER *letters, uint32_t count);

/* ---- user dictionaries: named sections of words with attributes and replacements ---- */

/* A null or empty section name stands for the default section. Sizes of 16-bit texts are in bytes, those of
 * ChkReplaceWord and ChkGetLastReplacement in characters. Attribute 1 makes a word a pattern: a regular expression. */
ZOVAPI ZOVERR ChkGetSectNum(HDICT dictionary, uint32_t *count);
ZOVAPI ZOVERR ChkGetSect(HDICT dictionary, uint32_t index, char *name, uint32_t size);
ZOVAPI ZOVERR ChkGetSectionIndex(HDICT dictionary, const char *section, int32_t *index);
ZOVAPI ZOVERR ChkGetSectWordNum(HDICT dictionary, uint32_t index, uint32_t *count);
ZOVAPI ZOVERR ChkGetSectWord(HDICT dictionary, uint32_t index, uint32_t wordIndex, char16_t *word, uint32_t size,
                             uint32_t *attributes, char16_t *replacement, uint32_t replacementSize);
ZOVAPI ZOVERR ChkGetSectLatestInsertPos(HDICT dictionary, uint32_t index, int32_t *position);
ZOVAPI ZOVERR ChkGetFirstUDSection(HDICT dictionary, char *name, uint32_t size, uint32_t *count);
ZOVAPI ZOVERR ChkGetNextUDSection(HDICT dictionary, char *name, uint32_t size);
ZOVAPI ZOVERR ChkGetFirstUDWord(HDICT dictionary, const char *section, char16_t *word, uint32_t size,
                                uint32_t *attributes, uint32_t *count);
ZOVAPI ZOVERR ChkGetNextUDWord(HDICT dictionary, char16_t *word, uint32_t size, uint32_t *attributes);
ZOVAPI ZOVERR ChkGetSectionAttributes(HDICT dictionary, const char *section, uint32_t *attributes);
ZOVAPI ZOVERR ChkSetSectionAttributes(HDICT dictionary, const char *section, uint32_t attributes);
ZOVAPI ZOVERR ChkAddUDWord(HDICT dictionary, const char *section, const char16_t *word, uint32_t attributes);
ZOVAPI ZOVERR ChkDeleteUDWord(HDICT dictionary, const char *section, const char16_t *word, uint32_t attributes);
ZOVAPI ZOVERR ChkReplaceWord(HDICT dictionary, const char *section, const char16_t *word, char16_t *replacement,
                             uint32_t size, uint32_t *verdict, uint32_t *replaced);
ZOVAPI ZOVERR ChkGetLastReplacement(HDICT dictionary, const char *section, char16_t *replacement, uint32_t size,
                                    uint32_t *replaced);
ZOVAPI ZOVERR ChkCreateUDSection(HDICT dictionary, const char *section);
ZOVAPI ZOVERR ChkDeleteUDSection(HDICT dictionary, const char *section);
ZOVAPI ZOVERR ChkIsUDChanged(HDICT dictionary, uint32_t *changed);
ZOVAPI ZOVERR ChkGetUDName(HDICT dictionary, char *name, uint32_t size);
ZOVAPI ZOVERR ChkSaveUD(HDICT dictionary, const char *file, uint32_t format, const char *codeSet);

#endif
