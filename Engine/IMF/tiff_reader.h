// TIFF pages in all codings of the save formats. Others are left to the module for layered pages.
#pragma once

#include "IMF/block_input.h"
#include "IMF/fax_decoder.h"
#include "IMF/image_reader.h"
#include "IMF/lzw.h"
#include "IMF/packbits.h"
#include "IMF/tiff_page.h"

class JpegSource;
class MrcDocument;

class TiffReader : public ImageReader {
public:
    explicit TiffReader(ByteFile file);
    ~TiffReader() override;

protected:
    int32_t count_pages() override;
    void read_header(int32_t number, Page &page) override;
    bool read_line(uint8_t *out) override;

private:
    void read_own_header(int32_t number, Page &page);
    void start_decoder();
    void start_strip();
    bool decode(uint8_t *out);
    void judge_followers(bool good);
    void undo_differences(uint8_t *line) const;

    std::unique_ptr<TiffChain> chain_;
    std::unique_ptr<TiffPage> tiff_;
    BlockInput input_;
    std::unique_ptr<FaxDecoder> fax_;
    std::unique_ptr<PackBitsDecoder> packBits_;
    std::unique_ptr<LzwDecoder> lzw_;
    std::unique_ptr<JpegSource> jpeg_;
    std::unique_ptr<MrcDocument> other_;      // reads this page
    int32_t row_ = 0;                         // of the current plane
    size_t strip_ = 0;                        // the next one
    bool stripIsCut_ = false;                 // the file ends before it
    int32_t badLines_ = 0, goodSinceBad_ = 0; // of this strip
    size_t lineBytes_ = 0;                    // as they are stored
    std::vector<uint8_t> line_;
};
