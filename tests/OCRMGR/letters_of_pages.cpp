// Pages whose every letter is known, read through the whole library.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <regex>

#include "forms.h"
#include "utf8.h"

namespace {

const char32_t *const TEXT =
    U"The quick brown fox jumps over the lazy dog. In 1642 a conference of both Houses was held at Westminster; the "
    U"office of the fjord is 50% of $1,250.00! Who knows? Every good boy deserves fudge: twelve dozen quizzes vexed "
    U"Jack-in-the-box. Illinois filling little lilies, minimum number. AVAILABLE WATERWAYS Tomorrow Yesterday Well.";

struct Match {
    const SetLetter *set;
    const LETTER *read;
};

// Without spaces, which are no letters.
std::string letters_set(const Sheet &sheet)
{
    std::string text;
    for (const SetLetter &letter : sheet.letters)
        append_utf8(text, letter.unicode);
    return text;
}

std::string letters_read(const Page &page)
{
    std::string text;
    for (const LETTER &letter : page.letters())
        append_utf8(text, letter.code);
    return text;
}

// Each set letter with the read one that covers most of it.
std::vector<Match> match(const Sheet &sheet, const std::vector<LETTER> &letters)
{
    std::vector<Match> matches;
    for (const SetLetter &set : sheet.letters) {
        const LETTER *best = nullptr;
        int most = 0;
        for (const LETTER &read : letters) {
            const int width = std::min(set.right, read.left + read.width) - std::max<int>(set.left, read.left);
            const int height = std::min(set.bottom, read.top + read.height) - std::max<int>(set.top, read.top);
            if (width > 0 && height > 0 && width * height > most) {
                most = width * height;
                best = &read;
            }
        }
        matches.push_back({&set, best});
    }
    return matches;
}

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
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "Thursday 12 March The Harbour Courier");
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "1976 24M Subscribers Revenue 64%");
}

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
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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

TEST_CASE("letters keep their accents and their script")
{
    const struct {
        std::vector<int> languages;
        std::string font;
        const char32_t *text;
    } cases[] = {
        {{LANG_ENGLISH, LANG_SWEDISH},
         DEJAVU + "DejaVuSerif.ttf",
         U"Bästa fru Åkerström, tack för brevet om båten och bryggan. Hälsa gärna till era föräldrar!"},
        {{LANG_ENGLISH}, // whose own alphabet has none
         URW + "NimbusRoman-Regular.otf",
         U"Her fiancée sent the résumés from a café, and the exposé was on the table before the soufflé."},
        {{LANG_ENGLISH},
         URW + "P052-Roman.otf",
         U"Zoë had the moules marinières and some gruyère, then crème from the crêperie. François was naïve."},
        {{LANG_ENGLISH}, // whose model knows none of these letters
         URW + "NimbusRoman-Regular.otf",
         U"Señor Muñoz from Málaga and Mrs Müller from Ålesund had the Rösti. They went skiing, not to Hawaii (ii)."},
        {{LANG_GREEK}, // whose model knows more of them than today's print has
         URW + "NimbusRoman-Regular.otf",
         U"Το κλειδί είχε μείνει μέσα, πάνω στο τραπέζι της κουζίνας, δίπλα στο ψωμί. Κάθισε στο σκαλί."},
        {{LANG_GREEK}, // whose model knows few figures, and no currency
         URW + "NimbusRoman-Regular.otf",
         U"Ελληνικός καφές, διπλός 2,40 €, σπανακόπιτα 12,80 €, γιαούρτι με μέλι 4,95 €. Σύνολο 1.920,35 €"},
        {{LANG_ENGLISH, LANG_GREEK, LANG_ROMANIAN}, // with commas, not cedillas; only its own model knows its letters
         URW + "NimbusRoman-Regular.otf",
         U"Pe scară mirosea a cafea, și vecinul a întrebat dacă nu vreți să așteptați la căldură."},
        {{LANG_SWEDISH}, // whose model knows no paragraph sign
         URW + "NimbusSans-Regular.otf",
         U"Enligt § 3 och §§ 8 till 18 kostar boken 85 kr."},
        {{LANG_SWEDISH}, // nor a space before a single figure
         URW + "NimbusRoman-Bold.otf",
         U"§ 1"},
        {{LANG_ENGLISH, LANG_GREEK},
         URW + "NimbusRoman-Regular.otf",
         U"Ο εκτυπωτής HP LaserJet Pro στέκεται δίπλα στο Lenovo ThinkPad και το καλώδιο USB. Samsung Odyssey, "
         U"Windows, Peter Cox: τα υπόλοιπα θα φτάσουν την Τρίτη."},
        {{LANG_ENGLISH, LANG_GREEK}, // whose abbreviations have the ink of Latin ones
         URW + "NimbusRoman-Regular.otf",
         U"Ο τύπος ΤΚ-40 και το έντυπο ΜΕ-2 είναι στο ΚΗΕ. Η ΕΝΑΕ ανακοίνωσε νέες τιμές για το ΜΑΤ. "
         U"Το γράμμα από τον ΟΤΕ ήρθε χθες. Η ΕΑΒ και το ΤΕΕ αγοράζουν νέα RAM."},
    };
    for (const auto &c : cases) {
        CAPTURE(c.languages.back());
        Sheet sheet(2000, 500, 300);
        sheet.font(c.font, 11);
        sheet.write(c.text);
        Page page(sheet);
        page.add_whole_page();
        LANG_ENA languages{}, english = {1};
        for (int language : c.languages)
            languages[language] = 1;
        REQUIRE(ZovSetLanguages(languages) == ZOV_OK);
        CHECK(ZovRecognize(page, ".") == ZOV_OK);
        ZovSetLanguages(english);
        CHECK(letters_read(page) == letters_set(sheet));
    }
}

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
    Page page(QV_TEST_DATA "/two_parties.png"); // a fax
    REQUIRE(ZovPreprocessImg(page) == ZOV_OK);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    const std::string text = page.text();
    REQUIRE(text.find("Buyer") != text.npos);
    CHECK(text.find("Ely") < text.find("Buyer"));
}

TEST_CASE("a page is not read when one of its languages has no data")
{
    Sheet sheet(2000, 300, 300);
    sheet.font(DEJAVU + "DejaVuSerif.ttf", 11);
    sheet.write(U"Tack");
    Page page(sheet);
    page.add_whole_page();
    LANG_ENA languages = {1};
    languages[36] = 1; // nobody has taught an engine Aymara
    REQUIRE(ZovSetLanguages(languages) == ZOV_OK);
    CHECK(ZovRecognize(page, ".") == ZOV_MODULE_NOT_FOUND);
    char text[100] = "";
    ZovGetLastError(nullptr, text, sizeof text);
    CHECK(std::string(text).find("Aymara") != std::string::npos);
    languages[36] = 0;
    ZovSetLanguages(languages);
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    int italic = 0;
    for (const LETTER &letter : page.letters())
        italic += (letter.style & LETTER_STYLE_ITALIC) != 0;
    CHECK(italic == slanted);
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

TEST_CASE("an underline neither joins letters nor spoils them")
{
    Sheet sheet(1600, 500, 200);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 12);
    sheet.write(U"Total amount due");
    const int width = sheet.letters.back().right - sheet.letters.front().left;
    sheet.rule(sheet.letters.front().left, sheet.letters.front().baseline + 1, width, 3);
    sheet.newline(2);
    sheet.write(U"without delay");
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "Total amount due without delay");
    for (const LETTER &letter : page.letters())
        CHECK(((letter.style & LETTER_STYLE_UNDERLINED) != 0) == (letter.top < sheet.letters.front().baseline));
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
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == std::string(c.text, c.text + std::char_traits<char32_t>::length(c.text)));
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text().substr(0, text.size()) == std::string(text.begin(), text.end()));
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
        expected += "This is what the function " + std::string(code, code + std::char_traits<char32_t>::length(code)) +
                    " returns (see below) ";
    }
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
    };
    for (const auto &c : cases) {
        Sheet sheet(2000, 700, 300);
        sheet.font(URW + c.font, 8);
        for (const std::u32string &line : c.text) {
            sheet.write(line);
            sheet.newline(1.5);
        }
        Page page(sheet, true);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(letters_read(page) == letters_set(sheet));
    }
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
    Page page(sheet, true);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == "Some words above " + std::string(text, text + std::char_traits<char32_t>::length(text)));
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "No. 1 2 3 4");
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
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "The quick brown fox jumps over the lazy dog in 1642.");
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
    Page page(sheet, true);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
        Page page(sheet, true);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        std::u32string read;
        for (const LETTER &letter : page.letters()) {
            read += letter.code;
            if (letter.code == U'6' || letter.code == U'-')
                CHECK(letter.doubt > 100);
        }
        CHECK((read == c.read));
    }
}

TEST_CASE("old faces have low exponents, and litres higher than their figures")
{
    Page page(QV_TEST_DATA "/old_measures.png");
    REQUIRE(ZovPreprocessImg(page) == ZOV_OK);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    std::u32string read;
    for (const LETTER &letter : page.letters())
        read += letter.code;
    for (const char32_t *amount : {U"90km\u00B2", U"10\u00B2parts", U"30lofmilk"})
        CHECK(read.find(amount) != read.npos);
}

TEST_CASE("two thirds whose figures touch their stroke are no per cent")
{
    Page page(QV_TEST_DATA "/touching_thirds.png");
    REQUIRE(ZovPreprocessImg(page) == ZOV_OK);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "Please add 25 2/3 lb. They measured 25% of all.");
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
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
        {U"To list all files. ls does it. The rest is easy.", "To list all files. ls does it. The rest is easy."}};
    for (const auto &[set, read] : cases) {
        Sheet sheet(2400, 200, 300);
        sheet.font(URW + "NimbusRoman-Regular.otf", 11);
        sheet.write(set);
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == read);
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "a young man sang seven songs again");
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
        Page page(sheet, true);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == "earnestly in the southern morning the northern returned; Altan has 40 riyals");
    }
}

TEST_CASE("numerals, addresses and measures of fonts whose strokes look alike")
{
    const struct {
        std::string font;
        const char32_t *text;
    } cases[] = {
        {"NimbusSans-Regular.otf", U"Part III of http://www.example.org says: boards of 2\u00D74; 7 boxes"},
        {"NimbusSans-Regular.otf", U"Add \u00BD cup or 1\u00BE of 50%"},
        {"NimbusRoman-Regular.otf", U"Add 5 lb of flour, 2\u00BC lb of sugar (14 oz) and 1 lb 1 oz."},
        {"NimbusRoman-Regular.otf", U"They are 30 \u00B5m thick, at 3 pm as at 5 am."},
        {"NimbusRoman-Regular.otf", U"It has 12 \u00B1 2 \u03A9 at 5 \u00B5A, 4 mmol/l and 3 mg/dl."},
        {"NimbusSans-Regular.otf", U"Between 3.3 \u00B1 1 V and 75 \u00B1 10 \u03A9 it is US$ 17.89 or 12 z\u0142."},
        {"P052-Roman.otf", U"It holds 4.8 \u00B5mol/l, or 5 \u00B5m of 3 \u00B5A and 12 \u03A9."},
        {"C059-Roman.otf", U"It holds 4.8 \u00B5mol/l, or 5 \u00B5m of 3 \u00B5A and 12 \u03A9."},
        {"NimbusRoman-BoldItalic.otf", U"if you find BinaryInputError"}, // the dot of the i touches the f
        {"NimbusRoman-Italic.otf", U"Part III, chapter iv, page xii, section viii"},
    };
    for (const auto &c : cases) {
        Sheet sheet(1600, 300, 300);
        sheet.font(URW + c.font, 10);
        sheet.write(c.text);
        Page page(sheet, true);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(letters_read(page) == letters_set(sheet));
    }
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
    Page page(QV_TEST_DATA "/sums.png");
    REQUIRE(ZovPreprocessImg(page) == ZOV_OK);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == std::string(text, text + std::char_traits<char32_t>::length(text)));
    }
}

TEST_CASE("numbers and points come out as they are printed")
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
        {"old_figures.png", "Printing, 500 leaflets 1 Copper pipe, 15 mm VAT 20% 507.27"},
        {"calls.png", "ruleset() white() quality()"},
        {"old_points.png", "HD 1.2 ?252.00 HD 3.5 ?735.00"},
    };
    for (const auto &[file, text] : cases) {
        Page page((QV_TEST_DATA "/" + std::string(file)).c_str());
        REQUIRE(ZovPreprocessImg(page) == ZOV_OK);
        REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == text);
        for (const LETTER &letter : page.letters())
            CHECK((letter.style & LETTER_STYLE_ITALIC) == 0);
    }
}

TEST_CASE("the shade around a picture cuts no title above it")
{
    Page page(QV_TEST_DATA "/shaded_title.png");
    REQUIRE(ZovPreprocessImg(page) == ZOV_OK);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text().starts_with("Why the moon has seas without water"));
}

TEST_CASE("a point is none of the commas that other pages have")
{
    Sheet sheet(900, 400, 150);
    sheet.font(URW + "URWGothic-BookOblique.otf", 12);
    for (const char32_t *line : {U"1.1 What is it", U"1.3 Copying", U"8.4 Filter", U"9.1 Events", U"14.2 Notes"}) {
        sheet.write(line);
        sheet.newline();
    }
    Page page(sheet, true);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(letters_read(page) == letters_set(sheet));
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

TEST_CASE("lines whose letters touch are read apart")
{
    Sheet sheet(1600, 500, 200);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 20);
    sheet.margins(100, 1500);
    sheet.move(100, 150);
    sheet.write(U"playing my big game");
    sheet.move(100, 205); // tails and ascenders meet
    sheet.write(U"with the old ball");
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "playing my big game with the old ball");
}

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
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
        Page page(sheet, true);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
    Page page(sheet, true);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
    Page page(sheet, true);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(std::regex_replace(page.text(), std::regex(" ?\\.{9,} ?"), " ... ") ==
          "The old harbour ... 17 Ships in the south ... 45 A long winter ... 138");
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
    Page page(sheet, true);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    const std::string line(20, '_');
    CHECK(page.text() == "Signature " + line + " Date " + line);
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    const std::vector<LETTER> letters = page.letters();
    CHECK(std::ranges::count(letters, 0x201D, &LETTER::code) == 2);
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
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
    Page page(sheet, true);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
                    expected += " " + std::string(lines[size_t(line)].begin(), lines[size_t(line)].end());
                }
            }
            Page page(sheet);
            page.add_whole_page();
            REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
            CHECK(page.text() == expected);
        }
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "She sighed, and then she wandered about the house with the look of a puppy.");
}

TEST_CASE("boxes in a text are there, and tell whether they are ticked")
{
    const std::string sans = DEJAVU + "DejaVuSans.ttf", bold = DEJAVU + "DejaVuSans-Bold.ttf";
    constexpr int SIDE = 32;
    const struct {
        std::u32string text;
        int marked; // rows of the box through which a diagonal goes; more than its side: it reaches out
        const char32_t *read;
    } cases[] = {
        {U"one day", 0, U"☐oneday"}, {U"one month", SIDE, U"☒onemonth"}, {U"never again", SIDE + 8, U"☒neveragain"}};
    Sheet sheet(1200, 700, 300);
    sheet.font(bold, 14);
    sheet.move(160, 100);
    sheet.write(U"Pass for the Roman room"); // bowls that are nearly boxes
    std::u32string expected = U"PassfortheRomanroom";
    sheet.font(sans, 10);
    for (int i = 0; i < 3; ++i) {
        const int y = 200 + 80 * i;
        for (const int edge : {0, SIDE - 3}) {
            sheet.rule(100, y - SIDE + edge, SIDE, 3);
            sheet.rule(100 + edge, y - SIDE, 3, SIDE);
        }
        sheet.rule(103, y, SIDE - 3, 1); // a frayed edge
        for (int row = 0; row < cases[i].marked; ++row)
            sheet.rule(100 + row, y - row, 4, 1);
        sheet.move(160, y);
        sheet.write(cases[i].text);
        expected += cases[i].read;
    }
    sheet.rule(100, 460, 900, 3); // to write on; the boxes stay out when it is taken out of the ink
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
    Page page(sheet);
    page.add_whole_page();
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text().ends_with("Banana Bread"));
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
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        const uint8_t told = LETTER_STYLE_SERIF | LETTER_STYLE_PROPORTIONAL | LETTER_STYLE_BOLD;
        const std::vector<LETTER> letters = page.letters();
        CHECK((letters.front().style & told) == c.headingStyle);
        CHECK((letters.back().style & told) == c.textStyle);
    }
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
    Page page(sheet, true);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
            expected += std::string(text, text + std::char_traits<char32_t>::length(text));
        expected += ' ';
    }
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() + " " == expected);
}

TEST_CASE("numbers are parted by spaces, not by the narrow ones")
{
    for (const std::string font : {"NimbusSans-Regular.otf", "NimbusRoman-Regular.otf", "NimbusMonoPS-Regular.otf"}) {
        CAPTURE(font);
        Sheet sheet(1600, 500, 300);
        sheet.font(URW + font, 10);
        sheet.write(U"rows 11 1110 2011 17 1 1.11 and ten more");
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "15.21");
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
        {URW + "NimbusSans-Regular.otf", 10, U"~ 5 km, 8 mm, 3 > 2 and 7 < 40"},
        {URW + "NimbusSans-Regular.otf", 10, U"I buy cola, 0.5 l 3.20, and cleaner, 5 l"},
        {URW + "P052-Roman.otf", 10, U"Pale ale 0.5 l and 0.33 l"},
        {URW + "NimbusRoman-Italic.otf", 8.64, U"Card CR03B has TL084 at 0x0F, York is YO24"},
        {URW + "NimbusRoman-BoldItalic.otf", 8.64, U"Stout 4 cl, sugar 30 g, 24 cm"},
        {URW + "NimbusRoman-Regular.otf", 10, U"It lasts from the 1st of July, 11pm, as a list says"},
        {URW + "P052-Roman.otf", 8.16, U"It is a lead of a kind, in a year"},
        {URW + "P052-Bold.otf", 9, U"BALANCE SHEET"},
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
        {URW + "NimbusSans-Regular.otf", 11, U"xiv"},
        {URW + "P052-Roman.otf", 11, U"viii"},
        {URW + "P052-Roman.otf", 11, U"iii"},
        {DEJAVU + "DejaVuSans-ExtraLight.ttf", 8.64, U"A small cake came on a lead, and in a while we all looked"},
    };
    for (const auto &[font, points, line] : cases) {
        Sheet sheet(1600, 200, 300);
        sheet.font(font, points);
        sheet.write(line);
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == std::string(line, line + std::char_traits<char32_t>::length(line)));
    }
}

TEST_CASE("thin strokes of a grey page count")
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
                 {"NimbusSansNarrow-Regular.otf", 7, 300, narrow},
                 {"NimbusSansNarrow-Regular.otf", 8, 300, narrow}};
    for (const auto &c : cases) {
        CAPTURE(c.font);
        Sheet sheet(1600, 500, c.resolution);
        sheet.font(URW + c.font, c.points);
        sheet.write({c.text.begin(), c.text.end()});
        Page page(sheet, true);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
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
            text += (text.empty() ? "" : " ") + std::string(line, line + std::char_traits<char32_t>::length(line));
        }
        Page page(sheet, true);
        REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == text);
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
    Page page(sheet, true);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    std::string text = page.text();
    std::replace(text.begin(), text.end(), '?', '-'); // a long one is no ASCII
    CHECK(text == "pages 303-312 and 31-38");
}

TEST_CASE("a piece of type may hold three letters")
{
    Sheet sheet(900, 200, 300);
    sheet.font(URW + "NimbusMonoPS-Regular.otf", 10);
    sheet.write(U"O\uFB03ce supplies");
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "Office supplies");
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
            expected += (expected.empty() ? "" : " ") + std::string(line.begin(), line.end());
        }
        Page page(sheet);
        page.add_whole_page();
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == expected);
    }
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
    Page page(sheet);
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "The Division has Control of N disks on the Design");
}
