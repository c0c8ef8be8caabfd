// Documents for archives and for electronic books, as an XML program sees them.
#include <doctest/doctest.h>

#include "ATMTXT/page_writer.h"
#include "folder.h"
#include "imf.h"
#include "imgapi.h"
#include "output.h"
#include "program_output.h"
#include "typesetter.h"
#include "zovfile.h"

namespace {

const std::string SCAN = std::string(400, 'd') + "/scan.tif"; // also with a long path

// The values of a path within an XML file, which has to be well-formed.
std::string values(const std::string &file, const std::string &xpath)
{
    return output_of("xmllint --xpath \"" + xpath + "\" '" + file + "' 2>&1");
}

void convert(const std::string &result, const char *format, const std::string &document)
{
    REQUIRE(TxtInit(nullptr) == ZOV_OK);
    REQUIRE(TxtSetTextformat(format) == ZOV_OK);
    TXTCONVERT request{result.c_str(), document.c_str(), 0};
    CHECK(TxtConvert(&request) == ZOV_OK);
    TxtQuit();
}

// Of a file on the disk or in memory.
std::string library_reads(const std::string &file)
{
    uint32_t handle = 0, size = 0;
    REQUIRE(ZovOpen(file.c_str(), ZOV_READ, &handle) == ZOV_OK);
    std::string content(100000, ' ');
    CHECK(ZovRead(handle, content.data(), uint32_t(content.size()), &size) == ZOV_OK);
    ZovClose(handle);
    content.resize(size);
    return content;
}

void write_result(const std::string &file)
{
    Typesetter text;
    text.line(0, 100, 100, "Salt & <pepper> are divi-");
    text.line(0, 100, 150, "ded by Murray Gell-", 10, LETTER_STYLE_BOLD);
    text.line(0, 100, 200, "Mann");
    const std::vector<atm::Zone> zones = {zone({100, 100, 600, 240}, 0)};
    atm::Page page = text.page(zones);
    std::vector<LETTER> sorted = atm::sort_page(page);
    for (LETTER &letter : sorted) // as from a host that knows no languages
        letter.language = letter.language2 = 0;
    page = text.page(zones);
    page.letters = sorted.data();
    atm::lay_out_page(page);
    AtmPage header;
    header.file = SCAN;
    header.width = 2400;
    REQUIRE(atm::append_to_file(file.c_str(), atm::page_records(page, header)) == ZOV_OK);
}

} // namespace

TEST_CASE("archives get every word with its place")
{
    const Folder folder;
    const std::string result = folder / "result", document = folder / "page.xml";
    write_result(result);
    convert(result, "XML", document);
    const std::string word = "//*[local-name()='String']";
    CHECK(values(document, "count(" + word + ")") == "10\n");
    CHECK(values(document, "string(" + word + "[3]/@CONTENT)") == "<pepper>\n");
    CHECK(values(document, "concat(" + word + "[3]/@HPOS, ' ', " + word + "[3]/@VPOS, ' ', " + word +
                               "[3]/@WIDTH, ' ', " + word + "[3]/@HEIGHT)") == "240 100 158 30\n");
    CHECK(values(document, "string(" + word + "[5]/@CONTENT)") == "divi\n");
    CHECK(values(document, "string(" + word + "[@SUBS_TYPE='HypPart2' and @STYLE='bold']/@SUBS_CONTENT)") ==
          "divided\n");
    CHECK(values(document, "string((" + word + ")[last()]/@SUBS_CONTENT)") == "Gell-Mann\n");
    CHECK(values(document, "string(//*[local-name()='fileName'])") == SCAN + "\n");
}

TEST_CASE("text beneath a scan is found in every script, and hardly makes its file larger")
{
    const Folder folder;
    const std::string result = folder / "result", document = folder / "page.pdf";
    AtmPage header;
    header.file = folder / "scan.tif";
    header.width = 2400;
    header.height = 3300;
    header.resolution = 300;
    HIMG scan = nullptr;
    REQUIRE(ImgNew(header.width, header.height, 300, 300, 1, &scan) == ZOV_OK);
    REQUIRE(ImfSave(header.file.c_str(), FF_TIFG4, scan, 0) == ZOV_OK);
    ImgFree(scan);

    Typesetter text;
    text.line(0, 100, 100, "To ...... ..... ....");
    const std::u16string characters = u"ToМоскваΑθήναŻółć";
    for (size_t i = 0; i < characters.size(); ++i)
        REQUIRE(ChrConvFromUnicode(characters[i], &text.letters[i].code) == ZOV_OK);
    atm::Page page = text.page({zone({100, 100, 600, 140}, 0)});
    atm::lay_out_page(page);
    REQUIRE(atm::append_to_file(result.c_str(), atm::page_records(page, header)) == ZOV_OK);
    convert(result, "Adobe PDF with image on text", document);
    const std::string found = output_of("pdftotext -bbox " + document + " -");
    for (const std::string word : {"xMin=\"24.000000\"", "To<", "Москва<", "Αθήνα<", "Żółć<"}) {
        CAPTURE(word);
        CHECK(found.find(word) != found.npos);
    }
    CHECK(content_of(document).size() < 7000);
}

TEST_CASE("the lines of a two-dimensional code stay lines, and all their letters are found")
{
    const Folder folder;
    const std::string result = folder / "result", document = folder / "document";
    constexpr int LEFT = 100, WIDTH = 3, HEIGHT = 200; // each letter is a strip of the code
    const std::string link = "https://example.com/invoices/2026/001100/DE8900110044?customer=55000077&sum=1000.00";
    Typesetter text;
    text.line(0, LEFT, 100, "BCD\n" + link + "\n\nMax Example");
    for (LETTER &letter : text.letters) {
        letter.left = uint16_t(LEFT + (letter.left - LEFT) / Typesetter::WIDTH * WIDTH);
        letter.width = WIDTH;
        letter.height = letter.baseline = HEIGHT;
    }
    atm::Page page = text.page({zone({90, 90, 310, 310}, 0)});
    atm::lay_out_page(page);
    AtmPage header;
    header.width = header.height = 400;
    header.resolution = 300;
    REQUIRE(atm::append_to_file(result.c_str(), atm::page_records(page, header)) == ZOV_OK);

    convert(result, "XML", document);
    CHECK(values(document, "count(//*[local-name()='TextLine'])") == "3\n");
    CHECK(values(document, "string(//*[local-name()='TextLine'][2]/*/@CONTENT)") == link + "\n");
    convert(result, "Adobe PDF", document);
    CHECK(output_of("pdftotext " + document + " -").find("\n" + link + "\n") != std::string::npos);
    convert(result, "Text - Formatted", document);
    CHECK(library_reads(document) == "BCD\n" + link + "\n\nMax Example\n");
}

TEST_CASE("a book is a package and a file with its text")
{
    const Folder folder;
    const std::string result = folder / "result", document = folder / "my book.opf";
    write_result(result);
    convert(result, "Open eBook 1.0", document);
    CHECK(values(document, "string(//item[@id=//itemref/@idref]/@href)") == "my%20book.opf.html\n");
    CHECK(values(document, "string(//*[local-name()='Title'])") == "Salt & <pepper> are divided by Murray Gell-Mann\n");
    CHECK(values(folder / "my book.opf.html", "string(//p)") == "Salt & <pepper> are divided by Murray Gell-Mann\n");
    CHECK(folder.files() == 3);

    convert(result, "Open eBook 1.0", "*my book.opf");
    const std::string text = library_reads("*my book.opf.html");
    CHECK(library_reads("*my book.opf") == content_of(document));
    CHECK(text == content_of(folder / "my book.opf.html"));
    convert(result, "Open eBook 1.0", "*my book.opf"); // once more in the same place
    CHECK(library_reads("*my book.opf.html") == text);
    ZovRemove("*my book.opf");
    ZovRemove("*my book.opf.html");
}

TEST_CASE("a page of text shows the lines and panels that its text stands on")
{
    const Folder folder;
    const std::string result = folder / "result", document = folder / "page.pdf", drawn = folder / "drawn";
    Typesetter text;
    text.line(0, 320, 330, "on a bar");
    atm::Page page = text.page({zone({320, 330, 480, 360}, 0)});
    page.shades = {{{300, 300, 1200, 400}, 0x202020}};
    page.rules = {{300, 600, 1200, 606}};
    atm::lay_out_page(page);
    AtmPage header;
    header.width = 2400;
    header.height = 3300;
    REQUIRE(atm::append_to_file(result.c_str(), atm::page_records(page, header)) == ZOV_OK);
    convert(result, "Adobe PDF", document);
    output_of("pdftoppm -r 300 -gray -singlefile " + document + " " + drawn);
    const auto shade = [&](const char *area, const char *share) {
        return std::stod(output_of("convert " + drawn + ".pgm -crop " + area + " -format '%[fx:" + share + "]' info:"));
    };
    CHECK(shade("800x4+350+601", "mean") < 0.1);
    CHECK(shade("300x80+800+310", "maxima") < 0.2);
    CHECK(shade("160x40+320+325", "maxima") > 0.9); // letters are white there
    CHECK(shade("800x80+350+450", "minima") > 0.9);
}
