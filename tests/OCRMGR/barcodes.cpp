// Bar codes, as another program draws them.
#include <array>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <memory>
#include <sstream>
#include <thread>

#include "OCRMGR/engines/barcode2d_parameters.h"
#include "OCRMGR/engines/engines.h"
#include "files.h"
#include "forms.h"

namespace {

// Rows of a symbol, "1" for black.
std::vector<std::string> symbol(const std::string &arguments)
{
    const std::unique_ptr<FILE, int (*)(FILE *)> zint(popen(("zint --dump " + arguments).c_str(), "r"), pclose);
    REQUIRE(zint);
    std::vector<std::string> rows;
    char line[4096];
    while (std::fgets(line, sizeof line, zint.get())) {
        rows.emplace_back();
        for (const char *c = line; *c; ++c)
            if (std::isxdigit(static_cast<unsigned char>(*c)))
                for (int bit = 3, digit = std::stoi(std::string(1, *c), nullptr, 16); bit >= 0; --bit)
                    rows.back() += digit >> bit & 1 ? '1' : '0';
    }
    REQUIRE(!rows.empty());
    return rows;
}

struct Look {
    int x = 100, y = 100;
    int cell = 4, height = 4; // pixels of a cell
    double degrees = 0;       // clockwise, around the symbol's middle
};

void draw(Sheet &sheet, const std::vector<std::string> &rows, const Look &look)
{
    const double angle = look.degrees * std::acos(-1) / 180, c = std::cos(angle), s = std::sin(angle);
    const int width = int(rows[0].size()) * look.cell, height = int(rows.size()) * look.height;
    const int reach = (std::max(width, height) + 1) * 3 / 4;
    for (int dy = -reach; dy <= reach; ++dy)
        for (int dx = -reach; dx <= reach; ++dx) {
            const double x = c * dx + s * dy + width / 2.0, y = c * dy - s * dx + height / 2.0;
            if (x >= 0 && y >= 0 && x < width && y < height &&
                rows[size_t(y) / look.height][size_t(x) / look.cell] == '1')
                sheet.rule(look.x + width / 2 + dx, look.y + height / 2 + dy, 1, 1);
        }
}

// A sheet with nothing but the symbol in its middle.
Sheet symbol_sheet(const std::vector<std::string> &rows, Look look)
{
    const int width = int(rows[0].size()) * look.cell, height = int(rows.size()) * look.height;
    const int side = std::max(width, height) + 200;
    Sheet sheet(side, side, 300);
    look.x = (side - width) / 2;
    look.y = (side - height) / 2;
    draw(sheet, rows, look);
    return sheet;
}

std::string read(const Sheet &sheet, int32_t method, ZOVERR expected = ZOV_OK)
{
    Page page(sheet);
    add_zone(page, {20, 20, sheet.width() - 20, sheet.height() - 20}, method);
    CHECK(ZovRecognize(page, ".") == expected);
    return page.text();
}

void enable(std::initializer_list<int> types)
{
    BAR_ENA enabled{};
    for (int type : types)
        enabled[type] = 1;
    REQUIRE(ZovSetBarTypes(enabled) == ZOV_OK);
}

} // namespace

TEST_CASE("each type of bar code is read, upright, turned and askew")
{
    const struct {
        int type;
        const char *code, *text;
    } cases[] = {
        {0, "-b EANX -d 291417776317", "2914177763171"},
        {0, "-b EANX -d 8387380", "83873805"},
        {1, "-b EANX -d 291417776317+12", "2914177763171 12"},
        {2, "-b UPCA -d 01234567890", "012345678905"},
        {3, "-b UPCE -d 0345678", "03456781"},
        {4, "-b C25INTER -d 6083778353", "6083778353"},
        {5, "-b C25INTER -d 15400141288763", "15400141288763"},
        {6, "-b CODE39 -d N1M5-YS6", "N1M5-YS6"},
        {7, "-b CODE39 --vers=1 -d N1M5GYS6", "N1M5GYS66"},
        {8, "-b CODE39 -d N1M5GYS6", "*N1M5GYS6*"},
        {9, "-b EXCODE39 -d 'No. 7a@b'", "No. 7a@b"},
        {10, "-b CODE128 -d 'Part X-12'", "Part X-12"},
        {11, "-b CODE128 -d 'Part X-12'", "Part X-12L"}, // 104 + 48 + 2*65 + ... leaves 44
        {12, "-b CODABAR -d A123456B", "123456"},
        {13, "-b CODABAR -d A123456B", "A123456B"},
        {14, "-b POSTNET -d 123456789", "1234567895"},
        {15, "-b C25IATA -d 7366258517", "7366258517"},
        {16, "-b GS1_128 -d '[01]12345678901231[10]AB12'", "011234567890123110AB12"},
        {17, "-b C25IND -d 7366258517", "7366258517"},
        {17, "-b C25STANDARD -d 7366258517", "7366258517"},
        {18, "-b CODE93 -d 'abC 1'", "abC 1"},
    };
    start_library();
    for (const auto &c : cases) {
        CAPTURE(std::string(c.code));
        enable({c.type});
        const std::vector<std::string> rows = symbol(c.code);
        for (double degrees : {0, 90, 180, 5, -95}) {
            CAPTURE(degrees);
            const bool isPostal = c.type == 14;
            const Sheet sheet =
                symbol_sheet(rows, {.cell = isPostal ? 7 : 4, .height = isPostal ? 20 : 160, .degrees = degrees});
            CHECK(read(sheet, FM_BARCODE) == c.text);
            uint32_t type = 99;
            REQUIRE(OcrBarGetLastType(&type) == ZOV_OK);
            CHECK(int(type) == c.type);
        }
    }
    OcrDefaultSettings();
}

TEST_CASE("a code has the enabled type that fits it best")
{
    start_library();
    const struct {
        const char *code;
        std::initializer_list<int> enabled;
        const char *text;
        int type;
    } cases[] = {
        {"-b C25INTER -d 15400141288763", {4, 5}, "15400141288763", 5},
        {"-b C25INTER -d 15400141288764", {4, 5}, "15400141288764", 4},
        {"-b UPCA -d 01234567890", {0}, "0012345678905", 0},
        {"-b GS1_128 -d '[01]12345678901231'", {10, 16}, "0112345678901231", 16},
        {"-b CODE39 -d N1M5GYS6", {6, 7}, "N1M5GYS6", 6},
        {"-b CODE39 -d N1M5GYS6", {7}, "", -1},
        {"-b CODE128 -d 123456", {6, 16}, "", -1},
    };
    for (const auto &c : cases) {
        CAPTURE(std::string(c.code));
        enable(c.enabled);
        Sheet sheet(1200, 400, 300);
        draw(sheet, symbol(c.code), {.height = 120});
        CHECK(read(sheet, FM_BARCODE, c.type < 0 ? ZOV_BAR_NOTHING_READ : ZOV_OK) == c.text);
        uint32_t type = 99;
        OcrBarGetLastType(&type);
        if (c.type >= 0)
            CHECK(int(type) == c.type);
    }
    OcrDefaultSettings();
}

TEST_CASE("codes and print on one page: each zone has its own")
{
    start_library();
    Sheet sheet(1600, 1100, 300);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 12);
    sheet.write(U"Delivery note for the quick brown fox");
    draw(sheet, symbol("-b CODE39 -d FOX1"), {.x = 100, .y = 300, .height = 120});
    draw(sheet, symbol("-b CODE39 -d DOG2"), {.x = 800, .y = 280, .height = 120});
    draw(sheet, symbol("-b QRCODE -d 'The lazy dog'"), {.x = 100, .y = 600, .cell = 8, .height = 8});
    Page page(sheet);
    add_zone(page, {0, 0, 1590, 250}, FM_OMNIFONT);
    add_zone(page, {20, 260, 1580, 500}, FM_BARCODE);
    add_zone(page, {20, 550, 20, 550}, FM_BARCODE2D); // a click is a zone, too
    add_zone(page, {20, 550, 800, 900}, FM_BARCODE2D);
    CHECK(ZovRecognize(page, ".") == ZOV_OK);
    std::string texts[4];
    int ends = 0;
    for (const LETTER &letter : page.letters()) {
        REQUIRE(letter.zone < 4);
        texts[letter.zone] += char(letter.code);
        ends += letter.zone == 1 && letter.ends & LETTER_END_LINE;
        if (letter.zone == 1 && letter.code == 'F')
            CHECK(std::abs(letter.left - 100) < 8); // over the bars
    }
    CHECK(texts[0] == "Deliverynoteforthequickbrownfox");
    CHECK(texts[1] == "FOX1DOG2");
    CHECK(ends == 2);
    CHECK(texts[3] == "The lazy dog");

    const std::string text = page.text();
    CImage &image = *CImage::CheckHandle(page);
    for (const auto &[zone, module] : {std::pair(1, RM_BAR), std::pair(3, RM_SEA)}) { // the engine says what they hold
        image.SetZoneFM(zone, FM_DEFAULT);
        image.SetZoneRM(zone, module);
    }
    CHECK(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == text);
}

TEST_CASE("a zone may be as tight as the bars, or have lost the first one")
{
    start_library();
    const std::vector<std::string> rows = symbol("-b CODE39 -d US006672749B2");
    const Look look{.x = 200, .y = 200, .cell = 5, .height = 100};
    const int width = int(rows[0].size()) * look.cell;
    Sheet sheet(width + 400, 500, 300);
    draw(sheet, rows, look);
    for (const int lost : {0, 10}) {
        CAPTURE(lost);
        Page page(sheet);
        add_zone(page, {look.x + lost, look.y, look.x + width, look.y + look.height * int(rows.size())}, FM_BARCODE);
        CHECK(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == "US006672749B2");
    }
}

TEST_CASE("print is no bar code")
{
    start_library();
    enable({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18});
    Sheet sheet(1400, 900, 200);
    sheet.font(DEJAVU + "DejaVuSansMono-Bold.ttf", 14);
    for (int i = 0; i < 8; ++i)
        sheet.write(U"Illinois lilliputian illlllliiii |||||| HHHHHHH 1111111 ");
    CHECK(read(sheet, FM_BARCODE, ZOV_BAR_NOTHING_READ).empty());
    CHECK(read(sheet, FM_BARCODE2D, ZOV_OCR_NO_TEXT).empty());
    Sheet strip(640, 43, 200); // three rows of ink between the margins
    for (int x = 30; x < 610; x += 7)
        strip.rule(x, 20, 1 + x % 3, 3);
    CHECK(read(strip, FM_BARCODE, ZOV_BAR_NOTHING_READ).empty());
    OcrDefaultSettings();
}

TEST_CASE("two-dimensional codes are read, also when they lie askew")
{
    start_library();
    const std::string text = "Dear reader, this is ticket 4711 of the year 2026";
    for (const char *kind : {"PDF417", "DATAMATRIX", "QRCODE", "AZTEC"})
        for (double degrees : {0, 4, 90}) {
            CAPTURE(std::string(kind));
            CAPTURE(degrees);
            const std::vector<std::string> rows = symbol("-b " + std::string(kind) + " -d '" + text + "'");
            const int height = std::string(kind) == "PDF417" ? 12 : 4;
            const Sheet sheet = symbol_sheet(rows, {.height = height, .degrees = degrees});
            CHECK(read(sheet, FM_BARCODE2D) == text);
        }
}

TEST_CASE("the squares of a code are no boxes with white print, however large they are")
{
    start_library();
    for (const int cell : {8, 14, 20}) {
        CAPTURE(cell);
        const Sheet sheet = symbol_sheet(symbol("-b QRCODE -d 'Ticket 4711'"), {.cell = cell, .height = cell});
        CHECK(read(sheet, FM_BARCODE2D) == "Ticket 4711");
    }
}

TEST_CASE("each page that is read beside others gets its own codes")
{
    start_library();
    constexpr int TIMES = 20;
    std::array<int, 3> right{};
    std::vector<std::jthread> threads;
    for (size_t i = 0; i < right.size(); ++i) {
        const std::string text = "page " + std::to_string(i);
        const Sheet sheet = symbol_sheet(symbol("-b QRCODE -d '" + text + "'"), {});
        threads.emplace_back([text, sheet, &right = right[i]] {
            for (int time = 0; time < TIMES; ++time) {
                Page page(sheet);
                add_zone(page, {20, 20, sheet.width() - 20, sheet.height() - 20}, FM_BARCODE2D);
                right += OcrRecognize(page, ".", nullptr, 0) == ZOV_OK && page.text() == text;
            }
        });
    }
    threads.clear();
    CHECK(right == std::array{TIMES, TIMES, TIMES});
}

TEST_CASE("a damaged code leaves one rejected letter, as do letters that the set lacks; line ends are part of a code")
{
    start_library();
    std::vector<std::string> rows = symbol("-b QRCODE --secure=1 -d 'The quick brown fox jumps over the lazy dog'");
    Sheet damaged(500, 500, 300);
    for (size_t row = 9; row < 20; ++row)
        std::fill(rows[row].begin() + 9, rows[row].begin() + 20, '1');
    draw(damaged, rows, {.cell = 6, .height = 6});
    Page page(damaged);
    add_zone(page, {20, 20, 480, 480}, FM_BARCODE2D);
    CHECK(ZovRecognize(page, ".") == ZOV_OK);
    REQUIRE(page.letters().size() == 1);
    CHECK(page.letters()[0].height == 30);

    Sheet card(500, 500, 300);
    draw(card, symbol("-b QRCODE --esc -d 'BEGIN\\nEND'"), {.cell = 6, .height = 6});
    CHECK(read(card, FM_BARCODE2D) == "BEGIN\nEND");

    const Sheet sheet = symbol_sheet(symbol("-b QRCODE --eci=26 -d 'Ключ 12'"), {});
    Page russian(sheet);
    add_zone(russian, {20, 20, sheet.width() - 20, sheet.height() - 20}, FM_BARCODE2D);
    CHECK(ZovRecognize(russian, ".") == ZOV_OK);
    const std::vector<LETTER> letters = russian.letters();
    REQUIRE(letters.size() == 7);
    CHECK(letters.front().doubt >= LETTER_DOUBT_SUSPECT);
    CHECK(letters.back().doubt < LETTER_DOUBT_SUSPECT);
}

TEST_CASE("the kit's module loads as soon as it shall stay, and a parameter file steers it")
{
    start_library();
    REQUIRE(OcrSetRMResident(RM_SEA, 1) == ZOV_OK);
    CHECK(engine_of(RM_SEA)->loaded());
    CHECK(manager().records[MODULE_BARCODE2D].version == 343);
    REQUIRE(OcrSetRMResident(RM_SEA, 0) == ZOV_OK);

    const struct {
        const char *lines, *options;
        int quality, orientation, most, fewestPartial;
    } cases[] = {
        {"", "C", 7, 5, 10, 1},
        {"Quality=12\nOrientation=9\nFiltering=7\n", "CF=0", 7, 5, 10, 1},
        {"Quality=3\nOrientation=0\nFiltering=2\nCheckSum=no\nMaxBarsToRead=-1\n", "F=2", 3, 0, 10, 1},
        {"CheckSum=yes\nMaxBarsToRead=2\nMinNumberOfCharsPartial=6\n", "C", 7, 5, 2, 6},
    };
    const std::string name = "barcode2d_parameters.ini";
    for (const auto &c : cases) {
        CAPTURE(std::string(c.lines));
        std::ofstream(name) << "[Parameters]\n" << c.lines;
        Barcode2dParameters parameters = usual_barcode2d_parameters(true, 1, false);
        read_barcode2d_parameters(name, parameters);
        CHECK(parameters.options == c.options);
        CHECK(parameters.quality == c.quality);
        CHECK(parameters.orientation == c.orientation);
        CHECK(parameters.most == c.most);
        CHECK(parameters.fewestPartial == c.fewestPartial);
    }
    std::remove(name.c_str());
    CHECK(usual_barcode2d_parameters(false, 2, false).quality == 10);
    CHECK(usual_barcode2d_parameters(false, 2, true).quality == 1);
}
