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

void refuse_lzw(const Page &page)
{
    if (uses_lzw(page.format) && !imf::lzwAllowed)
        throw ZOV_IMF_UNSUPPORTED;
}

} // namespace

// A damaged page is handed out too, its lost lines white, with the first failure. Single lines between good ones are none,
// as every fax loses some: the last error tells how many.
ZOVERR load_page(ImageReader &reader, int32_t number, HIMG &image)
{
    const Page &page = reader.start_whole_page(number);
    refuse_lzw(page);
    Converter converter(page, {page.width, page.height});
    std::vector<uint8_t> line(size_t(page.bytesPerLine) + 8);
    ZOVERR failure = ZOV_OK;
    for (int32_t y = 0; y < page.lines; ++y) {
        const ZOVERR code = reader.line(line.data());
        if (code && page.drawn)
            throw tagZOVERR(code);
        failure = failure ? failure : code;
        converter.line(line.data());
    }
    image = converter.finish();
    if (!failure && reader.lost_lines())
        ZovSetError(ZOV_IMF_LINE, reader.lost_lines(), "");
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
