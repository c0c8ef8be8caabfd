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
    std::string text;
    for (size_t r = 0; r < rows.size(); ++r)
        for (size_t c = 0; c < rows[r].size(); ++c) {
            write_at(sheet, 150 + 250 * int(c), 100 + 52 * int(r), rows[r][c]);
            text += (text.empty() ? "" : " ") + rows[r][c];
        }
    Page page(sheet, true);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == text);
}

TEST_CASE("what a typewriter wrote into a cell is one word")
{
    const std::vector<std::vector<std::string>> rows = {
        {"A843-94", "Bracket", "446", "26.91"}, {"A843-66", "Battery", "567", "56.29"},
        {"A800-27", "Washer", "161", "42.11"},  {"C458-37", "Hinge", "1157", "8800.00"},
        {"D988-38", "Spring", "46", "137.45"},  {"A424-11", "Relay", "11", "91.09"}};
    Sheet sheet(1100, 500, 200);
    sheet.font(URW + "NimbusMonoPS-Regular.otf", 9);
    std::string text;
    for (size_t r = 0; r < rows.size(); ++r)
        for (size_t c = 0; c < rows[r].size(); ++c) {
            write_at(sheet, 100 + 220 * int(c), 80 + 40 * int(r), rows[r][c]);
            text += (text.empty() ? "" : " ") + rows[r][c];
        }
    Page page(sheet, true);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == text);
}

TEST_CASE("a till leaves room behind its points, and prints no comma in a column of them")
{
    constexpr int SIGN = 25, AMOUNT = 900;
    const std::vector<std::pair<std::string, std::string>> rows = {{"Subtotal", "68.87"}, {"Service charge", "10.00"},
                                                                   {"Tax", "4.13"},       {"Total", "83.00"},
                                                                   {"Cash", "100.00"},    {"Change", "17.00"}};
    Sheet sheet(1400, 600, 300);
    sheet.font(DEJAVU + "DejaVuSansMono.ttf", 10);
    std::string text;
    for (size_t r = 0; r < rows.size(); ++r) {
        const auto &[label, amount] = rows[r];
        const int y = 100 + 60 * int(r);
        write_at(sheet, 150, y, label);
        for (size_t i = 0; i < amount.size(); ++i) {
            const bool isPoint = amount[i] == '.';
            write_at(sheet, AMOUNT + SIGN * int(i + 6 - amount.size()) - (isPoint ? SIGN / 4 : 0), y,
                     isPoint && label == "Tax" ? "," : amount.substr(i, 1));
        }
        text += (text.empty() ? "" : " ") + label + " " + amount;
    }
    Page page(sheet, true);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == text);
}
