#include "IMF/image_reader.h"

#include <cstring>

#include "Ground/guard.h"
#include "Ground/stop_point.h"
#include "imgproc.h"

bool Page::planes() const { return layout & (CONV_PLANES | CONV_PLANE_LINES); }

void Page::fit(uint32_t fileSize)
{
    constexpr int32_t WIDEST_LINE = 1 << 20;
    if (width <= 0 || height <= 0)
        throw ZOV_IMF_FORMAT;
    if (width > WIDEST_LINE)
        throw ZOV_IMF_SIZE;
    const int64_t bits = int64_t(width) * bitsPerPixel;
    const int64_t padded = bitsPerPixel == 1 ? (bits + 15) / 16 * 2 : (bits + 31) / 32 * 4;
    const int64_t size = padded * height;
    if (size > INT32_MAX - 65536)
        throw ZOV_IMF_SIZE;
    // No format packs a page tighter than this, so the file cannot hold it. Broken headers end here before they cost
    // memory or time.
    constexpr int64_t BLANK_BYTES = 64 << 20, TIGHTEST_PACKING = 4096, BLANK_LINES = 65536, LINES_IN_BYTE = 8;
    if (!drawn && (size > BLANK_BYTES + TIGHTEST_PACKING * fileSize || height > BLANK_LINES + LINES_IN_BYTE * fileSize))
        throw ZOV_IMF_READ;
    bytesPerLine = int32_t(padded);
    lineBytes = planes() ? width : int32_t((bits + 7) / 8);
    lines = planes() ? 3 * height : height;
}

uint8_t Page::white() const
{
    if (bitsPerPixel == 1)
        return 0;
    if (!palette)
        return 255;
    int lightest = 0, best = -1;
    for (int i = 0; i < 1 << bitsPerPixel; ++i) {
        const int light = (*palette)[3 * i] + (*palette)[3 * i + 1] + (*palette)[3 * i + 2];
        if (light > best) {
            best = light;
            lightest = i;
        }
    }
    return uint8_t(bitsPerPixel == 4 ? lightest * 17 : lightest);
}

IMF_HEADER Page::header() const { return {nullptr, width, height, bytesPerLine, xres, yres, bitsPerPixel}; }

int32_t ImageReader::page_count()
{
    if (pages_ < 0)
        pages_ = count_pages();
    return pages_;
}

const Page &ImageReader::start_page(int32_t number)
{
    if (page_count() == 0)
        throw ZOV_IMF_NO_PAGES;
    if (number < 0 || number >= page_count())
        throw type_ == FT_TIFF ? ZOV_IMF_FORMAT : ZOV_IMF_PAGE;
    number_ = -1;
    Page page;
    read_header(number, page);
    page.fit(file_.limit());
    page_ = page;
    number_ = number;
    line_ = lostLines_ = 0;
    dataEnded_ = false;
    return page_;
}

const Page &ImageReader::start_whole_page(int32_t number)
{
    start_page(number);
    if (lower_depth(page_))
        page_.fit(file_.limit());
    return page_;
}

ZOVERR ImageReader::line(uint8_t *out)
{
    ZOVERR code = ZOV_OK;
    bool good = false;
    try {
        if (number_ < 0 || line_ >= page_.lines)
            code = ZOV_IMF_READ;
        else
            good = read_line(out);
    } catch (tagZOVERR thrown) {
        code = thrown;
    }
    const size_t bytes = size_t(page_.lineBytes);
    hasLostLine_ = !good && !code && !dataEnded_;
    lostLines_ += hasLostLine_ || (dataEnded_ && lostLines_ > 0); // a page that only ends early has lost nothing
    if (!good && !code && turn_.is_taken())
        code = ZOV_IMF_LINE; // hosts of this mode want to hear of every damaged line
    if (!good) {
        std::memset(out, page_.white(), bytes);
    } else if (page_.inverted) {
        for (size_t i = 0; i < bytes; ++i)
            out[i] = uint8_t(~out[i]);
    }
    if (line_ < page_.lines)
        ++line_;
    return code;
}

void ImageReader::seek_to_line(int32_t line)
{
    if (line < 0 || line > page_.lines || number_ < 0)
        throw ZOV_PARAMETER;
    if (line < line_)
        start_page(number_);
    std::vector<uint8_t> dropped(size_t(page_.bytesPerLine) + 4);
    while (line_ < line) {
        stop_point();
        check_code(this->line(dropped.data()));
    }
}
