#include "only_picture.h"

#include <sstream>
#include <string>

#include "child_process.h"

namespace {

constexpr const char *PROGRAM = "/usr/bin/pdfimages";

// A row of its list: page, number, kind, width, height, colour, components, bits for each, and so on.
struct Picture {
    std::string kind;
    SIZE size{};
    int components = 0, bits = 0;
};

bool read_row(const std::string &row, Picture &picture)
{
    std::istringstream text(row);
    std::string colour;
    int page = 0, number = 0;
    return bool(text >> page >> number >> picture.kind >> picture.size.cx >> picture.size.cy >> colour >>
                picture.components >> picture.bits);
}

} // namespace

SIZE only_picture(int file, uint32_t page, const std::function<bool()> &stop)
{
    const std::string number = std::to_string(page + 1);
    const child_process::Outcome list = child_process::run_program(
        {PROGRAM, {"-list", "-f", number, "-l", number, "/proc/self/fd/3"}, {}, "/", {file}, size_t(1) << 30}, {},
        {std::chrono::seconds(10), 1 << 16}, [&] { return !(stop && stop()); });
    std::istringstream rows(list.output);
    Picture found;
    int count = 0;
    for (std::string row; std::getline(rows, row);)
        if (Picture picture; read_row(row, picture)) {
            found = picture;
            ++count;
        }
    const bool isOne = list.end == child_process::Outcome::EXITED && list.code == 0 && count == 1;
    return isOne && (found.kind == "image" || found.kind == "stencil") && found.components * found.bits == 1
               ? found.size
               : SIZE{};
}
