// The exported functions on whole pages.

#include <cstring>

#include "Ground/guard.h"
#include "Ground/thread_settings.h"
#include "IMF/formats.h"
#include "IMF/pages.h"
#include "IMG/registry.h"
#include "img.h"
#include "imgapi.h"

namespace {

// Records a failure that concerns a file, or the arguments.
ZOVERR recorded(ZOVERR code, const char *text = "") { return code ? ZovSetError(code, 0, text) : code; }

IMG_INFO info_of(const Page &page)
{
    return {page.width, page.height, page.xres, page.yres, page.bytesPerLine, page.bitsPerPixel};
}

CImage &checked(const ImageTurn &turn)
{
    if (turn.refusal())
        throw turn.refusal(ZOV_PARAMETER);
    return *turn.image();
}

// Whether the format takes the image as it is can be known before the old file is touched.
void check_depth(const CImage &image, int32_t format)
{
    const SaveFormat &saved = save_format(format);
    if (image.BitsPerPixel() < saved.least || image.BitsPerPixel() > saved.most)
        throw ZOV_IMF_FORMAT;
}

int32_t save(const char *path, int32_t format, CImage &image, const RECT *rect, bool append)
{
    if (uses_lzw(format) && !imf::lzwAllowed)
        throw ZOV_IMF_UNSUPPORTED;
    if (append && !save_format(format).append)
        throw ZOV_IMF_EXISTS;
    report_start();
    PageTarget target(path, append);
    const int32_t page = write_page(target.file(), format, image, rect, append);
    target.commit();
    return page;
}

// Loads a page and puts its origin on the image, also on a damaged one.
ZOVERR load_named(ImageReader &reader, const char *path, int32_t page, HIMG &image)
{
    const ZOVERR code = load_page(reader, page, image);
    ImgSetPathName(image, path, page);
    return code;
}

} // namespace

ZOVERR ImfGetPageCount(const char *path, int32_t *count)
{
    if (!path || !count)
        return ZOV_NULL_POINTER;
    *count = 0;
    return guarded([&]() -> ZOVERR {
        *count = open_reader(path, FT_DETECT)->page_count();
        return ZOV_OK;
    });
}

ZOVERR ImfGetPageInfo(const char *path, int32_t page, IMG_INFO *info, int32_t *format)
{
    if (!path || !info || !format)
        return ZOV_NULL_POINTER;
    return guarded([&]() -> ZOVERR {
        const auto reader = open_reader(path, FT_DETECT);
        *info = info_of(reader->start_page(page));
        *format = reader->page().format;
        return ZOV_OK;
    });
}

// Inside a container the image is one of its records: a tag, a length, and the data.
ZOVERR ImfGetPageInfoEx(uint32_t handle, IMG_INFO *info, int32_t *format)
{
    constexpr uint16_t IMAGE_RECORD = 16, LAST_RECORD = 4096;
    if (!info || !format)
        return ZOV_NULL_POINTER;
    return guarded([&]() -> ZOVERR {
        ByteFile file(handle);
        uint8_t head[6];
        file.seek(0);
        file.read(head, 4);
        uint32_t start = 0;
        if (std::memcmp(head, "TQ01", 4) == 0) {
            start = 4;
            for (file.read(head, 6); low16(head) != IMAGE_RECORD; file.read(head, 6)) {
                const uint32_t length = low32(head + 2);
                if (low16(head) == LAST_RECORD || length > file.limit() - start)
                    throw ZOV_IMF_FORMAT;
                start += 6 + length;
                file.seek(start);
            }
            start += 6;
        }
        const auto reader = open_reader(ByteFile(handle, start), FT_DETECT);
        *info = info_of(reader->start_page(0));
        *format = reader->page().format;
        return ZOV_OK;
    });
}

ZOVERR ImfLoadPage(const char *path, int32_t page, HIMG *image)
{
    if (!path || !image)
        return ZOV_NULL_POINTER;
    *image = nullptr;
    return guarded([&] { return load_named(*open_reader(path, FT_DETECT), path, page, *image); });
}

ZOVERR ImfLoadScan(const char *path, int32_t page, HIMG *image)
{
    ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    settings.keepsScans = true;
    const ZOVERR code = ImfLoadPage(path, page, image);
    settings.keepsScans = false;
    return code;
}

ZOVERR ImfLoadPageRect(const char *path, int32_t page, const RECT *rect, HIMG *image)
{
    if (!path || !rect || !image)
        return ZOV_NULL_POINTER;
    *image = nullptr;
    return guarded([&] { return load_rectangle(*open_reader(path, FT_DETECT), page, *rect, *image); });
}

ZOVERR ImfLoad(HIMG *image)
{
    if (!image)
        return ZOV_NULL_POINTER;
    *image = nullptr;
    ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    const std::string path = settings.fileName;
    const ZOVERR code = guarded([&]() -> ZOVERR {
        const auto reader = open_reader(path, FT_DETECT);
        const int32_t page = settings.filePage, count = reader->page_count();
        settings.filePage = page + 1 < count ? page + 1 : -1;
        if (page < 0 || page >= count)
            throw ZOV_IMF_PAGE;
        return load_named(*reader, path.c_str(), page, *image);
    });
    return *image ? code : recorded(code, path.c_str());
}

ZOVERR ImfLoadEx(uint32_t file, HIMG *image)
{
    if (!image)
        return ZOV_NULL_POINTER;
    *image = nullptr;
    return guarded([&]() -> ZOVERR {
        const auto reader = open_reader(ByteFile(file), FT_DETECT);
        if (reader->page_count() < 1)
            throw ZOV_IMF_PAGE;
        ZovGetThreadSettings()->filePage = reader->page_count() > 1 ? 1 : -1;
        return load_page(*reader, 0, *image);
    });
}

ZOVERR ImfSave(const char *path, int32_t format, HIMG handle, int32_t append)
{
    const ZOVERR code = guarded([&]() -> ZOVERR {
        const ImageTurn turn(handle, PageUse::READS);
        CImage &image = checked(turn);
        check_depth(image, format);
        const int32_t page = save(path ? path : "", format, image, nullptr, append);
        return ImgSetPathName(handle, path, page);
    });
    return recorded(code, path);
}

ZOVERR ImfSaveRect(const char *path, int32_t format, HIMG handle, const RECT *rect, int32_t append)
{
    const ZOVERR code = guarded([&]() -> ZOVERR {
        const ImageTurn turn(handle, PageUse::READS);
        CImage &image = checked(turn);
        check_depth(image, format);
        save(path ? path : "", format, image, rect, append);
        return ZOV_OK;
    });
    return recorded(code, path);
}

// An image of another depth is saved as a converted copy; GIF chooses its colours itself.
ZOVERR ImfForceSave(const char *path, int32_t format, HIMG handle, int32_t append)
{
    const ZOVERR code = guarded([&]() -> ZOVERR {
        const ImageTurn turn(handle, PageUse::READS);
        CImage &image = checked(turn);
        uint16_t depth = 0;
        if (const ZOVERR failure = ImfMatchFileformat(handle, format, &depth))
            return failure;
        if (!depth)
            throw ZOV_IMF_FORMAT;
        HIMG converted = nullptr;
        if (depth != image.BitsPerPixel() && format != FF_GIF) {
            constexpr uint16_t BRIGHTNESS = 50;
            const ZOVERR failure = depth == 1
                                       ? ImgConvert2BW(handle, IMG_CONV_AUTO, BRIGHTNESS, 0, IMG_RESENH_NO, &converted)
                                       : ImgTransform(handle, nullptr, nullptr, depth, &converted);
            if (failure)
                return failure;
        }
        const std::unique_ptr<CImage> copy(converted ? CImage::CheckHandle(converted) : nullptr);
        const int32_t page = save(path ? path : "", format, copy ? *copy : image, nullptr, append);
        return ImgSetPathName(handle, path, page);
    });
    return recorded(code, path);
}

ZOVERR ImfSaveEx(uint32_t file, int32_t format, HIMG handle, int32_t append)
{
    const ZOVERR code = guarded([&]() -> ZOVERR {
        const ImageTurn turn(handle, PageUse::READS);
        report_start();
        write_page(ByteFile(file), format, checked(turn), nullptr, append);
        return ZOV_OK;
    });
    return recorded(code);
}
