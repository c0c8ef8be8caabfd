// Fax documents, over the module for them. Without it no file is one.
#pragma once

#include "IMF/format_module.h"
#include "IMF/image_reader.h"
#include "awdmodule.h"

class AwdReader : public ImageReader {
public:
    AwdReader(ByteFile file, const std::string &path); // throws 524 for a file that is no fax document
    ~AwdReader() override;

protected:
    int32_t count_pages() override;
    void read_header(int32_t number, Page &page) override;
    bool read_line(uint8_t *out) override;

private:
    const ModuleFile source_;
    FormatModule module_;
    AWD_START_FN *init_, *quit_;
    AWD_OPEN_FN *open_;
    AWD_CLOSE_FN *close_;
    AWD_COUNT_FN *count_;
    AWD_INFO_FN *info_;
    AWD_HEADER_FN *header_;
    AWD_LINE_FN *line_, *body_;
    HFAXDOC document_ = nullptr;
};
