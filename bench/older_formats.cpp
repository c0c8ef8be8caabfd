// Documents that are written through an intermediate file, beside the same documents made directly: at most three times as
// long. Each page's intermediate file is also taken apart by a reader of its own, with tables in cells and with tabs.
//
//   bench_older_formats [PAGE or FOLDER...]     those of tests/Pages/set where none are named
#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>
#include <string>
#include <vector>

#include "../tests/ATMTXT/icf_file.h"
#include "ATMTXT/intermediate/intermediate_file.h"
#include "output.h"
#include "rounds.h"
#include "scanned_pages.h"
#include "zovapi.h"

namespace {

namespace fs = std::filesystem;

std::string content_of(const std::string &file)
{
    std::ifstream stream(file, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(stream), {});
}

// The result file of a page; empty when it cannot be read.
std::string recognise(const fs::path &page, const std::string &result)
{
    fs::remove(result);
    HIMG image = nullptr;
    if (ZovLoadImgFilePage(page.c_str(), 0, &image) != ZOV_OK)
        return "";
    const bool good = ZovPreprocessImg(image) == ZOV_OK && ZovLocateZones(image, nullptr) == ZOV_OK &&
                      ZovRecognize(image, ".") == ZOV_OK && AtmSort(image) == ZOV_OK &&
                      AtmConvert(image, result.c_str(), 0) == ZOV_OK;
    ZovFreeImg(image);
    return good ? content_of(result) : "";
}

void take_apart(const std::string &page, const std::string &result, const std::string &icf)
{
    for (const int method : {OUT_TABLEUSECELLS, OUT_TABLEUSETABS}) {
        TxtSetTextformat("Rich Text Format for Windows");
        TxtSetoutputLevel(0);
        const TextOutputLock output;
        output->document.TableMethod = method;
        fs::remove(icf);
        const ZOVERR code = ATM2ICF(*output, result, result, icf);
        try {
            const icf_file::File file = icf_file::take_apart(content_of(icf));
            std::printf("%-18s %s: status %u, %zu records, %zu pictures\n", page.c_str(), method ? "cells" : "tabs ",
                        unsigned(code), file.records.size(), file.pictures.size());
        } catch (const std::runtime_error &error) {
            std::printf("%-18s is damaged %s\n", page.c_str(), error.what());
        }
    }
}

void compare(const std::string &result, const std::string &document)
{
    const char *const formats[][2] = {{"ASCII Standard for Windows", "Text - Standard"},
                                      {"HTML Level 3", "HTML 3.2"},
                                      {"Rich Text Format for Windows", "RTF Word 97"}};
    OUTDOCUMENT parameters{};
    TxtGetoutputParameters(&parameters, nullptr, nullptr, nullptr);
    parameters.RetainGraphics = 0; // most of the time would go into loading the pages' images
    TxtSetoutputParameters(&parameters, nullptr, nullptr, nullptr);
    for (const auto &[older, direct] : formats) {
        const auto convert = [&](const char *format) {
            fs::remove(document);
            TxtSetTextformat(format);
            TXTCONVERT request{result.c_str(), document.c_str(), 0};
            TxtConvert(&request);
        };
        bench::compare(
            older, [&] { convert(older); }, [&] { convert(direct); });
    }
}

} // namespace

int main(int count, char **arguments)
{
    constexpr size_t MANY_PAGES = 100;
    const std::string folder = (fs::temp_directory_path() / "bench_older_formats").string();
    const std::string result = folder + "/result", all = folder + "/all", other = folder + "/other";
    fs::create_directories(folder);
    ZovInit(0);
    ZovSetImgSource(IMG_SOURCE_FILE);
    std::vector<std::string> pages;
    for (const fs::path &page : bench::scanned_pages(count, arguments)) {
        pages.push_back(recognise(page, result));
        if (pages.back().empty())
            pages.pop_back();
        else
            take_apart(page.filename(), result, other);
    }
    std::ofstream stream(all, std::ios::binary);
    for (size_t i = 0; i < MANY_PAGES && !pages.empty(); ++i)
        stream << pages[i % pages.size()];
    stream.close();
    std::printf("%zu pages, the peer writes directly\n", MANY_PAGES);
    compare(all, other);
    ZovQuit();
    fs::remove_all(folder);
}
