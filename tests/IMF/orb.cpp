// ORB files: what lies in them, further pages, damage.
#include <doctest/doctest.h>
#include <random>

#include "imf.h"
#include "pictures.h"

namespace {

uint32_t word(const std::string &bytes, size_t at)
{
    uint32_t value = 0;
    for (size_t i = 0; i < 4; ++i)
        value |= uint32_t(uint8_t(bytes.at(at + i))) << 8 * i;
    return value;
}

std::string bytes_of(const std::string &path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

Image loaded(const std::string &path, int32_t page = 0)
{
    HIMG image = nullptr;
    ImfLoadPage(path.c_str(), page, &image);
    return Image(image);
}

} // namespace

TEST_CASE("Pages of ORB files, in the file and back")
{
    const Folder folder;
    constexpr int WIDTH = 333, HEIGHT = 120;
    const std::string path = folder / "x";
    const struct {
        int format, depth;
        Kind kind;
        uint32_t type, code;
        const char *reader; // of the pixels in the file
        double tolerance;
    } cases[] = {
        {FF_ORB1, 1, Kind::Print, 1, 0, "zlib-flate -uncompress <data >x.raw", 0},
        {FF_ORB2, 1, Kind::Print, 1, 0, "zlib-flate -uncompress <data >x.raw", 0},
        {FF_ORB1, 4, Kind::Sixteen, 2, 0, "zlib-flate -uncompress <data >x.raw", 16},
        {FF_ORB1, 24, Kind::Color, 4, 0, "zlib-flate -uncompress <data >x.raw", 0},
        {FF_ORB2, 24, Kind::Color, 4, 80, "jpegtopnm data >x.pnm", 30},
        {FF_ORB3, 8, Kind::Grey, 2, 60, "jpegtopnm data >x.pnm", 30},
    };
    for (const auto &c : cases) {
        CAPTURE(c.format);
        CAPTURE(c.depth);
        const Picture picture = drawn(c.kind, WIDTH, HEIGHT);
        const Image image = image_of(picture, c.depth);
        REQUIRE(ImfSave(path.c_str(), c.format, image.get(), 0) == ZOV_OK);
        const std::string file = bytes_of(path);
        CHECK(file.substr(0, 4) == "KoP\1");
        const uint32_t page = word(file, 4);
        const uint32_t head[] = {0, c.type, c.code, WIDTH, HEIGHT, 300, uint32_t(file.size() - page - 28)};
        for (size_t i = 0; i < 7; ++i)
            CHECK(word(file, page + 4 * i) == head[i]);
        std::ofstream(folder / "data", std::ios::binary) << file.substr(page + 28);
        REQUIRE(folder.run(c.reader));
        if (c.code) {
            CHECK(difference(read_pnm(folder / "x.pnm"), picture) <= c.tolerance);
        } else if (c.depth == 24) {
            const std::string raw = bytes_of(folder / "x.raw");
            CHECK(raw.size() == size_t(WIDTH) * HEIGHT * 3);
            CHECK(uint8_t(raw[size_t(100 * WIDTH + 300) * 3]) == picture.at(300, 100, 2)); // blue first
        }
        CHECK(difference(picture_of(loaded(path).get()), picture) <= c.tolerance);
    }
}

TEST_CASE("Further pages of ORB files, and damaged ones")
{
    const Folder folder;
    const std::string path = folder / "x";
    const Picture print = drawn(Kind::Print, 100, 50), color = drawn(Kind::Color, 64, 32);
    int32_t appends = 0, pages = 0;
    CHECK(ImfGetAppendMode(FF_ORB1, &appends) == ZOV_OK);
    CHECK(appends == 1);
    for (int i = 0; i < 2; ++i) {
        REQUIRE(ImfSave(path.c_str(), FF_ORB1, image_of(print, 1).get(), 1) == ZOV_OK);
        REQUIRE(ImfSave(path.c_str(), FF_ORB1, image_of(color, 24).get(), 1) == ZOV_OK);
    }
    CHECK(ImfGetPageCount(path.c_str(), &pages) == ZOV_OK);
    CHECK(pages == 4);
    CHECK(difference(picture_of(loaded(path, 2).get()), print) == 0);
    CHECK(difference(picture_of(loaded(path, 3).get()), color) == 0);
    HIMG none = nullptr;
    CHECK(ImfLoadPage(path.c_str(), 4, &none) == ZOV_IMF_PAGE);

    const std::string whole = bytes_of(path);
    std::mt19937 random(3);
    for (int i = 0; i < 400; ++i) {
        std::string damaged = whole;
        for (uint32_t k = random() % 4; k-- > 0;)
            damaged[random() % (i % 2 ? 40 : damaged.size())] = char(random());
        if (i % 5 == 0)
            damaged.resize(random() % damaged.size());
        std::ofstream(path, std::ios::binary) << damaged;
        for (int page = 0; page < 4; ++page)
            loaded(path, page);
    }
}
