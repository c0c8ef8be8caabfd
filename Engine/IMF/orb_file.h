// ORB files, over the module for them. Without it they can neither be read nor written.
#pragma once

#include "Ground/temporary_file.h"
#include "IMF/format_module.h"
#include "IMF/image_reader.h"
#include "IMF/image_writer.h"
#include "orbmodule.h"

// The module with one file and one of its pages open.
class OrbLibrary {
public:
    OrbLibrary(); // throws 519 without the module
    ~OrbLibrary();

    static bool is_there();

    void open(const std::string &path, uint32_t access);
    void create(const std::string &path);
    int32_t page_count() const;
    ORBPAGE open_page(int32_t number); // from 0
    void add_page(const PageToWrite &page, uint32_t type);
    void read_line(int32_t y, int32_t width, uint8_t *line, uint32_t lineBytes) const;
    void write_line(int32_t y, int32_t width, uint8_t *line, uint32_t bitsPerPixel) const;
    void close(); // throws 516 when what was written did not arrive

private:
    FormatModule module_;
    ORB_FILE_OPEN_FN *fileOpen_;
    ORB_FILE_CREATE_FN *fileCreate_;
    ORB_FILE_CLOSE_FN *fileClose_;
    ORB_FILE_INFO_FN *fileInfo_;
    ORB_PAGE_OPEN_FN *pageOpen_;
    ORB_PAGE_ADD_FN *pageAdd_;
    ORB_PAGE_CLOSE_FN *pageClose_;
    ORB_PAGE_INFO_FN *pageInfo_;
    ORB_PAGE_PIXELS_FN *readImage_, *writeImage_;
    uint32_t file_ = ORB_NONE, page_ = ORB_NONE;
};

class OrbReader : public ImageReader {
public:
    OrbReader(ByteFile file, const std::string &path);

protected:
    int32_t count_pages() override;
    void read_header(int32_t number, Page &page) override;
    bool read_line(uint8_t *out) override;

private:
    ModuleFile source_;
    OrbLibrary library_;
    int32_t next_ = 0;
};

// The module works on a copy beside the file; what it has added is then taken over.
class OrbWriter : public ImageWriter {
public:
    explicit OrbWriter(ByteFile file) : ImageWriter(std::move(file)), work_("orb") {}

    void start(const PageToWrite &page) override;
    void line(const uint8_t *pixels) override;
    void finish() override;

private:
    TemporaryFile work_;
    OrbLibrary library_;
    std::vector<uint8_t> line_;
    uint16_t depth_ = 0; // that is written
};
