#include "IMF/simple_file.h"

#include "zovtypes.h"

namespace {
constexpr uint32_t HeadSize = 4;
}

SimpleReader::SimpleReader(ByteFile file) : ImageReader(std::move(file), FT_SIMPLE), m_input(m_file) {}

void SimpleReader::read_header(int32_t, Page &page)
{
    uint8_t head[HeadSize];
    m_file.seek(0);
    m_file.read(head, HeadSize);
    m_lineBytes = low16(head);
    page.width = int32_t(m_lineBytes) * 8;
    page.height = low16(head + 2);
    page.format = FF_SIMPLE;
    if (!page.width || !page.height || m_file.size() != HeadSize + m_lineBytes * size_t(page.height))
        throw ZOV_IMF_FORMAT;
    m_input.start(HeadSize, m_file.size() - HeadSize);
}

bool SimpleReader::read_line(uint8_t *out) { return m_input.read(out, m_lineBytes) == m_lineBytes; }

void SimpleWriter::start(const PageToWrite &page)
{
    if (page.bitsPerPixel != 1)
        throw ZOV_IMF_UNSUPPORTED;
    if (m_file.size())
        throw ZOV_IMF_NOT_EMPTY;
    if (page.line_bytes() > UINT16_MAX || page.height > UINT16_MAX)
        throw ZOV_IMF_SIZE;
    m_page = page;
    m_lines = 0;
    m_output.start(HeadSize);
}

void SimpleWriter::line(const uint8_t *pixels)
{
    m_output.write(pixels, m_page.line_bytes());
    ++m_lines;
}

void SimpleWriter::finish()
{
    m_output.flush();
    uint8_t head[HeadSize];
    put_low16(head, uint32_t(m_page.line_bytes()));
    put_low16(head + 2, uint32_t(m_lines));
    m_file.seek(0);
    m_file.write(head, HeadSize);
}
