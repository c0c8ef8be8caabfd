// JPEG files.
#pragma once

#include "IMF/image_writer.h"
#include "IMF/jpeg_sink.h"
#include "IMF/jpeg_source.h"

class JpegReader : public ImageReader {
public:
    explicit JpegReader(ByteFile file);

protected:
    void read_header(int32_t number, Page &page) override;
    bool read_line(uint8_t *out) override { return source_.line(out); }

private:
    JpegSource source_;
};

class JpegWriter : public ImageWriter {
public:
    explicit JpegWriter(ByteFile file) : ImageWriter(std::move(file)), sink_(output_) {}
    void start(const PageToWrite &page) override;
    void line(const uint8_t *pixels) override { sink_.line(pixels); }
    void finish() override;

private:
    JpegSink sink_;
};
