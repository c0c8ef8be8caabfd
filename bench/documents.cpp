// What documents cost beside the recognition of their pages: putting the letters in order, writing the result file,
// and converting it to text and to HTML. All of it together should stay under one per cent.
#include <filesystem>
#include <string>

#include "output.h"
#include "rounds.h"
#include "zovapi.h"

namespace {

const std::string PAGES = QV_SHARED_PAGES;

template <class Work>
double best_of(int rounds, const Work &work)
{
    double best = 1e30;
    for (int round = 0; round < rounds; ++round)
        best = std::min(best, bench::milliseconds(work));
    return best;
}

// Prints a line for a page.
void measure(const std::string &page, const std::string &folder)
{
    constexpr int ROUNDS = 20, RECOGNITIONS = 3;
    const std::string result = folder + "/result", text = folder + "/page.txt", html = folder + "/page.html";
    HIMG image = nullptr;
    if (ZovLoadImgFilePage((PAGES + "/" + page).c_str(), 0, &image) != ZOV_OK || ZovPreprocessImg(image) != ZOV_OK ||
        ZovLocateZones(image, nullptr) != ZOV_OK) {
        std::printf("%s cannot be read\n", page.c_str());
        return;
    }
    const double recognition = best_of(RECOGNITIONS, [&] { ZovRecognize(image, "."); });
    const double order = best_of(ROUNDS, [&] { AtmSort(image); });
    const double write = best_of(ROUNDS, [&] {
        std::filesystem::remove(result);
        AtmConvert(image, result.c_str(), 0);
    });
    auto convert = [&](const char *format, const std::string &document) {
        TxtSetTextformat(format);
        TXTCONVERT request{result.c_str(), document.c_str(), 0};
        return best_of(ROUNDS, [&] { TxtConvert(&request); });
    };
    const double toText = convert("Text - Standard", text), toHtml = convert("HTML 4.0", html);
    std::printf("%-16s recognition %7.1f ms; order %.3f, write %.3f, text %.3f, html %.3f ms: %.2f per cent\n",
                page.c_str(), recognition, order, write, toText, toHtml,
                100 * (order + write + toText + toHtml) / recognition);
    ZovFreeImg(image);
}

} // namespace

int main()
{
    if (!std::filesystem::exists(PAGES)) {
        std::printf("no pages to read\n");
        return 0;
    }
    std::string folder = (std::filesystem::temp_directory_path() / "bench_documents").string();
    std::filesystem::create_directories(folder);
    ZovInit(0);
    ZovSetImgSource(IMG_SOURCE_FILE);
    for (const char *page :
         {"8071_093.3B.tif", "pageseg1.tif", "pageseg3.tif", "table.27.tif", "lucasta.047.jpg", "phototest.tif"})
        measure(page, folder);
    ZovQuit();
    std::filesystem::remove_all(folder);
}
