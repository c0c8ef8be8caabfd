// What the scripted scanner driver does and hears. The test program owns the script; the driver finds it there.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "scandrv.h"

struct Script {
    std::map<uint32_t, uint32_t> parameters, capabilities, infos;
    std::map<uint32_t, uint32_t> refused;  // codes for setting a parameter
    std::map<uint32_t, uint32_t> unread;   // codes for reading one
    std::map<uint32_t, std::string> texts; // of status codes
    uint32_t specCode = VSC_OK;
    std::string settingsFile, language;

    ScanImageDescriptor image{};
    std::string lines; // of a scan; delivered two at a time
    std::string file;  // for scans into files: what is put there
    int sheets = 1;    // each scan takes one
    int jamAt = 0;     // the sheet that jams
    int scanned = 0;
    std::vector<uint32_t> pixelTypes; // that scans were made with
};
extern Script script __attribute__((visibility("default")));
