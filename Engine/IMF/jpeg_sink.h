// Writes a JPEG stream line by line.
#pragma once

#include "IMF/image_writer.h"

class JpegSink {
public:
    explicit JpegSink(BlockOutput &output);
    ~JpegSink();

    // Pages with a palette become colour ones. Throws 519 for 1 bit.
    void start(const PageToWrite &page);
    void line(const uint8_t *pixels);
    void finish();

private:
    struct Library;
    std::unique_ptr<Library> library_;
};
