// Tables as a typewriter or a line printer makes them: rows close below each other, and hyphens for lines.
#include "page.h"

namespace {

const std::vector<std::vector<std::string>> ROWS = {
    {"Date", "Account", "Ref", "Balance"},         {"02/06", "Postage", "1435", "5,161.13"},
    {"03/04", "Training", "9840", "4,743.64"},     {"03/07", "Travel", "9665", "4,073.49"},
    {"05/04", "Legal supply", "9866", "2,646.18"}, {"06/09", "Rent", "4330", "2,296.89"},
    {"07/10", "Bank charges", "2485", "2,843.74"}, {"08/02", "Postage", "6562", "2,303.98"}};

void write_at(Sheet &sheet, int x, int y, const std::string &text)
{
    sheet.move(x, y);
    sheet.write({text.begin(), text.end()});
}

// Writes a table without lines, cell by cell, and reads it.
void check_table(Sheet &sheet, const std::vector<std::vector<std::string>> &rows, POINT first, POINT step)
{
    std::string text;
    for (size_t r = 0; r < rows.size(); ++r)
        for (size_t c = 0; c < rows[r].size(); ++c) {
            write_at(sheet, first.x + step.x * int(c), first.y + step.y * int(r), rows[r][c]);
            text += (text.empty() ? "" : " ") + rows[r][c];
        }
    Page page(sheet, true);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == text);
}

// A worn ribbon prints its weave, and its typewriter strikes some letters weakly. The paper is grainy, the scanner soft.
void wear(Sheet &sheet, const std::u32string &weak, int weave, int paper)
{
    constexpr int INK = 150, GRAIN = 28; // levels
    constexpr int WEAK = 35;             // percent
    const int width = sheet.width(), height = sheet.height();
    uint32_t random = 1;
    const auto below = [&](int most) {
        random = random * 1664525 + 1013904223;
        return int((random >> 16) % uint32_t(most));
    };
    std::vector<int> ink(size_t(width) * size_t(height), 100), levels(ink.size());
    for (const SetLetter &letter : sheet.letters)
        if (weak.find(letter.unicode) != weak.npos)
            for (int y = letter.top; y < letter.bottom; ++y)
                std::fill_n(&ink[size_t(y) * size_t(width) + size_t(letter.left)], letter.right - letter.left, WEAK);
    std::vector<int> threads((size_t(width)));
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            if (x % 2 == 0 && y % 2 == 0)
                threads[size_t(x / 2)] = 100 - below(weave);
            const size_t at = size_t(y) * size_t(width) + size_t(x);
            levels[at] = paper + below(2 * GRAIN) - GRAIN +
                         (sheet.is_black(x, y) ? INK * ink[at] / 100 * threads[size_t(x / 2)] / 100 : 0);
        }
    for (int y = 1; y + 1 < height; ++y)
        for (int x = 1; x + 1 < width; ++x) {
            int sum = 0;
            for (int i = 0; i < 9; ++i)
                sum += levels[size_t(y + i / 3 - 1) * size_t(width) + size_t(x + i % 3 - 1)];
            sheet.rule(x, y, 1, 1, uint8_t(std::max(0, sum / 9)));
        }
}

} // namespace

TEST_CASE("typed rows keep their commas and tails, and the hyphens between them are no text")
{
    constexpr int LEFT = 150, TOP = 150, ROW = 38, SIGN = 25;
    constexpr int COLUMNS[] = {0, 9, 25, 32}, WIDTH = 40; // signs
    Sheet sheet(1400, 600, 300);
    sheet.font(DEJAVU + "DejaVuSansMono.ttf", 10);
    std::string text;
    for (size_t r = 0; r < ROWS.size(); ++r)
        for (size_t c = 0; c < ROWS[r].size(); ++c) {
            write_at(sheet, LEFT + COLUMNS[c] * SIGN, TOP + int(r + (r > 0)) * ROW, ROWS[r][c]);
            text += (text.empty() ? "" : " ") + ROWS[r][c];
        }
    write_at(sheet, LEFT, TOP + ROW, std::string(WIDTH, '-'));
    Page page(sheet, true);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    REQUIRE(CImage::CheckHandle(page)->Zone(0).Table());
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == text);
}

TEST_CASE("zeros with a dot are figures, and the dates of an account no balls of a list")
{
    Page page(QV_TEST_DATA "/dotted_zeros.png");
    REQUIRE(ZovPreprocessImg(page) == ZOV_OK);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    const std::string text = page.text();
    for (const char *const date : {"01 MAR", "02 MAR", "03 MAR", "04 MAR"})
        CHECK_MESSAGE(text.find(date) != text.npos, date);
}

TEST_CASE("the dot of a small zero touches its ring")
{
    Sheet sheet(900, 200, 100);
    sheet.font(DEJAVU + "DejaVuSansMono.ttf", 6);
    sheet.write(U"Total 0% supplies 0.72 and 16.80"); // @.72
    const ReadPage page(sheet, true);
    CHECK(page.text() == "Total 0% supplies 0.72 and 16.80");
}

TEST_CASE("zeros with a dot stay zeros on a coarse scan and on striped paper")
{
    CHECK(ReadPage(QV_TEST_DATA "/coarse_dates.png").text() ==
          "02 MAR TRANSFER ELLISON 02 MAR CARD PAYMENT LAWSON 03 MAR DIRECT DEBIT LAWSON 03 MAR TRANSFER OSBORNE "
          "04 MAR CHEQUE SANDERS"); // ©2
    const std::string text = ReadPage(QV_TEST_DATA "/soft_zeros.png").text();
    CHECK(text.find("0.2177") != text.npos); // 6.2177
}

TEST_CASE("a colon between two figures is none")
{
    const ReadPage page(QV_TEST_DATA "/colons.png"); // 11242
    CHECK(page.text().find("11:42") != std::string::npos);
}

TEST_CASE("signs tell where a train does not stop, also when they are small")
{
    const std::vector<std::vector<std::string>> rows = {{"Evesham", "05:44", "06:37", "08:50"},
                                                        {"Oxford", "06:11", "-", "09:17"},
                                                        {"Exeter", "..", "07:13", "09:26"},
                                                        {"Norwich", "06:56", "|", "-"},
                                                        {"Malvern", "07:05", "07:58", "10:11"}};
    Sheet sheet(1300, 500, 300);
    sheet.font(URW + "C059-Roman.otf", 10);
    check_table(sheet, rows, {150, 100}, {250, 52});
}

TEST_CASE("numerals alone in their cells are no bars")
{
    const std::vector<std::vector<std::string>> rows = {{"Substance", "Group", "Class"}, {"Acetone", "II", "3"},
                                                        {"Cyanide", "I", "6"},           {"Paraffin", "III", "9"},
                                                        {"Petrol", "II", "3"},           {"Chlorine", "I", "2"}};
    for (const char *const typeface : {"DejaVuSans.ttf", "DejaVuSerif.ttf"}) {
        CAPTURE(typeface);
        Sheet sheet(1300, 600, 300);
        sheet.font(DEJAVU + typeface, 10);
        check_table(sheet, rows, {150, 100}, {350, 70});
    }
}

TEST_CASE("codes keep the letter that the others of their column have, and numbers stay")
{
    const std::vector<std::vector<std::string>> rows = {{"E11.9", "Diabetes", "11"},  {"J45.0", "Asthma", "58"},
                                                        {"O80", "Delivery", "10"},    {"Z95.5", "Stent", "295"},
                                                        {"I10", "Hypertension", "1"}, {"S72.0", "Broken hip", "572"},
                                                        {"G20", "Parkinson", "80"},   {"820", "No code", "15"}};
    for (const char *font : {"NimbusSans-Regular.otf", "P052-Roman.otf"}) {
        CAPTURE(font);
        Sheet sheet(1300, 700, 200);
        sheet.font(URW + font, 11);
        check_table(sheet, rows, {150, 100}, {300, 60});
    }
}

TEST_CASE("what a typewriter wrote into a cell is one word")
{
    const std::vector<std::vector<std::string>> rows = {
        {"A843-94", "Bracket", "446", "26.91"}, {"A843-66", "Battery", "567", "56.29"},
        {"A800-27", "Washer", "161", "42.11"},  {"C458-37", "Hinge", "1157", "8800.00"},
        {"D988-38", "Spring", "46", "137.45"},  {"A424-11", "Relay", "11", "91.09"}};
    Sheet sheet(1100, 500, 200);
    sheet.font(URW + "NimbusMonoPS-Regular.otf", 9);
    check_table(sheet, rows, {100, 80}, {220, 40});
}

TEST_CASE("a till leaves room behind its points, and prints no comma in a column of them")
{
    constexpr int SIGN = 25, AMOUNT = 900, TAIL = 6;
    const std::vector<std::pair<std::string, std::string>> rows = {
        {"Subtotal", "68.87"}, {"Service charge", "10.00"}, {"Tax", "4.13"},     {"Total", "83.00"},
        {"Cash", "100.00"},    {"Change", "17.00"},         {"Tax rate", "6.00"}};
    Sheet sheet(1400, 600, 300);
    sheet.font(DEJAVU + "DejaVuSansMono.ttf", 10);
    std::string text;
    for (size_t r = 0; r < rows.size(); ++r) {
        const auto &[label, amount] = rows[r];
        const int y = 100 + 60 * int(r);
        write_at(sheet, 150, y, label);
        for (size_t i = 0; i < amount.size(); ++i) {
            const bool isPoint = amount[i] == '.', isFaded = isPoint && (label == "Tax" || label == "Total");
            write_at(sheet, AMOUNT + SIGN * int(i + 6 - amount.size()) - (isPoint ? SIGN / 4 : 0),
                     y - (isFaded ? TAIL : 0), isFaded ? "," : amount.substr(i, 1));
        }
        text += (text.empty() ? "" : " ") + label + " " + amount;
    }
    Page page(sheet, true);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == text);
}

TEST_CASE("a till's amounts are whole on a receipt that is not flat, and sentences in other print end at their figures")
{
    constexpr int SIGN = 25, BENT = 5, EACH = 9; // pixels, letters
    const std::vector<std::string> rows = {"GOODS SOLD ARE NOT RETURNABLE", "SUBTOTAL       RM20.40",
                                           "SERVICE CHARGE  RM3.80",        "CASH           RM50.00",
                                           "YOUR CHANGE    RM25.80",        "THANK YOU PLEASE COME AGAIN"};
    for (const int aside : {-SIGN / 4, SIGN / 4}) { // the points
        Sheet sheet(1000, 500, 300);
        sheet.font(DEJAVU + "DejaVuSansMono.ttf", 10);
        for (size_t r = 0; r < rows.size(); ++r)
            for (size_t i = 0; i < rows[r].size(); ++i)
                write_at(sheet,
                         100 + SIGN * int(i) + (rows[r][i] == '.' ? aside : 0) + (int(i + r) % EACH == 0 ? BENT : 0),
                         80 + 60 * int(r), rows[r].substr(i, 1));
        const std::string text = ReadPage(sheet).text();
        for (const char *const amount : {"20.40", "3.80", "50.00", "25.80"})
            CHECK_MESSAGE(text.find(amount) != text.npos, text);
    }

    Sheet prose(2500, 200, 300);
    prose.font(URW + "NimbusSans-Regular.otf", 10);
    prose.write(
        U"The bridge over the river was built in 1998. 20 men worked on its wooden arches for nearly two years.");
    CHECK(ReadPage(prose).text() ==
          "The bridge over the river was built in 1998. 20 men worked on its wooden arches for nearly two years.");

    Sheet capitals(1500, 500, 300); // nearly as even as a till's
    capitals.font(URW + "C059-Roman.otf", 10);
    int y = 80;
    for (const char32_t *const row :
         {U"ANSWER HARBOUR PAPER CORNER MARKET", U"NUMBER ISLAND SUMMER COUNTRY RIVER", U"CHURCH DOCTOR STATION BRIDGE",
          U"ANCHOR 5.5 3 HARBOUR 8.5 7 GARDEN 4.5 6", U"BUILT IN 1998. 20 MEN WORKED ON IT"}) {
        capitals.move(100, y += 60);
        capitals.write(row);
    }
    const std::string even = ReadPage(capitals).text();
    for (const char *const kept : {"ANCHOR 5.5 3 HARBOUR 8.5 7 GARDEN 4.5 6", "1998. 20 MEN"})
        CHECK_MESSAGE(even.find(kept) != even.npos, even);

    const std::string list = ReadPage(QV_TEST_DATA "/listed_counts.png").text();
    CHECK_MESSAGE(list.find("NO2. 40 WASHERS OF STEEL") != list.npos, list);
}

TEST_CASE("numbers that a typewriter lists are no amounts, nor are the pages of an index")
{
    Sheet list(1200, 400, 200);
    list.font(DEJAVU + "DejaVuSansMono.ttf", 10);
    std::string text;
    for (const std::u32string line : {U"8. 9 3/4 planks of pine from the market", U"9. 3 1/2 cups of white varnish",
                                      U"Ordered on May 12, 8 3/4 hours before noon"}) {
        list.write(line);
        list.newline();
        text += (text.empty() ? "" : " ") + ascii(line);
    }
    CHECK(ReadPage(list).text() == text);

    const std::u32string entries[][2] = {{U"lantern village ", U"18, 22, 30, 36, 50"},
                                         {U"captain harbour ", U"17, 20, 53, 88"},
                                         {U"energy transport ", U"72, 76"},
                                         {U"orchard summer ", U"13, 33, 37"},
                                         {U"kitchen window ", U"24, 58, 67, 68"}};
    for (const std::string figures :
         {"NimbusSans-Regular.otf", "NimbusRoman-Regular.otf"}) { // the second as even as the entries
        Sheet index(1200, 400, 200);
        text.clear();
        for (const auto &[entry, pages] : entries) {
            index.font(DEJAVU + "DejaVuSansMono.ttf", 9);
            index.write(entry);
            index.font(URW + figures, 11);
            index.write(pages);
            index.newline();
            text += (text.empty() ? "" : " ") + ascii(entry + pages);
        }
        CHECK(ReadPage(index).text() == text);
    }
}

TEST_CASE("points that grew are no commas on a receipt that has none, in whatever column they stand")
{
    constexpr int SIGN = 25, ROW = 60, TAIL = 6;
    const std::vector<std::pair<std::string, std::string>> rows = {
        {"SUBTOTAL", "20.40"}, {"SERVICE", "1.15"}, {"TOTAL", "21.55"}, {"CASH", "25.00"}, {"CHANGE", "3.45"}};
    Sheet sheet(1200, 500, 300);
    sheet.font(DEJAVU + "DejaVuSansMono.ttf", 10);
    for (int r = 0; r < int(rows.size()); ++r) {
        const auto &[label, amount] = rows[size_t(r)];
        write_at(sheet, 100, 80 + ROW * r, label);
        for (int i = 0; i < int(amount.size()); ++i) {
            const bool hasGrown = amount[size_t(i)] == '.' && r % 2 == 1;
            write_at(sheet, 400 + SIGN * (3 * r + i), 80 + ROW * r - (hasGrown ? TAIL : 0),
                     hasGrown ? "," : amount.substr(size_t(i), 1));
        }
    }
    const std::string text = ReadPage(sheet).text();
    for (const auto &[label, amount] : rows)
        CHECK_MESSAGE(text.find(amount) != text.npos, text);
}

TEST_CASE("a comma close to its figure is none of the points around it")
{
    constexpr int SIGN = 25, ROW = 60, CLOSE = 12;
    const std::vector<std::pair<std::string, std::string>> rows = {
        {"SUBTOTAL", "20.40"}, {"SERVICE", "1.15"}, {"TOTAL", "21.55"}, {"SEE PAGES", "28,95"}};
    Sheet sheet(1200, 500, 300);
    sheet.font(DEJAVU + "DejaVuSansMono.ttf", 10);
    for (int r = 0; r < int(rows.size()); ++r) {
        const auto &[label, number] = rows[size_t(r)];
        write_at(sheet, 100, 80 + ROW * r, label);
        for (int i = 0; i < int(number.size()); ++i)
            write_at(sheet, 400 + SIGN * (3 * r + i) - (number[size_t(i)] == ',' ? CLOSE : 0), 80 + ROW * r,
                     number.substr(size_t(i), 1));
    }
    const std::string text = ReadPage(sheet).text();
    for (const auto &[label, number] : rows)
        CHECK_MESSAGE(text.find(number) != text.npos, text);
}

TEST_CASE("prices keep their commas below times with points")
{
    const std::vector<std::pair<std::string, std::string>> rows = {
        {"Konzert", "19.30"},  {"Lesung", "20.15"},     {"Theater", "18.45"}, {"Vortrag", "11.00"},
        {"Kabarett", "20.30"}, {"Kinderfest", "14.30"}, {"Eintritt", "12,50"}};
    Sheet sheet(1100, 600, 300);
    sheet.font(URW + "NimbusSans-Regular.otf", 10);
    std::string text;
    for (size_t r = 0; r < rows.size(); ++r) {
        write_at(sheet, 150, 100 + 60 * int(r), rows[r].first);
        write_at(sheet, 700, 100 + 60 * int(r), rows[r].second);
        text += (text.empty() ? "" : " ") + rows[r].first + " " + rows[r].second;
    }
    CHECK(ReadPage(sheet).text() == text);
}

TEST_CASE("points that a coarse scan draws below the line are no commas")
{
    CHECK(ReadPage(QV_TEST_DATA "/coarse_points.png").text().find("87.08") != std::string::npos);
}

TEST_CASE("capitals that are even by chance are no typewriter's, and the numbers behind them no single one")
{
    Sheet sheet(720, 360, 120);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 9);
    std::string text;
    for (const std::u32string line : {U"GRAPHICS SIDEBARS, 291", U"HAPPENS APROPOS, 21, 87, 333",
                                      U"DEVPATH, 261, 365, 370", U"HALF, 28, 132, 225", U"SKIP, 67, 98, 172"}) {
        sheet.write(line);
        sheet.newline();
        text += (text.empty() ? "" : " ") + ascii(line);
    }
    CHECK(ReadPage(sheet, true).text() == text);
}

TEST_CASE("letters that a typewriter strikes weakly are read, on grainy paper too")
{
    const struct {
        int weave, paper;
    } cases[] = {{50, 30}, {50, 40}, {90, 30}};
    for (const auto &c : cases) {
        CAPTURE(c.weave);
        CAPTURE(c.paper);
        Sheet sheet(1560, 560, 300);
        sheet.margins(80, 1480);
        sheet.move(80, 110);
        sheet.font(URW + "NimbusMonoPS-Bold.otf", 12);
        sheet.write(
            U"At this moment the desperate father gets up and goes slowly to his wife; he asks her how the little one "
            U"is. The mother weeps, then she answers with a gesture that means the end. The child coughs, the man "
            U"opens the wardrobe.");
        wear(sheet, U"aeos", c.weave, c.paper);
        const std::string text = ReadPage(sheet, true).text();
        CHECK(text.find("the desperate father gets up and goes slowly to his wife; he asks her") != text.npos);
    }
}

TEST_CASE("points that a till hardly prints are read, but neither half a colon nor a space")
{
    constexpr uint8_t PALE = 40;
    constexpr int SIDE = 3;
    Sheet sheet(1500, 200, 200);
    sheet.font(DEJAVU + "DejaVuSansMono.ttf", 9);
    sheet.write(U"Pump 04 21 at 16:35 Total 88.17 Paid 90.00 Change 1.83");
    for (const SetLetter &letter : sheet.letters)
        if (letter.unicode == U'.' || letter.unicode == U':') {
            sheet.rule(letter.left, letter.top, letter.right - letter.left, letter.bottom - letter.top, 0);
            for (const int bottom : {letter.top + SIDE, letter.bottom})
                sheet.rule(letter.left, bottom - SIDE, SIDE, SIDE, PALE);
        }
    CHECK(ReadPage(sheet, true).text() == "Pump 04 21 at 16 35 Total 88.17 Paid 90.00 Change 1.83");

    Sheet dusty(1500, 200, 200); // has no amounts
    dusty.font(DEJAVU + "DejaVuSansMono.ttf", 9);
    dusty.write(U"Built in 1911, lot 31.17 went to the museum");
    const SetLetter &speck = *std::ranges::find(dusty.letters, U'.', &SetLetter::unicode);
    dusty.rule(speck.left, speck.top, speck.right - speck.left, speck.bottom - speck.top, 0);
    dusty.rule(speck.left, speck.bottom - SIDE, SIDE, SIDE, PALE);
    CHECK(ReadPage(dusty, true).text() == "Built in 1911, lot 31 17 went to the museum");
}

TEST_CASE("an amount behind a currency has no letters, and the currency is that of the page")
{
    Sheet sheet(1300, 300, 200);
    sheet.font(DEJAVU + "DejaVuSansMono.ttf", 9);
    for (const std::u32string line : {U"Shop NO.15 N 8.20", U"Bread RM4.50 RH2.30", U"Rounding RMO.02"}) {
        sheet.write(line);
        sheet.newline();
    }
    CHECK(ReadPage(sheet).text() == "Shop NO.15 N 8.20 Bread RM4.50 RH2.30 Rounding RM0.02");
    CHECK(ReadPage(QV_TEST_DATA "/narrow_currency.png").text().starts_with("SALES RM3.38 TOTAL RM43.03")); // RN3.38

    Sheet wide(400, 200, 200);
    wide.font(URW + "NimbusSans-Regular.otf", 9);
    for (int i = 0; i < 6; ++i) {
        write_at(wide, 60 + 24 * i, 60, std::string("RM4.00").substr(size_t(i), 1));
        write_at(wide, 60 + 24 * i, 100, std::string("RM0.50").substr(size_t(i), 1));
    }
    CHECK(ReadPage(wide).text() == "RM4.00 RM0.50"); // RM4. 0 0
}

TEST_CASE("small points that grew end on the line, as no comma does")
{
    constexpr int ROW = 40, TAIL = 3; // pixels
    const std::vector<std::string> amounts = {"4,62", "11,23", "7.45", "4,50", "51.00", "20.10"};
    for (const bool haveGrown : {true, false}) {
        Sheet sheet(700, 300, 200);
        sheet.font(DEJAVU + "DejaVuSansMono.ttf", 8);
        std::string text;
        for (int r = 0; r < int(amounts.size()); ++r) {
            std::string amount = amounts[size_t(r)];
            write_at(sheet, 60, 60 + ROW * r, "CASH");
            for (int i = 0; i < int(amount.size()); ++i)
                write_at(sheet, 200 + 13 * i, 60 + ROW * r - (haveGrown && amount[size_t(i)] == ',' ? TAIL : 0),
                         amount.substr(size_t(i), 1));
            if (haveGrown)
                std::ranges::replace(amount, ',', '.');
            text += (r > 0 ? " CASH " : "CASH ") + amount;
        }
        CHECK(ReadPage(sheet, true).text() == text);
    }
}

TEST_CASE("prices keep their commas beside hours with points, also where these lost their tails")
{
    constexpr int ROW = 40, TAIL = 3; // pixels
    Sheet sheet(1200, 400, 200);
    sheet.font(DEJAVU + "DejaVuSansMono.ttf", 8);
    std::string text = "Open from 11.30 to 14.30 and from 17.45 to 21.30 each day";
    write_at(sheet, 60, 60, text);
    int y = 60;
    for (const std::string number : {"4,50", "5,90", "14,80", "6,70"}) {
        write_at(sheet, 60, y += ROW, "Soup");
        for (int i = 0; i < int(number.size()); ++i)
            write_at(sheet, 200 + 13 * i, y - (number[size_t(i)] == ',' ? TAIL : 0), number.substr(size_t(i), 1));
        text += " Soup " + number;
    }
    CHECK(ReadPage(sheet, true).text() == text);
}
