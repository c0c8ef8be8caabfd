// Images as pages of files.

#include <algorithm>
#include <utility>

#include "Ground/stop_point.h"
#include "IMF/formats.h"
#include "IMF/pages.h"
#include "img.h"
#include "imgapi.h"

namespace {

constexpr int32_t REPORT_EVERY = 10; // per cent

struct Lines {
    Lines(CImage &source, const RECT *rect, bool blueFirst) : image(source)
    {
        const bool hasBlueFirst = image.GetFormat() & IMG_FORMAT_BGR;
        reader = image.StartRead(rect, &bytes, IMG_ROTATE_NO, blueFirst != hasBlueFirst);
        if (!reader)
            throw tagZOVERR(GetImgErrorCode());
    }
    ~Lines() { image.StopRead(reader); }

    CImage &image;
    LineReader *reader = nullptr;
    int32_t bytes = 0;
};

void report(int32_t percent)
{
    const FileTurn::AtHost there;
    if (const ZOVERR answer = ImgCallback(percent, 0))
        throw tagZOVERR(answer);
}

bool has_content(const std::string &path)
{
    void *data = nullptr;
    uint32_t size = 0;
    if (path[0] == '*')
        return ZovGetMemFilePtr(path.c_str(), &data, &size) == ZOV_OK && size;
    int32_t exists = 0;
    ZovAccess(path.c_str(), &exists);
    return exists == 0 && ByteFile(path, ZOV_READ).size();
}

} // namespace

void report_start() { report(0); }

int32_t write_page(ByteFile file, int32_t format, CImage &image, const RECT *rect, bool append)
{
    if (uses_lzw(format) && !imf::lzwAllowed)
        throw ZOV_IMF_UNSUPPORTED;
    return write_page(*make_writer(std::move(file), format), format, image, rect, append);
}

int32_t write_page(ImageWriter &writer, int32_t format, CImage &image, const RECT *rect, bool append)
{
    if (append && !save_format(format).append)
        throw ZOV_IMF_EXISTS;
    const RECT area = rect ? *rect : image.Bounds();
    Lines lines(image, &area, is_bmp(format) || is_orb(format));

    PageToWrite page;
    page.width = area.right - area.left;
    page.height = area.bottom - area.top;
    page.bitsPerPixel = image.BitsPerPixel();
    page.xres = image.XRes();
    page.yres = image.YRes();
    page.format = format;
    page.append = append;
    if (image.IsPalette())
        image.GetPalette(page.palette.emplace().data());
    if (page.bitsPerPixel == 24) {
        const uint8_t *first = image.GetLineAddress(area.top), *last = image.GetLineAddress(area.bottom - 1);
        page.bits = first + ptrdiff_t(3) * area.left; // locked by the reader
        page.bytesPerLine = last < first ? -image.BytesPerLine() : image.BytesPerLine();
    }

    writer.start(page);
    std::vector<uint8_t> line(size_t(lines.bytes) + 8);
    int32_t reported = 0;
    for (int32_t y = 0; y < page.height; ++y) {
        stop_point();
        if (!image.LineRead(lines.reader, line.data()))
            throw tagZOVERR(GetImgErrorCode());
        writer.line(line.data());
        const int32_t percent = int32_t(int64_t(y) * 100 / page.height);
        if (percent >= reported + REPORT_EVERY)
            report(reported = percent);
    }
    writer.finish();
    const FileTurn::AtHost there;
    ImgCallback(100, 0);
    return writer.page_number();
}

PageTarget::PageTarget(const std::string &path, bool append) : turn_(path, append ? FileTurn::ADDS : FileTurn::REPLACES)
{
    if (path.empty() || (append && !turn_)) // a new file is written beside the old one, whoever else does so
        throw ZOV_IMF_NO_FILE;
    if (append && has_content(path)) {
        if (ZovOpen(path.c_str(), ZOV_READ_WRITE, &old_))
            throw ZOV_IMF_NO_FILE;
        return;
    }
    new_ = std::make_unique<FileReplacement>(path);
    if (new_->open())
        throw ZOV_IMF_NO_FILE;
}

PageTarget::~PageTarget()
{
    if (old_)
        ZovClose(old_);
}

ByteFile PageTarget::file() { return ByteFile(new_ ? new_->handle() : old_); }

void PageTarget::commit()
{
    if (new_ ? new_->commit() : ZovClose(std::exchange(old_, 0)))
        throw ZOV_IMF_WRITE;
}
