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
    bool read_line(uint8_t *out) override { return m_source.line(out); }

private:
    JpegSource m_source;
};

class JpegWriter : public ImageWriter {
public:
    explicit JpegWriter(ByteFile file) : ImageWriter(std::move(file)), m_sink(m_output) {}
    void start(const PageToWrite &page) override;
    void line(const uint8_t *pixels) override { m_sink.line(pixels); }
    void finish() override;

private:
    JpegSink m_sink;
};
