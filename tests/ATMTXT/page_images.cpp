// The picture of a page, loaded again from what the result file says.
#include <algorithm>
#include <chrono>
#include <doctest/doctest.h>
#include <filesystem>

#include "atm.h"
#include "folder.h"
#include "imf.h"
#include "img.h"
#include "imgapi.h"
#include "output.h"
#include "zovapi.h"

namespace {

namespace fs = std::filesystem;

struct Image {
    HIMG handle = nullptr;
    ~Image() { ImgFree(handle); }

    std::string pixels() const
    {
        CImage &image = *CImage::CheckHandle(handle);
        const BitmapLock lock(&image);
        std::string all = std::to_string(image.Width()) + "x" + std::to_string(image.BitsPerPixel()) + ":";
        for (int y = 0; y < image.Height(); ++y)
            all.append(reinterpret_cast<const char *>(image.GetLineAddress(y)),
                       size_t(image.Width() * image.BitsPerPixel() / 8));
        return all;
    }
};

// Strokes of a slope and length that no turn repeats.
void write_page(const std::string &file, int depth, int lines = 150, int yres = 200)
{
    Image image;
    REQUIRE(ImgNew(210, lines, 200, yres, uint16_t(depth), &image.handle) == ZOV_OK);
    CImage &page = *CImage::CheckHandle(image.handle);
    {
        const BitmapLock lock(&page);
        for (int y = 0; y < lines; ++y) {
            for (int x = 0; x < 210 * depth / 8; ++x)
                page.GetLineAddress(y)[x] = uint8_t(y % 20 < 9 && x * 5 / depth % 7 < 4 ? 255 - (x * 3 + y) % 90 : 0);
        }
    }
    REQUIRE(ImfSave(file.c_str(), FF_TIFNO, image.handle, 0) == ZOV_OK);
}

void shade(CImage &grey)
{
    const BitmapLock lock(&grey);
    for (int y = 0; y < grey.Height(); ++y)
        for (int x = 0; x < grey.Width(); ++x)
            grey.GetLineAddress(y)[x] = uint8_t(4 * x + y);
}

AtmPage written_header(HIMG image, const std::string &result)
{
    ZONE zone{};
    zone.rect = {10, 10, 60, 60};
    zone.type = 'g';
    REQUIRE(ZovInsertZone(image, &zone, 0) == ZOV_OK);
    REQUIRE(AtmConvert(image, result.c_str(), 0) == ZOV_OK);
    AtmReader reader(result.c_str());
    REQUIRE(reader.GetTag() == "PDT");
    return reader.GetPage();
}

} // namespace

TEST_CASE("a page's picture comes back as it was recognised")
{
    const Folder folder;
    const std::string file = folder / "page.tif", result = folder / "result";
    AtmInit();
    const struct {
        int depth, rotation, slope, invert, yres;
    } cases[] = {{1, IMG_ROTATE_NO, 0, IMG_INVERT_NO, 200},      {1, IMG_ROTATE_RIGHT, 0, IMG_INVERT_YES, 200},
                 {1, IMG_ROTATE_DOWN, 35, IMG_INVERT_NO, 200},   {1, IMG_ROTATE_LEFT, -35, IMG_INVERT_NO, 200},
                 {1, IMG_ROTATE_NO, 5, IMG_INVERT_NO, 200},      {8, IMG_ROTATE_RIGHT, 20, IMG_INVERT_YES, 200},
                 {24, IMG_ROTATE_LEFT, -3, IMG_INVERT_YES, 200}, {1, IMG_ROTATE_NO, 20, IMG_INVERT_NO, 98}};
    for (const auto &c : cases) {
        CAPTURE(c.depth);
        CAPTURE(c.rotation);
        CAPTURE(c.slope);
        write_page(file, c.depth, 150, c.yres);
        fs::remove(result);
        Image recognised, again;
        REQUIRE(ImfLoadPage(file.c_str(), 0, &recognised.handle) == ZOV_OK);
        ZovSetImgRotation(c.rotation);
        ZovSetImgDeskew(IMG_DESKEW_SET);
        ZovSetImgSlope(c.slope);
        ZovSetImgInvert(c.invert);
        REQUIRE(ImgPreprocess(recognised.handle) == ZOV_OK);
        const AtmPage page = written_header(recognised.handle, result);
        CHECK(page.rotation == c.rotation);
        REQUIRE(AtmLoadImage(page, result.c_str(), 0, &again.handle) == ZOV_OK);
        CHECK((again.pixels() == recognised.pixels()));
    }
    ImgSetDefault();
}

TEST_CASE("what a host has cleared on a page is cleared in its picture, however the page was turned before and after")
{
    const Folder folder;
    const std::string file = folder / "page.tif", result = folder / "result";
    AtmInit();
    for (const int depth : {1, 8, 24}) {
        CAPTURE(depth);
        write_page(file, depth);
        fs::remove(result);
        Image edited, again;
        REQUIRE(ImfLoadPage(file.c_str(), 0, &edited.handle) == ZOV_OK);
        const RECT first = {20, 30, 90, 60}, second = {40, 90, 120, 130};
        REQUIRE(ImgClearArea(edited.handle, &first) == ZOV_OK);
        REQUIRE(ImgRotate(edited.handle, IMG_ROTATE_RIGHT) == ZOV_OK);
        REQUIRE(ImgDeskewV(edited.handle, {30, 1000}, 0) == ZOV_OK);
        REQUIRE(ImgClearArea(edited.handle, &second) == ZOV_OK);
        REQUIRE(ImgInvertArea(edited.handle, &second) == ZOV_OK);
        REQUIRE(ImgRotate(edited.handle, IMG_ROTATE_DOWN) == ZOV_OK);
        AtmPage page = written_header(edited.handle, result);
        AtmReader reader(result.c_str());
        for (std::string tag = reader.GetTag(); !tag.empty(); tag = reader.GetTag())
            tag == ATM_CLEARED ? page.cleared.push_back(reader.GetCleared()) : reader.SkipRecord();
        REQUIRE(AtmLoadImage(page, result.c_str(), 0, &again.handle) == ZOV_OK);
        CHECK((again.pixels() == edited.pixels()));
    }
}

TEST_CASE("a page found to be white on black is a negative when it is full of grey text, or the host calls it so")
{
    const Folder folder;
    const std::string file = folder / "page.tif", result = folder / "result";
    AtmInit();
    const struct {
        int depth, invert, letters, inversion;
        bool photograph = false;
    } cases[] = {{8, IMG_INVERT_AUTO, 100, 0},       {24, IMG_INVERT_AUTO, 100, 0}, {8, IMG_INVERT_AUTO, 600, 1},
                 {8, IMG_INVERT_AUTO, 600, 0, true}, {24, IMG_INVERT_AUTO, 600, 0}, {8, IMG_INVERT_YES, 600, 1, true},
                 {24, IMG_INVERT_YES, 0, 1},         {1, IMG_INVERT_AUTO, 0, 1}};
    for (const auto &c : cases) {
        CAPTURE(c.depth);
        CAPTURE(c.invert);
        write_page(file, c.depth);
        fs::remove(result);
        Image image;
        REQUIRE(ImfLoadPage(file.c_str(), 0, &image.handle) == ZOV_OK);
        if (c.photograph)
            shade(*CImage::CheckHandle(image.handle));
        ZovSetImgInvert(c.invert);
        CImage::CheckHandle(image.handle)->SetInversion(1);
        if (c.letters) {
            auto *letters = static_cast<LETTER *>(ZovMemAlloc(ZOV_MEM_PLAIN, size_t(c.letters) * sizeof(LETTER)));
            std::fill_n(letters, c.letters, LETTER{});
            CImage::CheckHandle(image.handle)->Attach(letters, c.letters);
        }
        CHECK(written_header(image.handle, result).inversion == c.inversion);
    }
    ImgSetDefault();
}

TEST_CASE("the picture is looked for beside the result file, and another picture is none")
{
    const Folder folder;
    fs::create_directory(folder / "moved");
    const std::string file = folder / "page.tif", moved = folder / "moved/page.tif", result = folder / "moved/result";
    write_page(file, 8);
    AtmPage page;
    page.file = page.original = file;
    page.width = 210;
    page.height = 150;
    Image image;
    CHECK(AtmLoadImage(page, result.c_str(), 1, &image.handle) == ZOV_OK);
    CHECK(CImage::CheckHandle(image.handle)->BitsPerPixel() == 1);

    for (const int halves : {3, 4}) { // coarse pages are enlarged before they are read
        Image larger;
        AtmPage enlarged = page;
        enlarged.width = 210 * halves / 2;
        enlarged.height = 150 * halves / 2;
        REQUIRE(AtmLoadImage(enlarged, result.c_str(), 0, &larger.handle) == ZOV_OK);
        CHECK(CImage::CheckHandle(larger.handle)->Width() == enlarged.width);
    }

    fs::rename(file, moved);
    for (const std::string &name : {file, std::string("page.tif"), std::string("C:\\scans\\page.tif")}) {
        Image found;
        page.original = name;
        CHECK(AtmLoadImage(page, result.c_str(), 0, &found.handle) == ZOV_OK);
    }
    Image none;
    write_page(moved, 8, 160);
    CHECK(AtmLoadImage(page, result.c_str(), 0, &none.handle) != ZOV_OK);
    CHECK(!none.handle);
    const std::string secret = "\x89PNG\r\n\x1A\n in this process";
    const std::string address = "*" + std::to_string(reinterpret_cast<uintptr_t>(secret.data()));
    uint32_t inUse = 0; // by another thread
    REQUIRE(ZovOpen((address + ",9").c_str(), ZOV_READ, &inUse) == ZOV_OK);
    for (const std::string &name :
         {std::string(), std::string("*4096,100000"), address, address + ",8", address + ",9"}) {
        CAPTURE(name);
        page.file = page.original = name;
        CHECK(AtmLoadImage(page, result.c_str(), 0, &none.handle) == ZOV_TXT_PICTURE);
    }
    ZovClose(inUse);
}

TEST_CASE("a page whose image file holds the next sheet by now has no picture rather than that sheet's")
{
    const Folder folder;
    const std::string file = folder / "page.tif", result = folder / "result";
    AtmInit();
    write_page(file, 8);
    fs::last_write_time(file, fs::file_time_type::clock::now() - std::chrono::minutes(1));
    const auto first_page_after_reading = [&] {
        Image image;
        REQUIRE(ImfLoadPage(file.c_str(), 0, &image.handle) == ZOV_OK);
        return written_header(image.handle, result);
    };
    first_page_after_reading();
    Image picture;
    CHECK(AtmLoadImage(first_page_after_reading(), result.c_str(), 0, &picture.handle) == ZOV_OK); // the same sheet
    write_page(file, 8);
    Image none;
    CHECK(AtmLoadImage(first_page_after_reading(), result.c_str(), 0, &none.handle) == ZOV_TXT_PICTURE);
}
