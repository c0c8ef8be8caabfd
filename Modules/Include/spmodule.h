/* What a spell module offers: a shared object named QVSp<Name>.so beside the library, with these plain entries.
 *
 * Every entry answers 0 for success. Words and suggestions are texts in the code set that SP_GetCodePage names,
 * or UTF-16 when it names "Unicode". Suggestions are those for the word that the handle checked last; the library
 * calls a handle from one thread at a time, different handles at once.
 */
#ifndef SPMODULE_H
#define SPMODULE_H

#include "zovtypes.h"

enum { SP_TEXT = 68 }; /* room for a suggestion or match and its end, in characters */

/* A word list that a module serves. */
typedef struct SPLANGREC {
    uint32_t language;  /* number of the language */
    char text[72];      /* names the list; at most 63 characters count */
    uint8_t additional; /* not 0: a trade dictionary beside the language's own */
    uint8_t reserved[3];
} SPLANGREC;
ZOV_STATIC_ASSERT(sizeof(SPLANGREC) == 80, "word list record");

/* What a dictionary file tells about itself. */
typedef struct SPFILEINFO {
    uint32_t language;
    char text[64];
} SPFILEINFO;
ZOV_STATIC_ASSERT(sizeof(SPFILEINFO) == 68, "dictionary file record");

#ifdef __cplusplus
extern "C" {
#endif

/* SP_GetFirstLang, SP_GetNextLang: the word lists; anything but 0 after the last. */
typedef uint32_t SP_LANG_FN(SPLANGREC *record);
/* SP_Init */
typedef uint32_t SP_INIT_FN(const SPLANGREC *record, uint32_t *handle);
/* SP_Close */
typedef uint32_t SP_CLOSE_FN(uint32_t handle);
/* SP_GetCodePage: size is 80. */
typedef uint32_t SP_CODEPAGE_FN(uint32_t handle, char *name, uint32_t size);
/* SP_IsGoodWord */
typedef uint32_t SP_WORD_FN(uint32_t handle, const void *word, uint32_t *found);
/* SP_SuggFirst, SP_SuggNext: more is not 0 while a suggestion was written. */
typedef uint32_t SP_SUGGEST_FN(uint32_t handle, void *text, uint32_t *more);
/* SP_WildFirst: known words that fit a pattern with "?" for one character; SP_WildNext the others. */
typedef uint32_t SP_WILDFIRST_FN(uint32_t handle, const void *pattern, void *match, uint32_t *found);
typedef uint32_t SP_WILDNEXT_FN(uint32_t handle, void *match, uint32_t *found);
/* SP_GetFirstFileName, SP_GetNextFileName: the files behind a language's lists. */
typedef uint32_t SP_FIRSTFILE_FN(uint32_t language, char *name, uint32_t size);
typedef uint32_t SP_NEXTFILE_FN(char *name, uint32_t size);
/* SP_Load opens a dictionary file; its handle serves all entries above that take one. */
typedef uint32_t SP_LOAD_FN(const char *file, uint32_t *handle, SPFILEINFO *info);

#ifdef __cplusplus
}
#endif

#endif
