// The intermediate file: its records, and the converters that are called with it.
#include "ATMTXT/intermediate/intermediate_file.h"

#include <algorithm>
#include <cstdlib>
#include <doctest/doctest.h>
#include <regex>

#include "ATMTXT/intermediate/paper.h"
#include "chr.h"
#include "folder.h"
#include "host_page.h"
#include "icf_file.h"
#include "imf.h"
#include "output.h"

namespace {

namespace fs = std::filesystem;

// The output module with one format, whose converter lies in a folder of the test.
struct Output {
    Folder folder;
    const std::string result = folder / "result", document = folder / "document";

    Output()
    {
        setenv("QV_RECORDER", (folder / "cleanups").c_str(), 1);
        REQUIRE(ChrInit() == ZOV_OK); // finds the code sets that lie beside the library
        REQUIRE(AtmInit() == ZOV_OK);
        REQUIRE(TxtInit(nullptr) == ZOV_OK);
        HostPage page;
        REQUIRE(AtmSort(page.image) == ZOV_OK);
        REQUIRE(AtmConvert(page.image, result.c_str(), 0) == ZOV_OK);
    }
    ~Output()
    {
        TxtQuit();
        AtmQuit();
        ChrQuit();
    }

    void select(const Format &format)
    {
        const TextOutputLock output;
        const fs::path recorder = format.route == Direct ? QV_DIRECT_RECORDER : QV_RECORDER;
        fs::copy_file(recorder, folder.path / format.library, fs::copy_options::skip_existing);
        output->home = folder.path.string() + "/";
        output->formats = {format};
        output->selected = 0;
    }

    ZOVERR convert(uint16_t suspicious = 0)
    {
        TXTCONVERT request{result.c_str(), document.c_str(), suspicious};
        return TxtConvert(&request);
    }

    // What the converter got, without its own line.
    icf_file::File intermediate()
    {
        const std::string recorded = content_of(document);
        return icf_file::take_apart(recorded.substr(recorded.find('\n') + 1));
    }
};

Format word_processor(const std::string &name = "WordStar 7.0", const std::string &code = "0")
{
    return {name, "W4W04T.DLN", code, "WSD", 1, 0, ViaIcf, true, ""};
}

// A result file with one page: "<TAG 1 2>" is a record of numbers, other characters are letters.
std::string result_page(const std::string &zones, const std::string &image = "", int width = 2480, int height = 3508)
{
    const std::string size = std::to_string(width) + "\x1F" + std::to_string(height) + "\x1F";
    std::string page = "\x1B\x1DPDT6.0\x1F" + image + "\x1F" + "0\x1F" + image + "\x1F" +
                       "0\x1F"
                       "1\x1F"
                       "0\x1F"
                       "0\x1F"
                       "1\x1F"
                       "0\x1F"
                       "300\x1F" +
                       size +
                       "0\x1F"
                       "0\x1F"
                       "6000\x1F"
                       "9000\x1F"
                       "0\x1F"
                       "1\x1F"
                       "2\x1F\x1E";
    for (size_t i = 0; i < zones.size(); ++i) {
        if (zones[i] == '<') {
            std::string record = zones.substr(i + 1, zones.find('>', i) - i - 1);
            i += record.size() + 1;
            if (record.size() > 3)
                record.erase(3, 1) += '\x1F';
            std::replace(record.begin(), record.end(), ' ', '\x1F');
            page += "\x1B\x1D" + record + "\x1E";
        } else {
            LETTER letter{};
            ChrConvFromUnicode(uint8_t(zones[i]), &letter.code);
            page += '\x1C' + std::string(reinterpret_cast<const char *>(&letter), sizeof(letter));
        }
    }
    return page + "\x1B\x1D"
                  "EOP\x1E";
}

} // namespace

TEST_CASE("a page in the intermediate file")
{
    Output output;
    output.select(word_processor());
    REQUIRE(output.convert() == ZOV_TXT_PICTURE); // the page has no image file
    icf_file::File file = output.intermediate();
    CHECK(file.text == "{Once upon a time a/king had two boys/and they went to~/gether into woods where\n}"
                       "{nobody hears.\nThe king was sad, and/told it everybody.\n}"
                       "{[Name][1.50][][12.25]\n}");
    const std::pair<const char *, const char *> records[] = {
        {"DID", "3"},
        {"SFL", "0 0 66 60 15840 14400"}, // letter paper: 8 pages of 240 twips fewer for text
        {"PGW", "85 12240"},
        {"APO", "00 1 4 0 2 1 2352 1200 480 1392 0 0 0 0 0000 0 0  0"},
        {"CDS", "08 2 3 17 0 17 30 0 480 2400 0 2400 4320 0"},
        {"BRO", "2 0 0 1111 1111 0"},
        {"CRL", "2 0 0"}, // the page has none
        {"SPF", "0 0 12 0 200 Times New Roman"}};
    for (const auto &[tag, fields] : records)
        CHECK(file.record(tag) == std::string(fields));

    // The same with tabs in place of cells, on the host's paper, without frames.
    TxtSetoutputLevel(1);
    REQUIRE(output.convert() == ZOV_TXT_PICTURE);
    file = output.intermediate();
    CHECK(file.text.find('{') == file.text.npos);
    CHECK(file.text.ends_with("\tName\t1.50\n\t\t12.25\n"));
    CHECK(file.record("PGW") == "83 11905");

    // Paper that all pages fit on, lying as they do.
    OUTDOCUMENT parameters{};
    TxtGetoutputParameters(&parameters, nullptr, nullptr, nullptr);
    parameters.nPaperSize = icf::FITTING_PAPER;
    TxtSetoutputParameters(&parameters, nullptr, nullptr, nullptr);
    std::ofstream(output.result, std::ios::binary | std::ios::app) << result_page("", "", 2500, 4200);
    REQUIRE(output.convert() == ZOV_TXT_PICTURE);
    CHECK(output.intermediate().record("PGW") == "85 12240");
    CHECK(output.intermediate().record("SFL") == "0 0 84 78 20160 18720");
}

TEST_CASE("wide cells, cells of several lines, marks and old records")
{
    const struct {
        std::string zone, inCells, withTabs;
    } cases[] = {
        {"<APO 1 0 0 6000 900 0 0 6000 900 1><CEL 2 300 4000 2000>Head<NEC>x<NCR><CEL 3 300 2000 2000 "
         "2000>a<NEC>b<NEC>c"
         "<NCR><CEL 2 300 2000 4000>d<NEC>e<NCR>",
         "{[Head][][x][a][b][c][d][e][]\n}", "\tHead\tx\n\ta\tb\tc\n\td\te\n"},
        {"<APO 1 0 0 6000 900 0 0 6000 900 1><CEL 3 300 2000 2000 2000>a<NEC><BBT>b<HNL>c<EBT><HNL>d<NEC>e<HNL>f<NCR>",
         "{[a][b\nc\nd][e\nf]\n}", "\ta\tb\te\n\t\tc\tf\n\t\td\t\n"},
        {"<APO 0 0 0 6000 900 0 0 6000 900 1><BNP 0 1 0 0 0 1><NEW 7 8>w<BCL 12 255 0 0>or<ECL>d<FNL>", "{word\n}",
         "word\n"}};
    Output output;
    output.select(word_processor());
    for (const auto &c : cases) {
        std::ofstream(output.result, std::ios::binary) << result_page(c.zone);
        TxtSetoutputLevel(0);
        REQUIRE(output.convert() == ZOV_OK);
        CHECK(output.intermediate().text == c.inCells);
        TxtSetoutputLevel(1);
        REQUIRE(output.convert() == ZOV_OK);
        CHECK(output.intermediate().text == c.withTabs);
    }
    const icf_file::File last = output.intermediate();
    CHECK(last.record("BCL") == "12 255 0 0");
    CHECK(last.record("NLN") == "");
    CHECK(last.record("AFR") == "");

    for (const char *damaged : {"a", "<APO 0 0 0 9 9 0 0 9 9 1><SHL>", "<PDT>"}) {
        std::ofstream(output.result, std::ios::binary)
            << result_page(damaged).substr(0, damaged[1] ? std::string::npos : 90);
        CHECK(output.convert() == ZOV_TXT_RESULT_FILE);
    }
}

TEST_CASE("text stays below a table whose columns are whole, also without frames")
{
    Output output;
    std::ofstream(output.result, std::ios::binary) << result_page(
        "<APO 0 0 0 6000 300 0 0 6000 300 1><BNP 0 0 0 0 0 1><SFS 10>Invoice<HNL>Goods that you ordered in May:<HNL>"
        "<APO 1 0 400 6000 1000 0 400 6000 1000 2>"
        "<CEL 2 300 4000 2000><NTB 1 40 0>Tea<NEC><NTB 1 40 0>Price<NCR>"
        "<CEL 2 300 4000 2000><NTB 1 40 0>Milk<NEC><NTB 1 1900 1>2<NCR>"
        "<APO 0 0 1100 6000 1400 0 1100 6000 1400 3><BNP 0 0 0 0 0 1><SFS 10>Payment is due soon.<HNL>");
    REQUIRE(TxtSetTextformat("HTML Level 3") == ZOV_OK);
    for (const int32_t level : {1, 2}) {
        TxtSetoutputLevel(level);
        REQUIRE(output.convert() == ZOV_OK);
        const std::string page = content_of(output.document);
        CAPTURE(page);
        CHECK(page.find("colspan") == page.npos);
        CHECK(page.find("ordered") < page.find("Milk"));
        CHECK(page.find("Milk") < page.find("Payment"));
    }
}

TEST_CASE("pictures keep their pixels")
{
    // One row of a picture is a multiple of the longest run; 24 bits are written blue first.
    const struct {
        int depth, width;
        std::string start; // of its rows
    } cases[] = {{1, 100, "\x80"}, {8, 254, "\x10"}, {24, 100, "\x30\x20\x10"}};
    Output output;
    output.select(word_processor());
    for (const auto &c : cases) {
        HIMG image = nullptr;
        REQUIRE(ImgNew(c.width, 10, 300, 300, uint16_t(c.depth), &image) == ZOV_OK);
        void *bits = nullptr;
        REQUIRE(ImgLockBitmap(image, &bits) == ZOV_OK);
        std::memcpy(bits, c.depth == 1 ? "\x80" : "\x10\x20\x30", c.depth == 1 ? 1 : 3);
        ImgUnlockBitmap(image);
        const std::string name = output.folder / "page.png";
        REQUIRE(ImfSave(name.c_str(), FF_PNG, image, 0) == ZOV_OK);
        ImgFree(image);

        const int right = PixelsToTwips(c.width, 300) + 1;
        std::ofstream(output.result, std::ios::binary)
            << result_page("<APO 2 0 0 " + std::to_string(right) + " 48 0 0 480 48 1>", name, c.width, 10);
        REQUIRE(output.convert() == ZOV_OK);
        const icf_file::File file = output.intermediate();
        REQUIRE(file.pictures.size() == 1);
        CHECK(file.text == "{#}");
        CHECK(file.pictures[0].width == c.width);
        CHECK(file.pictures[0].height == 10);
        CHECK(file.pictures[0].depth == c.depth);
        CHECK(file.pictures[0].rows.starts_with(c.start));
    }
}

TEST_CASE("pictures come out of the intermediate file as they went in")
{
    Output output;
    const std::string image = output.folder / "page.png", ready = output.folder / "ready.icf";
    for (const uint16_t depth : {1, 8, 24}) {
        HIMG page = nullptr;
        REQUIRE(ImgNew(200, 100, 300, 300, depth, &page) == ZOV_OK);
        void *bits = nullptr;
        REQUIRE(ImgLockBitmap(page, &bits) == ZOV_OK);
        for (int i = 0; i < 2000; ++i)
            static_cast<uint8_t *>(bits)[i] = uint8_t(i * i);
        ImgUnlockBitmap(page);
        REQUIRE(ImfSave(image.c_str(), FF_PNG, page, 0) == ZOV_OK);
        ImgFree(page);
        std::ofstream(output.result, std::ios::binary)
            << result_page("<APO 2 0 0 960 480 0 0 960 480 1>", image, 200, 100);
        std::string pixels[2];
        for (const bool older : {false, true}) {
            REQUIRE(TxtSetTextformat(older ? "Rich Text Format for Windows" : "RTF Word 97") == ZOV_OK);
            REQUIRE(output.convert() == ZOV_OK);
            const std::string document = content_of(output.document);
            const size_t start = std::min(document.find('\n', document.find("blip")), document.size());
            pixels[older] = document.substr(start, document.find('}', start) - start);
        }
        CHECK(pixels[0].size() > 500);
        CHECK(pixels[0] == pixels[1]);
    }
    std::ofstream(ready, std::ios::binary) << "text\x1B\x1DPCT1F00\x1F\x1E";
    TXTCONVERT request{ready.c_str(), output.document.c_str(), 0};
    CHECK(ICFConvert(&request) == ZOV_TXT_PICTURE);
    CHECK(content_of(output.document).find("text") != std::string::npos);
}

TEST_CASE("converters are called with all that they need")
{
    Output output;
    output.select({"Text", "J3J01T.DLN", "0", "TXT", 0, 0, Direct, true, ""});
    REQUIRE(output.convert(0x7E) == ZOV_OK);
    CHECK(content_of(output.document) == std::to_string(fs::file_size(output.result)) + " 0 126 0 3 Arial 0 0");

    const struct {
        const char *name, *library, *code;
        int status;
    } cases[] = {{"WordStar 7.0", "W4W04T.DLN", "6", 2688 + 6},
                 {"WordStar 7.0", "W4W04T.DLN", "12", 0},
                 {"WordStar 7.0", "W4W04T.DLN", "5", 2688 + 5},
                 {"HTML Level 2", "W4W108T.DLN", "5", 0},
                 {"Form ASCII (Standard)", "J3J02T.DLN", "12", 2700}};
    for (const auto &c : cases) {
        CAPTURE(c.library);
        output.select({c.name, c.library, c.code, "DOC", 1, 0, ViaIcf, true, ""});
        std::ofstream(output.document) << "older";
        const ZOVERR status = output.convert();
        CHECK(status == (c.status ? ZOVERR(c.status) : ZOV_TXT_PICTURE));
        const std::string document = content_of(output.document);
        CHECK(document.substr(0, document.find('\n')) ==
              (c.status ? "older" : std::string(c.code) + " 0 0 one option"));
    }
    AtmQuit();
    CHECK(content_of(output.folder / "cleanups") == "cleaned up\ncleaned up\n"); // not of the library's own family
}

TEST_CASE("a host stops a conversion, and a ready intermediate file is used up")
{
    static uint32_t stopAt;
    static std::vector<std::pair<uint32_t, uint32_t>> reports;
    Output output;
    TxtQuit();
    REQUIRE(TxtInit([](PROGRESSMONITOR *progress) {
                reports.emplace_back(progress->process, progress->percent);
                return progress->process == stopAt ? ZOV_STOPPED : ZOV_OK;
            }) == ZOV_OK);
    output.select(word_processor("WordStar 7.0", "12"));
    CHECK(output.convert() == ZOV_TXT_PICTURE);
    CHECK(reports.front() == std::pair(7u, 0u));
    CHECK(reports[reports.size() - 3] == std::pair(7u, 100u));
    CHECK(reports[reports.size() - 2] == std::pair(9u, 77u));
    CHECK(reports.back() == std::pair(8u, 42u));
    std::ofstream(output.document) << "older";
    for (const uint32_t stage : {7u, 8u}) { // 12 is a warning, unless the host has stopped the converter
        stopAt = stage;
        CHECK(output.convert() == ZOV_STOPPED);
        CHECK(content_of(output.document) == "older");
    }
    stopAt = 0;

    const std::string ready = output.folder / "ready.icf";
    TXTCONVERT request{ready.c_str(), output.document.c_str(), 0};
    for (const char *code : {"0", "4"}) {
        output.select(word_processor("WordStar 7.0", code));
        std::ofstream(ready) << "text";
        CHECK(ICFConvert(&request) == (code[0] == '0' ? 0 : 2692));
        CHECK(content_of(output.document) == "0 0 0 one option\ntext");
        CHECK(!fs::exists(ready));
    }
}

TEST_CASE("text stands in the code set that converters can read")
{
    // The page's language, what the host has chosen, what the format needs, and a letter in the intermediate file.
    const struct {
        int language;
        const char *chosen, *needed;
        char16_t letter;
        const char *text;
    } cases[] = {{LANG_ENGLISH, "Windows ANSI", "", u'é', "\xE9"},
                 {LANG_ENGLISH, "Code Page 437", "", u'é', "\x82"},
                 {LANG_ENGLISH, "Unicode", "", u'é', "\xE9"}, // its bytes would make records
                 {LANG_ENGLISH, "Unicode", "EBCDIC", u'é', "\x51"},
                 {LANG_RUSSIAN, "Windows ANSI", "", u'Ж', "\xC6"}, // which nobody has to choose
                 {LANG_RUSSIAN, "Code Page 437", "", u'é', "\x82"}};
    Output output;
    for (const auto &c : cases) {
        LANG_ENA languages{}, english = {1};
        languages[c.language] = 1;
        ChrSetLanguages(languages);
        uint16_t code = 0;
        ChrConvFromUnicode(c.letter, &code);
        std::string page = result_page("<APO 0 0 0 9 9 0 0 9 9 1>e");
        page.replace(page.rfind('e'), 2, {char(code & 0xFF), char(code >> 8)});
        std::ofstream(output.result, std::ios::binary) << page;
        Format format = word_processor();
        format.codeSet = c.needed;
        output.select(format);
        REQUIRE(ChrSetExport(c.chosen) == ZOV_OK);
        REQUIRE(output.convert() == ZOV_OK);
        ChrSetLanguages(english);
        CHECK(output.intermediate().text == "{" + std::string(c.text) + "}");
        char after[64];
        ChrGetInfo(sizeof(after), after, 0, nullptr, nullptr);
        CHECK(std::string(after) == c.chosen);
    }

    // The page tells one of its languages, whatever the host has chosen since, and its words tell others.
    for (const auto &[ofPage, ofWord] : {std::pair{LANG_RUSSIAN, LANG_ENGLISH}, {LANG_ENGLISH, LANG_RUSSIAN}}) {
        uint16_t code = 0;
        ChrConvFromUnicode(u'Ж', &code);
        std::string page = result_page("<APO 0 0 0 9 9 0 0 9 9 1>e");
        const size_t letter = page.rfind('e') - offsetof(LETTER, code);
        page[letter + offsetof(LETTER, language)] = char(ofWord);
        page.replace(letter + offsetof(LETTER, code), 2, {char(code & 0xFF), char(code >> 8)});
        page.replace(page.find("9000\x1F") + 5, 1, std::to_string(ofPage));
        std::ofstream(output.result, std::ios::binary) << page;
        output.select(word_processor());
        REQUIRE(ChrSetExport("Windows ANSI") == ZOV_OK);
        REQUIRE(output.convert() == ZOV_OK);
        CHECK(output.intermediate().text == "{\xC6}");
    }
    LANG_ENA chosen{};
    ChrGetLanguages(chosen);
    CHECK(chosen[LANG_RUSSIAN] == 0);
}

TEST_CASE("the paper that a page was printed on")
{
    const struct {
        int width, height; // twips
        icf::Paper paper;
    } cases[] = {{11904, 16838, {false, 11905, 16837}}, // a scan that is a pixel too long
                 {16838, 11904, {true, 16837, 11905}},
                 {12240, 15840, {false, 12240, 15840}},
                 {12000, 20000, {false, 12240, 20160}},
                 {90000, 90000, {true, 16837, 11905}}};
    for (const auto &c : cases) {
        const icf::Paper paper = icf::find_paper(c.width, c.height);
        CHECK(paper.width == c.paper.width);
        CHECK(paper.height == c.paper.height);
        CHECK(paper.landscape == c.paper.landscape);
    }
}

// Without the head of an RTF file, which tells its fonts and paper, and without the lines around cells: the intermediate
// file does not tell them.
static std::string body(const std::string &document)
{
    const std::regex lines("\\\\clbrdr.\\\\brdrs\\\\brdrw10");
    return document.starts_with("{") ? std::regex_replace(document.substr(document.find("\\pard")), lines, "")
                                     : document;
}

TEST_CASE("older formats hold the same text as the new ones")
{
    Output output;
    auto document = [&](const char *format) {
        REQUIRE(TxtSetTextformat(format) == ZOV_OK);
        const ZOVERR status = output.convert();
        CHECK((status == ZOV_OK || status == ZOV_TXT_PICTURE));
        std::string text = content_of(output.document);
        std::erase(text, '\r');
        return text;
    };
    const std::pair<const char *, const char *> formats[] = {
        {"Text - Standard", "ASCII Standard for Windows"},
        {"Text - Plain", "ASCII Plain for DOS"},
        {"Text - Comma Delimited", "ASCII Comma Delimited for DOS"},
        {"HTML 3.2", "HTML Level 3"},
        {"RTF Word 97", "Rich Text Format for Windows"}};
    const OUTDOCUMENT asPage = [] {
        OUTDOCUMENT parameters{};
        TxtGetoutputParameters(&parameters, nullptr, nullptr, nullptr);
        parameters.TextInBoxes = 0;
        return parameters;
    }();
    for (const char *format : {"RTF Word 97", "Rich Text Format for Windows"}) {
        const std::string inPlaces = document(format); // the text's two columns beside each other
        CHECK(inPlaces.find("\\trowd\\trgaph0\\trleft0\\cellx") != inPlaces.npos);
    }
    OUTDOCUMENT flowing = asPage;
    TxtSetoutputParameters(&flowing, nullptr, nullptr, nullptr);
    for (const auto &[direct, older] : formats) {
        const std::string expected = document(direct), text = document(older);
        CHECK(body(text) == body(expected));
    }

    // Paper and margins that the host leaves to the word processor.
    auto with = [&](OUTDOCUMENT parameters) {
        TxtSetoutputParameters(&parameters, nullptr, nullptr, nullptr);
        return document("Rich Text Format for Windows");
    };
    const std::string usual = with(asPage);
    OUTDOCUMENT free = asPage;
    free.Margins = OUT_NONE;
    const std::string freeMargins = with(free);
    CHECK(freeMargins.find("\\margl1440\\margt1440\\margr1440\\margb1440") != std::string::npos);
    CHECK(body(freeMargins) == body(usual));
    free = asPage;
    free.PaperSize = OUT_NONE;
    const std::string freePaper = with(free);
    CHECK(freePaper.find("\\paperw11905\\paperh16837\\margl480\\margt907\\margr3745") != std::string::npos);
    CHECK(body(freePaper) == body(usual));
    with(asPage);

    const std::string ebcdic = document("EBCDIC");
    CHECK(ebcdic.starts_with("\xD6\x95\x83\x85\x40\xA4\x97\x96\x95")); // "Once upon"

    // Half a file is none, wherever it ends.
    output.select(word_processor());
    REQUIRE(output.convert() == ZOV_TXT_PICTURE);
    const std::string recorded = content_of(output.document), whole = recorded.substr(recorded.find('\n') + 1);
    TxtReset();
    REQUIRE(TxtSetTextformat("Rich Text Format for Windows") == ZOV_OK);
    const std::string half = output.folder / "half";
    TXTCONVERT request{half.c_str(), output.document.c_str(), 0};
    for (size_t length = 1; length < whole.size(); length += 37) {
        std::ofstream(half, std::ios::binary) << whole.substr(0, length);
        const ZOVERR status = ICFConvert(&request);
        CHECK((status == ZOV_OK || status == ZOV_TXT_RESULT_FILE));
    }

    // Older result files have line ends of a third kind.
    std::string older = content_of(output.result);
    for (size_t at = older.find("SNL"); at != older.npos; at = older.find("SNL"))
        older[at] = 'F';
    std::ofstream(output.result, std::ios::binary) << older;
    CHECK(document("Text - Standard").find("upon a time a king had") != std::string::npos);

    // Accented letters, and a cell that begins a hair beside its column.
    std::ofstream(output.result, std::ios::binary)
        << result_page("<APO 1 0 0 6000 900 0 0 6000 900 1><CEL 2 300 2000 4000>F\xFCrst<NEC>w\xE4hlte<NCR>"
                       "<CEL 2 300 2016 3984>d<NEC>\xE9t\xE9s<NCR>");
    CHECK(document("HTML Level 2").find("Fürst\twählte\nd\tétés\n") != std::string::npos);
    CHECK(document("HTML Level 3") == document("HTML 3.2"));

    // A letter that the code page lacks is kept where the format can, and reported where it cannot.
    std::string foreign = result_page("<APO 0 0 0 9 9 0 0 9 9 1>e");
    uint16_t letter = 0;
    ChrConvFromUnicode(u'Ж', &letter);
    foreign.replace(foreign.rfind('e'), 2, {char(letter & 0xFF), char(letter >> 8)});
    std::ofstream(output.result, std::ios::binary) << foreign;
    CHECK(document("HTML Level 3").find("Ж") != std::string::npos);
    int32_t lost = 0;
    CHECK(document("ASCII Standard for Windows").find("^") != std::string::npos);
    CHECK(ZovGetLastError(&lost, nullptr, 0) == ZOV_CHR_NO_EQUIVALENT);
    CHECK(lost == 1);
}
