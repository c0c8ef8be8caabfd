// Scanners without hardware: SANE's drivers "pnm", which scans an image file, and "test".
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <string>
#include <unistd.h>

#include "img.h"
#include "scandrv.h"
#include "zovapi.h"

namespace fs = std::filesystem;

namespace {

// The library with a scanner; knows these two drivers only.
struct Scanner {
    explicit Scanner(const std::string &options)
    {
        fs::create_directories(folder);
        std::ofstream(folder + "/dll.conf") << "test\npnm\n";
        std::ofstream(folder + "/test.conf") << "geometry_max 300\nbr_x 210\nbr_y 297\nsource \"Flatbed\"\n";
        std::ofstream(folder + "/scanner.ini") << "; nothing\n";
        setenv("SANE_CONFIG_DIR", folder.c_str(), 1);
        const ZOVERR code = ZovInit(0);
        REQUIRE((code == ZOV_OK || code == ZOV_INIT_WARNING));
        started = ZovScanInit(("|" + options + "|" + folder + "/scanner.ini").c_str(), 0);
        ZovSetImgConvMode(IMG_CONV_NO);
    }
    ~Scanner()
    {
        ZovSetCBProgMon(nullptr);
        CHECK(ZovQuit() == ZOV_OK);
        fs::remove_all(folder);
    }

    const std::string folder = fs::temp_directory_path() / ("qv-scan-" + std::to_string(getpid()));
    ZOVERR started;
};

struct Page {
    Page() { code = ZovLoadImg(&image); }
    ~Page()
    {
        if (image)
            ZovFreeImg(image);
    }
    // Without what fills up the lines.
    std::string pixels() const
    {
        CImage *const page = CImage::CheckHandle(image);
        if (!page)
            return "";
        const BitmapLock lock(page);
        const int bytes = (page->Width() * page->BitsPerPixel() + 7) / 8;
        std::string all;
        for (int y = 0; y < page->Height(); ++y)
            all.append(reinterpret_cast<const char *>(lock.bits()) + size_t(y) * size_t(page->BytesPerLine()),
                       size_t(bytes));
        return all;
    }

    HIMG image = nullptr;
    ZOVERR code;
};

// To the program that drives this process's scanner.
void send_driver(int signal)
{
    for (const auto &process : fs::directory_iterator("/proc")) {
        std::ifstream stat(process.path() / "stat");
        pid_t number, parent;
        std::string name, state;
        if (stat >> number >> name >> state >> parent && name == "(qv-scanner)" && parent == getpid())
            kill(number, signal);
    }
}

std::string last_error(int32_t *detail = nullptr)
{
    char text[512] = "";
    ZovGetLastError(detail, text, sizeof text);
    return text;
}

} // namespace

TEST_CASE("a page comes pixel for pixel")
{
    const struct {
        const char *header;
        int width, lineBytes;
    } kinds[] = {{"P4\n203 50\n", 203, 26}, {"P5\n203 50\n255\n", 203, 203}, {"P6\n203 50\n255\n", 203, 609}};
    for (const auto &kind : kinds) {
        CAPTURE(kind.header);
        const std::string file = fs::temp_directory_path() / ("qv-scan-page-" + std::to_string(getpid()));
        std::string pixels;
        for (int i = 0; i < 50 * kind.lineBytes; ++i)
            pixels += char(i % kind.lineBytes == 25 && kind.lineBytes == 26 ? i * 7 & 0xE0 : i * 7 + i / 251);
        std::ofstream(file) << kind.header << pixels;
        {
            const Scanner scanner("device=pnm;filename=" + file);
            REQUIRE(scanner.started == ZOV_OK);
            const Page page;
            CHECK(page.code == ZOV_OK);
            CHECK(page.pixels() == pixels);
        }
        fs::remove(file);
    }
}

TEST_CASE("passes, unknown heights and small reads make no difference")
{
    const std::string device = "device=test:0;test-picture=Color pattern;";
    std::string whole;
    for (const char *options :
         {"", "mode=Color;three-pass=yes;three-pass-order=BRG", "read-limit=yes;read-limit-size=1021"}) {
        CAPTURE(options);
        const Scanner scanner(device + options);
        REQUIRE(scanner.started == ZOV_OK);
        CHECK(ZovSetScanBitsPerSample(VSC_COLOR) == ZOV_OK);
        const Page page;
        CHECK(page.code == ZOV_OK);
        if (whole.empty())
            whole = page.pixels();
        CHECK(whole.size() > 20000000);
        CHECK((page.pixels() == whole));
    }
    const Scanner hand(device + "hand-scanner=yes"); // 11 cm wide, its height known at the end
    const Page page;
    IMG_INFO info{};
    CHECK(ZovGetImgInfo(page.image, &info) == ZOV_OK);
    CHECK(info.width == 1299);
    CHECK(info.height > 1000);
}

TEST_CASE("a feeder's sheets go into one file, each once")
{
    const Scanner scanner("device=test:0;source=Automatic Document Feeder");
    const std::string file = scanner.folder + "/stack.tif";
    CHECK(ZovScanPages(file.c_str(), FF_TIFG4, nullptr) == ZOV_OK);
    int32_t pages = 0;
    CHECK(ZovGetImgFilePageCount(file.c_str(), &pages) == ZOV_OK);
    CHECK(pages == 10);
    CHECK(ZovSetScanPaperSource(VSC_GLASS) == ZOV_OK); // has no second page
    CHECK(ZovScanPages((scanner.folder + "/glass.tif").c_str(), FF_TIFG4, nullptr) == ZOV_OK);
    CHECK(ZovScanPage((scanner.folder + "/page.png").c_str(), FF_PNG) == ZOV_OK);
    CHECK(ZovScanPage((scanner.folder + "/page.png").c_str(), FF_PNG) == ZOV_IMF_EXISTS);
}

TEST_CASE("a failure says what is wrong, and the next scan works")
{
    const struct {
        const char *status;
        VSC_CODE code;
    } failures[] = {
        {"JAMMED", VSC_JAM}, {"COVER_OPEN", VSC_COVER_OPEN}, {"IO_ERROR", VSC_DEVICE_FAILED}, {"EOF", VSC_INCOMPLETE}};
    for (const auto &failure : failures) {
        CAPTURE(failure.status);
        const std::string options = "device=test:0;read-return-value=";
        const Scanner scanner(options + "SANE_STATUS_" + failure.status);
        CHECK(Page().code == ZOV_SCANNER);
        int32_t detail = 0;
        CHECK(last_error(&detail).size() > 10);
        CHECK(detail == failure.code);
        CHECK(ZovScanQuit() == ZOV_OK);
        CHECK(ZovScanInit((options + "Default|" + scanner.folder + "/scanner.ini").insert(0, "|").c_str(), 0) ==
              ZOV_OK);
        CHECK(Page().code == ZOV_OK);
    }
    const Scanner none("device=test:9");
    CHECK(none.started == VSC_NO_DEVICE);
    CHECK(last_error().find("test:9") != std::string::npos);
    CHECK(ZovScanPage((none.folder + "/page.tif").c_str(), FF_TIFG4) == ZOV_MODULE_NOT_FOUND);
    CHECK(ZovScanInit((none.folder + "/missing.ini").c_str(), 0) == VSC_REFUSED); // not any scanner instead
    CHECK(last_error().find("missing.ini") != std::string::npos);
}

TEST_CASE("a host stops a slow scan")
{
    using Clock = std::chrono::steady_clock;
    static Clock::time_point stopped;
    const Scanner scanner("device=test:0;read-delay=yes;read-delay-duration=200000");
    stopped = {};
    ZovSetCBProgMon([](PROGRESSMONITOR *) -> ZOVERR {
        static Clock::time_point first = Clock::now();
        if (Clock::now() - first < std::chrono::milliseconds(300))
            return ZOV_OK;
        if (stopped == Clock::time_point())
            stopped = Clock::now();
        return ZOV_STOPPED;
    });
    CHECK(Page().code != ZOV_OK);
    CHECK(stopped != Clock::time_point());
    CHECK(Clock::now() - stopped < std::chrono::seconds(20)); // the page takes minutes
}

TEST_CASE("a driver that dies or hangs leaves the next scan as it was set")
{
    const Scanner scanner("device=test:0;read-delay=yes;read-delay-duration=1000");
    CHECK(ZovSetScanBitsPerSample(VSC_COLOR) == ZOV_OK);
    CHECK(ZovSetScanResolution(150) == ZOV_OK);
    const std::string whole = Page().pixels();
    CHECK(whole.size() > 5000000);

    ZovSetCBProgMon([](PROGRESSMONITOR *) { return send_driver(SIGKILL), ZOV_OK; });
    CHECK(Page().code == ZOV_SCANNER);
    int32_t detail = 0;
    CHECK(last_error(&detail).find("ended unexpectedly") != std::string::npos);
    CHECK(detail == VSC_DEVICE_FAILED);
    ZovSetCBProgMon(nullptr);
    CHECK((Page().pixels() == whole));

    void *entry = nullptr; // so the driver is halted before the page has begun
    REQUIRE(ZovGetAddr(ZOV_MODULE_SCAN, "VscScanImage", &entry) == ZOV_OK);
    const auto scan =
        reinterpret_cast<VSCSTATUS (*)(int32_t, uint32_t, ScanImageDescriptor *, uint32_t, VSC_LINE_CALLBACK)>(entry);
    const auto stop = [](ScanImageDescriptor *, uint32_t, uint32_t, uint32_t) -> uint32_t { return VSC_STOPPED; };
    ScanImageDescriptor image;
    send_driver(SIGSTOP);
    const auto begun = std::chrono::steady_clock::now();
    CHECK(scan(VSC_CURRENT, 0, &image, 1, stop).r == VSC_STOPPED);
    CHECK(std::chrono::steady_clock::now() - begun < std::chrono::seconds(20));
    send_driver(SIGCONT);
    CHECK((Page().pixels() == whole));
}
