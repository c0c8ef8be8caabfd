// Pages with their views, whichever way they come, and book spreads.
#include <doctest/doctest.h>

#include "imf.h"
#include "imgproc.h"
#include "pictures.h"
#include "zovapi.h"

namespace {

struct Pair {
    Image page, view;
};

// The rounded means of blocks.
Picture reduced(const Picture &picture, int by)
{
    Picture out = {picture.width / by, picture.height / by, picture.channels, {}};
    for (int y = 0; y < out.height; ++y)
        for (int x = 0; x < out.width; ++x)
            for (int c = 0; c < out.channels; ++c) {
                int sum = by * by / 2;
                for (int i = 0; i < by * by; ++i)
                    sum += picture.at(x * by + i % by, y * by + i / by, c);
                out.samples.push_back(uint8_t(sum / (by * by)));
            }
    return out;
}

// The lines in the order of a layout.
std::vector<std::vector<uint8_t>> lines_of(const Picture &picture, int layout)
{
    std::vector<std::vector<uint8_t>> lines;
    const bool isPlanar = layout & (CONV_PLANES | CONV_PLANE_LINES);
    const int planes = isPlanar ? 3 : 1;
    for (int i = 0; i < picture.height * planes; ++i) {
        const int y = layout & CONV_PLANES ? i % picture.height : i / planes;
        const int plane = layout & CONV_PLANES ? i / picture.height : i % planes;
        const int row = layout & CONV_FLIP_VERTICAL ? picture.height - 1 - y : y;
        std::vector<uint8_t> line;
        for (int i = 0; i < picture.width; ++i) {
            const int x = layout & CONV_FLIP_HORIZONTAL ? picture.width - 1 - i : i;
            for (int c = 0; c < (isPlanar ? 1 : picture.channels); ++c)
                line.push_back(picture.at(x, row, isPlanar ? plane : layout & CONV_BGR ? 2 - c : c));
        }
        lines.push_back(line);
    }
    return lines;
}

Pair downloaded(const Picture &picture, int by, int layout, size_t most = SIZE_MAX)
{
    const HDOWNLOAD download = StartDownLoadImg({picture.width, picture.height}, {300, 300},
                                                uint16_t(8 * picture.channels), nullptr, by, layout);
    REQUIRE(download);
    const std::vector<std::vector<uint8_t>> lines = lines_of(picture, layout);
    for (size_t i = 0; i < std::min(lines.size(), most); ++i)
        CHECK(DownLoadImgLine(download, lines[i].data()));
    HIMG page[2], view[2];
    CHECK(StopDownLoadImg(download, VIEW_NO_DESKEW, page, view));
    CHECK(!page[1]);
    return {Image(page[0]), Image(view[0])};
}

// Hands a page in, seven lines at a time.
struct Host {
    static inline std::vector<uint8_t> bits;
    static inline int next = 0, width = 0, height = 0;
    static ZOVERR load(int32_t what, void *, SIZE *size, SIZE *resolution, int32_t *depth, int32_t *layout,
                       uint8_t **lines, int32_t *lineBytes, int32_t *count)
    {
        if (what == 0) {
            *size = {width, height};
            *resolution = {300, 300};
            *depth = 8;
            *layout = next = 0;
        } else if (what == 1 && next < height) {
            *lines = bits.data() + size_t(next) * size_t(width);
            *lineBytes = width;
            *count = std::min(7, height - next);
            next += 7;
        }
        return ZOV_OK;
    }
};

} // namespace

TEST_CASE("A view is made of the means of blocks, in whichever order the colours come")
{
    const Picture grey = drawn(Kind::Grey, 203, 151), color = drawn(Kind::Color, 203, 151);
    for (const int by : {1, 2, 3, 4}) {
        CAPTURE(by);
        CHECK(difference(picture_of(downloaded(grey, by, 0).view.get()), reduced(grey, by)) == 0);
        for (const int layout : {0, int(CONV_BGR), int(CONV_PLANE_LINES), int(CONV_PLANES)}) {
            CAPTURE(layout);
            const Pair pair = downloaded(color, by, layout);
            CHECK(difference(picture_of(pair.view.get()), reduced(color, by)) == 0);
            CHECK(CImage::CheckHandle(pair.page.get())->BitsPerPixel() == 1);
        }
        const int turned = CONV_FLIP_VERTICAL | CONV_FLIP_HORIZONTAL; // as bitmaps often lie in files
        CHECK(difference(picture_of(downloaded(grey, by, turned).view.get()), reduced(grey, by)) == 0);
        CHECK(difference(picture_of(downloaded(color, by, turned).view.get()), reduced(color, by)) == 0);
    }
}

TEST_CASE("A page that breaks off has a view as high as itself")
{
    const Picture grey = drawn(Kind::Grey, 203, 151);
    for (const int layout : {0, int(CONV_FLIP_VERTICAL)}) {
        const Pair pair = downloaded(grey, 2, layout, 101);
        const CImage &page = *CImage::CheckHandle(pair.page.get()), &view = *CImage::CheckHandle(pair.view.get());
        CHECK(page.Height() == 101);
        CHECK(view.Height() == 50);
        CHECK(view.Width() == 101);
    }
    const Pair narrow = downloaded(drawn(Kind::Grey, 3, 60), 4, 0);
    CHECK(CImage::CheckHandle(narrow.view.get())->Width() == 1);
}

TEST_CASE("Files, memory and hosts give the same page with the same view")
{
    const Folder folder;
    const Picture picture = drawn(Kind::Grey, 600, 400);
    const Image source = image_of(picture, 8);
    const std::string path = folder / "x";
    REQUIRE(ImfSave(path.c_str(), FF_PNG, source.get(), 0) == ZOV_OK);
    HIMG page = nullptr, view = nullptr, images[4];
    REQUIRE(CreateViewAndOCRHimg(source.get(), page, view) == ZOV_OK);
    const Pair memory{Image(page), Image(view)};
    CHECK(difference(picture_of(view), reduced(picture, 2)) == 0);

    int32_t book = 1, count = 0;
    for (const bool isFile : {true, false}) {
        CAPTURE(isFile);
        Host::bits = picture.samples;
        Host::width = picture.width;
        Host::height = picture.height;
        ImgSetImgLoadCallback(isFile ? nullptr : Host::load);
        REQUIRE(ImgLoadImage2(isFile ? path.c_str() : nullptr, 0, 0, &book, images, &count, nullptr, nullptr) ==
                ZOV_OK);
        const Pair pair{Image(images[0]), Image(images[1])};
        CHECK(count == 2);
        CHECK(book == 0);
        CHECK(difference(picture_of(images[0]), picture_of(page)) == 0);
        CHECK(difference(picture_of(images[1]), picture_of(view)) == 0);
    }
    ImgSetImgLoadCallback(nullptr);

    const auto stop = [](void *, int32_t percent) -> int32_t { return percent > 50; };
    CHECK(ImgLoadImage2(path.c_str(), 0, 0, &book, images, &count, nullptr, stop) == ZOV_STOPPED);
    CHECK(!images[0]);
    const struct {
        int width, resolution;
        ZOVERR code;
        int32_t detail;
    } refused[] = {{600, 74, ZOV_IMG_RESOLUTION, 74}, {49, 300, ZOV_IMG_DIMENSIONS, 49}};
    for (const auto &c : refused) {
        REQUIRE(ImfSave(path.c_str(), FF_TIFNO, image_of(drawn(Kind::Grey, c.width, 60), 8, c.resolution).get(), 0) ==
                ZOV_OK);
        int32_t detail = 0;
        CHECK(ImgLoadImage(path.c_str(), 0, 0, &page, &view, nullptr, nullptr) == c.code);
        ZovGetLastError(&detail, nullptr, 0);
        CHECK(detail == c.detail);
    }
}

TEST_CASE("A book spread is cut in its gutter, into pages of one size when the host wants that")
{
    const Folder folder;
    const std::string spread = folder / "spread.tif", single = QV_PAGES "/old-paper.tif";
    REQUIRE(std::system(
                ("convert '" + single + "' '" + QV_PAGES "/news-side.tif' +append -compress Group4 '" + spread + "'")
                    .c_str()) == 0);
    HIMG loaded = nullptr;
    REQUIRE(ImfLoadPage(spread.c_str(), 0, &loaded) == ZOV_OK);
    const Image page(loaded);
    BOOKSPLIT split;
    CHECK(DetectBook(loaded, &split) == ZOV_OK);
    CHECK(std::abs(split.x - 1654) < 100); // where the sheets meet
    CHECK(split.side == BOOK_BOTH_PAGES);

    HIMG halves[2];
    int32_t width = 0, height = 0;
    ImgResetBookSize();
    CHECK(ImgCutInTwo(1200, BOOK_BOTH_PAGES, CImage::CheckHandle(loaded), &halves[0], &halves[1]) == ZOV_OK);
    const Image left(halves[0]), right(halves[1]);
    ImgGetBookSize(&width, &height);
    CHECK(width == 1200 * 1440 / 200);
    CHECK(CImage::CheckHandle(halves[0])->Width() == 1200);
    CHECK(CImage::CheckHandle(halves[1])->Width() == 1200);
    ImgSetBookSize(-1, -1);

    int32_t book = 0, count = 0;
    HIMG images[4];
    CHECK(ImgLoadImage2(spread.c_str(), 0, VIEW_BOOK, &book, images, &count, nullptr, nullptr) == ZOV_OK);
    CHECK(count == 4);
    CHECK(CImage::CheckHandle(images[0])->GetBookSide() == IMG_FLAG_FIRST_PAGE);
    CHECK(CImage::CheckHandle(images[2])->GetBookSide() == IMG_FLAG_SECOND_PAGE);
    for (const HIMG image : images)
        if (image)
            ImgFree(image);
    CHECK(ImgLoadImage2(single.c_str(), 0, VIEW_BOOK, &book, images, &count, nullptr, nullptr) == ZOV_OK);
    CHECK(count == 2);
    ImgFree(images[0]);
}
