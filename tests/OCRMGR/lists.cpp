// What stands before the items of a list, from a ball to a box that is ticked, and the dots that lead to their numbers.
#include <cmath>
#include <regex>

#include "page.h"

TEST_CASE("bullets, quotation marks, leaders and single letters come out as printed")
{
    const char32_t *const lines[] = {U"\u2022 Was the only plan to save it;",
                                     U"\u2022 \u201CYes,\u201D said all the members\u2019 wives.",
                                     U"a \u2018quiet\u2019 word: \u201CNo.\u201D",
                                     U"\u201CYes, finally,\u201D she said.",
                                     U"Harbours in winter ........................ 17",
                                     U"Ships........................................ 9.50",
                                     U"Total.......5",
                                     U"rates 1.00, 1.01, 1.02, 1.03, 1.04, 1.05, 1.06, 1.07",
                                     U"I think, and I know",
                                     U"o or e",
                                     U"paid 40 mln dlrs in April",
                                     U"will a well-known \u2014 says \u201ENo\u201C \u2013 man - fill it",
                                     U"1984: Research. \u2022 1987: Professor \u00B7 Cornell"};
    for (const std::string &font :
         {URW + "NimbusRoman-Regular.otf", URW + "C059-Roman.otf", DEJAVU + "DejaVuSans.ttf"}) {
        CAPTURE(font);
        Sheet sheet(1600, 800, 300);
        sheet.font(font, 10);
        for (const char32_t *line : lines) {
            sheet.write(line);
            sheet.newline();
        }
        const ReadPage page(sheet);
        CHECK(letters_read(page) == letters_set(sheet));
    }
}

TEST_CASE("the dots of a menu are no letters, though they outweigh them")
{
    const std::string dots(80, '.');
    for (const double points : {9, 10, 11, 12}) {
        CAPTURE(points);
        Sheet sheet(1500, 400, 200);
        sheet.font(URW + "C059-Roman.otf", points);
        std::string text;
        for (const std::string dish : {"Soup ", "Trout ", "Coq au vin ", "Cheese "}) {
            const std::string line = dish + dots + " 8.50";
            sheet.write({line.begin(), line.end()});
            sheet.newline();
            text += (text.empty() ? "" : " ") + line;
        }
        const ReadPage page(sheet, true);
        CHECK(page.text() == text);
    }
}

TEST_CASE("dots that a typeface moves together in pairs lead to a page number, and a colon before them keeps its own")
{
    constexpr int STEPS[] = {9, 4, 9, 9, 3}; // pixels; the dots are 3 wide
    const char32_t *const lines[][2] = {{U"The old harbour", U"17"}, {U"Ships:", U"24"}, {U"A long winter", U"138"}};
    Sheet sheet(1500, 500, 200);
    sheet.font(URW + "NimbusRoman-Regular.otf", 12);
    sheet.margins(100, 1450);
    std::string text;
    int y = 150;
    for (const auto &[title, page] : lines) {
        sheet.move(100, y);
        sheet.write(title);
        for (int x = 500, dot = 0; x < 1200; x += STEPS[dot++ % 5])
            sheet.rule(x, y - 3, 3, 3);
        sheet.move(1215, y);
        sheet.write(page);
        y += 60;
    }
    const ReadPage page(sheet, true);
    CHECK(std::regex_replace(page.text(), std::regex(" ?\\.{9,} ?"), " ... ") ==
          "The old harbour ... 17 Ships: ... 24 A long winter ... 138");
}

TEST_CASE("dots of one or two pixels, as screens have them, lead to a page number")
{
    Sheet sheet(1000, 300, 300);
    sheet.font(URW + "NimbusRoman-Regular.otf", 4);
    sheet.margins(50, 980);
    int y = 60;
    for (const auto &[title, page] :
         {std::pair{U"The old harbour", U"17"}, {U"Ships in the south", U"45"}, {U"A long winter", U"138"}}) {
        sheet.move(50, y);
        sheet.write(title);
        for (int x = 200, dot = 0; x < 800; x += 5, ++dot)
            sheet.rule(x, y - 1, dot % 4 == 1 ? 2 : 1, 1);
        sheet.move(815, y);
        sheet.write(page);
        y += 30;
    }
    const ReadPage page(sheet, true);
    CHECK(std::regex_replace(page.text(), std::regex(" ?\\.{9,} ?"), " ... ") ==
          "The old harbour ... 17 Ships in the south ... 45 A long winter ... 138");
}

TEST_CASE("the signs before the items of a list are read, and capitals that stand apart are none")
{
    const char32_t *const lines[] = {U"\u2022 bread and butter",
                                     U"\u25A0 cheese and onions",
                                     U"\u25AA roasted chicken",
                                     U"\u25BA left at the church",
                                     U"\u2713 parking for guests",
                                     U"\u2666 private rooms",
                                     U"+ an added line",
                                     U"> quoted words",
                                     U"E MERGENCY",
                                     U"F AMILY",
                                     U"S unday",
                                     U"V ictory",
                                     U"of the day"};
    for (const double points : {9, 14}) {
        CAPTURE(points);
        Sheet sheet(1200, 1500, 300);
        sheet.font(DEJAVU + "DejaVuSans.ttf", points);
        for (const char32_t *line : lines) {
            sheet.write(line);
            sheet.newline(1.5);
        }
        const ReadPage page(sheet);
        CHECK(letters_read(page) == letters_set(sheet));
    }
}

TEST_CASE("empty balls and pictures before the items of a list are balls, each beside its own item")
{
    const struct {
        const char32_t *sign, *item;
    } rows[] = {{U"\u25E6", U"Bread and butter"}, {U"\u25E6", U"Onions"}, {U"\u2022", U"Cheese"},
                {U"\u00AE", U"Bread and butter"}, {U"\u00AE", U"Onions"}, {U"\u00AE", U"Cheese"}};
    Sheet sheet(900, 400, 150);
    int y = 20;
    for (const auto &row : rows) {
        sheet.move(100, y += 25);
        sheet.font(DEJAVU + "DejaVuSans-Bold.ttf", 11);
        sheet.write(row.sign);
        sheet.move(130, y);
        sheet.font(URW + "NimbusRoman-Regular.otf", 11);
        sheet.write(row.item);
    }
    const ReadPage page(sheet, true);
    const std::string items = "\u2022Breadandbutter\u2022Onions\u2022Cheese";
    CHECK(letters_read(page) == items + items);
}

TEST_CASE("a heavy \"a\" at the start of a line is no ball")
{
    const std::pair<std::string, double> fonts[] = {
        {URW + "URWBookman-Demi.otf", 11}, {URW + "C059-Bold.otf", 9}, {DEJAVU + "DejaVuSerif-Bold.ttf", 8}};
    for (const auto &[font, points] : fonts) {
        CAPTURE(font);
        Sheet sheet(1600, 300, 300);
        sheet.font(font, points);
        for (int thick = 0; thick < 6; ++thick) // ink that has run
            for (int line = 0; line < 2; ++line) {
                sheet.move(60 + thick / 2, 80 + 80 * line + thick % 2);
                sheet.write(line ? U"a year or two ago" : U"a more appropriate place");
            }
        const ReadPage page(sheet);
        CHECK(letters_read(page) == "amoreappropriateplaceayearortwoago");
    }
}

TEST_CASE("the large number of a step goes before its text")
{
    const std::pair<double, double> sizes[] = {
        {26, 0}, {20, 2}, {34, 8}}; // points of the numbers; how far they hang, in pixels
    for (const auto &[points, low] : sizes) {
        CAPTURE(points);
        Sheet sheet(1500, 800, 300);
        for (int step = 1; step <= 3; ++step) {
            const int y = 200 * step;
            sheet.font(DEJAVU + "DejaVuSans-Bold.ttf", points);
            sheet.move(100, y + int(points * 3 - 32 + low));
            sheet.write(std::u32string(1, U'0' + char32_t(step)) + U".");
            sheet.font(DEJAVU + "DejaVuSerif.ttf", 10);
            sheet.move(300, y);
            sheet.write(U"Heat the oven for twenty minutes and");
            sheet.move(300, y + 58);
            sheet.write(U"grease a large tin with butter.");
        }
        const ReadPage page(sheet);
        std::string expected;
        for (const char *step : {"1.", " 2.", " 3."})
            expected += step + std::string(" Heat the oven for twenty minutes and grease a large tin with butter.");
        CHECK(page.text() == expected);
    }
}

TEST_CASE("a number in the middle beside its text goes before the first line, also out of a circle")
{
    constexpr int LEADING = 58, RADIUS = 45; // pixels
    const std::vector<std::u32string> lines = {U"Heat the oven for twenty minutes and",
                                               U"grease a large tin with butter.", U"Wait until the dough has risen."};
    for (const auto &[points, isInCircle] : {std::pair{10.0, false}, {10.0, true}, {24.0, false}})
        for (const int count : {2, 3}) {
            CAPTURE(points);
            CAPTURE(isInCircle);
            CAPTURE(count);
            Sheet sheet(1500, 1000, 300);
            std::string expected;
            for (int step = 1; step <= 3; ++step) {
                const int y = 260 * step - 100, middle = y + LEADING * (count - 1) / 2;
                sheet.font(DEJAVU + "DejaVuSerif.ttf", points);
                sheet.move(150, middle + int(points * 1.5 - 15));
                sheet.write(std::u32string(1, U'0' + char32_t(step)));
                for (int i = 0; isInCircle && i < 720; ++i)
                    sheet.rule(162 + int(RADIUS * std::cos(i * 0.00873)),
                               middle - 14 + int(RADIUS * std::sin(i * 0.00873)), 3, 3);
                expected += (step > 1 ? " " : "") + std::to_string(step);
                sheet.font(DEJAVU + "DejaVuSerif.ttf", 10);
                for (int line = 0; line < count; ++line) {
                    sheet.move(300, y + line * LEADING);
                    sheet.write(lines[size_t(line)]);
                    expected += " " + ascii(lines[size_t(line)]);
                }
            }
            const ReadPage page(sheet);
            CHECK(page.text() == expected);
        }
}

TEST_CASE("boxes in a text are there, and tell whether they are ticked")
{
    const std::string sans = DEJAVU + "DejaVuSans.ttf", bold = DEJAVU + "DejaVuSans-Bold.ttf";
    constexpr int SIDE = 32;
    const struct {
        std::u32string text;
        int marked; // rows of the box through which a diagonal goes; more than its side: it reaches out
        const char32_t *read;
        bool typed = false; // a letter for a cross
    } cases[] = {{U"one day", 0, U"☐oneday"},
                 {U"one month", SIDE, U"☒onemonth"},
                 {U"never again", SIDE + 8, U"☒neveragain"},
                 {U"on Sunday", 0, U"☒onSunday", true}};
    Sheet sheet(1200, 700, 300);
    sheet.font(bold, 14);
    sheet.move(160, 100);
    sheet.write(U"Pass for the Roman room"); // bowls that are nearly boxes
    std::u32string expected = U"PassfortheRomanroom";
    sheet.font(sans, 10);
    for (int i = 0; i < 4; ++i) {
        const int y = 200 + 80 * i;
        for (const int edge : {0, SIDE - 3}) {
            sheet.rule(100, y - SIDE + edge, SIDE, 3);
            sheet.rule(100 + edge, y - SIDE, 3, SIDE);
        }
        sheet.rule(103, y, SIDE - 3, 1); // a frayed edge
        for (int row = 0; row < cases[i].marked; ++row)
            sheet.rule(100 + row, y - row, 4, 1);
        if (cases[i].typed) {
            sheet.font(bold, 7);
            sheet.move(107, y - 8);
            sheet.write(U"x");
            sheet.font(sans, 10);
        }
        sheet.move(160, y);
        sheet.write(cases[i].text);
        expected += cases[i].read;
    }
    sheet.rule(100, 540, 900, 3); // to write on; the boxes stay out when it is taken out of the ink
    const ReadPage page(sheet);
    std::u32string read;
    for (const LETTER &letter : page.letters())
        read += letter.code;
    CHECK((read == expected));
}

TEST_CASE("a box half hidden under a black bar is a box, in doubt where its tick may be hidden")
{
    constexpr int SIDE = 44, TICKED = SIDE;
    const struct {
        std::u32string text;
        int hiddenLeft, hiddenAbove, hiddenBelow; // pixels
        int marked;                               // rows of the box through which a diagonal goes
        const char32_t *read;
        bool isDoubtful;
    } cases[] = {{U"one day", 0, 0, 0, 0, U"☐oneday", false},
                 {U"one week", SIDE / 2, 0, 0, 0, U"☐oneweek", false},
                 {U"one month", 0, 0, SIDE / 2, TICKED, U"☒onemonth", false},
                 {U"one year", 0, SIDE * 2 / 3, 0, 0, U"☐oneyear", true}};
    Sheet sheet(1200, 900, 300);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 10);
    std::u32string expected;
    std::vector<bool> expectedDoubts;
    int y = 200;
    for (const auto &k : cases) {
        const int top = y - SIDE + 6;
        for (const int edge : {0, SIDE - 3}) {
            sheet.rule(200, top + edge, SIDE, 3);
            sheet.rule(200 + edge, top, 3, SIDE);
        }
        for (int row = 0; row < k.marked; ++row)
            sheet.rule(200 + row, top + SIDE - row, 4, 1);
        if (k.hiddenLeft)
            sheet.rule(100, top - 5, 100 + k.hiddenLeft, SIDE + 10);
        if (k.hiddenAbove)
            sheet.rule(150, top - 30, SIDE + 60, 30 + k.hiddenAbove);
        if (k.hiddenBelow)
            sheet.rule(150, top + SIDE - k.hiddenBelow, SIDE + 60, 30 + k.hiddenBelow);
        sheet.move(270, y);
        sheet.write(k.text);
        expected += k.read;
        expectedDoubts.push_back(k.isDoubtful);
        y += 140;
    }
    for (const int border : {900, 270}) { // of two zones, only the upper of which has a whole box
        CAPTURE(border);
        Page page(sheet);
        page.add_zone({0, 0, 1200, border});
        if (border < 900)
            page.add_zone({0, border, 1200, 900});
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        std::u32string read;
        std::vector<bool> doubts;
        for (const LETTER &letter : page.letters()) {
            read += letter.code;
            if (letter.code == U'☐' || letter.code == U'☒')
                doubts.push_back(letter.doubt >= 64);
        }
        CHECK((read == expected));
        CHECK(doubts == expectedDoubts);
    }
}

TEST_CASE("a bold B is no box")
{
    Sheet sheet(1600, 500, 300);
    sheet.font(URW + "NimbusRoman-Regular.otf", 11);
    for (const char32_t *line :
         {U"The committee has written to the landlord who", U"Please do not hold the doors open with a chair"}) {
        sheet.write(line);
        sheet.newline();
    }
    sheet.newline();
    sheet.font(DEJAVU + "DejaVuSans-Bold.ttf", 11);
    sheet.write(U"Banana Bread");
    const ReadPage page(sheet);
    CHECK(page.text().ends_with("Banana Bread"));
}

TEST_CASE("the number before an item keeps its stop")
{
    const std::vector<std::u32string> lines = {U"1.", U"The first item, which is long, has commas, and stops.",
                                               U"2.", U"The second one, too, stops.",
                                               U"3.", U"Whoever came, saw it, and left.",
                                               U"4.", U"It was late, and dark."};
    for (const auto &[font, points] : {std::pair("URWGothic-Book.otf", 12), std::pair("NimbusRoman-Regular.otf", 9)}) {
        Sheet sheet(1800, 900, 300);
        sheet.font(URW + font, points);
        std::string expected;
        for (const std::u32string &line : lines) {
            sheet.write(line);
            sheet.newline(1.6);
            expected += (expected.empty() ? "" : " ") + ascii(line);
        }
        const ReadPage page(sheet);
        CHECK(page.text() == expected);
    }
}
