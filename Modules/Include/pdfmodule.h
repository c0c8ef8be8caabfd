/* What the PDF reader module offers: QVPdf.so beside the library, with these plain entries.
 *
 * It has two families. The Pd functions open documents and hand out their text; the K7 functions draw one page and
 * deliver it line by line. Pages count from 0 in the first and from 1 in the second. Entries answer a status, 0 for
 * success: 519 for a document that is locked, 512 for one that cannot be read, 521 for a page that cannot be drawn.
 * Each document is read by a program of its own, so several threads may work with several documents; one document
 * serves one call at a time.
 */
#ifndef PDFMODULE_H
#define PDFMODULE_H

#include <string.h>

#include "zovtypes.h"

/* Whether the first 8 bytes of a file are those of a document, of version 1.x or 2.x. */
static inline int BeginsAsPdf(const void *head)
{
    return memcmp(head, "%PDF-1.", 7) == 0 || memcmp(head, "%PDF-2.", 7) == 0;
}

typedef struct tagPDFDOCUMENT *HPDF;

/* A font of a page. */
typedef struct PDFFONT {
    char name[64];
    uint32_t style;    /* LETTER_STYLE_... */
    uint32_t size;     /* points of most of its letters */
    uint32_t embedded; /* not 0: the file brings the font along */
    uint32_t letters;  /* on the page */
    uint32_t reserved[2];
} PDFFONT;
ZOV_STATIC_ASSERT(sizeof(PDFFONT) == 88, "font record");

/* Takes a drawn page. The module fills the record and calls its three operations. */
typedef struct PDFPAGESINK PDFPAGESINK;
typedef struct PDFSINKCALLS {
    int32_t (*SinkStart)(PDFPAGESINK *sink, int32_t unused);     /* 0: the size was all that is wanted */
    int32_t (*SinkLine)(PDFPAGESINK *sink, const uint8_t *line); /* red, green, blue; 0 ends the page */
    int32_t (*SinkStop)(PDFPAGESINK *sink);
} PDFSINKCALLS;
struct PDFPAGESINK {
    const PDFSINKCALLS *calls;
    int32_t height, width;       /* of the whole page, pixels */
    int32_t resolution, divisor; /* dots per inch are resolution / divisor */
    int32_t resolutionDown;      /* the same from line to line: faxes have fewer */
    uint8_t samples, sampleBits; /* 3 and 8 */
};

typedef struct CALLBACK_BLOCK {
    void *host;
    void *reserved1;
    PDFPAGESINK *sink;
    int32_t (*message)(int32_t kind, const char *text, int32_t length); /* may be null, as all that follow */
    void (*idle)(void);
    int32_t (*stop)(void); /* asked every 50 ms in the calling thread; not 0 ends the page */
    void *reserved[4];
} CALLBACK_BLOCK;

#ifdef __cplusplus
extern "C" {
#endif

typedef int32_t PD_START_FN(void); /* PdInit: 199 when the program is missing; PdQuit */
typedef int32_t PD_ISPDF_FN(const char *path);
/* PdGetPageCount: the document need not be open. */
typedef int32_t PD_COUNT_FN(const char *path, uint32_t *count);
typedef int32_t PD_OPEN_FN(const char *path, HPDF *document);
typedef int32_t PD_CLOSE_FN(HPDF document);
/* PdGetLetters: in pixels of the page as it is drawn at 300 dpi. The array is the module's until the next call.
 *   alt2     the number of the letter's font on the page, from 1: what is drawn twice agrees in it
 *   origin   the same number: letters that one wrong table of characters would spoil together
 *   marks    1 on the first of several letters that share one box */
typedef int32_t PD_LETTERS_FN(HPDF document, uint32_t page, LETTER **letters, uint32_t *count);
/* PdGetFonts: PDFFONT records of the page whose letters were asked for last. The array becomes the caller's, of the
 * program allocator. flag: 1 when one of them is not embedded. */
typedef int32_t PD_FONTS_FN(HPDF document, void **fonts, uint32_t *count, uint32_t *flag);
/* PdGetMatchedFontFile: the installed font that stands in for a name. flag: 1 when there is none. */
typedef int32_t PD_FONTFILE_FN(HPDF document, const char *font, char *file, uint32_t size, uint32_t unused,
                               uint32_t *flag);

/* K7_DLL_Init begins a page; it and the arguments belong to the calling thread. */
typedef void K7_INIT_FN(CALLBACK_BLOCK *callbacks);
/* K7_DLL_Passarg: first the path, then "/r=300", "/rgb" or "/gray", "/from=N" and "/to=N" with the same N, and, for a
 * part of the page, "/top=Y" and "/lines=N". With "/r=0" a page that is one black-and-white scan keeps its own pixels. */
typedef void K7_ARGUMENT_FN(const char *argument);
typedef int32_t K7_DO_FN(void);

#ifdef __cplusplus
}
#endif

#endif
