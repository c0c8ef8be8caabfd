// Every function at every width from 1 to 200. Lines lie close together or apart, and that must not matter; with a
// sanitizer the close ones show who reads or writes beside the page.

#include <doctest/doctest.h>

#include "Ground/thread_settings.h"
#include "IMG/pages.h"
#include "imgapi.h"
#include "imgproc.h"
#include "zovcore.h"

namespace {

using Result = std::vector<uint8_t>;

template <class Item>
void append(Result &result, const Item *items, size_t count)
{
    const auto *bytes = reinterpret_cast<const uint8_t *>(items);
    result.insert(result.end(), bytes, bytes + count * sizeof(Item));
}

void append(Result &result, CImage &image)
{
    const Bitmap pixels = bitmap_of(image);
    append(result, pixels.bits.data(), pixels.bits.size());
}

Result filter_everything(const Bitmap &page)
{
    Result result;
    CImage image;
    const std::vector<uint8_t> table(512, 255);
    for (int filter = 0; filter < 6; ++filter) {
        fill_page(image, page);
        const HIMG handle = image.Handle();
        switch (filter) {
        case 0: ImgErosion4(handle); break;
        case 1: ImgErosion8(handle); break;
        case 2: ImgDilatation4(handle); break;
        case 3: ImgDilatation8(handle); break;
        case 4: ImgCustomFilt9(handle, table.data()); break;
        default: Despeckle(handle); break;
        }
        append(result, image);
    }
    return result;
}

Result search_everything(const Bitmap &page)
{
    Result result;
    CImage image;
    fill_page(image, page);
    for (int vertical : {0, 1}) {
        tagZOVLINE *lines = nullptr;
        int32_t count = 0;
        CHECK(ImgSearchLine(&image, nullptr, vertical, &lines, &count, 10, -1, 60, 25) == ZOV_OK);
        append(result, lines, size_t(count));
        ZovMemFree(lines);
    }
    const RECT all = page.all();
    std::vector<uint32_t> profile(page.height);
    std::vector<uint16_t> columns(page.width);
    PEEK peaks[8];
    int32_t count = 0, side = 0;
    HistAnal(&image, &all, profile.data(), peaks, 8, count, side);
    CHECK(ImageRowHist(&image, &all, columns.data()) == ZOV_OK);
    append(result, profile.data(), profile.size());
    append(result, columns.data(), columns.size());
    result.push_back(uint8_t(IsAreaInverted(&image, nullptr)));
    ImageAutoInvert(&image, nullptr);
    append(result, image);
    return result;
}

Result binarise_everything(std::mt19937 random, int width, int height)
{
    Result result;
    for (int depth : {4, 8, 24}) {
        Bitmap pixels(width, height, depth);
        for (uint8_t &byte : pixels.bits)
            byte = uint8_t(random());
        CImage image, out;
        fill_page(image, pixels, depth);
        for (int mode : {int(IMG_CONV_AUTO), int(IMG_CONV_SET), int(IMG_CONV_GLOBAL), int(IMG_CONV_AUTO_HINT)})
            for (int enhancement : {IMG_RESENH_NO, IMG_RESENH_YES}) {
                CHECK(ImgConvert2BW(&image, mode, 50, 128, enhancement, &out) == ZOV_OK);
                append(result, out);
            }
    }
    return result;
}

Result straighten_everything(std::mt19937 random, int width, int height)
{
    Result result;
    CImage image;
    for (int depth : {1, 8, 24}) {
        for (const POINT &slope : {POINT{100, 1000}, {-1000, 30}}) {
            const Bitmap pixels =
                depth == 1 ? noise(random, width, height, 0.1) : noise_of(random, width, height, depth);
            fill_page(image, pixels, depth);
            CHECK(ImageDeskew(&image, &slope, 0));
            append(result, image);
            CHECK(ImageRotateA(&image, -7) == (depth != 1)); // 1-bit pages are not blended
            append(result, image);
        }
    }
    fill_page(image, noise(random, width, height, 0.1));
    POINT slope = {0, 0};
    CHECK(ImageSkewDetect(&image, IMG_ROTATE_AUTO, &slope));
    append(result, &slope, 1);
    return result;
}

} // namespace

TEST_CASE("results do not hang on how lines lie in memory")
{
    std::mt19937 random(9);
    for (int width = 1; width <= 200; ++width) {
        CAPTURE(width);
        const int height = 1 + width * 7 % 90;
        Bitmap page = noise(random, width, height, width % 3 ? 0.2 : 0.8);
        for (int x = 0; x < width; ++x) // something for the search of lines
            page.set(x, height / 2);
        auto run = [&](int bytes) {
            ZovGetImgTLS()->lineAlignment = 8 * bytes;
            Result result = filter_everything(page);
            for (const Result &more : {search_everything(page), binarise_everything(std::mt19937(width), width, height),
                                       straighten_everything(std::mt19937(width), width, height)})
                result.insert(result.end(), more.begin(), more.end());
            return result;
        };
        CHECK(run(1) == run(4));
    }
    *ZovGetImgTLS() = {};
}
