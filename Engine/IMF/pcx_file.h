// PCX files, and DCX files, which are up to 1000 of them behind a table.
//
// A row is made of one to three planes, each packed into runs. Colour rows are handed out plane by plane.
#pragma once

#include "IMF/block_input.h"
#include "IMF/image_writer.h"

class PcxReader : public ImageReader {
public:
    explicit PcxReader(ByteFile file, int32_t type = FT_PCX) : ImageReader(std::move(file), type), input_(file_) {}

protected:
    void read_header(int32_t number, Page &page) override;
    bool read_line(uint8_t *out) override;
    // The page lies between two positions of the file.
    void read_page(Page &page, uint32_t start, uint32_t end);

private:
    void read_palette(Page &page, const uint8_t *head, uint32_t start, uint32_t end);

    void read_row();

    BlockInput input_;
    std::vector<uint8_t> row_; // all planes
    size_t planeBytes_ = 0, plane_ = 0;
};

class DcxReader : public PcxReader {
public:
    explicit DcxReader(ByteFile file) : PcxReader(std::move(file), FT_DCX) {}

protected:
    int32_t count_pages() override;
    void read_header(int32_t number, Page &page) override;

private:
    std::vector<uint32_t> pages_;
};

class PcxWriter : public ImageWriter {
public:
    using ImageWriter::ImageWriter;
    void start(const PageToWrite &page) override;
    void line(const uint8_t *pixels) override;
    void finish() override;

protected:
    void start_page(const PageToWrite &page, uint32_t position);

private:
    void write_runs(size_t bytes);

    uint32_t start_ = 0;
    std::vector<uint8_t> plane_;
};

class DcxWriter : public PcxWriter {
public:
    using PcxWriter::PcxWriter;
    void start(const PageToWrite &page) override;
    void finish() override;

private:
    uint32_t position_ = 0;
    bool newFile_ = false;
};
