// Bitmap files: plain and run-length coded ones are read, plain ones written.
//
// Lines come in the order of the file, usually from the bottom, and colours blue first.
#pragma once

#include "IMF/block_input.h"
#include "IMF/image_writer.h"

class BmpReader : public ImageReader {
public:
    explicit BmpReader(ByteFile file);

protected:
    void read_header(int32_t number, Page &page) override;
    bool read_line(uint8_t *out) override;

private:
    void read_palette(Page &page, uint32_t position, size_t entrySize, uint32_t colors);
    void read_runs(uint8_t *out);

    BlockInput input_;
    size_t lineBytes_ = 0, padding_ = 0;
    int32_t width_ = 0;
    int32_t coding_ = 0;  // save format: plain, or runs of 8 or 4 bits
    bool ended_ = false;  // no more runs
    int linesToJump_ = 0; // before a line goes on at column_
    size_t column_ = 0;
    std::vector<uint8_t> pixels_;
};

class BmpWriter : public ImageWriter {
public:
    using ImageWriter::ImageWriter;
    void start(const PageToWrite &page) override;
    void line(const uint8_t *pixels) override;
    void finish() override;

private:
    std::vector<uint8_t> rows_; // from the top; the file has them from the bottom
    size_t rowBytes_ = 0;
};
