// What comes out of files that are damaged, unusual or made to do harm.

#include <algorithm>
#include <doctest/doctest.h>
#include <fstream>
#include <iterator>

#include "imf.h"
#include "pictures.h"
#include "qvkit/codecs.h"
#include "zovcore.h"

namespace {

using Bytes = std::vector<uint8_t>;

Bytes read_file(const std::string &path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

void write_file(const std::string &path, const Bytes &bytes)
{
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char *>(bytes.data()), std::streamsize(bytes.size()));
}

// Rows that differ from the original; -1 for a picture of another size.
int lost_rows(const Picture &picture, const Picture &original)
{
    if (picture.width != original.width || picture.height != original.height)
        return -1;
    int lost = 0;
    for (int y = 0; y < picture.height; ++y) {
        bool same = true;
        for (int x = 0; x < picture.width && same; ++x)
            same = picture.at(x, y) == original.at(x, y);
        lost += !same;
    }
    return lost;
}

ZOVERR load(const std::string &path, Image &image, int page = 0)
{
    HIMG handle = nullptr;
    const ZOVERR code = ImfLoadPage(path.c_str(), page, &handle);
    image.reset(handle);
    return code;
}

struct Feed {
    Bytes data;
    size_t next = 0;
    static int32_t pull(void *feed, uint8_t *buffer, int32_t size)
    {
        auto &self = *static_cast<Feed *>(feed);
        const size_t count = std::min(size_t(size), self.data.size() - self.next);
        std::copy_n(self.data.begin() + ptrdiff_t(self.next), count, buffer);
        self.next += count;
        return int32_t(count);
    }
};

} // namespace

TEST_CASE("A damaged page gives what is left of it")
{
    const Folder folder;
    ImfEL(1);
    const Picture original = drawn(Kind::Print, 800, 400);
    const Image image = image_of(original, 1);
    const struct {
        int format;
        bool cut; // else some bytes in the middle are wrong
        ZOVERR code;
        int mostLost; // rows
    } cases[] = {
        {FF_TIFG31, false, ZOV_OK, 4},       {FF_TIFG32, false, ZOV_OK, 399},      {FF_TIFG4, true, ZOV_IMF_READ, 210},
        {FF_TIFPB, true, ZOV_IMF_READ, 210}, {FF_TIFLZW, true, ZOV_IMF_READ, 250}, {FF_TIFNO, true, ZOV_IMF_READ, 210},
        {FF_PCX, true, ZOV_IMF_LINE, 210},   {FF_BMP_NO, true, ZOV_IMF_READ, 210}, {FF_PNG, true, ZOV_IMF_LINE, 330},
        {FF_GIF, true, ZOV_IMF_READ, 250},
    };
    for (const auto &c : cases) {
        CAPTURE(c.format);
        const std::string path = folder / "x";
        REQUIRE(ImfSave(path.c_str(), c.format, image.get(), 0) == ZOV_OK);
        Bytes bytes = read_file(path);
        if (c.cut)
            bytes.resize(bytes.size() / 2);
        else
            std::fill_n(bytes.begin() + ptrdiff_t(bytes.size() / 2), 9, uint8_t(0x55));
        write_file(path, bytes);
        Image loaded;
        CHECK(load(path, loaded) == c.code);
        REQUIRE(loaded);
        const Picture picture = picture_of(loaded.get());
        const int lost = lost_rows(picture, original);
        CHECK(lost > 0);
        CHECK(lost <= c.mostLost);
        if (c.cut) // what is lost is white
            CHECK(picture.at(400, c.format == FF_BMP_NO ? 0 : 399) == 255);
    }
}

TEST_CASE("A file that was cut short is told, also where whole pages are missing")
{
    const Folder folder;
    ImfEL(1);
    const Image page = image_of(drawn(Kind::Print, 1728, 400), 1), grey = image_of(drawn(Kind::Grey, 400, 200), 8);
    REQUIRE(ImfSave((folder / "page.tif").c_str(), FF_TIFNO, page.get(), 0) == ZOV_OK);
    REQUIRE(
        folder.run("tifftopnm page.tif >page.pbm && pbm2g3 page.pbm >page.g3 && cat page.g3 page.g3 >fax;"
                   "{ printf '288     %0106d%08d%08d%08d%08d%08d%08d%08d%08d%08d%0110d' 0 1728 400 1 200 1 0 0 0 0 0;"
                   "cat page.g3; } >headed-fax;"
                   "tiffcp -c zip page.tif page.tif zip && tiffcp -c g4 -r 40 page.tif page.tif strips"));
    for (const bool append : {false, true}) {
        REQUIRE(ImfSave((folder / "orb").c_str(), FF_ORB1, page.get(), append) == ZOV_OK);
        REQUIRE(ImfSave((folder / "orb-jpeg").c_str(), FF_ORB2, grey.get(), append) == ZOV_OK);
    }
    const struct {
        const char *file;
        size_t fewest; // bytes that may be missing at its end
    } cases[] = {{"fax", 100}, {"headed-fax", 100}, {"zip", 100}, {"strips", 8}, {"orb", 100}, {"orb-jpeg", 100}};
    for (const auto &c : cases) {
        const Bytes whole = read_file(folder / c.file);
        for (const size_t lost : {size_t(0), c.fewest, whole.size() / 3, whole.size() * 3 / 4}) {
            CAPTURE(std::string(c.file));
            CAPTURE(lost);
            write_file(folder / "x", Bytes(whole.begin(), whole.end() - ptrdiff_t(lost)));
            int32_t pages = 0;
            ZOVERR told = ImfGetPageCount((folder / "x").c_str(), &pages);
            for (int32_t i = 0; i < pages; ++i) {
                Image loaded;
                const ZOVERR code = load(folder / "x", loaded, i);
                told = told ? told : code;
            }
            CHECK(told == (lost ? ZOV_IMF_READ : ZOV_OK));
        }
    }
}

TEST_CASE("A few lost lines of a fax cut no letter in two, and lines that were told by lost ones are told as lost")
{
    const Folder folder;
    const std::string path = folder / "x";
    const Picture original = drawn(Kind::Print, 800, 400);
    const auto white_rows = [](const Picture &picture) {
        int white = 0;
        for (int y = 0; y < picture.height; ++y) {
            const auto row = picture.samples.begin() + ptrdiff_t(y) * picture.width;
            white += std::all_of(row, row + picture.width, [](uint8_t sample) { return sample == 255; });
        }
        return white;
    };
    for (const int format : {FF_TIFG31, FF_TIFG4}) {
        CAPTURE(format);
        REQUIRE(ImfSave(path.c_str(), format, image_of(original, 1).get(), 0) == ZOV_OK);
        Bytes bytes = read_file(path);
        std::fill_n(bytes.begin() + ptrdiff_t(bytes.size() / 2), 3, uint8_t(0));
        write_file(path, bytes);
        Image loaded;
        ZovSetError(ZOV_OK, 0, "");
        CHECK(load(path, loaded) == ZOV_OK);
        REQUIRE(loaded);
        const Picture picture = picture_of(loaded.get());
        int32_t told = 0;
        if (format != FF_TIFG4) {
            CHECK(white_rows(picture) <= white_rows(original));
        } else {
            CHECK(ZovGetLastError(&told, nullptr, 0) == ZOV_IMF_LINE);
            CHECK(told >= lost_rows(picture, original));
        }
    }
}

TEST_CASE("A fax whose lines are longer than its page is wide loses none of them")
{
    const Folder folder;
    const std::string path = folder / "x";
    constexpr int WIDTH = 800, NARROWER = WIDTH - 16;
    const Picture original = drawn(Kind::Print, WIDTH, 400);
    REQUIRE(ImfSave(path.c_str(), FF_TIFG31, image_of(original, 1).get(), 0) == ZOV_OK);
    Bytes bytes = read_file(path);
    const Bytes widthTag = {0x00, 0x01, 3, 0, 1, 0, 0, 0, WIDTH & 0xFF, WIDTH >> 8};
    const auto tag = std::search(bytes.begin(), bytes.end(), widthTag.begin(), widthTag.end());
    REQUIRE(tag != bytes.end());
    tag[8] = NARROWER & 0xFF;
    write_file(path, bytes);
    Image loaded;
    CHECK(load(path, loaded) == ZOV_OK);
    REQUIRE(loaded);
    const Picture picture = picture_of(loaded.get());
    REQUIRE(picture.width == NARROWER);
    int different = 0;
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < NARROWER; ++x)
            different += picture.at(x, y) != original.at(x, y);
    CHECK(different == 0);
}

TEST_CASE("A JPEG file that breaks off is told, one that only lacks its end marker is whole")
{
    const Folder folder;
    const std::string path = folder / "x";
    REQUIRE(ImfSave(path.c_str(), FF_JPG_GOOD, image_of(drawn(Kind::Print, 800, 400), 8).get(), 0) == ZOV_OK);
    const Bytes whole = read_file(path);
    for (const size_t lost : {size_t(2), whole.size() / 2}) {
        write_file(path, Bytes(whole.begin(), whole.end() - ptrdiff_t(lost)));
        Image loaded;
        CHECK(load(path, loaded) == (lost == 2 ? ZOV_OK : ZOV_IMF_READ));
        REQUIRE(loaded);
        CHECK((lost == 2 || picture_of(loaded.get()).at(799, 399) == 255)); // white, not the library's grey
    }
}

// Careful programs write it as a run of one.
TEST_CASE("A byte of 192 in a PCX file is a pixel")
{
    const Folder folder;
    const std::string path = folder / "x";
    const Picture picture = {4, 2, 1, {10, 192, 20, 30, 192, 10, 192, 40}};
    REQUIRE(ImfSave(path.c_str(), FF_PCX, image_of(picture, 8).get(), 0) == ZOV_OK);
    Bytes file = read_file(path);
    const Bytes run = {193, 192};
    for (auto at = file.begin(); (at = std::search(at, file.end(), run.begin(), run.end())) != file.end();)
        at = file.erase(at);
    write_file(path, file);
    Image image;
    CHECK(load(path, image) == ZOV_OK);
    REQUIRE(image);
    CHECK(difference(picture_of(image.get()), picture) == 0);
}

TEST_CASE("A broken PNG file tells what is wrong with it")
{
    const Folder folder;
    const std::string path = folder / "x";
    REQUIRE(ImfSave(path.c_str(), FF_PNG, image_of(drawn(Kind::Grey, 80, 40), 8).get(), 0) == ZOV_OK);
    const Bytes whole = read_file(path);
    const struct {
        size_t position;
        uint8_t byte;
        const char *text;
    } cases[] = {{0, 0, "Not a PNG file"},
                 {4, 10, "Not a PNG file"},
                 {8, 0x90, "Block length too large"},
                 {30, uint8_t(whole[30] ^ 1), "Invalid CRC"}};
    for (const auto &c : cases) {
        Bytes bytes = whole;
        bytes[c.position] = c.byte;
        write_file(path, bytes);
        Image loaded;
        char text[100] = "";
        CHECK(load(path, loaded) == ZOV_FILE_READ);
        CHECK(ZovGetLastError(nullptr, text, sizeof text) == ZOV_FILE_READ);
        CHECK(std::string(text) == c.text);
    }
}

TEST_CASE("Broken and hostile files end in a status")
{
    const Folder folder;
    const auto longEntry = [](uint16_t tag, uint16_t type, uint32_t count, uint32_t value) {
        Bytes entry(12);
        const uint32_t words[3] = {tag | uint32_t(type) << 16, count, value};
        std::copy_n(reinterpret_cast<const uint8_t *>(words), 12, entry.begin());
        return entry;
    };
    // One page of plain pixels; `next` is where the directory behind it should lie.
    const auto tiff = [&](uint32_t width, uint32_t height, uint32_t offset, uint32_t next, const Bytes &further = {}) {
        Bytes file = {'I', 'I', 42, 0, 8, 0, 0, 0, uint8_t(3 + further.size() / 12), 0};
        const Bytes link = {uint8_t(next), uint8_t(next >> 8), 0, 0};
        for (const Bytes &part : {longEntry(256, 4, 1, width), longEntry(257, 4, 1, height),
                                  longEntry(273, 4, 1, offset), further, link, Bytes(200)})
            file.insert(file.end(), part.begin(), part.end());
        return file;
    };
    Bytes fax = {'2', '8', '8', ' ', ' ', ' ', ' ', ' '};
    fax.resize(296);
    const struct {
        const char *what;
        Bytes file;
        ZOVERR code;
    } cases[] = {
        {"nothing", {}, ZOV_IMF_TYPE},
        {"five letters", {'G', 'I', 'F', '8', '9'}, ZOV_IMF_TYPE},
        {"no lines", {0, 0, 0, 0}, ZOV_IMF_FORMAT},
        {"a fax without size", fax, ZOV_IMF_FORMAT},
        {"a chain that bites its tail", tiff(16, 8, 60, 8), ZOV_OK},
        {"a chain that leaves the file", tiff(16, 8, 60, 60000), ZOV_OK},
        {"a page larger than memory", tiff(1000000, 1000000, 60, 0), ZOV_IMF_SIZE},
        {"a page larger than its file can be", tiff(40000, 400000, 60, 0), ZOV_IMF_READ},
        {"pixels behind the end", tiff(16, 8, 60000, 0), ZOV_IMF_READ},
        {"more strips than bytes", tiff(16, 8, 60, 0, longEntry(279, 4, 0xFFFFFFFF, 60)), ZOV_OK},
        {"more colours than bytes", tiff(16, 8, 60, 0, longEntry(320, 3, 0xFFFFFFFF, 60)), ZOV_OK},
        {"a coding of layered pages", tiff(16, 8, 60, 0, longEntry(259, 3, 1, 9)), ZOV_IMF_UNSUPPORTED},
        {"a page of layers", tiff(16, 8, 60, 0, longEntry(254, 4, 1, 16)), ZOV_IMF_UNSUPPORTED},
        {"a mask", tiff(16, 8, 60, 0, longEntry(254, 4, 1, 4)), ZOV_IMF_UNSUPPORTED},
    };
    for (const auto &c : cases) {
        CAPTURE(std::string(c.what));
        write_file(folder / "x", c.file);
        Image image;
        CHECK(load(folder / "x", image) == c.code);
        CHECK(bool(image) == (c.code == ZOV_OK));
    }
    Image image;
    CHECK(load(folder / "none", image) == ZOV_IMF_NO_FILE);

    // A JPEG stream of three colours in a page whose tags call them planes: its lines do not fit into those of a plane.
    REQUIRE(ImfSave((folder / "x").c_str(), FF_TIFJPG, image_of(drawn(Kind::Color, 64, 32), 24).get(), 0) == ZOV_OK);
    Bytes planes = read_file(folder / "x");
    const Bytes entry = longEntry(284, 3, 1, 2);
    constexpr ptrdiff_t FILL_ORDER = 10 + 6 * 12; // a tag that can be spared
    std::copy(entry.begin(), entry.end(), planes.begin() + FILL_ORDER);
    write_file(folder / "x", planes);
    CHECK(load(folder / "x", image) == ZOV_IMF_FORMAT);
}

TEST_CASE("Damage in a fax costs a few lines")
{
    const Folder folder;
    const Picture original = drawn(Kind::Print, 1728, 400);
    write_pnm(original, folder / "a.pgm");
    REQUIRE(folder.run("pgmtopbm -threshold a.pgm | pbm2g3 >x"));
    const Bytes whole = read_file(folder / "x");
    for (const size_t part : {2, 3, 5}) {
        Bytes bytes = whole;
        std::fill_n(bytes.begin() + ptrdiff_t(bytes.size() / part), 3, uint8_t(0x55));
        write_file(folder / "x", bytes);
        Image image;
        const ZOVERR code = load(folder / "x", image);
        CHECK((code == ZOV_OK || code == ZOV_IMF_LINE));
        REQUIRE(image);
        const Picture picture = picture_of(image.get());
        CHECK(std::abs(picture.height - original.height) <= 2);
        int white = 0;
        for (int y = 0; y < picture.height; ++y)
            white += std::all_of(&picture.samples[size_t(y) * 1728], &picture.samples[size_t(y) * 1728] + 1728,
                                 [](uint8_t sample) { return sample == 255; });
        int blank = 0;
        for (int y = 0; y < original.height; ++y)
            blank += std::all_of(&original.samples[size_t(y) * 1728], &original.samples[size_t(y) * 1728] + 1728,
                                 [](uint8_t sample) { return sample == 255; });
        CHECK(std::abs(white - blank) <= 4);
    }
}

TEST_CASE("Damage in a page of a mixed file costs its strip")
{
    const Folder folder;
    for (const Kind kind : {Kind::Print, Kind::Grey}) {
        const Picture original = drawn(kind, 801, 400);
        REQUIRE(ImfSave((folder / "plain").c_str(), FF_TIFNO, image_of(original, kind == Kind::Print ? 1 : 8).get(),
                        0) == ZOV_OK);
        REQUIRE(folder.run("tiffcp -c none plain first && tiffcp -c zip -r 40 plain second && tiffcp first second x"));
        Image image;
        CHECK(load(folder / "x", image, 1) == ZOV_OK);
        REQUIRE(image);
        CHECK(lost_rows(picture_of(image.get()), original) == 0);

        Bytes bytes = read_file(folder / "second");
        std::fill_n(bytes.begin() + ptrdiff_t(bytes.size() / 2), 9, uint8_t(0x55));
        write_file(folder / "x", bytes);
        CHECK(load(folder / "x", image) == ZOV_IMF_FORMAT);
        REQUIRE(image);
        const int lost = lost_rows(picture_of(image.get()), original);
        CHECK(lost > 0);
        CHECK(lost <= 40);
    }
}

TEST_CASE("Fax lines: bad ones in a row, the end of a page, pixels without coding")
{
    // Lines of 8 pixels in Group 3: white 3, black 5; and white 3, black 2, then a code that does not exist.
    const auto bits = [](std::string text) {
        Bytes bytes;
        text.resize((text.size() + 7) / 8 * 8, '0');
        for (size_t i = 0; i < text.size(); i += 8)
            bytes.push_back(uint8_t(std::stoi(text.substr(i, 8), nullptr, 2)));
        return bytes;
    };
    const std::string end = "000000000001",
                      good = end + "1000"
                                   "0011",
                      bad = end + "1000"
                                  "11"
                                  "000000001";
    Feed feed = {bits(good + bad + bad + good + bad + bad + bad + good)};
    CG3G4 group3;
    REQUIRE(group3.DecodeInit2(Feed::pull, &feed, 8, 0, 1, 0, 0, 2) == ZOV_OK);
    const struct {
        ZOVERR code;
        uint8_t line;
    } lines[] = {{ZOV_OK, 0x1F}, {ZOV_OK, 0x18}, {ZOV_OK, 0},       {ZOV_OK, 0x1F},
                 {ZOV_OK, 0x18}, {ZOV_OK, 0},    {ZOV_IMF_LINE, 0}, {ZOV_OK, 0x1F}};
    for (const auto &expected : lines) {
        uint8_t line = 0;
        CHECK(group3.DecodeBuffer(&line) == expected.code);
        CHECK(line == expected.line);
    }

    // Lines without ends, the same where ends stand all the same, and with one behind the last line.
    const std::string plain = "10000011";
    const struct {
        std::string data;
        int32_t endCloses;
        ZOVERR after;
    } pages[] = {{plain + plain, 0, ZOV_IMF_READ},
                 {good + good, 0, ZOV_IMF_READ},
                 {plain + plain + end, 1, ZOV_IMG_NOTHING_FOUND}};
    for (const auto &page : pages) {
        Feed bytes = {bits(page.data)};
        CG3G4 lines;
        REQUIRE(lines.DecodeInit2(Feed::pull, &bytes, 8, 0, 0, 0, page.endCloses, 2) == ZOV_OK);
        for (const ZOVERR code : {ZOV_OK, ZOV_OK, page.after}) {
            uint8_t line = 0x1F;
            CHECK(lines.DecodeBuffer(&line) == code);
            CHECK(line == 0x1F);
        }
    }

    // Into pixels as they are: 01 1 001, out again with white to come, and the rest of the line as above.
    Feed page = {bits("0000001111"
                      "01"
                      "1"
                      "001"
                      "00000010"
                      "1" +
                      end + end)};
    CG3G4 group4;
    REQUIRE(group4.DecodeInit(Feed::pull, &page, 8, 4, 0, 1, 0) == ZOV_OK);
    uint8_t line = 0;
    CHECK(group4.DecodeBuffer(&line) == ZOV_OK);
    CHECK(line == 0x64);
    CHECK(group4.DecodeBuffer(&line) == ZOV_IMG_NOTHING_FOUND);
}
