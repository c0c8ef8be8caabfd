// Recognition of real pages beside the library beneath it, used as its own program does: the same zones, the same
// model, loaded before the clock starts. Prints times, the manager's share of ours, and what both read right.
//
//   bench_recognition [PAGE or FOLDER...]     those of tests/Pages/set where none are named
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <leptonica/allheaders.h>
#include <memory>
#include <string>
#include <tesseract/baseapi.h>
#include <unistd.h>
#include <vector>

#include "rounds.h"
#include "scanned_pages.h"
#include "zovapi.h"

namespace {

namespace fs = std::filesystem;

const fs::path OWN = fs::temp_directory_path() / ("bench_recognition" + std::to_string(getpid()));

// Handles codes up to 0xFFFF in one to three bytes: 0xE9 becomes C3 A9, and 0x20AC becomes E2 82
// AC.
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
    // A space goes before its letter and a line break after it; several spaces become one.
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

// Both read the zones of our layout, which the peer finds beside the image: left, top, width, height, kind.
void write_zones(HIMG image, const std::string &file)
{
    std::ofstream lines(file);
    int32_t count = 0;
    ZovGetZoneCount(image, &count);
    for (int32_t i = 0; i < count; ++i) {
        ZONE zone{};
        ZovGetZoneInfo(image, &zone, i);
        const RECT &r = zone.rect;
        if (zone.fm != FM_NONE)
            lines << r.left << ' ' << r.top << ' ' << r.right - r.left << ' ' << r.bottom - r.top << " Text\n";
    }
}

void print_score(const char *who, const fs::path &truth, const std::string &text)
{
    if (!fs::exists(truth))
        return;
    const std::string file = OWN.string() + ".txt";
    // The unnamed stream closes at the end of this statement, so the file is complete before the
    // scorer opens it.
    std::ofstream(file) << text;
    std::printf("    %-5s ", who);
    // The scorer writes to the same output; without the flush its result could appear before the
    // label.
    std::fflush(stdout);
    if (std::system((std::string(QV_SCORE) + " " + truth.string() + " " + file).c_str()) != 0)
        std::printf("no score\n");
    fs::remove(file);
}

void compare_page(const fs::path &page, tesseract::TessBaseAPI &peer)
{
    const std::string zones = OWN.string() + ".uzn";
    Pix *picture = pixRead(page.c_str());
    HIMG image = nullptr;
    ZovSetImgSource(IMG_SOURCE_FILE);
    if (!picture || ZovLoadImgFilePage(page.c_str(), 0, &image) != ZOV_OK || ZovLocateZones(image, nullptr) != ZOV_OK) {
        std::printf("%s cannot be read\n", page.c_str());
        return;
    }
    write_zones(image, zones);
    std::unique_ptr<char[]> peerText;
    double manager = 100; // per cent, of the quietest round
    const auto ours = [&] {
        ZovRecognize(image, ".");
        STATISTIC times{};
        ZovGetStatistics(&times);
        // At least 1, so that the division holds when no time was measured. The inner minimum
        // keeps the unsigned difference from wrapping: 200 in all with 150 for recognition gives
        // 25 per cent.
        const uint32_t all = std::max(1u, times.conversionTime);
        manager = std::min(manager, 100.0 * (all - std::min(all, times.recognitionTime)) / all);
    };
    const auto theirs = [&] {
        // Tesseract looks for a .uzn file under the input's name, so it is given the name of the
        // zone file while the pixels come from SetImage.
        peer.SetInputName(zones.c_str());
        // Setting the image drops the previous results; otherwise later rounds would not recognise
        // anew.
        peer.SetImage(picture);
        // The text is an array that the caller must delete; reset frees that of the round before.
        peerText.reset(peer.GetUTF8Text());
    };
    bench::compare(page.filename().c_str(), ours, theirs, 3);
    std::printf("    without the engine: %.1f per cent of the time\n", manager);
    const fs::path truth = fs::path(page).replace_extension(".txt");
    print_score("ours", truth, text_of(image));
    print_score("peer", truth, peerText.get());
    fs::remove(zones);
    ZovFreeImg(image);
    pixDestroy(&picture);
}

} // namespace

int main(int count, char **arguments)
{
    const std::vector<fs::path> pages = bench::scanned_pages(count, arguments);
    ZovInit(0);
    {
        tesseract::TessBaseAPI peer;
        if (peer.Init(nullptr, "eng", tesseract::OEM_LSTM_ONLY))
            return 1;
        // This mode leaves out Tesseract's own column finding, which is what makes it read the
        // zone file.
        peer.SetPageSegMode(tesseract::PSM_SINGLE_COLUMN);
        for (const fs::path &page : pages)
            compare_page(page, peer);
    }
    ZovQuit();
}
