// What leaves the reduced page as a block of its own, and what stays as text.
#include "DECOMP/ink/segmentation.h"

#include <doctest/doctest.h>
#include <string>

#include "DECOMP/ink/ink.h"
#include "DECOMP/steps.h"
#include "drawn_page.h"

using namespace decomp;

namespace {

ReducedBitmap reduce(DrawnPage &page, const Context &c)
{
    return ReducePage(page.image.GetBitmapAddress(), page.image.BytesPerLine(), c.pageWidth, c.pageHeight, c.reduceY);
}

// Types of the blocks made, in order.
std::string types(const Context &c)
{
    std::string text;
    for (int i = 0; i < c.blockCount; ++i)
        text += c.blocks[i].type;
    return text;
}

bool around(const RECT &found, const RECT &drawn)
{
    return Contains(Widened(found, 8), drawn) && Contains(Widened(drawn, 8), found);
}

constexpr RECT PLACE = {400, 400, 1600, 1300};
constexpr RECT TEXT_RECT = {500, 500, 1500, 1200};

} // namespace

TEST_CASE("components that are no text become blocks of their kind")
{
    struct Case {
        const char *name;
        void (*draw)(DrawnPage &);
        const char *blocks;
        bool textStays;
    };
    const Case cases[] = {
        {"text alone", [](DrawnPage &p) { p.text(TEXT_RECT); }, "", true},
        {"a picture", [](DrawnPage &p) { p.fill(PLACE); }, "G", false},
        {"a frame around text",
         [](DrawnPage &p) {
             p.frame(PLACE, 8);
             p.text(TEXT_RECT);
         },
         "rrrr", true},
        {"a frame that is open at a corner",
         [](DrawnPage &p) {
             p.frame(PLACE, 8);
             p.clear({1500, 400, 1600, 420});
             p.text(TEXT_RECT);
         },
         "rrrr", true},
        {"a grid with text",
         [](DrawnPage &p) {
             for (int x = 0; x < 4; ++x)
                 for (int y = 0; y < 3; ++y)
                     p.frame({400 + x * 300, 400 + y * 300, 706 + x * 300, 706 + y * 300}, 6);
             p.text({450, 450, 650, 650});
         },
         "tvvvv", false},
        {"dotted lines close around words",
         [](DrawnPage &p) {
             for (int y = 400; y <= 1300; y += 50)
                 for (int x = 400; x < 1600; x += 5)
                     p.fill({x, y, x + 2, y + 2});
             for (int x = 400; x <= 1600; x += 300)
                 for (int y = 400; y < 1300; y += 5)
                     p.fill({x, y, x + 2, y + 2});
             for (int x = 460; x < 1600; x += 300)
                 p.text({x, 404, x + 180, 1300});
         },
         "tvvvv", false},
        {"dirt at the edge of the page",
         [](DrawnPage &p) {
             p.fill({0, 300, 30, 1900});
             p.text(TEXT_RECT);
         },
         "", true},
    };
    for (const Case &k : cases) {
        INFO(std::string(k.name));
        DrawnPage page(2000, 2200);
        k.draw(page);
        PageContext c(page);
        ReducedBitmap reduced = reduce(page, c);
        ScanComponents(c, reduced);
        CHECK(types(c) == k.blocks);
        if (c.blockCount)
            CHECK(around(c.blocks[0].type == BOX ? c.blocks[0].inner : c.blocks[0].rect, PLACE));
        CHECK(AnyInk(reduced, {TEXT_RECT.left / 4, TEXT_RECT.top / 4, TEXT_RECT.right / 4, TEXT_RECT.bottom / 4}) ==
              k.textStays);
        CHECK_FALSE(AnyInk(reduced, {PLACE.left / 4, PLACE.top / 4 + 30, PLACE.left / 4 + 3, PLACE.bottom / 4 - 30}));
    }
}

TEST_CASE("a small black area is a photograph on a page without shades, and else a shadow beside text")
{
    DrawnPage page(2000, 2200);
    page.fill({400, 400, 500, 620});
    page.fill({500, 520, 620, 620});
    page.text({520, 420, 620, 500}); // in its corner
    CImage grey;
    page.scan(grey);
    for (const bool hasShades : {false, true}) {
        CAPTURE(hasShades);
        PageContext c(page);
        c.target = hasShades ? &grey : c.target;
        ReducedBitmap reduced = reduce(page, c);
        ScanComponents(c, reduced);
        CHECK(types(c) == (hasShades ? "" : "g"));
        CHECK(AnyInk(reduced, {130, 105, 155, 125}) == hasShades);
    }
}

TEST_CASE("the frame of a card joins no photograph in it, a drawing around one does")
{
    const RECT card = {400, 500, 1300, 1080}, photograph = {440, 540, 740, 900}; // less than two inches high
    for (const bool isFrame : {true, false}) {
        CAPTURE(isFrame);
        DrawnPage page(2000, 2200);
        page.fill({1000, 60, 1700, 440}); // another picture
        page.frame(card, 6);
        page.text({800, 600, 1200, 800});
        for (int i = 0; i < 570 && !isFrame; ++i)
            page.fill({740 + i * 9 / 10, 505 + i, 760 + i * 9 / 10, 509 + i});
        PageContext c(page);
        AddPictureBlock(c, photograph, BIG_PICTURE);
        c.firstWorking = c.blockCount;
        ReducedBitmap reduced = reduce(page, c);
        ScanComponents(c, reduced);
        CHECK(SameRect(c.blocks[0].rect, photograph) == isFrame);
    }
}

TEST_CASE("a thick frame around a page leaves its words, and the table around a photographed sheet is no frame")
{
    for (const int margin : {120, 0}) {
        CAPTURE(margin);
        DrawnPage page(2480, 3508);
        page.frame({margin, margin, 2480 - margin, 3508 - margin}, 72);
        page.text(TEXT_RECT);
        PageContext c(page);
        ReducedBitmap reduced = reduce(page, c);
        ScanComponents(c, reduced);
        CHECK(AnyInk(reduced, {TEXT_RECT.left / 4, TEXT_RECT.top / 4, TEXT_RECT.right / 4, TEXT_RECT.bottom / 4}));
        CHECK((c.blockCount > 0) == (margin > 0)); // its sides
    }
}

TEST_CASE("the desk around a photographed card is no picture, which would take the words of the card")
{
    DrawnPage page(2480, 3508);
    page.fill({20, 20, 2460, 3488});
    page.clear(Widened(TEXT_RECT, 100));
    page.text(TEXT_RECT);
    PageContext c(page);
    ReducedBitmap reduced = reduce(page, c);
    ScanComponents(c, reduced);
    CHECK(types(c) == "");
    CHECK(AnyInk(reduced, {TEXT_RECT.left / 4, TEXT_RECT.top / 4, TEXT_RECT.right / 4, TEXT_RECT.bottom / 4}));
}

TEST_CASE("an angle frames what stands in it, unless its missing sides would cut through text")
{
    for (const int left : {500, 200}) {
        CAPTURE(left);
        DrawnPage page(2000, 2200);
        page.fill({400, 400, 1600, 408});
        page.fill({1592, 400, 1600, 1300});
        page.text({left, 500, 1500, 1200});
        PageContext c(page);
        ReducedBitmap reduced = reduce(page, c);
        ScanComponents(c, reduced);
        CHECK((types(c) == "rrrr") == (left > 400));
    }
}

TEST_CASE("a stroke is a ruling line only where the line search found one")
{
    DrawnPage page(2000, 1000);
    page.fill({300, 500, 1500, 504});
    for (const bool known : {true, false}) {
        PageContext c(page);
        if (known) {
            RuleLine rule;
            rule.x1 = rule.x = 300;
            rule.y1 = rule.y2 = rule.y = 502;
            rule.x2 = 1500;
            rule.length = 1200;
            rule.thickness = 4;
            c.horizontalRules.push_back(rule);
        }
        ReducedBitmap reduced = reduce(page, c);
        ScanComponents(c, reduced);
        CHECK(types(c) == (known ? "v" : ""));
        CHECK_FALSE(AnyInk(reduced, reduced.rect())); // a hairline is no text either
    }
}

TEST_CASE("a line through words is no ruling line, one that they stand on is, also close above a label")
{
    const struct {
        const char *what, *blocks;
        int resolution, line, label; // 0: there is none
    } cases[] = {
        {"struck out", "", 300, 516, 0}, {"underlined", "v", 300, 530, 0}, {"to write on", "v", 400, 531, 538}};
    for (const auto &k : cases) {
        CAPTURE(k.what);
        DrawnPage page(2000, 1000, k.resolution, k.resolution);
        page.text({300, 500, 1500, 530});
        page.fill({300, k.line, 1500, k.line + 4});
        if (k.label)
            page.text({300, k.label, 1500, k.label + 30});
        PageContext c(page);
        FindPhrases(c);
        ReducedBitmap reduced = reduce(page, c);
        ScanComponents(c, reduced);
        CHECK(types(c) == k.blocks);
        CHECK(AnyInk(reduced, reduced.rect()));
    }
}

TEST_CASE("columns of text fall into blocks of their own")
{
    DrawnPage page(2480, 3508);
    const RECT columns[] = {{200, 300, 1180, 3000}, {1300, 300, 2280, 3000}};
    for (const RECT &column : columns)
        page.text(column);
    PageContext c(page);
    CHECK_FALSE(SegmentReducedImage(c));
    for (const RECT &column : columns) {
        int inside = 0;
        for (int i = 0; i < c.blockCount; ++i)
            inside += Contains(Widened(column, 20), c.blocks[i].rect) && c.blocks[i].rect.right > column.left;
        CHECK(inside > 0);
    }
    for (int i = 0; i < c.blockCount; ++i)
        CHECK((c.blocks[i].rect.right < 1300 || c.blocks[i].rect.left > 1180));
}

TEST_CASE("drawings below each other with text beside them are pictures, large letters are not")
{
    struct Case {
        const char *name;
        std::vector<RECT> parts;
        size_t pictures;
    };
    for (const Case &k :
         {Case{"letters", {{0, 0, 24, 160}, {24, 68, 96, 92}, {96, 0, 120, 160}}, 0},
          {"two figures each", {{0, 0, 24, 160}, {50, 0, 74, 160}, {74, 136, 150, 160}}, 0},
          {"figures in boxes",
           {{0, 0, 120, 5}, {0, 0, 5, 120}, {115, 0, 120, 120}, {0, 115, 120, 120}, {45, 35, 55, 85}, {55, 75, 75, 85}},
           0},
          {"silhouettes", {{0, 40, 120, 160}, {80, 0, 100, 40}}, 3}}) {
        CAPTURE(k.name);
        DrawnPage page(2000, 1600);
        for (const int top : {200, 500, 800}) {
            for (const RECT &part : k.parts)
                page.fill({300 + part.left, top + part.top, 300 + part.right, top + part.bottom});
            page.text({600, top, 1700, top + 150});
        }
        const PageContext c(page);
        CHECK(PicturesOfLists(c).size() == k.pictures);
    }
}

TEST_CASE("text flows around pictures, not around a bar code: beside that, numbers hang together with their texts")
{
    constexpr RECT CODE = {1300, 100, 2280, 200};
    const auto rounds = [&](bool isPicture, bool isCode) {
        DrawnPage page(2480, 3508);
        page.text({200, 300, 1180, 1200});
        PageContext c(page);
        FindPhrases(c);
        if (isPicture)
            c.photographs = {CODE};
        if (isCode)
            c.barCodes = {CODE};
        return SmearIntoPieces(c);
    };
    CHECK(rounds(true, true) == rounds(false, false));
    CHECK(rounds(true, false) < rounds(false, false));
}

TEST_CASE("units follow the resolution, but stay within their limits")
{
    struct Case {
        int xres, yres, unit, reduceY;
    };
    for (const Case &k : {Case{300, 300, 300, 4},
                          {204, 98, 204, 2},
                          {40, 40, 300, 4},
                          {3000, 3000, 300, 4},
                          {1200, 1200, 600, 4},
                          {100, 100, 200, 4}}) {
        CAPTURE(k.xres);
        DrawnPage page(100, 100, k.xres, k.yres);
        const PageContext c(page);
        CHECK(c.unit == k.unit);
        CHECK(c.reduceY == k.reduceY);
        CHECK(c.xres == k.xres);
    }
}

TEST_CASE("a photograph that touches the scanner's dark edge is still a picture")
{
    for (const int lighter : {0, 600}) {
        DrawnPage page(2000, 2200);
        page.fill({0, 2000, 2000, 2200}); // beside the paper
        page.fill({100, 1200, 900, 2000});
        page.clear({0, 2196, lighter, 2200}); // the last line
        page.text({1000, 300, 1900, 1900});
        PageContext c(page);
        SegmentReducedImage(c);
        int pictures = 0;
        for (int i = 0; i < c.blockCount; ++i)
            if (IsPicture(c.blocks[i])) {
                ++pictures;
                CHECK(std::abs(c.blocks[i].rect.top - 1200) < 10);
                CHECK(std::abs(c.blocks[i].rect.right - 900) < 10);
            }
        CHECK(pictures == 1);
    }
}
