#include "scan_on_page.h"

#include <algorithm>
#include <cmath>
#include <sstream>
#include <string>

#include "child_process.h"
#include "zovtypes.h"

namespace {

constexpr const char *PROGRAM = "/usr/bin/pdfimages";

struct Picture {
    uint32_t page = 0; // from 1
    std::string kind;
    int width = 0, height = 0;
    int components = 0, bits = 0; // bits for each
    double across = 0, down = 0;  // dots per inch, rounded
    double area = 0;              // square inches
    bool inStrips = false;

    bool is_black_and_white() const { return components * bits == 1 && (kind == "image" || kind == "stencil"); }

    // The strips of a scan have one width and resolution, though low ones tell it less exactly.
    bool continues(const Picture &other) const
    {
        constexpr double ROUNDED = 0.02;     // of the resolution
        constexpr int MOST_PIXELS = 1000000; // across and down
        return is_black_and_white() && std::max(width, height) <= MOST_PIXELS - other.height && width == other.width &&
               std::abs(across - other.across) <= ROUNDED * across && std::abs(down - other.down) <= ROUNDED * down;
    }

    void append(const Picture &strip)
    {
        height += strip.height;
        area += strip.area;
        inStrips = true;
    }
};

// A row of the program's list: page, number, kind, width, height, colour, components, bits, coding, smoothed or not, the
// object's two numbers or [inline], and dots per inch across and down.
bool read_row(const std::string &row, Picture &picture)
{
    std::istringstream text(row);
    std::string word, object;
    if (!(text >> picture.page >> word >> picture.kind >> picture.width >> picture.height >> word >>
          picture.components >> picture.bits >> word >> word >> object))
        return false;
    if (object != "[inline]")
        text >> word;
    if (text >> picture.across >> picture.down && picture.across > 0 && picture.down > 0)
        picture.area = picture.width / picture.across * picture.height / picture.down;
    return true;
}

} // namespace

std::vector<Scan> scans_on_pages(int file, uint32_t first, uint32_t count, const std::function<bool()> &stop)
{
    const child_process::Outcome list = child_process::run_program(
        {PROGRAM,
         {"-list", "-f", std::to_string(first + 1), "-l", std::to_string(first + count), "/proc/self/fd/3"},
         {},
         "/",
         {file},
         size_t(1) << 30},
        {}, {}, [&] { return !(stop && stop()); });
    if (list.end == child_process::Outcome::STOPPED)
        throw ZOV_IMF_LINE;
    std::vector<Scan> scans(count);
    if (list.end != child_process::Outcome::EXITED || list.code != 0)
        return scans;
    constexpr double MOST_OTHERS = 0.1; // of the scan's area: a logo or a signature
    std::vector<Picture> largest(count);
    std::vector<double> all(count);
    std::istringstream rows(list.output);
    for (std::string row; std::getline(rows, row);)
        if (Picture picture; read_row(row, picture) && picture.page - first - 1 < count) {
            Picture &scan = largest[picture.page - first - 1];
            all[picture.page - first - 1] += picture.area;
            if (scan.area > 0 && picture.continues(scan))
                scan.append(picture);
            else if (picture.is_black_and_white() && picture.area >= scan.area)
                scan = picture;
        }
    for (size_t i = 0; i < count; ++i)
        if (const Picture &scan = largest[i]; all[i] <= (1 + MOST_OTHERS) * scan.area)
            scans[i] = {scan.width, scan.height, scan.inStrips};
    return scans;
}
