// What the host wants of the scanner, kept for the process and for settings files. It reaches a running scanner at its
// next start.
#pragma once

#include <cstdint>
#include <mutex>
#include <string>

struct ScanSettings {
    static constexpr int32_t AUTOMATIC = 0x7FFFFFFF; // brightness

    int32_t bitsPerSample = 1;
    int32_t area[4] = {0, 0, 9921, 14031}; // left, top, right, bottom in 1/1200 inch: A4
    int32_t paper[2] = {-1, -1};           // width and length in 1/1200 inch; -1 not set
    int32_t paperSource = 1;
    int32_t resolution = 300;
    int32_t contrast = 50, brightness = 50; // per cent
    int32_t dropOutColor = 1, duplex = 1;
    std::string errorLanguage = "English";
};

struct ScanState {
    std::mutex mutex; // guards the settings
    ScanSettings settings;
};
ScanState &scan_state();
