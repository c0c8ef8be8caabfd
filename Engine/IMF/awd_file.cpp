#include "IMF/awd_file.h"

#include "Ground/guard.h"

AwdReader::AwdReader(ByteFile file, const std::string &path)
    : ImageReader(std::move(file), FT_AWD), source_(file_, path)
{
    const auto bound = module_.bind("QVAwd.so", {{"AwdInit", &init_},
                                                 {"AwdQuit", &quit_},
                                                 {"AwdOpen", &open_},
                                                 {"AwdClose", &close_},
                                                 {"AwdGetPageCount", &count_},
                                                 {"AwdGetPageInfo", &info_},
                                                 {"AwdLoadHeader", &header_},
                                                 {"AwdLoadLine", &line_},
                                                 {"AwdLoadBody", &body_}});
    if (bound != FormatModule::BOUND || init_() || open_(source_.name().c_str(), &document_))
        throw ZOV_IMF_FORMAT;
}

AwdReader::~AwdReader() { close_(document_); }

int32_t AwdReader::count_pages()
{
    int32_t pages = 0;
    check_code(ZOVERR(count_(document_, &pages)));
    return pages;
}

void AwdReader::read_header(int32_t number, Page &page)
{
    IMF_HEADER header = {};
    check_code(ZOVERR(header_(document_, number, &header)));
    page.width = header.width;
    page.height = header.height;
    page.xres = header.xres;
    page.yres = header.yres;
    page.format = FF_AWD;
}

bool AwdReader::read_line(uint8_t *out)
{
    check_code(ZOVERR(line_(document_, out)));
    return true;
}
