// What the host wants of the scanner, kept for the process and for settings files. A running scanner is told by the
// functions that set it; what a settings file changes reaches it at its next start.
#pragma once

#include <cstdint>
#include <mutex>
#include <string>

#include "Platform/locks.h"

struct ScanSettings {
    static constexpr int32_t AUTOMATIC = 0x7FFFFFFF; // brightness

    int32_t bitsPerSample = 1;             // a VSC_PIXEL_TYPE
    int32_t area[4] = {0, 0, 9921, 14031}; // left, top, right, bottom in 1/1200 inch: A4
    int32_t paper[2] = {-1, -1};           // width and length in 1/1200 inch; -1 not set
    int32_t paperSource = 1;
    int32_t resolution = 300;
    int32_t contrast = 50, brightness = 50; // per cent
    int32_t dropOutColor = 1, duplex = 1;
    std::string errorLanguage = "English";
};

struct ScanState {
    platform::Mutex mutex; // guards the settings
    ScanSettings settings;

    // Of the scanner that is in use.
    int32_t width = 0, length = 0;
    int32_t contrastUnits = 0, brightnessUnits = 0;
    int32_t greyType = 0;            // the grey or colour pixel type that it started with
    bool balancesBrightness = false; // it cannot, so pages are scanned in grey and made black and white here
};
ScanState &scan_state();

// Loads a page from the scanner; `load` does it. Pages whose brightness is balanced here are scanned in grey meanwhile.
ZOVERR with_balanced_brightness(ZOVERR (*load)(HIMG *), HIMG *image);
