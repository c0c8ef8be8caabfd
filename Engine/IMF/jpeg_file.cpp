#include "IMF/jpeg_file.h"

#include "zovtypes.h"

JpegReader::JpegReader(ByteFile file) : ImageReader(std::move(file), FT_JPEG) {}

void JpegReader::read_header(int32_t, Page &page)
{
    m_source.open(m_file);
    const JpegSource::Header &header = m_source.header();
    page.width = header.width;
    page.height = header.height;
    page.bitsPerPixel = header.bitsPerPixel;
    page.xres = header.xres;
    page.yres = header.yres;
    page.format = FF_JPG_GOOD;
}

void JpegWriter::start(const PageToWrite &page)
{
    if (m_file.size())
        throw ZOV_IMF_NOT_EMPTY;
    m_page = page;
    m_output.start(0);
    m_sink.start(page);
}

void JpegWriter::finish()
{
    m_sink.finish();
    m_output.flush();
}
