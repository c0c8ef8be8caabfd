// Editing files of many pages, and saves that do not come to their end.

#include <atomic>
#include <doctest/doctest.h>
#include <fstream>
#include <iterator>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

#include "imf.h"
#include "pictures.h"
#include "zovfile.h"

namespace {

std::string bytes_of(const std::string &path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

int32_t pages_of(const std::string &path)
{
    int32_t count = -1;
    CHECK(ImfGetPageCount(path.c_str(), &count) == ZOV_OK);
    return count;
}

} // namespace

TEST_CASE("Pages stay what they are while a file is edited")
{
    const Folder folder;
    const struct {
        Kind kind;
        const char *make;
    } originals[] = {
        {Kind::Print, "pnmtotiff -none x.pbm >a.tif; tiffcp -r 9999 -c g3:2d a.tif 0.tif"},
        {Kind::Print, "pnmtotiff -none x.pbm >a.tif; tiffcp -r 9999 -c g3:1d:fill -f lsb2msb a.tif 1.tif"},
        {Kind::Print, "pnmtotiff -none -miniswhite x.pbm >a.tif; tiffcp -r 9999 -c g4 -B a.tif 2.tif"},
        {Kind::Grey, "pnmtotiff -none x.pnm >a.tif; tiffcp -r 9999 -c packbits a.tif 3.tif; tiffset -s 274 8 3.tif"},
        {Kind::Color, "ppmquant 99 x.pnm | pnmtotiff -none -indexbits=8 >a.tif; tiffcp -r 9999 -c none a.tif 4.tif"},
        {Kind::Color, "pnmtotiff -none x.pnm >a.tif; tiffcp -r 9999 -c none -B a.tif 5.tif"},
    };
    const std::string book = folder / "book.tif";
    int made = 0;
    for (const auto &original : originals) {
        write_pnm(drawn(original.kind, 700 + 31 * made, 200 + made), folder / "x.pnm");
        REQUIRE(folder.run("ppmtopgm x.pnm | pgmtopbm -threshold >x.pbm;" + std::string(original.make)));
        ++made;
    }
    const Image own = image_of(drawn(Kind::Print, 333, 222), 1);
    REQUIRE(ImfSave((folder / "6.tif").c_str(), FF_TIFG32, own.get(), 0) == ZOV_OK);
    const auto source = [&](int page) { return folder / (std::to_string(page) + ".tif"); };
    const auto holds = [&](const std::string &pages) { // the original of each page, in order
        CHECK(pages_of(book) == int32_t(pages.size()));
        for (size_t i = 0; i < pages.size(); ++i) {
            CAPTURE(pages);
            CAPTURE(i);
            // What is left are tags that only one file has; sizes and pixels are compared.
            CHECK(folder.run("tiffcp -c none book.tif," + std::to_string(i) + " now.tif && tiffcp -c none " + pages[i] +
                             ".tif was.tif && tiffcmp -t was.tif now.tif >differences;"
                             "! grep -v 'tag appears only in' differences"));
        }
    };

    for (int page = 0; page < 6; ++page)
        REQUIRE(ImfAppendPage(book.c_str(), FF_KEEP, source(page).c_str(), 0) == ZOV_OK);
    holds("012345");
    CHECK(ImfInsertPage(own.get(), FF_TIFG32, book.c_str(), 1) == ZOV_OK);
    holds("0612345");
    CHECK(ImfInsertPageCopy(book.c_str(), 0, book.c_str(), 6) == ZOV_OK); // of the file itself
    holds("50612345");
    CHECK(ImfDeletePage(book.c_str(), 1) == ZOV_OK);
    holds("5612345");
    CHECK(ImfUpdatePageCopy(book.c_str(), 6, source(0).c_str(), 0) == ZOV_OK);
    CHECK(ImfUpdatePage(own.get(), FF_TIFG32, book.c_str(), 0) == ZOV_OK);
    holds("6612340");
    const size_t before = bytes_of(book).size();
    CHECK(ImfPackFile(book.c_str()) == ZOV_OK);
    holds("6612340");
    CHECK(bytes_of(book).size() < before);

    // Refused pages leave the file as it was.
    const std::string kept = bytes_of(book);
    REQUIRE(folder.run("tiffcp -r 50 2.tif strips.tif; tiffcp -c lzw 2.tif lzw.tif; tiffcp -c zip 2.tif zip.tif;"
                       "tifftopnm 2.tif | pnmtopng >picture.png; tiffcp -c jpeg -r 9999 3.tif jpeg.tif"));
    const struct {
        const char *name;
        int32_t format;
        ZOVERR code;
    } refused[] = {
        {"strips.tif", FF_KEEP, ZOV_IMF_FORMAT},   {"lzw.tif", FF_KEEP, ZOV_IMF_UNSUPPORTED},
        {"zip.tif", FF_KEEP, ZOV_IMF_UNSUPPORTED}, {"picture.png", FF_KEEP, ZOV_IMF_UNSUPPORTED},
        {"2.tif", FF_TIFHU, ZOV_IMF_UNSUPPORTED},  {"jpeg.tif", FF_KEEP, ZOV_IMF_UNSUPPORTED}, // tables apart
        {"none.tif", FF_KEEP, ZOV_IMF_NO_FILE},
    };
    for (const auto &c : refused) {
        CAPTURE(std::string(c.name));
        CHECK(ImfAppendPage(book.c_str(), c.format, (folder / c.name).c_str(), 0) == c.code);
        CHECK(bytes_of(book) == kept);
    }
    CHECK(ImfDeletePage(book.c_str(), 7) == ZOV_IMF_FORMAT);
    for (const int32_t page : {-1, 7}) { // neither is there to be replaced
        CAPTURE(page);
        CHECK(ImfUpdatePage(own.get(), FF_TIFG32, book.c_str(), page) == ZOV_IMF_FORMAT);
        CHECK(ImfUpdatePageCopy(book.c_str(), page, source(0).c_str(), 0) == ZOV_IMF_FORMAT);
        CHECK(bytes_of(book) == kept);
    }

    // A page that claims more data than there is, copied within its file: the copy must not run after its own end.
    const std::string liar = folder / "liar.tif";
    REQUIRE(ImfSave(liar.c_str(), FF_TIFNO, image_of(drawn(Kind::Grey, 500, 400), 8).get(), 0) == ZOV_OK);
    std::fstream file(liar, std::ios::binary | std::ios::in | std::ios::out);
    file.seekp(138).write("\377\377\377\177", 4); // StripByteCounts
    file.close();
    CHECK(ImfInsertPageCopy(liar.c_str(), 0, liar.c_str(), 0) == ZOV_IMF_WRITE);
    CHECK(pages_of(liar) == 1);
    CHECK(std::filesystem::file_size(liar) < 500000);

    // A page that is followed by itself hides the next one, which packing must not throw away.
    const std::string ring = folder / "ring.tif";
    for (int page = 0; page < 2; ++page)
        REQUIRE(ImfSave(ring.c_str(), FF_TIFG4, own.get(), 1) == ZOV_OK);
    file.open(ring, std::ios::binary | std::ios::in | std::ios::out);
    file.seekp(178).write("\10\0\0\0", 4); // the first page's link
    file.close();
    const std::string both = bytes_of(ring);
    CHECK(ImfPackFile(ring.c_str()) == ZOV_IMF_READ);
    CHECK(bytes_of(ring) == both);
}

TEST_CASE("A page is copied within a file in memory")
{
    const char *const path = "*book";
    for (const int width : {100, 200})
        REQUIRE(ImfSave(path, FF_TIFG4, image_of(drawn(Kind::Print, width, 50), 1).get(), 1) == ZOV_OK);
    CHECK(ImfInsertPageCopy(path, 0, path, 1) == ZOV_OK);
    CHECK(pages_of(path) == 3);
    HIMG loaded = nullptr;
    CHECK(ImfLoadPage(path, 0, &loaded) == ZOV_OK);
    CHECK(picture_of(Image(loaded).get()) == drawn(Kind::Print, 200, 50));
    ZovRemove(path);
}

TEST_CASE("A DCX file without room for a further page keeps those that it has")
{
    const Folder folder;
    const std::string path = folder / "x";
    const Image image = image_of(drawn(Kind::Print, 300, 200), 1);
    REQUIRE(ImfSave(path.c_str(), FF_DCX, image.get(), 0) == ZOV_OK);
    const std::string page = bytes_of(path).substr(4100);
    for (const int32_t room : {0, 1}) { // entries behind the one that ends the table
        std::string table("\xB1\x68\xDE\x3A\x0C\0\0\0\0\0\0\0", 12);
        table[4] = char(table[4] + 4 * room);
        std::ofstream(path, std::ios::binary) << table << std::string(size_t(4 * room), '?') << page;
        CHECK(ImfSave(path.c_str(), FF_DCX, image.get(), 1) == (room ? ZOV_OK : ZOV_IMF_PAGE));
        CHECK(pages_of(path) == 1 + room);
    }
}

TEST_CASE("A save that fails or is stopped leaves the old file whole")
{
    const Folder folder;
    const Image small = image_of(drawn(Kind::Print, 300, 200), 1), grey = image_of(drawn(Kind::Grey, 300, 200), 8);
    static int calls;
    for (const int32_t format : {FF_TIFG4, FF_TIFNO, FF_DCX, FF_PNG, FF_BMP_NO, FF_PCX}) {
        CAPTURE(format);
        const std::string path = folder / "page";
        REQUIRE(ImfSave(path.c_str(), format, small.get(), 0) == ZOV_OK);
        const std::string before = bytes_of(path);
        int32_t appends = 0;
        ImfGetAppendMode(format, &appends);
        for (int32_t append = 0; append <= appends; ++append) {
            calls = 0;
            ImgSetCallback([](PROGRESSMONITOR *) -> ZOVERR { return ++calls == 4 ? ZOV_STOPPED : ZOV_OK; });
            CHECK(ImfSave(path.c_str(), format, small.get(), append) == ZOV_STOPPED);
            ImgSetCallback(nullptr);
            CHECK(pages_of(path) == 1);
            CHECK(bytes_of(path).substr(0, before.size()) == before);
        }
        if (appends) {
            CHECK(ImfSave(path.c_str(), format, small.get(), 1) == ZOV_OK);
            CHECK(pages_of(path) == 2);
        } else {
            CHECK(ImfSave(path.c_str(), format, small.get(), 1) == ZOV_IMF_EXISTS);
            CHECK(bytes_of(path) == before);
        }
    }
    // What the format does not take is refused before anything is written.
    const std::string path = folder / "page", before = bytes_of(path);
    ImfEL(0);
    CHECK(ImfSave(path.c_str(), FF_TIFLZW, grey.get(), 0) == ZOV_IMF_UNSUPPORTED);
    ImfEL(1);
    CHECK(ImfSave(path.c_str(), FF_TIFG4, grey.get(), 0) == ZOV_IMF_FORMAT);
    CHECK(ImfSave(path.c_str(), FF_AWD, grey.get(), 0) == ZOV_IMF_FORMAT);
    CHECK(ImfSave(path.c_str(), FF_TIFG4, nullptr, 0) == ZOV_PARAMETER);
    CHECK(ImfSave(path.c_str(), FF_PCX, image_of(drawn(Kind::Grey, 65535, 1), 8).get(), 0) == ZOV_IMF_SIZE);
    CHECK(ImfSave((folder / "none/page").c_str(), FF_TIFG4, small.get(), 0) == ZOV_IMF_NO_FILE);
    CHECK(bytes_of(path) == before);
}

TEST_CASE("Threads and processes that add pages to one file, whatever it is called, lose none")
{
    constexpr int THREADS = 4, PAGES = 10;
    const Folder folder;
    const Image page = image_of(drawn(Kind::Print, 300, 200), 1);
    const std::string names[] = {folder / "all.tif", folder / "./all.tif"};
    std::atomic<int> refused{0};
    const auto add = [&](const std::string &name) {
        for (int k = 0; k < PAGES; ++k)
            refused += (k % 2 ? ImfInsertPage(page.get(), FF_TIFG4, name.c_str(), 0)
                              : ImfSave(name.c_str(), FF_TIFG4, page.get(), 1)) != ZOV_OK;
    };
    const pid_t process = fork();
    if (process == 0) {
        add(names[0]);
        _exit(refused);
    }
    std::vector<std::thread> threads;
    for (int i = 0; i < THREADS; ++i)
        threads.emplace_back([&, i] { add(names[i % 2]); });
    for (std::thread &thread : threads)
        thread.join();
    int status = -1;
    waitpid(process, &status, 0);
    CHECK(status == 0);
    CHECK(refused == 0);
    CHECK(pages_of(names[0]) == (THREADS + 1) * PAGES);
}
