// Pages whose every letter is known, read through the whole library.
#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "page.h"

namespace {

const char32_t *const TEXT =
    U"The quick brown fox jumps over the lazy dog. In 1642 a conference of both Houses was held at Westminster; the "
    U"office of the fjord is 50% of $1,250.00! Who knows? Every good boy deserves fudge: twelve dozen quizzes vexed "
    U"Jack-in-the-box. Illinois filling little lilies, minimum number. AVAILABLE WATERWAYS Tomorrow Yesterday Well.";

// Where letters touch, the place of the cut is a matter of taste: two pixels.
bool same_box(const SetLetter &set, const LETTER &read)
{
    return std::abs(set.left - read.left) <= 2 && std::abs(set.top - read.top) <= 1 &&
           std::abs(set.right - read.left - read.width) <= 2 && std::abs(set.bottom - read.top - read.height) <= 1;
}

// All four sides of the box touch ink.
bool is_tight(const Sheet &sheet, const LETTER &letter)
{
    const int left = letter.left, top = letter.top, right = left + letter.width, bottom = top + letter.height;
    const auto ink = [&](int x0, int y0, int x1, int y1) {
        for (int y = y0; y < y1; ++y)
            for (int x = x0; x < x1; ++x)
                if (sheet.is_black(x, y))
                    return true;
        return false;
    };
    return ink(left, top, right, top + 1) && ink(left, bottom - 1, right, bottom) && ink(left, top, left + 1, bottom) &&
           ink(right - 1, top, right, bottom);
}

template <class Test>
double share(const std::vector<Match> &matches, Test test)
{
    return double(std::count_if(matches.begin(), matches.end(), [&](const Match &m) { return m.read && test(m); })) /
           double(matches.size());
}

} // namespace

TEST_CASE("letters have their own tight boxes, baselines and sizes")
{
    struct {
        std::string font;
        double points, boxes;
    } cases[] = {
        {DEJAVU + "DejaVuSans.ttf", 10, 0.98},        {DEJAVU + "DejaVuSerif.ttf", 12, 0.98},
        {URW + "NimbusRoman-Regular.otf", 8, 0.98},   {URW + "NimbusSans-Regular.otf", 11, 0.98},
        {URW + "NimbusMonoPS-Regular.otf", 10, 0.98}, {URW + "NimbusRoman-Italic.otf", 12, 0.95},
    };
    for (const auto &c : cases) {
        CAPTURE(c.font);
        Sheet sheet(1800, 900, 300);
        sheet.font(c.font, c.points);
        sheet.write(TEXT);
        const ReadPage page(sheet);
        const std::vector<LETTER> letters = page.letters();
        const std::vector<Match> matches = match(sheet, letters);
        CHECK(share(matches, [](const Match &m) { return same_box(*m.set, *m.read); }) >= c.boxes);
        CHECK(std::count_if(letters.begin(), letters.end(), [&](const LETTER &l) { return is_tight(sheet, l); }) >=
              0.98 * double(letters.size()));
        CHECK(share(matches, [](const Match &m) {
                  return std::abs(m.read->top + m.read->baseline - m.set->baseline) <= 1;
              }) >= 0.98);
        CHECK(share(matches, [&](const Match &m) { return std::abs(m.read->size - c.points) <= 1; }) >= 0.98);
    }
}

TEST_CASE("small print among titles, rules and scraps of a next column keeps its stops and its places")
{
    Sheet sheet(1500, 1500, 300);
    for (int row = 0; row < 12; ++row) {
        const int y = 80 + 110 * row;
        sheet.rule(90, y - 75, 600, 3);
        sheet.font(URW + "NimbusRoman-Regular.otf", row % 4 ? 20 : 8);
        sheet.move(100, y);
        sheet.write(row % 4 ? U"Harvest" : U"we pay 2.20 and 1.20 and 22.75");
    }
    const std::vector<SetLetter> known = sheet.letters;
    sheet.font(URW + "NimbusSans-Regular.otf", 20);
    for (int row = 0; row < 12; ++row) {
        sheet.move(696, 80 + 110 * row);
        sheet.write(U"Hall");
    }
    sheet.letters = known;
    Page page(sheet);
    page.add_zone({80, 0, 706, 1400}); // with the first stems of the next column
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    const std::vector<LETTER> letters = page.letters();
    CHECK(share(match(sheet, letters),
                [](const Match &m) { return same_box(*m.set, *m.read) && m.read->code == m.set->unicode; }) >= 0.98);
}

TEST_CASE("a date close above the name of a newspaper is read")
{
    Sheet sheet(2400, 400, 300);
    sheet.margins(100, 2390);
    sheet.font(URW + "NimbusSans-Regular.otf", 9);
    sheet.move(100, 100);
    sheet.write(U"Thursday 12 March");
    sheet.font(URW + "C059-Bold.otf", 40);
    sheet.move(300, 230);
    sheet.write(U"The Harbour Courier");
    const ReadPage page(sheet);
    CHECK(page.text() == "Thursday 12 March The Harbour Courier");
}

TEST_CASE("a logo beside a name is no letter, but large letters and numbers are")
{
    const auto is_leaf = [](int x, int y) { // between two arcs, with a white vein
        return std::hypot(x - 130, y - 130) < 130 && std::hypot(x, y) < 130 && std::abs(x + y - 130) > 3;
    };
    const auto is_house = [](int x, int y) { // with a door
        return y < 60 ? std::abs(x - 65) < y : std::abs(x - 65) < 42 && (y < 85 || std::abs(x - 65) > 13);
    };
    const auto is_bolt = [](int x, int y) {
        return y > 4 && y < 126 && 4 * x > (y < 73 ? 313 - 3 * y : 310 - y) &&
               (y < 52 ? 6 * x < 456 - y : 5 * x < 743 - 4 * y);
    };
    struct Case {
        const char *font, *letters;
        bool (*isBlack)(int x, int y);
    };
    for (const Case &c : {Case{"", "", is_leaf}, Case{"", "", is_house}, Case{"", "", is_bolt},
                          Case{"NimbusSans-Bold.otf", "R ", nullptr}, Case{"URWGothic-Book.otf", "01 ", nullptr}}) {
        Sheet sheet(2000, 700, 300);
        sheet.move(200, 240);
        for (int y = 0; c.isBlack && y < 130; ++y)
            for (int x = 0; x < 130; ++x)
                if (c.isBlack(x, y))
                    sheet.rule(200 + x, 130 + y, 1, 1);
        const std::string letters = c.letters;
        if (!c.isBlack) {
            sheet.font(URW + c.font, 40);
            sheet.write(std::u32string(letters.begin(), letters.end()));
        }
        sheet.font(URW + "NimbusSans-Bold.otf", 22);
        sheet.move(450, 240);
        sheet.write(U"Hollyfield Bakery");
        sheet.newline(1.5);
        sheet.font(URW + "NimbusSans-Regular.otf", 10);
        sheet.write(
            U"Thank you for choosing our bakery for the spring fair of the primary school. We are happy to confirm");
        CHECK(ReadPage(sheet).text().substr(0, letters.size() + 20) == letters + "Hollyfield Bakery Th");
    }
}

TEST_CASE("a headline that the page's edge cuts off is read as far as it goes")
{
    Sheet sheet(1000, 500, 300);
    sheet.margins(60, 2000);
    for (const int y : {80, 140, 200}) {
        sheet.font(URW + "NimbusSans-Regular.otf", 10);
        sheet.move(60, y);
        sheet.write(U"The quick brown fox jumps over it");
    }
    sheet.font(URW + "NimbusSans-Regular.otf", 29);
    sheet.move(652, 400);
    sheet.write(U"A 4 a 4");
    Page page(sheet, true);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text().find("A4a") != std::string::npos);
}

TEST_CASE("lines that the page's edge cuts off stay lines")
{
    Sheet sheet(400, 200, 200); // through the v of "over"
    sheet.margins(40, 2000);
    sheet.font(URW + "NimbusSans-Regular.otf", 10);
    for (const int y : {60, 100}) {
        sheet.move(40, y);
        sheet.write(U"The quick brown fox jumps over it");
    }
    const ReadPage page(sheet, true);
    CHECK(page.text().find(" The quick") != std::string::npos);
}

TEST_CASE("large figures and small words on one line are read, each at its size")
{
    Sheet sheet(2400, 300, 300);
    sheet.margins(100, 2390);
    const struct {
        int x;
        double points;
        const char32_t *text;
    } pieces[] = {{100, 30, U"1976"}, {700, 8, U"24M Subscribers"}, {1300, 8, U"Revenue"}, {1900, 30, U"64%"}};
    for (const auto &piece : pieces) {
        sheet.font(URW + "NimbusSans-Regular.otf", piece.points);
        sheet.move(piece.x, 200);
        sheet.write(piece.text);
    }
    const ReadPage page(sheet);
    CHECK(page.text() == "1976 24M Subscribers Revenue 64%");
}

TEST_CASE("a large amount close behind its small currency is read")
{
    Sheet sheet(1200, 300, 300);
    sheet.move(100, 200);
    sheet.font(DEJAVU + "DejaVuSansMono.ttf", 8);
    sheet.write(U"Grand Total RM");
    sheet.font(URW + "NimbusSans-Regular.otf", 19);
    sheet.write(U"39.00");
    CHECK(ReadPage(sheet).text() == "Grand Total RM 39.00");

    Sheet alone(1200, 300, 300); // no small letter tells where the large ones begin
    alone.move(100, 200);
    alone.font(DEJAVU + "DejaVuSansMono.ttf", 8);
    alone.write(U"RM");
    alone.font(URW + "NimbusSans-Regular.otf", 16);
    alone.write(U"39.00");
    CHECK(ReadPage(alone).text() == "RM 39.00");
}

TEST_CASE(
    "a large price is read among the small words of its line, and small letters stay with the high ones of their word")
{
    for (const auto &[before, price, behind, expected] :
         {std::tuple{U"Valve lamp from ", U"1385", U" a piece", "Valve lamp from 1385 a piece"},
          {U"Timber cable EUR ", U"99", U" each", "Timber cable EUR 99 each"}}) {
        Sheet sheet(1600, 300, 300);
        sheet.move(100, 200);
        sheet.font(URW + "NimbusSans-Regular.otf", 10);
        sheet.write(before);
        sheet.font(URW + "NimbusSans-Regular.otf", 23);
        sheet.write(price);
        sheet.font(URW + "NimbusSans-Regular.otf", 10);
        sheet.write(behind);
        CHECK(ReadPage(sheet).text() == expected);
    }
    Sheet word(1200, 300, 300);
    word.move(100, 200);
    word.font(URW + "P052-Roman.otf", 12);
    word.write(U"Ellis saw us");
    CHECK(ReadPage(word).text() == "Ellis saw us");
}

TEST_CASE("the words of a page come in order, with their line ends")
{
    Sheet sheet(1600, 700, 300);
    sheet.font(DEJAVU + "DejaVuSerif.ttf", 11);
    sheet.write(U"First line of the page");
    sheet.newline();
    sheet.write(U"and the second one.");
    Page page(sheet);
    page.add_whole_page();
    STATISTIC statistics{};
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "First line of the page and the second one.");
    const std::vector<LETTER> letters = page.letters();
    int lines = 0, words = 0;
    for (const LETTER &letter : letters) {
        lines += (letter.ends & LETTER_END_LINE) != 0;
        words += letter.spaces > 0;
    }
    CHECK(lines == 2);
    CHECK(words == 7);
    REQUIRE(ZovGetStatistics(&statistics) == ZOV_OK);
    CHECK(statistics.letters == letters.size());
}

TEST_CASE("code in printed text is parted where it has a space")
{
    const char32_t *const codes[] = {U"realmult(pair z, pair w)", U"doubledecker()", U"assert(bool b)"};
    Sheet sheet(1600, 500, 300);
    std::string expected;
    for (const char32_t *code : codes) {
        sheet.font(URW + "NimbusRoman-Regular.otf", 11);
        sheet.write(U"This is what the function ");
        sheet.font(URW + "NimbusMonoPS-Regular.otf", 11);
        sheet.write(code);
        sheet.font(URW + "NimbusRoman-Regular.otf", 11);
        sheet.write(U" returns (see below)");
        sheet.newline(1.5);
        expected += "This is what the function " + ascii(code) + " returns (see below) ";
    }
    const ReadPage page(sheet);
    CHECK(page.text() + " " == expected);
}

TEST_CASE("signs that look alike are told by the others of their type")
{
    const struct {
        std::string font;
        std::vector<std::u32string> text;
    } cases[] = {
        {"NimbusMonoPS-Bold.otf",
         {U"Load all the libraries from R_HOME and /usr/lib64/openblas,",
          U"then asn1_node and value1 with dll, -lm and rtools.html.",
          U"There were 11 of 21 tables and 101 calls in 2011.",
          U"Mercer, O. 51 tins of paint 5l, brass 81, and 3 l of milk"}},
        {"NimbusMonoPS-Regular.otf",
         {U"Ashford O 467 9396", U"Barlow E 966 9383", U"Carter H 653 1509", U"Dawson O 275 2745", U"Elwood R 428 5971",
          U"Fletcher M 313 4824", U"Gibson T 728 5390", U"Harper S 566 2187"}},
        {"URWGothic-Book.otf",
         {U"\u00A39.41 \u00A35.50 \u00A34.54 \u00A316.41", U"Tea \u00A32.15 1991 42.91 8.51", U"51 87,241 413.41 1991",
          U"53,502 59.11 517.78", U"\u00A315.20 \u00A33.55 \u00A314.95"}},
        {"URWGothic-Book.otf",
         {U"Spare Saw Set S228-72 $228.72", U"Soft Sponge S411-98 5228-72", U"Small Socket S7607 \u00A3228.72"}},
    };
    for (const auto &c : cases) {
        Sheet sheet(2000, 700, 300);
        sheet.font(URW + c.font, 8);
        for (const std::u32string &line : c.text) {
            sheet.write(line);
            sheet.newline(1.5);
        }
        const ReadPage page(sheet, true);
        CHECK(letters_read(page) == letters_set(sheet));
    }
}

TEST_CASE("small print below a headline is read, and so are fat figures of any size")
{
    Sheet sheet(2400, 2000, 300);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 44);
    sheet.write(U"Summer Sale");
    sheet.newline(1.1);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 10);
    sheet.write(U"all prices include tax and delivery");
    sheet.move(300, 1400);
    sheet.font(DEJAVU + "DejaVuSans-Bold.ttf", 180, true);
    sheet.write(U"86");
    sheet.move(1600, 1200);
    sheet.font(URW + "NimbusSans-Regular.otf", 46);
    sheet.write(U"120+");
    sheet.move(1600, 1260);
    sheet.font(URW + "NimbusSans-Regular.otf", 8);
    sheet.write(U"little tiles");
    for (bool grey : {false, true}) {
        CAPTURE(grey);
        Page page(sheet, grey);
        page.add_zone({0, 0, 2400, 700});
        page.add_zone({250, 800, 1400, 1450});
        page.add_zone({1550, 800, 2300, 1350});
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == "Summer Sale all prices include tax and delivery 86 120+ little tiles");
    }
}

TEST_CASE("small figures above the line are figures, and other signs up there stay")
{
    const std::vector<std::pair<std::u32string, std::u32string>> words = {
        {U"As Miller", U"1"},       {U"and Jones", U"2"},     {U"have shown, 24 m", U"2"},
        {U"of it cost more", U"4"}, {U"than Lee", U"\u2020"}, {U"and Webb", U"\u2021"}};
    Sheet sheet(2400, 400, 300);
    const std::string font = URW + "NimbusSans-Regular.otf";
    int x = 150;
    std::u32string set;
    for (const auto &[word, figure] : words) {
        sheet.font(font, 10);
        sheet.move(x, 150);
        sheet.write(word);
        sheet.font(font, 6.5);
        sheet.move(sheet.letters.back().right + 2, 135);
        sheet.write(figure);
        x = sheet.letters.back().right + 14;
    }
    sheet.font(font, 10);
    sheet.move(x, 150);
    sheet.write(U"\u201Cin all.\u201D 5\u00B0 \u00B1 1 g");
    int y = 250;
    for (const char32_t *mark : {U"1", U"\u2020"}) { // before the notes
        sheet.font(font, 6.5);
        sheet.move(150, y - 12);
        sheet.write(mark);
        sheet.font(font, 9);
        sheet.move(sheet.letters.back().right + 2, y);
        sheet.write(U"See the papers of the year before");
        y += 60;
    }
    const ReadPage page(sheet, true);
    std::u32string expected, read;
    for (const SetLetter &letter : sheet.letters)
        expected += letter.unicode;
    expected.replace(expected.find(U"24m2"), 4, U"24m\u00B2");
    for (const LETTER &letter : page.letters())
        read += letter.code;
    CHECK((read == expected));
}

TEST_CASE("an exponent is none of the number's figures: it is raised, or doubtful")
{
    const struct {
        std::string font;
        double points;
        std::vector<std::pair<std::u32string, std::u32string>> amounts;
        std::u32string read;
    } cases[] = {
        {URW + "NimbusRoman-Regular.otf",
         11,
         {{U"It has 10", U"3"}, {U"parts in 24 mm", U"3"}, {U"of blood, or 10", U"6"}, {U"in a cup; 10", U"-3"}},
         U"Ithas10\u00B3partsin24mm\u00B3ofblood,or106inacup;10-\u00B3"},
        {DEJAVU + "DejaVuSerif.ttf",
         9,
         {{U"It weighs 30 kg/m", U"3"}, {U"in all, or 10", U"-2"}, {U"parts of 15 cm", U"3"}},
         U"Itweighs30kg/m\u00B3inall,or10-\u00B2partsof15cm\u00B3"},
        {URW + "P052-Roman.otf",
         9,
         {{U"Blood has 4.8 \u00D7 10", U"12"}, {U"/l (3.5) or 139 \u00D7 10", U"3"}, {U"/l; 2 \u00D7 10", U"-12"}},
         U"Bloodhas4.8\u00D710\u00B9\u00B2/l(3.5)or139\u00D710\u00B3/l;2\u00D710-\u00B9\u00B2"},
    };
    for (const auto &c : cases) {
        Sheet sheet(1600, 300, 300);
        int x = 150;
        for (const auto &[word, exponent] : c.amounts) {
            sheet.font(c.font, c.points);
            sheet.move(x, 150);
            sheet.write(word);
            sheet.font(c.font, 0.64 * c.points);
            sheet.move(sheet.letters.back().right + 2, 132);
            sheet.write(exponent);
            x = sheet.letters.back().right + 14;
        }
        const ReadPage page(sheet, true);
        std::u32string read;
        for (const LETTER &letter : page.letters()) {
            read += letter.code;
            if (letter.code == U'6' || letter.code == U'-')
                CHECK(letter.doubt > 100);
        }
        CHECK((read == c.read));
    }
}

TEST_CASE("raised endings and lowered figures are read as printed, and commas and inch marks are none")
{
    const struct {
        std::string font;
        int baseline; // of the small letters, on a line at 150
        std::vector<std::pair<std::u32string, std::u32string>> parts;
        std::string read;
    } cases[] = {
        {URW + "NimbusRoman-Regular.otf",
         134,
         {{U"We met on May 4", U"th"}, {U", on June 3", U"rd"}, {U" and on July 2", U"nd"}, {U".", U""}},
         "We met on May 4th, on June 3rd and on July 2nd."},
        {URW + "NimbusSans-Regular.otf",
         156,
         {{U"The gas CO", U"2"}, {U", water H", U"2"}, {U"O and rust Fe", U"2"}, {U"O", U"3"}, {U" react.", U""}},
         "The gas CO2, water H2O and rust Fe2O3 react."},
        {URW + "NimbusRoman-Regular.otf",
         163,
         {{U"Emissions of CO", U"2"}, {U" fell in March.", U""}},
         "Emissions of CO2 fell in March."},
        {URW + "C059-Bold.otf",
         150,
         {{U"See plan (A), B, P, and S, for boards 8\" long.", U""}},
         "See plan (A), B, P, and S, for boards 8\" long."},
    };
    for (const auto &c : cases) {
        Sheet sheet(1600, 300, 300);
        int x = 150;
        for (const auto &[text, small] : c.parts) {
            sheet.font(c.font, 11);
            sheet.move(x, 150);
            sheet.write(text);
            sheet.font(c.font, 7);
            sheet.move(sheet.letters.back().right + 2, c.baseline);
            sheet.write(small);
            x = sheet.letters.back().right + 2;
        }
        CHECK(ReadPage(sheet).text() == c.read);
    }
}

TEST_CASE("large prices are read with their raised cents, also where these are underlined")
{
    constexpr int FOOT = 12; // of the cents, to their underline
    const std::pair<std::u32string, std::u32string> prices[] = {{U"$9.", U"50"}, {U"\u00A35.", U"00"}, {U"10,", U"49"},
                                                                {U"$20", U"49"}, {U"19", U"89"},       {U"$9", U"00"}};
    for (const bool underlined : {false, true}) {
        Sheet sheet(1600, 1300, 300);
        int y = 200;
        for (const auto &[amount, cents] : prices) {
            sheet.font(URW + "URWBookman-Light.otf", 11);
            sheet.move(150, y);
            sheet.write(U"Coffee");
            sheet.font(URW + "URWBookman-Light.otf", 22);
            sheet.move(600, y);
            sheet.write(amount);
            sheet.font(URW + "URWBookman-Light.otf", 14);
            const int left = sheet.letters.back().right + 6;
            sheet.move(left, y - 30);
            sheet.write(cents);
            if (underlined)
                sheet.rule(left, y - 30 + FOOT, sheet.letters.back().right - left, 4);
            y += 150;
        }
        CHECK(ReadPage(sheet).text() == "Coffee $9.50 Coffee ?5.00 Coffee 10,49 Coffee $2049 Coffee 1989 Coffee $900");
    }
}

TEST_CASE("a quote that ends with a year has no raised cents, and the smallest cents are no quote")
{
    const ReadPage page(QV_TEST_DATA "/quoted_year.png");
    CHECK(page.text().ends_with("since 1989.? Nobody knew."));

    Sheet sheet(1600, 900, 300);
    int y = 200;
    for (const char32_t *const cents : {U"25", U"75", U"12"}) {
        sheet.font(URW + "P052-Bold.otf", 24);
        sheet.move(150, y);
        sheet.write(U"Coffee 6.");
        sheet.font(URW + "P052-Bold.otf", 11);
        sheet.move(sheet.letters.back().right + 6, y - 34);
        sheet.write(cents);
        y += 150;
    }
    CHECK(ReadPage(sheet).text() == "Coffee 6.25 Coffee 6.75 Coffee 6.12");
}

TEST_CASE("a 7 that lost its stem is no minus")
{
    const ReadPage page(QV_TEST_DATA "/thin_seven.png");
    CHECK(page.text().ends_with("297"));
}

TEST_CASE("old faces have low exponents, and litres higher than their figures")
{
    const ReadPage page(QV_TEST_DATA "/old_measures.png");
    std::u32string read;
    for (const LETTER &letter : page.letters())
        read += letter.code;
    for (const char32_t *amount : {U"90km\u00B2", U"10\u00B2parts", U"30lofmilk"})
        CHECK(read.find(amount) != read.npos);
}

TEST_CASE("times are no micrometres, and codes no prices")
{
    const ReadPage times(QV_TEST_DATA "/pale_times.png"), codes(QV_TEST_DATA "/codes_with_high_figures.png");
    CHECK(times.text().find("8pm") != std::string::npos);
    CHECK(codes.text().find("B916-81") != std::string::npos);
}

TEST_CASE("a comma that the models overlook stays in its amount, also when it touches the figure before")
{
    const ReadPage overlooked(QV_TEST_DATA "/overlooked_comma.png");
    CHECK(overlooked.text() == "Tile 1,5 l");
    Sheet sheet(900, 200, 300);
    sheet.font(URW + "NimbusRoman-Regular.otf", 10);
    sheet.write(U"Shelf 1,5 m and 1,8 m");
    for (size_t i = 1; i < sheet.letters.size(); ++i)
        if (const SetLetter &one = sheet.letters[i - 1], &comma = sheet.letters[i]; comma.unicode == U',')
            sheet.rule(one.right - 1, one.bottom - 2, comma.left - one.right + 2, 2);
    CHECK(ReadPage(sheet).text() == "Shelf 1,5 m and 1,8 m");
}

TEST_CASE("an amount keeps its point in widely set type, and no figure of it is read as two")
{
    const ReadPage wide(QV_TEST_DATA "/wide_points.png"), halved(QV_TEST_DATA "/halved_figure.png");
    CHECK(wide.text().find("23.19") != std::string::npos);
    CHECK(halved.text().find(" 909.25") != std::string::npos);
}

TEST_CASE("the foot of a letter before a number is no comma")
{
    const ReadPage page(QV_TEST_DATA "/total.png");
    CHECK(page.text().find("TOTAL 19") != std::string::npos);
}

TEST_CASE("a stroke far behind a short number is a litre when it is as narrow as the page's other letters l")
{
    const ReadPage page(QV_TEST_DATA "/litres.png");
    for (const char *const amount : {"Cabinet 8 l", "Shelf 12.5 l", "Tile 3 l", "Knob 10 l", "21,593.68"})
        CHECK(page.text().find(amount) != std::string::npos);
}

TEST_CASE("two strokes that are taken for an i are a number")
{
    const ReadPage page(QV_TEST_DATA "/exhibits.png", LANG_GERMAN);
    CHECK(page.text().find("K11") != std::string::npos);
}

TEST_CASE("signs and numbers are read in typefaces whose letters share their ink, and whose 1 is narrow")
{
    const ReadPage page(QV_TEST_DATA "/todays_typefaces.png", LANG_PORTUGUESE);
    for (const char *const words : {"info@ortega.com", "4711, 4111 e 1177", "+41 511 1180", "x = 5,"})
        CHECK(page.text().find(words) != std::string::npos);
    CHECK(std::ranges::any_of(page.letters(), [](const LETTER &letter) { return letter.code == u'\u00A9'; }));
}

TEST_CASE("figures below the dots of another line are no larger than the rest of theirs")
{
    Sheet sheet(1600, 300, 300);
    sheet.font(URW + "NimbusMonoPS-Regular.otf", 10);
    sheet.write(U"Windermere 06.26 17.44");
    for (const SetLetter &letter : sheet.letters)
        if (letter.unicode == U'4')
            sheet.rule((letter.left + letter.right) / 2 - 3, letter.top - 22, 7, 7);
    const ReadPage page(sheet);
    for (const LETTER &letter : page.letters())
        CHECK(letter.size == page.letters().front().size);
}

TEST_CASE("pale letters that fill a scan to its edges are no pattern of the paper")
{
    CHECK(ReadPage(QV_TEST_DATA "/weak_to_the_edges.jpg").text().find("The letter of the third") != std::string::npos);
}

TEST_CASE("a typewriter's letters are no larger where most of its lines are spaced")
{
    Sheet sheet(1600, 500, 300);
    sheet.font(URW + "NimbusMonoPS-Regular.otf", 10);
    sheet.write(U"These are the first bases of the lower strand");
    for (const std::u32string line : {U"A C A A C C A A C A C A A C C A", U"C A C C A A C A C C A A C A C A"}) {
        sheet.newline();
        sheet.write(line);
    }
    const ReadPage page(sheet);
    for (const LETTER &letter : page.letters())
        CHECK(letter.size < 12);
}

TEST_CASE("two thirds whose figures touch their stroke are no per cent")
{
    const ReadPage page(QV_TEST_DATA "/touching_thirds.png");
    CHECK(page.text() == "Please add 25 2/3 lb. They measured 25% of all.");
}

TEST_CASE("a figure that is read anew is as doubtful as what tells it")
{
    const std::vector<LETTER> letters = ReadPage(QV_TEST_DATA "/blurred_figure.png").letters(); // 82.69
    const auto five = std::ranges::find(letters, u'5', &LETTER::code);
    CHECK((five == letters.end() || (five->doubt & LETTER_DOUBT_MASK) >= LETTER_DOUBT_SUSPECT));
}

TEST_CASE("an amount is doubtful where its fraction was taken for other figures, or overlooked")
{
    const struct {
        const char *file;
        std::u32string amount;
    } cases[] = {{"parted_fraction.png", U"34"}, {"overlooked_half.png", U"5\u00B9"}};
    for (const auto &c : cases) {
        CAPTURE(c.file);
        Page page((QV_TEST_DATA "/" + std::string(c.file)).c_str());
        REQUIRE(ZovPreprocessImg(page) == ZOV_OK);
        REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        std::u32string read, doubtful;
        for (const LETTER &letter : page.letters()) {
            read += letter.code;
            if ((letter.doubt & 0x7F) >= 64)
                doubtful += letter.code;
        }
        CHECK((read.find(c.amount) == read.npos || doubtful.find(c.amount) != doubtful.npos));
        CHECK(doubtful.size() < read.size() / 2);
    }
}

TEST_CASE("a comma whose tail fell to pieces is one, however few are left on a clean page")
{
    const struct {
        int resolution;
        std::vector<std::pair<int, int>> pieces; // from the dot's left foot
        int width;
    } cases[] = {{300, {{3, 1}, {2, 3}, {1, 5}}, 2}, {200, {{2, 1}, {1, 3}}, 1}};
    for (const auto &[resolution, pieces, width] : cases) {
        CAPTURE(resolution);
        Sheet sheet(1600, 300, resolution);
        sheet.font(URW + "NimbusRoman-Regular.otf", 11);
        sheet.write(U"axes. 45. clipping. 97. and colours. 12");
        for (const SetLetter &letter : sheet.letters)
            if (letter.unicode == U'.')
                for (const auto &[x, y] : pieces)
                    sheet.rule(letter.left + x, letter.bottom + y, width, 1);
        const ReadPage page(sheet);
        CHECK(page.text() == "axes, 45, clipping, 97, and colours, 12");
    }
}

TEST_CASE("commas that lost their whole tails are told by what follows, and full stops stay")
{
    const struct {
        std::u32string set;
        const char *read;
    } cases[] = {
        {U"clipping. 97. 112. Bring a rope. some bread. and water. The ferry leaves approx. 9 June.",
         "clipping, 97, 112. Bring a rope, some bread, and water. The ferry leaves approx. 9 June."},
        {U"To list all files. ls does it. The rest is easy.", "To list all files. ls does it. The rest is easy."},
        {U"See 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 31, 32, 33, 34, "
         U"35, 36, 37, 38, 39, 40, 41, 42, 43, 44, 45, 46, 47, 48, 49, 50, 51. To list files. ls does it. To "
         U"copy files. cp does it. To move files. mv does it.",
         "See 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 31, 32, 33, 34, "
         "35, 36, 37, 38, 39, 40, 41, 42, 43, 44, 45, 46, 47, 48, 49, 50, 51. To list files. ls does it. To "
         "copy files. cp does it. To move files. mv does it."}};
    for (const auto &[set, read] : cases) {
        Sheet sheet(2400, 400, 300);
        sheet.font(URW + "NimbusRoman-Regular.otf", 11);
        sheet.write(set);
        const ReadPage page(sheet);
        CHECK(page.text() == read);
    }
}

TEST_CASE("an amount is written as the others of its page, but no day, address or article number is one")
{
    const struct {
        std::vector<std::u32string> lines;
        std::string read;
    } cases[] = {
        {{U"Cash 69,334", U"Loans 12,208", U"Land 246,988", U"Debt 30,942", U"Tax 82,283", U"Rent 37.090",
          U"Host 10.1.112.25"},
         "Cash 69,334 Loans 12,208 Land 246,988 Debt 30,942 Tax 82,283 Rent 37,090 Host 10.1.112.25"},
        {{U"Pump 17,64", U"Rail 43,20", U"Tile 1.250,80", U"Vent 55,10", U"Knob 65,15", U"Hook 38,90", U"Lamp 77.45",
          U"Day 24.12", U"Host 192.168.200.38", U"Article 442.667.88"},
         "Pump 17,64 Rail 43,20 Tile 1.250,80 Vent 55,10 Knob 65,15 Hook 38,90 Lamp 77,45 Day 24.12 "
         "Host 192.168.200.38 Article 442.667.88"},
    };
    for (const auto &c : cases) {
        Sheet sheet(900, 800, 300);
        sheet.font(URW + "NimbusSans-Regular.otf", 11);
        for (size_t i = 0; i < c.lines.size(); ++i) {
            sheet.move(100, 100 + 70 * int(i));
            sheet.write(c.lines[i]);
        }
        Page page(sheet, true);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == c.read);
    }
}

TEST_CASE("an e whose bar has faded is no c")
{
    Sheet sheet(1600, 300, 300);
    sheet.font(URW + "NimbusRoman-Regular.otf", 10);
    sheet.write(U"There was enough of it in the Soviet elements, unearthed by an editor of the scientific sheet");
    for (const SetLetter &letter : sheet.letters)
        if (letter.unicode == U'e')
            sheet.rule(letter.left + 5, letter.top + 3, letter.right - letter.left - 8, letter.bottom - letter.top - 8,
                       0);
    const ReadPage page(sheet);
    CHECK(page.text() ==
          "There was enough of it in the Soviet elements, unearthed by an editor of the scientific sheet");
}

TEST_CASE("the tails of broken letters are no line")
{
    Sheet sheet(1600, 300, 300);
    sheet.font(URW + "NimbusRoman-Regular.otf", 14);
    sheet.write(U"a young man sang seven songs again");
    for (const SetLetter &letter : sheet.letters)
        if (letter.unicode == U'g')
            sheet.rule(letter.left, letter.baseline - 8, letter.right - letter.left, 2, 0);
    const ReadPage page(sheet);
    CHECK(page.text() == "a young man sang seven songs again");
}

TEST_CASE("lines stay whole where the strokes of their letters have gaps")
{
    Sheet sheet(900, 300, 200);
    sheet.font(DEJAVU + "DejaVuSansMono.ttf", 9);
    sheet.write(U"RECEIPT FOR BUILDING MATERIALS");
    sheet.newline();
    sheet.write(U"TOTAL QUANTITY AND AMOUNT");
    for (const SetLetter &letter : sheet.letters)
        sheet.rule(letter.left, (letter.top + letter.bottom) / 2 - 1, letter.right - letter.left, 2, 0);
    const ReadPage page(sheet);
    CHECK(page.text() == "RECEIPT FOR BUILDING MATERIALS TOTAL QUANTITY AND AMOUNT");
}

TEST_CASE("lines beside the pieces of a drawing are not joined")
{
    Sheet sheet(700, 500, 200);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 9);
    sheet.margins(300, 650);
    sheet.move(300, 250);
    sheet.write(U"60 cm");
    sheet.newline();
    sheet.write(U"4.50");
    sheet.rule(60, 170, 30, 36);
    sheet.rule(60, 210, 30, 36);
    sheet.rule(160, 170, 30, 76);
    CHECK(ReadPage(sheet).text().ends_with("60 cm 4.50"));
}

TEST_CASE("letters that touch on a coarse scan make the words of the language, and names stay")
{
    const std::pair<std::string, double> fonts[] = {{DEJAVU + "DejaVuSerif.ttf", 8.5},
                                                    {URW + "NimbusRoman-Regular.otf", 10}};
    for (const auto &[font, points] : fonts) {
        CAPTURE(font);
        Sheet sheet(900, 100, 100);
        sheet.font(font, points);
        sheet.write(U"earnestly in the southern morning the northern returned; Altan has 40 riyals");
        const ReadPage page(sheet, true);
        CHECK(page.text() == "earnestly in the southern morning the northern returned; Altan has 40 riyals");
    }
}

TEST_CASE("codes, names and litres are told from numbers by the height and width of their letters")
{
    Sheet sheet(2000, 700, 300);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 10);
    for (const char32_t *line : {U"Ian and Isla hold that Henry II had 3 halls, and Hal thinks so.",
                                 U"The clinic notes O80, I10, I48.0 and E11.9 in 2011.",
                                 U"The can holds 10 l, the cup 0.2 l; he paid 110 and 148.00.",
                                 U"Group O is not 0, and IE00B4 is none of 10 or 100."}) {
        sheet.write(line);
        sheet.newline(1.5);
    }
    const ReadPage page(sheet, true);
    CHECK(letters_read(page) == letters_set(sheet));
}

TEST_CASE("names are told by the words In and It where a text has no other capitals")
{
    Sheet sheet(1500, 700, 300);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 10);
    for (const char32_t *line : {U"Ian and Isla came along,", U"In all the lamps the lights still burn,",
                                 U"If I should go, I shall return,", U"It was a long and lonely road."}) {
        sheet.write(line);
        sheet.newline(1.5);
    }
    CHECK(letters_read(ReadPage(sheet, true)) == letters_set(sheet));
}

TEST_CASE("numerals, addresses and measures of fonts whose strokes look alike")
{
    const struct {
        std::string font;
        const char32_t *text;
    } cases[] = {
        {"NimbusSans-Regular.otf", U"Part III of http://www.example.org says: boards of 2\u00D74; 7 boxes"},
        {"NimbusSans-Regular.otf", U"Add \u00BD cup or 1\u00BE of 50%"},
        {"NimbusRoman-Regular.otf", U"Add 1/8 cup of milk, 2/3 cup of oats"},
        {"NimbusSans-Regular.otf", U"Take 25 pcs of US$ 41.55 each"},
        {"NimbusRoman-Regular.otf", U"Add 5 lb of flour, 2\u00BC lb of sugar (14 oz) and 1 lb 1 oz."},
        {"NimbusRoman-Regular.otf", U"They are 30 \u00B5m thick, at 3 pm as at 5 am."},
        {"NimbusRoman-Regular.otf", U"It has 12 \u00B1 2 \u03A9 at 5 \u00B5A, 4 mmol/l and 3 mg/dl."},
        {"NimbusSans-Regular.otf", U"Between 3.3 \u00B1 1 V and 75 \u00B1 10 \u03A9 it is US$ 17.89 or 12 z\u0142."},
        {"P052-Roman.otf", U"It holds 4.8 \u00B5mol/l, or 5 \u00B5m of 3 \u00B5A and 12 \u03A9."},
        {"P052-Roman.otf", U"Take 50 \u00B5g or 10 \u00B5g/kg, not 29 pg and 12 ng."},
        {"C059-Roman.otf", U"It holds 4.8 \u00B5mol/l, or 5 \u00B5m of 3 \u00B5A and 12 \u03A9."},
        {"C059-Roman.otf", U"Pay to ES20 1437, for the PS4"},
        {"NimbusSans-Regular.otf", U"Leave the M11 at J11, or press F11 in X11."},
        {"NimbusRoman-Italic.otf", U"Leave the M11 at J11, or press F11 in X11."},
        {"P052-Roman.otf", U"The codes I10, O80 and Z95.5 are in the list of 110 beds at 295.50 each."},
        {"NimbusSans-Regular.otf", U"The codes I10, O80 and Z95.5 are in the list of 110 beds at 295.50 each."},
        {"NimbusSans-Regular.otf", U"The codes I10, I25.1, O80, S52.5, E11 and Z95 are in the file."},
        {"NimbusSans-Regular.otf", U"See vol. II, part 3, and vol. III, part 4."},
        {"P052-Roman.otf", U"Take 3 × 4 m² and ≥ 5 or ≤ 6 of it."},
        {"NimbusSans-Regular.otf", U"The fund IE00B4L5Y983 has lost 0.5 per cent this year."},
        {"NimbusSans-Regular.otf", U"Codes IE00B and IE00C of 20 October: Gerald, Dora, Celia."},
        {"URWBookman-Light.otf", U"The 1st, the 11th and the 21st of May"},
        {"NimbusSans-Regular.otf", U"Louis XI took vitamin K1, his X1 and label L1."},
        {"NimbusRoman-Regular.otf", U"Berlin, 1. May 2021, and Vienna, 1. June"},
        {"P052-Roman.otf", U"In col. O.1 and O.5 of it, not in 0.1 and 0.5"},
        {"NimbusMonoPS-Regular.otf", U"10 boxes @5.00 each, 3 rolls @8.25"},
        {"NimbusSans-Regular.otf", U"The Stilllegung of a Balllager"},
        {"NimbusSans-Regular.otf", U"See Part II and Part III of the report."},
        {"NimbusSans-Regular.otf", U"See vol. II, part III; it holds 10 l, or 0.5 l."},
        {"NimbusSans-Regular.otf", U"At 8 I left, by 5 I was tired, and of 12 I met 9; buy 1 l of milk."},
        {"NimbusSans-Regular.otf", U"II. Background"},
        {"NimbusSans-Regular.otf", U"III. Investments 1,300"},
        {"NimbusSans-Regular.otf", U"Ill health is rare, and we'll see Il Duomo"},
        {"NimbusSans-Regular.otf", U"- Il reste deux places, et Il giornale"},
        {"NimbusSans-Regular.otf", U"312 pages: Ill. by Jill Hall"},
        {"URWGothic-Book.otf", U"It is all for all of them"},            // the stem of its a looks like an l
        {"NimbusRoman-BoldItalic.otf", U"if you find BinaryInputError"}, // the dot of the i touches the f
        {"NimbusRoman-Italic.otf", U"Part III, chapter iv, page xii, section viii"},
    };
    for (const auto &c : cases) {
        Sheet sheet(1600, 300, 300);
        sheet.font(URW + c.font, 10);
        sheet.write(c.text);
        const ReadPage page(sheet, true);
        CHECK(letters_read(page) == letters_set(sheet));
    }
}

TEST_CASE("an l with a tail is no L")
{
    const ReadPage page(QV_TEST_DATA "/tailed_letters.png", LANG_FRENCH);
    for (const char *const words : {"Il vint le 10", "avec la belle Elsa", "mange le lapin et la", "1 l de lait"})
        CHECK(page.text().find(words) != std::string::npos);
}

TEST_CASE("an I with serifs and an l are no numeral, also in small print")
{
    Sheet sheet(1400, 200, 200);
    sheet.font(URW + "NimbusMonoPS-Regular.otf", 11);
    sheet.write(U"Springfield, Ill. and Chicago, Ill. are far.");
    CHECK(ReadPage(sheet, true).text() == "Springfield, Ill. and Chicago, Ill. are far.");
}

TEST_CASE("an old-style 9 that stands apart is no gram")
{
    constexpr int LINE = 200, HANGING = 9;
    Sheet sheet(900, 300, 300);
    sheet.font(URW + "NimbusRoman-Regular.otf", 11);
    int x = 100;
    for (const auto &[text, y, space] : {std::tuple{U"Played", LINE, 14},
                                         {U"3", LINE + HANGING, 3},
                                         {U"8", LINE, 14},
                                         {U"9", LINE + HANGING, 14},
                                         {U"times", LINE, 0}}) {
        sheet.move(x, y);
        sheet.write(text);
        x = sheet.letters.back().right + space;
    }
    CHECK(ReadPage(sheet).text() == "Played 38 9 times");
}

TEST_CASE("an amount keeps its first figure")
{
    const std::vector<std::string> amounts = {"5673.52", "5681.82", "5777.09", "5300.71", "5465.41", "5751.71"};
    Sheet sheet(700, 700, 300);
    sheet.font(URW + "P052-Roman.otf", 12);
    for (size_t i = 0; i < amounts.size(); ++i) {
        sheet.move(150, 100 + 100 * int(i));
        sheet.write({amounts[i].begin(), amounts[i].end()});
    }
    Page page(sheet, true);
    for (size_t i = 0; i < amounts.size(); ++i)
        page.add_zone({130, 45 + 100 * int(i), 480, 120 + 100 * int(i)});
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    std::vector<std::string> read(amounts.size());
    for (const LETTER &letter : page.letters())
        read[letter.zone] += char(letter.code);
    CHECK(read == amounts);
}

// Read by themselves, both fives come out as other figures: 3,934.50 and 2,081.57.
TEST_CASE("a figure is what the others of its shape on the page are")
{
    const ReadPage page(QV_TEST_DATA "/sums.png");
    const std::string text = page.text();
    for (const char *const amount : {"3,534.50", "2,581.57", "2,591.81", "3,092.56"})
        CHECK_MESSAGE(text.find(amount) != text.npos, amount);
}

TEST_CASE("a typewritten amount stays whole, and a list of numbers is parted")
{
    const std::pair<const char *, const char32_t *> lines[] = {{"NimbusMonoPS-Regular.otf", U"$56,938.58"},
                                                               {"NimbusRoman-Regular.otf", U"see 112, 345, 678"}};
    for (const auto &[font, text] : lines) {
        Sheet sheet(900, 300, 300);
        sheet.font(URW + font, 9);
        sheet.write(text);
        const ReadPage page(sheet);
        CHECK(page.text() == ascii(text));
    }
}

TEST_CASE("numbers, signs and low letters come out as they are printed")
{
    const struct {
        const char *file, *text;
    } cases[] = {
        {"pale_sides.png", "8338 18.10.2026 Due Shipping"}, // of cells
        {"low_letters.png", "Invoice #0392 Issued 8 Jan 2024 Project Spring posters Hours Rate Total"},
        {"thin_points.png", "2. Eggs Benedict 18.90 5. Minestrone 18.00 6. Cheese board 13.25"},
        {"soft_ends.png", // of lines, on a second look
         "The ferry leaves the har- bour at seven and comes back at noon. On Sun- days it stays where it is. Tickets "
         "are "
         "sold on board; children pay half of that."},
        {"last_ones.png", "Experience1 Award1 Description1"},
        {"faded_fours.png", "$1,040.00 $124.22 $984.00"},
        {"open_zero.png", "29.00"},
        {"open_five.png", "15/06/2018"},
        {"soft_figures.png", "TOTAL 13.53 TOTAL 38.28 TOTAL 21.53"},
        {"touching_figures.png", "TOTAL 30.73 TOTAL 21.48 TOTAL 12.48"},
        {"figure_beside_its_ink.png", "373,00"},                                        // 373,000
        {"thin_fives.png", "55.0295"},                                                  // 65.0296
        {"narrow_three.png", "35.61"},                                                  // 55.61
        {"lettered_headings.png", "D.10 Dams along the river D.11 Ditches and drains"}, // 0.10
        {"tax_codes.png", "BREAD 23.69SR MILK 41.59SR SOAP 8.74ZR"},                    // 8.742R
        {"unit_prices.png", "14PCS @29.72 16 PCS @47.16"},                              // 047.16
        {"old_figures.png", "Printing, 500 leaflets 1 Copper pipe, 15 mm VAT 20% 507.27"},
        {"calls.png", "ruleset() white() quality()"},
        {"white_figures.png", "14 Station ? Hospital Monday to Friday, from 1 September"}, // 04
        {"old_points.png", "HD 1.2 ?252.00 HD 3.5 ?735.00"},
        {"pale_tails.png", // of commas among points
         "94,79 44,15 $33.34 27.75 76.44 $89.35 11.98 61,25 $48.59 85.71 13.87 22,43 ? 62,97 94.72 9,38 ?"},
        {"minus.png", "-895.26"},
        {"flat_minus.png", "-337.43"},
        {"minus_before_one.png", "-18.6%"}, // which has room on its left
        // Figures that stand close to their points and minus signs, and dashes far from the amounts of their rows.
        {"close_marks.png", "Global Bond 1.2 4.4 -4.6 Small Caps - -4.2 1.3 Nordic Funds 1.19% - -4.2%"},
        {"lone_ones.png", // which touch
         "Wall Clock 11 4.50 Green Lamp 7 11.20 Steel Bolts 111 0.30 Desk Chair 1 98.00 Garden Hose 11 16.90 Copper "
         "Pipe 25 3.75"},
        {"far_dashes.png", "96.34 817.42 ? 3,678.68 ? 1,205.35 ? 972.43 15.71 819.88"},
        {"brackets.png", "ABBREVIATED FORM, A PCI (P) BUS NUMBER (0), A"},
        {"lost_thin_strokes.png",
         "and the old ladder stood behind the house, while the children held on to the handle"},
        {"ticked_price.png", "Milk 2 x 0.50 1.00"},
        {"light_type.png", "Queen Anne as a muse seen on a moor"}, // whose Q is as sparse as a tick
        {"false_stop.png", "TIME: 15346300"},                      // whose last 0 was taken for one and a full stop
        {"broad_figures.png", "16 95"},                            // whose 9 and 5 were each read as two
        {"soft_stops.png", "It was built in 1950. They paid 23.60. Born in 1896. She died in 1934. We had 27."},
        {"low_capital.png", "clarify the configuration of the main Linux server pro-"},
        {"undotted.png", "Intangible assets 50,832 62,580"},
        {"feet.png", "The boat is 42 ft"},
        {"old_phone.png", "Call 5 02 71"}, // whose figures are as low as small letters
        {"tall_total.png", "31.45"},       // in letters of double height
        {"few_dashes.png", "SUBTOTAL 22.56 TOTAL 23.95 CASH 50.00 CHANGE 26.05"}, // below an amount
        {"cut_figures.png", "SUBTOTAL 22.56 TOTAL 23.95 CASH 50.00"},             // by a line
    };
    for (const auto &[file, text] : cases) {
        const ReadPage page((QV_TEST_DATA "/" + std::string(file)).c_str());
        CHECK(page.text() == text);
        for (const LETTER &letter : page.letters())
            CHECK((letter.style & LETTER_STYLE_ITALIC) == 0);
    }
}

TEST_CASE("a 4 whose thin strokes are pale is no 1")
{
    const std::string text = ReadPage(QV_TEST_DATA "/pale_fours.png").text();
    CHECK_MESSAGE(text.find("9.594,00") != text.npos, text);
}

TEST_CASE("a point is none of the commas that other pages have")
{
    Sheet sheet(900, 400, 150);
    sheet.font(URW + "URWGothic-BookOblique.otf", 12);
    for (const char32_t *line : {U"1.1 What is it", U"1.3 Copying", U"8.4 Filter", U"9.1 Events", U"14.2 Notes"}) {
        sheet.write(line);
        sheet.newline();
    }
    const ReadPage page(sheet, true);
    CHECK(letters_read(page) == letters_set(sheet));
}

TEST_CASE("lines whose letters touch are read apart")
{
    Sheet sheet(1600, 500, 200);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 20);
    sheet.margins(100, 1500);
    sheet.move(100, 150);
    sheet.write(U"playing my big game");
    sheet.move(100, 205); // tails and ascenders meet
    sheet.write(U"with the old ball");
    const ReadPage page(sheet);
    CHECK(page.text() == "playing my big game with the old ball");
}

TEST_CASE("rows that nearly touch are read apart")
{
    Sheet sheet(900, 400, 300);
    sheet.font(URW + "NimbusSans-Bold.otf", 10);
    int baseline = 100;
    for (const char32_t *row :
         {U"BOSTON 4588 35.55", U"LISBON 2741 19.12", U"GENEVA 9334 36.48", U"DENVER 7812 46.28"}) {
        sheet.move(100, baseline);
        sheet.write(row);
        baseline += 34; // a capital is 30 pixels high
    }
    const ReadPage page(sheet);
    CHECK(page.text() == "BOSTON 4588 35.55 LISBON 2741 19.12 GENEVA 9334 36.48 DENVER 7812 46.28");
}

TEST_CASE("a closing quotation mark stays in its line, however close the tails above it are")
{
    Sheet sheet(1300, 500, 300);
    sheet.font(URW + "C059-Roman.otf", 10);
    for (const char32_t *line : {U"a gypsy, a puppy, a jolly guppy,", U"cannot save us or me.\u201D",
                                 U"a gypsy, a puppy, a jolly guppy,", U"nor can our saucer.\u201D"}) {
        sheet.write(line);
        sheet.newline();
    }
    const ReadPage page(sheet);
    const std::vector<LETTER> letters = page.letters();
    CHECK(std::ranges::count(letters, 0x201D, &LETTER::code) == 2);
}

TEST_CASE("a letter beside the foot of a large initial stays in its line")
{
    Sheet sheet(1500, 500, 300);
    sheet.font(URW + "C059-Roman.otf", 50);
    sheet.move(100, 216);
    sheet.write(U"S");
    sheet.font(URW + "C059-Roman.otf", 10);
    int y = 100;
    for (const char32_t *line :
         {U"he sighed, and then she", U"wandered about the house", U"with the look of a puppy."}) {
        sheet.move(250, y);
        sheet.write(line);
        y += 58;
    }
    const ReadPage page(sheet);
    CHECK(page.text() == "She sighed, and then she wandered about the house with the look of a puppy.");
}

TEST_CASE("an apostrophe above the letter beside it is read")
{
    Sheet sheet(1600, 300, 300);
    sheet.font(URW + "NimbusSans-Regular.otf", 10);
    sheet.write(U"They spoke of the moon");
    for (const char32_t *part : {U"\u2019", U"s orbit and of Edmund", U"\u2019", U"s course"}) {
        const SetLetter last = sheet.letters.back();
        sheet.move(last.unicode == U'\u2019' ? last.left - 1 : last.right, last.baseline);
        sheet.write(part);
    }
    const ReadPage page(sheet, true);
    CHECK(letters_read(page) == letters_set(sheet));
}

TEST_CASE("two page numbers of an index are two, and thousands are one number")
{
    const std::pair<const char32_t *, const char32_t *> lines[] = {
        {U"resume ", U"10, 752"},     {U"language ", U"20, 828"}, {U"abstract ", U"7, 392"},
        {U"translation ", U"9, 490"}, {U"folders ", U"20,828"},   {U"files ", U"1,752"}};
    Sheet sheet(900, 700, 300);
    std::string expected;
    for (const auto &[word, numbers] : lines) {
        sheet.font(URW + "NimbusMonoPS-Regular.otf", 10);
        sheet.write(word);
        sheet.font(URW + "NimbusRoman-Regular.otf", 10);
        sheet.write(numbers);
        sheet.newline(1.3);
        for (const char32_t *text : {word, numbers})
            expected += ascii(text);
        expected += ' ';
    }
    const ReadPage page(sheet);
    CHECK(page.text() + " " == expected);
}

TEST_CASE("numbers are parted by spaces, not by the narrow ones")
{
    for (const std::string font : {"NimbusSans-Regular.otf", "NimbusRoman-Regular.otf", "NimbusMonoPS-Regular.otf"}) {
        CAPTURE(font);
        Sheet sheet(1600, 500, 300);
        sheet.font(URW + font, 10);
        sheet.write(U"rows 11 1110 2011 17 1 1.11 and ten more");
        const ReadPage page(sheet);
        CHECK(page.text() == "rows 11 1110 2011 17 1 1.11 and ten more");
    }
}

TEST_CASE("the digits of a till are one number, however far apart")
{
    Sheet sheet(600, 200, 300);
    sheet.font(DEJAVU + "DejaVuSansMono.ttf", 8);
    int x = 100;
    for (char32_t digit : std::u32string_view(U"15.21")) {
        sheet.move(x, 100);
        sheet.write({digit});
        x += 29;
    }
    const ReadPage page(sheet);
    CHECK(page.text() == "15.21");
}

TEST_CASE("heads and names in the cells of a table are read as they are printed")
{
    const std::vector<std::vector<std::u32string>> rows = {{U"Account", U"Q1", U"Q2"},
                                                           {U"Insurance", U"44,951", U"11,597"},
                                                           {U"Income", U"82,417", U"64,153"},
                                                           {U"Wages", U"95,810", U"50,714"},
                                                           {U"Heating", U"71,342", U"28,601"}};
    Sheet sheet(1800, 600, 300);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 10);
    std::string expected;
    for (size_t row = 0; row < rows.size(); ++row)
        for (size_t column = 0; column < rows[row].size(); ++column) {
            sheet.move(100 + int(column) * 600, 100 + int(row) * 75);
            sheet.write(rows[row][column]);
            expected += ascii(rows[row][column]) + ' ';
        }
    Page page(sheet);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() + ' ' == expected);
}

TEST_CASE("groups are read in a column of their own that nothing but white parts from others")
{
    const std::vector<std::u32string> groups = {U"II", U"I", U"III", U"II", U"I", U"III"};
    Sheet sheet(1000, 600, 300);
    sheet.font(URW + "NimbusSansNarrow-Regular.otf", 10);
    for (size_t row = 0; row < groups.size(); ++row)
        for (const auto &[x, text] : {std::pair(100, U"Anna"), {400, groups[row].c_str()}, {700, U"34,10"}}) {
            sheet.move(x, 100 + int(row) * 60);
            sheet.write(text);
        }
    CHECK(letters_read(ReadPage(sheet, true)) == letters_set(sheet));
}

TEST_CASE("in a zone for digits they keep their places, whatever stands beside them")
{
    for (const std::string font : {"P052-Roman.otf", "NimbusSans-Regular.otf"}) {
        CAPTURE(font);
        Sheet sheet(1600, 300, 300);
        sheet.font(URW + font, 11);
        sheet.write(U"Invoice 48213 March");
        Page page(sheet);
        page.add_zone({0, 0, 1600, 300}, CHR_DIGIT);
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == "48213");
        CHECK(std::abs(page.letters().front().left - sheet.letters[7].left) <= 1);
    }
}

TEST_CASE("a zone that passes over some signs has all of its letters and digits")
{
    const struct {
        int32_t filter;
        std::u32string written;
        std::string text;
    } cases[] = {
        {CHR_UPPER | CHR_LOWER | CHR_DIGIT, U"Part AB-123/4 ready", "Part AB 123 4 ready"},
        {CHR_UPPER | CHR_LOWER | CHR_DIGIT, U"Sie k\u00F6nnen, f\u00FCr Anna", "Sie k?nnen f?r Anna"},
        {CHR_ALL & ~CHR_OTHER, U"Part AB-123/4 ready", "Part AB-123 4 ready"},
        {CHR_ALL & ~CHR_OTHER, U"It costs 35 \u20AC at 20 \u00B0C", "It costs 35 at 20 C"},
    };
    for (const auto &c : cases) {
        Sheet sheet(1600, 300, 300);
        sheet.font(URW + "NimbusSans-Regular.otf", 11);
        sheet.write(c.written);
        Page page(sheet);
        page.add_zone({0, 0, 1600, 300}, c.filter);
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == c.text);
    }
}

TEST_CASE("words begin where a space stands, whatever signs they hold")
{
    const struct {
        std::string font;
        double points;
        const char32_t *text;
    } cases[] = {
        {URW + "P052-Roman.otf", 9, U"+7.4%"},
        {URW + "P052-Roman.otf", 9, U"https://ports.org/ships/tons"},
        {URW + "NimbusRoman-Italic.otf", 12, U"E-mail: fiona.quigley@quill-and-ink.com"},
        {URW + "NimbusRoman-Italic.otf", 12, U"See http://www.river-mills.net/visit"},
        {URW + "NimbusMonoPS-Regular.otf", 10, U"Chapter XXI. Henry V, part 62(b)(vi) [17]"},
        {DEJAVU + "DejaVuSansMono.ttf", 8, U"Mail: wilhelmina.sales@example.co.uk"},
        {DEJAVU + "DejaVuSerif.ttf", 8, U"Olive oil, 21 / 44 and 15"},
        {URW + "NimbusMonoPS-Regular.otf", 10, U"Write to anna77@web.de today"}, // its @ is as narrow as a zero
        {URW + "NimbusSans-Regular.otf", 10, U"~ 5 km, 8 mm, 3 > 2 and 7 < 40"},
        {URW + "NimbusSans-Regular.otf", 10, U"I buy cola, 0.5 l 3.20, and cleaner, 5 l"},
        {URW + "P052-Roman.otf", 10, U"Pale ale 0.5 l and 0.33 l"},
        {URW + "NimbusRoman-Italic.otf", 8.64, U"Card CR03B has TL084 at 0x0F, York is YO24"},
        {URW + "NimbusRoman-BoldItalic.otf", 8.64, U"Stout 4 cl, sugar 30 g, 24 cm"},
        {URW + "NimbusRoman-Regular.otf", 10, U"It lasts from the 1st of July, 11pm, as a list says"},
        {URW + "P052-Roman.otf", 8.16, U"It is a lead of a kind, in a year"},
        {URW + "P052-Bold.otf", 9, U"BALANCE SHEET"},
        {URW + "NimbusSans-Regular.otf", 10, U"ADDED TO THE RECORD (OR BODY)"},
        {URW + "NimbusRoman-Bold.otf", 9, U"Ctrl + N"},
        {URW + "C059-Roman.otf", 8, U"A & B"},
        {URW + "NimbusSans-Regular.otf", 9, U"Calls to mobiles, 1 h 05 min"},
        {URW + "NimbusSans-Regular.otf", 11, U"BinaryInputError"},
        {DEJAVU + "DejaVuSans.ttf", 8, U"if (^a) then 2^31 of newLISP is HCD001E, not d(CL^2)"},
        {DEJAVU + "DejaVuSans.ttf", 8, U"layers of GaAlAs on glass"},
        {URW + "NimbusSans-Regular.otf", 10, U"The package Rcpp has its own file, see the folder src"},
        {URW + "C059-Roman.otf", 9, U"The package Rcpp has its own file, see the folder src"},
        {URW + "P052-Roman.otf", 9, U"\"I\" is what she said, and \"I know\""},
        {URW + "URWGothic-Book.otf", 12, U"of all"},
        {URW + "URWBookman-Light.otf", 10, U"(34,146)"},
        {URW + "NimbusSans-Italic.otf", 11, U"The X server is on, and plan V was dropped"},
        {URW + "NimbusRoman-Regular.otf", 10, U"Answer yes () or no () below"}, // boxes to tick, not calls
        {URW + "NimbusSans-Regular.otf", 10, U"The ldap module for it"},        // an I looks the same
        {URW + "NimbusSans-Regular.otf", 10, U"Irene Bradley, Howth"},
        {URW + "P052-Roman.otf", 9, U"files in /etc/ and /home/ are kept"},
        {URW + "NimbusSans-Regular.otf", 11, U"xiv"},
        {URW + "P052-Roman.otf", 11, U"viii"},
        {URW + "P052-Roman.otf", 11, U"iii"},
        {DEJAVU + "DejaVuSans-ExtraLight.ttf", 8.64, U"A small cake came on a lead, and in a while we all looked"},
    };
    for (const auto &[font, points, line] : cases) {
        Sheet sheet(1600, 200, 300);
        sheet.font(font, points);
        sheet.write(line);
        const ReadPage page(sheet);
        CHECK(page.text() == ascii(line));
    }
}

TEST_CASE("a heading keeps the space before its bracket, however closely it is set")
{
    constexpr int SPACE = 6, Y = 100; // pixels
    Sheet sheet(800, 200, 300);
    sheet.font(URW + "NimbusSans-Bold.otf", 9);
    sheet.move(100, Y);
    sheet.write(U"COMPANY");
    sheet.move(sheet.letters.back().right + SPACE, Y);
    sheet.write(U"(TICKER)");
    const ReadPage page(sheet);
    CHECK(page.text() == "COMPANY (TICKER)");
}

TEST_CASE("thin strokes of a grey page count, and an x within a code is no multiplication")
{
    const std::string latin = "eu eros erat et consectetuer imperdiet eleifend",
                      narrow = "I would like a list of fifty likely lilies, as he likes it"; // strokes among strokes
    const struct {
        const char *font;
        double points;
        int resolution;
        std::string text;
    } cases[] = {{"NimbusRoman-Regular.otf", 5, 300, latin},
                 {"URWBookman-Light.otf", 7, 200, latin},
                 {"P052-Roman.otf", 6, 200, latin},
                 {"NimbusSans-Italic.otf", 12, 150, "Hex codes such as FF11, AB11, 0x11 and 0x80"},
                 {"NimbusSansNarrow-Regular.otf", 7, 300, narrow},
                 {"NimbusSansNarrow-Regular.otf", 8, 300, narrow}};
    for (const auto &c : cases) {
        CAPTURE(c.font);
        Sheet sheet(1600, 500, c.resolution);
        sheet.font(URW + c.font, c.points);
        sheet.write({c.text.begin(), c.text.end()});
        const ReadPage page(sheet, true);
        CHECK(page.text() == c.text);
    }
}

TEST_CASE("letters of a coarse scan are read, also those of a typewriter, which stand in step like a leader")
{
    const char32_t *const lines[] = {U"sending a few hundred men to see the", U"declines in construction makes sense",
                                     U"advisers are recommending the change", U"entertain themselves previously then",
                                     U"nor was he there during the last hours"};
    for (const double points : {8, 9, 10}) {
        CAPTURE(points);
        Sheet sheet(600, 200, 100);
        sheet.font(URW + "NimbusMonoPS-Regular.otf", points);
        std::string text;
        for (const char32_t *line : lines) {
            sheet.write(line);
            sheet.newline();
            text += (text.empty() ? "" : " ") + ascii(line);
        }
        Page page(sheet, true);
        REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == text);
    }
}

TEST_CASE("grey print is read that a copier has drawn with dots")
{
    constexpr int DOT = 2; // pixels
    const std::u32string text = U"Charge Initiation Date 05/28/2015 15:36 Statute 895.03";
    for (const double points : {11, 12}) {
        CAPTURE(points);
        Sheet sheet(1700, 300, 200);
        sheet.font(URW + "NimbusSans-Regular.otf", points);
        sheet.write(text);
        for (int y = 0; y < sheet.height(); y += DOT)
            for (int x = DOT - y % (2 * DOT); x < sheet.width(); x += 2 * DOT)
                sheet.rule(x, y, DOT, DOT, 0);
        const ReadPage page(sheet, true);
        CHECK(page.text() == ascii(text));
    }
}

TEST_CASE("a single mark on a blank page is no letter")
{
    const SIZE ovals[] = {{36, 65}, {48, 85}};
    for (const SIZE &oval : ovals) { // with a slit
        CAPTURE(oval.cx);
        Sheet sheet(300, 300, 300);
        for (int y = 0; y < oval.cy; ++y) {
            const double fromMiddle = 2.0 * y / oval.cy - 1;
            const int half = int(oval.cx / 2.0 * std::sqrt(1 - fromMiddle * fromMiddle));
            sheet.rule(150 - half, 100 + y, 2 * half + 1, 1);
        }
        sheet.rule(150, 100, 4, oval.cy / 2, 0);
        Page page(sheet, true);
        page.add_whole_page();
        CHECK(ZovRecognize(page, ".") == ZOV_OCR_NO_TEXT);
    }
}

TEST_CASE("a small value of a form keeps its colon, and an amount its minus sign")
{
    struct Case {
        const char *font;
        double points;
        int resolution;
        std::u32string value;
    };
    const Case cases[] = {{"NimbusSans-Regular.otf", 10, 150, U": Oil"}, {"C059-Roman.otf", 7, 200, U"-4.87"}};
    for (const Case &c : cases) {
        CAPTURE(c.font);
        Sheet sheet(5 * c.resolution, 2 * c.resolution, c.resolution);
        sheet.font(URW + c.font, c.points);
        sheet.write(U"The price is known");
        sheet.newline();
        sheet.write(c.value);
        CHECK(ReadPage(sheet).text() == "The price is known " + ascii(c.value));
    }
}

TEST_CASE("dashes between doses are no points")
{
    for (const char *const font : {"NimbusRoman-Regular.otf", "NimbusSansNarrow-Regular.otf", "C059-Roman.otf"}) {
        CAPTURE(font);
        Sheet sheet(700, 200, 200);
        sheet.font(URW + font, 12);
        sheet.write(U"1 \u2013 0 \u2013 1");
        CHECK(ReadPage(sheet, true).text().find('.') == std::string::npos);
    }
}

TEST_CASE("a faint dash is no space")
{
    Sheet sheet(1600, 300, 300);
    sheet.font(URW + "NimbusRoman-Regular.otf", 10);
    sheet.write(U"pages 303\u2013312 and 31\u201338");
    for (const SetLetter &letter : sheet.letters)
        if (letter.unicode == U'\u2013')
            sheet.rule(letter.left, letter.top, letter.right - letter.left, letter.bottom - letter.top, 110);
    const ReadPage page(sheet, true);
    std::string text = page.text();
    std::replace(text.begin(), text.end(), '?', '-'); // a long one is no ASCII
    CHECK(text == "pages 303-312 and 31-38");
}

TEST_CASE("capitals that stand as evenly as a typewriter's are words")
{
    Sheet sheet(500, 100, 100);
    sheet.font(URW + "NimbusSans-Regular.otf", 7);
    sheet.write(U"TODAY RETURN AMOUNT COUPON");
    const ReadPage page(sheet, true);
    CHECK(page.text() == "TODAY RETURN AMOUNT COUPON");
}

TEST_CASE("a capital whose ends run into its middle is no paragraph sign")
{
    Sheet sheet(900, 200, 200);
    sheet.font(DEJAVU + "DejaVuSansMono.ttf", 7);
    sheet.write(U"KNIFE SET *S 5.50 22.50 S");
    for (const SetLetter &letter : sheet.letters)
        if (letter.unicode == U'S' || letter.unicode == U'5') {
            const int reach = (letter.bottom - letter.top) / 8, middle = (letter.top + letter.bottom) / 2;
            for (const int left : {letter.left, letter.right - 2})
                sheet.rule(left, middle - reach, 2, 2 * reach, 200);
        }
    const ReadPage page(sheet, true);
    CHECK(page.text() == "KNIFE SET *S 5.50 22.50 S");
    CHECK(ReadPage(QV_TEST_DATA "/lone_figures.png").text().find("Salt 5 76.10") != std::string::npos);
}

TEST_CASE("the paragraph signs of small print stay")
{
    Sheet sheet(900, 200, 300);
    sheet.font(URW + "NimbusRoman-Regular.otf", 7);
    sheet.write(U"(§ 4) §§ 7, § 12 BGB; 3 § lagen (2)");
    CHECK(letters_read(ReadPage(sheet)) == letters_set(sheet));
}

TEST_CASE("faint dots are no space, neither in a price nor before a number")
{
    constexpr uint8_t FAINT = 110;
    Sheet sheet(1600, 300, 300);
    sheet.font(URW + "NimbusSans-Regular.otf", 9);
    sheet.write(U"Fax : 4021 1233 Cement 16.96 and 73.18");
    for (const SetLetter &letter : sheet.letters)
        if (letter.unicode == U'.' || letter.unicode == U':') {
            const int side = letter.right - letter.left;
            for (const int top : {letter.top, letter.bottom - side})
                sheet.rule(letter.left, top, side, side, FAINT);
        }
    const ReadPage page(sheet, true);
    CHECK(page.text() == "Fax : 4021 1233 Cement 16.96 and 73.18");
}

TEST_CASE("a piece of type may hold three letters")
{
    Sheet sheet(900, 200, 300);
    sheet.font(URW + "NimbusMonoPS-Regular.otf", 10);
    sheet.write(U"O\uFB03ce supplies");
    const ReadPage page(sheet);
    CHECK(page.text() == "Office supplies");
}

TEST_CASE("capitals with much room behind them belong to their words")
{
    constexpr int ROOM = 8; // pixels
    Sheet sheet(1800, 150, 300);
    sheet.font(URW + "NimbusRoman-Regular.otf", 10);
    int x = 100;
    for (const char32_t *piece : {U"The D", U"ivision has C", U"ontrol of N disks on the D", U"esign"}) {
        sheet.move(x, 80);
        sheet.write(piece);
        x = sheet.letters.back().right + ROOM;
    }
    const ReadPage page(sheet);
    CHECK(page.text() == "The Division has Control of N disks on the Design");
}
