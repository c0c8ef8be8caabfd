// What the save formats are called and take, and the switches of the module.
#pragma once

#include <atomic>

#include "IMF/byte_file.h"
#include "imf.h"

struct SaveFormat {
    const char *name;
    bool append;         // takes further pages
    uint8_t least, most; // bits per pixel that it stores; 0: it takes no image
};

const SaveFormat &save_format(int32_t format);

inline bool is_tiff(int32_t format) { return (format >= FF_TIFNO && format <= FF_TIFLZW) || format == FF_TIFJPG; }
inline bool is_bmp(int32_t format) { return format >= FF_BMP_NO && format <= FF_BMP_RLE4; }
inline bool is_orb(int32_t format) { return format >= FF_ORB1 && format <= FF_ORB3; }
// Formats that are refused until the host allows them.
inline bool uses_lzw(int32_t format) { return format == FF_TIFLZW || format == FF_GIF; }

namespace imf {
extern std::atomic<bool> lzwAllowed, bmpPalette;
}

// Throws 524 for a file of no known type.
int32_t detect_type(ByteFile &file);
