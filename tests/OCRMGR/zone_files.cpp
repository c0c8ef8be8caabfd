// Zones in files. The bytes of the files are written out here, apart from the code that writes them.
#include "files.h"
#include "ocr.h"
#include "page.h"

namespace {

std::string word(uint32_t value, int bytes = 4)
{
    std::string text;
    for (int i = 0; i < bytes; ++i)
        text += char(value >> 8 * i);
    return text;
}

std::string words(std::initializer_list<uint32_t> values, int bytes = 4)
{
    std::string text;
    for (uint32_t value : values)
        text += word(value, bytes);
    return text;
}

std::string header(const char *letters, int size, int count)
{
    return letters + std::string(1, '\0') + word(uint32_t(size), 2) + word(uint32_t(count), 2);
}

ZONE zone(HIMG image, int32_t index)
{
    ZONE got{};
    REQUIRE(ZovGetZoneInfo(image, &got, index) == ZOV_OK);
    return got;
}

std::vector<int32_t> edges(HIMG image, int32_t index)
{
    const RECT rect = zone(image, index).rect;
    return {rect.left, rect.top, rect.right, rect.bottom};
}

int32_t count(HIMG image)
{
    int32_t zones = -1;
    ZovGetZoneCount(image, &zones);
    return zones;
}

} // namespace

TEST_CASE("saved zones fit the page at another resolution, with their tables")
{
    Folder folder;
    const std::string name = folder.name + "/page.zon";
    Sheet sheet(2000, 1000, 300), same(1500, 800, 200), small(900, 700, 200);
    Page page(sheet), coarse(same), cut(small);
    page.add_zone({300, 600, 1500, 900}, CHR_DIGIT);
    page.add_zone({300, 0, 1200, 300}, 0, 't');
    ZONE first = zone(page, 0);
    first.userdata = 7;
    REQUIRE(ZovUpdateZone(page, &first, 0) == ZOV_OK);
    const CTable *table = CImage::CheckHandle(page)->Zone(1).Table();
    REQUIRE(table);

    REQUIRE(ZovSaveZones(page, name.c_str()) == ZOV_OK);
    const std::string bytes = read(name);
    CHECK(bytes.substr(0, 7) == header("QZ", 116, 2));
    CHECK(bytes.substr(11, 16) == words({1200, 2400, 6000, 3600}));

    REQUIRE(ZovLoadZones(coarse, name.c_str()) == ZOV_OK);
    REQUIRE(count(coarse) == 2);
    CHECK(edges(coarse, 0) == std::vector<int32_t>{200, 400, 1000, 600});
    CHECK(zone(coarse, 0).filter == CHR_DIGIT);
    CHECK(zone(coarse, 0).userdata == 7);
    const CTable *loaded = CImage::CheckHandle(coarse)->Zone(1).Table();
    REQUIRE(loaded);
    CHECK(loaded->Cells().size() == table->Cells().size());

    // The first zone reaches beyond this page.
    REQUIRE(ZovLoadZones(cut, name.c_str()) == ZOV_OK);
    REQUIRE(count(cut) == 1);
    CHECK(zone(cut, 0).type == 't');
    CHECK(CImage::CheckHandle(cut)->Zone(0).Table());

    // The next sheet came out some pixels smaller.
    Sheet next(995, 599, 200);
    Page smaller(next);
    REQUIRE(ZovLoadZones(smaller, name.c_str()) == ZOV_OK);
    REQUIRE(count(smaller) == 2);
    CHECK(edges(smaller, 0) == std::vector<int32_t>{200, 400, 995, 599});

    // One of the two, behind those that are there.
    REQUIRE(ZoneSaveZonesFilter(page, name.c_str(), 7) == ZOV_OK);
    REQUIRE(ZoneLoadAppendZones(coarse, name.c_str()) == ZOV_OK);
    CHECK(count(coarse) == 3);
    CHECK(edges(coarse, 2) == edges(coarse, 0));
    CHECK(ZoneSaveZonesFilter(page, name.c_str(), 8) == ZOV_OCR_NO_ZONES);
    CHECK(read(name).size() > 116);
}

TEST_CASE("zone files with short records")
{
    Folder folder;
    const std::string name = folder.name + "/old.zon", pixels = words({10, 20, 110, 220});
    Sheet sheet(400, 300, 300);
    const struct {
        const char *what;
        std::string file;
        int32_t fm, rm, filter;
        char type;
    } cases[] = {
        {"text zones", header("RT", 32, 1) + words({40, 80, 440, 880, 0, FM_DOT24, 5}) + "hxxx", FM_DOT24, 0, 5, 'h'},
        {"kinds", header("RC", 28, 1) + words({40, 80, 440, 880, 0, 6, 31}), FM_ICR, RM_RER, 31, '1'},
        {"short records in pixels", header("RZ", 16, 1) + words({10, 20, 110, 220, 0, 1, 3}, 2) + "1x", 1, 0, 6, '1'},
        {"short records", header("QZ", 16, 1) + words({40, 80, 440, 880, 0, 1, 2}, 2) + "gx", 1, 0, 33, 'g'},
        {"bare records, one beyond the page", word(2) + words({10, 20, 900, 220, 3, 0}) + pixels + words({3, 0}), 0, 0,
         0, 'G'},
        {"lines", "[Zones]\r\nfirst=10,20,110,220,1,1,49\r\n", 1, 0, 31, '1'},
        {"sections", "[Main]\r\nResolution=200,200\r\n[Zone0]\r\nRect=10,20,110,220\r\nProperties=1,6,49\r\n", 1, 0, 6,
         '1'},
    };
    for (const auto &c : cases) {
        CAPTURE(c.what);
        Page page(sheet);
        write(name, c.file);
        REQUIRE(ZovLoadZones(page, name.c_str()) == ZOV_OK);
        REQUIRE(count(page) == 1);
        CHECK(edges(page, 0) == std::vector<int32_t>{10, 20, 110, 220});
        const ZONE got = zone(page, 0);
        CHECK(got.fm == c.fm);
        CHECK(got.rm == c.rm);
        CHECK(got.filter == c.filter);
        CHECK(got.type == c.type);
    }
}

TEST_CASE("a table's rows in a text file become cells")
{
    Folder folder;
    const std::string name = folder.name + "/table.txt";
    write(name, "[Main]\n[Zone0]\nRect=100,100,300,200\nProperties=1,31,116\nRow0=150,200,300\nRow1=200,300\n");
    Sheet sheet(400, 300, 100);
    Page page(sheet);
    REQUIRE(ZoneLoadZones2(page, name.c_str()) == ZOV_OK);
    const CTable *table = CImage::CheckHandle(page)->Zone(0).Table();
    REQUIRE(table);
    REQUIRE(table->Cells().size() == 3);
    const RECT &last = table->Cells()[2].rect;
    CHECK(last.left == 0);
    CHECK(last.top == 50);
    CHECK(last.right == 200);
    CHECK(last.bottom == 100);
}

TEST_CASE("files that are no zone files")
{
    Folder folder;
    const std::string name = folder.name + "/broken.zon";
    Sheet sheet(400, 300, 100);
    Page page(sheet);
    const std::string broken[] = {"",
                                  "QZ",
                                  header("QZ", 116, 9),
                                  header("QZ", 2, 1) + "xx",
                                  header("RT", 0xFFFF, 0xFFFF) + "short",
                                  word(0xFFFFFFFF) + "xxxx",
                                  "any text at all"};
    for (const std::string &file : broken) {
        write(name, file);
        CHECK(ZovLoadZones(page, name.c_str()) == ZOV_FILE_READ);
    }
    write(name,
          header("QZ", 116, 1) + std::string(4, '\0') + words({400, 400, 100, 0xFFFFFFF0}) + std::string(96, '\0'));
    CHECK(ZovLoadZones(page, name.c_str()) == ZOV_OK); // turned inside out
    CHECK(count(page) == 0);
    CHECK(ZovLoadZones(page, (folder.name + "/none").c_str()) == ZOV_FILE_OPEN);
    CHECK(ZovSaveZones(page, name.c_str()) == ZOV_OCR_NO_ZONES);
    page.add_zone({0, 0, 10, 10});
    CHECK(ZovSaveZones(page, (folder.name + "/none/x").c_str()) == ZOV_FILE_OPEN);
}
