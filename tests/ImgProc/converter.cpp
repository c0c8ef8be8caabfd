// The line converter: what each kind of input becomes, and orders in which lines may arrive.

#include <doctest/doctest.h>

#include "IMG/pages.h"
#include "imgapi.h"
#include "imgproc.h"

namespace {

using Bytes = std::vector<uint8_t>;

// Feeds lines and answers the finished image; the status of the first failing call goes to `code`.
std::unique_ptr<CImage> convert(SIZE size, int depth, int flags, int mode, int enhancement, const uint8_t *palette,
                                const std::vector<Bytes> &lines, ZOVERR &code, int threshold = 128, int dpi = 300)
{
    auto image = std::make_unique<CImage>();
    void *converter = nullptr;
    code = StartConv(size, uint16_t(depth), {dpi, dpi}, flags, mode, uint16_t(threshold), 50, enhancement, palette, 0,
                     &converter);
    if (code != ZOV_OK)
        return image;
    for (const Bytes &line : lines)
        if (code == ZOV_OK)
            code = LineConv(converter, line.data());
    const ZOVERR end = StopConv(converter, image.get());
    code = code == ZOV_OK ? end : code;
    return image;
}

Bytes first_line(CImage &image)
{
    const Bitmap pixels = bitmap_of(image);
    return {pixels.line(0), pixels.line(0) + pixels.stride};
}

// Entry i of a grey palette is 255 - i; in the coloured one entry 1 is red.
Bytes palette(bool coloured)
{
    Bytes entries(768);
    for (int i = 0; i < 768; ++i)
        entries[i] = uint8_t(255 - i / 3);
    if (coloured) {
        entries[3] = 255;
        entries[4] = entries[5] = 0;
    }
    return entries;
}

} // namespace

TEST_CASE("every input becomes what the mode asks for")
{
    const Bytes greys = palette(false), colours = palette(true);
    const struct {
        std::string name;
        int depth, flags, mode;
        const Bytes *palette;
        Bytes line;
        int outDepth;
        Bytes out; // two pixels
    } cases[] = {
        {"1 bit", 1, 0, IMG_CONV_AUTO, nullptr, {0x40}, 1, {0x40}},
        {"4 bits kept", 4, 0, IMG_CONV_NO, nullptr, {0x3C}, 4, {0x3C}},
        {"4 bits cut by sixteenths", 4, 0, IMG_CONV_SET, nullptr, {0x78}, 1, {0x80}},
        {"4 bits, palette to grey", 4, 0, IMG_CONV_GRAY, &colours, {0x12}, 8, {76, 253}},
        {"4 bits, coloured palette stays", 4, 0, IMG_CONV_NO, &colours, {0x12}, 8, {1, 2}},
        {"8 bits kept", 8, 0, IMG_CONV_GRAY, nullptr, {10, 200}, 8, {10, 200}},
        {"8 bits cut", 8, 0, IMG_CONV_SET, nullptr, {127, 128}, 1, {0x80}},
        {"8 bits, global", 8, 0, IMG_CONV_GLOBAL, nullptr, {200, 240}, 1, {0x80}},
        {"grey palette becomes grey", 8, 0, IMG_CONV_NO, &greys, {10, 200}, 8, {245, 55}},
        {"coloured palette cut by its greys", 8, 0, IMG_CONV_SET, &colours, {1, 2}, 1, {0x80}},
        {"colour kept", 24, 0, IMG_CONV_NO, nullptr, {1, 2, 3, 4, 5, 6}, 24, {1, 2, 3, 4, 5, 6}},
        {"colour to grey", 24, 0, IMG_CONV_GRAY, nullptr, {255, 0, 0, 0, 0, 255}, 8, {76, 28}},
        {"blue first", 24, CONV_BGR, IMG_CONV_GRAY, nullptr, {255, 0, 0, 0, 0, 255}, 8, {28, 76}},
        {"32 bits lose a byte", 32, 0, IMG_CONV_GRAY, nullptr, {9, 1, 2, 3, 9, 4, 5, 6}, 24, {1, 2, 3, 4, 5, 6}},
        {"32 bits cut", 32, 0, IMG_CONV_SET, nullptr, {255, 0, 0, 0, 0, 255, 255, 255}, 1, {0x80}},
        {"mirrored", 8, CONV_FLIP_HORIZONTAL, IMG_CONV_NO, nullptr, {10, 200}, 8, {200, 10}},
    };
    for (const auto &c : cases) {
        CAPTURE(c.name);
        ZOVERR code;
        const auto image = convert({2, 1}, c.depth, c.flags, c.mode, IMG_RESENH_NO,
                                   c.palette ? c.palette->data() : nullptr, {c.line}, code);
        CHECK(code == ZOV_OK);
        CHECK(image->BitsPerPixel() == c.outDepth);
        CHECK(first_line(*image) == c.out);
        CHECK(image->IsPalette() == (c.palette == &colours && c.mode == IMG_CONV_NO));
    }
}

TEST_CASE("colour planes give the same picture as whole pixels")
{
    std::mt19937 random(1);
    constexpr int WIDTH = 5, HEIGHT = 4;
    std::vector<Bytes> whole(HEIGHT, Bytes(WIDTH * 3)), byLine, byPlane(HEIGHT * 3);
    for (Bytes &line : whole)
        for (uint8_t &byte : line)
            byte = uint8_t(random());
    for (int y = 0; y < HEIGHT; ++y)
        for (int plane = 0; plane < 3; ++plane) {
            Bytes line;
            for (int x = 0; x < WIDTH; ++x)
                line.push_back(whole[y][x * 3 + plane]);
            byPlane[plane * HEIGHT + y] = line;
            byLine.push_back(line);
        }
    ZOVERR code;
    for (int mode : {IMG_CONV_NO, IMG_CONV_GRAY, IMG_CONV_SET}) {
        CAPTURE(mode);
        const auto expected = bitmap_of(*convert({WIDTH, HEIGHT}, 24, 0, mode, IMG_RESENH_NO, nullptr, whole, code));
        for (int layout : {CONV_PLANE_LINES, CONV_PLANES}) {
            const auto image = convert({WIDTH, HEIGHT}, 24, layout, mode, IMG_RESENH_NO, nullptr,
                                       layout == CONV_PLANES ? byPlane : byLine, code);
            REQUIRE(code == ZOV_OK);
            const Bitmap got = bitmap_of(*image);
            REQUIRE(got.bits.size() == expected.bits.size());
            if (mode == IMG_CONV_GRAY) // each plane is rounded down by itself
                for (size_t i = 0; i < got.bits.size(); ++i)
                    CHECK(std::abs(got.bits[i] - expected.bits[i]) <= 2);
            else if (mode == IMG_CONV_NO)
                CHECK(got.bits == expected.bits);
        }
    }
}

TEST_CASE("interlaced lines find their rows at every height, and surplus ones are refused")
{
    for (int height = 1; height <= 17; ++height) {
        CAPTURE(height);
        std::vector<Bytes> lines;
        constexpr int START[] = {0, 4, 2, 1}, STEP[] = {8, 8, 4, 2};
        for (int pass = 0; pass < 4; ++pass)
            for (int row = START[pass]; row < height; row += STEP[pass])
                lines.push_back({uint8_t(10 * row)});
        ZOVERR code;
        const auto image = convert({1, height}, 8, CONV_INTERLACED, IMG_CONV_NO, IMG_RESENH_NO, nullptr, lines, code);
        REQUIRE(code == ZOV_OK);
        const Bitmap pixels = bitmap_of(*image);
        for (int y = 0; y < height; ++y)
            CHECK(pixels.bits[y] == 10 * y);
        lines.push_back({0});
        convert({1, height}, 8, CONV_INTERLACED, IMG_CONV_NO, IMG_RESENH_NO, nullptr, lines, code);
        CHECK(code == ZOV_PARAMETER);
    }
}

TEST_CASE("low resolutions grow by half or to the double")
{
    const struct {
        int enhancement, dpi, width, newWidth, newHeight, newDpi;
    } cases[] = {
        {IMG_RESENH_AUTO, 150, 6, 12, 10, 300}, {IMG_RESENH_AUTO, 200, 6, 9, 7, 300},
        {IMG_RESENH_AUTO, 201, 6, 6, 5, 201},   {IMG_RESENH_YES, 300, 1, 2, 10, 600},
        {IMG_RESENH_AUTO, 200, 1, 1, 7, 300},
    };
    for (const auto &c : cases) {
        CAPTURE(c.dpi);
        // A ramp downwards: new lines lie between their neighbours.
        std::vector<Bytes> lines;
        for (int y = 0; y < 5; ++y)
            lines.push_back(Bytes(c.width, uint8_t(40 * y)));
        ZOVERR code;
        const auto image = convert({c.width, 5}, 8, 0, IMG_CONV_NO, c.enhancement, nullptr, lines, code, 128, c.dpi);
        REQUIRE(code == ZOV_OK);
        CHECK(image->Width() == c.newWidth);
        CHECK(image->Height() == c.newHeight);
        CHECK(image->XRes() == c.newDpi);
        const Bitmap pixels = bitmap_of(*image);
        if (c.newHeight == 10) {
            const int doubled[] = {0, 20, 40, 60, 80, 100, 120, 140, 160, 160};
            for (int y = 0; y < 10; ++y)
                CHECK(int(*pixels.line(y)) == doubled[y]);
        } else if (c.newHeight == 7) {
            const int byHalf[] = {0, 20, 40, 80, 100, 120, 160};
            for (int y = 0; y < 7; ++y)
                CHECK(int(*pixels.line(y)) == byHalf[y]);
        }
    }
}

TEST_CASE("impossible conversions are refused")
{
    const struct {
        int width, depth, flags, mode, dpi;
        ZOVERR code;
    } cases[] = {
        {0, 8, 0, IMG_CONV_NO, 300, ZOV_PARAMETER},
        {8, 2, 0, IMG_CONV_NO, 300, ZOV_IMG_DEPTH},
        {8, 8, 0, 5, 300, ZOV_PARAMETER},
        {8, 8, 0, IMG_CONV_NO, 0, ZOV_PARAMETER},
        {8, 24, 12, IMG_CONV_NO, 300, ZOV_PARAMETER},
        {INT32_MAX, 24, 0, IMG_CONV_NO, 100, ZOV_NO_MEMORY},
    };
    for (const auto &c : cases) {
        void *converter = nullptr;
        CHECK(StartConv({c.width, 1}, uint16_t(c.depth), {c.dpi, c.dpi}, c.flags, c.mode, 0, 50, IMG_RESENH_AUTO,
                        nullptr, 0, &converter) == c.code);
        CHECK(GetImgErrorCode() == c.code);
        CHECK(converter == nullptr);
    }
    CHECK(LineConv(nullptr, nullptr) == ZOV_IMG_HANDLE);
    CHECK(StopConv(nullptr, nullptr) == ZOV_IMG_HANDLE);
    ZOVERR code;
    convert({8, 1}, 8, 0, IMG_CONV_AUTO, IMG_RESENH_NO, nullptr, {}, code);
    CHECK(code == ZOV_PARAMETER); // not one line

    // A host's factory that makes no image.
    ImageSetCreateImgCallback([](int32_t, int32_t, CImage **) { return ZOVERR(ZOV_OK); });
    convert({8, 1}, 8, 0, IMG_CONV_AUTO, IMG_RESENH_NO, nullptr, {}, code);
    ImageSetCreateImgCallback(nullptr);
    CHECK(code == ZOV_NO_MEMORY);
}
