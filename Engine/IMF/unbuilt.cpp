// Functions on image files that have no body yet. Each answers a failure, so that a caller never takes the missing
// work for a result; an entry leaves this file when its function arrives.

#include "imf.h"

#pragma GCC diagnostic ignored "-Wunused-parameter"

static constexpr ZOVERR Missing = ZOV_IMF_TYPE;

ZOVERR ImfInit() { return Missing; }
ZOVERR ImfQuit() { return Missing; }
int32_t ImfGetVer() { return 0; }
ZOVERR ImfEL(int32_t on) { return Missing; }
ZOVERR ImfEnableBMPPalette(int32_t on) { return Missing; }
ZOVERR ImfIsBMPPaletteEnabled(int32_t *on) { return Missing; }
ZOVERR ImfSetJPGQuality(int32_t quality) { return Missing; }
ZOVERR ImfGetJPGQuality(int32_t *quality) { return Missing; }
ZOVERR ImfSetImageDescription(const char *text) { return Missing; }
ZOVERR ImfGetImageDescription(char *buffer, size_t size) { return Missing; }
void ImfSetImfMode(int32_t mode) {}
void ImfSetTiffMode(int32_t mode) {}
ZOVERR ImfGetFormatinfo(int32_t format, int32_t size, char *text) { return Missing; }
ZOVERR ImfGetAppendMode(int32_t format, int32_t *append) { return Missing; }
ZOVERR ImfMatchFileformat(HIMG image, int32_t format, uint16_t *bitsPerPixel) { return Missing; }
ZOVERR ImfDetectFileType(const char *path, int32_t *type, uint32_t file) { return Missing; }
ZOVERR ImfGetPageCount(const char *path, int32_t *count) { return Missing; }
ZOVERR ImfGetPageInfo(const char *path, int32_t page, IMG_INFO *info, int32_t *format) { return Missing; }
ZOVERR ImfGetPageInfoEx(uint32_t file, IMG_INFO *info, int32_t *format) { return Missing; }
ZOVERR ImfLoadPage(const char *path, int32_t page, HIMG *image) { return Missing; }
ZOVERR ImfLoadPageRect(const char *path, int32_t page, const RECT *rect, HIMG *image) { return Missing; }
ZOVERR ImfLoad(HIMG *image) { return Missing; }
ZOVERR ImfLoadEx(uint32_t file, HIMG *image) { return Missing; }
ZOVERR ImfSave(const char *path, int32_t format, HIMG image, int32_t append) { return Missing; }
ZOVERR ImfSaveRect(const char *path, int32_t format, HIMG image, const RECT *rect, int32_t append) { return Missing; }
ZOVERR ImfForceSave(const char *path, int32_t format, HIMG image, int32_t append) { return Missing; }
ZOVERR ImfSaveEx(uint32_t file, int32_t format, HIMG image, int32_t append) { return Missing; }
ZOVERR ImfGetPageCountH(int32_t descriptor, int32_t *count) { return Missing; }
ZOVERR ImfGetPageInfoH(int32_t descriptor, int32_t page, IMG_INFO *info, int32_t *format) { return Missing; }
ZOVERR ImfLoadPageH(int32_t descriptor, int32_t page, HIMG *image) { return Missing; }
ZOVERR ImfSaveH(int32_t descriptor, int32_t format, HIMG image, int32_t append) { return Missing; }
ZOVERR ImfSaveRectH(int32_t descriptor, int32_t format, HIMG image, const RECT *rect, int32_t append) { return Missing; }
ZOVERR ImfAppendPage(const char *path, int32_t format, const char *source, int32_t sourcePage) { return Missing; }
ZOVERR ImfInsertPage(HIMG image, int32_t format, const char *path, int32_t position) { return Missing; }
ZOVERR ImfInsertPageCopy(const char *path, int32_t position, const char *source, int32_t sourcePage) { return Missing; }
ZOVERR ImfUpdatePage(HIMG image, int32_t format, const char *path, int32_t page) { return Missing; }
ZOVERR ImfUpdatePageCopy(const char *path, int32_t page, const char *source, int32_t sourcePage) { return Missing; }
ZOVERR ImfDeletePage(const char *path, int32_t page) { return Missing; }
ZOVERR ImfPackFile(const char *path) { return Missing; }
ZOVERR ImfStart(const char *path, int32_t mode, HIMF *file, int32_t typeOrFormat) { return Missing; }
ZOVERR ImfEnd(HIMF file) { return Missing; }
ZOVERR ImfGetFileType(HIMF file, int32_t *type) { return Missing; }
ZOVERR ImfLoadHeader(HIMF file, int32_t page, IMF_HEADER *header) { return Missing; }
ZOVERR ImfLoadHeaderTmp(HIMF *file, int32_t page, IMF_HEADER *header) { return Missing; }
ZOVERR ImfLoadLine(HIMF file, uint8_t *line) { return Missing; }
ZOVERR ImfSeekToLine(HIMF file, int32_t line) { return Missing; }
ZOVERR ImfLoadBody(HIMF file, uint8_t **body) { return Missing; }
ZOVERR ImfIsPalette(HIMF file, int32_t *answer) { return Missing; }
ZOVERR ImfGetPalette(HIMF file, uint8_t *palette) { return Missing; }
ZOVERR ImfGetImageAttrib(HIMF file, uint32_t *attributes) { return Missing; }
ZOVERR ImfSaveHeader(HIMF file, const IMF_HEADER *header, int32_t append, int32_t format, int32_t photometric) { return Missing; }
ZOVERR ImfSaveLines(HIMF file, const IMF_HEADER *header, const uint8_t *lines, int32_t count, int32_t format) { return Missing; }
ZOVERR ImfSaveEnd(HIMF file, const IMF_HEADER *header, int32_t format) { return Missing; }
ZOVERR ImfGetPdfInfo(const char *path, int32_t page, PDFINFO **info) { return Missing; }
ZOVERR ImfFreePdfInfo(PDFINFO *info) { return Missing; }
ZOVERR ImfGetTextFromPdfInfo(const PDFINFO *info, LETTER **letters, uint32_t *count) { return Missing; }
ZOVERR ImfGetFontsFromPdfInfo(const PDFINFO *info, void **fonts, uint32_t *count) { return Missing; }
ZOVERR ImfGetAttribsFromPdfInfo(const PDFINFO *info, uint32_t *attributes) { return Missing; }
ZOVERR ImfSetAttribsToPdfInfo(PDFINFO *info, uint32_t attributes) { return Missing; }
ZOVERR ImfLoadPdfInfoFile(const char *path, PDFINFO **info) { return Missing; }
ZOVERR ImfLoadPdfInfo(uint32_t file, PDFINFO **info) { return Missing; }
ZOVERR ImfSavePdfInfoFile(const char *path, const PDFINFO *info) { return Missing; }
uint16_t *QuantizeColors(const uint8_t *bits, int32_t bytesPerLine, int32_t width, int32_t height, uint8_t *red, uint8_t *green, uint8_t *blue, int32_t colors, uint8_t *palette) { return nullptr; }
int32_t MapColorsToPalette(const uint8_t *line, int32_t lineLength, int32_t width, uint8_t *indices, int32_t indexLength, uint16_t *map) { return 0; }
