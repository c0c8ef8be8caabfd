// Weight, slant and kind of the typeface, as letters tell them.
#include <algorithm>

#include "page.h"

TEST_CASE("bold words come out bold, and only they")
{
    struct {
        std::string regular, bold;
    } fonts[] = {{DEJAVU + "DejaVuSans.ttf", DEJAVU + "DejaVuSans-Bold.ttf"},
                 {URW + "NimbusRoman-Regular.otf", URW + "NimbusRoman-Bold.otf"},
                 {URW + "P052-Roman.otf", URW + "P052-Bold.otf"}};
    for (const auto &f : fonts) {
        CAPTURE(f.regular);
        Sheet sheet(2000, 1200, 300);
        sheet.font(f.bold, 16, true);
        sheet.write(U"Report on the state of things");
        sheet.newline(1.5);
        for (const char32_t *loud : {U"every member", U"no vote", U"it will", U"ten men", U"Mr. Harding"}) {
            sheet.font(f.regular, 10);
            sheet.write(U"The committee has met in the old town hall and decided that");
            sheet.font(f.bold, 10, true);
            sheet.write(loud);
            sheet.font(f.regular, 10);
            sheet.write(U"may receive a letter within a few days of the meeting.");
        }
        const ReadPage page(sheet);
        const std::vector<LETTER> letters = page.letters();
        int bold = 0, boldRight = 0, regular = 0, regularRight = 0;
        for (const Match &m : match(sheet, letters)) {
            const bool isBold = m.read && (m.read->style & LETTER_STYLE_BOLD);
            (m.set->bold ? bold : regular) += 1;
            (m.set->bold ? boldRight : regularRight) += isBold == m.set->bold;
        }
        CHECK(boldRight >= 0.95 * bold);
        CHECK(regularRight >= 0.98 * regular);
    }
}

TEST_CASE("a heading is bold as a whole, also where the stems of its N are thin")
{
    Sheet sheet(2000, 1000, 300);
    for (const char32_t *heading : {U"News for the summer", U"Nimbus Travel", U"No smoking"}) {
        sheet.font(URW + "P052-Bold.otf", 11, true);
        sheet.write(heading);
        sheet.newline();
        sheet.font(URW + "P052-Roman.otf", 11);
        sheet.write(U"The committee has met in the old town hall and decided that every member may receive a letter.");
        sheet.newline(1.5);
    }
    const ReadPage page(sheet);
    const std::vector<LETTER> letters = page.letters();
    for (const Match &m : match(sheet, letters))
        CHECK((m.read && bool(m.read->style & LETTER_STYLE_BOLD) == m.set->bold));
}

TEST_CASE("a timetable is bold where all its words are and its numbers are not")
{
    Sheet sheet(2000, 1000, 300);
    for (int row = 0; row < 7; ++row) {
        for (const char32_t *subject : {U"Biology", U"French", U"Maths", U"History"}) {
            sheet.font(URW + "NimbusSans-Bold.otf", 11, true);
            sheet.write(subject);
            sheet.font(URW + "NimbusSans-Regular.otf", 11);
            sheet.write(U" 8:45 204 ");
        }
        sheet.newline(1.5);
    }
    sheet.write(U"Room of the class");
    const ReadPage page(sheet);
    const std::vector<LETTER> letters = page.letters();
    for (const Match &m : match(sheet, letters))
        CHECK((m.read && bool(m.read->style & LETTER_STYLE_BOLD) == m.set->bold));
}

TEST_CASE("a few thin words make no others bold")
{
    Sheet sheet(2000, 900, 300);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 10);
    for (int i = 0; i < 6; ++i)
        sheet.write(U"The committee has met in the old town hall and decided that every member may receive a letter.");
    sheet.newline(2);
    sheet.font(DEJAVU + "DejaVuSans-ExtraLight.ttf", 10);
    sheet.write(U"Printed in Boston");
    const ReadPage page(sheet);
    const std::vector<LETTER> letters = page.letters();
    CHECK(std::none_of(letters.begin(), letters.end(),
                       [](const LETTER &letter) { return letter.style & LETTER_STYLE_BOLD; }));
}

TEST_CASE("slanted words are italic")
{
    Sheet sheet(2000, 700, 300);
    int slanted = 0;
    for (const char32_t *title : {U"Notes of a Traveller", U"Who Was Who", U"Walks on the Wild Side"}) {
        sheet.font(URW + "P052-Roman.otf", 11);
        sheet.write(U"He had read Waverley and was now at work on");
        sheet.font(URW + "P052-Italic.otf", 11);
        const size_t before = sheet.letters.size();
        sheet.write(title);
        slanted += int(sheet.letters.size() - before);
    }
    const ReadPage page(sheet);
    int italic = 0;
    for (const LETTER &letter : page.letters())
        italic += (letter.style & LETTER_STYLE_ITALIC) != 0;
    CHECK(italic == slanted);
}

TEST_CASE("letters tell whether their font has serifs and one width")
{
    const std::pair<const char *, uint8_t> fonts[] = {
        {"NimbusRoman-Regular.otf", LETTER_STYLE_SERIF | LETTER_STYLE_PROPORTIONAL},
        {"NimbusSans-Regular.otf", LETTER_STYLE_PROPORTIONAL},
        {"NimbusMonoPS-Regular.otf", LETTER_STYLE_SERIF}};
    for (const auto &[font, style] : fonts) {
        CAPTURE(std::string(font));
        Sheet sheet(1600, 500, 300);
        sheet.font(URW + font, 10);
        sheet.write(U"All ships will sail in time");
        const ReadPage page(sheet);
        CHECK((page.letters().front().style & (LETTER_STYLE_SERIF | LETTER_STYLE_PROPORTIONAL)) == style);
    }
}

TEST_CASE("a short heading keeps its own typeface and weight")
{
    const uint8_t sans = LETTER_STYLE_PROPORTIONAL, serif = LETTER_STYLE_SERIF | sans, typed = LETTER_STYLE_SERIF;
    const struct {
        const char *heading, *text;
        uint8_t headingStyle, textStyle;
    } cases[] = {{"NimbusSans-Bold.otf", "NimbusRoman-Regular.otf", uint8_t(sans | LETTER_STYLE_BOLD), serif},
                 {"NimbusRoman-Bold.otf", "NimbusSans-Regular.otf", uint8_t(serif | LETTER_STYLE_BOLD), sans},
                 {"NimbusSans-Regular.otf", "NimbusRoman-Regular.otf", sans, serif},
                 {"NimbusSans-Bold.otf", "NimbusMonoPS-Regular.otf", uint8_t(sans | LETTER_STYLE_BOLD), typed}};
    for (const auto &c : cases) {
        CAPTURE(std::string(c.heading));
        Sheet sheet(2000, 900, 300);
        sheet.font(URW + c.heading, 16);
        sheet.write(U"Index");
        sheet.newline(1.5);
        sheet.font(URW + c.text, 10);
        for (int i = 0; i < 4; ++i)
            sheet.write(
                U"The committee has met in the old town hall and decided that every member may receive a letter.");
        const ReadPage page(sheet);
        const uint8_t told = LETTER_STYLE_SERIF | LETTER_STYLE_PROPORTIONAL | LETTER_STYLE_BOLD;
        const std::vector<LETTER> letters = page.letters();
        CHECK((letters.front().style & told) == c.headingStyle);
        CHECK((letters.back().style & told) == c.textStyle);
    }
}
