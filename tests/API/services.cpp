// Last error, settings text, modules, settings of a thread.
#include <cstring>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <thread>

#include "Ground/settext.h"
#include "Ground/thread_settings.h"
#include "zovapi.h"

namespace fs = std::filesystem;

TEST_CASE("the last error keeps code, detail and a text that always ends")
{
    int32_t detail = 0;
    char text[1000];
    std::string longText(600, 'x');
    CHECK(ZovSetError(ZOV_NO_MEMORY, 77, longText.c_str()) == ZOV_NO_MEMORY);
    CHECK(ZovGetLastError(&detail, text, sizeof text) == ZOV_NO_MEMORY);
    CHECK(detail == 77);
    CHECK(text == longText.substr(0, 509));
    ZovSetError(ZOV_PARAMETER, 0, "abc");
    ZovSetError(ZOV_BUSY, 0, nullptr); // keeps the text
    char small[3];
    CHECK(ZovGetLastError(&detail, small, sizeof small) == ZOV_BUSY);
    CHECK(std::string(small) == "ab");
    ZovSetError(ZOV_OK, 0, "");
    ZovGetLastError(nullptr, text, sizeof text);
    CHECK(!*text);
}

TEST_CASE("settings as text: writing")
{
    char buffer[64];
    const SettingName modes[] = {{0, "Auto"}, {1, "Set"}};
    SettingsTextBegin(buffer, sizeof buffer);
    SettingsTextAppendKey(1, modes, 2);
    SettingsTextAppendQuoted("a \"b\"");
    SettingsTextAppend(" ");
    SettingsTextAppendEnum(7, modes, 2);
    SettingsTextAppendBool(1);
    CHECK(std::string(buffer) == "Set = \"a \"\"b\"\"\" 7Yes");

    struct {
        int32_t value, decimals;
        const char *text;
    } numbers[] = {{1234, 2, "12.34"}, {5, 2, "0.05"}, {50, 1, "5.0"}, {-7, 0, "-7"}, {-5, 2, "-0.05"}, {5, 5, ""}};
    for (auto &number : numbers) {
        SettingsTextBegin(buffer, sizeof buffer);
        CHECK(SettingsTextAppendFixed(number.value, number.decimals) == (*number.text != 0));
        CHECK(std::string(buffer) == number.text);
    }

    for (size_t size = 1; size < 12; ++size) { // never past the end, never an open quote at a success
        std::memset(buffer, '#', sizeof buffer);
        SettingsTextBegin(buffer, size);
        int32_t fits = SettingsTextAppendQuoted("ab\"cd");
        CHECK(std::strlen(buffer) < size);
        CHECK(buffer[size] == '#');
        CHECK(fits == (std::string(buffer) == "\"ab\"\"cd\""));
    }
}

TEST_CASE("settings as text: reading")
{
    const SettingName keys[] = {{0, "Image Filename"}, {3, "Brightness"}};
    const SettingName modes[] = {{99, "Auto"}};
    int32_t key = 0, value = 0;
    char text[64];

    REQUIRE(SettingsTextLoadLine("image  filename = \"My \"\"best\"\"; page\" ; comment\r\n"));
    REQUIRE(SettingsTextParseKey(&key, keys, 2));
    CHECK(key == 0);
    SettingsTextCopyOut(text, sizeof text);
    CHECK(std::string(text) == "My \"best\"; page");

    CHECK_FALSE(SettingsTextLoadLine("Image Filename = \"open"));
    CHECK_FALSE(SettingsTextLoadLine(std::string(5000, 'x').c_str()));
    REQUIRE(SettingsTextLoadLine("  ; only a comment with \" in it"));
    REQUIRE(SettingsTextParseKey(&key, keys, 2));
    CHECK(key == -1);
    REQUIRE(SettingsTextLoadLine("Unknown = 1"));
    CHECK_FALSE(SettingsTextParseKey(&key, keys, 2));

    struct {
        const char *text;
        int32_t decimals, good, value;
    } numbers[] = {{"12.345", 2, 1, 1234}, {"7", 2, 1, 700},       {"-0.5", 1, 1, -5},  {"+ 12", 0, 1, 12},
                   {"", 0, 1, 0},          {"300000000", 4, 0, 0}, {"1.2.3", 1, 1, 12}, {"7", 5, 0, 0}};
    for (auto &number : numbers) {
        CAPTURE(number.text);
        value = 0;
        REQUIRE(SettingsTextLoadLine(("Brightness=" + std::string(number.text)).c_str()));
        REQUIRE(SettingsTextParseKey(&key, keys, 2));
        CHECK(SettingsTextParseFixed(&value, number.decimals) == number.good);
        CHECK(value == number.value);
    }

    REQUIRE(SettingsTextLoadLine("Brightness = auto, 12"));
    SettingsTextParseKey(&key, keys, 2);
    CHECK(SettingsTextParseEnum(&value, modes, 1));
    CHECK(value == 99);
    CHECK(SettingsTextExpectChar(','));
    CHECK(SettingsTextParseEnum(&value, modes, 1));
    CHECK(value == 12);
    CHECK(SettingsTextExpectChar(0));
}

TEST_CASE("modules and their entries")
{
    HDYNMODULE module = nullptr;
    void *entry = nullptr;
    CHECK(ZovLoadModule("nothing.so", &module) == ZOV_MODULE_LOAD);
    CHECK(ZovGetAddr("ApiTest.so", "answer", &entry) == ZOV_MODULE_NOT_FOUND); // asks, never loads
    REQUIRE(ZovLoadInternalModule("ApiTest.so", &module) == ZOV_OK);
    REQUIRE(ZovGetAddr("ApiTest.so", "answer", &entry) == ZOV_OK);
    CHECK(reinterpret_cast<int (*)()>(entry)() == 42);
    CHECK(ZovGetModuleprocaddr(module, "ZovSeek", &entry) == ZOV_ENTRY_MISSING); // that is the library's beneath it
    CHECK(entry == nullptr);
    char file[1024];
    CHECK(ZovGetModuleFileName(module, file, sizeof file) > 0);
    CHECK(fs::path(file).filename() == "QVApiTest.so");
    ZovFreeModule(module);

    for (const char *room : {ZOV_ROOM_IMG, ZOV_ROOM_CHR, "img.SO"}) {
        CHECK(ZovGetAddr(room, "ZovSeek", &entry) == ZOV_OK);
        CHECK(entry == reinterpret_cast<void *>(&ZovSeek));
    }
    CHECK(ZovGetAddr(ZOV_ROOM_IMG, "no such entry", &entry) == ZOV_ENTRY_MISSING);
}

TEST_CASE("image settings refuse what is out of range, and belong to their thread")
{
    struct {
        ZOVERR (*set)(int32_t);
        ZOVERR (*get)(int32_t *);
        int32_t good, bad;
    } settings[] = {{ZovSetImgConvMode, ZovGetImgConvMode, 4, 5},
                    {ZovSetImgBinarizationMode, ZovGetImgBinarizationMode, 3, 2},
                    {ZovSetImgBrightness, ZovGetImgBrightness, 100, 101},
                    {ZovSetImgThreshold, ZovGetImgThreshold, 256, 257},
                    {ZovSetImgRotation, ZovGetImgRotation, 4, -1}};
    for (auto &setting : settings) {
        int32_t before = 0, after = 0, elsewhere = 0;
        setting.get(&before);
        CHECK(setting.set(setting.good) == ZOV_OK);
        CHECK(setting.set(setting.bad) == ZOV_PARAMETER);
        CHECK(setting.get(&after) == ZOV_OK);
        CHECK(after == setting.good);
        std::thread([&] { setting.get(&elsewhere); }).join();
        CHECK(elsewhere != setting.good);
        setting.set(before);
    }

    uint8_t bits[3] = {};
    IMG_INFO info{17, 1, 300, 300, 3, 1};
    CHECK(ZovSetImgMemory(bits, &info) == ZOV_OK);
    info.bytesPerLine = 2;
    CHECK(ZovSetImgMemory(bits, &info) == ZOV_PARAMETER);
    info.bitsPerPixel = 2;
    CHECK(ZovSetImgMemory(bits, &info) == ZOV_IMG_DEPTH);

    char name[8];
    ZovSetImgFileName("page.tif");
    ZovSetImgFilePage(3);
    CHECK(ZovGetImgFileName(name, sizeof name) == ZOV_OK);
    CHECK(std::string(name) == "page.ti");
    CHECK(ZovSetImgFileName(std::string(1024, 'x').c_str()) == ZOV_PARAMETER);
    int32_t page = -1;
    ZovGetImgFilePage(&page);
    CHECK(page == 0);
}

// The trace and the file-manager module are looked for once in a process, beside the library: so a host of its own,
// on a copy of the library in a folder with further files.
struct HostOnCopy {
    fs::path folder = fs::absolute("host_test");
    std::string errors;

    HostOnCopy()
    {
        fs::remove_all(folder);
        fs::create_directory(folder);
        fs::copy("libqvkit.so", folder);
    }
    ~HostOnCopy() { fs::remove_all(folder); }

    bool run()
    {
        std::string errorFile = folder / "errors";
        std::string command = "./api_host " + (folder / "libqvkit.so").string() + " 2>" + errorFile;
        bool good = std::system(command.c_str()) == 0;
        errors = content_of(errorFile);
        fs::remove(errorFile);
        return good;
    }
    static std::string content_of(const fs::path &name)
    {
        std::ostringstream bytes;
        bytes << std::ifstream(name).rdbuf();
        return bytes.str();
    }
};

TEST_CASE("the trace goes into files that exist, and nowhere else")
{
    HostOnCopy host;
    REQUIRE(host.run());
    CHECK(host.errors.empty());
    CHECK(!fs::exists(host.folder / "ZOVAPI.!"));

    std::ofstream(host.folder / "ZOVAPI.!") << "kept\n";
    REQUIRE(host.run());
    std::string trace = HostOnCopy::content_of(host.folder / "ZOVAPI.!");
    CHECK(trace.find("kept\n\n********* Session starts: *********\n\n") == 0);
    CHECK(trace.find("API   :ZovInit(unsigned long = 0)\n") != std::string::npos);
    CHECK(trace.find("API   :return 194\n") == std::string::npos); // a refused stop ends without this line
    CHECK(!fs::exists(host.folder / "ZOVAPI2.!"));
}

TEST_CASE("a file-manager module beside the library serves the files")
{
    HostOnCopy host;
    fs::copy("ApiTestFileMan.so", host.folder / "QVFileMan.so");
    REQUIRE(host.run());
    CHECK(host.errors.find("asked ") != std::string::npos);

    fs::copy("QVApiTest.so", host.folder / "QVFileMan.so", fs::copy_options::overwrite_existing);
    CHECK(host.run()); // a module without the entries is left alone
}

TEST_CASE("defaults come back, and the host keeps its progress reports")
{
    const LPCALLBACKFN own = [](PROGRESSMONITOR *) { return ZOV_OK; };
    ZovSetCBProgMon(own);
    std::thread([] { ZovSetCBProgMon([](PROGRESSMONITOR *) { return ZOV_STOPPED; }); }).join();
    ZovSetImgThreshold(7);
    ZovSetImgSlope(7);
    CHECK(ZovSetDefaults() == ZOV_OK);
    int32_t threshold = 0, slope = 7;
    ZovGetImgThreshold(&threshold);
    ZovGetImgSlope(&slope);
    CHECK(threshold == 128);
    CHECK(slope == 0);
    CHECK((ZovGetImgTLS()->callback != nullptr));
    LPCALLBACKFN kept = nullptr;
    ZovGetCallback(&kept);
    CHECK((kept == own));
    ZovSetCBProgMon(nullptr);
}
