/* Images for hosts and rooms that work through handles, the image settings of a thread, and its image error word.
 *
 * Every function answers a status and leaves a failure in the calling thread's image error word. 777 means that the
 * handle is no living image. An image that is handed out belongs to the caller, who frees it with ImgFree, unless the
 * function says that the source keeps it. Rectangles exclude their right and bottom edges; null is the whole image.
 *
 * Settings belong to the calling thread. Enumerations (IMG_CONVERSION and the others) are in zovtypes.h.
 */
#ifndef IMGAPI_H
#define IMGAPI_H

#include "zovtypes.h"

/* ---- start, stop, errors, progress ---- */

ZOVAPI ZOVERR ImgInit(void);
ZOVAPI ZOVERR ImgQuit(void);
ZOVAPI ZOVERR ImgGetVer(int32_t *version);
/* Defaults of the image module's part of a thread's settings; the callback stays. */
struct IMG_TLS;
ZOVAPI void ImgInitTls(struct IMG_TLS *tls);

ZOVAPI ZOVERR GetImgErrorCode(void);
/* Stores the code; all but 0 and 780 also become the last error. 1 for code 0, else 0. */
ZOVAPI int32_t SetImgErrorCode(ZOVERR code);
/* Stores the code and answers it. */
ZOVAPI ZOVERR RetImgErrorCode(ZOVERR code);

ZOVAPI ZOVERR ImgSetCallback(LPCALLBACKFN callback);
/* Tells the callback of a stage (PROGRESSMONITOR::process) and answers what it says: 0 goes on. A second 100 in a row
 * is not reported. */
ZOVAPI ZOVERR ImgCallback(int32_t percent, int32_t stage);
/* One step of the preparation under way. */
ZOVAPI ZOVERR PreprocCallback(void);

/* ---- settings ---- */

ZOVAPI ZOVERR ImgSetDefault(void);
/* All settings, a "key = value" a line; the text is the module's and lasts until the thread's next call. */
ZOVAPI ZOVERR ImgGetAllSettings(char **text);
ZOVAPI ZOVERR ImgChangeSetting(char *line);
ZOVAPI ZOVERR ImgChangeAllSettings(char *text);
ZOVAPI ZOVERR ImgFreeSettingsBuffer(void);

ZOVAPI ZOVERR ImgSetImagesource(int32_t source); /* IMG_SOURCE */
ZOVAPI ZOVERR ImgGetImagesource(int32_t *source);
ZOVAPI ZOVERR ImgSetMemory(void *bits, const IMG_INFO *info);
ZOVAPI ZOVERR ImgGetMemory(void **bits, IMG_INFO *info);
ZOVAPI ZOVERR ImgSetBinMethode(int32_t mode); /* IMG_CONVERSION, of the recognition image */
ZOVAPI ZOVERR ImgGetBinMethode(int32_t *mode);
ZOVAPI ZOVERR ImgSetThresholding(int32_t mode); /* IMG_CONVERSION, of images as they are loaded */
ZOVAPI ZOVERR ImgGetThresholding(int32_t *mode);
ZOVAPI ZOVERR ImgSetBrightness(int32_t brightness); /* 0 to 100, for IMG_CONV_AUTO */
ZOVAPI ZOVERR ImgGetBrightness(int32_t *brightness);
ZOVAPI ZOVERR ImgSetThreshold(int32_t threshold); /* 0 to 256, for IMG_CONV_SET */
ZOVAPI ZOVERR ImgGetThreshold(int32_t *threshold);
ZOVAPI ZOVERR ImgSetResolEnhancement(int32_t mode); /* IMG_RESENH */
ZOVAPI ZOVERR ImgGetResolEnhancement(int32_t *mode);
ZOVAPI ZOVERR ImgSetInvert(int32_t mode); /* IMG_INVERT */
ZOVAPI ZOVERR ImgGetInvert(int32_t *mode);
ZOVAPI ZOVERR ImgSetDeskew(int32_t mode); /* IMG_DESKEW */
ZOVAPI ZOVERR ImgGetDeskew(int32_t *mode);
ZOVAPI ZOVERR ImgSetSlope(int32_t slope); /* per mille, for IMG_DESKEW_SET */
ZOVAPI ZOVERR ImgGetSlope(int32_t *slope);
ZOVAPI ZOVERR ImgSetRotation(int32_t rotation); /* IMG_ROTATE */
ZOVAPI ZOVERR ImgGetRotation(int32_t *rotation);
ZOVAPI ZOVERR ImgSetStretchMode(int32_t mode); /* IMG_STRETCHMODE */
ZOVAPI ZOVERR ImgGetStretchMode(int32_t *mode);
ZOVAPI ZOVERR ImgSetLineOrder(int32_t order); /* IMG_LINEORDER */
ZOVAPI ZOVERR ImgGetLineOrder(int32_t *order);
ZOVAPI ZOVERR ImgSetLinePadding(int32_t bytes); /* 1, 2 or 4: lines are a multiple of it; areas answer 211 for others */
ZOVAPI ZOVERR ImgGetLinePadding(int32_t *bytes);
ZOVAPI ZOVERR ImgSetRGBOrder(int32_t order); /* IMG_RGBORDER */
ZOVAPI ZOVERR ImgGetRGBOrder(int32_t *order);
ZOVAPI ZOVERR ImgSetDespeckle(int32_t on);
ZOVAPI ZOVERR ImgGetDespeckle(int32_t *on);
ZOVAPI ZOVERR ImgSetReconstAngle(int32_t angle); /* slopes below it, per mille, leave no steps in 1-bit letters */
ZOVAPI ZOVERR ImgGetReconstAngle(int32_t *angle);
ZOVAPI ZOVERR ImgSetInterpolation(int32_t on); /* grey and colour images are smooth after turning and scaling */
ZOVAPI ZOVERR ImgGetInterpolation(int32_t *on);
ZOVAPI ZOVERR ImgSetDeskewPaddingValue(int32_t value); /* of corners that turning uncovers; -1: the image's own */
ZOVAPI ZOVERR ImgGetDeskewPaddingValue(int32_t *value);

/* ---- images ---- */

/* A new image from the source that the thread has chosen: file, memory or scanner. 771 still hands it out. */
ZOVAPI ZOVERR ImgLoad(HIMG *out);
/* All bits are 0: white for 1 bit, black for the others. */
ZOVAPI ZOVERR ImgNew(int32_t width, int32_t height, int32_t xres, int32_t yres, uint16_t bitsPerPixel, HIMG *out);
/* Wraps the caller's bitmap, which must outlive the image. palette: 768 bytes or null. */
ZOVAPI ZOVERR ImgCreateFromBuffer(int32_t width, int32_t height, int32_t xres, int32_t yres, uint16_t bitsPerPixel,
                                  void *bits, int32_t bytesPerLine, const uint8_t *palette, HIMG *out);
ZOVAPI ZOVERR ImgFree(HIMG image); /* 779 while it is locked */
ZOVAPI ZOVERR ImgGetInfo(HIMG image, IMG_INFO *info);

ZOVAPI ZOVERR ImgSetPalette(HIMG image, const uint8_t *palette);
ZOVAPI ZOVERR ImgIsPalette(HIMG image, int32_t *answer);
ZOVAPI ZOVERR ImgGetPalette(HIMG image, uint8_t *palette); /* 768 bytes */

/* The bits stay where they are until the lock is undone. */
ZOVAPI ZOVERR ImgLockBitmap(HIMG image, void **bits);
ZOVAPI ZOVERR ImgUnlockBitmap(HIMG image);

ZOVAPI ZOVERR ImgFreeZoneBuffer(HIMG image); /* deletes all zones */

/* Letters lie in a block of the program allocator. */
ZOVAPI ZOVERR ImgAttachText(HIMG image, LETTER *letters, int32_t count); /* the image takes them */
ZOVAPI ZOVERR ImgDetachText(HIMG image, LETTER **letters, int32_t *count);
ZOVAPI ZOVERR ImgGetText(HIMG image, LETTER **letters, int32_t *count); /* the image keeps them */

/* Naming an image forgets its history, so do it right after loading. */
ZOVAPI ZOVERR ImgSetPathName(HIMG image, const char *name, int32_t page);
ZOVAPI ZOVERR ImgGetPathName(HIMG image, char *name, int32_t size, int32_t *page);
/* The same of the image that this one was made from in the first place. */
ZOVAPI ZOVERR ImgGetGrayPathName(HIMG image, char *name, int32_t size, int32_t *page);

/* ---- areas ----
 *
 * Bitmaps in the caller's memory have the thread's line order, padding and colour order. */

ZOVAPI ZOVERR ImgInvertArea(HIMG image, const RECT *rect);
ZOVAPI ZOVERR ImgClearArea(HIMG image, const RECT *rect);
/* A copy in another size (null: the same) or turned, freed with ImgFreeArea. */
ZOVAPI ZOVERR ImgGetArea(HIMG image, const RECT *rect, const SIZE *size, IMG_INFO *info, void **bits);
ZOVAPI ZOVERR ImgRotateArea(HIMG image, const RECT *rect, int32_t rotation, IMG_INFO *info, void **bits);
ZOVAPI ZOVERR ImgFreeArea(void *bits);
ZOVAPI ZOVERR ImgPutArea(const IMG_INFO *info, const void *bits, HIMG image, int32_t x, int32_t y, const SIZE *size);

/* ---- new images from old ---- */

/* Another size (null: the same) and depth (0: the same). */
ZOVAPI ZOVERR ImgTransform(HIMG image, const RECT *rect, const SIZE *size, uint16_t bitsPerPixel, HIMG *out);
/* 8 bits with a palette of at most 256 colours. */
ZOVAPI ZOVERR ImgTransformPalette(HIMG image, const RECT *rect, const SIZE *size, HIMG *out);
/* The box around several rectangles with only their contents in it. */
ZOVAPI ZOVERR ImgTransformRegion(HIMG image, const RECT *rects, int32_t count, const SIZE *size,
                                 uint16_t bitsPerPixel, HIMG *out);

/* mode: IMG_CONVERSION; brightness and threshold as in its settings; enhancement: IMG_RESENH. */
ZOVAPI ZOVERR ImgConvert2BW(HIMG image, int32_t mode, uint16_t brightness, uint16_t threshold, int32_t enhancement,
                            HIMG *out);
ZOVAPI ZOVERR ImgCamera2BW(HIMG image, int32_t reserved, int32_t enhancement, HIMG *out);
/* From 24 bits or a palette. */
ZOVAPI ZOVERR ImgConvert2Gray(HIMG image, HIMG *out);
ZOVAPI ZOVERR ImgDetectThreshold(HIMG image, const RECT *rect, uint16_t *threshold);
ZOVAPI ZOVERR ImgBinarizeRect(HIMG image, const RECT *rect, int32_t mode, uint16_t brightness, uint16_t threshold,
                              int32_t enhancement, HIMG *out);

/* ---- the image for recognition ----
 *
 * The source keeps it: never free it, and ask again after a change of settings. */

ZOVAPI ZOVERR ImgGetBinImg(HIMG image, HIMG *out);
/* The stronger form: text zones are binarised each by itself. */
ZOVAPI ZOVERR ImgGetOCRImg(HIMG image, HIMG *out);
ZOVAPI ZOVERR ImgGetGrayImg(HIMG image, HIMG *out);
/* Binarises the non-graphic zones anew into the recognition image. */
ZOVAPI ZOVERR ImgConvertZones2BW(HIMG image);

/* ---- line by line ----
 *
 * Reading, writing, and writing with the thread's conversion to black and white. A handle lives from its start to its
 * stop and belongs to one thread. */

ZOVAPI ZOVERR ImgStartRead(HIMG image, const RECT *rect, int32_t rotation, void **handle, uint16_t *bytesPerLine);
ZOVAPI ZOVERR ImgLineRead(void *handle, uint8_t *line);
ZOVAPI ZOVERR ImgStopRead(void *handle);

ZOVAPI ZOVERR ImgStartWrite(const IMG_INFO *info, void **handle);
ZOVAPI ZOVERR ImgLineWrite(void *handle, const uint8_t *line);
ZOVAPI ZOVERR ImgStopWrite(void *handle, HIMG *out);

/* flags: CONV_... of imgproc.h. palette: 768 bytes or null. */
ZOVAPI ZOVERR ImgStartConv(SIZE size, uint16_t bitsPerPixel, SIZE resolution, int32_t flags, void **handle);
ZOVAPI ZOVERR ImgStartConvP(SIZE size, uint16_t bitsPerPixel, SIZE resolution, int32_t flags, const uint8_t *palette,
                            void **handle);
ZOVAPI ZOVERR ImgLineConv(void *handle, const uint8_t *line);
ZOVAPI ZOVERR ImgStopConv(void *handle, HIMG *out);

/* ---- zones of one filling method ----
 *
 * ImgClearLine takes a copy of each line of the image, from the first on, and leaves only what lies in the zones. Zones
 * that are changed meanwhile are not seen. */
typedef struct ImgClearContext ImgClearContext;
ZOVAPI ZOVERR ImgClearInit(HIMG image, int32_t fillingMethod, ImgClearContext **context);
ZOVAPI ZOVERR ImgClearLine(ImgClearContext *context, uint8_t *line);
ZOVAPI ZOVERR ImgClearQuit(ImgClearContext *context);
/* The same with zones that begin and end along x, for an image whose lines are columns of the page. */
ZOVAPI ZOVERR ImgClear_TextZone_Init(HIMG image, int32_t fillingMethod, ImgClearContext **context);
ZOVAPI ZOVERR ImgClear_TextZone_Quit(ImgClearContext *context);

/* Inverts zones that hold white on black and takes dots out of them; with `restore` 1 the inverted ones are turned
 * back. 1 bit only. */
ZOVAPI ZOVERR ImgInvertZones(HIMG image, int32_t fillingMethod, int32_t restore);
/* Takes dots out of a rectangle (null: the page) that is full of them. */
ZOVAPI ZOVERR ImgFiltRect(HIMG image, const RECT *rect);

/* ---- book spreads ---- */

enum BOOK_SIDE { BOOK_BOTH_PAGES = 0, BOOK_LEFT_PAGE = 1, BOOK_RIGHT_PAGE = 2 }; /* that have content */
typedef struct BOOKSPLIT { int32_t x, side; } BOOKSPLIT; /* the column to cut at, -1: no spread */

ZOVAPI ZOVERR DetectBook(HIMG image, BOOKSPLIT *out);
/* The size of the pages that spreads are cut into, in 1/1440 inch: all the same, next to the cut. Reset: that of the next
 * spread. At the start, and with a width of -1, each spread is cut exactly in two. */
ZOVAPI int32_t ImgResetBookSize(void);                              /* 0 */
ZOVAPI int32_t ImgSetBookSize(int32_t width, int32_t height);       /* the width */
ZOVAPI int32_t ImgGetBookSize(int32_t *width, int32_t *height);     /* the height */
/* A column of a 1-bit bitmap as a line: the top pixel comes first. */
ZOVAPI void ColumnToRow(const uint8_t *bits, int32_t x, int32_t height, int32_t bytesPerLine, uint8_t *row);

/* ---- a page to read, and a small one to look at ----
 *
 * Both come out of one pass: the page in black and white, prepared for recognition, and its view, in grey or colour and
 * smaller above 150 dpi. Black-and-white pages have no view. These calls change the thread's settings for deskewing and
 * turning. */

enum VIEW_FLAGS {
    VIEW_FIND_ROTATION = 1, VIEW_NO_DESKEW = 2,
    VIEW_BOOK = 4,     /* book spreads are cut in two; finds the rotation too */
    VIEW_WHOLE = 0x80  /* the view is as large as the page */
};

/* Not 0 stops, with 196. */
typedef int32_t (*IMG_VIEW_PROGRESS)(void *data, int32_t percent);
/* What the host hands in when no file is named. 0: fills size, resolution, depth and layout (CONV_... of imgproc.h); 1: the
 * next lines, null behind the last; 2: the page is given up. */
typedef ZOVERR (*IMG_LOAD_CALLBACK)(int32_t what, void *data, SIZE *size, SIZE *resolution, int32_t *bitsPerPixel,
                                    int32_t *layout, uint8_t **lines, int32_t *bytesPerLine, int32_t *count);
ZOVAPI void ImgSetImgLoadCallback(IMG_LOAD_CALLBACK callback);

/* From a file; without a name from the callback, or else from the scanner. images: page, view, and of the right page of a
 * spread both again; count says how many. A file that breaks off gives what was read, with a failure. */
ZOVAPI ZOVERR ImgLoadImage2(const char *file, int32_t page, uint32_t flags, int32_t *book, HIMG images[4], int32_t *count,
                            void *data, IMG_VIEW_PROGRESS progress);
ZOVAPI ZOVERR ImgLoadImage(const char *file, int32_t page, uint32_t flags, HIMG *recognition, HIMG *view, void *data,
                           IMG_VIEW_PROGRESS progress);

/* Line by line, with a view smaller by `reduction` (1 to 4). Null and 0 are failures; StopDownLoadImg ends the download in
 * any case. */
typedef struct tagDOWNLOAD *HDOWNLOAD;
ZOVAPI HDOWNLOAD StartDownLoadImg(SIZE size, SIZE resolution, uint16_t bitsPerPixel, const uint8_t *palette,
                                  int32_t reduction, int32_t layout);
ZOVAPI int32_t DownLoadImgLine(HDOWNLOAD download, const uint8_t *line);
ZOVAPI int32_t StopDownLoadImg(HDOWNLOAD download, int32_t flags, HIMG recognition[2], HIMG view[2]);

/* ---- preparation of a page ---- */

/* All steps that the settings ask for. 196: the callback stopped it; the steps done so far stay. */
ZOVAPI ZOVERR ImgPreprocess(HIMG image);
ZOVAPI ZOVERR ImgDetectSkew(HIMG image, int32_t *slope, int32_t *rotation);
ZOVAPI ZOVERR ImgRotate(HIMG image, int32_t rotation); /* IMG_ROTATE */
ZOVAPI ZOVERR ImgDeskew(HIMG image, int32_t slope); /* per mille */
/* By slope.x pixels in slope.y; smaller slopes than the limit, per mille, stay. -1: the usual limit. */
ZOVAPI ZOVERR ImgDeskewV(HIMG image, POINT slope, int32_t limit);
/* Doubles the lines of a fax of standard resolution. */
ZOVAPI ZOVERR ImgFaxCorrection(HIMG image);

ZOVAPI ZOVERR ImgAskFaxCorrection(HIMG image, int32_t *answer);
ZOVAPI ZOVERR ImgAskInversion(HIMG image, int32_t *answer);
ZOVAPI ZOVERR ImgAskSlope(HIMG image, int32_t *slope);
ZOVAPI ZOVERR ImgAskRotation(HIMG image, int32_t *rotation); /* IMG_ROTATE */

typedef struct IMG_PREPROC { int32_t rotation, slope, faxCorrected, inverted; } IMG_PREPROC;
ZOVAPI ZOVERR ImgGetPreproc(HIMG image, IMG_PREPROC *done);
ZOVAPI ZOVERR ImgDoPreproc(HIMG image, const IMG_PREPROC *steps); /* the same steps on another copy of the page */

/* An area that was cleared when the page had this size, and these steps behind it. */
typedef struct IMG_CLEARED { IMG_PREPROC done; SIZE page; RECT rect; int32_t white; } IMG_CLEARED;

#ifdef __cplusplus

class CImage;

/* A failure that concerns a file. */
QV_EXPORT int32_t SetImgErrorCode(ZOVERR code, const char *file);
/* The last error becomes the image error word. */
QV_EXPORT int32_t SetImgErrorCode();

/* Writes into an image of the caller's, which is deleted when the start fails. */
QV_EXPORT ZOVERR ImgStartWrite(const IMG_INFO *info, CImage *image, void **handle);

enum {
    BIN_ENHANCED = 0, /* larger where the resolution is low and the settings say so */
    BIN_PLAIN = 1,    /* the size of the source */
    BIN_ANY = 2,      /* what there is already, else plain */
    BIN_RECOGNITION = 3
};
/* The black-and-white image of an image, which keeps it; null on failure. 1-bit images may be their own. */
ZOVAPI CImage *GetBinImg(CImage *image, int32_t mode);
/* Binarises one rectangle anew into the recognition image. */
ZOVAPI ZOVERR ImgConvertRect2BW(CImage *image, const RECT *rect);
/* A new image, binarised globally and then zone by zone on zones found for the purpose. */
ZOVAPI ZOVERR ImgBinarizeInZones(CImage *image, CImage **out);

/* The pixel value for corners that a deskew uncovers. */
ZOVAPI int32_t GetDeskewFillValue(const CImage *image);
/* A fax page of standard resolution with twice the lines; 771 for any other page. */
ZOVAPI ZOVERR ImgStdFax(CImage *image, HIMG *out, int32_t smooth);

/* The same from an image in memory. */
ZOVAPI ZOVERR CreateViewAndOCRHimg(HIMG source, HIMG &recognition, HIMG &view);

/* Of a locked 1-bit page with zones, and their beginnings and ends along x. */
ZOVAPI BOOKSPLIT CutPages(CImage *image, const ImgClearContext *zones);
/* Pages that are not asked for stay null; x -1 makes none. */
ZOVAPI ZOVERR ImgCutInTwo(int32_t x, int32_t side, CImage *image, HIMG *left, HIMG *right);

/* Larger 8-bit areas: twice, and one and a half times. The old forms take means of two, the others look at four. */
ZOVAPI ZOVERR ImgDup(CImage *out, CImage *image, const RECT *rect);
ZOVAPI ZOVERR ImgDup_Old(CImage *out, CImage *image, const RECT *rect);
ZOVAPI ZOVERR Img3_2_Res(CImage *out, CImage *image, const RECT *rect);
ZOVAPI ZOVERR Img3_2_Res_Old(CImage *out, CImage *image, const RECT *rect);

ZOVAPI void ImgGetGrayWeights(uint32_t *red, uint32_t *green, uint32_t *blue);

#endif
#endif
