// PDF pages beside pdftoppm, and four files at once beside one.
//
//   bench_pdf [FILE or FOLDER...]     PDF files, or scanned TIFF pages, of which tiff2pdf makes some; those of tests/Pages/set
//                                     where none are named
#include <array>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <thread>
#include <vector>

#include "imf.h"
#include "imgapi.h"
#include "rounds.h"
#include "scanned_pages.h"

namespace {

// Under a new name each time: a page that was drawn last is not drawn again.
void load(const std::string &original)
{
    static std::atomic<int> number{0};
    const std::string path = original + "." + std::to_string(++number);
    std::filesystem::create_hard_link(original, path);
    HIMG image = nullptr;
    if (ImfLoadPage(path.c_str(), 0, &image) != ZOV_OK)
        std::fprintf(stderr, "%s cannot be read\n", path.c_str());
    if (image)
        ImgFree(image);
    std::filesystem::remove(path);
}

void load_four(const std::string &path)
{
    std::array<std::thread, 4> threads;
    for (std::thread &thread : threads)
        thread = std::thread([&] { load(path); });
    for (std::thread &thread : threads)
        thread.join();
}

} // namespace

int main(int count, char **arguments)
{
    namespace fs = std::filesystem;
    const std::string folder = fs::temp_directory_path() / "qv-bench-pdf";
    fs::create_directories(folder);
    std::vector<std::string> files;
    for (const fs::path &page : bench::scanned_pages(count, arguments))
        if (page.extension() == ".tif") {
            files.push_back(folder + "/" + page.stem().string() + ".pdf");
            if (std::system(("tiff2pdf -o " + files.back() + " " + page.string() + " 2>/dev/null").c_str()))
                files.pop_back();
        } else if (page.extension() == ".pdf") {
            files.push_back(page);
        }
    for (const std::string &file : files) {
        const std::string name = fs::path(file).filename(),
                          drawing = "pdftoppm -r 300 -f 1 -l 1 " + file + " " + folder + "/x";
        bench::compare(
            name.c_str(), [&] { load(file); }, [&] { std::system(drawing.c_str()); }, 3);
        bench::compare((name + ", one file against four at once").c_str(), [&] { load(file); },
                       [&] { load_four(file); }, 3);
    }
    fs::remove_all(folder);
}
