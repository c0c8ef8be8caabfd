// Recognition of real pages beside the library beneath it, used as its own program does: the same zones, the same
// model, loaded before the clock starts. Prints times, the manager's share of ours, and what both read right.
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <leptonica/allheaders.h>
#include <memory>
#include <string>
#include <tesseract/baseapi.h>
#include <vector>

#include "rounds.h"
#include "scanned_pages.h"
#include "zovapi.h"

namespace {

const std::string PAGES = QV_SHARED_PAGES;

void append_utf8(std::string &text, unsigned code)
{
    if (code >= 0x800) {
        text += char(0xE0 | code >> 12);
        text += char(0x80 | (code >> 6 & 0x3F));
    } else if (code >= 0x80) {
        text += char(0xC0 | code >> 6);
    }
    text += char(code < 0x80 ? code : 0x80 | (code & 0x3F));
}

std::string text_of(HIMG image)
{
    LETTER *letters = nullptr;
    int32_t count = 0;
    std::string text;
    ZovGetLetters(image, &letters, &count);
    for (int32_t i = 0; i < count; ++i) {
        if (letters[i].spaces)
            text += ' ';
        append_utf8(text, letters[i].code);
        if (letters[i].ends & LETTER_END_LINE)
            text += '\n';
    }
    ZovFreeLetters(image, letters);
    return text;
}

// Both read the zones that lie beside the picture: left, top, width, height, kind.
void add_zones(HIMG image, const std::string &file)
{
    IMG_INFO info{};
    ZovGetImgInfo(image, &info);
    std::ifstream lines(file);
    std::string kind;
    int32_t left, top, width, height, count = 0;
    while (lines >> left >> top >> width >> height >> kind) {
        ZONE zone{};
        zone.rect = {left, top, std::min(left + width, info.width), std::min(top + height, info.height)};
        zone.type = kind == "Picture" ? 'g' : '1';
        ZovInsertZone(image, &zone, count++);
    }
    if (count == 0) {
        ZONE zone{};
        zone.rect = {0, 0, info.width, info.height};
        zone.type = '1';
        ZovInsertZone(image, &zone, 0);
    }
}

void print_score(const char *who, const std::string &page, const std::string &text)
{
    const std::string file = (std::filesystem::temp_directory_path() / "bench_recognition.txt").string();
    std::ofstream(file) << text;
    std::printf("    %-5s ", who);
    std::fflush(stdout);
    if (std::system((std::string(QV_SCORE) + " " + PAGES + "/" + page + ".txt " + file).c_str()) != 0)
        std::printf("no score\n");
    std::filesystem::remove(file);
}

void compare_page(const std::string &page, const char *ending, int32_t resolution, tesseract::TessBaseAPI &peer)
{
    const std::string file = PAGES + "/" + page + ending;
    Pix *picture = pixRead(file.c_str());
    HIMG image = nullptr;
    ZovSetImgSource(IMG_SOURCE_FILE);
    if (!picture || ZovLoadImgFilePage(file.c_str(), 0, &image) != ZOV_OK) {
        std::printf("%s cannot be read\n", file.c_str());
        return;
    }
    add_zones(image, PAGES + "/" + page + ".uzn");
    std::unique_ptr<char[]> peerText;
    double manager = 100; // per cent, of the quietest round
    const auto ours = [&] {
        ZovRecognize(image, ".");
        STATISTIC times{};
        ZovGetStatistics(&times);
        const uint32_t all = std::max(1u, times.conversionTime);
        manager = std::min(manager, 100.0 * (all - std::min(all, times.recognitionTime)) / all);
    };
    const auto theirs = [&] {
        peer.SetInputName(file.c_str()); // it looks for the zones beside this file
        peer.SetImage(picture);
        peer.SetSourceResolution(resolution);
        peerText.reset(peer.GetUTF8Text());
    };
    bench::compare(page.c_str(), ours, theirs, 3);
    std::printf("    without the engine: %.1f per cent of the time\n", manager);
    print_score("ours", page, text_of(image));
    print_score("peer", page, peerText.get());
    ZovFreeImg(image);
    pixDestroy(&picture);
}

} // namespace

int main()
{
    bench::scanned_pages();
    ZovInit(0);
    {
        tesseract::TessBaseAPI peer;
        if (peer.Init(nullptr, "eng", tesseract::OEM_LSTM_ONLY))
            return 1;
        peer.SetPageSegMode(tesseract::PSM_SINGLE_COLUMN);
        compare_page("8071_093.3B", ".tif", 300, peer);
        compare_page("pageseg1", ".tif", 300, peer);
        compare_page("pageseg3", ".tif", 300, peer);
        compare_page("table.27", ".tif", 150, peer);
        compare_page("lucasta.047", ".jpg", 150, peer);
        compare_page("keystone", ".png", 200, peer);
        compare_page("phototest", ".tif", 200, peer);
    }
    ZovQuit();
}
