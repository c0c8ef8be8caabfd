// Steps of the pipeline on small block tables at 300 dpi: what they make of a typical piece of a page, and what they
// leave alone.
#include "DECOMP/steps.h"

#include <cmath>
#include <doctest/doctest.h>
#include <functional>
#include <string>
#include <vector>

#include "DECOMP/blocks/column_bands.h"
#include "DECOMP/blocks/pipeline.h"
#include "DECOMP/columns/searches.h"
#include "DECOMP/ink/ink.h"
#include "DECOMP/ink/print_on_tones.h"
#include "DECOMP/order/order.h"
#include "DECOMP/page/turned_boxes.h"
#include "drawn_page.h"

using namespace decomp;

namespace {

struct Item {
    char type;
    RECT rect;
};

struct Page : Context {
    explicit Page(const std::vector<Item> &items)
    {
        pageWidth = 2400, pageHeight = 3200;
        area = {0, 0, pageWidth, pageHeight};
        reduced = ReducedBitmap(pageWidth / reduceX, pageHeight / reduceY);
        for (const auto &[type, r] : items) {
            if (type == BOX) {
                add(BOX, {r.left, r.top, r.right, r.top + 2}, r, BOX_TOP);
                add(BOX, {r.left, r.bottom - 2, r.right, r.bottom}, r, BOX_BOTTOM);
                add(BOX, {r.left, r.top, r.left + 2, r.bottom}, r, BOX_LEFT);
                add(BOX, {r.right - 2, r.top, r.right, r.bottom}, r, BOX_RIGHT);
            } else {
                add(type, r, r, type != RULE ? 0 : Width(r) > Height(r) ? HORIZONTAL_RULE : VERTICAL_RULE);
            }
        }
        GatherLeadingBlocks(*this);
    }

    void add(char type, RECT rect, RECT inner, int subKind)
    {
        Block &b = blocks[AddZoneBlock(*this, rect)];
        b.type = type;
        b.inner = inner;
        b.subKind = uint8_t(subKind);
    }

    // Every block that is left, without the sides of boxes.
    std::string text() const
    {
        std::string all;
        for (int i = 0; i < blockCount; ++i)
            if (const Block &b = blocks[i]; b.active && b.type != BOX) {
                all += all.empty() ? "" : ", ";
                all += b.type;
                for (int v : {b.rect.left, b.rect.top, b.rect.right, b.rect.bottom})
                    all += ' ' + std::to_string(v);
            }
        return all;
    }
};

struct Case {
    std::string what;
    void (*step)(Context &);
    std::vector<Item> blocks;
    std::string result;
};

void check(const std::vector<Case> &cases)
{
    for (const Case &k : cases) {
        CAPTURE(k.what);
        Page page(k.blocks);
        k.step(page);
        CHECK(page.text() == k.result);
    }
}

} // namespace

TEST_CASE("rules, pictures and boxes")
{
    check({
        {"a picture takes its labels and the picture that it touches",
         MergePictures,
         {{PICTURE, {500, 500, 1000, 1000}},
          {PICTURE, {1005, 500, 1500, 900}},
          {TEXT, {600, 600, 700, 640}},
          {TEXT, {500, 1100, 1000, 1140}}},
         "g 500 500 1500 1000, 0 500 1100 1000 1140"},
        {"a rule takes the dash that continues it, except where another rule ends too",
         ExtendRules,
         {{RULE, {500, 500, 1000, 502}},
          {RULE, {500, 800, 1400, 802}},
          {TEXT, {440, 498, 480, 504}},
          {TEXT, {1010, 498, 1060, 504}}},
         "v 500 500 1060 502, v 500 800 1400 802, 0 440 498 480 504"},
        {"rules with text on one side only go",
         DropIsolatedRules,
         {{RULE, {500, 500, 1000, 502}},
          {RULE, {500, 900, 1000, 902}},
          {TEXT, {500, 600, 1000, 800}},
          {TEXT, {500, 300, 1000, 400}}},
         "v 500 500 1000 502, 0 500 600 1000 800, 0 500 300 1000 400"},
        {"words in a low box are one text",
         FillSmallBoxes,
         {{BOX, {500, 500, 1500, 700}}, {TEXT, {550, 550, 700, 600}}, {TEXT, {900, 550, 990, 600}}},
         "0 500 502 1500 698"},
        {"the text under a picture is its caption and gets its width",
         FindCaptions,
         {{PICTURE, {500, 500, 1500, 1500}}, {TEXT, {520, 1530, 1000, 1570}}, {TEXT, {500, 1800, 1500, 2500}}},
         "g 500 500 1500 1500, c 500 1530 1500 1570, 0 500 1800 1500 2500"},
    });
}

TEST_CASE("pictures of a list stay apart, however close they stand")
{
    const std::vector<RECT> rows = {{500, 500, 800, 700}, {500, 705, 800, 905}, {500, 910, 800, 1110}};
    Page page({{PICTURE, rows[0]}, {PICTURE, rows[1]}, {PICTURE, rows[2]}});
    page.photographs = rows;
    MergePictures(page);
    CHECK(page.text() == "g 500 500 800 700, g 500 705 800 905, g 500 910 800 1110");
}

TEST_CASE("words, lines and paragraphs")
{
    check({
        {"words of one line join; last lines of two columns do not",
         LinkWordsOnLines,
         {{TEXT, {100, 100, 300, 140}},
          {TEXT, {330, 102, 500, 142}},
          {TEXT, {600, 100, 700, 140}},
          {TEXT, {200, 500, 970, 1400}},
          {TEXT, {200, 1410, 970, 1450}},
          {TEXT, {1000, 500, 1770, 1400}},
          {TEXT, {1000, 1410, 1770, 1450}}},
         "0 100 100 500 142, 0 600 100 700 140, 0 200 500 970 1400, 0 200 1410 970 1450, "
         "0 1000 500 1770 1400, 0 1000 1410 1770 1450"},
        {"a large block in the corner of another keeps its place",
         ResolveContainment,
         {{TEXT, {100, 100, 2000, 2000}}, {TEXT, {100, 1000, 1000, 2000}}},
         "0 100 100 2000 1000, 0 100 1000 1000 2000, 0 1000 1000 2000 2000"},
        {"no line is lost between the parts when their edges go back by the smearing",
         [](Context &c) { c.smearX = c.smearY = 8, ResolveContainment(c), CorrectSmearedEdges(c); },
         {{TEXT, {92, 92, 2008, 2008}}, {TEXT, {92, 992, 1008, 2008}}},
         "0 100 100 2000 1000, 0 100 1000 1000 2000, 0 1000 1000 2000 2000"},
        {"lines with one left edge are a paragraph",
         MergeParagraphLines,
         {{TEXT, {100, 100, 900, 140}}, {TEXT, {100, 150, 700, 190}}, {TEXT, {300, 200, 800, 290}}},
         "0 100 100 900 190, 0 300 200 800 290"},
        {"halves of a headline join, paragraphs side by side do not",
         JoinHeadlinePieces,
         {{TEXT, {100, 100, 900, 220}},
          {TEXT, {960, 100, 1500, 220}},
          {TEXT, {100, 400, 900, 600}},
          {TEXT, {960, 400, 1500, 600}}},
         "0 100 100 1500 220, 0 100 400 900 600, 0 960 400 1500 600"},
        {"small blocks join what is close; a footer stays alone",
         MergeSmallBlocks,
         {{TEXT, {100, 1000, 1000, 1500}},
          {TEXT, {100, 1515, 300, 1550}},
          {TEXT, {100, 2800, 1000, 3000}},
          {TEXT, {500, 3015, 540, 3050}}},
         "0 100 1000 1000 1550, 0 100 2800 1000 3000, 0 500 3015 540 3050"},
        {"underlines of a part of the text belong to it",
         AttachUnderRules,
         {{RULE, {300, 203, 500, 205}},
          {RULE, {100, 403, 900, 405}},
          {TEXT, {100, 100, 900, 200}},
          {TEXT, {100, 300, 900, 400}}},
         "v 100 403 900 405, 0 100 100 900 225, 0 100 300 900 400"},
    });
}

TEST_CASE("columns and overlaps")
{
    check({
        {"columns of equal width make a grid, a table in the middle of two spans them",
         [](Context &c) { ResolveOverlapsAndGrid(c), SettleSpanningBlocks(c); },
         {{TEXT, {100, 600, 620, 3000}},
          {TEXT, {660, 600, 1180, 1500}},
          {TEXT, {660, 1500, 1180, 3000}},
          {TEXT, {1220, 600, 1740, 3000}},
          {TEXT, {1780, 600, 2300, 3000}},
          {TABLE, {960, 1800, 1440, 2200}}},
         "h 100 600 620 3000, h 660 600 1180 3000, h 1220 600 1740 3000, h 1780 600 2300 3000, k 960 1800 1440 2200"},
        {"a rule that crosses a text divides it",
         ResolveOverlapsAndGrid,
         {{RULE, {599, 50, 601, 2000}}, {TEXT, {100, 100, 1100, 1900}}},
         "v 599 50 601 2000, h 100 100 597 1900, h 603 100 1100 1900"},
        {"overlapping blocks become bands",
         ResolveOverlapsAndGrid,
         {{TEXT, {100, 100, 1500, 1000}}, {TEXT, {800, 900, 2300, 2000}}, {TEXT, {100, 1200, 500, 2000}}},
         "0 100 100 1500 900, 0 100 900 2300 1000, 0 100 1200 500 2000, 0 800 1000 2300 2000"},
        {"blocks that touch and do not go together stay two",
         MergeVerticalRuns,
         {{TEXT, {100, 100, 900, 500}}, {MERGED, {100, 500, 900, 900}}},
         "0 100 100 900 500, 1 100 500 900 900"},
        {"an inset over the gutter stays apart, though it lies on one column a little more",
         ResolveOverlapsAndGrid,
         {{TEXT, {108, 848, 1132, 2772}},
          {TEXT, {1140, 848, 2172, 1644}},
          {TEXT, {1140, 1672, 2172, 2772}},
          {TEXT, {700, 852, 1584, 1144}}},
         "h 108 848 1132 2772, h 1140 848 2172 1644, h 1140 1672 2172 2772, 0 700 852 1584 1144"},
    });
}

TEST_CASE("tables from blocks")
{
    check({
        {"narrow blocks in a box; a paragraph is no table",
         TablesFromBoxes,
         {{BOX, {500, 500, 1500, 1000}},
          {TEXT, {550, 550, 750, 950}},
          {TEXT, {850, 550, 1050, 950}},
          {TEXT, {1150, 550, 1350, 950}},
          {BOX, {500, 1500, 1500, 2000}},
          {TEXT, {550, 1550, 1450, 1950}}},
         "t 500 502 1500 998, 0 550 1550 1450 1950"},
        {"columns of numbers side by side; text columns are no table",
         TablesFromRows,
         {{TEXT, {300, 1000, 360, 1500}},
          {TEXT, {700, 1000, 760, 1500}},
          {TEXT, {1100, 1000, 1160, 1500}},
          {TEXT, {1500, 1000, 1560, 1500}},
          {TEXT, {1900, 1000, 1960, 1500}},
          {TEXT, {200, 2000, 1100, 3000}},
          {TEXT, {1300, 2000, 2200, 3000}}},
         "t 300 1000 1960 1500, 0 200 2000 1100 3000, 0 1300 2000 2200 3000"},
        {"a table among the pictures takes the line below it as well",
         [](Context &c) { MoveToLeading(c, 1), TablesFromRows(c); },
         {{RULE, {300, 1520, 1960, 1522}}, {TABLE, {300, 1000, 1960, 1500}}, {TEXT, {200, 2000, 260, 2300}}},
         "t 300 1000 1960 1522, 0 200 2000 260 2300"},
        {"two tables side by side and a third one below both",
         [](Context &c) {
             c.horizontalRules = {{.x = 180, .y = 1040, .length = 1000}, {.x = 1300, .y = 1040, .length = 1000}};
             for (int i = 0; i < c.blockCount; ++i)
                 c.blocks[i].flags = WIDE_GAPS;
             TableNeighbourCuts(c);
         },
         {{TABLE, {180, 1000, 1180, 1340}}, {TABLE, {1300, 1000, 2300, 1340}}, {TABLE, {180, 1460, 2300, 1880}}},
         "t 180 1000 1180 1340, t 1300 1000 2300 1340, t 180 1460 2300 1880"},
        {"a stack of rules with text between, and its heading",
         TablesFromRuleStacks,
         {{RULE, {300, 1000, 2000, 1002}},
          {RULE, {300, 1100, 2000, 1102}},
          {RULE, {300, 1500, 2000, 1502}},
          {RULE, {300, 1900, 2000, 1902}},
          {TEXT, {320, 1020, 1900, 1080}},
          {TEXT, {320, 1120, 900, 1480}},
          {TEXT, {300, 940, 1200, 980}}},
         "t 300 940 2000 1902"},
        {"columns of numbers beside each other in bands",
         [](Context &c) { BuildColumnBands(c), FindTextArea(c), MergeBands(c); },
         {{TEXT, {300, 1000, 360, 2500}}, {TEXT, {600, 1000, 700, 2500}}, {TEXT, {300, 100, 2000, 800}}},
         "t 300 1000 700 2500, 0 300 100 2000 800"},
    });
}

TEST_CASE("a box around a list that is known already is no table: its rows would be read twice")
{
    Page page({{BOX, {100, 100, 2300, 3100}}, {TEXT, {500, 300, 700, 400}}, {TEXT, {900, 300, 1100, 400}}});
    AddTableBlock(page, {400, 900, 1800, 1600}, 1);
    const std::string before = page.text();
    TablesFromBoxes(page);
    CHECK(page.text() == before);
}

TEST_CASE("bands and reading order")
{
    check({
        {"lines with even gaps are one text",
         [](Context &c) { BuildColumnBands(c), MergeRegularLines(c); },
         {{TEXT, {100, 100, 800, 140}},
          {TEXT, {100, 180, 700, 220}},
          {TEXT, {100, 260, 760, 300}},
          {TEXT, {100, 340, 500, 380}}},
         "0 100 100 800 380"},
        {"headline, then column by column; a rule parts what is above from below",
         SortByBands,
         {{TEXT, {1300, 2000, 2300, 3000}},
          {TEXT, {1300, 400, 2300, 900}},
          {TEXT, {100, 400, 1200, 900}},
          {TEXT, {1300, 1000, 2300, 1800}},
          {TEXT, {100, 2000, 1200, 3000}},
          {TEXT, {100, 1000, 1200, 1800}},
          {TEXT, {100, 100, 2300, 300}},
          {RULE, {100, 1900, 2300, 1902}}},
         "v 100 1900 2300 1902, 0 100 100 2300 300, 0 100 400 1200 900, 0 100 1000 1200 1800, "
         "0 1300 400 2300 900, 0 1300 1000 2300 1800, 0 100 2000 1200 3000, 0 1300 2000 2300 3000"},
        {"a note beside the gap of a column does not cost the column its lower part",
         SortByBands,
         {{TEXT, {100, 300, 400, 350}},
          {TEXT, {100, 700, 400, 900}},
          {TEXT, {500, 450, 700, 500}},
          {TEXT, {100, 100, 700, 200}}},
         "0 100 100 700 200, 0 100 300 400 350, 0 100 700 400 900, 0 500 450 700 500"},
    });
}

TEST_CASE("dots are no letters")
{
    DrawnPage drawn(1200, 1200);
    drawn.text({100, 100, 400, 150});
    for (int x = 600; x < 900; x += 20)
        drawn.fill({x, 100, x + 2, 102});
    PageContext page(drawn);
    AddZoneBlock(page, {100, 100, 400, 150});
    AddZoneBlock(page, {590, 95, 910, 107});
    CheckThinBlocks(page); // only what is thin is looked at
    CheckLetterContent(page, 0);
    CHECK(page.blocks[0].active == LIVE);
    CHECK(page.blocks[1].active == REMOVED);
}

TEST_CASE("what shows as text ends in some block")
{
    const auto line = [](DrawnPage &p, int left, int right, int top) { p.text({left, top, right, top + 30}); };
    struct Case {
        const char *what;
        std::function<void(DrawnPage &)> draw;
        std::vector<RECT> blocks;
    };
    const RECT text = {300, 500, 2100, 1500};
    for (const Case &k :
         {Case{"the last line of a paragraph joins it",
               [&](DrawnPage &p) { line(p, 300, 900, 1500); },
               {{300, 500, 2100, 1530}}},
          Case{"a column title stands for itself",
               [&](DrawnPage &p) { line(p, 300, 900, 300); },
               {{300, 300, 900, 330}, text}},
          Case{"so does the number of the page",
               [](DrawnPage &p) {
                   p.frame({1200, 3200, 1220, 3230}, 5), p.frame({1226, 3200, 1246, 3230}, 5);
               },
               {text, {1200, 3200, 1246, 3230}}},
          Case{"letters that the edge cuts become whole",
               [](DrawnPage &p) {
                   p.frame({290, 600, 308, 630}, 4), p.frame({2090, 700, 2110, 730}, 4);
               },
               {{290, 500, 2110, 1500}}},
          Case{"a rule, dust, a worn border, the next page and the shades of a picture stay outside",
               [&](DrawnPage &p) {
                   p.fill({300, 1600, 1500, 1606});
                   for (int i = 0; i < 500; ++i)
                       p.fill({i * 977 % 2400, 1700 + i * 613 % 1700, i * 977 % 2400 + 5, 1700 + i * 613 % 1700 + 4});
                   for (int x = 0; x < 2480; ++x)
                       p.fill({x, 0, x + 1, 10 + x % 7});
                   p.text({2440, 500, 2480, 1500});
                   for (int y = 2600; y < 2900; y += 8)
                       for (int x = 300; x < 900; x += 8)
                           p.fill({x, y, x + 3 + (x + y) % 5, y + 4});
               },
               {text}}}) {
        CAPTURE(k.what);
        DrawnPage page(2480, 3508);
        page.text(text);
        k.draw(page);
        PageContext c(page);
        AddZoneBlock(c, text);
        c.blocks[0].seq = 1;
        LinesFromSegmentation(c, true);
        EndAtWholeLetters(c);
        TakeLeftOutText(c);
        REQUIRE(c.blockCount == int(k.blocks.size()));
        for (int i = 0; i < c.blockCount; ++i) {
            const RECT &r = c.blocks[i].rect, &wanted = k.blocks[size_t(i)];
            CAPTURE(i);
            CHECK(c.blocks[i].seq == i + 1);
            CHECK(std::abs(r.left - wanted.left) < 25);
            CHECK(std::abs(r.top - wanted.top) < 10);
            CHECK(std::abs(r.right - wanted.right) < 45);
            CHECK(std::abs(r.bottom - wanted.bottom) < 25);
        }
    }
}

TEST_CASE("a text ends behind the letter that its edge cuts, and behind the full stop of that line")
{
    for (const bool dots : {false, true}) { // a line to write on stays outside
        CAPTURE(dots);
        DrawnPage page(2480, 3508);
        const RECT text = {300, 500, 2100, 1500};
        page.text(text);
        page.frame({2090, 700, 2108, 730}, 4);
        for (int x = 2111; x < (dots ? 2400 : 2112); x += 8)
            page.fill({x, 725, x + 5, 730});
        PageContext c(page);
        AddZoneBlock(c, text);
        LinesFromSegmentation(c, true);
        EndAtWholeLetters(c);
        CHECK(c.blocks[0].rect.right == (dots ? 2108 : 2116));
    }
}

TEST_CASE("a headline ends behind the small line below it that its edge cuts")
{
    DrawnPage page(2480, 3508);
    page.text({300, 1000, 2100, 2000});
    page.text({300, 300, 2100, 390}, 3);
    page.text({900, 440, 1500, 470});
    PageContext c(page);
    AddZoneBlock(c, {300, 300, 2100, 460});
    AddZoneBlock(c, {300, 1000, 2100, 2000});
    LinesFromSegmentation(c, true);
    EndAtWholeLetters(c);
    CHECK(c.blocks[0].rect.bottom == 470);
}

TEST_CASE(
    "the figures above the bars of a chart are text, what looks like letters among many marks is none, but for a title")
{
    for (const bool chart : {true, false}) {
        CAPTURE(chart);
        DrawnPage page(2480, 3508);
        const RECT text = {300, 500, 2100, 1500}, picture = {300, 1700, 2100, 2700};
        page.text(text);
        for (int i = 0; i < 5; ++i) {
            const int x = 400 + 350 * i, top = 1800 + 130 * i;
            page.frame({x, top, x + 20, top + 30}, 5), page.frame({x + 26, top, x + 46, top + 30}, 5);
            if (chart)
                page.fill({x - 50, top + 50, x + 100, 2690});
            for (int star = 0; star < 4 && !chart; ++star)
                page.fill({x + 70 * star, top + 90 + 60 * star, x + 70 * star + 30, top + 115 + 60 * star});
        }
        for (int y = 1800; y < 2600 && chart; y += 100) // the marks of an axis
            page.fill({304, y, 328, y + 10});
        if (!chart)
            page.text({1200, 1720, 1700, 1750});
        PageContext c(page);
        AddZoneBlock(c, text);
        c.blocks[0].seq = 1;
        LinesFromSegmentation(c, true);
        c.blocks[AddZoneBlock(c, picture)].type = PICTURE;
        TakeLeftOutText(c);
        CHECK(c.blockCount == (chart ? 7 : 3));
    }
}

TEST_CASE("pictures that are letters side by side are text")
{
    DrawnPage page(2480, 3508);
    page.frame({500, 500, 800, 950}, 80);
    page.frame({900, 500, 1200, 950}, 80);
    page.frame({500, 1500, 800, 1950}, 80);
    for (int x = 900; x < 1200; x += 20) // a screen
        page.fill({x, 1500, x + 12, 1950});
    PageContext c(page);
    for (const RECT &r :
         {RECT{500, 500, 800, 950}, RECT{900, 500, 1200, 950}, RECT{500, 1500, 800, 1950}, RECT{900, 1500, 1200, 1950}})
        c.blocks[AddZoneBlock(c, r)].type = PICTURE;
    TakeLargePrint(c);
    REQUIRE(c.blockCount == 3);
    CHECK(c.blocks[0].type == TEXT);
    CHECK(SameRect(c.blocks[0].rect, {500, 500, 1200, 950}));
    CHECK(c.blocks[1].type == PICTURE);
    CHECK(c.blocks[2].type == PICTURE);
}

TEST_CASE("columns of words are texts or a table")
{
    struct Columns {
        const char *what;
        std::vector<std::vector<int>> widths; // of the lines
        int pitch;
        ColumnKind kind;
    };
    const std::vector<std::vector<int>> paragraphs = {
        {130, 620, 550, 630, 490}, {160, 530, 640, 656, 250}, {140, 610, 653, 540}};
    for (const Columns &k : {Columns{"short paragraphs under headings", paragraphs, 46, ColumnKind::Texts},
                             Columns{"the same with the room of rows", paragraphs, 90, ColumnKind::Table},
                             Columns{"labels and values", {{150, 120, 200}, {420, 340, 280}}, 63, ColumnKind::Table},
                             Columns{"one that lost its rows", {{}, {420, 340}}, 63, ColumnKind::Table}}) {
        CAPTURE(std::string(k.what));
        DrawnPage page(2480, 3508);
        PageContext c(page);
        std::vector<Column> columns;
        for (int left = 200; const std::vector<int> &widths : k.widths) {
            Words lines;
            for (int top = 400; const int width : widths) {
                lines.push_back({left, top, left + width, top + 30});
                top += k.pitch;
            }
            columns.emplace_back(lines);
            left = columns.back().rect.right + 80;
        }
        CHECK(KindOf(c, columns) == k.kind);
    }
}

TEST_CASE("rows below a heading are read line by line, though only the heading has nothing beside it")
{
    DrawnPage page(2480, 3508);
    page.text({300, 500, 700, 530});
    for (const int y : {560, 610, 660}) {
        page.text({300, y, 740, y + 30});
        page.text({1100, y, 1420, y + 30});
    }
    PageContext c(page);
    FindPhrases(c);
    const Words left = c.words.in({300, 500, 800, 700}), right = c.words.in({1000, 500, 1500, 700});
    CHECK(ReadTogether(c, left, right));
    CHECK(KindOf(c, {Column(left), Column(right)}) == ColumnKind::Table);
}

TEST_CASE("lines to write on join the words of a row, underlines do not")
{
    DrawnPage page(2480, 1000);
    PageContext c(page);
    const PageRows rows({{200, 100, 300, 130},
                         {1300, 100, 1400, 130}, // Name ____ Born ____
                         {200, 220, 300, 250},   // Street _______
                         {200, 600, 300, 630},
                         {1300, 600, 1400, 630}}, // two underlined headings
                        30);
    c.horizontalRules = {{.x = 310, .y = 132, .length = 980},
                         {.x = 310, .y = 252, .length = 1700},
                         {.x = 200, .y = 634, .length = 100},
                         {.x = 1300, .y = 634, .length = 100}};
    const std::vector<RECT> found = FindRowsToWriteOn(c, rows);
    REQUIRE(found.size() == 1);
    CHECK(SameRect(found[0], {200, 100, 1400, 250}));
}

TEST_CASE("lines around addresses do not cut a table whose rows are known")
{
    DrawnPage page(2480, 3508);
    for (int y = 400; y < 1300; y += y == 820 ? 180 : 60)
        for (const int x : {220, 900, 1700})
            page.text({x, y, x + 150, y + 30});
    for (const bool known : {false, true}) {
        CAPTURE(known);
        PageContext c(page);
        FindPhrases(c);
        c.horizontalRules = {{.y1 = 380, .y2 = 380, .x = 200, .length = 1800},
                             {.y1 = 745, .y2 = 745, .x = 200, .length = 1800}};
        if (known)
            SetAreas(c, READ_ACROSS, {{220, 640, 1850, 1270}});
        FindOpenTables(c);
        CHECK(c.blockCount == !known);
    }
}

TEST_CASE("addresses that are read one after the other are no rows of the table below them")
{
    DrawnPage page(2480, 3508);
    std::vector<RECT> texts;
    for (const int left : {200, 900, 1600})
        texts.push_back({left, 400, left + 350, 680});
    for (const int left : {200, 900, 1300, 1700, 2100})
        texts.push_back({left, 700, left + 120, 1130});
    for (const RECT &r : texts)
        page.text(r);
    for (const bool parted : {false, true}) {
        CAPTURE(parted);
        PageContext c(page);
        FindPhrases(c);
        if (parted)
            c.alleys = {{{560, 390, 890, 690}, 30}, {{1260, 390, 1590, 690}, 30}};
        for (const RECT &r : texts)
            AddZoneBlock(c, r);
        LinesFromSegmentation(c, false);
        TablesFromWords(c);
        const auto whole = std::count_if(c.blocks.begin(), c.blocks.begin() + c.blockCount,
                                         [](const Block &b) { return b.rect.bottom < 700 && Width(b.rect) < 500; });
        CHECK(whole == (parted ? 3 : 0));
        CHECK(c.blockCount == (parted ? 4 : 1));
    }
}

TEST_CASE("an alley runs along a dark panel with text, none along a dark heading")
{
    DrawnPage page(2480, 3508);
    const RECT panel = {0, 0, 780, 3508}, heading = {900, 100, 2300, 250};
    page.text({100, 300, 700, 2200});
    page.text({950, 160, 1800, 190});
    for (const RECT &dark : {panel, heading})
        page.image.InvertRect(&dark);
    PageContext c(page);
    const TurnedBoxes turned(c);
    FindSidesOfPanels(c);
    REQUIRE(c.alleys.size() == 1);
    CHECK((Near(c.alleys[0].rect.left, panel.right, 20) && Height(c.alleys[0].rect) > 3000));
}

TEST_CASE("a text box is a frame of its own that text runs around")
{
    constexpr RECT FRAME = {1300, 600, 2200, 900}, BESIDE = {200, 560, 1240, 940}, BELOW = {200, 960, 2200, 1200};
    const struct {
        const char *what;
        std::vector<RECT> texts, frames;
        size_t count;
    } cases[] = {
        {"lines beside it that go on below", {BESIDE, BELOW}, {FRAME}, 1},
        {"a column beside it", {BESIDE, {200, 960, 1240, 1200}}, {FRAME}, 0},
        {"texts on both sides", {{200, 560, 700, 940}, {1640, 560, 2200, 940}, BELOW}, {{800, 600, 1580, 900}}, 0},
        {"a card beside another one", {{240, 640, 1100, 860}, BELOW}, {FRAME, {200, 600, 1200, 900}}, 0},
        {"a field with another one below", {BESIDE, BELOW}, {FRAME, {1300, 900, 2200, 940}}, 0},
    };
    for (const auto &k : cases) {
        CAPTURE(k.what);
        DrawnPage page(2480, 3508);
        PageContext c(page);
        for (const RECT &text : k.texts)
            page.text(text);
        page.text({1340, 640, 2160, 860});
        FindPhrases(c);
        for (const RECT &r : k.frames) {
            for (const int y : {r.top, r.bottom})
                c.horizontalRules.push_back({r.left, y, r.right, y, r.left, y, Width(r)});
            for (const int x : {r.left, r.right})
                c.verticalRules.push_back({x, r.top, x, r.bottom, x, r.top, Height(r)});
        }
        FindTextBoxes(c);
        CHECK(AreasOf(c, TEXT_BOXES).size() == k.count);
    }
}

TEST_CASE("lists side by side are known by what repeats: names, in capitals too, and numbers")
{
    // x is a small letter, X a capital, 0 a figure; names and numbers stand at their places in both lists.
    struct Lists {
        const char *what;
        std::vector<const char *> names[2];
        const char *number;
        size_t count;   // of lists
        int pitch = 22; // of the letters
    };
    const std::vector<const char *> names = {"Xxxx Xxx", "Xx Xxxxxx", "Xxxxxx Xx", "Xxx Xxxx"},
                                    sameSpaces = {"Xxxxx  Xx", "Xxxxx  Xxxx", "Xxxxx  Xxx", "Xxxxx  Xxxxxx"},
                                    capitals = {"XXXX XXX", "XX XXXXXX", "XXXXXXXX XX", "XXX XXXXXXX XX"},
                                    alike = {"XXXXXXX X", "XXXX X", "XXXXXXX X", "XXXXXX XX XX"},
                                    typed = {"XXXX X     000", "XXXXXXX XX 000", "XXXXXX X   000", "XXX XX     000"},
                                    figures = {"000", "000", "000", "000"},
                                    articles = {"00000", "00000", "00000", "00000"},
                                    quantities = {"0  XX", "0  XX", "0  XX", "0  XX"};
    for (const Lists &k : {Lists{"names", {names, names}, "000", 2},
                           Lists{"spaces below each other in one list", {sameSpaces, names}, "000", 2},
                           Lists{"capitals", {capitals, capitals}, "000", 2},
                           Lists{"capitals, half of them equally long", {alike, alike}, "000", 2},
                           Lists{"typed, with a single space between names and numbers", {typed, typed}, "", 2, 26},
                           Lists{"a table of figures behind names", {names, figures}, "000", 0},
                           Lists{"names alone", {names, names}, "Xxx", 0},
                           Lists{"numbers and names of articles", {articles, articles}, "Xxxxxx", 2},
                           Lists{"articles, and quantities with their units", {articles, quantities}, "Xxxxxx", 0}}) {
        CAPTURE(std::string(k.what));
        DrawnPage page(2480, 3508);
        const auto write = [&](int x, int y, const char *text) {
            for (; *text; ++text, x += k.pitch)
                if (*text != ' ')
                    page.frame({x, y + (*text == 'x' ? 8 : 0), x + 18, y + 30}, 4);
        };
        for (int row = 0; row < 16; ++row)
            for (const int list : {0, 1}) {
                write(200 + 1000 * list, 400 + 50 * row, k.names[list][size_t(row) % 4]);
                write(900 + 1000 * list, 400 + 50 * row, k.number);
            }
        PageContext c(page);
        FindPhrases(c);
        if (k.count && *k.number) // the numbers were taken for a column of their own
            c.alleys = {{.rect = {700, 500, 880, 900}, .wordHeight = 30}};
        FindLists(c);
        CHECK(c.areas.size() == k.count);
        CHECK(c.alleys.size() == k.count / 2);
    }
}

TEST_CASE("spaces of long lines that end in the white between two columns make no column of their rest")
{
    DrawnPage page(2480, 3508);
    for (int row = 0; row < 16; ++row) {
        const int y = 400 + 50 * row;
        page.text({200, y, 500 + 70 * (row % 4), y + 30});
        page.text({1300, y, 1700 + 90 * (row % 5), y + 30});
        if (row % 7 == 2) { // a comma leaves more room than a letter
            page.text({200, y, 860, y + 30});
            page.text({906, y, 1060, y + 30});
        }
    }
    PageContext c(page);
    FindPhrases(c);
    DecideColumnPairs(c);
    CHECK(!c.pairs.empty());
    for (const ColumnPair &pair : c.pairs)
        CHECK(pair.right.rect.left > 1200);
}

TEST_CASE("years at the right margin are read with their entries; a date alone, or beside prose, or on a card of its "
          "own, is not")
{
    struct Notes {
        const char *what;
        int lines, left;
        int blocks;
        bool between = false; // another text, whose lines stand at other heights
        std::vector<RECT> cards = {};
    };
    for (const Notes &k : {Notes{"years", 4, 1950, 1}, Notes{"a date", 1, 1950, 2}, Notes{"a column", 4, 1300, 2},
                           Notes{"three addresses", 4, 1950, 3, true},
                           Notes{"two cards", 4, 1950, 2, false, {{200, 300, 1300, 800}, {1320, 300, 2280, 800}}}}) {
        CAPTURE(std::string(k.what));
        DrawnPage page(2480, 3508);
        PageContext c(page);
        SetAreas(c, CARDS, k.cards);
        const RECT entries = {300, 400, 900, 680}, years = {k.left, 400, 2180, 400 + 50 * k.lines};
        page.text(entries);
        page.text(years);
        AddZoneBlock(c, entries);
        if (k.between) {
            const RECT other = {1100, 425, 1500, 705};
            page.text(other);
            AddZoneBlock(c, other);
        }
        AddZoneBlock(c, years);
        LinesFromSegmentation(c, false);
        JoinRightNotes(c);
        CHECK(c.blockCount == k.blocks);
    }
}

TEST_CASE("questions of several lines and their answers are rows of a table, lists in groups are none")
{
    for (const bool groups : {false, true}) {
        CAPTURE(groups);
        DrawnPage page(2480, 3508);
        PageContext c(page);
        std::vector<RECT> words;
        for (int i = 0, y = 300; i < 5; ++i, y += 180)
            for (const int line : {y, y + 60}) {
                words.push_back({200, line, 800 - 40 * i, line + 40});
                if (groups || line == y)
                    words.push_back({1000, line, 1500 + 70 * i, line + 40});
            }
        c.words = PageWords(words);
        c.gaps = PageGaps(c);
        DecideColumnPairs(c);
        FindAnswers(c);
        REQUIRE(c.pairs.size() == 1);
        for (const Column *column : {&c.pairs[0].left, &c.pairs[0].right})
            AddZoneBlock(c, column->rect);
        TablesOfQuestions(c);
        REQUIRE(c.blockCount == (groups ? 2 : 1));
        CHECK((groups || c.blocks[0].table->Cells().size() == 10));
    }
}

TEST_CASE("specks beside a picture belong to it, many of them are a photograph; print and formulas are text")
{
    struct Marks {
        const char *what;
        bool inLines, picture;
        RECT area;
        char type;
        bool known = false; // the shades of the picture told its ends
    };
    const RECT beside = {600, 200, 1100, 600}, large = {500, 200, 1150, 1150};
    for (const Marks &k :
         {Marks{"specks", false, true, beside, PICTURE}, Marks{"print", true, true, beside, TEXT},
          Marks{"formula", false, false, beside, TEXT}, Marks{"photograph", false, false, large, PICTURE},
          Marks{"thin letters in pieces", false, true, beside, TEXT, true}}) {
        CAPTURE(std::string(k.what));
        DrawnPage page(1200, 1200);
        const RECT &a = k.area;
        if (k.inLines)
            page.text(a);
        for (int i = 0; i < 40 && !k.inLines; ++i) {
            const int x = a.left + 10 + i * 173 % (Width(a) - 40), y = a.top + 10 + i * 97 % (Height(a) - 50);
            page.fill({x, y, x + 12, y + 16 + i % 9});
        }
        PageContext c(page);
        if (k.picture)
            c.blocks[AddZoneBlock(c, {100, 200, 590, 600})].type = PICTURE;
        if (k.known)
            c.photographs = {{100, 200, 590, 600}};
        const int i = AddZoneBlock(c, a);
        NoiseToPictures(c);
        CHECK(c.blocks[i].type == k.type);
    }
}

TEST_CASE("lines of print in the shades of a creased sheet are no photograph, scattered marks are")
{
    for (const bool print : {true, false}) {
        CAPTURE(print);
        DrawnPage page(2000, 3000);
        const RECT creased = {0, 0, 1400, 2400};
        if (print)
            page.text({300, 600, 700, 1400});
        for (int i = 0; i < 60; ++i) {
            const int x = 20 + i * 379 % 1300, y = (print ? 1500 : 20) + i * 97 % 850;
            page.fill({x, y, x + 12, y + 16 + i % 9});
        }
        CImage grey;
        page.scan(grey);
        for (int y = 0; y < creased.bottom; ++y)
            for (int x = 0; x < creased.right; ++x)
                if (uint8_t &pixel = grey.GetLineAddress(y)[x]; pixel > 20)
                    pixel = uint8_t(60 + std::abs(x % 120 - 60) + y / 20);
        const PageContext c(page);
        const ShadeCells shades(grey, 300);
        CHECK(HoldsPrint(c, {&grey, 1, false}, creased, shades, shades.cells_of(creased)) == print);
    }
}

TEST_CASE(
    "marks of all sizes in no lines are a photograph without its shades, large print with small print below it is text")
{
    for (const bool print : {false, true}) {
        CAPTURE(print);
        DrawnPage page(1600, 1600);
        const RECT area = {300, 300, 850, 800};
        if (print) {
            page.text({300, 300, 850, 390}, 3);
            page.text({300, 450, 850, 800});
        }
        for (int i = 0; i < 16 && !print; ++i) {
            const int x = area.left + i * 173 % 450, y = area.top + i * 97 % 400, size = i % 4 ? 14 + i : 90;
            page.fill({x, y, x + size, y + size});
        }
        PageContext c(page);
        const int i = AddZoneBlock(c, area);
        LinesFromSegmentation(c, true);
        NoiseToPictures(c);
        CHECK(IsPicture(c.blocks[i]) != print);
    }
}

TEST_CASE("a list goes where the text in its frame holds the same words, and stays where it stands alone")
{
    DrawnPage page(2480, 1200);
    PageContext c(page);
    const RECT framed = {300, 300, 1100, 400}, alone = {1400, 300, 2200, 400};
    for (const RECT &list : {framed, alone})
        c.blocks[AddTableBlock(c, list, 1)].acrossRows = true;
    AddZoneBlock(c, {280, 200, 1120, 420});
    ReleaseLists(c);
    REQUIRE(c.blockCount == 2);
    CHECK(SameRect(c.blocks[0].rect, alone));
}

TEST_CASE("a long line on a panel that was taken for a picture is text, with the title above it")
{
    DrawnPage page(2480, 1200);
    const RECT panel = {140, 120, 2340, 700}, title = {230, 250, 900, 310}, line = {230, 450, 1500, 480};
    page.text(title, 2);
    page.text(line);
    PageContext c(page);
    c.blocks[AddZoneBlock(c, panel)].type = PICTURE;
    TakePrintOnPictures(c);
    REQUIRE(c.blockCount == 3);
    for (const RECT &text : {title, line})
        CHECK(std::any_of(c.blocks.begin(), c.blocks.begin() + 3,
                          [&](const Block &b) { return IsTextLike(b) && Contains(Widened(b.rect, 20), text); }));
}

TEST_CASE("a short line is text when the picture holds nothing else but a curve")
{
    DrawnPage page(2480, 1200);
    const RECT picture = {200, 200, 1400, 900}, line = {600, 230, 980, 260};
    page.text(line);
    for (int x = 210; x < 1390; ++x)
        page.fill({x, 860 - x * (1600 - x) / 3000, x + 1, 866 - x * (1600 - x) / 3000});
    PageContext c(page);
    c.blocks[AddZoneBlock(c, picture)].type = PICTURE;
    TakePrintOnPictures(c);
    REQUIRE(c.blockCount == 2);
    CHECK(IsPicture(c.blocks[0]));
    CHECK(Contains(Widened(c.blocks[1].rect, 20), line));
}

TEST_CASE("words in the boxes of a diagram are text, the figures along its axes are not")
{
    DrawnPage page(2480, 1200);
    const RECT diagram = {200, 200, 2300, 700};
    for (const int left : {200, 1000, 1800}) {
        page.frame({left, 200, left + 500, 400}, 6);
        page.text({left + 60, 280, left + 420, 310});
        page.text({left + 60, 600, left + 420, 630});
    }
    PageContext c(page);
    c.blocks[AddZoneBlock(c, diagram)].type = PICTURE;
    TakePrintOnPictures(c);
    REQUIRE(c.blockCount == 4);
    CHECK(IsPicture(c.blocks[0]));
    CHECK(SameRect(c.blocks[0].rect, diagram));
    for (int i = 1; i < 4; ++i) {
        CHECK(c.blocks[i].type == TEXT);
        CHECK(c.blocks[i].rect.bottom < 400);
    }
}

TEST_CASE("words of two columns that were taken for one are cut at the alley")
{
    DrawnPage page(2480, 3508);
    page.text({200, 400, 2200, 430});
    page.text({200, 450, 700, 480});
    PageContext c(page);
    c.alleys = {{{1190, 300, 1206, 900}, 30}};
    AddZoneBlock(c, {200, 400, 2200, 480});
    LinesFromSegmentation(c, true);
    CutAtAlleys(c);
    REQUIRE(c.blockCount == 2);
    CHECK(Near(c.blocks[0].rect.right, 1190, 20));
    CHECK(Near(c.blocks[1].rect.left, 1206, 20));
}

TEST_CASE("a ruling line over several columns ends them")
{
    for (const int end : {2300, 1000}) {
        DrawnPage page(2480, 3508);
        page.text({200, 300, 900, 1480});
        page.fill({200, 1500, end, 1510});
        page.text({200, 1550, 900, 2480});
        PageContext c(page);
        c.alleys = {{{920, 300, 980, 2480}, 30}};
        RuleLine rule;
        rule.x1 = rule.x = 200;
        rule.x2 = end;
        rule.y1 = rule.y2 = rule.y = 1505;
        rule.length = end - 200;
        c.horizontalRules = {rule};
        AddZoneBlock(c, {200, 300, 900, 2480});
        LinesFromSegmentation(c, true);
        CutAtAlleys(c);
        CHECK(c.blockCount == (end > 980 + c.xres / 2 ? 2 : 1));
    }
}

TEST_CASE("short lines on even paper are print, though its shades change below and specks stand beside them")
{
    for (const int evenRows : {8, 1}) {
        CAPTURE(evenRows);
        DrawnPage page(2400, 2400);
        for (int row = 0; row < 12; ++row)
            for (int i = 0; i < 15; ++i) { // three words of thin letters
                const int x = 200 + i / 5 * 500 + i % 5 * 22, y = 100 + 150 * row;
                page.fill({x, y, x + 5, y + 30});
            }
        for (int i = 0; i < 100; ++i) {
            const int x = 1600 + i % 7 * 100, y = 100 + i * 97 % 1800;
            page.fill({x, y, x + 12 + i % 5, y + 12 + i % 3 * 9});
        }
        CImage grey;
        page.scan(grey);
        for (int y = 0; y < 2400; ++y)
            for (int x = 0; x < 2400; ++x)
                if (uint8_t &level = grey.GetLineAddress(y)[x]; level > 20)
                    level = uint8_t(y < 75 + 150 * evenRows ? 220 : 60 + (x / 14 * 67 + y / 14 * 31) % 150);
        const PageContext c(page);
        const ShadeCells shades(grey, 300);
        const RECT cells = {0, 0, shades.columns(), shades.rows()};
        CHECK(HoldsPrint(c, {&grey, 1, false}, page.image.Bounds(), shades, cells) == (evenRows > 1));
    }
}

TEST_CASE("a photograph is told from the panel or the tinted sheet that it stands on")
{
    struct Ground {
        const char *name;
        RECT panel;
        int level, bar = level; // which the photograph touches
        int change = 0;         // of the level, from top to bottom
    };
    const RECT photograph = {1700, 800, 2300, 1500};
    for (const auto &[name, panel, level, bar, change] :
         {Ground{"dark panel", {1500, 0, 2480, 3508}, 60}, Ground{"dark sheet", {0, 0, 2480, 3508}, 60},
          Ground{"tinted sheet", {0, 0, 2480, 3508}, 200}, Ground{"bar below", {0, 0, 2480, 3508}, 60, 40},
          Ground{"sheet that grows lighter", {0, 0, 2480, 3508}, 40, 40, 180}}) {
        CAPTURE(name);
        DrawnPage page(2480, 3508);
        for (int x = 1720; x < 2280; x += 40) // balusters, as even as letters
            page.fill({x, 1000, x + 20, 1030});
        CImage grey;
        page.scan(grey);
        for (int y = 0; y < panel.bottom; ++y)
            for (int x = panel.left; x < panel.right; ++x)
                grey.GetLineAddress(y)[x] =
                    uint8_t(Contains(photograph, {x, y, x + 1, y + 1})           ? 90 + (x + y) % 90
                            : bar != level && y >= photograph.bottom && y < 2100 ? bar
                                                                                 : level + change * y / 3508);
        PageContext c(page);
        c.target = &grey;
        const std::vector<RECT> found = FindPhotographs(c);
        REQUIRE(found.size() == 1);
        CHECK(Contains(Widened(photograph, 30), found[0]));
        CHECK(Contains(found[0], Widened(photograph, -30)));
    }
}

TEST_CASE("the small pictures of a list are photographs, also one with a white sky; a mark that stands alone is none")
{
    const std::vector<RECT> pictures = {{300, 400, 540, 590}, {300, 700, 540, 890}, {300, 1000, 540, 1190}};
    const RECT mark = {900, 1400, 1140, 1590};
    DrawnPage page(2480, 3508);
    for (const int y : {400, 700, 1000})
        page.text({700, y, 2200, y + 100});
    CImage grey;
    page.scan(grey);
    for (const RECT &r : {pictures[0], pictures[1], pictures[2], mark}) {
        const bool isWhole = r.top < pictures[2].top;
        for (int y = 0; y < Height(r); ++y)
            for (int x = 0; x < (isWhole ? Width(r) : std::min(y + 60, Width(r))); ++x)
                grey.GetLineAddress(r.top + y)[r.left + x] = uint8_t(40 + (x + y) % 150);
    }
    PageContext c(page);
    c.target = &grey;
    const std::vector<RECT> found = FindPhotographs(c);
    REQUIRE(found.size() == pictures.size());
    for (size_t i = 0; i < found.size(); ++i) {
        CHECK(Contains(Widened(pictures[i], 30), found[i]));
        CHECK(Contains(found[i], Widened(pictures[i], -30)));
    }
}

TEST_CASE(
    "drawings below each other are pictures when the rows of a list stand beside them; texts in their place are none")
{
    struct Kind {
        const char *what;
        bool haveRows, areDrawings;
        size_t pictures;
    };
    for (const Kind &k : {Kind{"a list", true, true, 3}, Kind{"drawings alone", false, true, 0},
                          Kind{"columns of text", true, false, 0}}) {
        CAPTURE(k.what);
        DrawnPage page(2480, 3508);
        for (const int y : {400, 700, 1000}) {
            if (k.haveRows)
                page.text({700, y + 60, 2200, y + 160});
            if (!k.areDrawings) {
                page.text({300, y, 540, y + 200});
                continue;
            }
            page.frame({300, y, 500, y + 180}, 8);
            page.fill({340, y + 40, 460, y + 60}); // parts that hang together with nothing
            page.frame({340, y + 90, 460, y + 150}, 6);
        }
        PageContext c(page);
        const std::vector<RECT> found = PicturesOfLists(c);
        REQUIRE(found.size() == k.pictures);
        for (size_t i = 0; i < found.size(); ++i)
            CHECK(Contains(found[i], {300, 400 + 300 * int(i), 500, 580 + 300 * int(i)}));
    }
}

TEST_CASE("text beside the number of a step stays outside the photograph that the number touches")
{
    DrawnPage page(2480, 3508);
    for (const int y : {400, 900, 1400}) {
        page.fill({300, y + 300, 400, y + 400}); // the number
        page.text({430, y + 310, 900, y + 400});
        page.text({1000, y, 2200, y + 100});
    }
    PageContext c(page);
    for (const int y : {400, 900, 1400})
        c.photographs.push_back({300, y, 900, y + 300});
    for (const RECT &found : PicturesOfLists(c))
        CHECK(Height(found) < 310);
}

TEST_CASE("a picture of a list ends where the line beside it does, though another one is wider")
{
    constexpr int ROWS = 4, WIDE = 2;
    const auto picture = [](int row) { return RECT{row == WIDE ? 900 : 950, 400 + 300 * row, 1150, 590 + 300 * row}; };
    DrawnPage page(2480, 3508);
    for (int row = 0; row < ROWS; ++row) {
        const RECT r = picture(row);
        page.text({300, r.top + 60, r.left - 10, r.top + 160});
        page.frame(r, 8);
        page.fill({r.left + 40, r.top + 40, r.right - 40, r.top + 60}); // parts that hang together with nothing
        page.frame({r.left + 40, r.top + 90, r.right - 40, r.top + 150}, 6);
    }
    PageContext c(page);
    const std::vector<RECT> found = PicturesOfLists(c);
    REQUIRE(found.size() == size_t(ROWS));
    for (int row = 0; row < ROWS; ++row) {
        CHECK(Contains(found[size_t(row)], picture(row)));
        CHECK(found[size_t(row)].left > picture(row).left - 16);
    }
}

TEST_CASE("photographs of a list tell where a pale one is, without its caption; text in their place is none")
{
    const auto picture = [](int row) { return RECT{300, 400 + 300 * row, 540, 590 + 300 * row}; };
    constexpr int PALE = 2, TEXT_ROW = 4;
    for (const int ground : {245, 200}) { // of the text in their place
        CAPTURE(ground);
        DrawnPage page(2480, 3508);
        for (int row = 0; row <= TEXT_ROW; ++row)
            page.text({700, 400 + 300 * row, 2200, 500 + 300 * row});
        const RECT below = picture(PALE), text = picture(TEXT_ROW);
        for (int x = below.left; x < below.right; x += 20) // thin letters of its caption
            page.fill({x, below.bottom + x % 3, x + 6, below.bottom + 30});
        page.text(Widened(text, -8));
        CImage grey;
        page.scan(grey);
        PageContext c(page);
        c.target = &grey;
        for (int row = 0; row <= TEXT_ROW; ++row) {
            const RECT r = picture(row);
            for (int y = r.top; y < r.bottom; ++y)
                for (int x = r.left; x < r.right; ++x) {
                    uint8_t &level = grey.GetLineAddress(y)[x];
                    level = row == TEXT_ROW ? std::min(level, uint8_t(ground))
                                            : uint8_t((row == PALE ? 205 : 90) + (x + y) % 16);
                }
            if (row != PALE && row != TEXT_ROW)
                c.photographs.push_back(r);
        }
        const std::vector<RECT> found = PhotographsInRows(c);
        REQUIRE(found.size() == 1);
        CHECK(Contains(Widened(picture(PALE), 16), found[0]));
        CHECK(Contains(found[0], Widened(picture(PALE), -16)));
    }
}

TEST_CASE("print on a tint of dots is no photograph, also where dots and pixels make a pattern")
{
    const RECT box = {300, 300, 1300, 800}, text = {350, 350, 1250, 750};
    for (const double pattern : {0, 25}) {
        CAPTURE(pattern);
        DrawnPage page(2480, 1200);
        page.text(text, pattern ? 2 : 1); // headings
        CImage grey;
        page.scan(grey);
        for (int y = box.top; y < box.bottom; ++y)
            for (int x = box.left; x < box.right; ++x)
                if (!page.image.GetPixel(x, y)) // not quite even, as printed tints are
                    grey.GetLineAddress(y)[x] =
                        uint8_t(170 + 50 * std::sin(x * 1.15) * std::sin(y * 1.15) + (x / 24 * 7 + y / 24 * 5) % 18 +
                                pattern * std::sin(x / 150.0) * std::cos(y / 130.0));
        PageContext c(page);
        c.target = &grey;
        CHECK(FindPhotographs(c).empty());
    }
}

TEST_CASE("a photograph in black and white is known by its dots, print on them and black shapes are none")
{
    const RECT photograph = {300, 300, 1300, 1100}, text = {340, 340, 1260, 1060};
    struct Page {
        const char *what;
        bool dots, print, labels;
        size_t found;
    };
    for (const auto &[what, dots, print, labels, count] :
         {Page{"photograph", true, false, false, 1}, Page{"print on a tint", true, true, false, 0},
          Page{"labels on a tint", true, true, true, 0}, Page{"shapes", false, false, false, 0}}) {
        CAPTURE(std::string(what));
        DrawnPage scan(2480, 1800), cleaned(2480, 1800); // the tint goes from behind the print
        for (int y = photograph.top; y < photograph.bottom; ++y)
            for (int x = photograph.left; x < photograph.right; ++x) {
                const int shade = print ? 6 : 3 + (x / 90 + y / 70) % 7; // of ten
                const bool black = dots ? (x % 4 * 5 + y % 4 * 3) % 10 < shade : shade > 6;
                if (black)
                    scan.fill({x, y, x + 1, y + 1});
            }
        for (DrawnPage *page : {&scan, &cleaned})
            if (labels)
                for (int i = 0; i < 126; ++i) { // words of seven and two
                    const int inRow = i % 18, word = (inRow + 2) / 9 + inRow / 9;
                    const int x = text.left + inRow * 26 + word * 90, y = text.top + i / 18 * 100;
                    page->fill({x, y, x + 16, y + 30});
                }
            else if (print)
                page->text(text);
        PageContext c(print ? cleaned : scan);
        c.target = &scan.image;
        const std::vector<RECT> found = FindPhotographs(c);
        REQUIRE(found.size() == count);
        for (const RECT &r : found)
            CHECK((Contains(Widened(photograph, 30), r) && Contains(r, Widened(photograph, -30))));
    }
}

TEST_CASE("the shadow in the fold of a book is paper, and a photograph that lies in it keeps its own edges")
{
    const RECT photograph = {60, 1500, 860, 2300};
    for (const bool printed : {false, true}) {
        CAPTURE(printed);
        DrawnPage page(2480, 3508);
        page.text({200, 300, 2200, 1400});
        page.text({200, 2400, 2200, 3300});
        CImage grey;
        page.scan(grey);
        for (int y = 0; y < 3508; ++y)
            for (int x = 0; x < 900; ++x) {
                uint8_t &level = grey.GetLineAddress(y)[x];
                level = uint8_t(
                    (printed && Contains(photograph, {x, y, x, y}) ? 60 + (x / 9 * 50 + y / 7 * 70) % 130 : level) *
                    (1 - 0.4 * std::exp(-(x + y / 50) / 160.0))); // a little askew
            }
        PageContext c(page);
        c.target = &grey;
        const std::vector<RECT> found = FindPhotographs(c);
        REQUIRE(found.size() == size_t(printed));
        for (const RECT &r : found)
            CHECK((Contains(Widened(photograph, 30), r) && Contains(r, Widened(photograph, -30))));
    }
}

TEST_CASE("marks in a picture are looked at on its smaller source, where the last piece of a line may be nothing")
{
    const RECT photograph = {300, 300, 1300, 800};
    DrawnPage page(2480, 1200);
    for (int i = 0; i < 20; ++i)
        page.fill({400 + 24 * i, 500, 400 + 24 * i + (i < 19 ? 16 : 25), 530}); // 481 pixels, looked at 60 by 60
    CImage grey;
    grey.Create({1240, 600}, {150, 150}, 8);
    for (int y = 0; y < 600; ++y)
        for (int x = 0; x < 1240; ++x)
            grey.GetLineAddress(y)[x] = uint8_t(Contains(photograph, {2 * x, 2 * y, 2 * x + 2, 2 * y + 2})
                                                    ? 60 + (x / 9 * 50 + y / 7 * 70) % 130 + x % 9 * 3
                                                    : 245);
    PageContext c(page);
    c.target = &grey;
    c.scale = 2;
    CHECK(FindPhotographs(c).size() == 1);
}

TEST_CASE("layouts differ by the order in which words are read, not by the edges of their blocks")
{
    DrawnPage page(2480, 3508);
    const RECT left = {200, 300, 1100, 1300}, right = {1300, 300, 2200, 1300}, both = Bounds(left, right);
    page.text(left);
    page.text(right);
    PageContext whole(page);
    FindPhrases(whole);
    const auto order = [&](const std::vector<Item> &blocks, int size) {
        Page layout(blocks);
        for (int i = 0; i < layout.blockCount; ++i)
            layout.blocks[i].seq = i;
        layout.scale = size;
        return WordOrder(layout, whole.words, 1);
    };
    const WordOrder columns = order({{TEXT, left}, {TEXT, right}}, 1);
    const RECT twice = {380, 580, 2220, 2620}, beside = {2580, 580, 4420, 2620};
    CHECK(columns.difference(order({{TEXT, twice}, {TEXT, beside}}, 2)) == 0); // of the page in another size
    CHECK(columns.difference(order({{TEXT, both}}, 1)) > 40);                  // read across
    const WordOrder half = order({{TEXT, left}, {PICTURE, right}}, 1);
    CHECK(Near(int(columns.difference(half)), 50, 3));
    CHECK(Near(int(100 * half.read() / columns.read()), 50, 3));
    const double swapped = columns.difference(order({{TEXT, right}, {TEXT, left}}, 1));
    CHECK((swapped > 0 && swapped < 10));
}
