/* The interface for hosts.
 *
 * The road of one page:
 *   ZovInit, ZovLoadImgFilePage, ZovPreprocessImg, ZovLocateZones, ZovRecognize, ZovGetLetters,
 *   ZovSetTextFormat, ZovConvert2Doc, ZovFreeImg, ZovQuit.
 *
 * Functions answer a ZOVERR, 0 for success, unless they say otherwise. Image settings, the source among them, belong to the
 * calling thread; those of recognition and documents belong to the process. Enumerations and switches (0 and 1) travel as
 * 32-bit integers; their values are in zovtypes.h. Pages, zones and languages count from 0.
 *
 * All functions may be called from any thread, from callbacks, and in a process forked at any moment. What cannot be served
 * then answers a code at once. While a page is prepared, divided into zones or recognised, others may read it; what would
 * change or free it answers 779, and ZovQuit 212. The program may end at any moment: long work of other threads is stopped,
 * and their further calls answer 194. */
#ifndef ZOVAPI_H
#define ZOVAPI_H

#include "zovcore.h"
#include "zovfile.h"
#include "zovtypes.h"

/* ---- start and stop ---- */

/* 195: started, but a module is missing; all others work. */
ZOVAPI ZOVERR ZovInit(uint32_t spare);
ZOVAPI ZOVERR ZovQuit(void);
/* Without recognition when `parts` is 0. */
ZOVAPI ZOVERR ZovInitPart(int32_t parts);
ZOVAPI ZOVERR ZovQuitPart(void);
ZOVAPI int32_t ZovGetVersion(void);
/* Answers when the library was built. */
ZOVAPI const char *ZovGetIntVer(int32_t *version);
ZOVAPI ZOVERR ZovGetModulesInfo(ModuleInfoRecord **records, int32_t *count);
ZOVAPI ZOVERR ZovSetOcrPriority(int32_t first, int32_t second);
ZOVAPI ZOVERR ZovSetDefaults(void);
/* The settings of the calling thread and of the process as a text file. Loading goes on behind a key that is not known
 * (207 in the end) and a value that is refused (208), and ZovGetLastError tells the first such line and its number; an empty
 * line between two sections ends it. Scanner settings are only stored: a running scanner hears of them at its next start. */
ZOVAPI ZOVERR ZovSaveSettings(const char *file);
ZOVAPI ZOVERR ZovLoadSettings(const char *file);
/* The sections of that file which belong to this interface; OcrFreeSettingsBuffer frees the text. */
ZOVAPI ZOVERR ImfGetAllSettings(char **text);
ZOVAPI ZOVERR ImfChangeSetting(const char *line);
ZOVAPI ZOVERR ScanGetAllSettings(char **text);
ZOVAPI ZOVERR ScanChangeSetting(const char *line);

ZOVAPI ZOVERR ZovCreateLocks(void);
ZOVAPI ZOVERR ZovDeleteLocks(void);
ZOVAPI ZOVERR ZovExceptionInit(void);
ZOVAPI ZOVERR ZovExceptionQuit(void);
ZOVAPI uint16_t ZovGetExceptionRegisters(uint32_t registers[7]);
ZOVAPI void ZovInstallSETranslator(void);

/* ---- callbacks: called in the thread that set them, or in one that set none of its own ---- */

ZOVAPI ZOVERR ZovSetCBProgMon(LPCALLBACKFN callback);
ZOVAPI ZOVERR ZovGetCallback(LPCALLBACKFN *callback);
ZOVAPI ZOVERR ZovSetCallback2(LPCALLBACKFN2 callback, void *context);
ZOVAPI ZOVERR ZovGetCallback2(LPCALLBACKFN2 *callback, void **context);

/* ---- image settings of the calling thread ---- */

ZOVAPI ZOVERR ZovSetImgFileName(const char *name);
ZOVAPI ZOVERR ZovGetImgFileName(char *name, size_t size);
ZOVAPI ZOVERR ZovSetImgFilePage(int32_t page);
ZOVAPI ZOVERR ZovGetImgFilePage(int32_t *page);
/* Where ZovLoadImg takes pages from: the scanner after ZovInit. ZovLoadImgFilePage needs no source. */
ZOVAPI ZOVERR ZovSetImgSource(int32_t source);
ZOVAPI ZOVERR ZovGetImgSource(int32_t *source);
/* The bitmap stays the caller's, who may free it after ZovLoadImg; its pixels are those of tagIMAGE. Documents take their
 * pictures from a file: save the page and name it with ImgSetPathName, imgapi.h, or they come without (2575). */
ZOVAPI ZOVERR ZovSetImgMemory(uint8_t *bits, const IMG_INFO *info);
ZOVAPI ZOVERR ZovGetImgMemory(uint8_t **bits);
ZOVAPI ZOVERR ZovGetImgMemory2(uint8_t **bits, IMG_INFO *info);
/* IMG_CONVERSION, as pages are loaded: NO keeps their pixels, GRAY their shades. To black and white go AUTO, place by
 * place, GLOBAL, by one threshold for the page, and SET, by the host's. */
ZOVAPI ZOVERR ZovSetImgConvMode(int32_t mode);
ZOVAPI ZOVERR ZovGetImgConvMode(int32_t *mode);
/* How a page that came with its shades becomes black and white to be read: AUTO, GLOBAL or SET. */
ZOVAPI ZOVERR ZovSetImgBinarizationMode(int32_t mode);
ZOVAPI ZOVERR ZovGetImgBinarizationMode(int32_t *mode);
ZOVAPI ZOVERR ZovSetImgBrightness(int32_t brightness); /* 0 to 100, for AUTO */
ZOVAPI ZOVERR ZovGetImgBrightness(int32_t *brightness);
ZOVAPI ZOVERR ZovSetImgThreshold(int32_t threshold); /* 0 to 256, for SET */
ZOVAPI ZOVERR ZovGetImgThreshold(int32_t *threshold);
ZOVAPI ZOVERR ZovSetImgResolEnhancement(int32_t mode); /* IMG_RESENH: pages of few dpi are read enlarged */
ZOVAPI ZOVERR ZovGetImgResolEnhancement(int32_t *mode);
ZOVAPI ZOVERR ZovSetImgInvert(int32_t mode); /* IMG_INVERT */
ZOVAPI ZOVERR ZovGetImgInvert(int32_t *mode);
ZOVAPI ZOVERR ZovSetImgDeskew(int32_t mode); /* IMG_DESKEW: AUTO measures the slope, SET takes the next one */
ZOVAPI ZOVERR ZovGetImgDeskew(int32_t *mode);
ZOVAPI ZOVERR ZovSetImgSlope(int32_t slope); /* per mille */
ZOVAPI ZOVERR ZovGetImgSlope(int32_t *slope);
ZOVAPI ZOVERR ZovSetImgRotation(int32_t rotation); /* IMG_ROTATE: AUTO finds what is up */
ZOVAPI ZOVERR ZovGetImgRotation(int32_t *rotation);
ZOVAPI ZOVERR ZovSetImgStretchMode(int32_t mode); /* IMG_STRETCHMODE, of smaller copies */
ZOVAPI ZOVERR ZovGetImgStretchMode(int32_t *mode);
/* Of bitmaps in the host's memory: IMG_LINEORDER; lines of a multiple of 1, 2 or 4 bytes; IMG_RGBORDER. */
ZOVAPI ZOVERR ZovSetImgFormat(int32_t lineOrder, int32_t padding, int32_t rgbOrder);
ZOVAPI ZOVERR ZovGetImgFormat(int32_t *lineOrder, int32_t *padding, int32_t *rgbOrder);
ZOVAPI ZOVERR ZovSetImgDespeckleMode(int32_t mode); /* 0 or 1 */
ZOVAPI ZOVERR ZovGetImgDespeckleMode(int32_t *mode);
/* -1: the default of image files. */
ZOVAPI ZOVERR ZovSetJPGQuality(int32_t quality);
ZOVAPI ZOVERR ZovGetJPGQuality(int32_t *quality);

/* ---- image files ---- */

/* From the source that the thread has set; a file moves on to its next page. */
ZOVAPI ZOVERR ZovLoadImg(HIMG *image);
/* With the file source, `file` points to the handle of an open file. */
ZOVAPI ZOVERR ZovLoadImgEx(HIMG *image, void *file);
/* Of a damaged file the code tells what is wrong (512, 521), and what could be read is handed out all the same: an image that
 * is not null is to be freed, whatever the answer. Files in memory have names, too: zovfile.h. */
ZOVAPI ZOVERR ZovLoadImgFilePage(const char *file, int32_t page, HIMG *image);
ZOVAPI ZOVERR ZovGetImgFilePageCount(const char *file, int32_t *count);
ZOVAPI ZOVERR ZovGetImgFilePageInfo(const char *file, int32_t page, IMG_INFO *info, int32_t *format,
                                    int32_t *paletted);
ZOVAPI ZOVERR ZovSaveImg(const char *file, int32_t format, HIMG image, int32_t append); /* tagIMF_FORMAT */
ZOVAPI ZOVERR ZovSaveImgArea(const char *file, int32_t format, HIMG image, const RECT *rect, int32_t append);
ZOVAPI ZOVERR ZovMatchImgFileFormat(HIMG image, int32_t format, int32_t *match);
ZOVAPI ZOVERR ZovIsMultipageImgFileFormat(int32_t format, int32_t *enabled);
/* The pages of TIFF files. One that is copied from file to file keeps its data as it is stored; 519 and 524 refuse what cannot be
 * copied so, such as LZW pages and those in several strips. Pages that are deleted or replaced stay in the file, out of reach,
 * until it is packed. */
ZOVAPI ZOVERR ZovAppendImgFilePage(const char *file, const char *source, int32_t page);
ZOVAPI ZOVERR ZovDeleteImgFilePage(const char *file, int32_t page);
ZOVAPI ZOVERR ZovInsertImgFilePage(HIMG image, const char *file, int32_t page, int32_t format);
ZOVAPI ZOVERR ZovCopyImgFilePage(const char *file, int32_t page, const char *target, int32_t targetPage);
ZOVAPI ZOVERR ZovUpdateImgFilePage(HIMG image, const char *file, int32_t page, int32_t format);
ZOVAPI ZOVERR ZovReplaceImgFilePage(const char *file, int32_t page, const char *source, int32_t sourcePage);
ZOVAPI ZOVERR ZovPackImgFile(const char *file);

/* ---- images ---- */

ZOVAPI ZOVERR ZovCreateImg(int32_t width, int32_t height, int32_t xres, int32_t yres, uint16_t bitsPerPixel,
                           HIMG *image);
ZOVAPI ZOVERR ZovFreeImg(HIMG image);
ZOVAPI ZOVERR ZovGetImgInfo(HIMG image, IMG_INFO *info);
/* Fax correction, inversion, rotation and deskew as the thread has set them. Zones and letters have the prepared image's
 * coordinates. */
ZOVAPI ZOVERR ZovPreprocessImg(HIMG image);
/* Documents take pictures, and the pages of a searchable PDF, from the page's file. They show what was put on the page, or
 * inverted in a part of it, once the page is saved again. */
ZOVAPI ZOVERR ZovPutImgArea(const IMG_INFO *info, void *bits, HIMG image, int32_t x, int32_t y, const SIZE *size);
/* The bits are freed with ZovFreeImgArea. */
ZOVAPI ZOVERR ZovGetImgArea(HIMG image, const RECT *rect, const SIZE *size, IMG_INFO *info, void **bits);
ZOVAPI ZOVERR ZovRotateImgArea(HIMG image, const RECT *rect, int32_t rotation, IMG_INFO *info, void **bits);
ZOVAPI ZOVERR ZovFreeImgArea(void *bits);
ZOVAPI ZOVERR ZovInvertImgArea(HIMG image, const RECT *rect);
/* All bits become 0: black on grey and coloured pages, white on those of 1 bit. Documents show the area cleared, too. Text that
 * was read there before stays until the page is read again. */
ZOVAPI ZOVERR ZovClearImgArea(HIMG image, const RECT *rect);
ZOVAPI ZOVERR ZovTransformImg(HIMG image, const RECT *rect, const SIZE *size, uint16_t bitsPerPixel, HIMG *result);
ZOVAPI ZOVERR ZovTransformImgPalette(HIMG image, const RECT *rect, const SIZE *size, HIMG *result);
ZOVAPI ZOVERR ZovConvertImg2BW(HIMG image, int32_t conversion, int32_t brightness, int32_t threshold,
                               int32_t resolutionEnhancement, HIMG *result);
ZOVAPI ZOVERR ZovDetectImgSkew(HIMG image, int32_t *slope, int32_t *rotation);
ZOVAPI ZOVERR ZovRotateImg(HIMG image, int32_t rotation);
/* The slope in per mille. */
ZOVAPI ZOVERR ZovDeskewImg(HIMG image, int32_t slope);
/* Maps points of the page as it was loaded into the prepared image (direction 0) or back (1). */
ZOVAPI ZOVERR ZovTransformCoordinates(HIMG image, int32_t count, POINT *points, int32_t direction);
/* Frees the old image and stores the new one. */
ZOVAPI ZOVERR ZovFilterImg(HIMG *image, int32_t filter); /* a plug-in of OcrGetFirstImgPlugIn, ocr.h */
ZOVAPI ZOVERR ZovDespeckleImg(HIMG image);
ZOVAPI ZOVERR ZovIsImgPalette(HIMG image, int32_t *paletted);
ZOVAPI ZOVERR ZovSetImgPalette(HIMG image, const uint8_t *palette); /* 768 bytes */
ZOVAPI ZOVERR ZovGetImgPalette(HIMG image, uint8_t *palette);

/* An image line by line: one reader and one writer for the process. */
ZOVAPI ZOVERR ZovStartReadImg(HIMG image, const RECT *rect, int32_t rotation, uint16_t *value);
ZOVAPI ZOVERR ZovReadImg(uint8_t *line);
ZOVAPI ZOVERR ZovStopReadImg(void);
ZOVAPI ZOVERR ZovStartWriteImg(const IMG_INFO *info);
ZOVAPI ZOVERR ZovWriteImg(uint8_t *line);
ZOVAPI ZOVERR ZovStopWriteImg(HIMG *image);

/* ---- zones ---- */

/* In a rectangle, or on the whole page for null. */
ZOVAPI ZOVERR ZovLocateZones(HIMG image, const RECT *rect);
ZOVAPI ZOVERR ZovLocateTable(HIMG image, int32_t zone, int32_t force);
/* Zones drawn or located on one copy of a form move to where its print lies on this one, by up to 100 pixels. They lie
 * around what is printed, or within its frames. ZOV_IMG_NOTHING_FOUND leaves them where they are: they lie well, or no
 * place is surely right. */
ZOVAPI ZOVERR ZovImgAutoZonePosition(HIMG image);
ZOVAPI ZOVERR ZovGetZoneCount(HIMG image, int32_t *count);
ZOVAPI ZOVERR ZovGetZoneInfo(HIMG image, ZONE *zone, int32_t index);
ZOVAPI ZOVERR ZovUpdateZone(HIMG image, const ZONE *zone, int32_t index);
ZOVAPI ZOVERR ZovInsertZone(HIMG image, const ZONE *zone, int32_t index);
/* At the end; with `copy` it has the last zone's settings. */
ZOVAPI ZOVERR ZovAddZone(HIMG image, const ZONE *zone, int32_t copy);
ZOVAPI ZOVERR ZovDeleteZone(HIMG image, int32_t index);
ZOVAPI ZOVERR ZovDeleteAllZone(HIMG image);
ZOVAPI ZOVERR ZovSaveZones(HIMG image, const char *file);
/* Saved zones keep their place on the paper. A page file that names no resolution, as no GIF does, counts as 300 dpi: one
 * that was scanned with another first gets its own, through ZovSetImgMemory, or its zones lie beside their fields. */
ZOVAPI ZOVERR ZovLoadZones(HIMG image, const char *file);
ZOVAPI ZOVERR ZovSetDefaultFillingMethod(int32_t method); /* tagFILLINGMETHOD */
ZOVAPI ZOVERR ZovGetDefaultFillingMethod(int32_t *method);
ZOVAPI ZOVERR ZovDetectFillingMethod(HIMG image, int32_t *method);
ZOVAPI ZOVERR ZovSetDecompMethod(uint32_t method); /* 0 automatic, 1 layout, 2 zoning engine, 3 fast */
ZOVAPI ZOVERR ZovGetDecompMethod(uint32_t *method);
ZOVAPI ZOVERR ZovSetNongriddedTableDetect(uint32_t mode); /* 1 on, else off */
ZOVAPI ZOVERR ZovGetNongriddedTableDetect(uint32_t *mode);
/* At most 16 bytes for the zone's engine. */
ZOVAPI ZOVERR ZovSetEngineSpecZoneParams(HIMG image, int32_t zone, const void *data, int32_t length);
ZOVAPI ZOVERR ZovGetEngineSpecZoneParams(HIMG image, int32_t zone, void *data, int32_t length);
ZOVAPI ZOVERR ZovCheckZoneString(HIMG image, int32_t zone, const char16_t *word, uint32_t *verdict);
ZOVAPI ZOVERR Zov2SetSpellUserCBData(HIMG image, int32_t zone, uintptr_t data);

/* ---- recognition, letters, text ---- */

/* Adds the page to a result file. Null: to a new temporary one; ".": to none, the letters stay with the image. A page without
 * anything on it answers 1027, and is added as an empty one.
 *
 * One page is recognised at a time, on all cores. 212 while another thread's is: call again some milliseconds later, or let
 * your threads take turns with a lock of your own. */
ZOVAPI ZOVERR ZovRecognize(HIMG image, const char *resultFile);
/* From any thread: the recognition under way ends with 196, without letters. A progress callback that answers 197 ends it,
 * too, and keeps the letters read so far. */
ZOVAPI ZOVERR ZovAbortProcess(void);
ZOVAPI ZOVERR ZovClearBusy(void);
/* Milliseconds without a sign of life after which preparation, zoning and recognition are given up; -1 never,
 * the work then runs in the calling thread. */
ZOVAPI ZOVERR ZovSetTimeOut(int32_t milliseconds);
ZOVAPI ZOVERR ZovGetTimeOut(int32_t *milliseconds);
/* A copy with Unicode characters (internal codes with I), freed with ZovFreeLetters. What else a letter may be is told only
 * when SpellSetLang (spell.h) has chosen a language before the page is read, which then takes a third longer. */
ZOVAPI ZOVERR ZovGetLetters(HIMG image, LETTER **letters, int32_t *count);
ZOVAPI ZOVERR ZovGetLettersI(HIMG image, LETTER **letters, int32_t *count);
/* Characters that the library does not know count as not read; the last error is then 133, its detail their number. */
ZOVAPI ZOVERR ZovPutLetters(HIMG image, const LETTER *letters, int32_t count);
ZOVAPI ZOVERR ZovFreeLetters(HIMG image, LETTER *letters);
ZOVAPI ZOVERR ZovFreeRecognitionData(HIMG image);
ZOVAPI ZOVERR ZovGetLetters2(HIMG image, void **letters, int32_t *count);
ZOVAPI ZOVERR ZovReleaseLetters2(HIMG image);
/* Adds the page as it is now, with the letters that the host has put. Documents of the result file of ZovRecognize show it as it was
 * read. */
ZOVAPI ZOVERR ZovWriteRDFile(HIMG image, const char *file);
/* `resultFile` null: the page of the last recognition with null, for one document; name a result file to write several. A thread
 * that has not yet freed the page which it recognised itself gets that one, empty or not, whatever others have recognised since.
 * The document "." stays in memory for ZovGetText: of an electronic book its text. Letters that the format's code set lacks are
 * no failure; the last error is then 133, its detail their number. */
ZOVAPI ZOVERR ZovConvert2Doc(const char *resultFile, const char *document);
/* Of the thread's own document, or of the last one when that was made after the host had got the thread's own. A text lasts until the
 * thread that made it frees it or makes another. */
ZOVAPI ZOVERR ZovGetText(void **text, uint32_t *length);
ZOVAPI ZOVERR ZovFreeText(void);
ZOVAPI ZOVERR ZovGetStatistics(STATISTIC *statistic);
ZOVAPI ZOVERR ZovPutStatistics(const STATISTIC *statistic);
/* Which barcode, mark or character engine can do what. */
ZOVAPI ZOVERR ZovGetOcrCapa(int32_t method, int32_t filter, int32_t *can);

/* ---- engines ---- */

/* TRADEOFF_ACCURATE (at the start), _BALANCED or _FAST. */
ZOVAPI ZOVERR ZovSetRMTradeoff(uint32_t tradeoff);
ZOVAPI ZOVERR ZovGetRMTradeoff(uint32_t *tradeoff);
ZOVAPI ZOVERR ZovSetRMSpecParams(int32_t module, const char *text);
ZOVAPI ZOVERR ZovGetRMSpecParams(int32_t module, char *buffer, int32_t size);
ZOVAPI ZOVERR ZovSetRMResident(int32_t module, int32_t resident);
ZOVAPI ZOVERR ZovGetRMResident(int32_t module, int32_t *resident);
ZOVAPI ZOVERR ZovSetHnrParams(const HNR_BOXDATA *box, uint32_t spaces);
ZOVAPI ZOVERR ZovGetHnrParams(HNR_BOXDATA *box, uint32_t *spaces);
ZOVAPI ZOVERR ZovSetHnrMethod(uint32_t method); /* 0 normal, 1 safe */
ZOVAPI ZOVERR ZovGetHnrMethod(uint32_t *method);
ZOVAPI ZOVERR ZovSetHnrStyle(uint32_t style); /* digits as written in 0 Europe, 1 the USA */
ZOVAPI ZOVERR ZovGetHnrStyle(uint32_t *style);
ZOVAPI ZOVERR ZovSetIcr2Params(const ICR2PLUS *params, uint32_t accuracy, uint8_t confidence);
ZOVAPI ZOVERR ZovGetIcr2Params(ICR2PLUS *params, uint32_t *accuracy, uint8_t *confidence);
ZOVAPI ZOVERR ZovSetIcr2SR(uint32_t value);
ZOVAPI ZOVERR ZovGetIcr2SR(uint32_t *value);
ZOVAPI ZOVERR ZovSetIcr2LoadKnowledgeBaseParam(uint32_t value);
ZOVAPI ZOVERR ZovSetOmrParams(uint32_t fill, uint32_t frame, int32_t sensitivity); /* frame: 0 auto, 1 no, 2 yes */
ZOVAPI ZOVERR ZovGetOmrParams(uint32_t *fill, uint32_t *frame, int32_t *sensitivity);
/* Type 19 gives null, the end of the list. */
ZOVAPI ZOVERR ZovGetBarTypeName(int32_t type, const char **name);
ZOVAPI ZOVERR ZovSetBarTypes(const uint32_t *types); /* a BAR_ENA */
ZOVAPI ZOVERR ZovGetBarTypes(uint32_t *types);
ZOVAPI ZOVERR ZovGetLastBarType(uint32_t *type);
ZOVAPI ZOVERR ZovSetVote(uint32_t mode, const uint32_t *engines, uint32_t count);
ZOVAPI ZOVERR ZovGetVote(uint32_t mode, uint32_t *engines, uint32_t *count);
ZOVAPI ZOVERR ZovGetFirstPlugIn(const char **name, uint32_t *id, uint32_t *version);
ZOVAPI ZOVERR ZovGetNextPlugIn(const char **name, uint32_t *id, uint32_t *version);
ZOVAPI ZOVERR ZovSetTrainingFileName(const char *file);
ZOVAPI ZOVERR ZovGetTrainingFileName(char *buffer, uint32_t size);
ZOVAPI ZOVERR ZovSetKelFaxed(uint32_t faxed);
ZOVAPI ZOVERR ZovGetKelFaxed(uint32_t *faxed);
ZOVAPI ZOVERR ZovSetForceSingleColumn(uint32_t single);
ZOVAPI ZOVERR ZovGetForceSingleColumn(uint32_t *single);

/* ---- languages and characters; functions with I take and give internal codes instead of Unicode ---- */

ZOVAPI ZOVERR ZovSetLanguages(const uint32_t *languages); /* a LANG_ENA; ChrGetLanguageInfo, chr.h, names them */
ZOVAPI ZOVERR ZovGetLanguages(uint32_t *languages);
ZOVAPI ZOVERR ZovGetOcrLanguagesCapa(uint32_t *languages);
ZOVAPI ZOVERR ZovSetDefaultFilter(uint32_t filter); /* tagCHR_FILTER */
ZOVAPI ZOVERR ZovGetDefaultFilter(uint32_t *filter);
/* Sizes are in bytes, also those of 16-bit texts. */
ZOVAPI ZOVERR ZovSetLanguagesPlus(const char16_t *characters);
ZOVAPI ZOVERR ZovSetLanguagesPlusI(const uint16_t *characters);
ZOVAPI ZOVERR ZovGetLanguagesPlus(char16_t *buffer, uint32_t size);
ZOVAPI ZOVERR ZovGetLanguagesPlusI(uint16_t *buffer, uint32_t size);
ZOVAPI ZOVERR ZovSetFilterPlus(const char16_t *characters);
ZOVAPI ZOVERR ZovGetFilterPlus(char16_t *buffer, uint32_t size);
ZOVAPI ZOVERR ZovSetNumbersPlusI(const uint16_t *characters);
ZOVAPI ZOVERR ZovGetNumbersPlusI(uint16_t *buffer, uint32_t size);
ZOVAPI ZOVERR ZovSetRejectionSymbol(char16_t symbol);
ZOVAPI ZOVERR ZovSetRejectionSymbolI(uint16_t symbol);
ZOVAPI ZOVERR ZovGetRejectionSymbol(char16_t *symbol);
ZOVAPI ZOVERR ZovGetRejectionSymbolI(uint16_t *symbol);
ZOVAPI ZOVERR ZovSetMissingSymbol(char16_t symbol);
ZOVAPI ZOVERR ZovSetMissingSymbolI(uint16_t symbol);
ZOVAPI ZOVERR ZovGetMissingSymbol(char16_t *symbol);
ZOVAPI ZOVERR ZovGetMissingSymbolI(uint16_t *symbol);
ZOVAPI ZOVERR ZovIsChrEnabled(char16_t character, uint32_t *enabled);
ZOVAPI ZOVERR ZovIsChrEnabledI(uint16_t character, uint32_t *enabled);

ZOVAPI ZOVERR ZovSetCodePage(const char *name);
ZOVAPI ZOVERR ZovGetCodePage(char *buffer, uint32_t size);
ZOVAPI ZOVERR ZovGetFirstCodePage(char *buffer, uint32_t size);
ZOVAPI ZOVERR ZovGetNextCodePage(char *buffer, uint32_t size);
ZOVAPI ZOVERR ZovGetCodePageInfo(const char *name, char *buffer, uint32_t size, uint32_t *type);
/* Hands out the characters that the code page lacks; 134 when there are any. */
ZOVAPI ZOVERR ZovCheckCodePage(char16_t *missing, uint32_t size);
ZOVAPI ZOVERR ZovCheckCodePageI(uint16_t *missing, uint32_t size);
ZOVAPI ZOVERR ZovConvertCodePage2Intern(const uint8_t *bytes, uint16_t *character);
ZOVAPI ZOVERR ZovConvertIntern2CodePage(uint16_t character, uint32_t size, uint8_t *bytes, uint32_t *length);
ZOVAPI ZOVERR ZovConvertCodePage2Unicode(uint8_t byte, char16_t *character);
ZOVAPI ZOVERR ZovConvertUnicode2CodePage(char16_t character, uint8_t *bytes);

/* ---- documents ---- */

/* The names of all formats, such as "HTML 4.0"; 2561 ends. ZovSetTextFormat takes them to the letter, and answers 2563 for any
 * other. Some are written by programs: it answers 2571 for one that is missing, and the last error names it. */
ZOVAPI ZOVERR ZovGetFirstTextFormat(char *buffer, uint32_t size);
ZOVAPI ZOVERR ZovGetNextTextFormat(char *buffer, uint32_t size);
ZOVAPI ZOVERR ZovSetTextFormat(const char *name);
ZOVAPI ZOVERR ZovGetTextFormat(char *buffer, uint32_t size);
ZOVAPI ZOVERR ZovGetTextFormatInfo(const char *name, OUTPUTCONVERTERINFO *info);
ZOVAPI ZOVERR ZovSetOutputLevel(uint32_t level); /* 0 as the page looks, 1 its paragraphs, 2 only text */
ZOVAPI ZOVERR ZovGetOutputLevel(uint32_t *level);
ZOVAPI ZOVERR ZovSetOutputParameters(const OUTDOCUMENT *document, const OUTPARAGRAPH *paragraph,
                                     const OUTCHARACTER *character, const OUTMARK *mark);
ZOVAPI ZOVERR ZovGetOutputParameters(OUTDOCUMENT *document, OUTPARAGRAPH *paragraph, OUTCHARACTER *character,
                                     OUTMARK *mark);

/* ---- spelling ---- */

ZOVAPI ZOVERR ZovGetFirstSpellLanguage(int32_t *language);
ZOVAPI ZOVERR ZovGetNextSpellLanguage(int32_t *language);
/* -2 automatic, -1 none. */
ZOVAPI ZOVERR ZovSetSpellLanguage(int32_t language);
ZOVAPI ZOVERR ZovGetSpellLanguage(int32_t *language);
ZOVAPI ZOVERR ZovSetSpell(uint32_t enable);
ZOVAPI ZOVERR ZovGetSpell(uint32_t *enable);
ZOVAPI ZOVERR ZovSetSpellCorrection(uint32_t enable);
ZOVAPI ZOVERR ZovGetSpellCorrection(uint32_t *enable);
ZOVAPI ZOVERR ZovSetSuspectLevel(uint32_t level); /* of SpellAll, spell.h: 0 marks nothing, 4 the most */
ZOVAPI ZOVERR ZovGetSuspectLevel(uint32_t *level);
ZOVAPI ZOVERR ZovSetSuspect(uint8_t mark);
ZOVAPI ZOVERR ZovGetSuspect(uint8_t *mark);
/* A file that cannot be read is passed over by the pages; ZovOpenMaintenanceUD tells why. */
ZOVAPI ZOVERR ZovSetUserDictionary(const char *file, const char *section);
ZOVAPI ZOVERR ZovGetUserDictionary(char *file, uint32_t fileSize, char *section, uint32_t sectionSize);
ZOVAPI ZOVERR ZovSetVerticalDictionary(const char *file);
ZOVAPI ZOVERR ZovGetVerticalDictionary(char *file, uint32_t size);
ZOVAPI ZOVERR ZovGetVerticalDictionaryInfo(const char *file, uint32_t *type, char *description, uint32_t size);
ZOVAPI ZOVERR ZovOcrSpellGetCorrWordNum(uint32_t *total, uint32_t *alternatives, uint32_t *confusions,
                                        uint32_t *wildcards);
ZOVAPI ZOVERR TestRecognize(HIMG image, int32_t *first, int32_t *second, int32_t *third);
ZOVAPI ZOVERR TestZoneCut(uint32_t cut);

/* ---- the user dictionary, open for maintenance; 2305 while it is closed; null is its first section ----
 * Sizes are in bytes, also those of 16-bit texts; in characters for the two functions that hand out replacements. */

ZOVAPI ZOVERR ZovOpenMaintenanceUD(void);
ZOVAPI ZOVERR ZovCloseMaintenanceUD(void);
ZOVAPI ZOVERR ZovSaveUD(const char *file);
ZOVAPI ZOVERR ZovGetUDState(uint32_t *changed);
ZOVAPI ZOVERR ZovGetFirstSectionUD(char *section, uint32_t size);
ZOVAPI ZOVERR ZovGetNextSectionUD(char *section, uint32_t size);
ZOVAPI ZOVERR ZovDeleteSectionUD(const char *section);
ZOVAPI ZOVERR ZovSetSectionAttributesUD(const char *section, uint32_t flags);
ZOVAPI ZOVERR ZovGetSectionAttributesUD(const char *section, uint32_t *flags);
ZOVAPI ZOVERR ZovGetFirstItemUD(const char *section, char16_t *word, uint32_t size, uint32_t *flags);
ZOVAPI ZOVERR ZovGetNextItemUD(char16_t *word, uint32_t size, uint32_t *flags);
ZOVAPI ZOVERR ZovGetFirstItemUDRep(const char *section, char16_t *word, uint32_t size, uint32_t *flags,
                                   char16_t *replacement, uint32_t replacementSize);
ZOVAPI ZOVERR ZovGetNextItemUDRep(char16_t *word, uint32_t size, uint32_t *flags, char16_t *replacement,
                                  uint32_t replacementSize);
ZOVAPI ZOVERR ZovAddItemUD(const char *section, const char16_t *word, uint16_t flag); /* 1: the word is a pattern */
ZOVAPI ZOVERR ZovAddItemUDRep(const char *section, const char16_t *word, uint16_t flag,
                              const char16_t *replacement);
ZOVAPI ZOVERR ZovDeleteItemUD(const char16_t *word, const char *section, uint32_t flags);
ZOVAPI ZOVERR ZovSpellReplaceWord(const char *section, const char16_t *word, char16_t *replacement, uint32_t size,
                                  uint32_t *verdict, uint32_t *replaced);
ZOVAPI ZOVERR ZovSpellGetLastReplacement(const char *section, char16_t *replacement, uint32_t size,
                                         uint32_t *replaced);
ZOVAPI ZOVERR ZovGetSectNum(uint32_t *count);
ZOVAPI ZOVERR ZovGetSect(uint32_t index, char *section, uint32_t size);
ZOVAPI ZOVERR ZovGetSectWordNum(uint32_t section, uint32_t *count);
ZOVAPI ZOVERR ZovGetSectWord(uint32_t section, uint32_t index, char16_t *word, uint32_t size, uint32_t *flags,
                             char16_t *replacement, uint32_t replacementSize);
ZOVAPI ZOVERR ZovGetSectLatestInsertPos(uint32_t section, int32_t *position);
ZOVAPI ZOVERR ZovSpellZoneWord(HIMG image, int32_t zone, const char16_t *word, int32_t size, uint32_t *verdict);

/* ---- the scanner ----
 *
 * A module drives it, with the codes, masks and values of scandrv.h; none is touched before ZovScanInit. The settings file
 * names the device and its options (null: SCANNER.INI beside the library; "|source=Flatbed": that file, with an option
 * before it). After the start ZovLoadImg scans, until ZovScanQuit or ZovSetImgSource. Each setting is given to the scanner,
 * and what it took is handed out by the getters. Lengths are in 1/1200 inch. 203 without a start; a failure of the scanner
 * answers one of the codes from 258 on, or 256 with that code as detail. */
ZOVAPI ZOVERR ZovScanInit(const char *settingsFile, uint32_t window);
/* 259 while a page comes in: stop that by the progress callback first. */
ZOVAPI ZOVERR ZovScanQuit(void);
/* Takes the next scanner that is connected. */
ZOVAPI ZOVERR ZovTwainSelectSource(void);
ZOVAPI ZOVERR ZovSetScanDefaults(void);
ZOVAPI ZOVERR ZovResetScanner(void);
ZOVAPI ZOVERR ZovScanCheckScannerReady(void);
ZOVAPI ZOVERR ZovSetScanErrMsgLang(const char *language);
ZOVAPI ZOVERR ZovGetScannerModel(char *buffer, size_t size);
ZOVAPI ZOVERR ZovGetScannerManufacturer(char *buffer, size_t size);

ZOVAPI ZOVERR ZovSetScanBitsPerSample(int32_t type); /* 1 black and white, 32 grey, 512 colour */
ZOVAPI ZOVERR ZovGetScanBitsPerSample(int32_t *type);
ZOVAPI ZOVERR ZovGetScanBitsPerSampleCapa(int32_t *types);
ZOVAPI ZOVERR ZovSetScanPaperSize(const SIZE *size);
ZOVAPI ZOVERR ZovGetScanPaperSize(SIZE *size);
ZOVAPI ZOVERR ZovGetScanStandardPaperSize(int32_t paper, uint16_t *width, uint16_t *length);
ZOVAPI ZOVERR ZovSetScanArea(const RECT *area);
ZOVAPI ZOVERR ZovGetScanArea(RECT *area);
ZOVAPI ZOVERR ZovGetScannerSize(SIZE *size);
ZOVAPI ZOVERR ZovGetScanResolutionCapa(uint16_t *resolutions);
ZOVAPI ZOVERR ZovSetScanResolution(int32_t resolution);
ZOVAPI ZOVERR ZovGetScanResolution(int32_t *resolution);
/* Per cent, 0x7FFFFFFF automatic; the second form in the scanner's own units. */
ZOVAPI ZOVERR ZovSetScanBrightness(int32_t percent);
ZOVAPI ZOVERR ZovGetScanBrightness(int32_t *percent);
ZOVAPI ZOVERR ZovSetScanBrightness2(int32_t units);
ZOVAPI ZOVERR ZovGetScanBrightness2(int32_t *units);
ZOVAPI ZOVERR ZovGetScanBrightnessMax(int32_t *units);
ZOVAPI ZOVERR ZovGetScanAutoBrightnessCapa(int32_t *possible);
ZOVAPI ZOVERR ZovSetScanContrast(int32_t percent);
ZOVAPI ZOVERR ZovGetScanContrast(int32_t *percent);
ZOVAPI ZOVERR ZovSetScanContrast2(int32_t units);
ZOVAPI ZOVERR ZovGetScanContrast2(int32_t *units);
ZOVAPI ZOVERR ZovGetScanContrastMax(int32_t *units);
ZOVAPI ZOVERR ZovGetScanAdjustCapa(uint16_t *adjustments);
ZOVAPI ZOVERR ZovSetScanPaperSource(int32_t source); /* 1 glass, 2 feeder, 4 feeder if it has paper, else glass */
ZOVAPI ZOVERR ZovGetScanPaperSource(int32_t *source);
ZOVAPI ZOVERR ZovGetScanPaperSourceCapa(int32_t *sources);
/* 1 or 9 more paper, 0 none, 6 unknown. May draw the next sheet in. */
ZOVAPI ZOVERR ZovGetScanADF(int32_t *feeder);
ZOVAPI ZOVERR ZovSetScanDuplex(int32_t sides);
ZOVAPI ZOVERR ZovGetScanDuplex(int32_t *sides);
ZOVAPI ZOVERR ZovGetScanDuplexCapa(int32_t *sides);
ZOVAPI ZOVERR ZovSetScanDropout(int32_t color);
ZOVAPI ZOVERR ZovGetScanDropout(int32_t *color);
ZOVAPI ZOVERR ZovGetScanDropoutCapa(int32_t *colors);
ZOVAPI ZOVERR ZovSetScanStartMode(uint16_t mode);
ZOVAPI ZOVERR ZovGetScanStartMode(uint16_t *mode);

/* ---- whole pages ---- */

/* Called between pages; 0 ends. `more` is 1 while the file or the feeder may have another page. Behind the last one of a file
 * it is 0, and the work goes on only when the callback has chosen another file or page, or the file holds another sheet.
 * Pictures are taken from the files at the end: those of a sheet that another one has replaced are missing (2575). */
typedef int32_t (*PROC_CALLBACKFN)(int32_t more);
typedef int32_t (*SCAN_PAGE_CALLBACKFN)(int32_t more, void *context);

/* `zones` is a zone file, or null to find the zones. A document holds all pages that were read before a failure, such as
 * 212: another thread was just recognising a page. */
ZOVAPI ZOVERR ZovProcessPage(const char *document, const char *zones);
ZOVAPI ZOVERR ZovProcessPages(const char *document, PROC_CALLBACKFN callback, const char *zones);
/* The first pages of all files (300 at most) that the thread's image file name matches; result files named UTX... stay in
 * the folder for temporary files. The arguments are not used. */
ZOVAPI ZOVERR ZovProcessPagesEx(const char *first, void *second, void *third);
/* From the scanner into an image file; 527 when it exists and its format takes one page only. ZovScanPages goes on while the
 * feeder has paper, or as the callback decides, which hears whether there is more. The next sheet may have been scanned by
 * then, so scanner settings that the callback changes take effect one sheet later. */
ZOVAPI ZOVERR ZovScanPage(const char *file, int32_t format);
ZOVAPI ZOVERR ZovScanPages(const char *file, int32_t format, PROC_CALLBACKFN callback);
ZOVAPI ZOVERR Zov2SetScanPageCallback(SCAN_PAGE_CALLBACKFN callback, void *context);

#ifdef __cplusplus
/* What a handler of processor faults calls: throws the code as an int, or returns when the switch "JIT" is on. */
QV_EXPORT void ZovTranslateSE(uint32_t code, void *pointers);
#endif
#endif
