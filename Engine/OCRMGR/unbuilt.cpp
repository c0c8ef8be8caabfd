// Functions whose modules are not there yet: each says so.
#include "ocr.h"
ZOVERR ZoneSaveZones(HIMG, const char *) { return ZOV_NOT_LOADED; }
ZOVERR ZoneSaveZonesFilter(HIMG, const char *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ZoneSaveZonesI(HIMG, const char *, int32_t, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR ZoneLoadZones(HIMG, const char *) { return ZOV_NOT_LOADED; }
ZOVERR ZoneLoadAppendZones(HIMG, const char *) { return ZOV_NOT_LOADED; }
ZOVERR ZoneLoadZonesI(HIMG, const char *, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR ZoneLoadZones2(HIMG, const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetSettings(char **) { return ZOV_NOT_LOADED; }
ZOVERR OcrChangeSetting(const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrChangeSettings(const char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrFreeSettingsBuffer(char *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetVote(uint32_t, const uint32_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetVote(uint32_t, uint32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrBarGetTypeName(int32_t, const char **) { return ZOV_NOT_LOADED; }
ZOVERR OcrBarSetEnabled(const uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrBarGetEnabled(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrBarGetLastType(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrICRSetParams(const int32_t *, uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrICRGetParams(int32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrICRSetMethod(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrICRGetMethod(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrICRSetDatabase(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrICRGetDatabase(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrICR2SetParams(const void *, uint32_t, uint8_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrICR2GetParams(void *, uint32_t *, uint8_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrICR2SetSR(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrICR2GetSR(uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrSetICR2KBParam(uint32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrOmrSetParams(uint32_t, uint32_t, int32_t) { return ZOV_NOT_LOADED; }
ZOVERR OcrOmrGetParams(uint32_t *, uint32_t *, int32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetFirstPlugIn(const char **, uint32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetNextPlugIn(const char **, uint32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetFirstImgPlugIn(const char **, uint32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrGetNextImgPlugIn(const char **, uint32_t *, uint32_t *) { return ZOV_NOT_LOADED; }
ZOVERR OcrFilterImg(HIMG *, uint32_t) { return ZOV_NOT_LOADED; }
