// Engines and image filters of other makers: registered, listed, used, gone again.
#include <filesystem>
#include <fstream>
#include <stdlib.h>
#include <unistd.h>

#include "ocr.h"
#include "page.h"

namespace {

// A registry that the library starts with; without it again afterwards.
class Registered {
public:
    explicit Registered(const std::string &text)
    {
        start_library();
        std::filesystem::create_directories(folder_ / "qvkit");
        std::ofstream(folder_ / "qvkit/registry.ini") << text;
        setenv("XDG_CONFIG_DIRS", folder_.c_str(), 1);
        restart();
    }
    ~Registered()
    {
        unsetenv("XDG_CONFIG_DIRS");
        std::filesystem::remove_all(folder_);
        restart();
    }

private:
    static void restart()
    {
        ZovQuit();
        ZovInit(0);
    }
    const std::filesystem::path folder_ =
        std::filesystem::temp_directory_path() / ("plug_ins." + std::to_string(getpid()));
};

std::string entry(const std::string &kind, const std::string &key, const std::string &file, int id)
{
    return "[Software\\Hollbeck\\Stellan\\12\\" + kind + "\\" + key + "]\nProcessInterface = " + file +
           "\nID = u32:" + std::to_string(id) + "\nName = The " + key + "\n";
}

int32_t add_zone(Page &page, int32_t left, int32_t module, uint32_t userdata)
{
    page.add_zone({left, 20, left + 50, 60});
    int32_t count = 0;
    ZovGetZoneCount(page, &count);
    CImage::CheckHandle(page)->SetZoneRM(count - 1, module);
    CImage::CheckHandle(page)->SetZoneUserdata(count - 1, userdata);
    return count - 1;
}

} // namespace

TEST_CASE("plug-ins are found in the registry, read their zones and filter images")
{
    const std::string file = std::filesystem::absolute("test_plug_in.so");
    {
        const Registered registered(
            entry("REMPlugIns", "Reader", file, 1500) + entry("REMPlugIns", "Missing", "/nowhere/reader.so", 1501) +
            entry("REMPlugIns", "Other", "QVCore.so", 1502) + // not a plug-in
            entry("REMPlugIns", "Neighbour", "test_plug_in.so", 1503) + entry("PEMPlugIns", "Filter", file, 2000));
        std::string list;
        const char *name = nullptr;
        uint32_t id = 0, version = 0;
        for (ZOVERR code = ZovGetFirstPlugIn(&name, &id, &version); code == ZOV_OK;
             code = ZovGetNextPlugIn(&name, &id, &version))
            list += name + std::string(" ") + std::to_string(id) + " " + std::to_string(version) + ", ";
        CHECK(list == "The Reader 1500 12, The Neighbour 1503 12, The Filter 2000 13, ");
        CHECK(ZovGetNextPlugIn(&name, &id, &version) == ZOV_ALREADY_OPEN);

        Page page(Sheet(400, 100, 100)); // small enough to be enlarged for our own engines
        const int32_t first = add_zone(page, 10, 1500, 0), nobodys = add_zone(page, 80, 1777, 0),
                      second = add_zone(page, 150, 1500, 0), thrown = add_zone(page, 220, 1503, 1);
        add_zone(page, 290, 1500, 0);
        CHECK(ZovRecognize(page, ".") == ZOV_OCR_STOPPED);
        const std::vector<LETTER> letters = page.letters();
        REQUIRE(letters.size() == 3);
        CHECK(letters[0].code == 'A');
        CHECK(letters[0].zone == first);
        CHECK(letters[1].code == 'B');
        CHECK(letters[1].zone == second);
        CHECK(letters[1].left == 150);
        CHECK(letters[2].code == 0xFFFD);
        ZovDeleteZone(page, thrown);
        CHECK(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(nobodys == 1);

        HIMG image = nullptr;
        REQUIRE(ZovCreateImg(37, 5, 300, 300, 1, &image) == ZOV_OK);
        const HIMG before = image;
        REQUIRE(ZovFilterImg(&image, 2000) == ZOV_OK);
        CHECK(image != before);
        IMG_INFO info{};
        CHECK(ZovGetImgInfo(before, &info) != ZOV_OK); // freed
        void *bits = nullptr;
        REQUIRE(ZovGetImgArea(image, nullptr, nullptr, &info, &bits) == ZOV_OK);
        CHECK(info.width == 37);
        CHECK(info.height == 5);
        const uint8_t corner = *static_cast<uint8_t *>(bits);
        ZovFreeImgArea(bits);
        HIMG white = nullptr;
        REQUIRE(ZovCreateImg(37, 5, 300, 300, 1, &white) == ZOV_OK);
        REQUIRE(ZovGetImgArea(white, nullptr, nullptr, &info, &bits) == ZOV_OK);
        CHECK(corner == uint8_t(~*static_cast<uint8_t *>(bits)));
        ZovFreeImgArea(bits);
        ZovFreeImg(white);
        HIMG kept = image;
        CHECK(ZovFilterImg(&image, 2001) == ZOV_MODULE_NOT_FOUND);
        CHECK(image == kept);
        ZovFreeImg(image);
        REQUIRE(ZovCreateImg(37, 1, 300, 300, 1, &image) == ZOV_OK);
        kept = image;
        CHECK(ZovFilterImg(&image, 2000) == ZOV_PARAMETER); // the filter does not know the height of what it made
        CHECK(image == kept);
        ZovFreeImg(image);
    }
    const char *name = nullptr;
    CHECK(ZovGetFirstPlugIn(&name, nullptr, nullptr) == ZOV_ALREADY_OPEN);
}
