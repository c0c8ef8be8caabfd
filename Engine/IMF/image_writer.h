// What all formats have in common when they are written.
//
//   auto writer = make_writer(ByteFile(...), format);
//   writer->start(page);  writer->line(...), from the top;  writer->finish();
//
// A further page becomes part of the file only in finish(): whatever ends the work before leaves the other pages as
// they were. Failures are thrown.
#pragma once

#include <memory>

#include "IMF/block_output.h"
#include "IMF/image_reader.h"

struct PageToWrite {
    int32_t width = 0, height = 0;
    uint16_t bitsPerPixel = 1;
    int32_t xres = 300, yres = 300;
    int32_t format = 0;
    bool append = false;
    uint16_t photometric = 0;       // of 1-bit TIFF pages
    std::optional<Palette> palette; // of 8-bit pages
    const uint8_t *bits = nullptr;  // the whole image, for formats that choose its colours first
    int32_t bytesPerLine = 0;

    size_t line_bytes() const { return (size_t(width) * bitsPerPixel + 7) / 8; }
};

class ImageWriter {
public:
    explicit ImageWriter(ByteFile file) : file_(std::move(file)), output_(file_) {}
    virtual ~ImageWriter() = default;

    virtual void start(const PageToWrite &page) = 0;
    // line_bytes() of the page; 1 is black, colours are red, green, blue, except for bitmap files.
    virtual void line(const uint8_t *pixels) = 0;
    virtual void finish() = 0;

    int32_t page_number() const { return number_; }

protected:
    const Turn turn_;
    ByteFile file_;
    BlockOutput output_;
    PageToWrite page_;
    int32_t number_ = 0; // that the page has got in its file
    int32_t lines_ = 0;  // written so far
};

// Throws 517 for formats that have no writer.
std::unique_ptr<ImageWriter> make_writer(ByteFile file, int32_t format);
