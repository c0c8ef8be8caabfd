// Reading and writing images line by line through handles.

#include <utility>

#include "Ground/thread_settings.h"
#include "IMG/answers.h"
#include "IMG/grey.h"
#include "imgproc.h"

namespace {

struct OpenReader {
    CImage &image;
    LineReader *reader;
    ~OpenReader() { image.StopRead(reader); }
};

struct OpenWriter {
    std::unique_ptr<CImage> image;
    LineWriter *writer = nullptr;
    ~OpenWriter()
    {
        if (writer)
            image->StopWrite(writer);
    }
};

} // namespace

ZOVERR ImgStartRead(HIMG handle, const RECT *rect, int32_t rotation, void **reader, uint16_t *bytesPerLine)
{
    if (const ZOVERR code = need(reader))
        return code;
    *reader = nullptr;
    return with_image(handle, PageUse::READS, [&](CImage &image) {
        const bool wanted = ZovGetThreadSettings()->rgbOrder == IMG_RGBORDER_BGR,
                   has = image.GetFormat() & IMG_FORMAT_BGR;
        int32_t bytes = 0;
        auto open = std::unique_ptr<OpenReader>(new OpenReader{image, nullptr});
        open->reader = image.StartRead(rect, &bytes, rotation, wanted != has);
        if (!open->reader)
            return failure();
        if (bytes > UINT16_MAX) // the caller sizes the buffer by it
            return RetImgErrorCode(ZOV_PARAMETER);
        if (bytesPerLine)
            *bytesPerLine = uint16_t(bytes);
        *reader = open.release();
        return ZOV_OK;
    });
}

ZOVERR ImgLineRead(void *reader, uint8_t *line)
{
    return flat([&]() -> ZOVERR {
        auto *open = static_cast<OpenReader *>(reader);
        if (!open)
            return RetImgErrorCode(ZOV_IMG_HANDLE);
        if (const ZOVERR code = need(line))
            return code;
        return answer(open->image.LineRead(open->reader, line));
    });
}

ZOVERR ImgStopRead(void *reader)
{
    delete static_cast<OpenReader *>(reader);
    return ZOV_OK;
}

ZOVERR ImgStartWrite(const IMG_INFO *info, CImage *image, void **writer)
{
    return flat([&]() -> ZOVERR {
        *writer = nullptr;
        std::unique_ptr<CImage> owner(image);
        auto open = std::make_unique<OpenWriter>();
        open->image = std::move(owner);
        const int32_t flags = ZovGetThreadSettings()->rgbOrder == IMG_RGBORDER_BGR ? CONV_BGR : 0;
        open->writer = open->image->StartWrite({info->width, info->height}, {info->xres, info->yres},
                                               info->bitsPerPixel, 0, flags, 0, RED_WEIGHT, GREEN_WEIGHT, BLUE_WEIGHT);
        if (!open->writer)
            return failure();
        *writer = open.release();
        return ZOV_OK;
    });
}

ZOVERR ImgStartWrite(const IMG_INFO *info, void **writer)
{
    if (!info || !writer)
        return RetImgErrorCode(ZOV_NULL_POINTER);
    return flat([&]() -> ZOVERR {
        *writer = nullptr;
        std::unique_ptr<CImage> image;
        if (ZOVERR code = new_image(1, image))
            return code;
        return ImgStartWrite(info, image.release(), writer);
    });
}

ZOVERR ImgLineWrite(void *writer, const uint8_t *line)
{
    return flat([&]() -> ZOVERR {
        auto *open = static_cast<OpenWriter *>(writer);
        if (!open)
            return RetImgErrorCode(ZOV_IMG_HANDLE);
        if (const ZOVERR code = need(line))
            return code;
        return answer(open->image->LineWrite(open->writer, line));
    });
}

ZOVERR ImgStopWrite(void *writer, HIMG *out)
{
    if (const ZOVERR code = need(out))
        return code;
    return flat([&]() -> ZOVERR {
        *out = nullptr;
        std::unique_ptr<OpenWriter> open(static_cast<OpenWriter *>(writer));
        if (!open)
            return RetImgErrorCode(ZOV_IMG_HANDLE);
        if (!open->image->StopWrite(std::exchange(open->writer, nullptr)))
            return failure();
        *out = open->image.release()->Handle();
        return ZOV_OK;
    });
}

// ---- with the conversion that the thread has chosen ----

ZOVERR ImgStartConvP(SIZE size, uint16_t bitsPerPixel, SIZE resolution, int32_t flags, const uint8_t *palette,
                     void **converter)
{
    return flat([&]() -> ZOVERR {
        const ThreadSettingsBlock &settings = *ZovGetThreadSettings();
        return StartConv(size, bitsPerPixel, resolution, flags, settings.conversion, uint16_t(settings.threshold),
                         uint16_t(settings.brightness), IMG_RESENH_NO, palette, 1, converter);
    });
}

ZOVERR ImgStartConv(SIZE size, uint16_t bitsPerPixel, SIZE resolution, int32_t flags, void **converter)
{
    return ImgStartConvP(size, bitsPerPixel, resolution, flags, nullptr, converter);
}

ZOVERR ImgLineConv(void *converter, const uint8_t *line)
{
    return flat([&]() -> ZOVERR { return LineConv(converter, line); });
}

ZOVERR ImgStopConv(void *converter, HIMG *out)
{
    if (const ZOVERR code = need(out))
        return code;
    return flat([&]() -> ZOVERR {
        *out = nullptr;
        std::unique_ptr<CImage> image;
        if (ZOVERR code = new_image(1, image)) {
            StopConv(converter, nullptr);
            return code;
        }
        if (ZOVERR code = StopConv(converter, image.get()))
            return code;
        *out = image.release()->Handle();
        return ZOV_OK;
    });
}
