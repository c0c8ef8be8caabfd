// Pages of files as images.

#include <algorithm>
#include <utility>

#include "Ground/guard.h"
#include "IMF/formats.h"
#include "IMF/image_reader.h"
#include "IMF/pages.h"
#include "img.h"
#include "imgapi.h"
#include "zovcore.h"

namespace {

// Builds the image from the lines that it is given.
class Converter {
public:
    Converter(const Page &page, SIZE size)
    {
        const int32_t flags = int32_t(page.layout);
        const uint8_t *palette = page.palette ? page.palette->data() : nullptr;
        check_code(ImgStartConvP(size, page.bitsPerPixel, {page.xres, page.yres}, flags, palette, &handle_));
    }
    ~Converter()
    {
        HIMG rest = nullptr;
        if (handle_)
            ImgStopConv(handle_, &rest);
        if (rest)
            ImgFree(rest);
    }
    Converter(const Converter &) = delete;
    Converter &operator=(const Converter &) = delete;

    void line(const uint8_t *pixels) { check_code(ImgLineConv(handle_, pixels)); }
    HIMG finish()
    {
        HIMG image = nullptr;
        check_code(ImgStopConv(std::exchange(handle_, nullptr), &image));
        return image;
    }

private:
    void *handle_ = nullptr;
};

// A few lost lines would cut all letters of a line in two. With the line above in their place these can still be read, and
// nothing is lost.
class NarrowGaps {
public:
    explicit NarrowGaps(int32_t resolution) : most_(resolution / GAPS_PER_INCH) {}

    // Whether the line above stands for this one.
    bool bridge(bool isLost)
    {
        if (!isLost && gap_ <= most_)
            bridged_ += gap_;
        gap_ = isLost ? gap_ + 1 : 0;
        return isLost && gap_ <= most_;
    }
    int32_t bridged() const { return bridged_; }

private:
    static constexpr int32_t GAPS_PER_INCH = 50;

    const int32_t most_;
    int32_t gap_ = 0, bridged_ = 0;
};

void refuse_lzw(const Page &page)
{
    if (uses_lzw(page.format) && !imf::lzwAllowed)
        throw ZOV_IMF_UNSUPPORTED;
}

} // namespace

// A damaged page is handed out too, its lost lines white, with the first failure. Lines between good ones are none, as every
// fax loses some: the last error tells how many.
ZOVERR load_page(ImageReader &reader, int32_t number, HIMG &image)
{
    const Page &page = reader.start_whole_page(number);
    refuse_lzw(page);
    Converter converter(page, {page.width, page.height});
    NarrowGaps gaps(page.yres);
    std::vector<uint8_t> line(size_t(page.bytesPerLine) + 8), above = line;
    ZOVERR failure = ZOV_OK;
    for (int32_t y = 0; y < page.lines; ++y) {
        const ZOVERR code = reader.line(line.data());
        if (code && page.drawn)
            throw tagZOVERR(code);
        failure = failure ? failure : code;
        const bool isBridged = gaps.bridge(reader.has_lost_line()) && y > 0;
        if (!isBridged)
            std::swap(line, above);
        converter.line(above.data());
    }
    image = converter.finish();
    if (const int32_t lost = reader.lost_lines() - gaps.bridged(); !failure && lost > 0)
        ZovSetError(ZOV_IMF_LINE, lost, "");
    return failure;
}

ZOVERR load_rectangle(ImageReader &reader, int32_t number, RECT rect, HIMG &image)
{
    const Page &page = reader.start_page(number);
    rect = {std::max(rect.left, 0), std::max(rect.top, 0), std::min(rect.right, page.width),
            std::min(rect.bottom, page.height)};
    if (rect.left >= rect.right || rect.top >= rect.bottom)
        throw ZOV_PARAMETER;
    HIMG whole = nullptr;
    const ZOVERR failure = load_page(reader, number, whole);
    const std::unique_ptr<CImage> source(CImage::CheckHandle(whole));
    std::unique_ptr<CImage> part(source->ImageConstructor(1));
    if (!part || !part->GetImageArea(source.get(), &rect, nullptr, IMG_STRETCH_DELETE))
        throw tagZOVERR(GetImgErrorCode());
    image = part.release()->Handle();
    return failure;
}
