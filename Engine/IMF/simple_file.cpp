#include "IMF/simple_file.h"

#include "zovtypes.h"

namespace {
constexpr uint32_t HEAD_SIZE = 4;
}

SimpleReader::SimpleReader(ByteFile file) : ImageReader(std::move(file), FT_SIMPLE), input_(file_) {}

void SimpleReader::read_header(int32_t, Page &page)
{
    uint8_t head[HEAD_SIZE];
    file_.seek(0);
    file_.read(head, HEAD_SIZE);
    lineBytes_ = low16(head);
    page.width = int32_t(lineBytes_) * 8;
    page.height = low16(head + 2);
    page.format = FF_SIMPLE;
    if (!page.width || !page.height || file_.size() != HEAD_SIZE + lineBytes_ * size_t(page.height))
        throw ZOV_IMF_FORMAT;
    input_.start(HEAD_SIZE, file_.size() - HEAD_SIZE);
}

bool SimpleReader::read_line(uint8_t *out) { return input_.read(out, lineBytes_) == lineBytes_; }

void SimpleWriter::start(const PageToWrite &page)
{
    if (page.bitsPerPixel != 1)
        throw ZOV_IMF_UNSUPPORTED;
    if (file_.size())
        throw ZOV_IMF_NOT_EMPTY;
    if (page.line_bytes() > UINT16_MAX || page.height > UINT16_MAX)
        throw ZOV_IMF_SIZE;
    page_ = page;
    lines_ = 0;
    output_.start(HEAD_SIZE);
}

void SimpleWriter::line(const uint8_t *pixels)
{
    output_.write(pixels, page_.line_bytes());
    ++lines_;
}

void SimpleWriter::finish()
{
    output_.flush();
    uint8_t head[HEAD_SIZE];
    put_low16(head, uint32_t(page_.line_bytes()));
    put_low16(head + 2, uint32_t(lines_));
    file_.seek(0);
    file_.write(head, HEAD_SIZE);
}
