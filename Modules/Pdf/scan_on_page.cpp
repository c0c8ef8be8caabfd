#include "scan_on_page.h"

#include <sstream>
#include <string>

#include "child_process.h"

namespace {

constexpr const char *PROGRAM = "/usr/bin/pdfimages";

struct Picture {
    std::string kind;
    int width = 0, height = 0;
    int components = 0, bits = 0; // bits for each
    double area = 0;              // square inches

    bool is_black_and_white() const { return components * bits == 1 && (kind == "image" || kind == "stencil"); }
};

// A row of the program's list: page, number, kind, width, height, colour, components, bits, coding, smoothed or not, the
// object's two numbers or [inline], and dots per inch across and down.
bool read_row(const std::string &row, Picture &picture)
{
    std::istringstream text(row);
    std::string word, object;
    double across = 0, down = 0;
    if (!(text >> word >> word >> picture.kind >> picture.width >> picture.height >> word >> picture.components >>
          picture.bits >> word >> word >> object))
        return false;
    if (object != "[inline]")
        text >> word;
    if (text >> across >> down && across > 0 && down > 0)
        picture.area = picture.width / across * picture.height / down;
    return true;
}

} // namespace

SIZE scan_on_page(int file, uint32_t page, const std::function<bool()> &stop)
{
    const std::string number = std::to_string(page + 1);
    const child_process::Outcome list = child_process::run_program(
        {PROGRAM, {"-list", "-f", number, "-l", number, "/proc/self/fd/3"}, {}, "/", {file}, size_t(1) << 30}, {},
        {std::chrono::seconds(10), 1 << 16}, [&] { return !(stop && stop()); });
    if (list.end != child_process::Outcome::EXITED || list.code != 0)
        return {};
    constexpr double MOST_OTHERS = 0.1; // of the scan's area: a logo or a signature
    Picture scan;
    double all = 0;
    std::istringstream rows(list.output);
    for (std::string row; std::getline(rows, row);)
        if (Picture picture; read_row(row, picture)) {
            all += picture.area;
            if (picture.is_black_and_white() && picture.area >= scan.area)
                scan = picture;
        }
    return all <= (1 + MOST_OTHERS) * scan.area ? SIZE{scan.width, scan.height} : SIZE{};
}
