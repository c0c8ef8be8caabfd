/*
 * Answers what a save format is called, whether it takes further pages and which depths it stores.
 * The exported functions look this up through save_format(), and for the ORB formats they also ask
 * whether the library for them is there.
 */
#include "IMF/formats.h"

#include <algorithm>
#include <cstring>

#include "Ground/guard.h"
#include "IMF/orb_file.h"
#include "IMG/registry.h"
#include "img.h"

std::atomic<bool> imf::lzwAllowed{true}, imf::bmpPalette{true}, imf::oneFileAtATime{false};

const SaveFormat &save_format(int32_t format)
{
    static constexpr SaveFormat NONE = {"NONAME", false, 0, 0};
    // The format number is the index, so entries must keep their places, and the unnamed ones hold
    // places too.
    static constexpr SaveFormat FORMATS[] = {
        {"TIFF (no compression)", true, 1, 24},
        {"TIFF (PackBits)", true, 1, 24},
        {"TIFF (Standard G3)", true, 1, 1},
        {"TIFF (FAX G3/1D)", true, 1, 1},
        {"TIFF (FAX G3/2D)", true, 1, 1},
        {"TIFF (FAX G4)", true, 1, 1},
        {"TIFF (LZW)", true, 1, 24},
        {"PCX", false, 1, 24},
        {"NONAME", true, 1, 24}, // DCX
        {"SIMPLE", false, 1, 1},
        {"BMP (no compression)", false, 1, 24},
        {"BMP (compressed)", false, 0, 0},
        {"BMP (compressed)", false, 0, 0},
        {"Microsoft Fax", false, 0, 0},
        {"NONAME", false, 8, 24}, // JPEG in three qualities
        {"NONAME", false, 8, 24},
        {"NONAME", false, 8, 24},
        {"Vorel's KUM", false, 0, 0},
        {"Portable Network Graphic format", false, 1, 24},
        {"Hollbeck's VEDN", false, 0, 0},
        {"GIF", false, 1, 8},
        {"NONAME", true, 1, 24}, // ORB in three variants
        {"NONAME", true, 1, 24},
        {"NONAME", true, 1, 24},
        NONE,
        {"TIFF (JPG)", true, 8, 24},
        NONE,
    };
    return format >= 0 && format < int32_t(std::size(FORMATS)) ? FORMATS[format] : NONE;
}

ZOVERR ImfGetFormatinfo(int32_t format, int32_t size, char *text)
{
    if (!text)
        return ZOV_NULL_POINTER;
    // Fills exactly size bytes: "PCX" in 5 gives three letters and two zeros. A closing zero needs
    // a size above the name's length.
    for (const char *name = save_format(format).name; size > 0; --size)
        *text++ = *name ? *name++ : '\0';
    return ZOV_OK;
}

ZOVERR ImfGetAppendMode(int32_t format, int32_t *append)
{
    if (!append)
        return ZOV_NULL_POINTER;
    return guarded([&] {
        *append = save_format(format).append && (!is_orb(format) || OrbLibrary::is_there());
        return ZOV_OK;
    });
}

ZOVERR ImfMatchFileformat(HIMG handle, int32_t format, uint16_t *bitsPerPixel)
{
    return guarded([&]() -> ZOVERR {
        const ImageTurn turn(handle, PageUse::READS);
        const CImage *image = turn.image();
        if (!image || !bitsPerPixel)
            return ZovSetError(ZOV_PARAMETER, 0, "");
        // The image's depth is moved to the nearest bound: 24 bits become 8 for GIF, and 1 becomes
        // 8 for JPEG. A format that takes no image has both bounds at 0 and so gives 0.
        const SaveFormat &saved = save_format(format);
        *bitsPerPixel = std::clamp<uint16_t>(image->BitsPerPixel(), saved.least, saved.most);
        // The limits of the table would let 4 bits pass for ORB.
        if (is_orb(format) && *bitsPerPixel == 4 && OrbLibrary::is_there())
            *bitsPerPixel = 8;
        return ZOV_OK;
    });
}
