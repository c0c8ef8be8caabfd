#include "IMF/jpeg_file.h"

#include "zovtypes.h"

JpegReader::JpegReader(ByteFile file) : ImageReader(std::move(file), FT_JPEG) {}

void JpegReader::read_header(int32_t, Page &page)
{
    source_.open(file_);
    const JpegSource::Header &header = source_.header();
    page.width = header.width;
    page.height = header.height;
    page.bitsPerPixel = header.bitsPerPixel;
    page.xres = header.xres;
    page.yres = header.yres;
    page.format = FF_JPG_GOOD;
}

void JpegWriter::start(const PageToWrite &page)
{
    if (file_.size())
        throw ZOV_IMF_NOT_EMPTY;
    page_ = page;
    output_.start(0);
    sink_.start(page);
}

void JpegWriter::finish()
{
    sink_.finish();
    output_.flush();
}
