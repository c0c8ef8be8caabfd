// Raw 1-bit pages: two 16-bit numbers, bytes in a line and lines, then the lines from the top.
#pragma once

#include "IMF/block_input.h"
#include "IMF/image_writer.h"

class SimpleReader : public ImageReader {
public:
    explicit SimpleReader(ByteFile file);

protected:
    void read_header(int32_t number, Page &page) override;
    bool read_line(uint8_t *out) override;

private:
    BlockInput input_;
    size_t lineBytes_ = 0;
};

class SimpleWriter : public ImageWriter {
public:
    using ImageWriter::ImageWriter;
    void start(const PageToWrite &page) override;
    void line(const uint8_t *pixels) override;
    void finish() override;
};
