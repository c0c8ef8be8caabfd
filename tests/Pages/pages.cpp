// Whole pages, from an image file to the text in the document.

#include <array>
#include <cmath>
#include <doctest/doctest.h>
#include <map>

#include "ImgProc/set_text.h"
#include "OCRMGR/typeset.h"
#include "check_page.h"

namespace {

const std::string Fonts = "/usr/share/fonts/", SERIF = Fonts + "opentype/urw-base35/NimbusRoman-Regular.otf",
                  Bold = Fonts + "opentype/urw-base35/NimbusRoman-Bold.otf",
                  SANS = Fonts + "truetype/dejavu/DejaVuSans.ttf";

const std::string STORY[] = {
    "The harbour master kept two books. In the first he wrote the names of the ships, the hour at which they passed "
    "the "
    "outer light and the state of the tide; in the second, which nobody else was allowed to open, he wrote what he "
    "thought of their captains.",
    "When the old man died in the winter of 1893 both books came to the town library. The first was bound in leather "
    "and "
    "put on a shelf beside the registers of the church. The second was read aloud, one page every Sunday, until the "
    "families of the captains asked the mayor to put an end to it.",
    "What is left of it today are forty pages, stained by water and almost without their ink. They tell of a brig that "
    "carried nothing but doors, of a cook who could foretell fog, and of a pilot who had never learned to swim and saw "
    "no reason why he should.",
    "Visitors may look at the pages on the first Monday of each month. They are kept in a drawer that opens only when "
    "it "
    "is lifted a little, and the librarian is glad to show how that is done."};

std::string join(std::initializer_list<std::string> parts)
{
    std::string text;
    for (const std::string &part : parts)
        text += part + "\n";
    return text;
}

void write(Sheet &sheet, const std::string &text) { sheet.write(std::u32string(text.begin(), text.end())); }

PixPtr to_pix(const Sheet &sheet)
{
    PixPtr pix(pixCreate(sheet.width(), sheet.height(), 1));
    pixSetResolution(pix.get(), sheet.resolution(), sheet.resolution());
    for (int y = 0; y < sheet.height(); ++y)
        for (int x = 0; x < sheet.width(); ++x)
            if (sheet.is_black(x, y))
                pixSetPixel(pix.get(), x, y, 1);
    return pix;
}

void paragraphs(Sheet &sheet, std::initializer_list<int> numbers)
{
    for (int number : numbers) {
        write(sheet, STORY[number]);
        sheet.newline(1.6);
    }
}

// Letter paper with one paragraph after the other.
Sheet letter(int resolution, std::initializer_list<int> numbers)
{
    Sheet sheet(resolution * 17 / 2, resolution * 11, resolution);
    sheet.margins(resolution, resolution * 15 / 2);
    sheet.move(resolution, resolution);
    sheet.font(SERIF, 12);
    paragraphs(sheet, numbers);
    return sheet;
}

// Columns of seven dots, the highest in the lowest bit.
const std::map<char, std::array<uint8_t, 5>> NEEDLE_FONT = {
    {'0', {0x3E, 0x41, 0x41, 0x41, 0x3E}}, {'1', {0x00, 0x42, 0x7F, 0x40, 0x00}}, {'2', {0x42, 0x61, 0x51, 0x49, 0x46}},
    {'4', {0x18, 0x14, 0x12, 0x7F, 0x10}}, {'5', {0x27, 0x45, 0x45, 0x45, 0x39}}, {'7', {0x01, 0x71, 0x09, 0x05, 0x03}},
    {'A', {0x7E, 0x11, 0x11, 0x11, 0x7E}}, {'C', {0x3E, 0x41, 0x41, 0x41, 0x22}}, {'E', {0x7F, 0x49, 0x49, 0x49, 0x41}},
    {'H', {0x7F, 0x08, 0x08, 0x08, 0x7F}}, {'L', {0x7F, 0x40, 0x40, 0x40, 0x40}}, {'N', {0x7F, 0x04, 0x08, 0x10, 0x7F}},
    {'P', {0x7F, 0x09, 0x09, 0x09, 0x06}}, {'R', {0x7F, 0x09, 0x19, 0x29, 0x46}}, {'S', {0x46, 0x49, 0x49, 0x49, 0x31}},
    {'T', {0x01, 0x01, 0x7F, 0x01, 0x01}}, {'U', {0x3F, 0x40, 0x40, 0x40, 0x3F}}};
const std::string NEEDLE_TEXT =
    "LATE PLANTS 1250\nCHAPTER 27 ENTRANCE\nTEN PLATES 475\nSUPPER AT THE CASTLE\nHUNTER 1472\n"
    "NURSE CHARLES\nPARENTS 2200\nTHE LAST CARPET 541\n";

void save(const PixPtr &page, const std::string &file) { pixWrite(file.c_str(), page.get(), IFF_TIFF_G4); }

// Dots that do not touch: 60 to the inch across, 72 down.
void needles(const std::string &file)
{
    Sheet sheet(2550, 3300, 300);
    int column = 0, line = 0;
    for (const char c : NEEDLE_TEXT) {
        if (c != ' ' && c != '\n')
            for (int x = 0; x < 5; ++x)
                for (int y = 0; y < 7; ++y)
                    if (NEEDLE_FONT.at(c)[size_t(x)] >> y & 1)
                        sheet.rule(300 + 5 * (6 * column + x), 300 + 50 * line + y * 25 / 6, 3, 3);
        ++column;
        if (c == '\n')
            column = 0, ++line;
    }
    save(to_pix(sheet), file);
}

void columns(const std::string &file)
{
    Sheet sheet(2550, 3300, 300);
    sheet.move(300, 400);
    sheet.margins(300, 2250);
    sheet.font(Bold, 28);
    write(sheet, "The Two Books of the Harbour");
    sheet.font(SERIF, 11);
    for (int column : {0, 1}) {
        sheet.margins(300 + column * 1025, 1225 + column * 1025);
        sheet.move(300 + column * 1025, 560);
        if (column == 0)
            paragraphs(sheet, {0, 1});
        else
            paragraphs(sheet, {2, 3});
    }
    save(to_pix(sheet), file);
}

const std::vector<std::vector<std::string>> Cells = {{"Ship", "Arrived", "Cargo", "Tons"},
                                                     {"Aurora", "March 4", "timber", "312"},
                                                     {"Good Hope", "March 9", "salt and wool", "148"},
                                                     {"Marianne", "-", "glass", "95"},
                                                     {"Northern Star", "May 2", "iron rails", "640"}};

const std::string HEADINGS[] = {"Ships and their captains", "Where the book is kept today"};

constexpr int TABLE_LEFT = 300, TABLE_TOP = 900, CELL_WIDTH = 480, CELL_HEIGHT = 90;

std::string table_text()
{
    std::string text = STORY[0];
    for (const auto &row : Cells)
        for (const std::string &cell : row)
            text += " " + cell;
    return text + " " + STORY[3];
}

// Between two paragraphs, with lines of that thickness.
PixPtr table_page(int thickness)
{
    Sheet sheet(2550, 3300, 300);
    sheet.move(300, 400);
    sheet.margins(300, 2250);
    sheet.font(SERIF, 12);
    paragraphs(sheet, {0});
    const int rows = int(Cells.size()), columns = int(Cells[0].size());
    for (int row = 0; row <= rows; ++row)
        sheet.rule(TABLE_LEFT, TABLE_TOP + row * CELL_HEIGHT, columns * CELL_WIDTH, thickness);
    for (int column = 0; column <= columns; ++column)
        sheet.rule(TABLE_LEFT + column * CELL_WIDTH, TABLE_TOP, thickness, rows * CELL_HEIGHT + thickness);
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            sheet.move(TABLE_LEFT + column * CELL_WIDTH + 30, TABLE_TOP + row * CELL_HEIGHT + 60);
            write(sheet, Cells[size_t(row)][size_t(column)]);
        }
    sheet.move(300, TABLE_TOP + rows * CELL_HEIGHT + 150);
    paragraphs(sheet, {3});
    return to_pix(sheet);
}

void table(const std::string &file) { save(table_page(4), file); }

// Double lines, and headings in white on black.
void heavy_table(const std::string &file)
{
    constexpr int THICKNESS = 12, LINE = 4;
    const PixPtr page = table_page(THICKNESS);
    const int width = int(Cells[0].size()) * CELL_WIDTH, height = int(Cells.size()) * CELL_HEIGHT;
    for (int x = TABLE_LEFT; x <= TABLE_LEFT + width; x += CELL_WIDTH)
        pixRasterop(page.get(), x + LINE, TABLE_TOP + LINE, LINE, height + LINE, PIX_CLR, nullptr, 0, 0);
    for (int y = TABLE_TOP; y <= TABLE_TOP + height; y += CELL_HEIGHT)
        pixRasterop(page.get(), TABLE_LEFT + LINE, y + LINE, width + LINE, LINE, PIX_CLR, nullptr, 0, 0);
    for (int x = TABLE_LEFT; x < TABLE_LEFT + width; x += CELL_WIDTH)
        pixRasterop(page.get(), x + THICKNESS, TABLE_TOP + THICKNESS, CELL_WIDTH - THICKNESS, CELL_HEIGHT - THICKNESS,
                    PIX_NOT(PIX_DST), nullptr, 0, 0);
    save(page, file);
}

constexpr int BAR_LEFT = 300, BAR_WIDTH = 1950, BAR_HEIGHT = 70;
constexpr int FIRST_BAR = 260, LAST_BAR = 1760, TABLE_WIDTH = 4 * CELL_WIDTH + 4;

// Headings and the head of a table as white print on black bars.
PixPtr bars_page()
{
    PixPtr page = table_page(4);
    pixRasterop(page.get(), TABLE_LEFT, TABLE_TOP, TABLE_WIDTH, CELL_HEIGHT, PIX_NOT(PIX_DST), nullptr, 0, 0);
    for (int bar : {0, 1}) {
        Sheet sheet(2550, BAR_HEIGHT, 300);
        sheet.font(Bold, 14);
        sheet.move(BAR_LEFT + 20, 50);
        write(sheet, HEADINGS[bar]);
        const PixPtr heading = to_pix(sheet);
        pixRasterop(heading.get(), BAR_LEFT, 0, BAR_WIDTH, BAR_HEIGHT, PIX_NOT(PIX_DST), nullptr, 0, 0);
        pixRasterop(page.get(), 0, bar ? LAST_BAR : FIRST_BAR, 2550, BAR_HEIGHT, PIX_SRC, heading.get(), 0, 0);
    }
    return page;
}

void dark_bars(const std::string &file) { save(bars_page(), file); }

// The bars are of a middle grey, and every other row of the table of a light one.
void tinted_bars(const std::string &file)
{
    const PixPtr page(pixConvert1To8(nullptr, bars_page().get(), 255, 0));
    const auto replace = [&](int top, int width, int height, uint32_t shade, uint32_t by) {
        for (int y = top; y < top + height; ++y)
            for (int x = BAR_LEFT; x < BAR_LEFT + width; ++x) {
                uint32_t now = 0;
                pixGetPixel(page.get(), x, y, &now);
                if (now == shade)
                    pixSetPixel(page.get(), x, y, by);
            }
    };
    replace(FIRST_BAR, BAR_WIDTH, BAR_HEIGHT, 0, 150);
    replace(LAST_BAR, BAR_WIDTH, BAR_HEIGHT, 0, 165);
    replace(TABLE_TOP, TABLE_WIDTH, CELL_HEIGHT, 0, 110);
    for (int row : {1, 3})
        replace(TABLE_TOP + row * CELL_HEIGHT, TABLE_WIDTH, CELL_HEIGHT, 255, 225);
    pixSetResolution(page.get(), 300, 300);
    pixWriteJpeg(file.c_str(), page.get(), 85, 0);
}

void picture(const std::string &file)
{
    Sheet sheet = letter(300, {0});
    sheet.move(300, 2300);
    paragraphs(sheet, {1});
    PixPtr page = to_pix(sheet);
    constexpr int PITCH = 6;
    for (int y = 900; y < 2100; ++y) // a photograph of hills, printed as dots of different sizes
        for (int x = 500; x < 2000; ++x) {
            const double dark = 0.5 + 0.3 * std::sin(x / 170.0) * std::cos(y / 230.0) + (y - 1500) / 4000.0;
            const double u = x % PITCH - PITCH / 2.0 + 0.5, v = y % PITCH - PITCH / 2.0 + 0.5;
            if (u * u + v * v < dark * PITCH * PITCH / 2)
                pixSetPixel(page.get(), x, y, 1);
        }
    save(page, file);
}

void skewed(const std::string &file)
{
    const PixPtr page = to_pix(letter(300, {0, 1, 2}));
    save(PixPtr(pixRotate(page.get(), 0.06f, L_ROTATE_SAMPLING, L_BRING_IN_WHITE, 0, 0)), file);
}

void grey(const std::string &file)
{
    const PixPtr page = to_pix(letter(200, {1, 2}));
    pixWriteJpeg(file.c_str(), scan(page.get(), 0.45).get(), 80, 0);
}

// Thin strokes are far lighter than others, and the tails of commas nearly gone.
void faint(const std::string &file)
{
    const PixPtr page = to_pix(letter(600, {1, 2})), thin(pixErodeBrick(nullptr, page.get(), 3, 2));
    const PixPtr small(pixScaleToGray3(thin.get())), soft(pixBlockconv(small.get(), 1, 1));
    pixSetResolution(soft.get(), 200, 200);
    pixWriteJpeg(file.c_str(), soft.get(), 70, 0);
}

// Light grey print, straight from a program.
void light(const std::string &file)
{
    const PixPtr page = to_pix(letter(600, {1, 2})), grey(pixScaleToGray2(page.get()));
    pixMultConstantGray(grey.get(), 0.2f);
    pixAddConstantGray(grey.get(), 204);
    pixSetResolution(grey.get(), 300, 300);
    pixWrite(file.c_str(), grey.get(), IFF_PNG);
}

// 96 dots to the inch, as on a screen, though the file does not tell.
void screen(const std::string &file)
{
    const PixPtr page = to_pix(letter(288, {0, 3}));
    const PixPtr small(pixScaleToGray3(page.get()));
    pixSetResolution(small.get(), 0, 0);
    pixWrite(file.c_str(), small.get(), IFF_PNG);
}

// Two columns down to the foot of the page, taken by a camera that stood below it and to the left.
void photograph(const std::string &file)
{
    Sheet sheet(2550, 3300, 300);
    sheet.font(SERIF, 11);
    for (int column : {0, 1}) {
        sheet.margins(300 + column * 1025, 1225 + column * 1025);
        sheet.move(300 + column * 1025, 300);
        paragraphs(sheet, {0, 1, 2, 3, 0, 1, 2});
    }
    const PixPtr page = to_pix(sheet), paper(pixConvert1To8(nullptr, page.get(), 230, 40));
    const float corners[][4] = {{0, 0, 400, 60}, {2550, 0, 2250, 300}, {0, 3300, 30, 3270}, {2550, 3300, 2520, 3000}};
    Pta *flat = ptaCreate(4), *seen = ptaCreate(4);
    for (const auto &corner : corners) {
        ptaAddPt(flat, corner[0], corner[1]);
        ptaAddPt(seen, corner[2], corner[3]);
    }
    const PixPtr photo(pixProjectivePta(paper.get(), seen, flat, L_BRING_IN_BLACK));
    ptaDestroy(&flat);
    ptaDestroy(&seen);
    pixSetResolution(photo.get(), 72, 72);
    pixWriteJpeg(file.c_str(), photo.get(), 85, 0);
}

// As fax machines send it: half as many lines as columns to the inch, three pages in one file.
void fax(const std::string &file)
{
    for (int number : {0, 1, 2}) {
        const PixPtr page = to_pix(letter(200, {number}));
        PixPtr flat(pixCreate(pixGetWidth(page.get()), pixGetHeight(page.get()) / 2, 1));
        for (int y = 0; y < pixGetHeight(flat.get()); ++y)
            pixRasterop(flat.get(), 0, y, pixGetWidth(page.get()), 1, PIX_SRC, page.get(), 0, 2 * y);
        pixSetResolution(flat.get(), 204, 98);
        pixWriteTiff(file.c_str(), flat.get(), IFF_TIFF_G4, number ? "a" : "w");
    }
}

const std::string LONG_COLUMN = join({STORY[0], STORY[1], STORY[2], STORY[3], STORY[0], STORY[1], STORY[2]});

const struct {
    const char *name, *file;
    void (*draw)(const std::string &file);
    std::string text;
    Agreement least;
} Pages[] = {
    {"a headline over two columns",
     "columns.tif",
     columns,
     join({"The Two Books of the Harbour", STORY[0], STORY[1], STORY[2], STORY[3]}),
     {0.99, 0.98}},
    {"a ruled table", "table.tif", table, table_text(), {0.99, 0.98}},
    {"a table with double lines and dark headings", "heavy.tif", heavy_table, table_text(), {0.99, 0.98}},
    {"headings in white on black",
     "bars.tif",
     dark_bars,
     HEADINGS[0] + "\n" + table_text() + "\n" + HEADINGS[1],
     {0.99, 0.98}},
    {"headings on tinted bars",
     "tints.jpg",
     tinted_bars,
     HEADINGS[0] + "\n" + table_text() + "\n" + HEADINGS[1],
     {0.99, 0.98}},
    {"a picture between paragraphs", "picture.tif", picture, join({STORY[0], STORY[1]}), {0.99, 0.98}},
    {"a page that lies aslant", "skewed.tif", skewed, join({STORY[0], STORY[1], STORY[2]}), {0.99, 0.98}},
    {"a grey scan with a shadow", "grey.jpg", grey, join({STORY[1], STORY[2]}), {0.98, 0.97}},
    {"a faint scan", "faint.jpg", faint, join({STORY[1], STORY[2]}), {0.99, 0.98}},
    {"light grey print", "light.png", light, join({STORY[1], STORY[2]}), {0.99, 0.98}},
    {"a page photographed from the side", "photo.jpg", photograph, LONG_COLUMN + LONG_COLUMN, {0.99, 0.98}},
    {"a picture of a screen", "screen.png", screen, join({STORY[0], STORY[3]}), {0.98, 0.92}},
    {"a page of a needle printer", "needles.tif", needles, NEEDLE_TEXT, {0.97, 0.95}},
    {"three pages of a fax", "fax.tif", fax, join({STORY[0], STORY[1], STORY[2]}), {0.97, 0.95}},
};

} // namespace

TEST_CASE("pages that the test sets come out as text")
{
    for (const auto &page : Pages) {
        CAPTURE(std::string(page.name));
        const Folder folder;
        page.draw(folder / page.file);
        check_page(folder / page.file, page.text, page.least);
    }
}

TEST_CASE("a scan that hardly shows its print comes out as text, and a receipt that was photographed on a desk")
{
    const std::string page = QV_TEST_DATA "/lighttext", receipt = QV_TEST_DATA "/receipt";
    check_page(page + ".jpg", contents(page + ".txt"), {0.88, 0.80});
    check_page(receipt + ".jpg", contents(receipt + ".txt"), {0.98, 0.98});
}

TEST_CASE("pages that lie on their side are read like others")
{
    const Folder folder;
    const struct {
        const char *name, *end;
        int quarters;
    } pages[] = {
        {"set/leaders", ".tif", 1}, // rows of dots run down the page
        {"set/leaders", ".tif", 3},
        {"lighttext", ".jpg", 1},      // what is left of pale print depends on how it lies
        {"set/news-three", ".tif", 3}, // small sheets, whose resolution is in doubt
    };
    for (const auto &page : pages) {
        CAPTURE(std::string(page.name));
        CAPTURE(page.quarters);
        const std::string print = QV_TEST_DATA + std::string("/") + page.name, file = folder / "page.png";
        const PixPtr upright(pixRead((print + page.end).c_str()));
        REQUIRE(upright);
        pixWrite(file.c_str(), PixPtr(pixRotateOrth(upright.get(), page.quarters)).get(), IFF_PNG);
        check_page(file, contents(print + ".txt"), {0.9, 0.8});
    }
}

TEST_CASE("a signature that reads as a word is no text")
{
    const Folder folder;
    const std::string document = folder / "page.txt";
    REQUIRE(recognize(QV_TEST_DATA "/signed.tif", document).status == 0);
    CHECK(contents(document).find("9.10 p.m.\n\nAma Boateng") != std::string::npos);
}

TEST_CASE("a scan becomes a PDF file with its text, which another program finds and which is read like the scan")
{
    const Folder folder;
    const std::string scan = folder / "scan.tif", pdf = folder / "scan.pdf", text = folder / "scan.txt";
    columns(scan);
    for (const std::string &document : {pdf, text})
        REQUIRE(recognize(scan, document).status == 0);
    REQUIRE(std::system(
                ("pdftotext -raw '" + pdf + "' '" + folder / "found.txt" + "' && qpdf --check '" + pdf + "' >/dev/null")
                    .c_str()) == 0);
    CHECK(words_of(contents(folder / "found.txt")) == words_of(contents(text)));
    REQUIRE(recognize(pdf, folder / "again.txt").status == 0);
    CHECK(contents(folder / "again.txt") == contents(text));
}

TEST_CASE("an empty page keeps its place in the document")
{
    const Folder folder;
    columns(folder / "text.tif");
    const std::string scan = folder / "scan.tif", pdf = folder / "scan.pdf";
    REQUIRE(std::system(("convert '" + folder / "text.tif" +
                         "' -density 300 -units PixelsPerInch \\( -size 2480x3508 "
                         "xc:white \\) '" +
                         folder / "text.tif" + "' -compress Group4 '" + scan + "'")
                            .c_str()) == 0);
    REQUIRE(recognize(scan, pdf).status == 0);
    CHECK(std::system(("pdfinfo '" + pdf + "' | grep -q 'Pages: *3$'").c_str()) == 0);
}

TEST_CASE("what cannot be done is said, and an older document stays")
{
    const Folder folder;
    fax(folder / "whole.tif");
    const std::string whole = contents(folder / "whole.tif");
    auto file = [&](const char *name, const std::string &bytes) {
        std::ofstream(folder / name, std::ios::binary) << bytes;
        return folder / name;
    };
    const std::string document = file("old.txt", "an older document");
    const struct {
        const char *name;
        std::string image, document, before, message;
    } cases[] = {
        {"no such image", folder / "none.tif", document, "", "No such file"},
        {"an empty image", file("empty.tif", ""), document, "", "is empty"},
        {"a text", file("letter.tif", "Dear Sir, the image follows by mail."), document, "",
         "cannot be read as an image"},
        {"the image itself", folder / "whole.tif", file("link.txt", ""),
         "ln -sf whole.tif '" + folder / "link.txt" + "'; ", "the image itself"},
        {"a full disk", folder / "whole.tif", document, "trap '' XFSZ; ulimit -f 0; ", ""},
        {"no such folder", folder / "whole.tif", folder / "none/new.txt", "", "cannot be written"},
        {"an unknown kind of document", folder / "whole.tif", folder / "new.docx", "", "new.docx"},
    };
    for (const auto &wrong : cases) {
        CAPTURE(std::string(wrong.name));
        const Outcome outcome = recognize(wrong.image, wrong.document, wrong.before);
        CAPTURE(outcome.messages);
        CHECK(outcome.status > 0);
        CHECK(outcome.messages != "");
        CHECK(outcome.messages.find(wrong.message) != std::string::npos);
        CHECK(contents(document) == "an older document");
    }
    CHECK(contents(folder / "whole.tif") == whole);
    const auto files = std::distance(std::filesystem::directory_iterator(folder / "."), {});
    CHECK(files == 5); // nothing half-written beside them
}

TEST_CASE("a damaged page does not cost the others")
{
    const Folder folder;
    fax(folder / "whole.tif");
    const std::string whole = contents(folder / "whole.tif"), document = folder / "half.TXT";
    std::ofstream(folder / "half.tif", std::ios::binary) << whole.substr(0, whole.size() / 2);
    const Outcome outcome = recognize(folder / "half.tif", document);
    CAPTURE(outcome.messages);
    CHECK(outcome.status == 1);
    CHECK(outcome.messages.find("Page 2") != std::string::npos);
    CHECK(outcome.messages.find("incomplete") != std::string::npos);
    CHECK(compare_texts(STORY[0], contents(document)).words >= 0.9);

    std::filesystem::remove(document); // nobody reads the messages to their end
    REQUIRE(std::system(("./recognize '" + folder / "half.tif" + "' '" + document + "' 2>&1 | true").c_str()) == 0);
    CHECK(compare_texts(STORY[0], contents(document)).words >= 0.9);
}

TEST_CASE("a long document, of which two processes read a half each, comes out as its pages do")
{
    const Folder folder;
    const std::string pages = folder / "pages.tif", whole = folder / "whole.tif";
    fax(pages);
    REQUIRE(recognize(pages, folder / "pages.txt").status == 0);
    std::string copies, expected;
    for (int i = 0; i < 5; ++i) {
        copies += " '" + pages + "'";
        expected += contents(folder / "pages.txt") + "\n";
    }
    REQUIRE(std::system(("tiffcp" + copies + " '" + whole + "'").c_str()) == 0);
    const Outcome outcome = recognize(whole, folder / "whole.txt");
    CHECK(outcome.status == 0);
    CHECK(outcome.messages == "");
    CHECK(words_of(contents(folder / "whole.txt")) == words_of(expected));
}

TEST_CASE("a program that is stopped or killed leaves nothing behind, and one that was told to ignore it goes on")
{
    const Folder folder;
    fax(folder / "whole.tif");
    const std::string document = folder / "new.txt", temporary = folder / "temporary";
    std::filesystem::create_directory(temporary);
    const struct {
        std::string signal, after, command; // seconds
    } cases[] = {{"INT", "0.1", ""}, {"INT", "0.2", ""}, {"KILL", "0.1", ""}, {"HUP", "0.1", "nohup "}};
    for (const auto &c : cases) { // in the foreground, or timeout sends the signal twice
        CAPTURE(c.signal);
        recognize(folder / "whole.tif", document,
                  "TEMP='" + temporary + "' timeout --foreground -s " + c.signal + " " + c.after + " " + c.command);
        if (c.signal == "KILL") // the next run takes it away
            recognize(folder / "whole.tif", document, "TEMP='" + temporary + "' ");
        CHECK(std::filesystem::is_empty(temporary));
        const bool isWritten = std::filesystem::exists(document);
        CHECK((isWritten || c.command.empty()));
        CHECK((!isWritten || compare_texts(STORY[0], contents(document)).words >= 0.9));
        CHECK(std::distance(std::filesystem::directory_iterator(folder / "."), {}) == 2 + isWritten);
        std::filesystem::remove(document);
    }
}
