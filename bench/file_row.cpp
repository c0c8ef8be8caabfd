// A row of files read in one call, beside a plain loop over the same files in the same run: time, memory, and whether the
// result files are the same.
//
//   bench_file_row [FILES [ROUNDS [PAGE or FOLDER...]]]     50 files, copies of the pages or of those of tests/Pages/set
//
// One of them is damaged and one blank.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <unistd.h>
#include <vector>

#include "imgapi.h"
#include "ocr.h"
#include "rounds.h"
#include "scanned_pages.h"
#include "zovapi.h"

namespace fs = std::filesystem;

namespace {

const fs::path FOLDER = fs::temp_directory_path() / ("file_row" + std::to_string(getpid()));

void write_blank_page(const std::string &name)
{
    std::vector<uint8_t> bits(2480 / 8 * 3508);
    HIMG page = nullptr;
    ImgCreateFromBuffer(2480, 3508, 300, 300, 1, bits.data(), 2480 / 8, nullptr, &page);
    ZovSaveImg(name.c_str(), FF_TIFG4, page, 0);
    ZovFreeImg(page);
}

std::vector<std::string> make_files(int count, const std::vector<fs::path> &pages)
{
    std::vector<std::string> files;
    for (int i = 0; i < count; ++i) {
        const fs::path &page = pages[size_t(i) % pages.size()];
        const std::string number = std::to_string(1000 + i), name = FOLDER / ("page" + number);
        files.push_back(name + (i == 5 ? ".tif" : page.extension().string()));
        if (i == 3)
            std::ofstream(files.back()) << "damaged";
        else if (i == 5)
            write_blank_page(files.back());
        else
            fs::copy(page, files.back());
    }
    return files;
}

void read_one_by_one(const std::vector<std::string> &files, const std::string &results)
{
    for (const std::string &file : files) {
        HIMG page = nullptr;
        ZovSetImgFileName(file.c_str());
        ZovLoadImg(&page);
        if (!page)
            continue;
        ZovPreprocessImg(page);
        ZovLocateZones(page, nullptr);
        ZovRecognize(page, ".");
        ZovWriteRDFile(page, (results + "/" + fs::path(file).filename().string()).c_str());
        ZovFreeImg(page);
    }
}

void read_side_by_side(const std::string &results)
{
    setenv("TEMP", results.c_str(), 1);
    ZovSetImgFileName((FOLDER / "page*").c_str());
    ZovProcessPagesEx(nullptr, nullptr, nullptr);
}

std::string fresh_folder(const char *name)
{
    fs::remove_all(FOLDER / name);
    fs::create_directories(FOLDER / name);
    return FOLDER / name;
}

// The files' contents, whatever their names.
std::vector<std::string> contents(const char *name)
{
    std::vector<std::string> all;
    for (const fs::directory_entry &entry : fs::directory_iterator(FOLDER / name)) {
        std::ifstream file(entry.path(), std::ios::binary);
        all.emplace_back(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
    }
    std::sort(all.begin(), all.end());
    return all;
}

void forget_peak() { std::ofstream("/proc/self/clear_refs") << 5; }

long peak_in_mib()
{
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmHWM:"))
            return std::atol(line.c_str() + 6) / 1024;
    return 0;
}

} // namespace

int main(int count, char **arguments)
{
    const int wanted = count > 1 ? std::atoi(arguments[1]) : 50, rounds = count > 2 ? std::atoi(arguments[2]) : 3;
    ZovInit(0);
    ZovSetImgSource(IMG_SOURCE_FILE);
    ZovSetImgRotation(IMG_ROTATE_NO); // as the one call does
    fs::create_directories(FOLDER);
    const std::vector<std::string> files = make_files(wanted, bench::scanned_pages(count, arguments, 3));
    read_one_by_one({files[0]}, fresh_folder("loop")); // engines load their models
    long loopPeak = 0, callPeak = 0;
    bench::compare((std::to_string(wanted) + " files in one call, beside a loop").c_str(),
                   [&] {
                       forget_peak();
                       read_side_by_side(fresh_folder("call"));
                       callPeak = std::max(callPeak, peak_in_mib());
                   },
                   [&] {
                       forget_peak();
                       read_one_by_one(files, fresh_folder("loop"));
                       loopPeak = std::max(loopPeak, peak_in_mib());
                   },
                   rounds);
    const std::vector<std::string> loop = contents("loop"), call = contents("call");
    std::printf("%zu and %zu result files, %s; peak %ld MiB, loop %ld MiB\n", call.size(), loop.size(),
                call == loop ? "the same" : "DIFFERENT", callPeak, loopPeak);
    ZovQuit();
    fs::remove_all(FOLDER);
    return call == loop ? 0 : 1;
}
