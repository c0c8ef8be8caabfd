// Files that other programs made come in with the pixels that those programs see, and ours go out so that they read
// them.

#include <cmath>
#include <doctest/doctest.h>
#include <fstream>
#include <tiffio.h>

#include "imf.h"
#include "pictures.h"
#include "qvkit/codecs.h"

namespace {

struct LzwAllowed {
    LzwAllowed() { ImfEL(1); }
};

Image load(const std::string &path, int page = 0)
{
    HIMG image = nullptr;
    CHECK(ImfLoadPage(path.c_str(), page, &image) == ZOV_OK);
    REQUIRE(image);
    return Image(image);
}

// 5 pixels by 4 lines in 16 greys: a line, then one that is left after a pixel for the last but one pixel two lines on.
std::string bitmap_with_jumps()
{
    std::string file("BM\x84\0\0\0\0\0\0\0\x76\0\0\0\x28\0\0\0\5\0\0\0\4\0\0\0\1\0\4\0\2\0\0\0", 34);
    file.resize(54);
    for (int i = 0; i < 16; ++i)
        file += std::string(3, char(17 * i)) + '\0';
    return file + std::string("\5\x7B\0\0\1\x50\0\2\2\2\2\x9A\0\1", 14);
}

} // namespace

TEST_CASE_FIXTURE(LzwAllowed, "Files of other programs")
{
    const Folder folder;
    constexpr int WIDTH = 1237, HEIGHT = 331;
    write_pnm(drawn(Kind::Print, WIDTH, HEIGHT), folder / "print.pnm");
    write_pnm(drawn(Kind::Sixteen, WIDTH, HEIGHT), folder / "sixteen.pnm");
    write_pnm(drawn(Kind::Grey, WIDTH, HEIGHT), folder / "grey.pnm");
    write_pnm(drawn(Kind::Color, WIDTH, HEIGHT), folder / "color.pnm");
    REQUIRE(folder.run("pgmtopbm -threshold print.pnm >print.pbm && pnmtotiff -none print.pbm >print.tif &&"
                       "pnmtotiff -none grey.pnm >grey.tif && pnmtotiff -none color.pnm >color.tif &&"
                       "ppmquant 200 color.pnm >few.ppm && pnmtotiff -none -indexbits=8 few.ppm >few.tif &&"
                       "ppmquant 14 color.pnm >fewer.ppm && pgmtopbm -threshold print.pnm | pnmtopng >print.png"));

    std::ofstream(folder / "jump.bmp", std::ios::binary) << bitmap_with_jumps();

    const struct {
        const char *command, *truth;
        int format, depth;
        double tolerance = 0;
    } cases[] = {
        {"cp print.tif x", "print", FF_TIFNO, 1},
        {"tiffcp -c packbits print.tif x", "print", FF_TIFPB, 1},
        {"tiffcp -c lzw print.tif x", "print", FF_TIFLZW, 1},
        {"tiffcp -c g3:1d print.tif x", "print", FF_TIFG31, 1},
        {"tiffcp -c g3:1d:fill print.tif x", "print", FF_TIFG31, 1},
        {"tiffcp -c g3:2d print.tif x", "print", FF_TIFG31, 1},
        {"tiffcp -c g3:2d:fill print.tif x", "print", FF_TIFG31, 1},
        {"tiffcp -c g4 print.tif x", "print", FF_TIFG4, 1},
        {"convert print.pbm -compress RLE -define tiff:rows-per-strip=9999 tif:x", "print", FF_TIFPB, 1},
        {"tiffcp -c g4 -r 10 print.tif x", "print", FF_TIFG4, 1},
        {"tiffcp -c g3:2d -r 10 -B print.tif x", "print", FF_TIFG31, 1},
        {"tiffcp -c lzw -r 10 -f lsb2msb print.tif x", "print", FF_TIFLZW, 1},
        {"tiffcp -c packbits -r 7 -f lsb2msb -B print.tif x", "print", FF_TIFPB, 1},
        {"tiffcp -c g4 -f lsb2msb print.tif x", "print", FF_TIFG4, 1},
        {"tiffcp -c none -f lsb2msb print.tif x", "print", FF_TIFNO, 1},
        {"tiffcp -c none -B grey.tif x", "grey", FF_TIFNO, 8},
        {"tiffcp -c packbits grey.tif x", "grey", FF_TIFPB, 8},
        {"tiffcp -c lzw:2 -r 13 grey.tif x", "grey", FF_TIFLZW, 8},
        {"tiffcp -c jpeg:90 -r 9999 grey.tif x", "x", FF_TIFJPG, 8, 0.5},
        {"tiffcp -c none color.tif x", "color", FF_TIFNO, 24},
        {"tiffcp -c none -p separate -r 10 color.tif x", "color", FF_TIFNO, 24},
        {"tiffcp -c packbits -p separate -r 10 color.tif x", "color", FF_TIFPB, 24},
        {"tiffcp -c lzw:2 -p separate -r 100 color.tif x", "color", FF_TIFLZW, 24},
        {"tiffcp -c lzw:2 -f lsb2msb color.tif x", "color", FF_TIFLZW, 24},
        {"convert color.pnm -channel B -evaluate set 100% bright.pnm &&" // without black, which others mix in otherwise
         "convert bright.pnm -colorspace CMYK -compress lzw tif:x",
         "bright", FF_TIFLZW, 24},
        {"tiffcp -c jpeg:95 -r 9999 x y && mv y x", "bright", FF_TIFJPG, 24, 2},
        {"tiffcp -c jpeg:r:95 -r 9999 color.tif x", "x", FF_TIFJPG, 24, 0.5},
        {"tiffcp -c jpeg:95 -r 9999 color.tif x", "x", FF_TIFJPG, 24, 0.5},
        {"cp few.tif x", "few", FF_TIFNO, 8},
        {"convert sixteen.pnm -depth 4 -compress none tif:x", "sixteen", FF_TIFNO, 4},

        // what the module for layered pages reads
        {"tiffcp -c zip print.tif x", "print", FF_VEDN, 1},
        {"tiffcp -c zip -r 10 -f lsb2msb print.tif x", "print", FF_VEDN, 1},
        {"tiffcp -c lzma print.tif x", "print", FF_VEDN, 1},
        {"tiffcp -c g4 -t -w 256 -l 128 print.tif x", "print", FF_VEDN, 1},
        {"tiffcp -c g4 print.tif x && tiffset -s 274 3 x && tiffcp -c zip x y && mv y x", "print", FF_VEDN, 1},
        {"tiffcp -c zip:2 -r 13 grey.tif x", "grey", FF_VEDN, 8},
        {"tiffcp -c none -t -w 64 -l 32 grey.tif x", "grey", FF_VEDN, 8},
        {"convert grey.pnm -depth 16 -compress none tif:x", "grey", FF_VEDN, 8},
        {"convert color.pnm -depth 16 -compress lzw tif:x", "color", FF_VEDN, 24},
        {"tiffcp -c lzma -p separate color.tif x", "color", FF_VEDN, 24},
        {"tiffcp -c lzw:2 -t -w 240 -l 160 color.tif x", "color", FF_VEDN, 24},
        {"tiffcp -c jpeg:r:95 -r 16 color.tif x", "x", FF_VEDN, 24, 0.5},
        {"convert color.pnm -alpha set -channel A -evaluate set 40% -compress zip tif:x &&"
         "convert x -background white -flatten veil.pnm",
         "veil", FF_VEDN, 24, 1},
        {"convert grey.pnm -alpha set -channel A -evaluate set 40% -compress lzw tif:x &&"
         "convert x -background white -flatten veil.pgm && mv veil.pgm thin.pnm",
         "thin", FF_VEDN, 8, 1},

        {"pamdepth 3 grey.pnm >four.pnm && pnmtotiff -none four.pnm >x", "four", FF_TIFNO, 8},

        // a fax file: width, height, pages, resolution, coding, three numbers without meaning, bit order
        {"{ printf '288     %0106d%08d%08d%08d%08d%08d%08d%08d%08d%08d%0110d' 0 1237 331 1 200 1 0 0 0 0 0;"
         "pbmtog3 -nofixedwidth print.pbm; } >x",
         "print", 128, 1},

        {"ppmtobmp -windows print.pbm >x", "print", FF_BMP_NO, 1},
        {"ppmtobmp -os2 grey.pnm >x", "grey", FF_BMP_NO, 8},
        {"ppmtobmp -bpp=24 color.pnm >x", "color", FF_BMP_NO, 24},
        {"ppmtobmp fewer.ppm >x", "fewer", FF_BMP_NO, 8},
        {"convert few.ppm -type palette -compress RLE bmp3:x", "few", FF_BMP_RLE8, 8},

        {"cp jump.bmp x", "x", FF_BMP_RLE4, 8},

        {"ppmtopcx print.pbm >x", "print", FF_PCX, 1},
        {"ppmtopcx -24bit color.pnm >x", "color", FF_PCX, 24},
        {"ppmtopcx few.ppm >x", "few", FF_PCX, 8},
        {"ppmtopcx -packed fewer.ppm >x", "fewer", FF_PCX, 8},
        {"convert print.pbm grey.pnm few.ppm color.pnm -adjoin dcx:x", "print", FF_DCX, 24},

        {"pnmtopng print.pbm >x", "print", FF_PNG, 1},
        {"convert print.pbm -type palette -define png:color-type=3 png:x", "print", FF_PNG, 1},
        {"pnmtopng sixteen.pnm >x", "sixteen", FF_PNG, 4},
        {"pnmtopng -interlace grey.pnm >x", "grey", FF_PNG, 8},
        {"pnmtopng -sub grey.pnm >x", "grey", FF_PNG, 8},
        {"pnmtopng -up grey.pnm >x", "grey", FF_PNG, 8},
        {"pnmtopng -avg grey.pnm >x", "grey", FF_PNG, 8},
        {"pnmtopng -paeth grey.pnm >x", "grey", FF_PNG, 8},
        {"pnmtopng -avg color.pnm >x", "color", FF_PNG, 24},
        {"pnmtopng -paeth color.pnm >x", "color", FF_PNG, 24},
        {"pnmtopng -interlace few.ppm >x", "few", FF_PNG, 8},
        {"pnmtopng fewer.ppm >x", "fewer", FF_PNG, 8},
        {"convert color.pnm -depth 16 png:x", "color", FF_PNG, 24},
        {"convert color.pnm -alpha set -channel A -evaluate set 40% png:x &&"
         "convert x -background white -flatten veiled.pnm",
         "veiled", FF_PNG, 24, 1},

        {"pamtogif print.pbm >x", "print", FF_GIF, 1},
        {"pamtogif few.ppm >x", "few", FF_GIF, 8},
        {"pamtogif -interlace fewer.ppm >x", "fewer", FF_GIF, 8},
        {"convert few.ppm gif:x", "few", FF_GIF, 8},
        {"convert few.ppm -fuzz 30% -transparent black gif:x && convert x -background white -flatten clear.pnm",
         "clear", FF_GIF, 8},
        {"convert print.pbm -negate -transparent black gif:x && convert x -background white -flatten none.pnm", "none",
         FF_GIF, 1},

        {"pnmtojpeg -quality=90 grey.pnm >x", "x", FF_JPG_GOOD, 8, 0.5},
        {"pnmtojpeg -quality=90 -progressive color.pnm >x", "x", FF_JPG_GOOD, 24, 0.5},
        {"convert bright.pnm -colorspace CMYK -quality 95 jpeg:x", "bright", FF_JPG_GOOD, 24, 3},
    };
    for (const auto &c : cases) {
        CAPTURE(std::string(c.command));
        REQUIRE(folder.run(c.command));
        std::string truth = c.truth;
        if (truth == "x") // lossy: what another reader sees
            REQUIRE(folder.run("convert x -define tiff:alpha=unspecified x.ppm"));
        truth += std::filesystem::exists(folder / (truth + ".ppm")) ? ".ppm" : ".pnm";

        IMG_INFO info;
        int32_t format = -1, pages = 0;
        CHECK(ImfGetPageInfo((folder / "x").c_str(), 0, &info, &format) == ZOV_OK);
        CHECK(format == c.format);
        CHECK(ImfGetPageCount((folder / "x").c_str(), &pages) == ZOV_OK);
        CHECK(pages == (c.format == FF_DCX ? 4 : 1));
        const Image image = load(folder / "x");
        CHECK(CImage::CheckHandle(image.get())->BitsPerPixel() == c.depth);
        CHECK(difference(picture_of(image.get()), read_pnm(folder / truth)) <= c.tolerance);
    }
}

TEST_CASE("Pages of a fax program")
{
    const Folder folder;
    write_pnm(drawn(Kind::Print, 1728, 1500), folder / "a.pgm");
    write_pnm(drawn(Kind::Print, 1728, 701), folder / "b.pgm");
    REQUIRE(folder.run("for i in a b; do pgmtopbm -threshold $i.pgm | pbm2g3 >$i.g3 && g32pbm $i.g3 >$i.pbm || exit 1;"
                       "done; cat a.g3 b.g3 >x; g3cat a.g3 b.g3 >joined && g32pbm joined >joined.pbm"));
    int32_t type = 0, pages = 0;
    CHECK(ImfDetectFileType((folder / "x").c_str(), &type, 0) == ZOV_OK);
    CHECK(type == FT_AWD);
    CHECK(ImfGetPageCount((folder / "x").c_str(), &pages) == ZOV_OK);
    CHECK(pages == 2);
    CHECK(difference(picture_of(load(folder / "x", 0).get()), read_pnm(folder / "a.pbm")) == 0);
    CHECK(difference(picture_of(load(folder / "x", 1).get()), read_pnm(folder / "b.pbm")) == 0);
    CHECK(difference(picture_of(load(folder / "joined").get()), read_pnm(folder / "joined.pbm")) == 0); // one long page

    std::ifstream file(folder / "x", std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    const std::string inMemory =
        "*" + std::to_string(reinterpret_cast<uintptr_t>(bytes.data())) + "," + std::to_string(bytes.size());
    CHECK(difference(picture_of(load(inMemory).get()), read_pnm(folder / "a.pbm")) == 0);
}

TEST_CASE("A page of layers comes composed")
{
    const Folder folder;
    const std::string path = folder / "x.tif";
    constexpr uint32_t WIDTH = 400, HEIGHT = 200, TAG_IMAGE_LAYER = 34732;
    const Picture mask = drawn(Kind::Print, WIDTH, HEIGHT);
    static const TIFFFieldInfo LAYER_TAG = {TAG_IMAGE_LAYER, 2, 2, TIFF_LONG,
                                            FIELD_CUSTOM,    1, 0, const_cast<char *>("ImageLayer")};
    TIFF *const tiff = TIFFOpen(path.c_str(), "w");
    REQUIRE(tiff);
    const auto start = [&](uint32_t layer, uint32_t scale, uint16_t samples, uint16_t compression) {
        const uint32_t order[] = {layer, 1};
        TIFFMergeFieldInfo(tiff, &LAYER_TAG, 1);
        TIFFSetField(tiff, TIFFTAG_SUBFILETYPE, 16);
        TIFFSetField(tiff, TAG_IMAGE_LAYER, order);
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, WIDTH / scale);
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, HEIGHT / scale);
        TIFFSetField(tiff, TIFFTAG_XRESOLUTION, 300.0 / scale);
        TIFFSetField(tiff, TIFFTAG_YRESOLUTION, 300.0 / scale);
        TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, samples == 3 ? 8 : 1);
        TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, samples);
        TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, samples == 3 ? PHOTOMETRIC_RGB : PHOTOMETRIC_MINISWHITE);
        TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        TIFFSetField(tiff, TIFFTAG_COMPRESSION, compression);
        TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, HEIGHT);
    };
    uint64_t below[2] = {};
    start(2, 1, 1, COMPRESSION_CCITTFAX4);
    TIFFSetField(tiff, TIFFTAG_SUBIFD, 2, below);
    for (uint32_t y = 0; y < HEIGHT; ++y) {
        std::vector<uint8_t> line(WIDTH / 8);
        for (uint32_t x = 0; x < WIDTH; ++x)
            line[x / 8] |= uint8_t(mask.at(int(x), int(y)) ? 0 : 128 >> x % 8);
        TIFFWriteScanline(tiff, line.data(), y, 0);
    }
    TIFFWriteDirectory(tiff);
    const auto red = [](uint32_t x, uint32_t scale) { return uint8_t(x / scale * scale / 2); };
    for (const uint32_t layer : {1u, 3u}) { // background, foreground
        const uint32_t scale = layer == 1 ? 4 : 2;
        start(layer, scale, 3, COMPRESSION_NONE);
        for (uint32_t y = 0; y < HEIGHT / scale; ++y) {
            std::vector<uint8_t> line(WIDTH / scale * 3, uint8_t(layer == 1 ? 200 : 10));
            for (uint32_t x = 0; x < WIDTH / scale; ++x)
                line[3 * x] = red(x * scale, scale);
            TIFFWriteScanline(tiff, line.data(), y, 0);
        }
        TIFFWriteDirectory(tiff);
    }
    TIFFClose(tiff);

    const Image image = load(path);
    REQUIRE(image);
    const Picture page = picture_of(image.get());
    CHECK(page.width == int(WIDTH));
    int wrong = 0;
    for (uint32_t y = 0; y < HEIGHT; ++y)
        for (uint32_t x = 0; x < WIDTH; ++x) {
            const bool isInk = !mask.at(int(x), int(y));
            wrong += page.at(int(x), int(y), 0) != red(x, isInk ? 2 : 4);
            wrong += page.at(int(x), int(y), 2) != (isInk ? 10 : 200);
        }
    CHECK(wrong == 0);

    // Resolutions without end, so that the layers' places are no numbers.
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    std::string bytes{std::istreambuf_iterator<char>(file), {}};
    const std::string rational("\x1A\x01\x05\0\x01\0\0\0", 8), infinite("\x1A\x01\x0B\0\x01\0\0\0\0\0\x80\x7F", 12);
    int changed = 0;
    for (size_t at = 0; (at = bytes.find(rational, at)) != bytes.npos; ++changed)
        bytes.replace(at, infinite.size(), infinite);
    CHECK(changed == 3);
    file.seekp(0);
    file << bytes << std::flush;
    CHECK(load(path));
}

// Lines coded by the one before, as a fax file of two pages.
TEST_CASE("Faxes in two dimensions, in either order of bits")
{
    const Folder folder;
    constexpr int WIDTH = 1728, HEIGHT = 300;
    const Picture print = drawn(Kind::Print, WIDTH, HEIGHT);
    const Image image = image_of(print, 1);
    std::string coded;
    CG3G4 encoder;
    const auto take = [](void *to, const uint8_t *data, int32_t size) {
        static_cast<std::string *>(to)->append(reinterpret_cast<const char *>(data), size_t(size));
        return size;
    };
    REQUIRE(encoder.EncodeInit(take, &coded, WIDTH, FF_TIFG32) == ZOV_OK);
    CImage &lines = *CImage::CheckHandle(image.get());
    {
        const BitmapLock lock(&lines);
        for (int y = 0; y < HEIGHT; ++y)
            REQUIRE(encoder.EncodeBuffer(lines.GetLineAddress(y)) == ZOV_OK);
    }
    int32_t size = 0;
    REQUIRE(encoder.EncodeEnd(&size) == ZOV_OK);
    // Fax machines put a bit behind each of the six line ends of a page too; the encoder's last five take two bytes each.
    coded.resize(coded.size() - 10);
    for (int bit = 0; bit < 1 + 5 * 13; ++bit) {
        if (bit % 8 == 0)
            coded += '\0';
        coded.back() = char(coded.back() | (bit % 13 == 0 || bit % 13 == 12 ? 0x80 >> bit % 8 : 0));
    }
    std::string file = coded + coded;
    for (const bool lowFirst : {false, true}) {
        CAPTURE(lowFirst);
        if (lowFirst)
            for (char &byte : file) {
                unsigned turned = 0;
                for (int bit = 0; bit < 8; ++bit)
                    turned |= (uint8_t(byte) >> bit & 1u) << (7 - bit);
                byte = char(turned);
            }
        std::ofstream(folder / "x", std::ios::binary) << file;
        int32_t pages = 0;
        CHECK(ImfGetPageCount((folder / "x").c_str(), &pages) == ZOV_OK);
        REQUIRE(pages == 2);
        CHECK(difference(picture_of(load(folder / "x", 1).get()), print) == 0);
    }
}

TEST_CASE_FIXTURE(LzwAllowed, "Other programs read our files")
{
    const Folder folder;
    constexpr int WIDTH = 1237, HEIGHT = 331;
    const Picture print = drawn(Kind::Print, WIDTH, HEIGHT), sixteen = drawn(Kind::Sixteen, WIDTH, HEIGHT);
    const Picture grey = drawn(Kind::Grey, WIDTH, HEIGHT), color = drawn(Kind::Color, WIDTH, HEIGHT);
    const struct {
        int format, depth;
        const Picture &picture;
        const char *reader;
        double tolerance = 0;
    } cases[] = {
        {FF_TIFNO, 1, print, "tifftopnm x"},
        {FF_TIFPB, 1, print, "tifftopnm x"},
        {FF_TIFHU, 1, print, "tifftopnm x"},
        {FF_TIFG31, 1, print, "tifftopnm x"},
        {FF_TIFG32, 1, print, "tifftopnm x"},
        {FF_TIFG4, 1, print, "tifftopnm x"},
        {FF_TIFLZW, 1, print, "tifftopnm x"},
        {FF_TIFNO, 4, sixteen, "tifftopnm x"},
        {FF_TIFNO, 8, grey, "tifftopnm x"},
        {FF_TIFPB, 8, grey, "tifftopnm x"},
        {FF_TIFLZW, 8, grey, "tifftopnm x"},
        {FF_TIFNO, 24, color, "tifftopnm x"},
        {FF_TIFPB, 24, color, "tifftopnm x"},
        {FF_TIFLZW, 24, color, "tifftopnm x"},
        {FF_TIFJPG, 8, grey, "tifftopnm x", 12},
        {FF_TIFJPG, 24, color, "convert x ppm:-", 25},
        {FF_PCX, 1, print, "pcxtoppm x"},
        {FF_PCX, 4, sixteen, "pcxtoppm x"},
        {FF_PCX, 8, grey, "pcxtoppm x"},
        {FF_PCX, 24, color, "pcxtoppm x"},
        {FF_DCX, 24, color, "convert dcx:x pnm:-"},
        {FF_BMP_NO, 1, print, "bmptopnm x"},
        {FF_BMP_NO, 4, sixteen, "bmptopnm x"},
        {FF_BMP_NO, 8, grey, "bmptopnm x"},
        {FF_BMP_NO, 24, color, "bmptopnm x"},
        {FF_PNG, 1, print, "pngtopnm x"},
        {FF_PNG, 4, sixteen, "pngtopnm x"},
        {FF_PNG, 8, grey, "pngtopnm x"},
        {FF_PNG, 24, color, "pngtopnm x"},
        {FF_GIF, 1, print, "giftopnm x"},
        {FF_GIF, 4, sixteen, "giftopnm x"},
        {FF_GIF, 8, grey, "giftopnm x"},
        {FF_JPG_SUPERB, 8, grey, "jpegtopnm x", 1},
        {FF_JPG_SUPERB, 24, color, "jpegtopnm x", 20},
    };
    for (const auto &c : cases) {
        CAPTURE(c.format);
        CAPTURE(c.depth);
        const Image image = image_of(c.picture, c.depth);
        REQUIRE(ImfForceSave((folder / "x").c_str(), c.format, image.get(), 0) == ZOV_OK);
        REQUIRE(folder.run(std::string(c.reader) + " >x.pnm"));
        CHECK(difference(read_pnm(folder / "x.pnm"), c.picture) <= c.tolerance);
        CHECK(difference(picture_of(load(folder / "x").get()), c.picture) <= c.tolerance);
    }
}
