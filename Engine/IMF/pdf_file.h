// PDF files, over the PDF reader module: pages at 300 dpi, those larger than A0 at fewer, in colour unless only their greys are
// wanted.
//
// The header comes from the page's box; nothing is drawn before the first line is asked for. Lines are fetched piece by
// piece, since a few lines of text can make a picture of gigabytes. A page of nothing but black and white, which is what
// most scans are, is loaded with 1 bit a pixel: it is the scan itself then, bit by bit.
#pragma once

#include "IMF/format_module.h"
#include "IMF/image_reader.h"
#include "IMF/pdf_library.h"

class PdfReader : public ImageReader {
public:
    // path: empty for a file that the caller has opened.
    PdfReader(ByteFile file, const std::string &path);
    ~PdfReader() override;

protected:
    int32_t count_pages() override;
    void read_header(int32_t number, Page &page) override;
    bool lower_depth(Page &page) override;
    bool read_line(uint8_t *out) override;

private:
    void fetch_piece(int32_t first);

    const ModuleFile source_;
    const std::string path_;
    std::unique_ptr<PdfDocument> document_;
    std::vector<uint8_t> piece_; // lines of the page
    int32_t samples_ = 3;        // of a pixel
    int32_t number_ = 0, next_ = 0, pieceStart_ = 0, pieceEnd_ = 0;
};
