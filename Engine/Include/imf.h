/* Image files: what they hold, reading and writing them page by page, editing TIFF files of many pages, and the text
 * layer of PDF pages.
 *
 *   ImfGetPageCount, ImfGetPageInfo, ImfLoadPage    a page as an image
 *   ImfSave                                         an image as a file, or as a further page of one
 *   ImfStart, ImfLoadHeader, ImfLoadLine, ImfEnd    a page line by line
 *
 * Pages count from 0. Names that begin with "*" are files in memory (zovfile.h). Damaged pages are handed out as far as
 * they can be read, lost lines in white.
 *
 * PDF pages are drawn at 300 dpi: in colour, or with 1 bit a pixel where they are loaded whole and hold nothing but black
 * and white. 199: the PDF reader module is missing; 519: the document is locked.
 *
 * A GIF file or a TIFF page with LZW answers 519 until the host calls ImfEL(1) after the start.
 */
#ifndef IMF_H
#define IMF_H

#include <stddef.h>

#include "zovtypes.h"

/* Types of files, as they are detected; the formats to save in are tagIMF_FORMAT in zovtypes.h. */
enum tagIMF_FILETYPE {
    FT_UNKNOWN = 0, FT_TIFF = 1, FT_PCX = 2, FT_DCX = 3, FT_SIMPLE = 4, FT_BMP = 5, FT_AWD = 7, FT_JPEG = 8,
    FT_FAX = 9, FT_PNG = 10, FT_VEDN = 11, FT_GIF = 12, FT_ORB = 13, FT_PDF = 15,
    FT_DETECT = 0xFFFF /* for ImfStart: find out */
};

/* ---- start, stop and settings of the process ---- */

ZOVAPI ZOVERR ImfInit(void);
ZOVAPI ZOVERR ImfQuit(void);
ZOVAPI int32_t ImfGetVer(void);
/* Allows GIF files and TIFF pages with LZW. */
ZOVAPI ZOVERR ImfEL(int32_t on);
ZOVAPI ZOVERR ImfEnableBMPPalette(int32_t on);
ZOVAPI ZOVERR ImfIsBMPPaletteEnabled(int32_t *on);
/* 0 to 100; -1: each format's own. The setting belongs to the calling thread. */
ZOVAPI ZOVERR ImfSetJPGQuality(int32_t quality);
ZOVAPI ZOVERR ImfGetJPGQuality(int32_t *quality);
/* The text that new TIFF pages get (null or "": none), and that of the page read last. */
ZOVAPI ZOVERR ImfSetImageDescription(const char *text);
ZOVAPI ZOVERR ImfGetImageDescription(char *buffer, size_t size);
/* 0: one image file at a time in the whole process, for hosts that know no handles. Whoever opens a file waits until the one
 * before is closed, ImfStart answers the handle 1 and finds out the type itself, and every damaged line is a failure. 1, at
 * the start: any number of files. */
ZOVAPI void ImfSetImfMode(int32_t mode);
/* Without effect. */
ZOVAPI void ImfSetTiffMode(int32_t mode);

/* ---- formats ---- */

/* The name of a save format, cut or filled up with zeros like strncpy does. */
ZOVAPI ZOVERR ImfGetFormatinfo(int32_t format, int32_t size, char *text);
/* 1 when a file of this format takes further pages. */
ZOVAPI ZOVERR ImfGetAppendMode(int32_t format, int32_t *append);
/* The depth that the format would store the image in; 0: it takes none. */
ZOVAPI ZOVERR ImfMatchFileformat(HIMG image, int32_t format, uint16_t *bitsPerPixel);
/* `file`: an open file, or 0 to open the path. */
ZOVAPI ZOVERR ImfDetectFileType(const char *path, int32_t *type, uint32_t file);

/* ---- whole pages ---- */

ZOVAPI ZOVERR ImfGetPageCount(const char *path, int32_t *count);
ZOVAPI ZOVERR ImfGetPageInfo(const char *path, int32_t page, IMG_INFO *info, int32_t *format);
/* The first page of an open file, which may lie inside a document container. */
ZOVAPI ZOVERR ImfGetPageInfoEx(uint32_t file, IMG_INFO *info, int32_t *format);

/* A damaged page may be handed out together with a failure. */
ZOVAPI ZOVERR ImfLoadPage(const char *path, int32_t page, HIMG *image);
/* The same, but a page of a PDF file that is one black-and-white picture keeps its pixels: for documents that show it. */
ZOVAPI ZOVERR ImfLoadScan(const char *path, int32_t page, HIMG *image);
ZOVAPI ZOVERR ImfLoadPageRect(const char *path, int32_t page, const RECT *rect, HIMG *image);
/* The page that the thread's settings name; they move on to the next one, after the last to -1. */
ZOVAPI ZOVERR ImfLoad(HIMG *image);
ZOVAPI ZOVERR ImfLoadEx(uint32_t file, HIMG *image);

/* Without `append` the file is replaced, but only once the new one is complete. 524: the format does not take this
 * depth; ImfForceSave converts a copy instead. */
ZOVAPI ZOVERR ImfSave(const char *path, int32_t format, HIMG image, int32_t append);
ZOVAPI ZOVERR ImfSaveRect(const char *path, int32_t format, HIMG image, const RECT *rect, int32_t append);
ZOVAPI ZOVERR ImfForceSave(const char *path, int32_t format, HIMG image, int32_t append);
ZOVAPI ZOVERR ImfSaveEx(uint32_t file, int32_t format, HIMG image, int32_t append);

/* The same for a file descriptor of the system, whose position stays where it is. */
ZOVAPI ZOVERR ImfGetPageCountH(int32_t descriptor, int32_t *count);
ZOVAPI ZOVERR ImfGetPageInfoH(int32_t descriptor, int32_t page, IMG_INFO *info, int32_t *format);
ZOVAPI ZOVERR ImfLoadPageH(int32_t descriptor, int32_t page, HIMG *image);
ZOVAPI ZOVERR ImfSaveH(int32_t descriptor, int32_t format, HIMG image, int32_t append);
ZOVAPI ZOVERR ImfSaveRectH(int32_t descriptor, int32_t format, HIMG image, const RECT *rect, int32_t append);

/* ---- editing TIFF files of many pages ----
 *
 * Copies keep the compressed data as it is; the source page must be a TIFF page in one strip. Pages that are deleted
 * or replaced stay in the file, out of reach, until it is packed. */

/* format: FF_KEEP, or the source page's own. */
ZOVAPI ZOVERR ImfAppendPage(const char *path, int32_t format, const char *source, int32_t sourcePage);
ZOVAPI ZOVERR ImfInsertPage(HIMG image, int32_t format, const char *path, int32_t position);
ZOVAPI ZOVERR ImfInsertPageCopy(const char *path, int32_t position, const char *source, int32_t sourcePage);
ZOVAPI ZOVERR ImfUpdatePage(HIMG image, int32_t format, const char *path, int32_t page);
ZOVAPI ZOVERR ImfUpdatePageCopy(const char *path, int32_t page, const char *source, int32_t sourcePage);
ZOVAPI ZOVERR ImfDeletePage(const char *path, int32_t page);
ZOVAPI ZOVERR ImfPackFile(const char *path);

/* ---- line by line ----
 *
 * One open file, for one thread. Lines are as long as the header's bytesPerLine says; 1-bit lines have 1 for black,
 * grey ones 0. */

typedef struct tagIMFFILE *HIMF;

/* mode 1 reads a file of the given type, any other writes in the given format. */
ZOVAPI ZOVERR ImfStart(const char *path, int32_t mode, HIMF *file, int32_t typeOrFormat);
ZOVAPI ZOVERR ImfEnd(HIMF file);

ZOVAPI ZOVERR ImfGetFileType(HIMF file, int32_t *type);
ZOVAPI ZOVERR ImfLoadHeader(HIMF file, int32_t page, IMF_HEADER *header);
ZOVAPI ZOVERR ImfLoadHeaderTmp(HIMF *file, int32_t page, IMF_HEADER *header);
ZOVAPI ZOVERR ImfLoadLine(HIMF file, uint8_t *line);
ZOVAPI ZOVERR ImfSeekToLine(HIMF file, int32_t line);
/* All lines in one block of the program allocator. */
ZOVAPI ZOVERR ImfLoadBody(HIMF file, uint8_t **body);
ZOVAPI ZOVERR ImfIsPalette(HIMF file, int32_t *answer);
ZOVAPI ZOVERR ImfGetPalette(HIMF file, uint8_t *palette); /* 3 bytes for each value that a pixel can have */
/* CONV_... of imgproc.h: the order in which lines and colours arrive. */
ZOVAPI ZOVERR ImfGetImageAttrib(HIMF file, uint32_t *attributes);

/* photometric: of 1-bit TIFF pages, 0 when 1 is black. */
ZOVAPI ZOVERR ImfSaveHeader(HIMF file, const IMF_HEADER *header, int32_t append, int32_t format, int32_t photometric);
ZOVAPI ZOVERR ImfSaveLines(HIMF file, const IMF_HEADER *header, const uint8_t *lines, int32_t count, int32_t format);
ZOVAPI ZOVERR ImfSaveEnd(HIMF file, const IMF_HEADER *header, int32_t format);
/* An area of an image (null: all) as a page of the file that is open to be written. */
ZOVAPI ZOVERR SaveRect(HIMF file, int32_t format, HIMG image, const RECT *rect, int32_t append);

/* ---- the text layer of a PDF page ---- */

enum {
    PDFINFO_NO_LETTERS = 1, PDFINFO_FONT_FLAG = 2, /* as the PDF reader gave it */
    PDFINFO_MERGED = 4
};

enum { PDFINFO_FONT_SIZE = 88 };

/* The info stays null for other files and where there is no PDF reader. */
ZOVAPI ZOVERR ImfGetPdfInfo(const char *path, int32_t page, PDFINFO **info);
ZOVAPI ZOVERR ImfFreePdfInfo(PDFINFO *info);
ZOVAPI ZOVERR ImfGetTextFromPdfInfo(const PDFINFO *info, LETTER **letters, uint32_t *count);
ZOVAPI ZOVERR ImfGetFontsFromPdfInfo(const PDFINFO *info, void **fonts, uint32_t *count);
ZOVAPI ZOVERR ImfGetAttribsFromPdfInfo(const PDFINFO *info, uint32_t *attributes);
ZOVAPI ZOVERR ImfSetAttribsToPdfInfo(PDFINFO *info, uint32_t attributes);
ZOVAPI ZOVERR ImfLoadPdfInfoFile(const char *path, PDFINFO **info);
ZOVAPI ZOVERR ImfLoadPdfInfo(uint32_t file, PDFINFO **info);
ZOVAPI ZOVERR ImfSavePdfInfoFile(const char *path, const PDFINFO *info);

/* ---- fonts ----
 *
 * The TrueType fonts of this machine, to match recognised text with. The table is made at the first question, or by
 * InitFontDataTables (193: there is no usable font); it stays the library's and is valid until FreeFontDataTables. */

typedef struct SYS_FONT_SHORT_INFO {
    uint16_t index; /* 65535: the font is not usable, and the rest of the record empty */
    uint16_t unitsPerEm;
    uint8_t panose[10], spare1[2];
    uint32_t serif, italic, bold, spare2; /* 0 or 1 */
    /* 16 roman, 32 swiss, 48 modern, 64 script, 80 decorative; with it 1 fixed pitch, 2 variable */
    uint32_t pitchAndFamily;
    uint16_t characters[62];            /* 0 to 9, A to Z, a to z; their glyphs in font units: */
    uint16_t widths[62], heights[62];
    char family[64], fullName[64], postScriptName[128];
    char file[776];
} SYS_FONT_SHORT_INFO;

ZOVAPI ZOVERR InitFontDataTables(void);
ZOVAPI ZOVERR FreeFontDataTables(void);
ZOVAPI ZOVERR GetFontInfoTable(SYS_FONT_SHORT_INFO **fonts, int32_t *count);

#endif
