// Pages of a host through the result file and into documents: what is in the file, threads, and failures.
#include <algorithm>
#include <csignal>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

#include "ATMTXT/format_table.h"
#include "folder.h"
#include "host_page.h"
#include "output.h"
#include "result_file.h"

namespace {

namespace fs = std::filesystem;

struct Modules {
    Modules()
    {
        REQUIRE(AtmInit() == ZOV_OK);
        REQUIRE(TxtInit(nullptr) == ZOV_OK);
        REQUIRE(TxtSetTextformat("Text - Standard") == ZOV_OK);
    }
    ~Modules()
    {
        TxtQuit();
        AtmQuit();
    }
};

void write(const std::string &file, const std::string &text) { std::ofstream(file, std::ios::binary) << text; }

std::string text_of(const std::vector<result_file::Paragraph> &paragraphs)
{
    std::string text;
    for (const auto &paragraph : paragraphs) {
        for (const auto &line : paragraph.lines) {
            for (const auto &letter : line.letters)
                text += std::string(letter.bytes[10] ? " " : "") + char(letter.bytes[12]) + (letter.divides ? "~" : "");
            text += '|';
        }
        text += '#';
    }
    return text;
}

// Files cannot grow beyond `bytes` while this lives: writes beyond it fail as on a full disk.
struct FullDisk {
    rlimit before{};
    explicit FullDisk(rlim_t bytes)
    {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &before);
        const rlimit limit{bytes, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk()
    {
        setrlimit(RLIMIT_FSIZE, &before);
        std::signal(SIGXFSZ, SIG_DFL);
    }
};

} // namespace

TEST_CASE("the result file holds the page, its layout and every byte of its letters")
{
    const Modules modules;
    const Folder folder;
    const HostPage host;
    REQUIRE(AtmSort(host.image) == ZOV_OK);
    REQUIRE(AtmConvert(host.image, (folder / "page").c_str(), 0) == ZOV_OK);

    const std::vector<result_file::Page> pages = result_file::take_apart(content_of(folder / "page"));
    REQUIRE(pages.size() == 1);
    const std::vector<std::string> &header = pages[0].header;
    CHECK(std::vector(header.begin() + 10, header.begin() + 13) == std::vector<std::string>{"300", "2400", "3300"});
    CHECK(header[19] == "2");

    const std::vector<result_file::Zone> &zones = pages[0].zones;
    REQUIRE(zones.size() == 4);
    const std::vector<int> kinds{zones[0].header[0], zones[1].header[0], zones[2].header[0], zones[3].header[0]};
    CHECK(kinds == std::vector<int>{0, 0, 1, 2});
    CHECK(std::vector(zones[3].header.begin() + 1, zones[3].header.begin() + 5) ==
          std::vector<int>{4800, 4704, 8160, 7200});
    CHECK(text_of(zones[0].paragraphs) ==
          "Once upon a time a|king had two boys|and they went to-~|gether into woods where|#");
    CHECK(text_of(zones[1].paragraphs) == "nobody hears.|#The king was sad, and|told it everybody.|#");
    CHECK(zones[1].paragraphs[1].layout[4] == 192); // the first line's indent: 40 pixels

    REQUIRE(zones[2].rows.size() == 2);
    std::string cells;
    for (const result_file::Row &row : zones[2].rows) {
        CHECK(row.height == 432);
        for (const result_file::Cell &cell : row.cells) {
            CHECK(cell.width == 1920);
            cells += text_of(cell.paragraphs) + "/";
        }
    }
    CHECK(cells == "Name|#/1.50|#//12.25|#/");

    // Every letter as the image has it, and but for the order's own fields as it was delivered.
    std::vector<result_file::Letter> written;
    auto collect = [&written](const std::vector<result_file::Paragraph> &paragraphs) {
        for (const auto &paragraph : paragraphs) {
            for (const auto &line : paragraph.lines)
                written.insert(written.end(), line.letters.begin(), line.letters.end());
        }
    };
    for (const result_file::Zone &zone : zones) {
        collect(zone.paragraphs);
        for (const result_file::Row &row : zone.rows) {
            for (const result_file::Cell &cell : row.cells)
                collect(cell.paragraphs);
        }
    }
    const std::vector<LETTER> letters = host.letters();
    REQUIRE(written.size() == host.typed.size());
    REQUIRE(letters.size() == written.size());
    for (size_t i = 0; i < written.size(); ++i) {
        LETTER letter;
        std::memcpy(&letter, written[i].bytes.data(), sizeof(letter));
        CHECK(std::memcmp(&letter, &letters[i], sizeof(letter)) == 0);
        LETTER typed = host.typed[size_t(letter.engine) - 1];
        typed.cell = letter.cell;
        typed.ends = letter.ends;
        typed.spaces = letter.spaces;
        typed.size = letter.size;
        typed.origin = (typed.origin & 0x07FFFFFF) | (letter.origin & ~0x07FFFFFFu);
        CHECK(std::memcmp(&letter, &typed, sizeof(letter)) == 0);
    }
}

TEST_CASE("cells stay in their row when the host moves a border for some of them only")
{
    const Modules modules;
    const Folder folder;
    for (const int by : {-50, -6, 6}) {
        const HostPage host;
        REQUIRE(AtmSort(host.image) == ZOV_OK);
        REQUIRE(TableSelectCell(host.image, HostPage::Table, 1) == ZOV_OK);
        REQUIRE(TableMoveBorder(host.image, HostPage::Table, 1, 4, 1070 + by) == ZOV_OK);
        REQUIRE(TableSortCells(host.image, HostPage::Table) == ZOV_OK);
        const std::string file = folder / std::to_string(by).c_str();
        REQUIRE(AtmConvert(host.image, file.c_str(), 0) == ZOV_OK);
        const std::vector<result_file::Row> rows = result_file::take_apart(content_of(file)).at(0).zones.at(2).rows;
        REQUIRE(rows.size() == 2);
        CHECK(text_of(rows[0].cells.at(1).paragraphs) == "1.50|#");
        CHECK(text_of(rows[1].cells.at(1).paragraphs) == "12.25|#");
    }
}

TEST_CASE("cells stay in their row beside one that the host lets reach down over several")
{
    const Modules modules;
    const Folder folder;
    const HostPage host;
    REQUIRE(AtmSort(host.image) == ZOV_OK);
    REQUIRE(TableDeleteTableInfo(host.image, HostPage::Table) == ZOV_OK);
    for (const RECT &place : {RECT{100, 980, 500, 1160},
                              {500, 980, 550, 1070},
                              {551, 980, 900, 1070}, // hosts count pixels in several ways
                              {500, 1070, 550, 1160},
                              {549, 1070, 900, 1160}}) {
        CELL_INFO cell{};
        cell.rect = place;
        cell.reference = -1;
        REQUIRE(TableInsertCell(host.image, HostPage::Table, &cell) == ZOV_OK);
    }
    REQUIRE(TableSortCells(host.image, HostPage::Table) == ZOV_OK);
    const std::string file = folder / "result";
    REQUIRE(AtmConvert(host.image, file.c_str(), 0) == ZOV_OK);
    const std::vector<result_file::Row> rows = result_file::take_apart(content_of(file)).at(0).zones.at(2).rows;
    REQUIRE(rows.size() == 2);
    CHECK(text_of(rows[0].cells.at(2).paragraphs) == "1.50|#");
    CHECK(text_of(rows[1].cells.at(2).paragraphs) == "12.25|#"); // the first is the tall one's place
}

TEST_CASE("a page without text and pages written one after the other")
{
    const Modules modules;
    const Folder folder;
    const std::string file = folder / "pages";
    const HostPage empty, full;
    ImgAttachText(empty.image, nullptr, 0);
    REQUIRE(AtmConvert(empty.image, file.c_str(), 0) == ZOV_OK);
    REQUIRE(AtmSort(full.image) == ZOV_OK);
    REQUIRE(AtmConvert(full.image, file.c_str(), 0) == ZOV_OK);
    const std::vector<result_file::Page> pages = result_file::take_apart(content_of(file));
    REQUIRE(pages.size() == 2);
    CHECK(pages[0].zones.size() == 4);
    CHECK(text_of(pages[0].zones[0].paragraphs) == "#");

    const HostPage reader;
    CHECK(AtmReadAtm(file.c_str(), 0, reader.image) == 1025);
    REQUIRE(AtmReadAtm(file.c_str(), 1, reader.image) == ZOV_OK);
    const std::vector<LETTER> read = reader.letters(), written = full.letters();
    REQUIRE(read.size() == written.size());
    CHECK(read[1].alt1 == written[1].alt1);
    CHECK(AtmReadAtm(file.c_str(), 2, reader.image) == 1025);
}

TEST_CASE("a page that is sorted again stays as it is")
{
    const Modules modules;
    const HostPage page;
    LETTER *letters = nullptr;
    int32_t count = 0;
    REQUIRE(ImgGetText(page.image, &letters, &count) == ZOV_OK);
    std::find_if(letters, letters + count, [](const LETTER &letter) { return letter.zone == HostPage::Table; })->ends |=
        LETTER_END_LINE; // two lines of its cell stand side by side
    REQUIRE(AtmSort(page.image) == ZOV_OK);
    const std::vector<LETTER> once = page.letters();
    REQUIRE(AtmSort(page.image) == ZOV_OK);
    const std::vector<LETTER> twice = page.letters();
    REQUIRE(twice.size() == once.size());
    CHECK(std::memcmp(once.data(), twice.data(), once.size() * sizeof(LETTER)) == 0);
}

TEST_CASE("one page is sorted while another is written")
{
    const Modules modules;
    const Folder folder;
    const HostPage sorted, written(400);
    REQUIRE(AtmSort(sorted.image) == ZOV_OK);
    REQUIRE(AtmSort(written.image) == ZOV_OK);
    REQUIRE(AtmConvert(written.image, (folder / "alone").c_str(), 0) == ZOV_OK);
    const std::vector<LETTER> expected = sorted.letters();
    const std::string alone = content_of(folder / "alone");

    constexpr int ROUNDS = 20;
    int equal = 0;
    std::thread writer([&] {
        for (int i = 0; i < ROUNDS; ++i)
            AtmConvert(written.image, (folder / "beside").c_str(), 0);
    });
    for (int i = 0; i < ROUNDS; ++i) {
        const HostPage page;
        AtmSort(page.image);
        const std::vector<LETTER> letters = page.letters();
        equal += letters.size() == expected.size() &&
                 std::memcmp(letters.data(), expected.data(), letters.size() * sizeof(LETTER)) == 0;
    }
    writer.join();
    CHECK(equal == ROUNDS);
    std::string all;
    for (int i = 0; i < ROUNDS; ++i)
        all += alone;
    CHECK(content_of(folder / "beside") == all);
}

TEST_CASE("what cannot be written ends in its status, and nothing is lost")
{
    const Modules modules;
    const Folder folder;
    const std::string file = folder / "result", document = folder / "document.txt";
    const HostPage page;
    REQUIRE(AtmSort(page.image) == ZOV_OK);
    REQUIRE(AtmConvert(page.image, file.c_str(), 0) == ZOV_OK);
    const std::string before = content_of(file);
    write(document, "older");
    TXTCONVERT request{file.c_str(), document.c_str(), 0};

    SUBCASE("a full disk")
    {
        {
            const FullDisk disk(before.size() + 100);
            CHECK(AtmConvert(page.image, file.c_str(), 0) == ZOV_FILE_WRITE);
        }
        {
            const FullDisk disk(50);
            CHECK(TxtConvert(&request) == ZOV_FILE_WRITE);
        }
        CHECK(content_of(document) == "older");
    }
    SUBCASE("a full device") { CHECK(AtmConvert(page.image, "/dev/full", 0) == ZOV_FILE_DISK_FULL); }
    SUBCASE("a document that is the result file")
    {
        fs::create_hard_link(file, folder / "same");
        for (const std::string &name : {file, folder / "same"}) {
            request.DocName = name.c_str();
            CHECK(TxtConvert(&request) == ZOV_TXT_UNAVAILABLE);
        }
        fs::remove(folder / "same");
    }
    SUBCASE("an older document that cannot be replaced")
    {
        fs::remove(document);
        fs::create_directory(document);
        CHECK(TxtConvert(&request) == ZOV_TXT_REPLACE);
        CHECK(fs::is_directory(document));
    }
    SUBCASE("a damaged result file")
    {
        const size_t lengths[] = {0, before.size() / 3, before.size() / 2, before.size() - 6, before.size() - 1};
        for (const size_t length : lengths) { // without its last 6 bytes only the page's end is missing
            CAPTURE(length);
            const std::string cut = before.substr(0, length);
            write(file, cut);
            CHECK(TxtConvert(&request) == ZOV_TXT_RESULT_FILE);
            CHECK(content_of(document) == "older");
            if (length) // behind half a page nobody would find the next one
                CHECK(AtmConvert(page.image, file.c_str(), 0) == ZOV_TXT_RESULT_FILE);
            CHECK(content_of(file) == cut);
        }
        write(file, before);
    }
    SUBCASE("a folder that does not exist")
    {
        const std::string nowhere = folder / "missing/document.txt";
        request.DocName = nowhere.c_str();
        CHECK(TxtConvert(&request) == ZOV_FILE_NOT_FOUND);
    }
    CHECK(content_of(file) == before);
    CHECK(folder.files() == 2);
    if (fs::is_regular_file(document)) {
        request.DocName = document.c_str();
        CHECK(TxtConvert(&request) == ZOV_OK);
        CHECK(content_of(document) ==
              "Once upon a time a king had two boys and they went together into woods where nobody hears.\n"
              "The king was sad, and told it everybody.\n\nName\t1.50\n\t12.25\n");
    }
}

TEST_CASE("a host may restart the module while a document is written")
{
    const Modules modules;
    const Folder folder;
    const std::string file = folder / "result", document = folder / "document.txt";
    const HostPage page;
    REQUIRE(AtmSort(page.image) == ZOV_OK);
    REQUIRE(AtmConvert(page.image, file.c_str(), 0) == ZOV_OK);
    TxtInit([](PROGRESSMONITOR *) {
        AtmQuit();
        TxtReset();
        return ZOV_OK;
    });
    TXTCONVERT request{file.c_str(), document.c_str(), 0};
    REQUIRE(TxtSetTextformat("Text - Standard") == ZOV_OK);
    CHECK(TxtConvert(&request) == ZOV_OK);
    CHECK(content_of(document).find("nobody hears.") != std::string::npos);
}

TEST_CASE("a host chooses what of the page's look is kept")
{
    const Modules modules;
    const Folder folder;
    const std::string file = folder / "result", document = folder / "document.html";
    const HostPage page;
    REQUIRE(AtmSort(page.image) == ZOV_OK);
    REQUIRE(AtmConvert(page.image, file.c_str(), 0) == ZOV_OK);
    TXTCONVERT request{file.c_str(), document.c_str(), 0};
    REQUIRE(TxtSetTextformat("HTML 4.0") == ZOV_OK);
    const auto hasStyles = [&](ZOVERR expected = ZOV_OK) {
        REQUIRE(TxtConvert(&request) == expected);
        return content_of(document).find("<em>") != std::string::npos;
    };
    CHECK(hasStyles(ZOV_TXT_PICTURE)); // the page was never in a file
    REQUIRE(TxtSetoutputLevel(2) == ZOV_OK);
    CHECK(!hasStyles());
    OUTCHARACTER characters{};
    REQUIRE(TxtGetoutputParameters(nullptr, nullptr, &characters, nullptr) == ZOV_OK);
    characters.RetainItalic = 1;
    REQUIRE(TxtSetoutputParameters(nullptr, nullptr, &characters, nullptr) == ZOV_OK);
    CHECK(hasStyles());
    for (const auto &[size, font] : {std::pair{0, "font: 10pt"}, {INT32_MAX, "font: 1638pt"}}) {
        characters = {};
        characters.nCharacterSize = size;
        REQUIRE(TxtSetoutputParameters(nullptr, nullptr, &characters, nullptr) == ZOV_OK);
        REQUIRE(TxtConvert(&request) == ZOV_OK);
        CHECK(content_of(document).find(font) != std::string::npos);
    }
    characters.OutPutFont = OUT_PREDEFINED;
    characters.FontNames[4] = "Georgia";
    REQUIRE(TxtSetoutputParameters(nullptr, nullptr, &characters, nullptr) == ZOV_OK);
    REQUIRE(TxtConvert(&request) == ZOV_OK);
    CHECK(content_of(document).find("pt 'Georgia', serif") != std::string::npos);
}

TEST_CASE("a folder without room for the list of converters still offers their formats")
{
    const Folder folder;
    fs::copy_file("J3J11T.DLN", folder / "J3J11T.DLN");
    const FullDisk disk(10);
    const std::vector<Format> formats = find_formats(folder.path.string() + "/");
    CHECK(std::count_if(formats.begin(), formats.end(), [](const Format &format) { return format.available; }) > 0);
    CHECK(folder.files() == 1); // no half list stays behind
}
