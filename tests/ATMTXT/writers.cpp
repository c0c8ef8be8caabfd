// Documents as other programs read them.
#include "writers.h"

#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <unistd.h>

#include "headings.h"
#include "imf.h"
#include "img.h"
#include "imgapi.h"
#include "output.h"
#include "pictures.h"
#include "program_output.h"
#include "words/placed_text.h"
#include "zovapi.h"

namespace {

namespace fs = std::filesystem;

struct TemporaryFile {
    std::string path;
    explicit TemporaryFile(const char *ending)
        : path(fs::temp_directory_path() / ("qvkit-writers-" + std::to_string(getpid()) + ending))
    {
    }
    ~TemporaryFile() { fs::remove(path); }
    std::string contents() const
    {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
};

TextParagraph paragraph(const std::string &text, TextStyle style = {}, int alignment = 0)
{
    TextParagraph paragraph;
    paragraph.alignment = alignment;
    paragraph.runs = {{style, text}};
    return paragraph;
}

Document page_with_table()
{
    enum { RIGHT = 1 };
    TextStyle bold, large, red;
    bold.bold = true;
    large.size = 20;
    red.color = 12;
    TextBlock text, table;
    text.paragraphs = {paragraph("Reading {easily}", large), paragraph("plain text, long enough to be the most"),
                       paragraph("naïve Žižek ж", bold), paragraph("12 May\nBoston", red, RIGHT)};
    table.rows = {{{{paragraph("Name")}, {paragraph("1,5")}, {paragraph("say \"no\"")}}, {2000, 1000, 1000}},
                  {{{paragraph("over two columns")}, {}}, {3010, 990}}};
    Document document;
    document.pages.resize(1);
    document.pages[0].blocks = {text, table};
    return document;
}

constexpr int WIDTH = 400, HEIGHT = 300;

// Red above, blue below.
void write_scan(const std::string &file, int32_t format)
{
    HIMG image = nullptr;
    REQUIRE(ImgNew(WIDTH, HEIGHT, 200, 200, 24, &image) == ZOV_OK);
    CImage &page = *CImage::CheckHandle(image);
    for (int y = 0; y < HEIGHT; ++y) {
        const BitmapLock lock(&page);
        for (int x = 0; x < WIDTH; ++x) {
            uint8_t *const pixel = page.GetLineAddress(y) + 3 * x;
            pixel[0] = y < HEIGHT / 2 ? 250 : 10;
            pixel[1] = 10;
            pixel[2] = y < HEIGHT / 2 ? 10 : 250;
        }
    }
    REQUIRE(ImfSave(file.c_str(), format, image, 0) == ZOV_OK);
    ImgFree(image);
}

// The result file of that page as it lies after a turn, with a picture in it, becomes a document.
void convert_turned(const std::string &scan, int32_t turn, const RECT &picture, const char *format,
                    const std::string &document)
{
    const TemporaryFile result(".result");
    HIMG image = nullptr;
    REQUIRE(ImfLoadPage(scan.c_str(), 0, &image) == ZOV_OK);
    ZovSetImgRotation(turn);
    REQUIRE(ImgPreprocess(image) == ZOV_OK);
    ImgSetDefault();
    ZONE zone{};
    zone.rect = picture;
    zone.type = 'g';
    REQUIRE(ZovInsertZone(image, &zone, 0) == ZOV_OK);
    AtmInit();
    REQUIRE(AtmConvert(image, result.path.c_str(), 0) == ZOV_OK);
    ImgFree(image);
    TxtInit(nullptr);
    REQUIRE(TxtSetTextformat(format) == ZOV_OK);
    TXTCONVERT request{result.path.c_str(), document.c_str(), 0};
    REQUIRE(TxtConvert(&request) == ZOV_OK);
    TxtQuit();
}

} // namespace

TEST_CASE("another program reads our RTF with its letters, styles and cells")
{
    const TemporaryFile file(".rtf");
    for (const RtfFor system : {RtfFor::WINDOWS, RtfFor::DOS}) {
        const Document document = page_with_table();
        REQUIRE(write_file(file.path.c_str(), [&](const Output &output) { write_rtf(document, system, output); }) ==
                ZOV_OK);
        const std::string html = output_of("unrtf --html " + file.path);
        for (const std::string part :
             {"Reading {easily}", "<b>na&iuml;ve &#381;i&#382;ek &#1078;</b>", "12 May<br>", "color=\"#ff0000\"",
              "align=\"right\"", "<td><font size=\"2\">Name</font></td>", "1,5</font></td>", "say &quot;no&quot;"}) {
            CAPTURE(part);
            CHECK(html.find(part) != std::string::npos);
        }
    }
}

TEST_CASE("paper, language and looks are as the host wants them")
{
    enum { A5 = 5, GERMAN = 19 };
    OUTDOCUMENT output{};
    output.PaperSize = output.Language = output.Margins = OUT_PREDEFINED;
    output.nPaperSize = A5;
    output.nOrientation = 1;
    output.nLanguage = GERMAN;
    output.nMargins[0] = output.nMargins[1] = output.nMargins[2] = output.nMargins[3] = 1000;
    OUTPARAGRAPH paragraphs{};
    paragraphs.ParagraphIndent = OUT_PREDEFINED;
    paragraphs.nFirstLineIndent = 300;
    OUTCHARACTER characters{};
    characters.OutPutFont = OUT_PREDEFINED;
    characters.FontNames[4] = "Georgia";
    characters.nCharacterSize = 14;
    Document document = page_with_table();
    apply_parameters(document, output, paragraphs, characters);
    std::string rtf;
    write_rtf(document, RtfFor::WINDOWS, [&rtf](std::string_view part, int) { rtf += part; });
    for (const std::string part : {"\\paperw11905\\paperh8390\\margl1000", "\\landscape", "\\deflang1031", " Georgia;",
                                   "\\fi300{\\fs28 plain text", "\\ql\\sa140\\fi300{\\fs28\\cf12 12 May"}) {
        CAPTURE(part);
        CHECK(rtf.find(part) != std::string::npos);
    }
    CHECK(rtf.find("\\b ") == std::string::npos);
    std::string html;
    write_html(document, HtmlLevel::HTML_4, [&html](std::string_view part, int) { html += part; });
    CHECK(html.find("\np { text-indent: 15pt; }\n") != std::string::npos);

    characters.FontNames[4] = "B\xFCro<"; // would make an electronic book unreadable
    apply_parameters(document, output, paragraphs, characters);
    html.clear();
    write_html(document, HtmlLevel::HTML_4, [&html](std::string_view part, int) { html += part; });
    CHECK(html.find(" 'B\uFFFDro', serif") != std::string::npos);
}

TEST_CASE("each format leads to a page number in its own way")
{
    Document document;
    document.pages.resize(1);
    document.pages[0].blocks.resize(1);
    document.pages[0].blocks[0].paragraphs = {paragraph(std::string("Ships") + LEADER + "17")};
    CHECK(write_text(document) == "Ships ..... 17\n");
    CHECK(write_delimited(document, ',') == "Ships,17\n");
    std::string rtf, html;
    write_rtf(document, RtfFor::WINDOWS, [&rtf](std::string_view part, int) { rtf += part; });
    CHECK(rtf.find("\\tqr\\tldot\\tx9025{\\fs20 Ships\\tab 17}") != std::string::npos);
    write_html(document, HtmlLevel::HTML_4, [&html](std::string_view part, int) { html += part; });
    CHECK(html.find(">Ships ..... 17<") != std::string::npos);

    std::vector<TextRun> &runs = document.pages[0].blocks[0].paragraphs[0].runs; // the number in another style
    runs = {runs[0], runs[0]};
    runs[0].text = std::string("Ships") + LEADER;
    runs[0].style.bold = true;
    runs[1].text = "17";
    html.clear();
    write_html(document, HtmlLevel::HTML_4, [&html](std::string_view part, int) { html += part; });
    CHECK(html.find("Ships .....</strong> 17<") != std::string::npos);
}

TEST_CASE("a word processor has room for the indents and the narrowest columns of a page")
{
    TextParagraph item = paragraph("a) Ships");
    item.runs = {{{}, "a) "}, {{}, "Ships"}};
    item.leftIndent = 600;
    item.firstIndent = -500;
    item.item = true;
    Document document;
    document.pages.resize(1);
    document.pages[0].blocks.resize(2);
    TextParagraph head;
    head.runs = {{{}, "Ships "}, {{}, "Harbour ", 2400}, {{}, "17", AT_RIGHT_MARGIN}};
    document.pages[0].blocks[0].paragraphs = {head, item};
    document.pages[0].blocks[1].rows = {{{{paragraph("Ships")}, {paragraph("17")}}, {2000, 150}}};
    std::string rtf;
    write_rtf(document, RtfFor::WINDOWS, [&rtf](std::string_view part, int) { rtf += part; });
    for (const std::string part : {"\\tx2400\\tqr\\tx9025{\\fs20 Ships\\tab Harbour\\tab 17}",
                                   "\\li600\\fi-500{\\fs20 a)\\tab Ships}", "\\cellx2000", "\\cellx2360"}) {
        CAPTURE(part);
        CHECK(rtf.find(part) != std::string::npos);
    }
}

TEST_CASE("tables that follow each other stay two")
{
    Document document = page_with_table();
    std::vector<TextBlock> &blocks = document.pages[0].blocks;
    blocks.push_back(blocks.back());
    std::string rtf;
    write_rtf(document, RtfFor::WINDOWS, [&rtf](std::string_view part, int) { rtf += part; });
    CHECK(rtf.find("\\row\n\\pard\\plain\\ql\\sl-20") != std::string::npos);
}

TEST_CASE("pages on one paper have the margins of the fullest")
{
    Document document;
    document.pages.resize(3);
    document.pages[0].margins = {4000, 6000, 4000, 5000}; // a title
    document.pages[1].margins = {1000, 1200, 1100, 1300};
    std::string rtf;
    write_rtf(document, RtfFor::WINDOWS, [&rtf](std::string_view part, int) { rtf += part; });
    CHECK(rtf.find("\\margl1000\\margt1200\\margr1100\\margb1300") != std::string::npos);
}

TEST_CASE("flowing text is set smaller when a few of its lines would go to another sheet")
{
    const struct {
        const char *what;
        size_t lines; // 60 fill a sheet
        bool sizeIsGiven;
        const char *size;
    } cases[] = {{"a full page", 58, false, "\\fs20 "},
                 {"a few more", 66, false, "\\fs17 "},
                 {"as the host wants it", 66, true, "\\fs20 "},
                 {"far too many to be read", 150, false, "\\fs20 "}};
    for (const auto &c : cases) {
        CAPTURE(c.what);
        Document document;
        document.sizeIsGiven = c.sizeIsGiven;
        document.pages.resize(1);
        document.pages[0].blocks.resize(1);
        document.pages[0].blocks[0].paragraphs.assign(c.lines, paragraph("a line"));
        std::string rtf;
        write_rtf(document, RtfFor::WINDOWS, [&rtf](std::string_view part, int) { rtf += part; });
        CHECK(rtf.find(c.size) != std::string::npos);
    }
}

TEST_CASE("an empty cell is no higher than the text of its table")
{
    std::string rtf;
    write_rtf(page_with_table(), RtfFor::WINDOWS, [&rtf](std::string_view part, int) { rtf += part; });
    CHECK(rtf.find("\\intbl\\ql\\fs20\\cell") != rtf.npos);
}

TEST_CASE("long paragraphs wrap in a spreadsheet, over as many columns as a sheet of paper has room for")
{
    Document document = page_with_table();
    std::string text;
    for (int i = 0; i < 40; ++i)
        text += "words of it ";
    document.pages[0].blocks[0].paragraphs = {paragraph("A title"), paragraph(text)};
    const std::string sheets = write_sheets(document);
    const size_t title = sheets.find("<Row><Cell ss:StyleID=\"s0\"><Data ss:Type=\"String\">A title"),
                 row = sheets.find("<Row ss:Height=\"78\"><Cell ss:StyleID=\"s1\" ss:MergeAcross=\"3\">");
    CHECK(title < row);
    CHECK(row != sheets.npos);
    CHECK(sheets.find("ss:WrapText=\"1\"") != sheets.npos);
}

TEST_CASE("amounts are numbers in a spreadsheet and look as on the page")
{
    const struct {
        const char *text, *value, *format;
    } cases[] = {{"(6,212)", "-6212", "#,##0;(#,##0)"},
                 {"12.50-", "-12.50", "0.00;0.00-"},
                 {"-\u00A31,200.00", "-1200.00", "&quot;\u00A3&quot;#,##0.00"},
                 {"48 \u20AC", "48", "0&quot; \u20AC&quot;"},
                 {"7.5%", "7.5e-2", "0.0%"},
                 {"(a)", nullptr, ""},
                 {"(-3)", nullptr, ""},
                 {"$", nullptr, ""},
                 {"%", nullptr, ""}};
    for (const auto &c : cases) {
        CAPTURE(c.text);
        Document document = page_with_table();
        document.pages[0].blocks[0].rows = {{{{paragraph(c.text)}}, {2000}, {}}};
        const std::string sheets = write_sheets(document);
        if (!c.value) {
            CHECK(sheets.find(std::string("\"String\">") + c.text) != sheets.npos);
            continue;
        }
        CHECK(sheets.find(std::string("\"Number\">") + c.value + "<") != sheets.npos);
        CHECK(sheets.find(std::string("ss:Format=\"") + c.format + "\"") != sheets.npos);
    }
}

TEST_CASE("web pages have the fonts of their text")
{
    TextStyle sans, typewriter;
    sans.font = 1;
    typewriter.font = 2;
    Document document;
    document.pages.resize(1);
    document.pages[0].blocks.resize(1);
    document.pages[0].blocks[0].paragraphs = {paragraph("most of the text", sans), paragraph("a name", typewriter)};
    std::string html;
    write_html(document, HtmlLevel::HTML_4, [&html](std::string_view part, int) { html += part; });
    CHECK(html.find("body { font: 10pt sans-serif;") != std::string::npos);
    CHECK(html.find("<p>most of the text</p>\n<p><span style=\"font-family: monospace\">a name</span></p>") !=
          std::string::npos);
}

TEST_CASE("headings that look alike have one level, on all pages")
{
    const std::string text = "The harbour office opens at nine, and whoever comes later has to wait in the rain.";
    Document document;
    const auto levels = [&](const std::vector<int> &sizes, bool bold) {
        document.pages.assign(sizes.size(), {});
        for (size_t i = 0; i < sizes.size(); ++i) {
            TextStyle style;
            style.size = sizes[i];
            style.bold = bold;
            document.pages[i].blocks.resize(1);
            document.pages[i].blocks[0].paragraphs = {paragraph("Opening hours", style), paragraph(text)};
        }
        const Headings headings(document);
        std::string result;
        for (const TextPage &page : document.pages)
            result += std::to_string(headings[page.blocks[0].paragraphs[0]].level);
        return result;
    };
    CHECK(levels({14, 13, 14, 15, 14}, false) == "22222"); // measured sizes scatter
    CHECK(levels({10, 11, 10}, true) == "333");            // only their weight tells
    CHECK(levels({10}, true) == "0");                      // one bold line may be anything
    CHECK(levels({10, 10}, false) == "00");
}

TEST_CASE("tables go to spreadsheets with all cells in their columns")
{
    const std::string before = "plain text, long enough to be the most";
    CHECK(write_delimited(page_with_table(), ',') == "Reading {easily}\n\"" + before +
                                                         "\"\nnaïve Žižek ж\n12 May\nBoston\n"
                                                         "Name,\"1,5\",\"say \"\"no\"\"\"\nover two columns,,\n");
    CHECK(write_delimited(page_with_table(), '\t', true)
              .ends_with("\"Name\"\t1,5\t\"say \"\"no\"\"\"\n"
                         "\"over two columns\"\t\"\"\t\"\"\n"));
}

TEST_CASE("a page's picture lies in the document, upright and in its colours")
{
    const TemporaryFile scan(".tif"), document(".html"), picture(".jpg");
    write_scan(scan.path, FF_TIFNO);
    // Left of the turned page's middle is what was below.
    convert_turned(scan.path, IMG_ROTATE_RIGHT, {100, 50, 200, 250}, "HTML 4.0", document.path);
    const std::string decode =
        "sed -n 's/.*data:image.jpeg;base64,\\([^\"]*\\).*/\\1/p' " + document.path + " | base64 -d > " + picture.path;
    output_of(decode);
    HIMG image = nullptr;
    REQUIRE(ImfLoadPage(picture.path.c_str(), 0, &image) == ZOV_OK);
    CImage &cut = *CImage::CheckHandle(image);
    CHECK(cut.Width() == 100);
    CHECK(cut.Height() == 200);
    {
        const BitmapLock lock(&cut);
        const uint8_t *const line = cut.GetLineAddress(100);
        const auto isLike = [&](int x, int first, int last) {
            return std::abs(line[3 * x] - first) < 40 && std::abs(line[3 * x + 2] - last) < 40;
        };
        CHECK(isLike(10, 10, 250));
        CHECK(isLike(90, 250, 10));
    }
    ImgFree(image);
}

TEST_CASE("places in XML are those of the scan, though its page was turned to be read")
{
    const TemporaryFile scan(".tif"), document(".xml");
    write_scan(scan.path, FF_TIFNO);
    convert_turned(scan.path, IMG_ROTATE_RIGHT, {100, 50, 200, 240}, "XML", document.path);
    const std::string xml = document.contents();
    CAPTURE(xml);
    CHECK(xml.find("WIDTH=\"400\" HEIGHT=\"300\"") != xml.npos);
    CHECK(xml.find("HPOS=\"50\" VPOS=\"100\" WIDTH=\"190\" HEIGHT=\"100\"") != xml.npos);
}

TEST_CASE("a searchable document of a photograph that lay upside down is upright")
{
    const TemporaryFile scan(".jpg"), document(".pdf"), drawn("");
    write_scan(scan.path, FF_JPG_GOOD);
    convert_turned(scan.path, IMG_ROTATE_DOWN, {100, 50, 200, 250}, "Adobe PDF with image on text", document.path);
    output_of("pdftoppm -r 72 -singlefile " + document.path + " " + drawn.path);
    CHECK(output_of("convert " + drawn.path + ".ppm -crop 1x1+70+20 -format '%[fx:b>r]' info:") == "1");
    std::filesystem::remove(drawn.path + ".ppm");
}

TEST_CASE("a searchable document shows its scan in sixteen greys")
{
    const TemporaryFile scan(".png"), document(".pdf"), drawn("");
    output_of("convert -size 400x300 gradient: -depth 4 -define png:color-type=0 -define png:bit-depth=4 " + scan.path);
    convert_turned(scan.path, IMG_ROTATE_NO, {100, 50, 200, 250}, "Adobe PDF with image on text", document.path);
    output_of("pdftoppm -gray -r 72 -singlefile " + document.path + " " + drawn.path);
    CHECK(output_of("convert " + drawn.path + ".pgm -format '%[fx:p{50,5}>0.8&&p{50,h-5}<0.2]' info:") == "1");
    std::filesystem::remove(drawn.path + ".pgm");
}

TEST_CASE("a stamped scan keeps its pixels in a searchable document, and its stamp the colour")
{
    const TemporaryFile scan(".tif"), document(".pdf"), drawn("");
    output_of(
        "convert -size 403x600 xc: -seed 1 +noise Random -colorspace gray -threshold 50% -type TrueColor -fill red "
        "-draw 'rectangle 100,100 180,130' -units PixelsPerInch -density 200 -compress none " +
        scan.path);
    convert_turned(scan.path, IMG_ROTATE_NO, {100, 50, 200, 250}, "Adobe PDF with image on text", document.path);
    output_of("pdfimages -png " + document.path + " " + drawn.path);
    const auto shows = [&](const char *picture, const std::string &what) {
        return output_of("convert " + drawn.path + picture + " " + what + " info:");
    };
    CHECK(shows("-000.png", scan.path + " -compose difference -composite -crop 403x400+0+200 -format '%[fx:maxima]'") ==
          "0");
    CHECK(shows("-001.png", "-format '%wx%h %[fx:p{50,50}.r>0.9&&p{50,50}.g<0.1]'") == "128x64 1");
    for (const char *picture : {"-000.png", "-001.png", "-002.png"})
        CHECK(std::filesystem::remove(drawn.path + picture));
}

TEST_CASE("text looks like its page")
{
    PlacedPage page;
    const auto word = [&page](int x, int y, const std::u16string &text) {
        PlacedWord word;
        word.text = text;
        word.box = {x, y - 20, x + 10 * int(text.size()), y};
        word.baseline = y;
        page.words.push_back(word);
    };
    word(100, 100, u"left");
    word(145, 101, u"words");
    word(100, 130, u"below");
    word(400, 99, u"right");
    word(100, 190, u"after");
    word(400, 130, u"—");
    CHECK(place_text(page) == "left words                    right\n"
                              "below                         —\n\n"
                              "after\n");
}
