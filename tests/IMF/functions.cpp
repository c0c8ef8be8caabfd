// The exported functions beside loading and saving: lines one by one, the walk through a file, texts, containers.

#include <algorithm>
#include <atomic>
#include <cstring>
#include <doctest/doctest.h>
#include <fcntl.h>
#include <thread>
#include <unistd.h>

#include "imf.h"
#include "imgproc.h"
#include "pictures.h"
#include "qvkit/kernels.h"
#include "zovapi.h"

TEST_CASE("A page line by line")
{
    const Folder folder;
    const std::string path = folder / "page", copy = folder / "copy";
    const Picture original = drawn(Kind::Grey, 301, 90);
    const Image image = image_of(original, 8);
    REQUIRE(ImfSave(path.c_str(), FF_BMP_NO, image.get(), 0) == ZOV_OK);

    HIMF in = nullptr, out = nullptr;
    IMF_HEADER header;
    int32_t type = 0;
    uint32_t attributes = 0;
    REQUIRE(ImfStart(path.c_str(), 1, &in, FT_DETECT) == ZOV_OK);
    CHECK(ImfGetFileType(in, &type) == ZOV_OK);
    CHECK(type == FT_BMP);
    REQUIRE(ImfLoadHeader(in, 0, &header) == ZOV_OK);
    CHECK(header.width == 301);
    CHECK(header.height == 90);
    CHECK(header.bytesPerLine == 304);
    CHECK(ImfGetImageAttrib(in, &attributes) == ZOV_OK);
    CHECK(attributes == (CONV_FLIP_VERTICAL | CONV_BGR)); // the lines come from the bottom

    const auto isRow = [&](const std::vector<uint8_t> &line, int y) {
        return std::equal(line.begin(), line.begin() + 301, original.samples.begin() + y * 301);
    };
    std::vector<uint8_t> line(size_t(header.bytesPerLine));
    for (const int32_t number : {0, 50, 3, 89}) {
        CHECK(ImfSeekToLine(in, number) == ZOV_OK);
        CHECK(ImfLoadLine(in, line.data()) == ZOV_OK);
        CHECK(isRow(line, 89 - number));
    }
    CHECK(ImfLoadLine(in, line.data()) == ZOV_IMF_LINE); // behind the last
    uint8_t *body = nullptr;
    REQUIRE(ImfLoadBody(in, &body) == ZOV_OK);
    CHECK(isRow({body, body + 304}, 89));
    ZovMemFree(body);

    // Out again, in blocks of lines of which the lowest or the highest comes first.
    ImfEnd(in);
    const struct {
        int32_t format;
        bool lowestFirst;
    } cases[] = {{FF_PNG, false}, {FF_ORB1, false}, {FF_BMP_NO, true}, {FF_TIFPB, true}};
    for (const auto &c : cases) {
        CAPTURE(c.format);
        ZovRemove(copy.c_str());
        REQUIRE(ImfStart(copy.c_str(), 2, &out, c.format) == ZOV_OK);
        CHECK(ImfSaveLines(out, &header, line.data(), 1, c.format) == ZOV_PARAMETER); // of no page
        const IMF_HEADER givenUp{nullptr, 40, 9, 8, 300, 300, 1};
        CHECK(ImfSaveHeader(out, &givenUp, 0, c.format, 0) == ZOV_OK);
        CHECK(ImfSaveHeader(out, &header, 0, c.format, 0) == ZOV_OK);
        for (int y = 0; y < 90; y += 30) {
            std::vector<uint8_t> block(30 * 304);
            for (int i = 0; i < 30; ++i)
                std::copy_n(original.samples.begin() + (y + (c.lowestFirst ? 29 - i : i)) * 301, 301,
                            block.begin() + i * 304);
            CHECK(ImfSaveLines(out, &header, block.data(), 30, c.format) == ZOV_OK);
        }
        CHECK(ImfSaveEnd(out, &header, c.format) == ZOV_OK);
        ImfEnd(out);
        HIMG loaded = nullptr;
        REQUIRE(ImfLoadPage(copy.c_str(), 0, &loaded) == ZOV_OK);
        CHECK(picture_of(Image(loaded).get()) == original);
    }

    REQUIRE(ImfStart(copy.c_str(), 2, &out, FF_TIFPB) == ZOV_OK);
    CHECK(ImfSaveHeader(out, &header, 0, FF_TIFPB, 0) == ZOV_IMF_NOT_EMPTY);
    ImfEnd(out);
    CHECK(ImfStart(path.c_str(), 1, &in, 6) == ZOV_IMF_TYPE);
    CHECK(ImfStart((folder / "x").c_str(), 2, &out, FF_KUM) == ZOV_IMF_TYPE);
}

TEST_CASE("A page is as high as its lines are many, whatever was announced")
{
    const Folder folder;
    const std::string path = folder / "page";
    for (const int32_t format : {FF_TIFNO, FF_TIFG4, FF_BMP_NO, FF_DCX, FF_PNG}) {
        for (const int32_t lines : {60, 150}) {
            CAPTURE(format);
            CAPTURE(lines);
            IMF_HEADER header = {nullptr, 64, 100, 8, 300, 300, 1};
            const std::vector<uint8_t> black(8, 255);
            HIMF file = nullptr;
            ZovRemove(path.c_str());
            REQUIRE(ImfStart(path.c_str(), 2, &file, format) == ZOV_OK);
            CHECK(ImfSaveHeader(file, &header, 0, format, 0) == ZOV_OK);
            for (int32_t y = 0; y < lines; ++y)
                CHECK(ImfSaveLines(file, &header, black.data(), 1, format) == ZOV_OK);
            header.height = lines;
            CHECK(ImfSaveEnd(file, &header, format) == ZOV_OK);
            ImfEnd(file);
            HIMG loaded = nullptr;
            CHECK(ImfLoadPage(path.c_str(), 0, &loaded) == ZOV_OK);
            const Picture seen = picture_of(Image(loaded).get());
            CHECK(seen.height == (format == FF_PNG ? 100 : lines)); // its header stands first: the rest is white
            CHECK(std::count(seen.samples.begin(), seen.samples.end(), 0) == 64 * std::min(lines, seen.height));
        }
    }
}

TEST_CASE("A thread walks through a file, and a rectangle of a page")
{
    const Folder folder;
    const std::string path = folder / "three.tif";
    for (int page = 0; page < 3; ++page)
        REQUIRE(ImfSave(path.c_str(), FF_TIFG4, image_of(drawn(Kind::Print, 100 + page, 50), 1).get(), 1) == ZOV_OK);
    ZovSetImgFileName(path.c_str());
    ZovSetImgFilePage(0);
    for (const int width : {100, 101, 102, 0, 100}) { // behind the last page a failure, then from the start
        HIMG image = nullptr;
        CHECK(ImfLoad(&image) == (width ? ZOV_OK : ZOV_IMF_PAGE));
        CHECK((image ? CImage::CheckHandle(image)->Width() : 0) == width);
        ImgFree(image);
    }
    const RECT rect = {33, 7, 90, 1000};
    HIMG part = nullptr;
    REQUIRE(ImfLoadPageRect(path.c_str(), 2, &rect, &part) == ZOV_OK);
    const Picture original = drawn(Kind::Print, 102, 50), cut = picture_of(Image(part).get());
    CHECK(cut.width == 57);
    REQUIRE(cut.height == 43);
    bool same = true;
    for (int y = 0; y < cut.height; ++y)
        for (int x = 0; x < cut.width; ++x)
            same &= cut.at(x, y) == original.at(x + 33, y + 7);
    CHECK(same);
    const RECT outside = {200, 0, 300, 10};
    CHECK(ImfLoadPageRect(path.c_str(), 2, &outside, &part) == ZOV_PARAMETER);
}

TEST_CASE("A colour page as GIF keeps to its rectangle and to 256 colours")
{
    ImfEL(1);
    Picture picture = drawn(Kind::Color, 256, 128);
    for (int y = 0; y < 128; ++y)
        for (int x = 0; x < 256; ++x)
            for (int c = 0; c < 3; ++c) // noise on the left, 16 flat colours on the right
                if (x >= 128)
                    picture.at(x, y, c) = uint8_t((x / 32 % 4 * 4 + y / 32) * (13 + c) & 0xF8);
    const Image image = image_of(picture, 24);
    const RECT right = {128, 0, 256, 128};
    const char *const path = "*gif";
    HIMG loaded = nullptr;
    REQUIRE(ImfSaveRect(path, FF_GIF, image.get(), &right, 0) == ZOV_IMF_FORMAT); // as long as nobody forces it
    REQUIRE(ImfForceSave(path, FF_GIF, image.get(), 0) == ZOV_OK);
    REQUIRE(ImfLoadPage(path, 0, &loaded) == ZOV_OK);
    const Picture seen = picture_of(Image(loaded).get());
    double error = 0;
    for (size_t i = 0; i < seen.samples.size(); ++i)
        error += std::abs(seen.samples[i] - picture.samples[i]);
    CHECK(error / double(seen.samples.size()) < 10);

    // Few colours: each keeps its own cell, the mean of which lies in it.
    uint8_t channels[3][256], palette[768], indices[128];
    uint16_t *map = QuantizeColors(picture.samples.data() + 128 * 3, 256 * 3, 128, 128, channels[0], channels[1],
                                   channels[2], 256, palette);
    REQUIRE(map);
    std::fill_n(map, 65536, uint16_t(0));
    int worst = 0;
    for (int y = 0; y < 128; ++y) {
        const uint8_t *line = &picture.samples[size_t(y * 256 + 128) * 3];
        MapColorsToPalette(line, 0, 128, indices, 0, map);
        for (int x = 0; x < 128 * 3; ++x)
            worst = std::max(worst, std::abs(line[x] - palette[indices[x / 3] * 3 + x % 3]));
    }
    CHECK(worst <= 4);
    ZovMemFree(map);
    ZovRemove(path);
}

TEST_CASE("Threads save and load at the same time")
{
    const Folder folder;
    ImfEL(1);
    const Picture color = drawn(Kind::Color, 200, 100), print = drawn(Kind::Print, 200, 100);
    std::atomic<int> good = 0;
    std::vector<std::jthread> threads;
    for (int number = 0; number < 4; ++number)
        threads.emplace_back([&, number] {
            const std::string path = folder / std::to_string(number);
            for (const int32_t format : {FF_GIF, FF_TIFLZW, FF_JPG_GOOD, FF_PNG, FF_TIFG4}) {
                const bool bilevel = format == FF_TIFG4;
                HIMG loaded = nullptr;
                const Image image = image_of(bilevel ? print : color, bilevel ? 1 : 24);
                if (ImfForceSave(path.c_str(), format, image.get(), 0) || ImfLoadPage(path.c_str(), 0, &loaded))
                    continue;
                const Picture seen = picture_of(Image(loaded).get());
                good += seen == (bilevel ? print : color) || format == FF_GIF || format == FF_JPG_GOOD;
            }
        });
    threads.clear();
    CHECK(good == 20);
}

TEST_CASE("One file at a time, for hosts that want it so")
{
    const Folder folder;
    const Picture print = drawn(Kind::Print, 300, 80);
    const Image image = image_of(print, 1);
    const std::string path = folder / "x";
    const IMF_HEADER header{nullptr, 300, 80, 38, 300, 300, 1};
    std::vector<uint8_t> line(64);
    ImfSetImfMode(0);
    HIMF file = nullptr;
    REQUIRE(ImfStart(path.c_str(), 2, &file, 0) == ZOV_OK);
    CHECK(file == reinterpret_cast<HIMF>(uintptr_t(1)));
    CHECK(ImfSaveHeader(file, &header, 0, FF_AWD, 0) == ZOV_IMF_LINE);
    CHECK(ImfSaveHeader(file, &header, 0, FF_JPG_GOOD, 0) == ZOV_IMF_UNSUPPORTED); // so the host tries another
    CHECK(ImfSaveHeader(file, &header, 0, FF_TIFPB, 0) == ZOV_OK);                 // given up for a whole page
    CHECK(SaveRect(file, FF_TIFPB, image.get(), nullptr, 0) == ZOV_OK);
    CHECK(ImfSaveLines(file, &header, line.data(), 1, FF_TIFPB) == ZOV_PARAMETER);
    std::atomic<bool> isLoaded{false};
    std::thread other([&] {
        HIMG loaded = nullptr;
        CHECK(ImfLoadPage(path.c_str(), 0, &loaded) == ZOV_OK); // waits for its turn
        isLoaded = true;
        CHECK(difference(picture_of(loaded), print) == 0);
        ImgFree(loaded);
    });
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    CHECK(!isLoaded);
    CHECK(ImfEnd(file) == ZOV_OK);
    other.join();

    int32_t type = 0;
    REQUIRE(ImfStart(path.c_str(), 1, &file, 0) == ZOV_OK); // whatever type is named
    CHECK(ImfGetFileType(file, &type) == ZOV_OK);
    CHECK(type == FT_TIFF);
    CHECK(ImfEnd(file) == ZOV_OK);

    REQUIRE(ImfStart((folder / "y").c_str(), 2, &file, 0) == ZOV_OK);
    CHECK(ImfSaveHeader(file, &header, 0, FF_BMP_RLE8, 0) == ZOV_OK);
    CHECK(ImfSaveLines(file, &header, line.data(), 1, FF_BMP_RLE8) == ZOV_IMF_UNSUPPORTED);
    CHECK(ImfEnd(file) == ZOV_OK);

    ImfSetImfMode(1);
    CHECK(ImfStart(path.c_str(), 1, &file, FT_DETECT) == ZOV_OK);
    CHECK(file != reinterpret_cast<HIMF>(uintptr_t(1)));
    CHECK(ImfEnd(file) == ZOV_OK);
}

TEST_CASE("Texts, names, qualities and open files")
{
    const Folder folder;
    const std::string path = folder / "x.tif";
    const Image image = image_of(drawn(Kind::Print, 64, 40), 1, 240);
    char text[32] = "";
    for (const char *description : {"abc", "The first page of a letter", ""}) {
        ImfSetImageDescription(description);
        REQUIRE(ImfSave(path.c_str(), FF_TIFNO, image.get(), 0) == ZOV_OK);
        CHECK(folder.run("tiffinfo x.tif | sed -n 's/  ImageDescription: //p' >text; test \"$(cat text)\" = \"" +
                         std::string(description) + "\""));
        IMG_INFO info;
        int32_t format;
        CHECK(ImfGetPageInfo(path.c_str(), 0, &info, &format) == ZOV_OK);
        CHECK(info.xres == 240);
        CHECK(ImfGetImageDescription(text, sizeof text) == ZOV_OK);
        CHECK(std::string(text) == description);
        char start[4] = "???";
        CHECK(ImfGetImageDescription(start, sizeof start) == ZOV_OK);
        CHECK(std::string(start, strnlen(start, sizeof start)) == std::string(description).substr(0, 3));
    }

    char name[4] = "???";
    ImfGetFormatinfo(FF_PCX, 3, name);
    CHECK(std::string(name, 4) == std::string("PCX\0", 4));
    ImfGetFormatinfo(FF_DCX, sizeof text, text);
    CHECK(std::string(text) == "NONAME");
    CHECK(ImfSetJPGQuality(101) == ZOV_PARAMETER);
    CHECK(ImfSetJPGQuality(-1) == ZOV_OK);

    // Through a descriptor of the host's, and as a record of a container.
    const int descriptor = open(path.c_str(), O_RDWR);
    int32_t count = 0, format = -1;
    HIMG loaded = nullptr;
    CHECK(ImfGetPageCountH(descriptor, &count) == ZOV_OK);
    CHECK(count == 1);
    CHECK(ImfSaveH(descriptor, FF_TIFG4, image.get(), 1) == ZOV_OK);
    CHECK(ImfLoadPageH(descriptor, 1, &loaded) == ZOV_OK);
    CHECK(picture_of(Image(loaded).get()) == drawn(Kind::Print, 64, 40));
    close(descriptor);

    REQUIRE(folder.run("{ printf 'TQ01\\003\\000\\002\\000\\000\\000ab\\020\\000\\377\\377\\000\\000';"
                       "cat x.tif; } >box"));
    uint32_t file = 0;
    IMG_INFO info;
    REQUIRE(ZovOpen((folder / "box").c_str(), ZOV_READ, &file) == ZOV_OK);
    CHECK(ImfGetPageInfoEx(file, &info, &format) == ZOV_OK);
    CHECK(info.width == 64);
    ZovClose(file);
}

TEST_CASE("Pages of 16 greys go into an open file whatever its format")
{
    const Folder folder;
    const Picture greys = drawn(Kind::Sixteen, 101, 50);
    for (const int32_t format : {FF_TIFJPG, FF_JPG_SUPERB, FF_ORB1, FF_PNG}) {
        CAPTURE(format);
        const int descriptor = open((folder / std::to_string(format)).c_str(), O_RDWR | O_CREAT, 0600);
        HIMG loaded = nullptr;
        CHECK(ImfSaveH(descriptor, format, image_of(greys, 4).get(), 0) == ZOV_OK);
        REQUIRE(ImfLoadPageH(descriptor, 0, &loaded) == ZOV_OK);
        CHECK(difference(picture_of(Image(loaded).get()), greys) < 16);
        close(descriptor);
    }
}

TEST_CASE("The text layer's file")
{
    const Folder folder;
    const std::string path = folder / "info";
    LETTER letters[2] = {};
    letters[1].code = 0x4142;
    uint8_t fonts[88] = {7};
    const PDFINFO info = {2, letters, 1, fonts, 5};
    REQUIRE(ImfSavePdfInfoFile(path.c_str(), &info) == ZOV_OK);
    CHECK(std::filesystem::file_size(path) == 168);
    PDFINFO *loaded = nullptr;
    REQUIRE(ImfLoadPdfInfoFile(path.c_str(), &loaded) == ZOV_OK);
    CHECK(loaded->letterCount == 2);
    CHECK(std::memcmp(loaded->letters, letters, sizeof letters) == 0);
    CHECK(std::memcmp(loaded->fonts, fonts, sizeof fonts) == 0);
    CHECK(loaded->attributes == 0);
    ImfFreePdfInfo(loaded);

    std::filesystem::resize_file(path, 100); // less than it promises
    CHECK(ImfLoadPdfInfoFile(path.c_str(), &loaded) == ZOV_FILE_READ);
    CHECK(loaded == nullptr);
    CHECK(ImfSavePdfInfoFile(path.c_str(), nullptr) == ZOV_OK);
    CHECK(std::filesystem::file_size(path) == 0);
}
