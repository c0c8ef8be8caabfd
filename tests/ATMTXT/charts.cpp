// Charts, plans and diagrams: which part of a page becomes one picture.
#include <cmath>
#include <doctest/doctest.h>
#include <functional>
#include <memory>

#include "ATMTXT/drawings/drawings.h"
#include "img.h"
#include "imgapi.h"
#include "rects.h"
#include "typesetter.h"

namespace {

// A grey page at 300 dpi, and what was read on it.
class Sheet {
public:
    Typesetter text;
    std::vector<atm::Zone> zones;
    std::vector<RECT> cells, rules;
    std::vector<atm::Shade> shades;

    Sheet()
    {
        REQUIRE(ImgNew(2400, 1800, 300, 300, 8, &image_) == ZOV_OK);
        fill(page().Bounds(), 245);
    }
    ~Sheet() { ImgFree(image_); }
    Sheet(const Sheet &) = delete;
    Sheet &operator=(const Sheet &) = delete;

    void fill(const RECT &r, int grey)
    {
        paint(r, [grey](int, int) { return grey; });
    }
    void paint(const RECT &r, const std::function<int(int, int)> &grey)
    {
        const BitmapLock lock(&page());
        for (int y = r.top; y < r.bottom; ++y)
            for (int x = r.left; x < r.right; ++x)
                page().GetLineAddress(y)[x] = uint8_t(grey(x - r.left, y - r.top));
    }
    void rule(const RECT &r)
    {
        fill(r, 20);
        rules.push_back(r);
    }
    void words(int x, int y, const char *line) { text.line(0, x, y, line); }

    atm::Drawings drawings()
    {
        zones.insert(zones.begin(), zone({0, 0, 2400, 1800}, 0));
        atm::Page page = text.page({});
        for (const atm::Zone &own : zones)
            page.add_zone(own, own.table() ? cells : std::vector<RECT>());
        page.size = {2400, 1800};
        page.rules = rules;
        page.shades = shades;
        atm::lay_out_page(page);
        return atm::find_drawings(this->page(), page);
    }

private:
    CImage &page() { return *CImage::CheckHandle(image_); }

    HIMG image_ = nullptr;
};

int photograph(int x, int y) { return 20 + (x * 7 + y * 5 + x * y / 40) % 200; }

void bars(Sheet &sheet, std::initializer_list<int> heights)
{
    int x = 600;
    for (const int height : heights) {
        sheet.fill({x, 1000 - height, x + 90, 1000}, 60);
        x += 200;
    }
}

void frame(Sheet &sheet, const RECT &r)
{
    sheet.rule({r.left, r.top, r.right, r.top + 4});
    sheet.rule({r.left, r.bottom - 4, r.right, r.bottom});
    sheet.rule({r.left, r.top, r.left + 4, r.bottom});
    sheet.rule({r.right - 4, r.top, r.right, r.bottom});
}

// Three boxes below one, or cells of a table where they touch.
void offices(Sheet &sheet, int width, int top = 400)
{
    frame(sheet, {1000, top, 1000 + width, top + 100});
    sheet.words(1040, top + 30, "Director");
    for (const int x : {600, 1000, 1400}) {
        frame(sheet, {x, top + 300, x + width, top + 400});
        sheet.words(x + 40, top + 330, "Office");
        sheet.rule({x + 150, top + 200, x + 154, top + 300});
    }
    sheet.rule({1150, top + 100, 1154, top + 200});
    sheet.rule({750, top + 200, 1554, top + 204});
}

// Who writes to whom: a dashed line below each box, and lines between these, with or without heads.
void messages(Sheet &sheet, bool areArrows)
{
    for (const int x : {600, 1400}) {
        frame(sheet, {x, 400, x + 300, 480});
        sheet.words(x + 60, 420, "Office");
        for (int y = 480; y < 900; y += 28)
            sheet.fill({x + 148, y, x + 152, y + 14}, 20);
    }
    for (const int y : {600, 760}) {
        sheet.rule({752, y, 1546, y + 4});
        sheet.words(900, y - 40, "asks");
        for (int i = 0; areArrows && i < 24; ++i)
            sheet.fill({1522 + i, y + 2 - (24 - i) / 2, 1523 + i, y + 2 + (24 - i) / 2}, 20);
    }
}

// A map without paper between its shades.
void heat(Sheet &sheet, const RECT &r)
{
    sheet.paint(r, [](int x, int y) { return 40 + 37 * (x / 100 * 3 + y / 100) % 160; });
    sheet.zones.push_back(zone(r, int(sheet.zones.size()) + 1, 'g'));
}

// Two slices, one of them too pale for black and white.
void pie(Sheet &sheet)
{
    for (int y = -250; y < 250; ++y) {
        const int half = int(std::sqrt(250 * 250 - y * y));
        sheet.fill({800 - half, 700 + y, 800, 701 + y}, 120);
        sheet.fill({800, 700 + y, 800 + half, 701 + y}, 215);
    }
}

void table(Sheet &sheet)
{
    for (const int y : {400, 700, 1000})
        sheet.rule({500, y, 1704, y + 4});
    for (const int x : {500, 1100, 1700})
        sheet.rule({x, 400, x + 4, 1000});
    sheet.cells = {{500, 400, 1100, 700}, {1100, 400, 1700, 700}, {500, 700, 1100, 1000}, {1100, 700, 1700, 1000}};
    sheet.zones.push_back(zone({500, 400, 1700, 1000}, 1, 't'));
    for (const int x : {520, 1120})
        for (const int y : {450, 750})
            sheet.words(x, y, "Hall");
}

} // namespace

TEST_CASE("a chart or a plan is one picture with its names, and what only looks like one is none")
{
    const struct {
        std::string what;
        void (*draw)(Sheet &);
        std::vector<RECT> within, around; // each drawing lies between them
    } cases[] = {
        {"bars without axes, of which one was read as a letter, and the names below them",
         [](Sheet &s) {
             bars(s, {400, 200, 300, 120});
             s.words(600, 1012, "Ash");
             s.words(1200, 1012, "Elm");
             s.text.letters[0].left = 800; // the second bar
             s.text.letters[0].top = 800;
             s.text.letters[0].width = 90;
             s.text.letters[0].height = 200;
             s.text.letters[0].doubt = 100;
         },
         {{600, 600, 1290, 1040}},
         {{570, 570, 1320, 1070}}},
        {"low bars, with the numbers of their scale above",
         [](Sheet &s) {
             bars(s, {60, 95, 85, 70});
             for (int i = 0; i < 4; ++i) {
                 s.words(520, 960 - 90 * i, std::to_string(10 * i).c_str());
                 s.words(600 + 200 * i, 1012, "Ash");
             }
         },
         {{520, 690, 1290, 1040}},
         {{490, 660, 1320, 1070}}},
        {"lying bars whose names begin far from them, and numbers of an axis that ends far behind them",
         [](Sheet &s) {
             const struct {
                 const char *name;
                 int length;
             } bars[] = {{"Ash", 250}, {"Hornbeam", 500}, {"Elm", 360}};
             for (int i = 0; i < 3; ++i) {
                 s.fill({900, 600 + 100 * i, 900 + bars[i].length, 660 + 100 * i}, 60);
                 s.words(600, 620 + 100 * i, bars[i].name);
             }
             s.words(900, 870, "0            10            20");
             s.words(1750, 870, "30");
         },
         {{600, 600, 1780, 890}},
         {{570, 570, 1820, 930}}},
        {"lying bars, one with its name read over it",
         [](Sheet &s) {
             for (int i = 0; i < 3; ++i) {
                 s.fill({900, 600 + 100 * i, 1300 + 90 * i, 690 + 100 * i}, 60);
                 s.words(800, 620 + 100 * i, "Elm");
             }
             s.words(900, 700, "Hornbeam");
             for (int i = 0; i < 8; ++i) {
                 LETTER &letter = s.text.letters[s.text.letters.size() - 8 + size_t(i)];
                 letter.left = uint16_t(900 + 60 * i);
                 letter.width = 56;
                 letter.height = 90;
             }
         },
         {{800, 600, 1480, 890}},
         {{780, 580, 1510, 920}}},
        {"a plan of work without lines, whose bars stand in steps",
         [](Sheet &s) {
             for (int i = 0; i < 5; ++i) {
                 s.fill({900 + 130 * i, 500 + 100 * i, 1060 + 150 * i, 550 + 100 * i}, 60);
                 s.words(780, 510 + 100 * i, "Ash");
             }
         },
         {{780, 500, 1660, 950}},
         {{760, 480, 1690, 970}}},
        {"the emblem of a letter above its number and date",
         [](Sheet &s) {
             const RECT emblem{1700, 230, 2150, 430};
             s.paint(emblem, [](int x, int y) {
                 const int dy = (y - 100) * (y - 100);
                 return (x - 115) * (x - 115) + dy < 9900 ? 150 : (x - 330) * (x - 330) + dy < 9900 ? 180 : 245;
             });
             s.zones.push_back(zone(emblem, 1, 'g'));
             s.zones.push_back(zone({1560, 530, 2160, 710}, 2, 't'));
             s.cells = {{1560, 530, 1930, 710}, {1930, 530, 2160, 710}};
             int y = 540;
             for (const auto &[name, value] :
                  {std::pair{"Invoice:", "24905"}, {"Date:", "17.09.20"}, {"Customer:", "473"}}) {
                 s.text.line(2, 1565, y, name);
                 s.text.line(2, 1940, y, value);
                 y += 70;
             }
         },
         {},
         {}},
        {"equal marks of a list",
         [](Sheet &s) {
             for (const int y : {500, 700, 900}) {
                 s.fill({600, y, 650, y + 50}, 60);
                 s.words(700, y + 10, "a garden lamp that runs on sunlight");
             }
         },
         {},
         {}},
        {"a plan, whose door hangs on a wall",
         [](Sheet &s) {
             table(s);
             for (int i = 0; i < 90; ++i)
                 s.fill({1104 + i, 690 - i, 1109 + i, 698 - i}, 20);
         },
         {{500, 400, 1704, 1004}},
         {{480, 380, 1724, 1024}}},
        {"a plan whose rooms are full of words: its thick walls end at the doors",
         [](Sheet &s) {
             s.zones.push_back(zone({500, 400, 1704, 1004}, 1, 't'));
             s.cells = {{500, 400, 1704, 700}, {500, 700, 1704, 1004}};
             for (const RECT &wall : {RECT{500, 400, 1704, 420},
                                      {500, 984, 1704, 1004},
                                      {500, 400, 520, 1004},
                                      {1684, 400, 1704, 1004},
                                      {500, 690, 700, 710},
                                      {860, 690, 1200, 710},
                                      {1360, 690, 1704, 710}})
                 s.rule(wall);
             for (const int y : {550, 850})
                 s.words(540, y, "Hall        Room        Store");
         },
         {{500, 400, 1704, 1004}},
         {{480, 380, 1724, 1024}}},
        {"a table", table, {}, {}},
        {"a plan of work, whose bars end anywhere in its table",
         [](Sheet &s) {
             table(s);
             for (int i = 0; i < 4; ++i)
                 s.fill({900 + 80 * i, 510 + 110 * i, 1300 + 80 * i, 550 + 110 * i}, 60);
         },
         {{500, 400, 1704, 1004}},
         {{480, 380, 1724, 1024}}},
        {"dots between the lines of a chart",
         [](Sheet &s) {
             table(s);
             s.text.letters.clear();
             s.words(420, 690, "10");
             s.words(420, 990, "0");
             for (const POINT dot : {POINT{600, 900}, {820, 790}, {1180, 640}, {1530, 480}}) {
                 s.fill({dot.x, dot.y, dot.x + 14, dot.y + 14}, 20);
                 s.words(dot.x, dot.y, "a");
                 s.text.letters.back().width = s.text.letters.back().height = 14;
             }
             for (const int x : {500, 700, 900})
                 s.words(x, 1200, "Harbour");
         },
         {{420, 400, 1704, 1020}},
         {{400, 380, 1724, 1040}}},
        {"scattered dots of one size, some of which were read as letters",
         [](Sheet &s) {
             for (int i = 0; i < 30; ++i) {
                 const int x = 700 + 30 * i, y = 400 + i * 137 % 500;
                 s.fill({x, y, x + 14, y + 14}, 20);
                 if (i % 3 == 0) {
                     s.words(x, y, "e");
                     s.text.letters.back().width = s.text.letters.back().height = 14;
                 }
             }
         },
         {{700, 400, 1584, 885}},
         {{670, 370, 1614, 930}}},
        {"the same dots in rows, as in a table",
         [](Sheet &s) {
             for (int i = 0; i < 30; ++i) {
                 const int x = 700 + 150 * (i % 6), y = 400 + 100 * (i / 6);
                 s.fill({x, y, x + 14, y + 14}, 20);
             }
         },
         {},
         {}},
        {"a table with a picture in a cell",
         [](Sheet &s) {
             table(s);
             s.paint({1250, 450, 1600, 650}, [](int x, int y) { return x * y / 280; });
         },
         {{1250, 450, 1500, 560}},
         {{1240, 440, 1610, 660}}},
        {"a photograph with a word on it, which stays text",
         [](Sheet &s) {
             s.paint({600, 500, 1300, 1000}, photograph);
             s.zones.push_back(zone({600, 500, 1300, 1000}, 1, 'g'));
             s.words(700, 800, "Harbour");
         },
         {},
         {}},
        {"photographs that touch each other, with the rows of their list on both sides",
         [](Sheet &s) {
             s.paint({800, 400, 1000, 1400}, photograph);
             s.zones.push_back(zone({800, 400, 1000, 1400}, 1, 'g'));
             for (int y = 420; y < 1400; y += 200) {
                 s.words(640, y, "95");
                 s.words(1040, y, "Chair");
                 s.words(1300, y, "30");
             }
         },
         {},
         {}},
        {"cards, each with a thing on white, its name and its price",
         [](Sheet &s) {
             for (const int y : {300, 800})
                 for (const int x : {500, 1000, 1500}) {
                     s.fill({x + 60, y, x + 240, y + 240}, 90);
                     s.fill({x, y + 100, x + 300, y + 160}, 150);
                     s.zones.push_back(zone({x, y, x + 300, y + 240}, int(s.zones.size()) + 1, 'g'));
                     s.words(x + 80, y + 270, "Kettle");
                     s.words(x + 100, y + 340, "36.00");
                 }
         },
         {},
         {}},
        {"a card with a photograph and words, and a corner of its pale frame",
         [](Sheet &s) {
             s.paint({600, 400, 1100, 700}, photograph);
             s.zones.push_back(zone({600, 400, 1100, 700}, 1, 'g'));
             s.words(600, 730, "Watering can");
             s.words(600, 790, "Zinc, with a rose");
             s.fill({1140, 370, 1148, 850}, 20);
             s.fill({1000, 842, 1148, 850}, 20);
         },
         {},
         {}},
        {"a catalogue in which one photograph is mostly white, and a corner of its card's pale frame",
         [](Sheet &s) {
             for (const int x : {200, 900, 1600}) {
                 s.paint({x, 400, x + 500, 700},
                         [x](int u, int v) { return x < 900 && v < 120 ? 245 : photograph(u, v); });
                 s.zones.push_back(zone({x, 400, x + 500, 700}, int(s.zones.size()) + 1, 'g'));
                 s.words(x + 20, 730, "Spade");
                 s.words(x + 20, 790, "9.95");
             }
             s.fill({176, 400, 184, 850}, 20);
             s.fill({176, 842, 450, 850}, 20);
         },
         {},
         {}},
        {"a box to tick in a table, whose cross was read",
         [](Sheet &s) {
             table(s);
             frame(s, {740, 440, 790, 490});
             s.rules.resize(s.rules.size() - 4); // too short for ruling lines
             s.words(756, 450, "x");
         },
         {},
         {}},
        {"a stamp over the cells of a table",
         [](Sheet &s) {
             s.cells = {{500, 400, 1300, 700}, {1300, 400, 1700, 700}, {500, 700, 1300, 1000}, {1300, 700, 1700, 1000}};
             s.zones.push_back(zone({500, 400, 1700, 1000}, 1, 't'));
             for (const int y : {420, 520, 620, 720, 820, 920})
                 s.words(520, y, "Helen Okafor");
             for (int i = 0; i < 720; ++i) {
                 const int x = 1300 + int(150 * std::cos(i * 0.00873)), y = 700 + int(150 * std::sin(i * 0.00873));
                 s.fill({x, y, x + 5, y + 5}, 20);
             }
         },
         {{1155, 555, 1450, 850}},
         {{1130, 530, 1480, 880}}},
        {"a curve that the layout found, with a word on it and numbers around",
         [](Sheet &s) {
             s.rule({600, 996, 1300, 1000});
             for (int i = 0; i < 600; ++i)
                 s.fill({640 + i, 600 + i * i / 1200, 646 + i, 606 + i * i / 1200}, 20);
             s.zones.push_back(zone({600, 500, 1300, 1000}, 1, 'g'));
             s.words(900, 600, "Lead");
             s.words(600, 1012, "0       10");
             s.words(560, 600, "5");
         },
         {{560, 500, 1300, 1042}},
         {{540, 480, 1320, 1062}}},
        {"a curve with its legend, whose lines stand behind the names",
         [](Sheet &s) {
             s.rule({600, 996, 1300, 1000});
             for (int i = 0; i < 600; ++i)
                 s.fill({640 + i, 600 + i * i / 1200, 646 + i, 606 + i * i / 1200}, 20);
             s.words(600, 1012, "0       10");
             for (const int y : {620, 680}) {
                 s.words(1350, y, "Lead");
                 s.fill({1460, y + 10, 1560, y + 14}, 20);
             }
         },
         {{600, 600, 1560, 1042}},
         {{580, 580, 1580, 1062}}},
        {"the same with a headline on it, which stays text",
         [](Sheet &s) {
             for (int i = 0; i < 600; ++i)
                 s.fill({640 + i, 600 + i * i / 1200, 646 + i, 606 + i * i / 1200}, 20);
             s.zones.push_back(zone({600, 500, 1300, 1000}, 1, 'g'));
             s.words(900, 600, "Leadenhall");
             for (int i = 0; i < 10; ++i) {
                 LETTER &letter = s.text.letters[size_t(i)];
                 letter.left = uint16_t(640 + 64 * i);
                 letter.width = 56;
                 letter.height = 90;
                 s.fill({letter.left, letter.top, letter.left + 16, letter.top + 90}, 20);
             }
             s.words(300, 1400, "and the text of the page");
         },
         {},
         {}},
        {"boxes with words and a line between them",
         [](Sheet &s) {
             for (const int x : {500, 1000, 1500}) {
                 s.fill({x, 600, x + 300, 700}, 200);
                 s.shades.push_back({{x, 600, x + 300, 700}, 0xC8C8C8});
                 s.words(x + 60, 630, "Office");
             }
             for (const int x : {800, 1300})
                 for (int i = 0; i < 200; ++i)
                     s.fill({x + i, 605 + i / 2, x + i + 3, 611 + i / 2}, 20);
         },
         {{500, 600, 1800, 700}},
         {{480, 580, 1820, 720}}},
        {"shaded boxes below each other, joined by lines",
         [](Sheet &s) {
             for (int y = 400; y < 1000; y += 150) {
                 s.fill({1000, y, 1300, y + 90}, 200);
                 s.shades.push_back({{1000, y, 1300, y + 90}, 0xC8C8C8});
                 s.words(1060, y + 30, "Office");
                 s.rule({1148, y - 60, 1152, y});
             }
         },
         {{1000, 400, 1300, 940}},
         {{980, 320, 1320, 960}}},
        {"frames with names, joined by ruling lines alone",
         [](Sheet &s) { offices(s, 300); },
         {{600, 400, 1700, 800}},
         {{580, 380, 1720, 820}}},
        {"the same at the sheet's foot",
         [](Sheet &s) { offices(s, 300, 1400); },
         {{600, 1400, 1700, 1800}},
         {{580, 1380, 1720, 1800}}},
        {"a flow chart, whose lanes look like the rows of a table",
         [](Sheet &s) {
             for (const int y : {300, 500, 700, 900})
                 s.rule({500, y, 1804, y + 4});
             for (const int x : {500, 1800})
                 s.rule({x, 300, x + 4, 904});
             for (const POINT box : {POINT{600, 350}, {1100, 350}, {1100, 550}, {1100, 750}}) {
                 frame(s, {box.x, box.y, box.x + 300, box.y + 100});
                 s.words(box.x + 40, box.y + 30, "Office");
             }
             s.rule({900, 398, 1100, 402});
             for (const int y : {450, 650})
                 s.rule({1248, y, 1252, y + 100});
         },
         {{500, 300, 1804, 904}},
         {{480, 280, 1824, 924}}},
        {"messages from office to office",
         [](Sheet &s) { messages(s, true); },
         {{600, 400, 1700, 880}},
         {{580, 380, 1720, 920}}},
        {"a form whose fields have lines between them", [](Sheet &s) { messages(s, false); }, {}, {}},
        {"cells of a table that stand wall to wall", [](Sheet &s) { offices(s, 400); }, {}, {}},
        {"the net of a chart, which looks like a table, with its numbers around it",
         [](Sheet &s) {
             table(s);
             s.text.letters.clear();
             s.fill({700, 500, 800, 1000}, 150);
             s.words(420, 690, "10");
             s.words(420, 990, "0");
         },
         {{420, 400, 1704, 1020}},
         {{400, 380, 1724, 1040}}},
        {"a map of heat, which has no paper between its shades, with its names",
         [](Sheet &s) {
             heat(s, {600, 500, 1400, 900});
             for (int row = 0; row < 4; ++row)
                 s.words(500, 540 + 100 * row, "Ash");
             s.words(620, 460, "Jan      Feb      Mar");
         },
         {{500, 460, 1400, 900}},
         {{480, 440, 1420, 920}}},
        {"the same with a caption right below it, which begins where the names do",
         [](Sheet &s) {
             heat(s, {600, 500, 1400, 900});
             for (int row = 0; row < 4; ++row)
                 s.words(500, 540 + 100 * row, "Ash");
             s.words(620, 460, "Jan      Feb      Mar");
             s.words(500, 924, "Heat below the trees");
         },
         {{500, 460, 1400, 900}},
         {{480, 440, 1420, 920}}},
        {"the same beside a picture in a column of text",
         [](Sheet &s) {
             int own = 0;
             for (const POINT at : {POINT{200, 500}, POINT{1100, 760}}) {
                 s.zones.push_back(zone({at.x, at.y, at.x + 760, at.y + 30}, ++own));
                 s.text.line(own, at.x, at.y, "All ferries leave from the old harbour");
             }
             for (int row = 0; row < 4; ++row)
                 s.words(1920, 340 + 100 * row, "Ash");
             s.paint({200, 560, 1000, 1300}, [](int x, int) { return x < 300 ? 60 : x < 600 ? 120 : 180; });
             s.zones.push_back(zone({200, 560, 1000, 1300}, 3, 'g'));
             heat(s, {1100, 300, 1900, 700});
         },
         {{1100, 300, 1980, 700}},
         {{1080, 280, 2000, 720}}},
        {"an emblem beside an address",
         [](Sheet &s) {
             pie(s);
             for (const int y : {620, 660, 700})
                 s.words(1100, y, "High Street");
         },
         {{550, 450, 1050, 950}},
         {{530, 430, 1070, 970}}},
        {"pale slices, and a legend far beside them",
         [](Sheet &s) {
             pie(s);
             s.fill({1200, 650, 1224, 674}, 120);
             s.fill({1200, 700, 1224, 724}, 215);
             s.words(1240, 650, "Ferry");
             s.words(1240, 700, "Coach");
         },
         {{550, 450, 1340, 950}},
         {{530, 430, 1360, 970}}},
        {"slices that were taken for a panel, of which the layout found the upper half",
         [](Sheet &s) {
             pie(s);
             s.shades.push_back({{550, 450, 1050, 950}, 0x787878});
             s.zones.push_back(zone({550, 450, 1050, 700}, 1, 'g'));
             s.words(620, 800, "Ferry");
         },
         {{550, 450, 1050, 950}},
         {{530, 430, 1070, 970}}},
        {"slices crossed by dashed lines that were read as dots",
         [](Sheet &s) {
             pie(s);
             for (const int y : {660, 720})
                 s.words(545, y, "..........................");
         },
         {{550, 450, 1050, 950}},
         {{530, 430, 1090, 970}}},
        {"what somebody wrote below a curve and on it, which nobody could read",
         [](Sheet &s) {
             for (int i = 0; i < 600; ++i)
                 s.fill({640 + i, 600 + i / 5, 646 + i, 606 + i / 5}, 20);
             s.words(640, 690, "ltt wrm");
             s.words(640, 760, "vm Itc nrte hw owvu tmm");
             for (LETTER &letter : s.text.letters)
                 letter.doubt = 90;
             s.words(640, 900, "Harbour Street");
         },
         {{640, 600, 1246, 790}},
         {{620, 580, 1266, 820}}},
        {"a map whose legend has marks that hang together, as a photograph",
         [](Sheet &s) {
             pie(s);
             s.zones.push_back(zone({550, 450, 1050, 950}, 1, 'g'));
             s.paint({1200, 600, 1320, 900}, [](int, int y) { return 60 + y / 60 * 30; });
             s.zones.push_back(zone({1200, 600, 1320, 900}, 2, 'g'));
             for (int i = 0; i < 5; ++i)
                 s.words(1340, 615 + 60 * i, "Ferry");
         },
         {{550, 450, 1440, 950}},
         {{530, 430, 1480, 970}}},
        {"shares of a whole, which the layout took for a photograph, with their legend",
         [](Sheet &s) {
             s.paint({600, 500, 1000, 900}, [](int x, int) { return x < 150 ? 60 : x < 300 ? 120 : 180; });
             s.zones.push_back(zone({600, 500, 1000, 900}, 1, 'g'));
             int y = 560;
             for (const int grey : {60, 120, 180}) {
                 s.fill({1200, y, 1290, y + 24}, grey);
                 s.words(1320, y, "Ferry 30%");
                 y += 60;
             }
         },
         {{600, 500, 1500, 900}},
         {{580, 480, 1560, 920}}},
        {"the same above a list of contents",
         [](Sheet &s) {
             s.paint({600, 500, 1000, 900}, [](int x, int) { return x < 150 ? 60 : x < 300 ? 120 : 180; });
             s.zones.push_back(zone({600, 500, 1000, 900}, 1, 'g'));
             for (const int y : {1000, 1060, 1120})
                 s.words(600, y, "48      Ferry");
         },
         {},
         {}},
        {"a photograph of few shades below a heading, whose words stand far apart",
         [](Sheet &s) {
             s.paint({600, 500, 1000, 900}, [](int x, int) { return x < 150 ? 60 : x < 300 ? 120 : 180; });
             s.zones.push_back(zone({600, 500, 1000, 900}, 1, 'g'));
             s.words(600, 440, "Ash      Ferry      Elm");
             s.fill({640, 440, 658, 470}, 20); // the last letters of two words
             s.fill({860, 440, 878, 470}, 60);
         },
         {},
         {}},
        {"a curve that fills most of the page, as one from a screen",
         [](Sheet &s) {
             for (int i = 0; i < 1950; ++i)
                 s.fill({200 + i, 150 + i / 2, 208 + i, 158 + i / 2}, 20);
             frame(s, {200, 150, 2200, 1500});
             s.words(1600, 400, "Lead");
         },
         {{200, 150, 2200, 1500}},
         {{180, 130, 2220, 1520}}},
        {"an engraving over the whole page, with a few strokes that were read",
         [](Sheet &s) {
             for (int i = 0; i < 1700; ++i)
                 s.fill({50 + i * 4 / 3, 50 + i, 60 + i * 4 / 3, 60 + i}, 20);
             frame(s, {50, 50, 2350, 1750});
             s.words(1600, 400, "Lead");
         },
         {{50, 50, 2350, 1750}},
         {{30, 30, 2370, 1770}}},
        {"slices beside a list",
         [](Sheet &s) {
             pie(s);
             for (const int y : {650, 700}) {
                 s.fill({1200, y, 1224, y + 24}, 20);
                 s.words(1240, y, "Ferry");
             }
         },
         {{550, 450, 1050, 950}},
         {{530, 430, 1070, 970}}},
        {"a dark sidebar with a bar for each skill",
         [](Sheet &s) {
             s.fill({0, 0, 700, 1800}, 20);
             s.zones.push_back(zone({0, 0, 700, 1800}, 1, 'G'));
             for (const char *skill : {"Welding", "Drawing", "Driving", "French", "Polish"}) {
                 const int y = 300 + 20 * int(s.text.letters.size());
                 s.words(100, y, skill);
                 s.fill({100, y + 50, 400, y + 80}, 245);
             }
         },
         {},
         {}}};
    for (const auto &c : cases) {
        CAPTURE(c.what);
        Sheet sheet;
        c.draw(sheet);
        const std::vector<RECT> drawings = sheet.drawings().places;
        REQUIRE(drawings.size() == c.within.size());
        for (size_t i = 0; i < drawings.size(); ++i) {
            CAPTURE(drawings[i].left);
            CAPTURE(drawings[i].top);
            CAPTURE(drawings[i].right);
            CAPTURE(drawings[i].bottom);
            CHECK(Contains(drawings[i], c.within[i]));
            CHECK(Contains(c.around[i], drawings[i]));
        }
    }
}

TEST_CASE("a signature and a stamp that touch are one drawing, and the name between them stays text")
{
    const struct {
        const char *office;
        size_t texts;
    } cases[] = {{"Head of the Department of Public Order", 1}, {"Clerk", 2}}; // the last one begins as the letter does
    for (const auto &[office, texts] : cases) {
        CAPTURE(texts);
        Sheet sheet;
        sheet.zones.push_back(zone({500, 300, 1440, 330}, 1));
        sheet.text.line(1, 500, 300, "Please sign the copy of this letter and send it");
        sheet.words(500, 850, "Leonard Ashby");
        sheet.words(500, 915, office);
        for (int i = 0; i < 720; ++i) {
            const int x = 1000 + int(160 * std::cos(i * 0.00873)), y = 735 + int(145 * std::sin(i * 0.00873));
            sheet.fill({x, y, x + 5, y + 5}, 20);
            if (i < 360)
                sheet.fill({520 + i, 720 + std::abs(i % 60 - 30), 526 + i, 726 + std::abs(i % 60 - 30)}, 20);
        }
        const atm::Drawings found = sheet.drawings();
        REQUIRE(found.places.size() == 1);
        CHECK(Contains(found.places[0], {520, 590, 1160, 890}));
        CHECK(found.texts.size() == texts);
    }
}
