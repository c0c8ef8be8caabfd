// What the tags of a TIFF page say, checked: pages that this library cannot read are refused here.
#pragma once

#include <optional>
#include <string>

#include "IMF/image_reader.h"
#include "IMF/tiff_directory.h"

enum TiffCompression : uint16_t {
    TiffPlain = 1,
    TiffRuns = 2,
    TiffGroup3 = 3,
    TiffGroup4 = 4,
    TiffLzw = 5,
    TiffOldJpeg = 6,
    TiffJpeg = 7,
    TiffPackBits = 32773
};
enum TiffPhotometric : uint16_t {
    WhiteIsZero = 0,
    BlackIsZero = 1,
    TiffRgb = 2,
    TiffPalette = 3,
    TiffCmyk = 5,
    TiffYcc = 6
};

struct TiffPage {
    TiffPage(ByteFile &file, const TiffChain &chain, int32_t number);

    int32_t width = 0, height = 0;
    uint16_t bitsPerPixel = 1;
    int32_t xres = 300, yres = 300;
    uint16_t compression = TiffPlain;
    uint16_t photometric = BlackIsZero;
    uint16_t fillOrder = 1, predictor = 1;
    uint16_t orientation = 1; // how other programs turn the page to show it
    uint32_t t4Options = 0;
    bool planes = false; // each colour in strips of its own
    int32_t rowsPerStrip = 0;
    struct Strip {
        uint32_t offset, size;
    };
    std::vector<Strip> strips;
    bool lacksStrips = false; // the file ends before it has told where all of them lie
    bool sized = false;       // the file says how long the first one is
    std::optional<Palette> palette;
    std::string description;
    std::vector<uint8_t> jpegTables;

    int32_t format() const; // the save format with this compression

private:
    void read_shape(const TiffDirectory &directory);
    void read_strips(ByteFile &file, const TiffDirectory &directory);
    void read_extras(const TiffDirectory &directory);
};
