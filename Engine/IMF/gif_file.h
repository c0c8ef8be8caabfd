// GIF files of one image that fills its screen, with one table of colours.
#pragma once

#include "IMF/block_input.h"
#include "IMF/image_writer.h"
#include "IMF/lzw.h"

class GifReader : public ImageReader {
public:
    explicit GifReader(ByteFile file) : ImageReader(std::move(file), FT_GIF), input_(file_) {}

protected:
    void read_header(int32_t number, Page &page) override;
    bool read_line(uint8_t *out) override;

private:
    void skip_blocks();
    int find_image(Page &page);
    void set_colors(Page &page, Palette palette, int transparent);
    static int32_t pull(void *reader, uint8_t *buffer, int32_t size) noexcept;

    BlockInput input_;
    int blockLeft_ = 0;  // of the data block begun
    bool ended_ = false; // there are no more
    bool isCut_ = false; // the file ends within them
    bool blank_ = false; // both colours of the page are white
    std::unique_ptr<LzwDecoder> lzw_;
    std::vector<uint8_t> pixels_;
};

class GifWriter : public ImageWriter {
public:
    using ImageWriter::ImageWriter;
    ~GifWriter() override;

    // Colour pages need their bits, from which the colours are chosen.
    void start(const PageToWrite &page) override;
    void line(const uint8_t *pixels) override;
    void finish() override;

private:
    Palette choose_colors();
    void flush_block();
    static int32_t push(void *writer, const uint8_t *data, int32_t size) noexcept;

    std::unique_ptr<LzwEncoder> lzw_;
    uint16_t *map_ = nullptr; // of the chosen colours
    std::vector<uint8_t> pixels_, block_;
};
