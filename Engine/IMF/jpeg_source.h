// Reads a JPEG stream, which may lie inside a TIFF file with its tables apart.
#pragma once

#include <memory>
#include <vector>

#include "IMF/block_input.h"

struct TiffPage;

class JpegSource {
public:
    JpegSource();
    ~JpegSource();

    // Both read the header. They throw 512 when there is none, 519 for other than one, three or four colours.
    void open(ByteFile &file);
    void open_tiff(ByteFile &file, const TiffPage &page);

    struct Header {
        int32_t width, height;
        uint16_t bitsPerPixel; // 8 or 24
        int32_t xres, yres;
    };
    const Header &header() const { return header_; }

    // The first call starts the decoder. Throws 512 when nothing more can be read.
    bool line(uint8_t *out);

private:
    struct Library;
    void read_header();

    std::unique_ptr<Library> library_;
    Header header_ = {};
};
