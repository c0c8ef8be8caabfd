// TIFF files with layered pages, and single TIFF pages that our own reader refuses: the module for layered pages reads
// them. Without it they are refused.
#pragma once

#include "IMF/format_module.h"
#include "IMF/image_reader.h"
#include "IMF/tiff_directory.h"
#include "mrcmodule.h"

class MrcDocument {
public:
    explicit MrcDocument(ByteFile &file); // throws 519 without the module, 512 for a file that it cannot open
    ~MrcDocument();
    MrcDocument(const MrcDocument &) = delete;
    MrcDocument &operator=(const MrcDocument &) = delete;

    void read_header(const TiffChain &chain, int32_t number, Page &page);
    void read_line(uint8_t *out); // throws 524 for a line that is lost

private:
    void start_lines();

    struct Stream : MRCSTREAM {
        ByteFile *file = nullptr;
        uint32_t position = 0;
    } stream_;
    FormatModule module_;
    MRCREADER *reader_ = nullptr;
    int32_t pages_ = 0, page_ = 0;
    bool started_ = false; // the lines of this page
    int32_t height_ = 0, line_ = 0;
};

class VednReader : public ImageReader {
public:
    explicit VednReader(ByteFile file) : ImageReader(std::move(file), FT_VEDN) {}

protected:
    int32_t count_pages() override;
    void read_header(int32_t number, Page &page) override;
    bool read_line(uint8_t *out) override;

private:
    std::unique_ptr<TiffChain> chain_;
    std::unique_ptr<MrcDocument> document_;
};
