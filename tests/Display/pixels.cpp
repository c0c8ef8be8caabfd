#include "qvkit/pixels.h"

#include <doctest/doctest.h>
#include <filesystem>
#include <random>
#include <unistd.h>
#include <vector>

#include "imgapi.h"
#include "zovapi.h"

namespace {

struct Raster : PIXELS {
    Raster(int width, int height, int bits, std::vector<int> values = {})
    {
        allocate(width, height, bits, 300, 300, bits > 1);
        for (int y = 0; y < height; ++y)
            std::fill_n(image_data(0, y), bytes_per_line(), uint8_t(0));
        for (size_t i = 0; i < values.size(); ++i)
            set(int(i) % width, int(i) / width, values[i]);
    }
    void set(int x, int y, int value)
    {
        unsigned char &byte = *image_data(x, y);
        if (bits_per_pixel() == 1)
            byte = uint8_t((byte & ~(0x80 >> (x & 7))) | value << (7 - (x & 7)));
        else if (bits_per_pixel() == 8)
            byte = uint8_t(value);
        else
            for (int i = 0; i < 3; ++i)
                (&byte)[i] = uint8_t(value >> 8 * (2 - i));
    }
};

int pixel(const PIXELS &pixels, int x, int y)
{
    const unsigned char *const byte = pixels.image_data(x, y);
    return pixels.bits_per_pixel() == 1   ? *byte >> (7 - (x & 7)) & 1
           : pixels.bits_per_pixel() == 8 ? *byte
                                          : byte[0] << 16 | byte[1] << 8 | byte[2];
}

std::vector<int> values(const PIXELS &pixels)
{
    std::vector<int> all;
    for (int y = 0; y < pixels.y_size(); ++y)
        for (int x = 0; x < pixels.x_size(); ++x)
            all.push_back(pixel(pixels, x, y));
    return all;
}

Raster noise(int width, int height, int bits)
{
    std::mt19937 random(uint32_t(width * height * bits));
    Raster raster(width, height, bits);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            raster.set(x, y, int(random() & ((1u << bits) - 1)));
    return raster;
}

// What a pixel of one depth is in another.
int converted(int value, int from, int to)
{
    const int grey = from == 1 ? value * 255 : from == 8 ? value : value >> 8 & 255;
    return from == to ? value : to == 1 ? grey >> 7 : to == 8 ? grey : grey * 0x010101;
}

const std::string NAME = std::filesystem::temp_directory_path() / ("pixels" + std::to_string(getpid()) + ".tif");

} // namespace

TEST_CASE("memory of a raster")
{
    PIXELS pixels;
    CHECK(pixels.allocate(100, 10, 1, 300, 300, false) == 160);
    CHECK(pixels.bytes_per_line() == 16);
    CHECK(pixels.black_pixel_value() == 1);
    const unsigned char *const data = pixels.image_data(0, 0);
    CHECK(pixels.allocate(128, 10, 1, 200, 200, false) == 160);
    CHECK(pixels.image_data(0, 0) == data);
    CHECK(pixels.allocate(100, 10, 24, 300, 300, true) == 3000);
    CHECK_THROWS_AS(pixels.allocate(100, 10, 4, 300, 300, true), char *);

    *pixels.image_data(99, 9) = 7;
    const PIXELS view(pixels, false);
    pixels.invert();
    CHECK(pixels.black_pixel_value() == 255);
    CHECK(*view.image_data(99, 9) == 248);
    pixels.detach();
    CHECK(*view.image_data(99, 9) == 248); // lives with the last view

    PIXELS other(view);
    other.allocate(100, 10, 24, 300, 300, true);
    *other.image_data(99, 9) = 1;
    CHECK(*view.image_data(99, 9) == 248);
}

TEST_CASE("a part of a larger raster is inverted alone")
{
    for (const int bits : {1, 8, 24}) {
        CAPTURE(bits);
        Raster whole(20, 2, bits);
        PIXELS part;
        part.assign(11, 2, whole.bytes_per_line(), bits, whole.image_data(0, 0), false, 300, 300, true);
        part.invert();
        std::vector<int> expected(40);
        for (const int line : {0, 20})
            std::fill_n(expected.begin() + line, 11, (1 << bits) - 1);
        CHECK(values(whole) == expected);
    }
}

TEST_CASE("areas are copied between all depths, clipped on all sides")
{
    const int places[][6] = {{0, 0, 0, 0, 50, 20},   {-3, -2, 1, 1, 20, 9}, {5, 3, -4, -6, 30, 30},
                             {13, 7, 11, 2, 99, 99}, {40, 0, 0, 0, 50, 20}, {60, 0, 0, 0, 9, 9},
                             {0, 0, 50, 0, 9, 9},    {3, 1, 2, 5, 8, 1}};
    for (const int from : {1, 8, 24})
        for (const int to : {1, 8, 24})
            for (const auto &[dx, dy, sx, sy, width, height] : places) {
                CAPTURE(from);
                CAPTURE(to);
                CAPTURE(dx);
                const Raster source = noise(50, 20, from);
                const Raster before = noise(45, 17, to);
                Raster out = noise(45, 17, to);
                out.paste_in(dx, dy, &source, sx, sy, width, height);
                bool same = true;
                for (int y = 0; y < 17; ++y)
                    for (int x = 0; x < 45; ++x) {
                        const int i = x - dx, j = y - dy, fromX = i + sx, fromY = j + sy;
                        const bool inside = i >= 0 && j >= 0 && i < width && j < height && fromX >= 0 && fromY >= 0 &&
                                            fromX < 50 && fromY < 20;
                        same &= pixel(out, x, y) ==
                                (inside ? converted(pixel(source, fromX, fromY), from, to) : pixel(before, x, y));
                    }
                CHECK(same);
            }
}

TEST_CASE("pixels become squares, and squares pixels")
{
    const Raster small(2, 1, 8, {127, 128});
    Raster large(5, 3, 8);
    large.enlarging_paste(2, 0, 0, &small, 0, 0, 9, 9);
    CHECK(values(large) == std::vector<int>{127, 127, 128, 128, 0, 127, 127, 128, 128, 0, 0, 0, 0, 0, 0});
    Raster bits(4, 2, 1);
    bits.enlarging_paste(2, 0, 0, &small, 0, 0, 2, 1);
    CHECK(values(bits) == std::vector<int>{0, 0, 1, 1, 0, 0, 1, 1});

    const Raster four(2, 2, 8, {0, 0, 0, 1});
    Raster one(1, 1, 8);
    const int rounded[][2] = {{1, 0}, {0, 0}, {-1, 1}};
    for (const auto &[rounding, value] : rounded) {
        one.reducing_paste(2, 0, 0, &four, 0, 0, 2, 2, rounding);
        CHECK(pixel(one, 0, 0) == value);
    }

    // The means of a large noise picture, whatever the depths and the factor.
    for (const int bitsPerPixel : {1, 8, 24})
        for (const int factor : {1, 2, 3, 4, 5, 16}) {
            CAPTURE(bitsPerPixel);
            CAPTURE(factor);
            const Raster source = noise(163, 64, bitsPerPixel);
            Raster out(163 / factor, 64 / factor, bitsPerPixel == 24 ? 24 : 8);
            out.reducing_paste(factor, 0, 0, &source, 0, 0, 163, 64, 1);
            const int x = 163 / factor - 1, y = 64 / factor - 1;
            int sums[3] = {};
            for (int i = 0; i < factor * factor; ++i) {
                const int value = pixel(source, x * factor + i % factor, y * factor + i / factor);
                for (int channel = 0; channel < 3; ++channel)
                    sums[channel] += converted(value, bitsPerPixel, 24) >> 8 * channel & 255;
            }
            for (int channel = 0; channel < (bitsPerPixel == 24 ? 3 : 1); ++channel)
                CHECK((pixel(out, x, y) >> 8 * channel & 255) == sums[channel] / (factor * factor));
        }
}

TEST_CASE("files, with black as files have it")
{
    REQUIRE(ZovInit(0) != ZOV_FAULT);
    ZovSetImgSource(IMG_SOURCE_MEMORY);
    ZovSetImgFileName("mine.tif");
    ZovSetImgFilePage(3);
    Raster out = noise(50, 20, 1);
    const std::vector<int> picture = values(out);
    out.invert();
    CHECK(out.write_file(NAME.c_str(), -1, 0) == 160);
    CHECK(pixel(out, 0, 0) == 1 - picture[0]);

    PIXELS in;
    CHECK(in.read_file(NAME.c_str()) == 160);
    CHECK(values(in) == picture);
    CHECK(in.black_pixel_value() == 1);
    CHECK_THROWS_AS(in.read_file("/nowhere/file.tif"), char *);
    CHECK_THROWS_AS(in.write_file("/nowhere/file.tif", -1, 0), char *);

    int32_t source = 0, page = 0;
    char name[20] = "";
    ZovGetImgSource(&source);
    ZovGetImgFileName(name, sizeof name);
    ZovGetImgFilePage(&page);
    CHECK(source == IMG_SOURCE_MEMORY);
    CHECK(std::string(name) == "mine.tif");
    CHECK(page == 3);
    std::filesystem::remove(NAME);
    ZovQuit();
}

TEST_CASE("rasters turn to the left, in memory and in an image")
{
    REQUIRE(ZovInit(0) != ZOV_FAULT);
    Raster raster(3, 2, 8, {1, 2, 3, 4, 5, 6});
    HIMG image = nullptr;
    unsigned char bytes[] = {1, 2, 3, 0, 4, 5, 6, 0};
    REQUIRE(ImgCreateFromBuffer(3, 2, 300, 200, 8, bytes, 4, nullptr, &image) == ZOV_OK);
    PIXELS attached(image, true);
    CHECK(ImgFree(image) == ZOV_IMG_LOCKED);
    for (PIXELS *const pixels : {static_cast<PIXELS *>(&raster), &attached}) {
        pixels->rotate(0);
        pixels->rotate(4);
        pixels->rotate(1);
        CHECK(pixels->x_size() == 2);
        CHECK(values(*pixels) == std::vector<int>{3, 6, 2, 5, 1, 4});
        pixels->rotate(2);
        CHECK(values(*pixels) == std::vector<int>{4, 1, 5, 2, 6, 3});
        pixels->rotate(1);
        CHECK(values(*pixels) == std::vector<int>{1, 2, 3, 4, 5, 6});
    }
    PIXELS view(attached);
    attached.rotate(1);
    CHECK(values(attached) == std::vector<int>{3, 6, 2, 5, 1, 4});
    CHECK(values(view) == std::vector<int>{1, 2, 3, 4, 5, 6});
    attached.detach();
    view.detach();
    CHECK(ImgFree(image) == ZOV_IMG_HANDLE);
    ZovQuit();
}

TEST_CASE("dots are taken out of a copy")
{
    Raster page(400, 400, 1);
    for (int y = 0; y < 400; y += 4)
        for (int x = 0; x < 400; x += 4)
            page.set(x, y, 1);
    PIXELS *cleaned = nullptr;
    page.despeckle(&cleaned);
    REQUIRE(cleaned);
    CHECK(pixel(page, 200, 200) == 1);
    CHECK(pixel(*cleaned, 200, 200) == 0);
    delete cleaned;
    const Raster white(400, 400, 1);
    white.despeckle(&cleaned);
    CHECK(cleaned == nullptr);
}
