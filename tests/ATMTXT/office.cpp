// Office programs that work, and programs that do not: the answer of each, and that nothing of it stays behind.
#include "office.h"

#include <cstdlib>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <thread>
#include <unistd.h>

#include "fm.h"
#include "zovcore.h"

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

// All temporary files of the library go here meanwhile.
struct Folder {
    fs::path path = fs::temp_directory_path() / ("qvkit-office-" + std::to_string(getpid()));
    std::string before = std::getenv("TEMP") ? std::getenv("TEMP") : "";
    Folder()
    {
        fs::create_directories(path);
        setenv("TEMP", path.c_str(), 1);
    }
    ~Folder()
    {
        before.empty() ? unsetenv("TEMP") : setenv("TEMP", before.c_str(), 1);
        fs::remove_all(path);
    }
    auto files() const { return std::distance(fs::directory_iterator(path), fs::directory_iterator()); }
};

std::string contents(const fs::path &file)
{
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

OfficeProgram shell(const char *script, std::chrono::seconds time = 20s)
{
    const auto is_whole = [](const std::string &result) { return contents(result).starts_with("whole"); };
    return {"/bin/sh", "source", "result/document", {"-c", script}, is_whole, 3, time};
}

} // namespace

TEST_CASE("what office programs make is taken only when it is a document")
{
    const Folder folder;
    const std::string document = (folder.path / "document").string();
    const auto write = [](const Output &output) { output("the source", 100); };
    const auto stop = [](int32_t) { return 1; };
    OfficeProgram missing = shell("");
    missing.path = "/nowhere/office";
    const struct {
        const char *what;
        OfficeProgram program;
        CONV_PROGRESS progress;
        ZOVERR code;
    } cases[] = {{"missing", missing, nullptr, ZOV_TXT_ENTRIES},
                 {"writes nothing and says that all is well", shell("exit 0"), nullptr, ZOV_TXT_ENTRIES},
                 {"writes something else", shell("cp source result/document"), nullptr, ZOV_TXT_ENTRIES},
                 {"killed", shell("kill -9 $$"), nullptr, ZOV_TXT_ENTRIES},
                 {"hangs", shell("sleep 100 & sleep 100", 1s), nullptr, ZOV_TXT_ENTRIES},
                 {"stopped by the host", shell("sleep 100"), stop, ZOV_STOPPED},
                 {"works at its second start",
                  shell("test -e again || { touch again; exit 3; }; test \"$TMPDIR\" = \"$PWD\" &&"
                        "(printf 'whole '; cat source) > result/document"),
                  nullptr, ZOV_OK}};
    for (const auto &c : cases) {
        CAPTURE(c.what);
        fs::remove(document);
        const auto start = std::chrono::steady_clock::now();
        CHECK(write_with(c.program, document.c_str(), write, c.progress) == c.code);
        CHECK(std::chrono::steady_clock::now() - start < 60s);
        CHECK(folder.files() == (c.code == ZOV_OK));
    }
    CHECK(contents(document) == "whole the source");
}

TEST_CASE("a document that lacks its end is none")
{
    const Folder folder;
    const std::string file = (folder.path / "document").string();
    REQUIRE(FMInit() == FM_OK);
    std::string text(5000, 'x');
    text.replace(64, 4, std::string("\x88\x13\0\0", 4)); // its length
    const std::string sheet = std::string(5000, 'x') + std::string("\x0A\0\0\0", 4);
    const struct {
        OfficeProgram program;
        const char *stream;
        const std::string &whole;
    } cases[] = {{word_program(), "WordDocument", text}, {excel_program(ExcelFormat::EXCEL_97), "Workbook", sheet}};
    for (const auto &c : cases)
        for (const size_t bytes : {c.whole.size(), c.whole.size() - 1, size_t(4096), size_t(0)}) {
            CAPTURE(c.stream);
            CAPTURE(bytes);
            CFMStorage document((file + "|").c_str(), FM_CREATE | FM_READ_WRITE);
            CFMStream stream;
            uint32_t done = 0;
            CHECK(document.CreateStream(c.stream, FM_READ_WRITE, stream) == FM_OK);
            CHECK(stream.Write(c.whole.data(), uint32_t(bytes), done) == FM_OK);
            CHECK(stream.Close() == FM_OK);
            CHECK(document.Close() == FM_OK);
            CHECK(c.program.is_whole(file) == (bytes == c.whole.size()));
        }
    std::ofstream(file) << text;
    CHECK(!word_program().is_whole(file));
}

TEST_CASE("tables become spreadsheets whose numbers are numbers" *
          doctest::skip(access("/usr/bin/ssconvert", X_OK) != 0))
{
    const Folder folder;
    const std::string file = (folder.path / "table.xls").string();
    const auto cell = [](const char *text) {
        TextParagraph paragraph;
        paragraph.runs = {{{}, text}};
        return std::vector<TextParagraph>{paragraph};
    };
    Document document;
    document.pages.resize(1);
    document.pages[0].blocks.resize(1);
    document.pages[0].blocks[0].rows = {
        {{cell("1,234.50"), cell("007"), cell("-3"), cell("1,23"), cell("Žižek & \"ж\"")},
         {1000, 1000, 1000, 1000, 1000}}};
    for (const ExcelFormat format : {ExcelFormat::EXCEL_97, ExcelFormat::EXCEL_5}) {
        REQUIRE(write_with(excel_program(format, "ru_RU"), file.c_str(),
                           [&](const Output &output) { output(write_sheets(document), 100); }) == ZOV_OK);
        const std::string script = "/usr/bin/python3 -c 'import sys, xlrd; print([c.value for c in "
                                   "xlrd.open_workbook(sys.argv[1]).sheet_by_index(0).row(0)])' " +
                                   file + " > " + file + ".txt";
        REQUIRE(std::system(script.c_str()) == 0);
        const std::string last = format == ExcelFormat::EXCEL_97 ? "'Žižek & \"ж\"']\n" : "'?i?ek & \"ж\"']\n";
        CHECK(contents(file + ".txt").starts_with("[1234.5, '007', -3.0, '1,23', " + last));
    }
}
