// Settings files, and documents made in one call.
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <functional>
#include <random>
#include <string>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <utility>
#include <vector>

#include "imgapi.h"
#include "ocr.h"
#include "zovapi.h"

namespace fs = std::filesystem;

namespace {

const std::string PAGE = QV_TEST_DATA "/page.tif";

struct Library {
    fs::path folder = fs::temp_directory_path() / ("qv-jobs-" + std::to_string(std::random_device()()));
    Library()
    {
        fs::create_directories(folder);
        const ZOVERR code = ZovInit(0);
        REQUIRE((code == ZOV_OK || code == ZOV_INIT_WARNING));
        ZovSetImgSource(IMG_SOURCE_FILE);
    }
    ~Library()
    {
        ZovSetDefaults();
        CHECK(ZovQuit() == ZOV_OK);
        fs::remove_all(folder);
    }
    std::string operator/(const char *name) const { return folder / name; }
};

std::string content(const std::string &file)
{
    std::ifstream in(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

std::string all_settings()
{
    std::string text;
    for (auto get : {ImfGetAllSettings, ScanGetAllSettings, OcrGetSettings}) {
        char *own = nullptr;
        REQUIRE(get(&own) == ZOV_OK);
        text += own;
        OcrFreeSettingsBuffer(own);
    }
    char *own = nullptr;
    REQUIRE(ImgGetAllSettings(&own) == ZOV_OK);
    text += own;
    ImgFreeSettingsBuffer();
    return text;
}

void append_page(const std::string &file, HIMG page)
{
    REQUIRE(ZovSaveImg(file.c_str(), FF_TIFG4, page, fs::exists(file)) == ZOV_OK);
}

} // namespace

TEST_CASE("settings come back from a file, whatever else stands in it")
{
    Library library;
    const std::string file = library / "settings.ini";
    const std::string name = "/tmp/a;b \"quoted\" " + std::string(900, 'x');
    ZovSetImgFileName(name.c_str());
    ZovSetImgFilePage(3);
    ZovSetImgThreshold(77);
    ZovSetImgInvert(IMG_INVERT_NO);
    CHECK(ScanChangeSetting("Brightness = Auto") == ZOV_OK);
    CHECK(ScanChangeSetting("Scanning Area = 1,2,3,4") == ZOV_OK);
    CHECK(ScanChangeSetting("Scanning Area = 9,9") == ZOV_REFUSED_VALUE);
    CHECK(ScanChangeSetting("Image Filename = x") == ZOV_UNKNOWN_KEY);
    const std::string before = all_settings();
    std::ofstream(file) << std::string(100000, '-'); // a longer file lies there
    REQUIRE(ZovSaveSettings(file.c_str()) == ZOV_OK);

    const std::string text = content(file);
    CHECK(text.find(";\tHollbeck Stellan Development System version 12.0\r\n;\tENGine Settings File\r\n") == 0);
    CHECK(text.find(
              "[Scan]\r\n;\r\nBrightness = Auto\r\nContrast = 50\r\nScanning Area = 1,2,3,4\r\nPaper Size = -1,-1\r\n"
              "Resolution = 300\r\nBitsPerSample = 1\r\nDrop Out Color = 1\r\nDuplex = 1\r\n"
              "Scanner Error Language = English\r\nPaper Source = 1\r\n;\r\n[Ocr]\r\n") != std::string::npos);

    ZovSetDefaults();
    CHECK(all_settings() != before);
    CHECK(ZovLoadSettings(file.c_str()) == ZOV_OK);
    // A text without quotes comes back in capitals.
    std::string after = all_settings();
    after.replace(after.find("Language = ENGLISH"), 18, "Language = English");
    CHECK(after == before);

    const struct {
        const char *text;
        ZOVERR answer;
        int32_t threshold;
    } cases[] = {{"\xEF\xBB\xBF; as some editors save it\r\n[Img]\r\nThreshold = 4\r\n", ZOV_OK, 4},
                 {"[Img]\nThreshold = 5\n[Imf]\nNo Such Key = 1\n[Img]\nThreshold = 6\n", ZOV_UNKNOWN_KEY, 6},
                 {"[Img]\n\nThreshold = 5\n\n\nThreshold = 9\n", ZOV_OK, 9},
                 {"; x\n[Img]\r\nThreshold = 7\r\n\r\n[Img]\r\nThreshold = 8\r\n", ZOV_OK, 7},
                 {"nothing of use", ZOV_OK, 7},
                 {"", ZOV_OK, 7},
                 {"[Img]\nThreshold = 999\n", ZOV_REFUSED_VALUE, 7}};
    for (const auto &example : cases) {
        std::ofstream(file) << example.text;
        CHECK(ZovLoadSettings(file.c_str()) == example.answer);
        int32_t threshold = 0;
        ZovGetImgThreshold(&threshold);
        CHECK(threshold == example.threshold);
    }
    CHECK(ZovLoadSettings((library / "none").c_str()) == ZOV_FILE_OPEN);
    CHECK(ZovSaveSettings("/no/such/folder/x") == ZOV_FILE_OPEN);
}

TEST_CASE("a document of all pages is the one that single calls make; a blank page keeps its place")
{
    Library library;
    HIMG text = nullptr, blank = nullptr;
    REQUIRE(ZovLoadImgFilePage(PAGE.c_str(), 0, &text) == ZOV_OK);
    REQUIRE(ZovCreateImg(1000, 1400, 200, 200, 1, &blank) == ZOV_OK);
    const std::string pages = library / "pages.tif", result = library / "single.result";
    for (HIMG page : {text, blank, text})
        append_page(pages, page);
    append_page(library / "blank.tif", blank);
    ZovFreeImg(blank);
    ZovFreeImg(text);

    ZovSetTextFormat("HTML 4.0");
    for (int32_t number : {0, 1, 2}) {
        HIMG page = nullptr;
        REQUIRE(ZovLoadImgFilePage(pages.c_str(), number, &page) == ZOV_OK);
        ZovPreprocessImg(page);
        ZovLocateZones(page, nullptr);
        CHECK(ZovRecognize(page, result.c_str()) == (number == 1 ? ZOV_OCR_NO_ZONES : ZOV_OK));
        int32_t zones = -1;
        CHECK((ZovGetZoneCount(page, &zones) == ZOV_OK && (zones == 0) == (number == 1)));
        ZovFreeImg(page);
    }
    REQUIRE(ZovConvert2Doc(result.c_str(), (library / "single.html").c_str()) == ZOV_OK);

    ZovSetImgFileName(pages.c_str());
    CHECK(ZovProcessPages((library / "all.html").c_str(), nullptr, nullptr) == ZOV_OK);
    CHECK(content(library / "all.html") == content(library / "single.html"));
    CHECK(content(library / "all.html").size() > 500);

    static int asked;
    asked = 0;
    ZovSetImgFileName(pages.c_str());
    CHECK(ZovProcessPages((library / "more.html").c_str(), [](int32_t) { return ++asked < 20 ? 1 : 0; }, nullptr) ==
          ZOV_OK);
    CHECK(asked == 4); // for each page, and behind the last one
    CHECK(content(library / "more.html") == content(library / "all.html"));

    ZovSetImgFileName(pages.c_str());
    CHECK(ZovProcessPages((library / "one.html").c_str(), [](int32_t) { return 0; }, nullptr) == ZOV_OK);
    CHECK(content(library / "one.html").size() < content(library / "all.html").size());
    ZovSetImgFileName(pages.c_str());
    CHECK(ZovProcessPage((library / "first.html").c_str(), nullptr) == ZOV_OK);
    CHECK(content(library / "first.html") == content(library / "one.html"));

    ZovSetImgFileName((library / "blank.tif").c_str());
    CHECK(ZovProcessPages((library / "none.html").c_str(), nullptr, nullptr) == ZOV_OCR_NO_TEXT);
    ZovSetImgFileName((library / "none.tif").c_str());
    CHECK(ZovProcessPages((library / "none.html").c_str(), nullptr, nullptr) != ZOV_OK);
    CHECK(!fs::exists(library / "none.html"));
    CHECK(ZovProcessPages(nullptr, nullptr, nullptr) == ZOV_PARAMETER);
}

TEST_CASE("a host may put each next sheet into the same file")
{
    Library library;
    static HIMG page;
    static std::string sheet;
    static int next;
    REQUIRE(ZovLoadImgFilePage(PAGE.c_str(), 0, &page) == ZOV_OK);
    static const auto scan = [] { // sheets that differ in nothing but their print
        constexpr int32_t WIDTH = 1000, HEIGHT = 225;
        const RECT half{0, next * HEIGHT, WIDTH, (next + 1) * HEIGHT};
        REQUIRE(ZovSaveImgArea(sheet.c_str(), FF_TIFNO, page, &half, 0) == ZOV_OK);
        if (sheet[0] != '*')
            fs::last_write_time(sheet, fs::file_time_type());
        ++next;
        ZovSetImgFileName(sheet.c_str());
    };
    const std::string document = library / "sheets.txt";
    ZovSetTextFormat("Text - Standard");
    for (const std::string &file : {library / "sheet.tif", std::string("*sheet")}) {
        CAPTURE(file);
        sheet = file;
        next = 0;
        scan();
        const auto callback = [](int32_t more) {
            if (!more && next < 2)
                scan();
            return 1;
        };
        CHECK(ZovProcessPages(document.c_str(), callback, nullptr) == ZOV_OK);
        const std::string text = content(document);
        CHECK(text.find("seven wizards") < text.find("next morning"));
        CHECK(text.find("next morning") != text.npos);
        ZovRemove(file.c_str());
    }
    ZovFreeImg(page);
}

TEST_CASE("the host does not notice that the pages behind are made ready early")
{
    Library library;
    HIMG text = nullptr;
    REQUIRE(ZovLoadImgFilePage(PAGE.c_str(), 0, &text) == ZOV_OK);
    const std::string pages = library / "pages.tif";
    for (int i = 0; i < 3; ++i)
        append_page(pages, text);
    ZovFreeImg(text);
    ZovSetTextFormat("HTML 4.0");

    // Each kind of work, once for as long as it goes on.
    static std::vector<uint32_t> heard;
    static std::thread::id host;
    host = std::this_thread::get_id();
    ZovSetCBProgMon([](PROGRESSMONITOR *report) {
        CHECK(std::this_thread::get_id() == host);
        if (heard.empty() || heard.back() != report->process)
            heard.push_back(report->process);
        return ZOV_OK;
    });
    // What the host sets behind the first page counts for the second one, whatever was ready.
    static void (*change)();
    const auto process = [&](const char *document, void (*behindTheFirst)()) {
        heard.clear();
        change = behindTheFirst;
        ZovSetImgFileName(pages.c_str());
        ZovSetImgFilePage(0);
        CHECK(ZovProcessPages((library / document).c_str(),
                              [](int32_t more) {
                                  if (change)
                                      std::exchange(change, nullptr)();
                                  return more;
                              },
                              nullptr) == ZOV_OK);
        ZovSetImgRotation(IMG_ROTATE_AUTO);
        return content(library / document);
    };
    const auto one_by_one = [&](const char *document, std::vector<int32_t> numbers, int32_t rotation) {
        heard.clear();
        const std::string result = library / "result";
        fs::remove(result);
        for (const int32_t number : numbers) {
            HIMG page = nullptr;
            ZovSetImgFileName(pages.c_str());
            ZovSetImgFilePage(number);
            REQUIRE(ZovLoadImg(&page) == ZOV_OK);
            ZovPreprocessImg(page);
            ZovLocateZones(page, nullptr);
            ZovRecognize(page, result.c_str());
            ZovFreeImg(page);
            ZovSetImgRotation(rotation);
        }
        ZovSetImgRotation(IMG_ROTATE_AUTO);
        REQUIRE(ZovConvert2Doc(result.c_str(), (library / document).c_str()) == ZOV_OK);
        return content(library / document);
    };

    CHECK(process("early.html", nullptr) == one_by_one("single.html", {0, 1, 2}, IMG_ROTATE_AUTO));
    const std::vector<uint32_t> inTurn = heard;
    process("early.html", nullptr);
    CHECK(heard == inTurn);
    CHECK(process("turned.html", [] { ZovSetImgRotation(IMG_ROTATE_LEFT); }) ==
          one_by_one("single.html", {0, 1, 2}, IMG_ROTATE_LEFT));
    CHECK(process("again.html", [] { ZovSetImgFilePage(0); }) ==
          one_by_one("single.html", {0, 0, 1, 2}, IMG_ROTATE_AUTO));
    ZovSetCBProgMon(nullptr);
}

TEST_CASE("a file that was cut short or has lost lines is told, and the document has what could be read")
{
    Library library;
    const std::string cut = library / "cut.tif", damaged = library / "damaged.tif", document = library / "page.txt";
    HIMG page = nullptr;
    REQUIRE(ZovLoadImgFilePage(PAGE.c_str(), 0, &page) == ZOV_OK);
    REQUIRE(ZovSaveImg(cut.c_str(), FF_TIFNO, page, 0) == ZOV_OK);
    REQUIRE(ZovSaveImg(damaged.c_str(), FF_TIFG4, page, 0) == ZOV_OK);
    ZovFreeImg(page);
    fs::resize_file(cut, fs::file_size(cut) * 19 / 20);
    std::fstream(damaged).seekp(std::streamoff(fs::file_size(damaged) * 3 / 4)) << "UUUUUUUUU";
    ZovSetTextFormat("Text - Standard");
    const auto one = [&] { return ZovProcessPage(document.c_str(), nullptr); };
    const auto all = [&] { return ZovProcessPages(document.c_str(), nullptr, nullptr); };
    for (const std::function<ZOVERR()> &process : std::vector<std::function<ZOVERR()>>{one, all}) {
        for (const auto &[file, told] : {std::pair{cut, ZOV_IMF_READ}, {damaged, ZOV_IMF_LINE}}) {
            CAPTURE(file);
            fs::remove(document);
            ZovSetImgFileName(file.c_str());
            CHECK(process() == told);
            CHECK(content(document).size() > 20);
        }
    }
}

TEST_CASE("a worker that stops the library leaves its host the page that was read")
{
    Library library;
    HIMG page = nullptr;
    REQUIRE(ZovLoadImgFilePage(PAGE.c_str(), 0, &page) == ZOV_OK);
    REQUIRE(ZovRecognize(page, nullptr) == ZOV_OK);
    ZovFreeImg(page);
    const pid_t worker = fork();
    if (worker == 0)
        _exit(ZovQuit());
    int status = -1;
    waitpid(worker, &status, 0);
    CHECK(status == 0);
    ZovSetTextFormat("Text - Standard");
    CHECK(ZovConvert2Doc(nullptr, (library / "page.txt").c_str()) == ZOV_OK);
}

TEST_CASE("files that match a pattern are read side by side")
{
    Library library;
    const fs::path results = library.folder / "results";
    fs::create_directories(results);
    setenv("TEMP", results.c_str(), 1);
    for (int i = 0; i < 9; ++i)
        fs::copy(PAGE, library.folder / ("page" + std::to_string(i) + ".tif"));
    std::ofstream(library / "page5.tif") << "damaged";
    ZovSetImgFileName((library / "page*.tif").c_str());
    const std::string settings = all_settings();
    CHECK(ZovProcessPagesEx(nullptr, nullptr, nullptr) == ZOV_OK);
    CHECK(all_settings() == settings);
    size_t files = 0;
    std::string first;
    for (const fs::directory_entry &entry : fs::directory_iterator(results)) {
        CHECK(entry.path().filename().string().substr(0, 3) == "UTX");
        CHECK(entry.file_size() > 1000);
        ++files;
    }
    CHECK(files == 8);
    unsetenv("TEMP");
}
