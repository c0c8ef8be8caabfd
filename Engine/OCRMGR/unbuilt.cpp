// Functions whose modules are not there: each says so.
#include "ocr.h"

ZOVERR OcrGetSettings(char **) { return ZOV_NOT_LOADED; }
ZOVERR OcrChangeSetting(const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrChangeSettings(const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrFreeSettingsBuffer(char *) { return ZOV_NOT_LOADED; }

// No plug-in can be registered: the lists are at their end, and none is found by its number.
ZOVERR OcrGetFirstPlugIn(const char **, uint32_t *, uint32_t *) { return ZOV_ALREADY_OPEN; }
ZOVERR OcrGetNextPlugIn(const char **, uint32_t *, uint32_t *) { return ZOV_ALREADY_OPEN; }
ZOVERR OcrGetFirstImgPlugIn(const char **, uint32_t *, uint32_t *) { return ZOV_ALREADY_OPEN; }
ZOVERR OcrGetNextImgPlugIn(const char **, uint32_t *, uint32_t *) { return ZOV_ALREADY_OPEN; }
ZOVERR OcrFilterImg(HIMG *, uint32_t) { return ZOV_MODULE_NOT_FOUND; }
