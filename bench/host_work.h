// The long calls that a host makes, each with a sum of what came out, for programs that disturb them.
#pragma once

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <unistd.h>
#include <vector>

#include "zovapi.h"

namespace host {

namespace fs = std::filesystem;

// Offers a table of long engine calls, each with a function that readies its page and one that
// does the call and boils its outcome down to a number, so that two runs can be compared.
// make_folder() comes first, as the files lie in its folder, then make_files() for the entries
// that read them. Before each run reset_settings() puts the engine's settings back, since some
// entries change them. The page that `page` returns belongs to the caller.
inline std::string folder; // of this process alone

inline void make_folder()
{
    // The process number keeps programs that run side by side apart. The empty last part adds the
    // closing slash that `folder + "page.pdf"` relies on.
    folder = fs::temp_directory_path() / ("host-calls-" + std::to_string(getpid())) / "";
    fs::create_directories(folder);
    std::ofstream(folder + "dll.conf") << "test\n";
    std::ofstream(folder + "test.conf") << "geometry_max 300\nbr_x 210\nbr_y 297\nsource \"Flatbed\"\n";
    std::ofstream(folder + "scanner.ini") << "; nothing\n";
    setenv("SANE_CONFIG_DIR", folder.c_str(), 1);
    setenv("TEMP", folder.c_str(), 1);
    fs::current_path(folder); // functions that write files have their own ideas of names
}

// Each byte is mixed in by exclusive or and a multiplication that wraps at 64 bits, so order
// counts. Passing an earlier sum as `start` continues it, as if the data lay in one piece.
inline uint64_t sum(const void *data, size_t size, uint64_t start = 1469598103934665603u)
{
    for (size_t i = 0; i < size; ++i)
        start = (start ^ static_cast<const uint8_t *>(data)[i]) * 1099511628211u;
    return start;
}

// A file that can't be opened gives the same sum as an empty one, so look at the call's code as
// well.
inline uint64_t sum_of_file(const std::string &name)
{
    std::ifstream file(name, std::ios::binary);
    const std::string text((std::istreambuf_iterator<char>(file)), {});
    return sum(text.data(), text.size());
}

// 1 and 2 stand for a failed call in place of a sum. The sum takes in whole lines, with the bytes
// that fill them up.
inline uint64_t sum_of_pixels(HIMG page)
{
    IMG_INFO info{}, taken{};
    void *bits = nullptr;
    if (ZovGetImgInfo(page, &info))
        return 1;
    const RECT whole{0, 0, info.width, info.height};
    const SIZE size{info.width, info.height};
    if (ZovGetImgArea(page, &whole, &size, &taken, &bits))
        return 2;
    const uint64_t result = sum(bits, size_t(taken.bytesPerLine) * size_t(taken.height));
    ZovFreeImgArea(bits);
    return result;
}

// The count goes in first, so a page without letters has a sum of its own kind too. Of each letter
// only the first 20 bytes count, and differences behind them go unnoticed.
inline uint64_t sum_of_letters(HIMG page)
{
    LETTER *letters = nullptr;
    int32_t count = 0;
    ZovGetLetters(page, &letters, &count);
    uint64_t result = sum(&count, sizeof count);
    for (int32_t i = 0; i < count; ++i)
        result = sum(&letters[i], 20, result); // places and characters
    if (letters)
        ZovFreeLetters(page, letters);
    return result;
}

inline uint64_t sum_of_zones(HIMG page)
{
    int32_t count = 0;
    ZovGetZoneCount(page, &count);
    uint64_t result = sum(&count, sizeof count);
    for (int32_t i = 0; i < count; ++i) {
        ZONE zone{};
        ZovGetZoneInfo(page, &zone, i);
        result = sum(&zone.rect, sizeof zone.rect, result);
    }
    return result;
}

// These settings belong to the engine and not to a page. "scan" switches the image source to the
// scanner, for instance, and the next run would inherit that.
inline void reset_settings()
{
    ZovInit(0);
    ZovClearBusy();
    ZovSetTimeOut(180000);
    ZovSetDefaults();
    ZovSetImgSource(IMG_SOURCE_FILE);
    ZovSetImgConvMode(IMG_CONV_NO);
    ZovSetTextFormat("HTML 4.0");
    ZovSetUserDictionary("", "");
    ZovSetCallback2(nullptr, nullptr);
}

inline HIMG load(const char *file)
{
    HIMG page = nullptr;
    ZovLoadImgFilePage(file, 0, &page);
    return page;
}

inline constexpr const char *PRINT = QV_TESTS "/API/page.tif", *GREY = QV_TESTS "/Pages/set/poster-grey.png";

// Preparation is apart from the call so that a host can disturb the call alone. Entries that load
// a page leave the sum untouched when none comes, so the caller should set it beforehand and check
// the code.
struct Work {
    const char *name;
    std::function<HIMG()> page;                   // made ready without disturbance
    std::function<ZOVERR(HIMG, uint64_t &)> work; // tells a sum of what came out
};

// A page that stands ready, and the call on it.
inline const std::vector<Work> WORKS = {
    {"load", [] { return load(PRINT); },
     [](HIMG, uint64_t &result) {
         HIMG loaded = nullptr;
         const ZOVERR code = ZovLoadImgFilePage(GREY, 0, &loaded);
         if (loaded) {
             result = sum_of_pixels(loaded);
             ZovFreeImg(loaded);
         }
         return code;
     }},
    {"pdf", [] { return load(PRINT); },
     [](HIMG, uint64_t &result) {
         HIMG loaded = nullptr;
         const ZOVERR code = ZovLoadImgFilePage((folder + "page.pdf").c_str(), 0, &loaded);
         if (loaded) {
             result = sum_of_pixels(loaded);
             ZovFreeImg(loaded);
         }
         return code;
     }},
    {"prepare", [] { return load(GREY); },
     [](HIMG page, uint64_t &result) {
         // This works on the page itself, so comparable runs need a freshly loaded one each time.
         const ZOVERR code = ZovPreprocessImg(page);
         result = sum_of_pixels(page);
         return code;
     }},
    {"zones", [] { return load(PRINT); },
     [](HIMG page, uint64_t &result) {
         const ZOVERR code = ZovLocateZones(page, nullptr);
         result = sum_of_zones(page);
         return code;
     }},
    {"recognise",
     [] {
         // Zones are located here, which keeps that step out of the disturbed call.
         const HIMG page = load(PRINT);
         ZovLocateZones(page, nullptr);
         return page;
     },
     [](HIMG page, uint64_t &result) {
         const ZOVERR code = ZovRecognize(page, ".");
         result = sum_of_letters(page);
         return code;
     }},
    {"convert", [] { return load(PRINT); },
     [](HIMG, uint64_t &result) {
         const std::string document = folder + "page.html";
         const ZOVERR code = ZovConvert2Doc((folder + "page.result").c_str(), document.c_str());
         result = sum_of_file(document);
         return code;
     }},
    {"save", [] { return load(GREY); },
     [](HIMG page, uint64_t &result) {
         const std::string file = folder + "saved.png";
         const ZOVERR code = ZovSaveImg(file.c_str(), FF_PNG, page, 0);
         result = sum_of_file(file);
         return code;
     }},
    {"scan", [] { return load(PRINT); },
     [](HIMG, uint64_t &result) {
         HIMG scanned = nullptr;
         // The device is SANE's test backend, which needs no scanner; make_folder() names it in
         // dll.conf and points SANE there.
         ZovScanInit(("|device=test:0;source=Flatbed;test-picture=Grid|" + folder + "scanner.ini").c_str(), 0);
         ZovSetImgSource(IMG_SOURCE_SCANNER);
         const ZOVERR code = ZovLoadImg(&scanned);
         if (scanned) {
             result = sum_of_pixels(scanned);
             ZovFreeImg(scanned);
         }
         return code;
     }},
    {"pages", [] { return load(PRINT); },
     [](HIMG, uint64_t &result) {
         const std::string document = folder + "pages.html";
         ZovSetImgFileName(PRINT);
         const ZOVERR code = ZovProcessPages(
             document.c_str(), [](int32_t) { return 0; }, nullptr);
         result = sum_of_file(document);
         return code;
     }},
};

// What "convert" and "pdf" read.
inline void make_files()
{
    reset_settings();
    const std::string result = folder + "page.result";
    if (const HIMG page = load(PRINT)) {
        ZovRecognize(page, result.c_str());
        ZovFreeImg(page);
    }
    // This format stays set afterwards, so reset_settings() must run before "convert", which is to
    // write HTML. The PDF is made from the same result file that "convert" reads, so recognition
    // has to come first.
    ZovSetTextFormat("Adobe PDF with image on text");
    ZovConvert2Doc(result.c_str(), (folder + "page.pdf").c_str());
}

} // namespace host
