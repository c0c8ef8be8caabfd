// The image object: its life behind a handle, locks, idle pages at rest, lines, letters and zones.
#include <algorithm>
#include <atomic>
#include <cstring>
#include <doctest/doctest.h>
#include <memory>
#include <random>
#include <thread>
#include <vector>

#include "IMG/job_copy.h"
#include "IMG/likely_resolution.h"
#include "img.h"
#include "imgapi.h"
#include "imgproc.h"
#include "pages.h"
#include "zovcore.h"

namespace {

HIMG new_page(int width, int height, int depth)
{
    HIMG image = nullptr;
    REQUIRE(ImgNew(width, height, 300, 300, uint16_t(depth), &image) == ZOV_OK);
    return image;
}

} // namespace

TEST_CASE("a handle lives from its making to its freeing")
{
    HIMG image = new_page(100, 50, 1);
    IMG_INFO info;
    CHECK(ImgGetInfo(image, &info) == ZOV_OK);
    CHECK(info.width == 100);
    CHECK(info.bytesPerLine == 16);
    void *bits = nullptr;
    CHECK(ImgLockBitmap(image, &bits) == ZOV_OK);
    CHECK(ImgFree(image) == ZOV_IMG_LOCKED);
    CHECK(ImgUnlockBitmap(image) == ZOV_OK);
    CHECK(ImgFree(image) == ZOV_OK);

    std::vector<uint64_t> wild(64, 0x5A494D47);
    for (HIMG none : {image, HIMG(nullptr), HIMG(wild.data()), HIMG(uintptr_t(16))}) {
        CHECK(ImgGetInfo(none, &info) == ZOV_IMG_HANDLE);
        CHECK(ImgFree(none) == ZOV_IMG_HANDLE);
    }
}

TEST_CASE("impossible pages are refused")
{
    struct {
        int width, height, xres, depth;
        ZOVERR code;
    } cases[] = {
        {0, 10, 300, 1, ZOV_PARAMETER},
        {10, 0, 300, 1, ZOV_PARAMETER},
        {10, 10, 0, 1, ZOV_PARAMETER},
        {10, 10, 300, 25, ZOV_PARAMETER},
        {1 << 20, 1 << 20, 300, 24, ZOV_NO_MEMORY},
        {INT32_MAX, INT32_MAX, 300, 24, ZOV_NO_MEMORY},
    };
    for (auto &c : cases) {
        HIMG image = HIMG(1);
        CHECK(ImgNew(c.width, c.height, c.xres, 300, uint16_t(c.depth), &image) == c.code);
        CHECK(image == nullptr);
    }
    CHECK(CImage::CalcLineSize({33, 1}, 1) == 8);
    CHECK(CImage::CalcLineSize({10, 1}, 24) == 32);
}

TEST_CASE("bits may be addressed only while a registered image is locked")
{
    CImage loose, page(1);
    for (CImage *image : {&loose, &page})
        REQUIRE(image->Create({40, 10}, {300, 300}, 1));
    CHECK(loose.GetLineAddress(9) == loose.GetBitmapAddress() + 9 * 8);
    CHECK(!loose.GetLineAddress(10));
    CHECK(GetImgErrorCode() == ZOV_PARAMETER);
    CHECK(!page.GetLineAddress(0));
    CHECK(GetImgErrorCode() == ZOV_IMG_LOCKED);
    {
        BitmapLock lock(&page);
        CHECK(page.GetLineAddress(0) == lock.bits());
        CHECK(!page.Create({10, 10}, {300, 300}, 1));
        CHECK(GetImgErrorCode() == ZOV_IMG_LOCKED);
        page.SetFormat(IMG_FORMAT_BOTTOMUP);
        CHECK(page.GetLineAddress(0) == lock.bits() + 9 * 8);
    }
    CHECK(page.UnlockBitmap() == 0);
    CHECK(page.GetLockCounter() == 0);
}

TEST_CASE("the eleventh idle page is compressed and comes back as it was")
{
    std::mt19937 random(3);
    std::vector<std::unique_ptr<CImage>> pages;
    std::vector<std::vector<uint8_t>> contents;
    for (int i = 0; i < 12; ++i) {
        pages.push_back(std::make_unique<CImage>(1));
        fill_page(*pages.back(), text_like(random, 700, 400));
        contents.push_back(pixels_of(*pages.back()));
    }
    auto compressed = [&] {
        std::vector<int> which;
        for (int i = 0; i < 12; ++i)
            if (pages[i]->IsCompressed())
                which.push_back(i);
        return which;
    };
    CHECK(compressed() == std::vector<int>{0, 1});
    CHECK(!pages[0]->GetBitmapAddress());
    pages[0]->LockBitmap();
    pages[0]->UnlockBitmap();
    CHECK(compressed() == std::vector<int>{1});
    for (int i = 0; i < 12; ++i) {
        INFO(i);
        CHECK(pixels_of(*pages[i]) == contents[i]);
    }

    SUBCASE("a page that would not get smaller stays")
    {
        CImage noisy;
        std::vector<uint8_t> noise(64 * 300);
        std::generate(noise.begin(), noise.end(), [&] { return uint8_t(random()); });
        REQUIRE(noisy.Create({512, 300}, {300, 300}, 1));
        std::copy(noise.begin(), noise.end(), noisy.GetBitmapAddress());
        CHECK(!noisy.Compress());
        CHECK(std::equal(noise.begin(), noise.end(), noisy.GetBitmapAddress()));
    }
}

TEST_CASE("letters grow in steps and belong to the image")
{
    CImage image;
    LETTER letter{};
    for (int i = 0; i < 1500; ++i) {
        letter.code = uint16_t(i);
        REQUIRE(image.InsertLetter(i / 2, &letter));
    }
    int32_t count = 0;
    LETTER *text = image.GetText(&count);
    REQUIRE(count == 1500);
    CHECK(text[0].code == 1);
    CHECK(text[1499].code == 0);
    CHECK(!image.InsertLetter(1501, &letter));
    CHECK(GetImgErrorCode() == ZOV_PARAMETER);
    CHECK(image.DeleteLetters(10, 5000));
    image.GetText(&count);
    CHECK(count == 10);

    text = image.Detach(&count);
    image.Free();
    CHECK(text[9].code == 19);
    ZovMemFree(text);
}

TEST_CASE("zones keep their order and take their tables along")
{
    CImage image;
    REQUIRE(image.Create({100, 100}, {300, 300}, 1));
    auto order = [&] {
        std::string types;
        for (int i = 0; i < image.ZoneCount(); ++i)
            types += image.Zone(i).type;
        return types;
    };
    for (char type : {'C', 'B', 'A'}) {
        tagZONE zone{};
        zone.rect = {0, 0, 10, 10};
        zone.type = type;
        REQUIRE(image.InsertZone(0, &zone));
    }
    tagZONE none{};
    CHECK(!image.InsertZone(4, &none));
    struct {
        int from, to;
        const char *after;
    } moves[] = {{0, 2, "BCA"}, {2, 0, "ABC"}, {1, 1, "ABC"}, {0, 3, "BCA"}, {3, 0, nullptr}};
    for (auto &move : moves)
        if (image.ReorderZones(move.from, move.to))
            CHECK(order() == move.after);
        else
            CHECK(move.after == nullptr);
    image.SetZoneChkSect(0, "a section name that is too long");
    CHECK(std::string(image.Zone(0).chk_sect, 17) == "a section name th");
    image.SetZoneLineStyle(1, 3);
    image.SetZoneLineWidth(1, 0);
    CHECK(image.Zone(1).lineStyle == 0);

    const RECT flat = {5, 5, 5, 20};
    CHECK(!image.RescaleZone(0, &flat));
    image.SetZoneFM(0, FM_NONE);
    CHECK(image.RescaleZone(0, &flat));
    CHECK(image.DeleteZone(1));
    CHECK(order() == "BA");
}

TEST_CASE("a palette sets the background to its brightest entry")
{
    CImage image;
    REQUIRE(image.Create({10, 10}, {300, 300}, 8));
    std::vector<uint8_t> palette(768);
    std::fill_n(&palette[9], 3, 255);
    std::fill_n(&palette[21], 3, 255);
    CHECK(image.SetPalette(palette.data()));
    CHECK(image.GetPaddingValue() == 3);
    CHECK(image.SetPalette(CImage::GreyRamp()));
    CHECK(image.GetPaddingValue() == 255);
    CImage bits;
    REQUIRE(bits.Create({10, 10}, {300, 300}, 1));
    CHECK(image.AttachBitmap(bits));
    CHECK(!image.IsPalette());
    CHECK(!image.SetPalette(palette.data()));
}

TEST_CASE("a job works on a copy and hands back what it did")
{
    std::mt19937 random(5);
    CImage page(1);
    fill_page(page, noise_of(random, 400, 300, 8), 8);
    REQUIRE(page.SetPathName("page.tif", 3));
    tagZONE zone{};
    zone.rect = {0, 0, 400, 300};
    REQUIRE(page.InsertZone(0, &zone));
    const SIZE size = {400, 300};
    REQUIRE(page.Attach(0, ImgNewTable(&size, &size, 1)));
    CImage *twin = GetBinImg(&page, BIN_PLAIN);
    REQUIRE(twin);
    const auto before = pixels_of(page), black = pixels_of(*twin);

    std::shared_ptr<CImage> copy = copy_for_job(page, PageUse::CHANGES);
    REQUIRE(copy);
    CHECK(pixels_of(*copy) == before);
    CHECK(copy->Zone(0).rect.right == 400);
    CHECK(copy->Zone(0).Table());
    CHECK(copy->Zone(0).Table() != page.Zone(0).Table());
    CImage *copiedTwin = copy->GetBin();
    REQUIRE(copiedTwin);
    CHECK(pixels_of(*copiedTwin) == black);
    CHECK(GetBinImg(copy.get(), BIN_PLAIN) == copiedTwin); // known by how it was made, not made again

    REQUIRE(ImgRotate(copy->Handle(), IMG_ROTATE_RIGHT) == ZOV_OK);
    CHECK(page.GetRotation() == 0);
    CHECK(pixels_of(page) == before);
    {
        BitmapLock lock(&page);
        CHECK(take_back(page, copy) == ZOV_IMG_LOCKED);
    }
    REQUIRE(take_back(page, copy) == ZOV_OK);
    CHECK(page.Width() == 300);
    CHECK(page.GetRotation() == 1);
    CHECK(page.GetPage() == 3);
    CHECK(page.GetAutoCompress());
    CHECK(GetBinImg(&page, BIN_PLAIN) == copiedTwin);
}

TEST_CASE("a job that reads a page shares its pixels until somebody may write to them")
{
    std::mt19937 random(6);
    auto page = std::make_unique<CImage>(1);
    fill_page(*page, noise_of(random, 400, 300, 8), 8);
    const auto before = pixels_of(*page);
    const auto address = [](CImage &image) { return BitmapLock(&image).bits(); };
    uint8_t *const block = address(*page);

    const std::shared_ptr<CImage> first = copy_for_job(*page, PageUse::READS);
    const std::shared_ptr<CImage> second = copy_for_job(*page, PageUse::READS);
    CHECK(address(*first) == block);
    CHECK(address(*second) == block);
    CHECK(page->SetPixel(7, 5, uint8_t(page->GetPixel(7, 5) + 1)));
    const auto after = pixels_of(*page);
    CHECK(after != before);
    CHECK(pixels_of(*first) == before);

    const std::shared_ptr<CImage> last = copy_for_job(*page, PageUse::READS);
    page.reset(); // a job that was given up still reads
    CHECK(pixels_of(*last) == after);
    CImage kept;
    REQUIRE(kept.Attach(*last)); // takes no pixels that are not the job's
    CHECK(pixels_of(kept) == after);
}

TEST_CASE("threads make, lock and free images side by side")
{
    CImage shared(1);
    std::mt19937 random(7);
    fill_page(shared, text_like(random, 600, 300));
    const auto contents = pixels_of(shared);
    std::atomic<int> wrong = 0;
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t)
        threads.emplace_back([&, t] {
            std::vector<HIMG> pages;
            for (int i = 0; i < 120; ++i) {
                HIMG page = nullptr;
                if (ImgNew(600, 300, 300, 300, 1, &page) != ZOV_OK)
                    ++wrong;
                pages.push_back(page);
                BitmapLock lock(&shared); // idle in between, and then compressed by the others
                if (!std::equal(contents.begin(), contents.begin() + 75, lock.bits()))
                    ++wrong;
                if (i % 5 == t)
                    for (; !pages.empty(); pages.pop_back())
                        wrong += ImgFree(pages.back()) != ZOV_OK;
            }
            for (HIMG page : pages)
                wrong += ImgFree(page) != ZOV_OK;
        });
    for (std::thread &thread : threads)
        thread.join();
    CHECK(wrong == 0);
    CHECK(pixels_of(shared) == contents);
}

TEST_CASE("a derived class may keep its pixels in memory of its own")
{
    struct Lent : CImage {
        std::vector<uint8_t> memory;
        ~Lent() override { Free(); }
        const char *GetAllocClassName() const override { return "Lent"; }
        CImage *ImageConstructor(int32_t) const override { return new Lent; }
        uint8_t *AllocBitmap(size_t bytes) override
        {
            memory.assign(bytes, 0xAA);
            return memory.data();
        }
        void FreeBitmap() override { memory.clear(); }
    };
    Lent page;
    REQUIRE(page.Create({100, 100}, {300, 300}, 1));
    CHECK(page.LockBitmap() == page.memory.data());
    page.UnlockBitmap();
    CHECK(page.memory[0] == 0xAA); // the class may have the page there already
    REQUIRE(page.ClearRect(nullptr));
    CHECK(page.SetPixel(3, 0, 1) == 0);
    CHECK(page.memory[0] == 0x10);
    REQUIRE(ImageRotate(&page, IMG_ROTATE_RIGHT)); // by way of another image, with memory that goes with it
    CHECK(page.GetPixel(99, 3) == 1);
    tagIMAGE bitmap;
    REQUIRE(page.Detach(bitmap)); // the caller's from now on
    CHECK(bitmap.bits[size_t(3 * bitmap.bytesPerLine) + 12] == 0x10);
    ZovMemFree(bitmap.bits);
    CImage copy;
    REQUIRE(copy.Attach(page));
    CHECK(copy.GetPixel(99, 3) == 1);
    CHECK(!page.IsBitmap());

    ImageSetCreateImgCallback([](int32_t, int32_t, CImage **image) { return *image = new Lent, ZOVERR(ZOV_OK); });
    HIMG blank = nullptr;
    CHECK(ImgNew(100, 100, 300, 300, 1, &blank) == ZOV_OK);
    ImageSetCreateImgCallback(nullptr);
    REQUIRE(blank);
    CHECK(CImage::CheckHandle(blank)->GetPixel(0, 0) == 0);
    ImgFree(blank);
}

TEST_CASE("dots that lead to page numbers are no letters of a larger sheet")
{
    Bitmap contents(2008, 2835); // no common paper
    const auto draw = [&](int left, int top, int width, int height) {
        for (int y = top; y < top + height; ++y)
            for (int x = left; x < left + width; ++x)
                contents.set(x, y);
    };
    for (int top = 300; top < 2500; top += 60) {
        for (int letter = 0; letter < 12; ++letter)
            draw(200 + 20 * letter, top, 16, 21);
        for (int dot = 0; dot < 100; ++dot)
            draw(450 + 12 * dot, top + 16, 5, 5);
    }
    CImage page;
    fill_page(page, contents);
    const SIZE likely = likely_resolution(page);
    CHECK(likely.cx == 300);
    CHECK(likely.cy == 300);
}
