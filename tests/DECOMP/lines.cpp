// Text lines of blocks, and what they do to blocks. Letters are 20 by 30 pixels at 300 dpi.
#include <doctest/doctest.h>

#include "DECOMP/page/reduced.h"
#include "DECOMP/steps.h"
#include "DECOMP/texts/line_marks.h"
#include "DECOMP/words/words.h"
#include "drawn_page.h"

using namespace decomp;

namespace {

struct Text : DrawnPage {
    Text() : DrawnPage(2480, 1800), context(*this) {}

    // Letters of changing width from x to about right, without a wide gap. In words, two of three are low.
    void line(int x, int y, int right, int height = 30, bool words = false)
    {
        for (int i = 0; x + 12 <= right; ++i) {
            const int end = std::min(x + 12 + i * 7 % 13, right);
            frame({x, words && i % 3 != 1 ? y + height / 3 : y, end, y + height}, 3);
            x = end + 5;
        }
    }
    void lines(int x, int y, int right, int count, int pitch = 50)
    {
        for (int i = 0; i < count; ++i)
            line(x, y + i * pitch, right);
    }
    int block(RECT r, char type = TEXT)
    {
        const int i = AddZoneBlock(context, r);
        context.blocks[i].type = type;
        return i;
    }
    void build() { LinesFromSegmentation(context, false); }
    void split_columns()
    {
        block({290, 140, 1910, 760});
        build();
        context.reduced = ReducePage(image.GetBitmapAddress(), image.BytesPerLine(), 2480, 1800, 4);
        FindPhrases(context);
        ColumnSplit(context);
    }
    const Block &operator[](int i) const { return context.blocks[i]; }

    PageContext context;
};

} // namespace

TEST_CASE("words far apart on one line share it, and lines know how they are aligned")
{
    Text page;
    for (int i = 0; i < 10; ++i) {
        const int left = i == 3 ? 340 : 300; // a paragraph begins
        page.line(left, 200 + 50 * i, i == 6 ? 800 : 1500);
    }
    page.line(1800, 205, 1900); // a little lower, far to the right
    page.block({290, 190, 1910, 700});
    page.build();
    const Block &b = page[0];
    REQUIRE(b.lineCount == 10);
    CHECK(b.lineHeight == 30);
    CHECK((b.flags & LEFT_ALIGNED));
    const TextLine &first = page.context.lines[b.firstLine];
    CHECK(first.rect.right > 1850);
    CHECK(!(page.context.lines[b.firstLine + 3].flags & LINE_LEFT));
    for (const Segment &word : page.context.segments) {
        const TextLine &line = page.context.lines[word.line];
        CHECK(word.block == 0);
        CHECK(Contains(line.rect, word.rect));
    }
}

TEST_CASE("a large initial does not tie its lines together")
{
    Text page;
    page.frame({300, 200, 380, 330}, 12);
    page.lines(400, 200, 1500, 3);
    page.lines(300, 350, 1500, 5);
    page.block({290, 190, 1510, 590});
    page.build();
    REQUIRE(page[0].lineCount == 8);
    CHECK(page.context.lines[1].rect.top == 250);
}

TEST_CASE("rules in a word go, rules under it underline it")
{
    Text page;
    page.lines(300, 200, 1500, 3, 80);
    page.block({290, 190, 1510, 400});
    const auto rule = [](int x, int y, int length) {
        RuleLine r;
        r.x = x, r.y = y, r.length = length;
        return r;
    };
    page.context.horizontalRules = {rule(400, 215, 200), rule(295, 318, 1210)};
    page.context.verticalRules = {rule(500, 195, 40), rule(500, 100, 600)};
    page.build();
    REQUIRE(page.context.horizontalRules.size() == 1);
    CHECK(page.context.horizontalRules[0].y == 318);
    REQUIRE(page.context.verticalRules.size() == 1);
    CHECK(page.context.verticalRules[0].length == 600);
    CHECK((page.context.lines[1].flags & LINE_UNDERLINED));
    CHECK(!(page.context.lines[0].flags & LINE_UNDERLINED));
}

TEST_CASE("blocks without words go, screens and pictures stay")
{
    Text page;
    page.fill({100, 100, 103, 103});
    page.block({90, 90, 120, 120});
    page.fill({300, 300, 900, 900});
    page.block({300, 300, 900, 900}, PICTURE);
    page.line(1000, 300, 1500);
    page.block({990, 290, 1510, 340});
    page.build();
    REQUIRE(page.context.blockCount == 2);
    CHECK(page[0].type == PICTURE);
    CHECK(page[1].lineCount == 1);
}

TEST_CASE("grey words among the lines of a text do not make it a picture")
{
    Text page;
    for (int i = 0; i < 12; ++i) {
        page.line(300, 300 + 50 * i, 1000);
        for (int x = 1040; x < 1500; x += 6) // printed as dots
            for (int y = 0; y < 30; y += 6)
                page.fill({x, 300 + 50 * i + y, x + 2, 302 + 50 * i + y});
    }
    page.block({290, 290, 1510, 890});
    page.build();
    CHECK(page[0].type == TEXT);
    CHECK(page[0].lineCount == 12);
}

TEST_CASE("dots that lead to page numbers make no picture of small print")
{
    Text page;
    for (int i = 0; i < 20; ++i) {
        const int y = 300 + 40 * i, end = 500 + 40 * (i * 3 % 5);
        page.line(300, y, end, 22);
        for (int x = 1800; x > end + 20; x -= 8)
            page.fill({x, y + 19, x + 3, y + 22});
        page.line(1840, y, 1880, 22);
    }
    page.block({290, 290, 1910, 1090});
    page.build();
    CHECK(page[0].type == TEXT);
    CHECK(page[0].lineCount == 20);
}

TEST_CASE("the dots of a note pad lead to nothing")
{
    Text page;
    for (int y = 330; y < 1500; y += 30)
        for (int x = 300; x < 1900; x += 30)
            page.fill({x, y, x + 3, y + 3});
    page.line(400, 400, 1000, 30);
    page.line(400, 500, 900, 30);
    CHECK(FindWords(page.image, {290, 290, 1910, 1510}, true).pictureLikeness > 5);
}

TEST_CASE("blocks are cut where something new begins")
{
    struct Case {
        const char *what;
        void (*draw)(Text &);
        int blocks;
    };
    for (const Case &k :
         {Case{"even lines", [](Text &p) { p.lines(300, 200, 1500, 12); }, 1},
          Case{"a heading with more space", [](Text &p) { p.line(300, 200, 900), p.lines(300, 290, 1500, 11); }, 2},
          Case{"a last line far below", [](Text &p) { p.lines(300, 200, 1500, 11), p.line(300, 800, 1500); }, 2},
          Case{"a gap in the middle", [](Text &p) { p.lines(300, 200, 1500, 7), p.lines(300, 620, 1500, 7); }, 2},
          Case{"every line begins with a large capital",
               [](Text &p) {
                   for (int i = 0; i < 12; ++i)
                       p.frame({300, 200 + 60 * i, 330, 250 + 60 * i}, 4), p.line(335, 220 + 60 * i, 1500);
               },
               1},
          Case{"four lines are never cut", [](Text &p) { p.line(300, 200, 900), p.lines(300, 350, 1500, 3); }, 1}}) {
        CAPTURE(k.what);
        Text page;
        k.draw(page);
        page.block({290, 190, 1510, 1000});
        page.build();
        SplitBlocks(page.context);
        CHECK(page.context.blockCount == k.blocks);
        int lines = 0;
        for (int i = 0; i < page.context.blockCount; ++i)
            lines += page[i].lineCount;
        CHECK(lines == int(page.context.lines.size()));
    }
}

TEST_CASE("a cut loses no ink and goes through no word")
{
    Text page;
    page.lines(300, 200, 1500, 3);
    page.lines(300, 400, 1500, 3);
    page.block({290, 190, 1510, 540});
    page.build();
    CHECK(CanSplitAt(page.context, 0, 360));
    CHECK_FALSE(CanSplitAt(page.context, 0, 210)); // through a line
    CHECK_FALSE(CanSplitAt(page.context, 0, 195)); // nothing above
    page.context.reduced = ReducedBitmap(620, 450);
    page.context.reduced.row(92)[12] = 0xff; // something that made no word
    CHECK_FALSE(CanSplitAt(page.context, 0, 360));
}

TEST_CASE("pieces of large type become one block")
{
    struct Case {
        const char *what;
        RECT second;
        int height;
        int blocks;
    };
    for (const Case &k :
         {Case{"beside", {1250, 200, 2000, 300}, 100, 1}, Case{"below", {305, 340, 1100, 440}, 100, 1},
          Case{"far below", {305, 500, 1100, 600}, 100, 2}, Case{"small type", {1250, 200, 2000, 240}, 40, 2}}) {
        CAPTURE(k.what);
        Text page;
        const RECT first = {300, 200, 1200, 200 + k.height};
        for (const RECT &r : {first, k.second}) {
            for (int x = r.left; x < r.right; x += 75)
                page.frame({x, r.top, x + 60, r.bottom}, 12);
            page.block(r);
        }
        page.build();
        SplitBlocks(page.context);
        CHECK(page.context.blockCount == k.blocks);
    }
}

TEST_CASE("text in columns is split at the white gap between them")
{
    struct Case {
        const char *what;
        int rightColumn, gap, lines;
        bool headline;
        int blocks;
    };
    for (const Case &k : {Case{"two columns", 1200, 40, 10, false, 2}, Case{"close together", 1210, 24, 10, false, 2},
                          Case{"lines too few to tell a gap from spaces", 1210, 24, 7, false, 1},
                          Case{"a narrow one is a column of numbers", 1750, 40, 10, false, 1},
                          Case{"too few lines", 1200, 40, 3, false, 1}, Case{"a line across", 1200, 40, 10, true, 1}}) {
        CAPTURE(k.what);
        Text page;
        for (int i = 0; i < k.lines; ++i) {
            page.line(300, 200 + 50 * i, k.rightColumn - k.gap, 30, true);
            page.line(k.rightColumn, 205 + 50 * i, 1900, 30, true);
        }
        if (k.headline)
            page.line(300, 150, 1900);
        page.split_columns();
        CHECK(page.context.blockCount == k.blocks);
    }
}

TEST_CASE("names stay with what stands far beside them")
{
    Text page;
    for (int i = 0; i < 8; ++i) {
        page.line(300, 200 + 90 * i, 500 + 30 * (i * 3 % 7));
        page.line(900, 200 + 90 * i, 1300 + 80 * (i * 5 % 8));
    }
    page.split_columns();
    CHECK(page.context.blockCount == 1);
}

TEST_CASE("typewritten words that stand below each other make no columns")
{
    constexpr int SPACE = 32;
    Text page;
    for (int i = 0; i < 5; ++i)
        for (const int left : {300, 800 + SPACE}) {
            const int end = left + 200 + 30 * i;
            page.line(left, 200 + 50 * i, end);
            page.line(end + SPACE, 200 + 50 * i, left + 500);
        }
    page.split_columns();
    CHECK(page.context.blockCount == 1);
}

TEST_CASE("dots that lead to page numbers stand below each other and part no columns")
{
    Text page;
    for (int i = 0; i < 10; ++i) {
        const int y = 200 + 50 * i, end = 700 + 70 * (i * 3 % 10);
        page.line(300, y, end);
        for (int x = 1796; x > end + 20; x -= 26)
            page.fill({x, y + 26, x + 6, y + 32});
        page.line(1840, y, 1900);
    }
    page.split_columns();
    CHECK(page.context.blockCount == 1);
}

TEST_CASE("a table takes the rows and columns that belong to it")
{
    // Rows of three short words far apart.
    const auto rows = [](Text &page, int x, int y, int count) {
        for (int i = 0; i < count; ++i)
            for (int column = 0; column < 3; ++column)
                page.line(x + 300 * column, y + 50 * i, x + 300 * column + 90);
    };
    struct Case {
        const char *what;
        void (*draw)(Text &, decltype(rows));
        RECT second;
        int blocks;
        bool cells = true;
    };
    const RECT near = {290, 490, 1000, 690}, far = {290, 790, 1000, 990};
    for (const Case &k :
         {Case{"rows below", [](Text &p, decltype(rows) r) { r(p, 300, 500, 4); }, near, 1},
          Case{"rows below what was taken for a table, but has no cells",
               [](Text &p, decltype(rows) r) { r(p, 300, 500, 4); }, near, 2, false},
          Case{"prose below", [](Text &p, decltype(rows)) { p.lines(300, 500, 990, 4); }, near, 2},
          Case{"far below", [](Text &p, decltype(rows) r) { r(p, 300, 800, 4); }, far, 2},
          Case{"words beside",
               [](Text &p, decltype(rows)) { p.line(1200, 250, 1290), p.line(1200, 350, 1260); },
               {1190, 240, 1300, 390},
               1},
          Case{"prose beside", [](Text &p, decltype(rows)) { p.lines(1200, 200, 1900, 4); }, {1190, 190, 1910, 390}, 2},
          Case{"the end of a text in the next panel",
               [](Text &p, decltype(rows)) { p.line(1300, 175, 1900), p.line(1300, 225, 1500); },
               {1290, 165, 1910, 260},
               2}}) {
        CAPTURE(k.what);
        Text page;
        rows(page, 300, 200, 4);
        k.draw(page, rows);
        page.block({290, 190, 1000, 390}, TABLE);
        page.block(k.second);
        page.build();
        if (k.cells)
            page.context.blocks[0].table = page.context.NewTable(710, 200, 1);
        CHECK(TableNeighbourCuts(page.context) == (k.blocks == 1));
        CHECK(page.context.blockCount == k.blocks);
        CHECK((page[0].type == TEXT) == (k.blocks == 1));
    }
}
