// Lines, frames, dots and specks are no letters, and spoil none.
#include <algorithm>

#include "forms.h"

TEST_CASE("an underline neither joins letters nor spoils them")
{
    Sheet sheet(1600, 500, 200);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 12);
    sheet.write(U"Total amount due");
    const int width = sheet.letters.back().right - sheet.letters.front().left;
    sheet.rule(sheet.letters.front().left, sheet.letters.front().baseline + 1, width, 3);
    sheet.newline(2);
    sheet.write(U"without delay");
    const ReadPage page(sheet);
    CHECK(page.text() == "Total amount due without delay");
    for (const LETTER &letter : page.letters())
        CHECK(((letter.style & LETTER_STYLE_UNDERLINED) != 0) == (letter.top < sheet.letters.front().baseline));
}

TEST_CASE("a line below the end of a zone underlines its last words, the lower side of a frame does not")
{
    for (const bool framed : {false, true}) {
        CAPTURE(framed);
        Sheet sheet(1600, 300, 300);
        sheet.font(URW + "NimbusRoman-Bold.otf", 14);
        sheet.write(U"Tides and storms in March");
        const SetLetter first = sheet.letters.front(), last = sheet.letters.back();
        const RECT around = {first.left - 2, first.top - 20, last.right + 2, first.baseline + 10};
        if (framed)
            frame(sheet, around, 4);
        else
            sheet.rule(around.left, around.bottom - 4, around.right - around.left, 4);
        Page page(sheet);
        page.add_zone({around.left + 4, around.top + 4, around.right - 4, around.bottom - 4});
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == "Tides and storms in March");
        for (const LETTER &letter : page.letters())
            CHECK(((letter.style & LETTER_STYLE_UNDERLINED) != 0) == !framed);
    }
}

TEST_CASE("words that are struck out are read")
{
    for (const std::string &font : {DEJAVU + "DejaVuSans.ttf", URW + "NimbusRoman-Bold.otf"}) {
        CAPTURE(font);
        Sheet sheet(1600, 300, 300);
        sheet.font(font, 11);
        sheet.write(U"Call the plumber about the tap and pay 125.00");
        const SetLetter first = sheet.letters.front(), last = sheet.letters.back();
        sheet.rule(first.left - 2, first.baseline - 12, last.right - first.left + 4, 3);
        for (int x = first.left; x < last.right; x += 7) // its edges are frayed
            sheet.rule(x, first.baseline - 13, 3, 5);
        const ReadPage page(sheet);
        CHECK(page.text() == "Call the plumber about the tap and pay 125.00");
    }
}

TEST_CASE("an o that is struck out on a grey page is no e")
{
    Sheet sheet(1600, 300, 300);
    sheet.font(URW + "C059-Roman.otf", 8);
    sheet.write(U"most of the other doors were closed too");
    const SetLetter first = sheet.letters.front(), last = sheet.letters.back();
    sheet.rule(first.left - 2, first.baseline - 9, last.right - first.left + 4, 3);
    const ReadPage page(sheet, true);
    CHECK(page.text() == "most of the other doors were closed too");
}

TEST_CASE("a price that is struck out is read, also where the line crosses few strokes")
{
    Sheet sheet(1600, 300, 300);
    sheet.font(URW + "NimbusRoman-Regular.otf", 10);
    for (const auto &[old, now] : {std::pair{U"25.95", U" was 19.95"}, {U"20.95", U" was 14.95"}}) {
        const size_t from = sheet.letters.size();
        sheet.write(old);
        const SetLetter first = sheet.letters[from], last = sheet.letters.back();
        sheet.rule(first.left - 2, first.baseline - 12, last.right - first.left + 4, 3);
        sheet.write(now);
        sheet.newline(1.5);
    }
    CHECK(ReadPage(sheet).text() == "25.95 was 19.95 20.95 was 14.95");
}

TEST_CASE("underscores on an underline are none of its spaces")
{
    const struct {
        std::string font;
        double points;
        int below; // the baseline
        const char32_t *text;
    } cases[] = {
        {URW + "NimbusRoman-Regular.otf", 10, 5, U"See s3d_push_vertex and the 16.1 notes"},
        {DEJAVU + "DejaVuSansMono.ttf", 8, 3, U"PRESOLVE_BOUNDS and NODE_RANGE for lp solve"},
        {URW + "P052-Roman.otf", 12, 3, U"All in usb_floppy or 11 more"},
    };
    for (const auto &c : cases) {
        CAPTURE(c.font);
        Sheet sheet(1600, 300, 300);
        sheet.font(c.font, c.points);
        sheet.write(c.text);
        const int left = sheet.letters.front().left;
        sheet.rule(left, sheet.letters.front().baseline + c.below, sheet.letters.back().right - left, 3);
        const ReadPage page(sheet);
        CHECK(page.text() == ascii(c.text));
    }
}

TEST_CASE("the frame of a link in the next line is no underscore")
{
    Sheet sheet(1600, 400, 300);
    sheet.font(URW + "NimbusRoman-Regular.otf", 11);
    const std::u32string text = U"It is due to the use of the older files";
    sheet.write(text);
    for (size_t i = 1; i < sheet.letters.size(); ++i)
        if (sheet.letters[i].startsWord) {
            const int left = sheet.letters[i - 1].right - 8, top = sheet.letters[i].baseline + 10;
            for (const int y : {top, top + 40})
                sheet.rule(left, y, 40, 3);
            for (const int x : {left, left + 37})
                sheet.rule(x, top, 3, 40);
        }
    const ReadPage page(sheet);
    CHECK(page.text().substr(0, text.size()) == ascii(text));
}

TEST_CASE("an underline that leaves out the tails of letters holds no underscores")
{
    Sheet sheet(1600, 300, 200);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 9);
    sheet.write(U"Getting up and running up");
    int left = sheet.letters.front().left;
    for (const SetLetter &letter : sheet.letters)
        if (const bool isLast = &letter == &sheet.letters.back();
            isLast || letter.unicode == U'g' || letter.unicode == U'p') {
            sheet.rule(left, letter.baseline + 2, letter.left - 2 - left, 2);
            left = letter.right + 2;
        }
    const ReadPage page(sheet, true);
    CHECK(page.text() == "Getting up and running up");
}

TEST_CASE("the dashed sides of a coupon are no letters, and colons below each other are some")
{
    Sheet sheet(1000, 700, 300);
    sheet.font(URW + "NimbusSans-Regular.otf", 10);
    for (int row = 0; row < 9; ++row) {
        sheet.move(150, 120 + 60 * row);
        sheet.write(U"Row : Seat");
    }
    for (int y = 60; y < 640; y += 14)
        for (int x : {110, 520})
            sheet.rule(x, y, 4, 9);
    const ReadPage page(sheet);
    CHECK(letters_read(page) == letters_set(sheet));
}

TEST_CASE("the dotted lines between the cells of a table are no letters")
{
    constexpr int DOT = 2, STEP = 6, ROW = 40; // pixels
    Sheet sheet(1000, 500, 200);
    sheet.font(URW + "NimbusSans-Regular.otf", 9);
    for (int row = 0; row < 9; ++row) {
        sheet.move(120, 80 + ROW * row);
        sheet.write(U"Jacky Springer, happy");
        sheet.move(520, 80 + ROW * row);
        sheet.write(U"(203) 569");
        for (int x = 100; x < 800; x += STEP)
            sheet.rule(x, 91 + ROW * row, DOT, DOT);
    }
    for (int y = 50; y < 91 + 8 * ROW; y += STEP)
        for (const int x : {100, 500, 800})
            sheet.rule(x, y, DOT, DOT);
    const ReadPage page(sheet, true);
    CHECK(letters_read(page) == letters_set(sheet));
}

TEST_CASE("commas below each other are no dotted line, however closely the rows stand")
{
    constexpr int ROW = 33; // pixels
    Sheet sheet(700, 600, 300);
    sheet.font(DEJAVU + "DejaVuSansMono.ttf", 8);
    for (int row = 0; row < 14; ++row) {
        sheet.move(120, 80 + ROW * row);
        sheet.write(row % 2 ? U"1,776.20" : U"2,312.22");
    }
    const ReadPage page(sheet, true);
    CHECK(letters_read(page) == letters_set(sheet));
}

TEST_CASE("tall thin brackets are no strokes of a frame")
{
    Sheet sheet(1600, 300, 300);
    sheet.font(URW + "NimbusRoman-Regular.otf", 8);
    sheet.write(U"beige toaster n. (obs.) An original computer");
    for (const SetLetter &letter : std::vector(sheet.letters))
        if (const bool opens = letter.unicode == U'('; opens || letter.unicode == U')') {
            const int top = letter.baseline - 26, x = opens ? letter.left + 3 : letter.left;
            sheet.rule(letter.left, letter.top, letter.right - letter.left, letter.bottom - letter.top, 0);
            sheet.rule(opens ? x : x + 4, top, 2, 36);
            sheet.rule(x, top, 6, 2);
            sheet.rule(x, top + 34, 6, 2);
        }
    const ReadPage page(sheet);
    CHECK(letters_read(page) == "beigetoastern.[obs.]Anoriginalcomputer");
}

TEST_CASE("the strokes of a broken frame are no letters")
{
    Sheet sheet(1600, 500, 300);
    sheet.font(URW + "NimbusRoman-Regular.otf", 8);
    for (const char32_t *line : {U"Please rush the cassette", U"Name", U"Address | City", U"immediate refund."}) {
        sheet.write(line);
        sheet.newline(1.5);
    }
    for (int y = 110; y < 400; y += 60)
        for (int x : {135, 700})
            sheet.rule(x, y, 5, 45);
    const ReadPage page(sheet);
    CHECK(page.text() == "Please rush the cassette Name Address | City immediate refund.");
}

TEST_CASE("short lines between the cells of a row are no letters, however close the words stand")
{
    Sheet sheet(1600, 300, 300);
    sheet.font(URW + "NimbusSans-Regular.otf", 10);
    int x = 100;
    for (const char32_t *word : {U"Date", U"Order", U"Contact", U"Due"}) {
        sheet.rule(x, 110, 5, 56);
        sheet.move(x + 12, 150);
        sheet.write(word);
        x += 330;
    }
    const ReadPage page(sheet);
    CHECK(page.text() == "Date Order Contact Due");
}

TEST_CASE("the sides of a box that run through a zone are no letters, and those of an l are one")
{
    for (const bool boxed : {true, false}) {
        Sheet sheet(900, 300, 300);
        sheet.font(URW + "NimbusSans-Regular.otf", 10);
        sheet.move(100, 150);
        sheet.write(U"Pack all");
        int right = 0, top = 300, bottom = 0;
        for (const SetLetter &letter : sheet.letters) {
            right = std::max(right, letter.right);
            top = std::min(top, letter.top);
            bottom = std::max(bottom, letter.bottom);
        }
        for (const int x : {60, right + 40})
            if (boxed)
                sheet.rule(x, 60, 5, 160);
        Page page(sheet);
        page.add_zone({50, top, right + 60, bottom});
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == "Pack all");
    }
}

TEST_CASE("the side of a cell and the frame around a word are no letters, and III is no frame")
{
    const struct {
        const char32_t *text;
        int above, below, beside; // from the text to the frame; -1: it has a left side only
    } cases[] = {{U"Warehouse", 14, 14, -1}, {U"12", 4, 4, 5}, {U"Files on tape?", 4, 6, 5}, {U"Part III", 0, 0, 0}};
    for (const auto &[text, above, below, beside] : cases) {
        Sheet sheet(900, 300, 300);
        sheet.font(URW + "NimbusRoman-Bold.otf", 10);
        sheet.move(100, 200);
        sheet.write(text);
        int top = 200, bottom = 200;
        for (const SetLetter &letter : sheet.letters) {
            top = std::min(top, letter.top - above);
            bottom = std::max(bottom, letter.bottom + below);
        }
        if (beside < 0)
            sheet.rule(sheet.letters.front().left - 8, top, 4, bottom - top);
        else if (beside > 0)
            frame(
                sheet,
                {sheet.letters.front().left - beside - 3, top - 3, sheet.letters.back().right + beside + 3, bottom + 3},
                3);
        sheet.move(100, 100);
        sheet.write(U"Some words above");
        const ReadPage page(sheet);
        CHECK(page.text() == "Some words above " + ascii(text));
    }
}

TEST_CASE("the lines of a table are no letters of the text that stands close to them")
{
    const std::vector<std::pair<const char32_t *, const char32_t *>> rows = {{U"Objective", U"To become a gardener"},
                                                                             {U"Training", U"2000-2003: Apprentice"},
                                                                             {U"Other", U"Driving licence"}};
    Sheet sheet(1500, 700, 300);
    sheet.font(URW + "NimbusSans-Regular.otf", 14);
    for (size_t i = 0; i <= rows.size(); ++i)
        sheet.rule(100, 100 + 90 * int(i), 1104, 4);
    for (const int x : {100, 500, 1200})
        sheet.rule(x, 100, 5, 274);
    for (size_t i = 0; i < rows.size(); ++i) {
        sheet.move(130, 160 + 90 * int(i));
        sheet.write(rows[i].first);
        sheet.move(510, 160 + 90 * int(i));
        sheet.write(rows[i].second);
    }
    Page page(sheet, true);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "Objective To become a gardener Training 2000-2003: Apprentice Other Driving licence");
}

TEST_CASE("a few numbers beside a piece of the table's lines are read")
{
    Sheet sheet(400, 700, 300);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 8);
    sheet.margins(60, 300);
    for (const char32_t *line : {U"No.", U"1", U"2", U"3", U"4"}) {
        sheet.write(line);
        sheet.newline(2.5);
    }
    sheet.rule(150, 200, 2, 230);
    sheet.rule(80, 430, 72, 2);
    const ReadPage page(sheet);
    CHECK(page.text() == "No. 1 2 3 4");
}

TEST_CASE("neither a dotted line to write on nor the fine dots below a link spoil the words above them")
{
    for (const int dot : {4, 2}) {
        CAPTURE(dot);
        Sheet sheet(1600, 500, 300);
        sheet.font(DEJAVU + "DejaVuSerif.ttf", 11);
        sheet.write(U"Physics Subject Headings");
        const int baseline = sheet.letters.front().baseline;
        for (int x = sheet.letters.front().left; x < sheet.letters.back().right; x += 5 * dot / 2)
            sheet.rule(x, baseline + 6, dot, dot);
        const ReadPage page(sheet);
        CHECK(page.text() == "Physics Subject Headings");
    }
}

TEST_CASE("specks are no letters")
{
    Sheet sheet(1600, 500, 200);
    sheet.font(DEJAVU + "DejaVuSerif.ttf", 11);
    sheet.write(U"The quick brown fox jumps over the lazy dog in 1642.");
    for (unsigned place = 1, i = 0; i < 4000; ++i) { // one pixel in two hundred
        place = place * 1664525 + 1013904223;
        sheet.rule(int(place >> 8) % sheet.width(), int(place >> 4) % sheet.height(), 1, 1);
    }
    const ReadPage page(sheet);
    CHECK(page.text() == "The quick brown fox jumps over the lazy dog in 1642.");
}

TEST_CASE("neither the paper's grain nor its frame is part of an amount")
{
    const std::vector<std::string> amounts = {"1225.99", "7117.99", "2573.27", "5272.57", "9575.52",
                                              "3391.99", "5871.55", "5777.09", "7152.10", "5751.71",
                                              "9940.08", "$760.54", "4141.02", "394.17"};
    Sheet sheet(1200, 1300, 300);
    unsigned grain = 1;
    for (int y = 0; y < sheet.height(); ++y)
        for (int x = 0; x < sheet.width(); ++x) {
            grain = grain * 1664525 + 1013904223;
            sheet.rule(x, y, 1, 1, uint8_t(9 + (grain >> 24) % 3));
        }
    sheet.font(URW + "P052-Roman.otf", 9);
    std::vector<RECT> frames;
    for (size_t i = 0; i < amounts.size(); ++i) {
        const int y = 60 + 85 * int(i);
        sheet.move(150, y);
        sheet.write({amounts[i].begin(), amounts[i].end()});
        frames.push_back({130, y - 40, 400, y + 16});
        for (const int edge : {frames[i].top, frames[i].bottom - 2})
            sheet.rule(130, edge, 270, 2);
        for (const int edge : {frames[i].left, frames[i].right - 2})
            sheet.rule(edge, frames[i].top, 2, 56);
    }
    Page page(sheet, true);
    for (const RECT &frame : frames)
        page.add_zone({frame.left - 8, frame.top - 8, frame.right + 8, frame.bottom + 8});
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    std::vector<std::string> read(amounts.size());
    for (const LETTER &letter : page.letters())
        read[letter.zone] += char(letter.code);
    CHECK(read == amounts);
}

TEST_CASE("the shade around a picture cuts no title above it")
{
    const ReadPage page(QV_TEST_DATA "/shaded_title.png");
    CHECK(page.text().starts_with("Why the moon has seas without water"));
}

TEST_CASE("noise is no text")
{
    Sheet sheet(1600, 500, 200);
    unsigned place = 1;
    for (int y = 0; y < sheet.height(); ++y) {
        for (int x = 0; x < sheet.width(); ++x) {
            place = place * 1664525 + 1013904223;
            if (place >> 24 < 25)
                sheet.rule(x, y, 1, 1);
        }
    }
    Page page(sheet);
    page.add_whole_page();
    CHECK(ZovRecognize(page, ".") == ZOV_OCR_NO_TEXT);
}

TEST_CASE("a line to write on that is set in underscores spoils no word beside it")
{
    Sheet sheet(1500, 300, 200);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 10);
    sheet.margins(100, 1450);
    for (const auto &[word, left] : {std::pair{U"Signature", 100}, {U"Date", 900}}) {
        sheet.move(left, 150);
        sheet.write(word);
        for (int dash = 0; dash < 20; ++dash)
            sheet.rule(left + 190 + 16 * dash, 153, 14, 3);
    }
    const ReadPage page(sheet, true);
    const std::string line(20, '_');
    CHECK(page.text() == "Signature " + line + " Date " + line);
}

TEST_CASE("the short bold dashes of empty cells stay")
{
    CHECK(ReadPage(QV_TEST_DATA "/bold_dashes.png").text() ==
          "Postage 2,50 % - Warehouse 1,24 % - Consulting 16,66 % 11 Maintenance 11,63 % 11 Water 8,31 % -");
}

TEST_CASE("fine dots between the cells of a coarse scan are no strokes")
{
    CHECK(ReadPage(QV_TEST_DATA "/dotted_cells.png").text() ==
          "Item No. Time Ratio Iron B.29 11:17 6:1 Tin A.24 6:14 4:7");
}
