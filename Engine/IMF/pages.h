// Whole pages between files and images, for the exported functions.
#pragma once

#include <string>

#include "Ground/file_turn.h"
#include "Ground/replace_file.h"
#include "IMF/image_reader.h"
#include "IMF/image_writer.h"

class CImage;

// Answer 0, or the status of a page that was handed out damaged; other failures are thrown.
ZOVERR load_page(ImageReader &reader, int32_t number, HIMG &image);
ZOVERR load_rectangle(ImageReader &reader, int32_t number, RECT rect, HIMG &image);

// The first report of a page that is written. The host may use the file in it, so that it comes before the file is touched.
void report_start();
// Writes an area of an image (null: all) as a page and answers its number in the file.
int32_t write_page(ByteFile file, int32_t format, CImage &image, const RECT *rect, bool append);
int32_t write_page(ImageWriter &writer, int32_t format, CImage &image, const RECT *rect, bool append);

// The file that a page goes to: a new one, which takes the place of the old one when it is complete, or one that is
// there and gets a further page. Other threads that write it wait until this one is through.
class PageTarget {
public:
    PageTarget(const std::string &path, bool append);
    ~PageTarget();
    PageTarget(const PageTarget &) = delete;
    PageTarget &operator=(const PageTarget &) = delete;

    ByteFile file();
    // Closes the file, and puts a new one in place. Throws 513 when what was written did not arrive.
    void commit();

private:
    const FileTurn turn_;
    std::unique_ptr<FileReplacement> new_;
    uint32_t old_ = 0; // handle of a file that gets a further page
};
