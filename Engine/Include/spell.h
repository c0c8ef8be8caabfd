/* The spell module: its settings, and spell contexts behind 16-bit handles.
 *
 * Recognised pages are checked by the Chk functions of chk.h; this module starts and stops their dictionaries.
 * Words are internal codes with a length, UTF-16 or 8-bit texts as the types tell. Sizes of 16-bit texts are in
 * bytes unless said otherwise. Pointers to words and results must not be null.
 *
 * Misread words are corrected on request:
 *
 *     SpellSetLang(0);                              before the page is read, so that letters tell what else they may be
 *     ZovRecognize(page, ".");
 *     SpellAll(page);
 *     AtmConvert(page, "letter.result", 0);         output.h; adds the page to a result file
 *     ZovConvert2Doc("letter.result", "letter.html");
 */
#ifndef SPELL_H
#define SPELL_H

#include "zovtypes.h"

/* ---- start, stop and settings ---- */

ZOVAPI int32_t SpellGetVer(void);
ZOVAPI ZOVERR SpellInit(void);
ZOVAPI ZOVERR SpellQuit(void);
ZOVAPI ZOVERR SpellSetCallback(LPCALLBACKFN callback);
ZOVAPI ZOVERR SpellSetLang(int32_t language);
ZOVAPI ZOVERR SpellGetLang(int32_t *language);
ZOVAPI ZOVERR SpellEnable(uint32_t enable);
ZOVAPI ZOVERR SpellIsEnabled(uint32_t *enabled);
ZOVAPI ZOVERR SpellSetSusLevel(uint32_t level);
ZOVAPI ZOVERR SpellGetSusLevel(uint32_t *level);
ZOVAPI ZOVERR SpellSetCloseMode(uint32_t mode);
ZOVAPI ZOVERR SpellGetCloseMode(uint32_t *mode);
ZOVAPI ZOVERR SpellSetUD(const char *file, const char *section);
ZOVAPI ZOVERR SpellGetUD(char *file, uint32_t fileSize, char *section, uint32_t sectionSize);
ZOVAPI ZOVERR SpellSetPDName(const char *file);
ZOVAPI ZOVERR SpellGetPDName(char *file, uint32_t size);
ZOVAPI ZOVERR SpellGetHandle(uint16_t *handle);
/* Kept for callers that bind them; they do nothing. */
ZOVAPI ZOVERR SpellSetCorrections(uint32_t corrections);
ZOVAPI ZOVERR SpellGetCorrections(uint32_t *corrections);
ZOVAPI ZOVERR SpellGetLastRegexpErr(uint32_t *error, uint32_t *position);

/* ---- languages and contexts ---- */

ZOVAPI ZOVERR SpellGetFirstLang(uint32_t *language);
ZOVAPI ZOVERR SpellGetNextLang(uint32_t *language);
ZOVAPI ZOVERR SpellGetFirstFileName(uint32_t language, char *name, uint32_t size);
ZOVAPI ZOVERR SpellGetNextFileName(char *name, uint32_t size);
ZOVAPI ZOVERR SpellLangInit(int32_t language, int16_t *handle);
ZOVAPI ZOVERR SpellLangClose(int16_t handle);
ZOVAPI ZOVERR SpellGetCodePage(int16_t handle, char *name, uint32_t size);

/* ---- pages ---- */

/* Corrects the misread words of a recognised page and marks the others, under the settings of their zones; the language
 * is that of SpellSetLang. Letters that were read surely stay, and so does a page in another language. The progress
 * callback is told process 6. */
ZOVAPI ZOVERR SpellAll(HIMG image);
ZOVAPI ZOVERR SpellGetWordNum(uint32_t *words);
ZOVAPI ZOVERR SpellGetCorrWordNum(uint32_t *total, uint32_t *alternatives, uint32_t *confusions, uint32_t *wildcards);
/* Suspect words of an image. */
ZOVAPI ZOVERR SpellGetRejectWordNum(HIMG image, uint32_t *words);
ZOVAPI ZOVERR SpellGetFirstCorrWord(int16_t handle, LETTER *letters, uint32_t count, char *text, uint32_t *found);
ZOVAPI ZOVERR SpellGetNextCorrWord(int16_t handle, LETTER *letters, char *text, uint32_t *found);

/* ---- words ---- */

ZOVAPI ZOVERR SpellZoneWord(int16_t handle, HIMG image, uint16_t zone, const uint16_t *word, uint32_t length,
                            uint32_t *verdict);
ZOVAPI ZOVERR SpellZoneHasCB(int16_t handle, HIMG image, uint16_t zone, uint32_t *has);
ZOVAPI ZOVERR SpellSectionWord(int16_t handle, const char *section, const uint16_t *word, uint32_t length,
                               uint32_t *verdict);
ZOVAPI ZOVERR SpellCheckSectionWord(const char *section, const char16_t *word, uint32_t *verdict);
ZOVAPI ZOVERR SpellCheckWord(int16_t handle, const char *word, uint32_t *found);
ZOVAPI ZOVERR SpellInternalWord(int16_t handle, const uint16_t *word, uint32_t length, int32_t *found);
ZOVAPI ZOVERR SpellSuggFirst(int16_t handle, char *text, uint32_t *found);
ZOVAPI ZOVERR SpellSuggNext(int16_t handle, char *text, uint32_t *found);
/* With the punctuation of the word that was checked last; word has room for 255 codes. */
ZOVAPI ZOVERR SpellSuggInternalFirst(int16_t handle, uint16_t *word, uint16_t *length);
ZOVAPI ZOVERR SpellSuggInternalNext(int16_t handle, uint16_t *word, uint16_t *length);

/* ---- user dictionary of a context ---- */

ZOVAPI ZOVERR SpellLoadUD(int16_t handle, const char *file);
ZOVAPI ZOVERR SpellSaveUD(int16_t handle, const char *file);
ZOVAPI ZOVERR SpellCloseUD(int16_t handle);
ZOVAPI ZOVERR SpellGetUDState(int16_t handle, uint32_t *changed);
ZOVAPI ZOVERR SpellCreateSect(int16_t handle, const char *section);
ZOVAPI ZOVERR SpellGetSectionIndex(int16_t handle, const char *section, uint32_t *index);
ZOVAPI ZOVERR SpellDeleteSection(int16_t handle, const char *section);
ZOVAPI ZOVERR SpellGetSectNum(int16_t handle, uint32_t *count);
ZOVAPI ZOVERR SpellGetSect(int16_t handle, uint32_t index, char *name, uint32_t size);
ZOVAPI ZOVERR SpellGetFirstSection(int16_t handle, char *name, uint32_t size);
ZOVAPI ZOVERR SpellGetNextSection(int16_t handle, char *name, uint32_t size);
ZOVAPI ZOVERR SpellSetSectionAttributes(int16_t handle, const char *section, uint32_t attributes);
ZOVAPI ZOVERR SpellGetSectionAttributes(int16_t handle, const char *section, uint32_t *attributes);
ZOVAPI ZOVERR SpellAddWordUD(int16_t handle, const char *section, const char16_t *word, uint32_t attributes,
                             const char16_t *replacement);
ZOVAPI ZOVERR SpellDeleteWordUD(int16_t handle, const char *section, const char16_t *word, uint32_t attributes);
ZOVAPI ZOVERR SpellGetSectWordNum(int16_t handle, uint32_t index, uint32_t *count);
ZOVAPI ZOVERR SpellGetSectWord(int16_t handle, uint32_t index, uint32_t wordIndex, char16_t *word, uint32_t size,
                               uint32_t *attributes, char16_t *replacement, uint32_t replacementSize);
ZOVAPI ZOVERR SpellGetSectLatestInsertPos(int16_t handle, uint32_t index, int32_t *position);
ZOVAPI ZOVERR SpellGetFirstWordUD(int16_t handle, const char *section, char16_t *word, uint32_t size,
                                  uint32_t *attributes, char16_t *replacement, uint32_t replacementSize);
ZOVAPI ZOVERR SpellGetNextWordUD(int16_t handle, char16_t *word, uint32_t size, uint32_t *attributes,
                                 char16_t *replacement, uint32_t replacementSize);
/* size in characters. */
ZOVAPI ZOVERR SpellReplaceWord(int16_t handle, const char *section, const char16_t *word, char16_t *replacement,
                               uint32_t size, uint32_t *verdict, uint32_t *replaced);
ZOVAPI ZOVERR SpellGetLastReplacement(int16_t handle, const char *section, char16_t *replacement, uint32_t size,
                                      uint32_t *replaced);

/* ---- private dictionary of a context ---- */

ZOVAPI ZOVERR SpellLoadPD(int16_t handle, const char *file);
ZOVAPI ZOVERR SpellSavePD(int16_t handle, const char *file);
ZOVAPI ZOVERR SpellClosePD(int16_t handle);
ZOVAPI ZOVERR SpellGetPDState(int16_t handle, uint32_t *changed);
ZOVAPI ZOVERR SpellAddWordToPD(int16_t handle, const uint16_t *word, uint32_t length);
ZOVAPI ZOVERR SpellDeleteWordFromPD(int16_t handle, const uint16_t *word, uint32_t length);
ZOVAPI ZOVERR SpellGetFirstFromPD(int16_t handle, uint16_t *word, uint32_t *length, uint32_t size);
ZOVAPI ZOVERR SpellGetNextFromPD(int16_t handle, uint16_t *word, uint32_t *length, uint32_t size);

#endif
