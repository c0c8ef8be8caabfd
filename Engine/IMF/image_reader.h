// What all formats have in common when they are read: a page at a time, line by line.
//
//   auto reader = open_reader(path, FT_DETECT);
//   const Page &page = reader->start_page(0);
//   reader->line(buffer) ...
//
// A reader throws a status when it cannot read a header. A line that cannot be read is handed out white.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "IMF/byte_file.h"
#include "IMF/single_engine.h"
#include "imf.h"

using Palette = std::array<uint8_t, 768>; // red, green, blue

struct Page {
    int32_t width = 0, height = 0;
    uint16_t bitsPerPixel = 1;
    int32_t xres = 300, yres = 300;
    int32_t format = 0;    // of the save formats, the one that the page is in
    uint32_t layout = 0;   // CONV_... of imgproc.h
    bool inverted = false; // the file has 1 for white, or 0 for white in grey
    bool drawn = false;    // from a description of any length; one that fails leaves nothing of the page
    std::optional<Palette> palette;

    // Worked out from the above by fit().
    int32_t lineBytes = 0;    // of a line as it is delivered; of one plane where the planes are apart
    int32_t bytesPerLine = 0; // of a line in a bitmap
    int32_t lines = 0;        // to read: the height, or three times as many

    bool planes() const;
    void fit(uint32_t fileSize); // throws 518 or 512 for a page that cannot be
    uint8_t white() const;       // the byte that fills a line
    IMF_HEADER header() const;
};

class ImageReader {
public:
    ImageReader(ByteFile file, int32_t type) : file_(std::move(file)), type_(type) {}
    virtual ~ImageReader() = default;

    int32_t type() const { return type_; }
    int32_t page_count();
    const Page &start_page(int32_t number);
    // For a reader of all lines: the depth may turn out lower than the header says.
    const Page &start_whole_page(int32_t number);
    const Page &page() const { return page_; }

    // Always writes page().lineBytes. 521 and other failures: the line, and what follows, is lost.
    ZOVERR line(uint8_t *out);
    int32_t lost_lines() const { return lostLines_; }   // of this page, in data that went on behind them
    bool has_lost_line() const { return hasLostLine_; } // the last one, which is white
    void seek_to_line(int32_t line);

protected:
    virtual int32_t count_pages() { return 1; }
    virtual void read_header(int32_t number, Page &page) = 0;
    // Looks at the pixels; true when that changed the page's depth.
    virtual bool lower_depth(Page &) { return false; }
    // False for a line that is damaged while the rest may be good. Throws when nothing more can be read.
    virtual bool read_line(uint8_t *out) = 0;

    // Lines that were handed out, and cannot be right.
    void lose(int32_t lines) { lostLines_ += lines; }

    const Turn turn_;
    ByteFile file_;
    bool dataEnded_ = false; // set by readers whose data may end before the page does

private:
    const int32_t type_;
    int32_t pages_ = -1, number_ = -1;
    Page page_;
    int32_t line_ = 0, lostLines_ = 0;
    bool hasLostLine_ = false;
};

// type: a code of tagIMF_FILETYPE, or FT_DETECT.
std::unique_ptr<ImageReader> open_reader(const std::string &path, int32_t type);
std::unique_ptr<ImageReader> open_reader(ByteFile file, int32_t type);
