// Texts and numbers side by side on set pages: what is read across, and what down.
#include "forms.h"

TEST_CASE("prices of unequal length stay beside what they are for, whatever the currency")
{
    const std::pair<const char32_t *, const char32_t *> rows[] = {
        {U"Climbing rose, yellow", U"189 kr"}, {U"Flower pot, large", U"95 kr"}, {U"Liquid manure", U"129 kr"},
        {U"Hedge shears", U"649 kr"},          {U"Cherry tree", U"320 kr"},      {U"Feeder for birds", U"275 kr"},
        {U"Gloves, a pair", U"59 kr"},         {U"Watering can", U"410 kr"}};
    Sheet sheet(1654, 1400, 200);
    sheet.margins(200, 1600);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 10);
    int y = 350;
    for (const auto &[what, price] : rows) {
        sheet.move(200, y);
        sheet.write(what);
        sheet.move(price[2] == U' ' ? 1147 : 1129, y); // they end at one place
        sheet.write(price);
        y += 65;
    }
    Page page(sheet);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    int32_t count = 0;
    REQUIRE(ZovGetZoneCount(page, &count) == ZOV_OK);
    REQUIRE(count == 1);
    CHECK(CImage::CheckHandle(page)->Zone(0).Table()->Cells().size() == 16);
}

TEST_CASE("contents in two columns are read one column after the other")
{
    const std::pair<const char32_t *, const char32_t *> rows[] = {
        {U"The first winter", U"7"},        {U"A ship without sails", U"15"}, {U"Letters from Bergen", U"24"},
        {U"How to cook a seal", U"31"},     {U"Northern lights", U"40"},      {U"The long way home", U"52"},
        {U"What the captain wrote", U"61"}, {U"Second voyage", U"73"},        {U"Ice and ink", U"85"},
        {U"The doctor's dog", U"92"},       {U"A birthday", U"101"},          {U"Open water", U"118"},
        {U"The harbour at night", U"126"},  {U"Names and places", U"140"}};
    Sheet sheet(2480, 1200, 300);
    sheet.margins(200, 2400);
    sheet.font(URW + "NimbusRoman-Regular.otf", 10.5);
    for (int i = 0; i < 14; ++i) {
        const int left = i < 7 ? 240 : 1320, y = 400 + 68 * (i % 7);
        sheet.move(left, y);
        sheet.write(rows[i].first);
        sheet.move(left + 740, y);
        sheet.write(rows[i].second);
    }
    Page page(sheet);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    int32_t count = 0;
    REQUIRE(ZovGetZoneCount(page, &count) == ZOV_OK);
    for (int i = 0; i < count; ++i) {
        const RECT r = CImage::CheckHandle(page)->Zone(i).rect;
        CHECK((r.right < 1200 || r.left > 1200));
    }
}

TEST_CASE("a list whose columns only some lines have keeps these lines whole")
{
    Sheet sheet(1772, 900, 300);
    sheet.margins(94, 1680);
    sheet.font(URW + "C059-Roman.otf", 10.5);
    sheet.move(94, 130);
    sheet.write(
        U"A letter that nobody can read is told with its place. The answer names the row first and then the place in "
        U"it, as you would count them on the sheet before you:");
    sheet.font(DEJAVU + "DejaVuSansMono.ttf", 9.5);
    int y = 330;
    for (const char32_t *const line :
         {U"a letter unknown near row 3 place 12", U"asked by:", U"the reader at row 3, place 10"}) {
        sheet.move(188, y);
        sheet.write(U"fault:");
        sheet.move(*line == U't' ? 398 : 352, y);
        sheet.write(line);
        y += 46;
    }
    sheet.font(URW + "C059-Roman.otf", 10.5);
    sheet.move(94, y + 30);
    sheet.write(
        U"The first line tells what went wrong, the others tell who asked. Rows are counted from the upper edge, and "
        U"places from the left one, both beginning with one and not with zero.");
    Page page(sheet);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text().find("row 3 place 12") != std::string::npos);
}

TEST_CASE("two parties of a contract, each with its labels, are read one after the other")
{
    const ReadPage page(QV_TEST_DATA "/two_parties.png"); // a fax
    const std::string text = page.text();
    REQUIRE(text.find("Buyer") != text.npos);
    CHECK(text.find("Ely") < text.find("Buyer"));
}

TEST_CASE("a text in a frame is read for itself, and so is the text that runs around it")
{
    for (const int lines : {2, 8}) { // in the frame
        CAPTURE(lines);
        Sheet sheet(2480, 1500, 300);
        sheet.margins(200, 2400);
        sheet.font(URW + "NimbusRoman-Regular.otf", 12);
        std::string around, framed;
        const auto write = [&](int x, int y, const char32_t *line, std::string &text) {
            sheet.move(x, y);
            sheet.write(line);
            text += ascii(line) + ' ';
        };
        for (int i = 0; i <= lines; ++i)
            write(200, 300 + 60 * i,
                  i % 2 ? U"and reaches the island long before noon when the sea"
                        : U"The ferry leaves the harbour at seven in the morning",
                  around);
        for (int i = 0; i < lines; ++i)
            write(1500, 320 + 60 * i, i % 2 ? U"beside the old stone bridge" : U"Tickets are sold at the kiosk",
                  framed);
        frame(sheet, {1470, 260, 2280, 350 + 60 * (lines - 1)}, 4);
        std::string below;
        for (int i = 0; i < 4; ++i)
            write(200, 360 + 60 * (lines + i),
                  U"is calm. Visitors should bring warm clothes, since the wind on deck is cold even in the middle of "
                  U"July, and",
                  below);
        Page page(sheet);
        REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        const std::string text = page.text() + ' ';
        CHECK(text.find(around) != std::string::npos);
        CHECK(text.find(framed) != std::string::npos);
        CHECK(text.find(below) != std::string::npos);
    }
}
