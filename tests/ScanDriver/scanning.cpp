// How the library drives a scanner: a scripted driver tells what it was asked, and does what real ones rarely do.
#include <cstring>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <unistd.h>

#include "driver/script.h"
#include "img.h"
#include "imgapi.h"
#include "zovapi.h"

Script script;

namespace fs = std::filesystem;

namespace {

struct Scanner {
    explicit Scanner(const Script &wanted = {}, const char *settings = nullptr)
    {
        script = wanted;
        fs::create_directories(folder);
        const ZOVERR code = ZovInit(0);
        REQUIRE((code == ZOV_OK || code == ZOV_INIT_WARNING));
        REQUIRE(ZovScanInit(settings, 0) == ZOV_OK);
        ZovSetImgConvMode(IMG_CONV_NO);
    }
    ~Scanner()
    {
        CHECK(ZovQuit() == ZOV_OK);
        fs::remove_all(folder);
    }

    const std::string folder = fs::temp_directory_path() / ("qv-driver-" + std::to_string(getpid()));
};

std::string last_error(int32_t *detail = nullptr)
{
    char text[512] = "";
    ZovGetLastError(detail, text, sizeof text);
    return text;
}

// One page as the script has it: its pixels, or nothing.
std::string scan(IMG_INFO *info = nullptr)
{
    HIMG image = nullptr;
    if (ZovLoadImg(&image) != ZOV_OK)
        return "";
    std::string pixels;
    if (CImage *const page = CImage::CheckHandle(image)) {
        const BitmapLock lock(page);
        for (int y = 0; y < page->Height(); ++y)
            pixels.append(reinterpret_cast<const char *>(lock.bits()) + size_t(y) * size_t(page->BytesPerLine()),
                          size_t(page->Width() * page->BitsPerPixel() / 8));
    }
    if (info)
        ZovGetImgInfo(image, info);
    ZovFreeImg(image);
    return pixels;
}

Script page_of(uint32_t samples, uint32_t type, const std::string &lines)
{
    Script wanted;
    wanted.image = {nullptr, 0, 300,     4,    samples == 3 && !(type & (VSC_COLOR_ROWS | VSC_COLOR_PLANES)) ? 12u : 4u,
                    3,       8, samples, type, 0,
                    0};
    wanted.lines = lines;
    return wanted;
}

} // namespace

TEST_CASE("the settings file's path reaches the driver whole")
{
    char home[1004] = "";
    ZovGetHomePath(home, sizeof home);
    const std::string own = home + std::string("SCANNER.INI");
    const struct {
        const char *given;
        std::string path;
    } cases[] = {{nullptr, own}, {"|ADF", "|ADF|" + own}, {"|ADF|X.INI", "|ADF|X.INI"}, {"my.ini", "my.ini"}};
    for (const auto &c : cases) {
        const Scanner scanner({}, c.given);
        CHECK(script.settingsFile == c.path);
        CHECK(script.language == "English");
        CHECK(ZovScanInit("other", 0) == ZOV_OK); // runs already
        CHECK(script.settingsFile == c.path);
    }
}

TEST_CASE("settings reach the scanner, and what it took comes back")
{
    ZovInit(0);
    CHECK(ZovSetScanResolution(200) == ZOV_NOT_LOADED);
    CHECK(ZovSetScanErrMsgLang("Magyar") == ZOV_OK);
    ZovQuit();

    Script wanted;
    wanted.capabilities = {{VSC_CAP_RESOLUTIONS, 0xFF}, {VSC_CAP_LARGEST_RESOLUTION, 0x10}};
    const Scanner scanner(wanted);
    auto &sent = script.parameters;
    CHECK(sent[VSC_RESOLUTION] == 300);
    CHECK(sent[VSC_RIGHT] == 9921);
    CHECK(sent[VSC_SOURCE] == VSC_FEEDER_ELSE_GLASS);

    ZovSetScanContrast(150);
    CHECK(sent[VSC_CONTRAST] == 100);
    ZovSetScanContrast2(150);
    CHECK(sent[VSC_CONTRAST_UNITS] == 150);
    CHECK(ZovSetScanBitsPerSample(8) == ZOV_SCANNER);
    int32_t value = 0;
    last_error(&value);
    CHECK(value == ZOV_PARAMETER);
    CHECK(ZovSetScanBitsPerSample(VSC_COLOR) == ZOV_OK);
    CHECK(sent[VSC_PIXELS_COMPANION] == 21);

    const RECT area{10, 20, 900, 800};
    const SIZE none{-1, -1};
    CHECK(ZovSetScanArea(&area) == ZOV_OK);
    CHECK(ZovSetScanPaperSize(&none) == ZOV_OK);
    SIZE paper{};
    CHECK(ZovGetScanPaperSize(&paper) == ZOV_OK);
    CHECK(paper.cx == 910);
    CHECK(paper.cy == 820);
    uint16_t resolutions = 0;
    CHECK(ZovGetScanResolutionCapa(&resolutions) == ZOV_OK);
    CHECK(resolutions == 0x1F);

    script.unread[VSC_FEEDER] = VSC_FEEDER_UNKNOWN;
    CHECK(ZovGetScanADF(&value) == ZOV_OK);
    CHECK(value == VSC_FEEDER_NOT_KNOWN);
    script.refused[VSC_DUPLEX] = 300;
    script.texts[300] = "First sentence. \n Second sentence.";
    CHECK(ZovSetScanDuplex(2) == 300);
    CHECK(last_error(&value) == "Error 300 / Second sentence.");
    CHECK(value == 300);
}

TEST_CASE("colours come in the driver's order and sense")
{
    std::string plain, rows, planes, inverted;
    for (int y = 0; y < 3; ++y)
        for (int x = 0; x < 4; ++x)
            for (int color = 0; color < 3; ++color)
                plain += char(y * 60 + x * 10 + color);
    rows = planes = inverted = plain;
    for (size_t i = 0; i < plain.size(); ++i) {
        const size_t y = i / 12, x = i % 12 / 3, color = i % 3;
        rows[y * 12 + color * 4 + x] = plain[i];
        planes[color * 12 + y * 4 + x] = plain[i];
        inverted[i] = char(~plain[i]);
    }
    const struct {
        uint32_t type, inversion;
        const std::string &lines;
    } cases[] = {
        {VSC_COLOR, 0, plain},    {VSC_COLOR | VSC_COLOR_ROWS, 0, rows}, {VSC_COLOR | VSC_COLOR_PLANES, 0, planes},
        {VSC_COLOR, 2, inverted}, {VSC_COLOR | 1, 1, inverted},          {VSC_COLOR | 1, 2, plain}};
    for (const auto &c : cases) {
        CAPTURE(c.type);
        Script wanted = page_of(3, c.type, c.lines);
        wanted.image.inversion = c.inversion;
        const Scanner scanner(wanted);
        CHECK((scan() == plain));
    }
    const Scanner scanner(page_of(3, VSC_GREY, plain));
    CHECK(scan() == "");
    HIMG image = nullptr;
    CHECK(ZovLoadImg(&image) == ZOV_IMG_DEPTH);
}

TEST_CASE("a scanned page comes with a small one to look at")
{
    constexpr uint32_t WIDTH = 60, HEIGHT = 50;
    const struct {
        uint32_t resolution, samples, type;
        ZOVERR code;
        int32_t detail, stopAt;
    } cases[] = {{300, 1, VSC_GREY, ZOV_OK, 0, 101},
                 {300, 3, VSC_COLOR, ZOV_OK, 0, 101},
                 {300, 3, VSC_COLOR | VSC_COLOR_ROWS, ZOV_OK, 0, 101},
                 {300, 3, VSC_COLOR | VSC_COLOR_PLANES, ZOV_OK, 0, 101},
                 {74, 1, VSC_GREY, ZOV_IMG_RESOLUTION, 74, 101},
                 {300, 1, VSC_GREY, ZOV_STOPPED, 0, 40},
                 {300, 1, VSC_GREY, ZOV_STOPPED, 0, 100}};
    for (const auto &c : cases) {
        CAPTURE(c.type);
        CAPTURE(c.stopAt);
        Script wanted;
        const bool isPlanar = c.type & (VSC_COLOR_ROWS | VSC_COLOR_PLANES);
        wanted.image = {
            nullptr, 0, c.resolution, WIDTH, isPlanar ? WIDTH : WIDTH * c.samples, HEIGHT, 8, c.samples, c.type, 0, 0};
        wanted.lines.assign(WIDTH * HEIGHT * c.samples, '\xC8');
        const Scanner scanner(wanted);
        HIMG images[4];
        int32_t count = 0, book = 0, stopAt = c.stopAt, detail = 0;
        const auto stop = [](void *data, int32_t percent) -> int32_t {
            return percent >= *static_cast<int32_t *>(data);
        };
        CHECK(ImgLoadImage2(nullptr, 0, VIEW_NO_DESKEW, &book, images, &count, &stopAt, stop) == c.code);
        last_error(&detail);
        CHECK(detail == c.detail);
        const std::unique_ptr<tagZOVIMGSTRUCT, ZOVERR (*)(HIMG)> owned[2] = {{images[0], ZovFreeImg},
                                                                             {images[1], ZovFreeImg}};
        REQUIRE((images[0] != nullptr) == (c.code == ZOV_OK));
        if (!images[0])
            continue;
        CImage &page = *CImage::CheckHandle(images[0]), &view = *CImage::CheckHandle(images[1]);
        CHECK(page.Width() == WIDTH);
        CHECK(page.Height() == HEIGHT);
        CHECK(page.BitsPerPixel() == 1);
        CHECK(view.Width() == WIDTH / 2);
        CHECK(view.Height() == HEIGHT / 2);
        CHECK(view.BitsPerPixel() == 8 * c.samples);
        const BitmapLock lock(&view);
        CHECK(view.GetLineAddress(HEIGHT / 2 - 1)[view.Width() * int(c.samples) - 1] == 0xC8);
    }

    // A driver that writes files itself.
    const std::string sheet = fs::temp_directory_path() / ("qv-view-" + std::to_string(getpid()) + ".tif");
    Script wanted;
    wanted.image = {nullptr, 0, 300, WIDTH, WIDTH, HEIGHT, 8, 1, VSC_GREY, 0, 0x4000};
    wanted.file = sheet;
    const Scanner scanner(wanted);
    HIMG image = nullptr, view = nullptr;
    REQUIRE(ZovCreateImg(WIDTH, HEIGHT, 300, 300, 8, &image) == ZOV_OK);
    REQUIRE(ZovSaveImg(sheet.c_str(), FF_TIFNO, image, 0) == ZOV_OK);
    ZovFreeImg(image);
    CHECK(ImgLoadImage(nullptr, 0, 0, &image, &view, nullptr, nullptr) == ZOV_OK);
    fs::remove(sheet);
    REQUIRE(view != nullptr);
    CHECK(CImage::CheckHandle(view)->Width() == WIDTH / 2);
    ZovFreeImg(image);
    ZovFreeImg(view);
}

TEST_CASE("where the scanner cannot balance its brightness, the library does")
{
    Script wanted = page_of(1, VSC_GREY, std::string(12, '\x80'));
    wanted.parameters[VSC_PIXELS] = VSC_GREY;
    wanted.unread[VSC_BRIGHTNESS_UNITS] = VSC_REFUSED;
    const Scanner scanner(wanted);
    ZovSetScanBrightness(0x7FFFFFFF);
    int32_t brightness = 0;
    CHECK(ZovGetScanBrightness(&brightness) == ZOV_OK);
    CHECK(brightness == 0x7FFFFFFF);
    IMG_INFO info{};
    scan(&info);
    CHECK(info.bitsPerPixel == 1);
    CHECK(script.pixelTypes == std::vector<uint32_t>{VSC_GREY});
    CHECK(script.parameters[VSC_PIXELS] == VSC_BLACK_WHITE);
    CHECK(ZovGetScanBrightness(&brightness) == ZOV_OK);
    CHECK(brightness == 0x7FFFFFFF);
}

TEST_CASE("a driver that writes files: every sheet before a jam is kept, and none is lost")
{
    const std::string sheet = fs::temp_directory_path() / ("qv-sheet-" + std::to_string(getpid()) + ".pbm");
    HIMG image = nullptr;
    ZovInit(0);
    REQUIRE(ZovCreateImg(80, 40, 300, 300, 1, &image) == ZOV_OK);
    REQUIRE(ZovSaveImg(sheet.c_str(), FF_TIFG4, image, 0) == ZOV_OK);
    ZovFreeImg(image);
    ZovQuit();

    Script wanted;
    wanted.capabilities[VSC_CAP_FILES] = VSC_TIFF_G4 | VSC_BMP;
    wanted.file = sheet;
    wanted.sheets = 5;
    wanted.jamAt = 4;
    {
        const Scanner scanner(wanted);
        const std::string file = scanner.folder + "/stack.tif";
        CHECK(ZovScanPages(file.c_str(), FF_TIFG4, nullptr) == VSC_JAM);
        CHECK(last_error().find("jammed") != std::string::npos);
        int32_t pages = 0;
        CHECK(ZovGetImgFilePageCount(file.c_str(), &pages) == ZOV_OK);
        CHECK(pages == 3);
        CHECK(std::distance(fs::directory_iterator(scanner.folder), {}) == 1);
        CHECK(script.parameters[VSC_FILE_FORMAT] == 0);
        // A format that takes one page, and a file that is no image: the page stays where it is.
        CHECK(ZovScanPages((scanner.folder + "/page.bmp").c_str(), FF_BMP_NO, [](int32_t) { return 1; }) ==
              ZOV_IMF_EXISTS);
        std::ofstream(sheet) << "no image";
        CHECK(ZovScanPages(file.c_str(), FF_TIFG4, nullptr) != ZOV_OK);
        const std::string said = last_error();
        CHECK(fs::exists(said.substr(said.find('/'))));
    }
    fs::remove(sheet);
}

TEST_CASE("a driver that asks its user for everything runs without our settings")
{
    Script wanted;
    wanted.specCode = VSC_UNSUPPORTED;
    wanted.infos[VSC_INFO_INTERFACE] = 0x10;
    const Scanner scanner(wanted);
    CHECK(script.parameters.empty());
    CHECK(ZovScanQuit() == ZOV_OK);
    script.infos.clear();
    CHECK(ZovScanInit(nullptr, 0) == VSC_UNSUPPORTED);
    CHECK(ZovSetScanResolution(300) == ZOV_NOT_LOADED);
}
