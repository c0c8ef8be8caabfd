// Bar codes in an image, over libzxing: for the modules that read them.
//
// target_link_libraries(${QV_MODULE_TARGET} PRIVATE codes)
//
// libzxing takes longer to load than all else in those modules, and they are all tried at the library's start. So it lies in a
// module of its own, QVCodes.so, which is loaded with the first image and then stays.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "zovtypes.h"

enum CodeFormat : uint32_t {
    CODE_EAN = 1,
    CODE_UPC_A = 2,
    CODE_UPC_E = 4,
    CODE_ITF = 8,
    CODE_39 = 16,
    CODE_128 = 32,
    CODE_CODABAR = 64,
    CODE_93 = 128,
    CODE_PDF417 = 256,
    CODE_DATA_MATRIX = 512,
    CODE_QR = 1024,
    CODE_AZTEC = 2048
};

struct CodeQuery {
    uint32_t formats = 0;
    bool supplements = false; // also of EAN and UPC codes
    bool thorough = true;     // else fast
    bool turned = false;      // also by quarters
    int most = 255;
};

struct FoundCode {
    CodeFormat format;
    std::string bytes; // as the code has them; ITF with all digits, Codabar with both ends
    std::string text;  // the same in UTF-8; empty when they are no text
    bool ucc;          // Code 128 for trade items
    int check;         // value of the last sign of Code 128
    RECT place;
};

// One byte for each pixel, 0 black, others white. Throws std::runtime_error without libzxing.
std::vector<FoundCode> find_codes(const uint8_t *pixels, int width, int height, const CodeQuery &query);
