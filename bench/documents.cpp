// What documents cost beside the recognition of their pages: putting the letters in order, writing the result file,
// and converting it to text and to HTML. All of it together should stay under one per cent. Then 100 pages at once, beside
// the program "pandoc" that writes the same text, where it is installed.
//
//   bench_documents [PAGE or FOLDER...]     those of tests/Pages/set where none are named
#include <cstdlib>
#include <filesystem>
#include <string>

#include "output.h"
#include "rounds.h"
#include "scanned_pages.h"
#include "zovapi.h"

namespace {

template <class Work>
double best_of(int rounds, const Work &work)
{
    double best = 1e30;
    for (int round = 0; round < rounds; ++round)
        best = std::min(best, bench::milliseconds(work));
    return best;
}

double conversion(int rounds, const std::string &result, const char *format, const std::string &document)
{
    TxtSetTextformat(format);
    TXTCONVERT request{result.c_str(), document.c_str(), 0};
    return best_of(rounds, [&] { TxtConvert(&request); });
}

// Prints a line for a page, which is added to the file of all pages `copies` times.
void measure(const std::filesystem::path &page, const std::string &folder, int copies)
{
    constexpr int ROUNDS = 20, RECOGNITIONS = 3;
    const std::string result = folder + "/result", text = folder + "/page.txt", html = folder + "/page.html";
    HIMG image = nullptr;
    if (ZovLoadImgFilePage(page.c_str(), 0, &image) != ZOV_OK || ZovPreprocessImg(image) != ZOV_OK ||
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
    const double toText = conversion(ROUNDS, result, "Text - Standard", text);
    const double toHtml = conversion(ROUNDS, result, "HTML 4.0", html);
    for (int copy = 0; copy < copies; ++copy)
        AtmConvert(image, (folder + "/all").c_str(), 0);
    std::printf("%-28s recognition %7.1f ms; order %.3f, write %.3f, text %.3f, html %.3f ms: %.2f per cent\n",
                page.filename().c_str(), recognition, order, write, toText, toHtml,
                100 * (order + write + toText + toHtml) / recognition);
    ZovFreeImg(image);
}

// Only text on both sides.
void measure_all(const std::string &folder)
{
    constexpr int ROUNDS = 5;
    const std::string result = folder + "/all", text = folder + "/all.html";
    OUTDOCUMENT output{};
    TxtGetoutputParameters(&output, nullptr, nullptr, nullptr);
    output.RetainGraphics = 0;
    TxtSetoutputParameters(&output, nullptr, nullptr, nullptr);
    conversion(1, result, "HTML 4.0", text);
    const struct {
        const char *name, *direct, *throughFile, *peer;
    } formats[] = {{"RTF", "RTF Word 97", "Rich Text Format for Windows", "rtf"},
                   {"HTML", "HTML 4.0", "HTML Level 3", "html"}};
    for (const auto &format : formats) {
        const double direct = conversion(ROUNDS, result, format.direct, folder + "/direct");
        const double throughFile = conversion(ROUNDS, result, format.throughFile, folder + "/through");
        const std::string command =
            "pandoc -s -f html -t " + std::string(format.peer) + " -o " + folder + "/peer " + text + " 2>/dev/null";
        bool done = true;
        const double peer = best_of(ROUNDS, [&] { done &= std::system(command.c_str()) == 0; });
        std::printf("100 pages to %-4s %7.1f ms; through the intermediate file %7.1f ms, %.1f times as long",
                    format.name, direct, throughFile, throughFile / direct);
        if (done)
            std::printf("; pandoc %.1f ms, ratio %.1f", peer, peer / direct);
        std::printf("\n");
    }
}

} // namespace

int main(int count, char **arguments)
{
    constexpr size_t MANY_PAGES = 100;
    const std::vector<std::filesystem::path> pages = bench::scanned_pages(count, arguments);
    std::string folder = (std::filesystem::temp_directory_path() / "bench_documents").string();
    std::filesystem::create_directories(folder);
    ZovInit(0);
    ZovSetImgSource(IMG_SOURCE_FILE);
    for (size_t i = 0; i < pages.size(); ++i)
        measure(pages[i], folder, int((i + 1) * MANY_PAGES / pages.size() - i * MANY_PAGES / pages.size()));
    measure_all(folder);
    ZovQuit();
    std::filesystem::remove_all(folder);
}
