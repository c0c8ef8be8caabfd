// Builds the bitmap of an image line by line. The height need not be known; the image stays locked meanwhile.
#pragma once

#include "img.h"

class LineWriter {
public:
    struct Format {
        int32_t layout;      // of 24-bit lines: 0, CONV_PLANE_LINES, CONV_PLANES or CONV_BGR
        bool grey;           // colour lines become 8-bit grey
        uint32_t weights[3]; // of the three colours in the order of layout 0, in 1/256
        bool compress;       // the finished bitmap rests compressed
    };

    // Recreates the image without lines. Null with the reason in the error word.
    static std::unique_ptr<LineWriter> open(CImage &image, SIZE size, SIZE resolution, uint16_t bitsPerPixel,
                                            const Format &format);
    // Gives the image its height. What was written stays, also without a finish().
    ~LineWriter();
    LineWriter(const LineWriter &) = delete;
    LineWriter &operator=(const LineWriter &) = delete;

    bool write(const uint8_t *line);
    bool finish();

private:
    LineWriter(CImage &image, int32_t expectedLines, const Format &format);
    uint8_t *room(int32_t line);
    void store(const uint8_t *line, uint8_t *out, int32_t plane) const;

    CImage &image_;
    Format format_;
    int32_t expected_;     // 0 unknown
    int32_t received_ = 0; // lines of the source
    int32_t capacity_ = 0; // lines that the bitmap has room for
    bool failed_ = false, open_ = true;
};
