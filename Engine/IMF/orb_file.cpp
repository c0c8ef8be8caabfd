#include "IMF/orb_file.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "imf.h"
#include "imgproc.h"

// ---- the module ----

OrbLibrary::OrbLibrary()
{
    const auto bound = module_.bind("QVOrb.so", {{"ORBAPI_FileOpen", &fileOpen_},
                                                 {"ORBAPI_FileCreate", &fileCreate_},
                                                 {"ORBAPI_FileClose", &fileClose_},
                                                 {"ORBAPI_FileGetInfo", &fileInfo_},
                                                 {"ORBAPI_PageOpen", &pageOpen_},
                                                 {"ORBAPI_PageAddToFile", &pageAdd_},
                                                 {"ORBAPI_PageClose", &pageClose_},
                                                 {"ORBAPI_PageGetInfo", &pageInfo_},
                                                 {"ORBAPI_PageReadImage", &readImage_},
                                                 {"ORBAPI_PageWriteToImage", &writeImage_}});
    if (bound != FormatModule::BOUND)
        throw ZOV_IMF_UNSUPPORTED;
}

OrbLibrary::~OrbLibrary()
{
    if (page_ != ORB_NONE)
        pageClose_(page_);
    if (file_ != ORB_NONE)
        fileClose_(file_);
}

bool OrbLibrary::is_there()
{
    try {
        const OrbLibrary library;
        return true;
    } catch (tagZOVERR) {
        return false;
    }
}

void OrbLibrary::open(const std::string &path, uint32_t access)
{
    ORBOPEN record{sizeof record, {}};
    file_ = fileOpen_(path.c_str(), access, &record);
    if (file_ == ORB_NONE)
        throw ZOV_IMF_NO_FILE;
}

void OrbLibrary::create(const std::string &path)
{
    file_ = fileCreate_(path.c_str());
    if (file_ == ORB_NONE)
        throw ZOV_IMF_TYPE;
}

int32_t OrbLibrary::page_count() const
{
    ORBFILE record{sizeof record, {}, 0, {}};
    if (!fileInfo_(file_, &record))
        throw ZOV_IMF_READ;
    return int32_t(record.pages);
}

ORBPAGE OrbLibrary::open_page(int32_t number)
{
    if (page_ != ORB_NONE)
        pageClose_(std::exchange(page_, ORB_NONE));
    ORBPAGE record{sizeof record, {}, 0, 0, 0, 0, {}};
    page_ = pageOpen_(file_, uint32_t(number) + 1, 0);
    if (page_ == ORB_NONE || !pageInfo_(page_, &record))
        throw ZOV_IMF_READ;
    return record;
}

void OrbLibrary::add_page(const PageToWrite &page, uint32_t type)
{
    const uint8_t code = page.format == FF_ORB2 ? 80 : page.format == FF_ORB3 ? 60 : 0;
    page_ = pageAdd_(file_, uint32_t(page_count()) + 1, code, uint32_t(page.width), uint32_t(page.height),
                     uint32_t((page.xres + page.yres) / 2), type);
    if (page_ == ORB_NONE)
        throw ZOV_IMF_WRITE;
}

void OrbLibrary::read_line(int32_t y, int32_t width, uint8_t *line, uint32_t lineBytes) const
{
    const RECT area{0, y, width, y + 1};
    if (!readImage_(page_, 0, &area, line, &lineBytes))
        throw ZOV_IMF_READ;
}

void OrbLibrary::write_line(int32_t y, int32_t width, uint8_t *line, uint32_t bitsPerPixel) const
{
    const RECT area{0, y, width, y + 1};
    uint32_t bits = bitsPerPixel * uint32_t(width);
    if (!writeImage_(page_, 0, &area, line, &bits))
        throw ZOV_IMF_WRITE;
}

void OrbLibrary::close()
{
    const bool pageClosed = pageClose_(std::exchange(page_, ORB_NONE)) != 0;
    const bool fileClosed = fileClose_(std::exchange(file_, ORB_NONE)) != 0;
    if (!pageClosed || !fileClosed)
        throw ZOV_IMF_CLOSE;
}

// ---- reading ----

OrbReader::OrbReader(ByteFile file, const std::string &path)
    : ImageReader(std::move(file), FT_ORB), source_(file_, path)
{
    library_.open(source_.name(), ORB_READ);
}

int32_t OrbReader::count_pages() { return library_.page_count(); }

void OrbReader::read_header(int32_t number, Page &page)
{
    const ORBPAGE found = library_.open_page(number);
    page.width = int32_t(found.width);
    page.height = int32_t(found.height);
    page.xres = page.yres = int32_t(found.resolution);
    page.bitsPerPixel = found.type == ORB_BITS ? 1 : found.type == ORB_GREY ? 8 : 24;
    page.layout = found.type > ORB_GREY ? CONV_BGR : 0;
    page.format = FF_ORB1;
    next_ = 0;
}

bool OrbReader::read_line(uint8_t *out)
{
    library_.read_line(next_++, page().width, out, uint32_t(page().bytesPerLine));
    return true;
}

// ---- writing ----

namespace {

constexpr size_t BLOCK = 1 << 16;

void copy(ByteFile &from, ByteFile &to)
{
    std::vector<uint8_t> block(BLOCK);
    from.seek(0);
    to.seek(0);
    while (const size_t count = from.read_some(block.data(), BLOCK))
        to.write(block.data(), count);
}

// First what is new behind the old end, then what has changed before it: until then the old pages stand alone.
void take_over(ByteFile &from, ByteFile &to)
{
    const uint32_t end = to.size();
    std::vector<uint8_t> block(BLOCK), old(BLOCK);
    from.seek(end);
    to.seek(end);
    while (const size_t count = from.read_some(block.data(), BLOCK))
        to.write(block.data(), count);
    for (uint32_t at = 0; at < end; at += BLOCK) {
        const size_t count = std::min<size_t>(BLOCK, end - at);
        from.seek(at);
        from.read(block.data(), count);
        to.seek(at);
        to.read(old.data(), count);
        size_t first = 0, last = count;
        while (first < count && block[first] == old[first])
            ++first;
        while (last > first && block[last - 1] == old[last - 1])
            --last;
        if (first == last)
            continue;
        to.seek(at + uint32_t(first));
        to.write(block.data() + first, last - first);
    }
}

} // namespace

void OrbWriter::start(const PageToWrite &page)
{
    if (page.bitsPerPixel != 1 && page.bitsPerPixel != 4 && page.bitsPerPixel != 8 && page.bitsPerPixel != 24)
        throw ZOV_IMF_UNSUPPORTED;
    if (!page.append && file_.size())
        throw ZOV_IMF_NOT_EMPTY;
    page_ = page;
    lines_ = 0;
    if (page.bitsPerPixel != 8)
        page_.palette.reset();
    depth_ = page.bitsPerPixel == 1 ? 1 : page.bitsPerPixel == 24 || page_.palette ? 24 : 8;
    line_.resize((size_t(page.width) + 1) * 3);
    if (file_.size()) {
        {
            ByteFile work(work_.name(), ZOV_READ_WRITE);
            copy(file_, work);
        }
        library_.open(work_.name(), ORB_WRITE);
    } else {
        library_.create(work_.name());
    }
    number_ = library_.page_count();
    library_.add_page(page_, depth_ == 1 ? ORB_BITS : depth_ == 8 ? ORB_GREY : ORB_COLOR);
}

void OrbWriter::line(const uint8_t *pixels)
{
    if (page_.bitsPerPixel == 4) {
        for (size_t i = 0; i < page_.line_bytes(); ++i) {
            line_[2 * i] = pixels[i] & 0xF0;
            line_[2 * i + 1] = uint8_t(pixels[i] << 4);
        }
    } else if (page_.palette) {
        for (size_t x = 0; x < size_t(page_.width); ++x)
            for (size_t color = 0; color < 3; ++color)
                line_[3 * x + color] = (*page_.palette)[size_t(3) * pixels[x] + 2 - color];
    } else {
        std::copy_n(pixels, page_.line_bytes(), line_.begin());
    }
    library_.write_line(lines_++, page_.width, line_.data(), depth_);
}

void OrbWriter::finish()
{
    library_.close();
    ByteFile work(work_.name(), ZOV_READ);
    if (file_.size())
        take_over(work, file_);
    else
        copy(work, file_);
}
