/* Documents: ordering a recognised page, the result file, and its conversion to a document.
 *
 * Once per process AtmInit and TxtInit. For each page AtmSort puts the image's letters into reading order and
 * AtmConvert appends the page to a result file; TxtSetTextformat and TxtConvert make a document of that file.
 */
#ifndef OUTPUT_H
#define OUTPUT_H

#include "zovtypes.h"

/* ---- result file ---- */

ZOVAPI int32_t AtmGetVer(void);
ZOVAPI ZOVERR AtmInit(void);
ZOVAPI ZOVERR AtmReset(void);
ZOVAPI ZOVERR AtmQuit(void);

/* Replaces the image's letters by the same letters in zone, cell, paragraph and line order. */
ZOVAPI ZOVERR AtmSort(HIMG image);
/* Appends the page to a result file. Completes the letters' line ends and evens out their sizes on the way. */
ZOVAPI ZOVERR AtmConvert(HIMG image, const char *file, uint32_t flags);
/* Gives the image the letters of one page of a result file; 1025 when it has none. */
ZOVAPI ZOVERR AtmReadAtm(const char *file, uint32_t page, HIMG image);

/* Sizes that nearly agree become the most frequent one. */
ZOVAPI void CharSimit(LETTER *letters, int32_t count, int32_t resolution);
/* Decides from the stroke weights of each zone which letters are bold. */
ZOVAPI void BoldIgazit(LETTER *letters, int32_t count);

/* ---- documents ---- */

/* A request to write a document. */
typedef struct TXTCONVERT {
    const char *ATMName; /* the result file */
    const char *DocName; /* the document */
    uint16_t SusChar;    /* the character that stands for a suspicious one */
} TXTCONVERT;

ZOVAPI int32_t TxtGetVer(void);
ZOVAPI ZOVERR TxtInit(LPCALLBACKFN callback);
ZOVAPI ZOVERR TxtReset(void);
ZOVAPI ZOVERR TxtQuit(void);

/* Formats by their display names; only those whose converter is there. */
ZOVAPI ZOVERR TxtSetTextformat(const char *name);
ZOVAPI ZOVERR TxtGetTextformat(char *name, int32_t size);
ZOVAPI ZOVERR TxtGetfirstTextformat(char *name, int32_t size);
ZOVAPI ZOVERR TxtGetnextTextformat(char *name, int32_t size);
ZOVAPI ZOVERR TxtGetTextformatinfo(const char *name, TXTFORMATINFO *info);
/* 1 when a format was taken out of the list. */
ZOVAPI int32_t DisableFilter(const char *name);

/* A level fills the parameters: 0 and 3 keep the page's look, 1 its paragraphs, others only the text. */
ZOVAPI ZOVERR TxtSetoutputLevel(int32_t level);
ZOVAPI ZOVERR TxtGetoutputLevel(int32_t *level);
/* A null record is left alone.
 *
 * OUTMARK shows what may be misread. Colours: 1 blue, 2 green, 4 red, with 8 bright; 0 none. Texts, in their order, stand
 * before a suspicious letter, a rejected one, one that the code set lacks; before and after a suspicious word; before and
 * after a line, a table row, a paragraph, a zone, a page. Where a picture shows the words of a zone, those around it are left out.
 * PDF, XML and formatted text take no texts. */
ZOVAPI ZOVERR TxtSetoutputParameters(const OUTDOCUMENT *document, const OUTPARAGRAPH *paragraph,
                                     const OUTCHARACTER *character, const OUTMARK *mark);
ZOVAPI ZOVERR TxtGetoutputParameters(OUTDOCUMENT *document, OUTPARAGRAPH *paragraph, OUTCHARACTER *character,
                                     OUTMARK *mark);

ZOVAPI ZOVERR TxtConvert(TXTCONVERT *request);
/* Converts an intermediate file, which is deleted afterwards. */
ZOVAPI ZOVERR ICFConvert(TXTCONVERT *request);

#endif
