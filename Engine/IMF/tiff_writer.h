// Writes TIFF pages, each in one strip, with the same tags in the same places.
#pragma once

#include "IMF/image_writer.h"
#include "IMF/lzw.h"
#include "IMF/tiff_page.h"

class JpegSink;

// What tells how the data of a page is to be read, and its text: a copied page brings its own.
struct TiffOrigin {
    uint16_t photometric, fillOrder;
    uint32_t t4Options;
    std::string description;
    uint16_t orientation = 1;
};

class TiffWriter : public ImageWriter {
public:
    explicit TiffWriter(ByteFile file);
    ~TiffWriter() override;

    void start(const PageToWrite &page) override;
    void line(const uint8_t *pixels) override;
    void finish() override;

    // Appends a page whose data is coded already: `size` bytes at `offset` of the source.
    void copy(const PageToWrite &page, const TiffOrigin &origin, ByteFile &source, TiffPage::Strip strip);

private:
    void place(const PageToWrite &page, TiffOrigin origin);
    void start_coder(const PageToWrite &page);
    std::vector<uint8_t> directory(uint32_t dataSize) const;
    void link_page();

    std::unique_ptr<TiffChain> chain_; // of the file so far; none for a new one
    TiffOrigin origin_ = {};
    uint32_t directory_ = 0; // of the new page
    std::unique_ptr<CG3G4> fax_;
    std::unique_ptr<LzwEncoder> lzw_;
    std::unique_ptr<JpegSink> jpeg_;
    std::vector<uint8_t> packed_;
};
