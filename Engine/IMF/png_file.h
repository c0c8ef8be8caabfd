// PNG files, over the PNG library.
//
// Samples of 16 bits are cut to 8, transparent pixels lie on white. Colours arrive blue first. What a damaged file
// still gives is handed out, with 521.
#pragma once

#include "IMF/block_input.h"
#include "IMF/image_writer.h"

class PngReader : public ImageReader {
public:
    explicit PngReader(ByteFile file);
    ~PngReader() override;

protected:
    void read_header(int32_t number, Page &page) override;
    bool read_line(uint8_t *out) override;

private:
    void inflate();

    struct Library;
    std::unique_ptr<Library> library_;
};

class PngWriter : public ImageWriter {
public:
    explicit PngWriter(ByteFile file);
    ~PngWriter() override;

    void start(const PageToWrite &page) override;
    void line(const uint8_t *pixels) override;
    void finish() override;

private:
    struct Library;
    std::unique_ptr<Library> library_;
    std::vector<uint8_t> line_;
    std::optional<Palette> greys_; // 8-bit pixels become these
};
