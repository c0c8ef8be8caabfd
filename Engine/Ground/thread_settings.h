// What each thread has set: ZovGetThreadSettings() gives the calling thread's record, made with these defaults
// on first use. A job runs with a copy of its caller's record.
#pragma once

#include "zovcore.h"

// The image module's part.
struct IMG_TLS {
    ZOVERR error = ZOV_OK;      // of the last failing image operation
    int32_t lineAlignment = 32; // bits, of new bitmaps
    int32_t reconstAngle = 35;
    int32_t interpolation = 1;
    int32_t deskewPadding = -1; // pixel value; -1: the image's own
    LPCALLBACKFN callback = nullptr;
    int32_t step = -1; // of preprocessing; -1 none under way
    int32_t steps = 12;
    int32_t lastPercent = 0;
};

struct ThreadSettingsBlock {
    char fileName[1024] = {};
    int32_t filePage = 0;
    int32_t source = IMG_SOURCE_FILE;
    uint8_t *memoryBits = nullptr;
    IMG_INFO memoryInfo = {0, 0, 300, 300, 0, 1};
    int32_t binarization = 0;
    int32_t conversion = IMG_CONV_NO;
    int32_t brightness = 50;
    int32_t threshold = 128;
    int32_t resolutionEnhancement = IMG_RESENH_AUTO;
    int32_t invert = IMG_INVERT_AUTO;
    int32_t deskew = IMG_DESKEW_AUTO;
    int32_t slope = 0;
    int32_t rotation = IMG_ROTATE_AUTO;
    int32_t stretchMode = IMG_STRETCH_DELETE;
    int32_t lineOrder = IMG_LINEORDER_TOPDOWN;
    int32_t padding = 2;
    int32_t rgbOrder = IMG_RGBORDER_RGB;
    int32_t despeckle = 1;
    int32_t jpegQuality = -1; // -1: the default of image files
    bool keepsScans = false;  // while ImfLoadScan works
    IMG_TLS image;
    LPCALLBACKFN callback = nullptr;
    LPCALLBACKFN2 callback2 = nullptr;
    void *context2 = nullptr;
};

// With the callbacks that were set last by any thread.
ThreadSettingsBlock default_thread_settings();
