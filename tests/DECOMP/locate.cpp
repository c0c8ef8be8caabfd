// Whole pages through the exported functions.
#include <atomic>
#include <chrono>
#include <cstring>
#include <doctest/doctest.h>
#include <random>
#include <string>
#include <thread>

#include "DECOMP/columns/searches.h"
#include "DECOMP/order/order.h"
#include "DECOMP/steps.h"
#include "Ground/stop_point.h"
#include "decomp.h"
#include "drawn_page.h"
#include "zovcore.h"

namespace {

// Two columns under a headline, with a picture in the second.
void draw_article(DrawnPage &page)
{
    page.text({200, 300, 1180, 3000});
    page.text({1300, 300, 2280, 1500});
    page.fill({1300, 1600, 2280, 2300});
    page.text({1300, 2400, 2280, 3000});
}

std::string zones_of(const CImage &image)
{
    std::string text;
    for (int i = 0; i < image.ZoneCount(); ++i) {
        const CZone &z = image.Zone(i);
        text += z.type;
        for (int v : {z.rect.left, z.rect.top, z.rect.right, z.rect.bottom, z.seq})
            text += ' ' + std::to_string(v);
        text += '\n';
    }
    return text;
}

std::atomic<int> reports, stopAfter;
std::atomic<uint32_t> lastPercent;

ZOVERR on_progress(PROGRESSMONITOR *monitor)
{
    CHECK(monitor->process == 3);
    CHECK(monitor->percent <= 100);
    CHECK(monitor->percent >= lastPercent);
    lastPercent = monitor->percent;
    return ++reports == stopAfter ? ZOV_PARAMETER : ZOV_OK;
}

} // namespace

TEST_CASE("a page gets text and picture zones, and its old ones go")
{
    DrawnPage page(2480, 3508);
    draw_article(page);
    const tagZONE old{};
    page.image.InsertZone(0, &old);
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    int pictures = 0;
    for (int i = 0; i < page.image.ZoneCount(); ++i) {
        const CZone &z = page.image.Zone(i);
        const RECT r = z.rect;
        CHECK(page.image.RectValidate(&r));
        const bool picture = z.type == 'g' || z.type == 'G';
        pictures += picture;
        CHECK(z.fm == (picture ? FM_NONE : FM_DEFAULT));
        CHECK((r.right <= 1300 || r.left >= 1180)); // no zone mixes the columns
    }
    CHECK(pictures == 1);
}

TEST_CASE("the fast layout numbers its zones from 0, whatever lines part them")
{
    DrawnPage page(2480, 3508);
    page.text({200, 300, 2280, 1000});
    page.frame({200, 1100, 2280, 2000}, 4);
    page.text({300, 1200, 2180, 1900});
    REQUIRE(DecompLocateFast(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() == 2);
    CHECK(page.image.Zone(0).seq == 0);
    CHECK(page.image.Zone(1).seq == 1);
}

TEST_CASE("the zones of an area lie in it, also where its border cuts letters and white print stands beside it")
{
    DrawnPage page(2480, 3508), letters(2480, 3508);
    draw_article(page);
    letters.text({300, 3160, 2100, 3240}, 2);
    page.fill({200, 3100, 2280, 3300});
    for (int y = 3100; y < 3300; ++y)
        for (int x = 200; x < 2280; ++x)
            if (letters.image.GetPixel(x, y))
                page.clear({x, y, x + 1, y + 1});
    for (const RECT &area : {RECT{513, 460, 1007, 1475}, RECT{911, 1010, 1812, 2913}}) {
        REQUIRE(DecompLocate(page.image.Handle(), 0, &area) == ZOV_OK);
        CHECK(page.image.ZoneCount() > 0);
        for (int i = 0; i < page.image.ZoneCount(); ++i)
            CHECK(Contains(area, page.image.Zone(i).rect));
    }
}

TEST_CASE("a wrong resolution changes no zone, and the image keeps it")
{
    DrawnPage right(2480, 3508);
    draw_article(right);
    REQUIRE(DecompLocate(right.image.Handle(), 0, nullptr) == ZOV_OK);
    for (int figure : {72, 150, 600, 1200}) {
        CAPTURE(figure);
        DrawnPage wrong(2480, 3508, figure, figure);
        draw_article(wrong);
        REQUIRE(DecompLocate(wrong.image.Handle(), 0, nullptr) == ZOV_OK);
        CHECK(wrong.image.XRes() == figure);
        REQUIRE(wrong.image.ZoneCount() == right.image.ZoneCount());
        for (int i = 0; i < right.image.ZoneCount(); ++i) {
            const RECT r = right.image.Zone(i).rect, w = wrong.image.Zone(i).rect;
            CHECK(wrong.image.Zone(i).type == right.image.Zone(i).type);
            CHECK(Contains(Widened(r, 30), w));
            CHECK(Contains(Widened(w, 30), r));
        }
    }
}

TEST_CASE("a paragraph stays one however large it is set")
{
    for (int size = 2; size < 6; ++size)
        for (int lines : {3, 5}) {
            CAPTURE(size);
            CAPTURE(lines);
            DrawnPage page(3508, 2480);
            page.text({300, 300, 2300, 300 + lines * 50 * size}, size);
            REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
            CHECK(page.image.ZoneCount() == 1);
        }
}

TEST_CASE("columns of prose that are to be read as a single column are text, no table")
{
    DrawnPage page(2480, 3508);
    page.text({200, 300, 700, 3000});
    page.text({760, 300, 1400, 3000});
    page.text({1460, 300, 2280, 3000});
    REQUIRE(DecompLocate(page.image.Handle(), 1, nullptr) == ZOV_OK);
    for (int i = 0; i < page.image.ZoneCount(); ++i)
        CHECK(page.image.Zone(i).type != 't');
    CHECK(page.image.ZoneCount() == 1);
}

TEST_CASE("the small print of a poster is found below its title")
{
    DrawnPage page(1748, 2480);
    page.text({100, 150, 1648, 950}, 8);
    page.text({100, 1100, 1648, 1400}, 3);
    const RECT address = {100, 2360, 1100, 2440};
    page.text(address);
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    bool found = false;
    for (int i = 0; i < page.image.ZoneCount(); ++i)
        found |= Contains(Widened(page.image.Zone(i).rect, 25), address);
    CHECK(found);
}

TEST_CASE("a caption over two columns is read before them")
{
    DrawnPage page(2480, 3508);
    page.fill({200, 300, 2280, 1100});
    page.text({200, 1150, 2280, 1230});
    page.text({200, 1350, 1180, 3000});
    page.text({1300, 1350, 2280, 3000});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    std::vector<int> tops;
    for (int i = 0; i < page.image.ZoneCount(); ++i)
        if (const CZone &z = page.image.Zone(i); z.type != 'g' && z.type != 'G')
            tops.push_back(z.rect.top);
    REQUIRE(tops.size() == 3);
    CHECK(tops[0] < 1200);
}

TEST_CASE("an advertisement is read column by column, around its picture")
{
    DrawnPage page(2480, 3508);
    const RECT parts[] = {{200, 300, 1500, 430},                            // headline
                          {200, 450, 560, 1030},   {200, 1050, 840, 1780},  // first column
                          {1140, 450, 1500, 1030}, {860, 1050, 1500, 1780}, // second column
                          {200, 1800, 1500, 1880},                          // coupon
                          {1620, 300, 2280, 3000},                          // the article beside it
                          {600, 460, 1100, 1030}};
    for (const RECT &part : parts)
        &part == std::end(parts) - 1 ? page.fill(part) : page.text(part);
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() == int(std::size(parts)));
    for (int i = 0; i < page.image.ZoneCount(); ++i) {
        const RECT r = page.image.Zone(i).rect, part = parts[i];
        CAPTURE(i);
        CHECK(Contains(Widened(part, 16), r));
        CHECK(Contains(r, Widened(part, -25)));
    }
}

TEST_CASE("columns run around a quotation and around a picture")
{
    DrawnPage page(2480, 3508);
    const auto large = [&](RECT r) {
        for (int x = r.left, letter = 0; x + 36 <= r.right; x += ++letter % 5 ? 44 : 70)
            page.frame({x, r.top, x + 36, r.bottom}, 8);
    };
    const RECT parts[] = {{200, 300, 840, 1280},    {200, 1300, 650, 1480},   {200, 1500, 840, 3000},
                          {890, 300, 1530, 1280},   {890, 1500, 1530, 3000},  {1580, 300, 2220, 1980},
                          {1580, 2000, 1840, 2580}, {1580, 2600, 2220, 3000}, {700, 1340, 1400, 1460}};
    for (const RECT &part : parts)
        if (&part < std::end(parts) - 1)
            page.text(part);
    large({700, 1340, 1400, 1390}); // no spaces below the gutter
    large({700, 1410, 1300, 1446}); // no tall letters
    page.fill({1890, 2010, 2220, 2580});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    std::vector<RECT> zones;
    for (int i = 0; i < page.image.ZoneCount(); ++i)
        if (const CZone &zone = page.image.Zone(i); zone.type != 'g' && zone.type != 'G')
            zones.push_back(zone.rect);
    REQUIRE(zones.size() == std::size(parts));
    for (size_t i = 0; i < zones.size(); ++i) {
        CAPTURE(i);
        CHECK(Contains(Widened(parts[i], 16), zones[i]));
        CHECK(Contains(zones[i], Widened(parts[i], -40)));
    }
}

TEST_CASE("a typed paragraph is one text, though spaces that make its lines end even lie below each other")
{
    constexpr int LETTER = 32; // and a space
    const std::vector<const char *> paragraphs[] = {{"d)  Convey  the  object  code  by  offering  access  from  a",
                                                     "designated  place  (gratis  or  for  a  charge),  and  offer",
                                                     "equivalent  access to the  Corresponding  Source in the same",
                                                     "way through the same place at no further charge."},
                                                    {"The  combined  work  need  only contain  one  copy  of  this",
                                                     "License,  and multiple  identical Invariant  Sections may be",
                                                     "replaced with a single copy."}};
    DrawnPage page(2480, 3508);
    int y = 300;
    for (const std::vector<const char *> &lines : paragraphs) {
        for (const char *line : lines) {
            for (int i = 0; line[i]; ++i)
                if (const int x = 280 + i * LETTER, top = std::strchr("acemnorsuvwxz", line[i]) ? 9 : 0; line[i] != ' ')
                    page.frame({x, y + top, x + 24, y + 33}, 5);
            y += 57;
        }
        y += 57;
    }
    PageContext c(page);
    REQUIRE(decomp::FindBlocks(c) == ZOV_OK);
    CHECK(c.pairs.empty());
    for (int i = 0; i < c.blockCount; ++i)
        for (int k = 0; k < i; ++k)
            CHECK_FALSE(OverlapDown(c.blocks[i].rect, c.blocks[k].rect));
}

TEST_CASE("columns go on behind a quotation that stands across them, and end above a headline")
{
    enum { QUOTATION, BELOW_SHORT_LINE, AT_LEFT_SIDE };
    for (const int headline : {QUOTATION, BELOW_SHORT_LINE, AT_LEFT_SIDE}) {
        CAPTURE(headline);
        const bool shortLine = headline == BELOW_SHORT_LINE;
        DrawnPage page(2480, 3508);
        const RECT upper[] = {{200, 300, 1180, 1280}, {1300, 300, 2280, shortLine ? 1230 : 1280}},
                   lower[] = {{200, 1500, 1180, 3000}, {1300, 1500, 2280, 3000}};
        for (const RECT &column : {upper[0], upper[1], lower[0], lower[1]})
            page.text(column);
        if (shortLine)
            page.text({1300, 1250, 1700, 1280}); // the last line of the article
        page.text({headline == AT_LEFT_SIDE ? 200 : 350, 1360, 2130, 1420}, 2);
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        std::string order;
        for (int i = 0; i < page.image.ZoneCount(); ++i)
            for (int k = 0; k < 2; ++k) {
                const RECT &zone = page.image.Zone(i).rect;
                order += Contains(Widened(upper[k], 20, 60), zone) ? "ab"[k] : 0;
                order += Contains(Widened(lower[k], 20), zone) ? "cd"[k] : 0;
            }
        std::erase(order, 0);
        order.erase(std::unique(order.begin(), order.end()), order.end());
        CHECK(order == (headline ? "abcd" : "acbd"));
    }
}

TEST_CASE("columns go on behind a notice in their own print when it stands in a frame")
{
    DrawnPage page(2480, 3508);
    const RECT texts[] = {{200, 300, 1180, 1180},  {200, 1200, 1180, 1280}, {1300, 300, 2280, 1280},
                          {250, 1390, 2230, 1590}, {200, 1700, 1180, 1780}, // a column may come in pieces
                          {200, 1800, 1180, 3000}, {1300, 1700, 2280, 3000}};
    std::vector<decomp::Block> blocks;
    for (const RECT &text : texts) {
        page.text(text);
        decomp::Block &b = blocks.emplace_back();
        b.rect = text;
        b.type = decomp::TEXT;
        b.active = decomp::LIVE;
    }
    PageContext c(page);
    FindPhrases(c);
    CHECK(decomp::FindInterruptions(c, blocks).empty());
    decomp::Block &frame = blocks.emplace_back();
    frame.type = decomp::BOX;
    frame.subKind = decomp::BOX_TOP;
    frame.inner = {210, 1340, 2270, 1640};
    CHECK(decomp::FindInterruptions(c, blocks).size() == 1);
}

TEST_CASE("columns go on behind pictures, with captions or in one column, and end at one above a headline")
{
    struct {
        std::string what;
        RECT picture;
        std::vector<RECT> texts; // beside the columns
        size_t found;
        bool isTable = false;
    } const cases[] = {
        {"with a caption", {200, 1340, 2280, 1600}, {{250, 1610, 2230, 1640}}, 1},
        {"a single line below it", {200, 1340, 2280, 1640}, {{600, 1700, 800, 1730}}, 1},
        {"in one column", {200, 1340, 1180, 1640}, {{1300, 1300, 2280, 1730}}, 1},
        {"a table in one column", {200, 1340, 1180, 1640}, {{1300, 1300, 2280, 1730}}, 0, true},
        {"a wide line close above single ones",
         {200, 3100, 2280, 3200},
         {{200, 1310, 1500, 1340}, {200, 1355, 1150, 1385}, {1300, 1355, 2280, 1740}},
         1},
        {"above a headline", {200, 1340, 1180, 1600}, {{1300, 1300, 2280, 1600}, {200, 1660, 1000, 1720}}, 0},
    };
    for (const auto &[what, picture, texts, found, isTable] : cases) {
        CAPTURE(what);
        DrawnPage page(2480, 3508);
        std::vector<RECT> all = {
            {200, 300, 1180, 1280}, {1300, 300, 2280, 1280}, {200, 1750, 1180, 3000}, {1300, 1750, 2280, 3000}};
        all.insert(all.end(), texts.begin(), texts.end());
        std::vector<decomp::Block> blocks;
        for (const RECT &text : all) {
            page.text(text, Height(text) == 60 ? 2 : 1);
            decomp::Block &b = blocks.emplace_back();
            b.rect = text;
            b.type = decomp::TEXT;
        }
        decomp::Block &b = blocks.emplace_back();
        b.rect = picture;
        b.type = decomp::PICTURE;
        if (isTable) {
            decomp::Block &table = blocks.emplace_back();
            table.rect = picture;
            table.type = decomp::TABLE;
        }
        PageContext c(page);
        FindPhrases(c);
        CHECK(decomp::FindInterruptions(c, blocks).size() == found);
    }
}

TEST_CASE("a quotation between columns is found below another one, which lies within them")
{
    DrawnPage page(2480, 3508);
    const RECT texts[] = {{200, 300, 1180, 1280},   {1300, 300, 2280, 1280}, {200, 1300, 800, 1480},
                          {1680, 1300, 2280, 1480}, {200, 1500, 1180, 2480}, {1300, 1500, 2280, 2480},
                          {1140, 800, 1340, 860},   {860, 1360, 1620, 1420}};
    for (const RECT &text : texts)
        page.text(text);
    PageContext c(page);
    FindPhrases(c);
    std::vector<decomp::Block> blocks(std::size(texts));
    for (size_t i = 0; i < blocks.size(); ++i) {
        blocks[i].type = decomp::TEXT;
        blocks[i].rect = texts[i];
    }
    const std::vector<RECT> found = decomp::FindInterruptions(c, blocks);
    CHECK(std::any_of(found.begin(), found.end(), [&](const RECT &r) { return Contains(r, std::end(texts)[-1]); }));
}

TEST_CASE("a text in the print of the columns around it is set apart, a single line is not")
{
    for (const int lines : {1, 4}) {
        DrawnPage page(2480, 3508);
        for (const RECT &text : {RECT{200, 300, 1180, 1280},
                                 {1300, 300, 2280, 1280},
                                 {200, 1300, 800, 1680},
                                 {1680, 1300, 2280, 1680},
                                 {200, 1700, 1180, 3000},
                                 {1300, 1700, 2280, 3000},
                                 {860, 1400, 1620, 1380 + lines * 50}})
            page.text(text);
        PageContext c(page);
        FindPhrases(c);
        c.alleys = {{{1190, 300, 1290, 1280}}, {{1190, 1700, 1290, 3000}}};
        decomp::FindQuotations(c);
        CHECK(c.areas.size() == (lines > 1 ? 1 : 0));
    }
}

TEST_CASE("lines go on behind a blackened passage, columns do not go on behind a picture")
{
    for (const bool blackened : {true, false}) {
        CAPTURE(blackened);
        DrawnPage page(2480, 3508);
        page.text({300, 500, 2180, 630});
        for (int y = 650; y < 900; y += 50) {
            page.text({300, y, 900 + y % 100, y + 30});
            page.text({1550, y, 2180, y + 30});
            if (blackened)
                page.fill({980, y - 8, 1530, y + 34});
        }
        if (!blackened)
            for (int x = 1000; x < 1500; x += 20)
                page.fill({x, 640, x + 9, 890});
        page.text({300, 900, 2180, 1130});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        bool together = false;
        for (int i = 0; i < page.image.ZoneCount(); ++i)
            together |= Contains(page.image.Zone(i).rect, {400, 700, 2100, 800});
        CHECK(together == blackened);
    }
}

TEST_CASE("columns stay apart where the last one is short and where words of two touch")
{
    for (const RECT &last : {RECT{1580, 300, 2220, 480}, RECT{1580, 300, 2220, 2480}}) {
        DrawnPage page(2480, 3508);
        const RECT columns[] = {{200, 300, 840, 2480}, {890, 300, 1530, 2480}, last};
        for (const RECT &column : columns)
            page.text(column);
        if (last.bottom > 2000)
            page.text({840, 1500, 890, 1530});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        REQUIRE(page.image.ZoneCount() == 3);
        for (int i = 0; i < 3; ++i)
            CHECK(Contains(Widened(columns[i], 60), page.image.Zone(i).rect));
    }
}

TEST_CASE("columns that only one size of a page shows are none, and the zones lie where the text is")
{
    bool outvoted = false;
    for (int gutter = 15; gutter < 34 && !outvoted; ++gutter) {
        DrawnPage page(2480, 3508);
        page.text({200, 300, 1200, 700});
        page.text({1200 + gutter, 300, 2200, 700});
        PageContext own(page);
        REQUIRE(decomp::FindBlocks(own) == ZOV_OK);
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        outvoted = own.blockCount != page.image.ZoneCount();
        RECT all{};
        for (int i = 0; i < page.image.ZoneCount(); ++i)
            all = Hull(all, page.image.Zone(i).rect);
        CHECK(Near(all.left, 200, 8));
        CHECK(Near(all.top, 300, 8));
        CHECK(Near(all.bottom, 680, 8));
    }
    CHECK(outvoted);
}

TEST_CASE(
    "columns of one width are parted though much room is between the words of an index; tables and prose have none")
{
    enum Kind { INDEX, TABLE, PROSE };
    for (const Kind kind : {INDEX, TABLE, PROSE}) {
        const bool table = kind == TABLE;
        DrawnPage page(2480, 3508);
        PageContext c(page);
        std::vector<RECT> words;
        const auto add = [&](int left, int top, int right) { words.push_back({left, top, right, top + 30}); };
        for (int line = 0; line < 20; ++line)
            for (const int left : {200, 700, 1200}) { // the last column holds nothing but one long entry
                const int y = 400 + 50 * line, first = table ? 175 : 250 + 30 * (line % 3);
                if (left < 1200 || !line || table)
                    add(left, y, left + 100 + (table ? 0 : 30 * (line % 5)));
                add(left + first, y, left + first + 60);
                add(left + (kind == PROSE ? 350 : 390), y, left + 450); // prose ends in words, the others in numbers
            }
        const std::vector<RECT> gutters = decomp::FindEvenGutters(c, decomp::PageWords(std::move(words)));
        for (const int left : {650, 1150}) {
            const RECT gutter = {left, 400, left + 50, 1380};
            CHECK(std::any_of(gutters.begin(), gutters.end(), [&](const RECT &r) { return SameRect(r, gutter); }) ==
                  (kind == INDEX));
        }
    }
}

TEST_CASE("a column of contents is one text from its first chapter on, prices are none")
{
    for (const bool prices : {false, true}) {
        DrawnPage page(2480, 3508);
        PageContext c(page);
        std::vector<RECT> words;
        for (int line = 0; line < 12; ++line) {
            const bool isChapter = line % 4 == 0;
            const int y = 400 + 50 * line + 40 * (line / 4), title = isChapter ? 300 : 360,
                      number = 1500 - (prices     ? 80 - line % 3 * 18
                                       : line < 7 ? 20
                                                  : 42);
            words.insert(words.end(), {{title - 60, y, title - 40, y + 30}, {title, y, title + 400, y + 30}});
            words.push_back({number, y, 1500, y + 30});
            for (int x = title + 420; !isChapter && x < number - 30; x += 20)
                page.fill({x, y + 26, x + 4, y + 30});
        }
        c.words = decomp::PageWords(std::move(words));
        c.gaps = decomp::PageGaps(c);
        FindContents(c);
        REQUIRE(c.areas.size() == !prices);
        CHECK((prices || SameRect(c.areas[0].rect, {240, 400, 1500, 1060})));
        CHECK(!decomp::HoldsPageNumbers(c, {500, 400, 1500, 1060})); // it would cut the titles
    }
}

TEST_CASE("chapters far before their titles and pages behind the numbers of their sections belong to the contents")
{
    DrawnPage page(2480, 3508);
    PageContext c(page);
    std::vector<RECT> words;
    for (int y = 400; y < 1000; y += 50) {
        words.insert(words.end(), {{200, y, 220, y + 30}, {400, y, 800, y + 30}, {1300, y, 1340, y + 30}});
        words.insert(words.end(),
                     {{1450, y, 1484, y + 30}, {1480, y, 1500, y + 30}}); // figures that lean over each other
        for (int x = 820; x < 1280; x += 20)
            page.fill({x, y + 26, x + 4, y + 30});
    }
    c.words = decomp::PageWords(std::move(words));
    c.gaps = decomp::PageGaps(c);
    FindContents(c);
    REQUIRE(c.areas.size() == 1);
    CHECK(SameRect(c.areas[0].rect, {200, 400, 1500, 980}));
}

TEST_CASE("a small list leaves the page together with its frame")
{
    DrawnPage page(2480, 3508);
    PageContext c(page);
    std::vector<RECT> words;
    for (int y = 500; y < 750; y += 50)
        words.insert(words.end(), {{400, y, 560, y + 30}, {650, y, 700, y + 30}});
    c.words = decomp::PageWords(std::move(words));
    SetAreas(c, decomp::READ_ACROSS, {{400, 500, 700, 730}});
    for (const int y : {490, 740}) {
        decomp::RuleLine rule;
        rule.x = 375, rule.y = y, rule.length = 350;
        c.horizontalRules.push_back(rule);
    }
    for (const int x : {375, 725}) {
        decomp::RuleLine rule;
        rule.x = x, rule.y = 490, rule.length = 250;
        c.verticalRules.push_back(rule);
    }
    decomp::KeepListsWhole(c);
    REQUIRE(c.blockCount == 1);
    CHECK(Contains(c.blocks[0].rect, {375, 490, 725, 740}));
}

TEST_CASE(
    "lists of names and figures whose rows stand level are kept whole, each for itself, columns of a table are not")
{
    for (const bool table : {false, true}) {
        CAPTURE(table);
        DrawnPage page(2480, 3508);
        std::vector<RECT> words, lists;
        for (const int left : {300, 680, 1060}) {
            for (int row = 0, y = 1600; row < 8; ++row, y += 46) {
                const bool isFigure = table && left > 300 && row > 0; // below the head of its column
                const RECT first = {left, y, left + (isFigure ? 18 : 106 - row % 3 * 22), y + 30},
                           last = {left + 250, y, left + 268, y + 30};
                isFigure ? page.frame(first, 4) : page.text(first);
                page.frame(last, 4);
                words.insert(words.end(), {first, last});
            }
            lists.push_back({left, 1600, left + 268, 1952});
        }
        PageContext c(page);
        c.words = decomp::PageWords(std::move(words));
        SetAreas(c, decomp::READ_ACROSS, lists);
        decomp::KeepListsWhole(c);
        CHECK(c.blockCount == (table ? 0 : 3));
    }
}

TEST_CASE("no alley runs through a table")
{
    SUBCASE("whose narrow column looks like the first word of a line")
    {
        DrawnPage page(2480, 3508);
        PageContext c(page);
        std::vector<RECT> words;
        int y = 690;
        for (const int right : {740, 757, 737, 784, 789, 784, 731, 737, 712, 763}) {
            words.insert(words.end(),
                         {{270, y, right, y + 34}, {856, y, 1006, y + 42}, {1066, y, 1000 + right, y + 42}});
            y += 68;
        }
        c.words = decomp::PageWords(std::move(words));
        c.gaps = decomp::PageGaps(c);
        CHECK(AlleysOfProse(c).empty());
    }
    SUBCASE("whose figures differ in height and stand as far apart as numbers and names")
    {
        DrawnPage page(2480, 3508);
        for (int row = 0; row < 12; ++row) {
            const int y = 600 + 50 * row;
            page.fill({200, y, 290, y + 30});
            page.text({340, y, 620, y + 30});
            for (const int left : {700, 840}) {
                for (const int x : {left, left + 22, left + 66})
                    page.frame({x, y + (x + row) / 22 % 2 * 4, x + 18, y + 30}, 4);
                page.fill({left + 50, y + 24, left + 56, y + 30});
            }
        }
        PageContext c(page);
        FindPhrases(c);
        CHECK(AlleysOfProse(c).empty());
    }
    SUBCASE("whose names reach down to the next row, where the figures begin farther left")
    {
        DrawnPage page(2480, 3508);
        PageContext c(page);
        std::vector<RECT> words;
        for (int row = 0; row < 8; ++row)
            words.insert(words.end(), {{200, 600 + 38 * row, 600, 638 + 38 * row},
                                       {700 - 10 * row, 600 + 38 * row, 1000, 628 + 38 * row}});
        c.words = decomp::PageWords(std::move(words));
        const decomp::PageGaps gaps = decomp::PageGaps::OfUnevenLines(c);
        REQUIRE(gaps.count() == 8);
        for (size_t g = 0; g < gaps.count(); ++g)
            CHECK(c.words[gaps[g].before].rect.top == c.words[gaps[g].behind].rect.top);
    }
    SUBCASE("whose faint ruling lines are broken, though some of them at the same place")
    {
        for (const int spread : {0, 30}) { // 0: two tables side by side
            DrawnPage page(2480, 3508);
            PageContext c(page);
            for (int row = 0; row < 6; ++row)
                for (const int x : {150 + row % 3 * spread, 1300 + row % 3 * spread}) {
                    decomp::RuleLine rule;
                    rule.x = x;
                    rule.y = 600 + 110 * row;
                    rule.length = 1000;
                    c.horizontalRules.push_back(rule);
                }
            FindAlleysBetweenRules(c);
            CHECK(c.alleys.size() == (spread ? 0 : 1));
            c.alleys.clear();
            const RECT across = {900, 860, 1600, 890}; // a line of text between two rows of tables
            c.words = decomp::PageWords({across});
            FindAlleysBetweenRules(c);
            CHECK(c.alleys.size() == (spread ? 0 : 2));
            for (const decomp::Alley &alley : c.alleys)
                CHECK(!Overlap(alley.rect, across));
        }
    }
}

TEST_CASE("columns are found whether their lines stand level or not")
{
    for (const int lower : {0, 13, 25}) {
        CAPTURE(lower);
        DrawnPage page(2480, 3508);
        const int gutters[] = {820, 1480};
        for (const int left : {200, 860, 1520})
            page.text({left, left == 860 ? 300 + lower : 300, left + 620, 1500});
        PageContext c(page);
        FindPhrases(c);
        std::vector<decomp::Alley> alleys = AlleysOfProse(c);
        REQUIRE(alleys.size() == std::size(gutters));
        std::sort(alleys.begin(), alleys.end(), [](const auto &a, const auto &b) { return a.rect.left < b.rect.left; });
        for (size_t i = 0; i < alleys.size(); ++i) {
            CHECK(std::abs(alleys[i].rect.left - gutters[i]) < 20);
            CHECK(Height(alleys[i].rect) > 1100);
        }
    }
}

TEST_CASE("the white beside a box that stands on a gutter is no gutter")
{
    DrawnPage page(2480, 3508);
    for (const int left : {200, 1300})
        for (const auto &[top, bottom] : {std::pair(300, 1180), {1700, 3000}})
            page.text({left, top, left + 980, bottom});
    for (const RECT &text : {RECT{200, 1200, 760, 1680}, RECT{820, 1275, 1660, 1605}, RECT{1720, 1200, 2280, 1680}})
        page.text(text);
    PageContext c(page);
    FindPhrases(c);
    const std::vector<decomp::Alley> alleys = AlleysOfProse(c);
    CHECK(alleys.size() == 2);
    for (const decomp::Alley &alley : alleys)
        CHECK(OverlapAcross(alley.rect, {1190, 0, 1290, 1}));
}

TEST_CASE("questions far apart are read column by column, rows of a table with empty cells are not")
{
    struct Case {
        const char *what;
        std::vector<int> right; // tops of its lines
        bool ruled;             // between the first rows
        bool columns;
    };
    for (const Case &k : {Case{"a form", {600, 780, 1020}, false, true}, Case{"a table", {600, 720, 960}, false, false},
                          Case{"a ruled table", {600, 780, 1020}, true, false}}) {
        CAPTURE(k.what);
        DrawnPage page(2480, 3508);
        page.text({200, 300, 2200, 430});
        for (int top = 600; top <= 1080; top += 120)
            page.text({200, top, 700, top + 30});
        for (const int top : k.right)
            page.text({1300, top, 1800, top + 30});
        if (k.ruled)
            page.fill({200, 675, 2200, 679});
        page.text({200, 1500, 2200, 1900});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        int lastLeft = -1, firstRight = INT32_MAX;
        for (int i = 0; i < page.image.ZoneCount(); ++i)
            if (const RECT &r = page.image.Zone(i).rect; r.top > 500 && r.bottom < 1400) {
                if (r.left < 1200)
                    lastLeft = i;
                if (r.right > 1200)
                    firstRight = std::min(firstRight, i);
            }
        CHECK((lastLeft < firstRight) == k.columns);
    }
}

TEST_CASE("a short heading beside a large one belongs to its own column")
{
    DrawnPage page(2480, 3508);
    for (const RECT &line : {RECT{138, 320, 400, 350}, RECT{138, 384, 545, 414}, RECT{138, 447, 250, 477}})
        page.text(line);
    page.text({138, 500, 640, 2400});
    for (const int y : {302, 415})
        for (int x = 696, letter = 1; x < 2100; x += ++letter % 7 ? 52 : 90)
            page.frame({x, y, x + 42, y + 80}, 10);
    for (const int left : {696, 1258, 1821})
        page.text({left, 550, left + 510, 2400});
    PageContext c(page);
    FindPhrases(c);
    const std::vector<decomp::Alley> alleys = AlleysOfProse(c);
    REQUIRE(alleys.size() == 3);
    for (const decomp::Alley &alley : alleys)
        CHECK(alley.rect.top < (alley.rect.left < 690 ? 400 : 560));
}

TEST_CASE("white print on a dark picture gets a zone of its own, the rest stays a picture")
{
    for (const int top : {200, 0}) { // or it was printed to the edges of the sheet
        CAPTURE(top);
        DrawnPage page(2480, 3508);
        const RECT picture = {0, top, 2480, 1700}, title = {260, 500, 1200, 680};
        page.text(title);
        for (int y = 500; y < 1500; y += 50) // petals
            page.fill({1500 + y % 300, y, 2100 + y % 170, y + 35});
        page.image.InvertRect(&picture);
        page.text({200, 1900, 2200, 2600});
        CImage grey;
        page.scan(grey);
        REQUIRE(DecompLocate(grey.Handle(), 0, nullptr) == ZOV_OK);
        REQUIRE(grey.ZoneCount() == 3);
        CHECK(Contains(grey.Zone(0).rect, Widened(title, -30)));
        CHECK(Contains(Widened(title, 40), grey.Zone(0).rect));
        CHECK(std::tolower(grey.Zone(2).type) == 'g');
    }
}

TEST_CASE("the title of a cover that hangs together is text")
{
    DrawnPage page(1760, 2480);
    const RECT title = {560, 640, 1200, 700}, bar = {60, 580, 1480, 1760}, mask = {500, 950, 1340, 1500};
    page.text(title, 2);
    page.image.InvertRect(&bar);
    page.clear(mask);
    page.fill({272, 60, 280, 2400});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    bool found = false;
    for (int i = 0; i < page.image.ZoneCount(); ++i)
        found |= page.image.Zone(i).type == '0' && Contains(Widened(page.image.Zone(i).rect, 20), title);
    CHECK(found);
}

TEST_CASE("a bar code between lines is a picture, and the lines are text")
{
    DrawnPage page(1000, 2200);
    const RECT above = {300, 1400, 700, 1500}, below = {150, 1775, 850, 1875};
    page.text({100, 200, 900, 1000});
    page.text(above);
    page.text(below);
    for (int x = 160, bar = 0; x < 830; x += 16 + bar * 7 % 3 * 6, ++bar)
        page.fill({x, 1600, x + 5 + bar % 3 * 4, 1750});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    std::string types;
    for (int i = 0; i < page.image.ZoneCount(); ++i)
        if (const CZone &zone = page.image.Zone(i); zone.rect.bottom > 1390)
            types += Overlap(zone.rect, {160, 1620, 830, 1730}) ? 'P' : 'T';
    std::sort(types.begin(), types.end());
    CHECK(types == "PTT");
}

TEST_CASE("a low bar code beside a headline is a picture, and the headline is text")
{
    DrawnPage page(2480, 3508);
    const RECT headline = {690, 240, 1300, 285}, code = {1360, 235, 2260, 275};
    page.text(headline);
    for (int x = code.left, bar = 0; x < code.right; x += 6 + bar * 7 % 3 * 2, ++bar)
        page.fill({x, code.top, x + 2 + bar % 3, code.bottom});
    page.fill({310, 305, 2265, 310});
    page.text({310, 380, 1270, 840});
    page.text({1330, 380, 2260, 520});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    std::string types;
    for (int i = 0; i < page.image.ZoneCount(); ++i)
        if (const CZone &zone = page.image.Zone(i); zone.rect.top < 300)
            types += Overlap(zone.rect, code) ? zone.type : 'T';
    CHECK(types == "TG");
}

TEST_CASE("white print on a panel that ends with the page is read, the scanner's lid is no picture")
{
    for (const bool printed : {true, false}) {
        DrawnPage page(3508, 2480);
        const RECT panel = {2500, 0, 3508, 2480}, title = {2750, 430, 3250, 560};
        if (printed)
            page.text(title);
        page.image.InvertRect(&panel);
        page.text({200, 300, 2200, 1300});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        bool found = false, whole = false;
        for (int i = 0; i < page.image.ZoneCount(); ++i) {
            const CZone &zone = page.image.Zone(i);
            found |= zone.type == '0' && Overlap(zone.rect, title);
            whole |= zone.type == 'G' && Contains(zone.rect, title);
        }
        CHECK(found == printed);
        CHECK((printed || !whole));
    }
}

TEST_CASE("the desk around a photographed sheet is neither a picture nor a table of what stands on the sheet")
{
    DrawnPage page(2480, 3508);
    for (int y = 0; y < 3508; ++y) { // the photograph was turned a little, and the sheet on it is narrower at its top
        const int left = std::max(y / 70, 2480 - 50 * (3508 - y)), right = std::min(2430 + y / 70, 50 * y);
        const bool onSheet = y > 250 && y < 3300;
        page.fill({left, y, onSheet ? 300 - y / 20 : right, y + 1});
        page.fill({onSheet ? 2180 + y / 20 : left, y, right, y + 1});
    }
    for (int y = 600, line = 0; line < 8; ++line, y += 63) {
        page.text({500, y, 670 + 37 * line % 111, y + 30});
        page.text({910, y, 1300 - 53 * line % 150, y + 30});
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() == 1);
    CHECK(Contains({450, 550, 1350, 1150}, page.image.Zone(0).rect));
}

TEST_CASE("a photograph of a grey page is one picture, whatever black and white makes of it")
{
    DrawnPage page(2480, 3508);
    const RECT photograph = {200, 300, 2200, 1300}, caption = {200, 1324, 2200, 1354}, text = {200, 1450, 2200, 2980};
    page.text(caption);
    page.text(text);
    CImage grey;
    page.scan(grey);
    for (int y = photograph.top; y < photograph.bottom; ++y) // blades of grass before a hill
        for (int x = photograph.left; x < photograph.right; ++x)
            grey.GetLineAddress(y)[x] = uint8_t((x + y / 3) % 90 < 12 && (x / 90 + y / 200) % 3 ? 60 : 130 + y / 20);
    REQUIRE(DecompLocate(grey.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(grey.ZoneCount() == 3);
    const RECT parts[] = {caption, text, photograph};
    for (int i = 0; i < 3; ++i) {
        CAPTURE(i);
        CHECK(Contains(Widened(parts[i], 16), grey.Zone(i).rect));
        CHECK(Contains(grey.Zone(i).rect, Widened(parts[i], -40, -10)));
    }
}

TEST_CASE(
    "labels and amounts on the dark end of a photographed receipt are no photograph, though blots lie between them")
{
    constexpr int ROWS = 6, BLOTS = 80;
    const RECT shadow = {0, 1150, 1000, 2000};
    DrawnPage page(1000, 2000);
    page.text({100, 100, 900, 1000});
    for (int row = 0; row < ROWS; ++row)
        for (const int left : {100, 760})
            page.text({left, 1200 + 120 * row, left + 115, 1230 + 120 * row});
    for (int i = 0; i < BLOTS; ++i) {
        const int x = 300 + 40 * (i % 10), y = 1190 + 95 * (i / 10) + 37 * (i % 10) % 61;
        page.fill({x, y, x + 9, y + 12 + 7 * i % 11});
    }
    CImage grey;
    page.scan(grey);
    for (int y = shadow.top; y < shadow.bottom; ++y)
        for (int x = shadow.left; x < shadow.right; ++x)
            if (uint8_t &level = grey.GetLineAddress(y)[x]; level > 128)
                level = uint8_t(100 + x / 15 + (y - shadow.top) / 20);
    REQUIRE(DecompLocate(grey.Handle(), 0, nullptr) == ZOV_OK);
    for (int i = 0; i < grey.ZoneCount(); ++i)
        CHECK((grey.Zone(i).type != 'G' || !Overlap(grey.Zone(i).rect, {760, 1200, 875, 1830})));
}

TEST_CASE("two lists of numbers and titles side by side are read one after the other")
{
    DrawnPage page(2480, 3508);
    page.text({200, 300, 900, 330});
    for (const int left : {200, 1300})
        for (int y = 600, row = 0; row < 5; ++row, y += 260) {
            page.text({left, y, left + 60, y + 30});
            page.text({left + 200, y, left + 620 - 70 * (row % 3), y + 30});
            page.text({left + 200, y + 50, left + 800 - 90 * (row % 4), y + 80});
        }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    bool right = false;
    for (int i = 1; i < page.image.ZoneCount(); ++i) {
        const RECT &r = page.image.Zone(i).rect;
        CHECK((r.right < 1200 || r.left > 1200));
        CHECK((!right || r.left > 1200));
        right |= r.left > 1200;
    }
    CHECK(right);
}

TEST_CASE("sender and date, or two signatures, are read one after the other; amounts stay beside their names")
{
    struct Case {
        const char *what;
        int lines, left, right;
        int zones;
        int distance = 40; // of the lines
    };
    for (const Case &k : {Case{"sender and date", 4, 1700, 2200, 2}, Case{"signatures", 2, 1300, 1700, 2},
                          Case{"addresses in which no letter hangs", 4, 1400, 1900, 2, 54},
                          Case{"names and amounts", 3, 1400, 1520, 1}}) {
        CAPTURE(k.what);
        DrawnPage page(2480, 3508);
        for (int line = 0; line < k.lines; ++line)
            for (const auto &[left, right] : {std::pair(200, 700 - 50 * line), std::pair(k.left, k.right)})
                page.text({left, 300 + k.distance * line, right, 330 + k.distance * line});
        page.text({200, 800, 2200, 1400});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        REQUIRE(page.image.ZoneCount() == k.zones + 1);
        CHECK(page.image.Zone(0).rect.left < 220);
        CHECK((page.image.Zone(0).rect.right < k.left) == (k.zones == 2));
        CHECK(page.image.Zone(k.zones).rect.top >= 780);
    }
}

TEST_CASE("three signatures below the lines of a certificate are read one after the other, and last")
{
    DrawnPage page(3508, 2480);
    page.frame({300, 400, 3208, 1800}, 8);
    const auto centred = [&](int middle, int top, int width) {
        page.text({middle - width / 2, top, middle + width / 2, top + 30});
    };
    for (const auto &[top, width] : {std::pair(600, 400), {760, 900}, {920, 500}, {1080, 1000}})
        centred(1754, top, width);
    for (const int middle : {800, 1754, 2708}) {
        centred(middle, 1500, 200);
        centred(middle, 1550, 320);
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() > 3);
    const int first = page.image.ZoneCount() - 3;
    CHECK(page.image.Zone(first - 1).rect.bottom < 1200);
    for (int i = 0; i < 3; ++i) {
        CAPTURE(i);
        const RECT &r = page.image.Zone(first + i).rect;
        CHECK(r.top > 1400);
        CHECK(std::abs((r.left + r.right) / 2 - (800 + 954 * i)) < 40);
    }
}

TEST_CASE("the large name of a letterhead and the small lines far beside it are read one after the other")
{
    DrawnPage page(2480, 3508);
    for (int x = 300; x < 720; x += 52)
        page.frame({x, 205, x + 42, 262}, 8);
    for (const int y : {200, 242, 284})
        page.text({1656, y, 1890, y + 30});
    page.text({200, 800, 2200, 1400});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() == 3);
    CHECK(page.image.Zone(0).rect.right < 800);
    CHECK(page.image.Zone(1).rect.left > 1600);
}

TEST_CASE("dates close below a heading are read with what stands beside them, addresses are not")
{
    for (const int top : {370, 560}) {
        DrawnPage page(2480, 3508);
        page.text({200, 300, 420, 330});
        for (int row = 0; row < 3; ++row) {
            page.text({200, top + 60 * row, 440 - 30 * row, top + 60 * row + 30});
            page.text({900, top + 60 * row, 1200 - 40 * row, top + 60 * row + 30});
        }
        page.text({200, 1000, 2200, 1600});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        bool together = false;
        for (int i = 0; i < page.image.ZoneCount(); ++i)
            together |= page.image.Zone(i).rect.left < 300 && page.image.Zone(i).rect.right > 1100 &&
                        page.image.Zone(i).rect.bottom < 900;
        CHECK(together == (top == 370));
    }
}

TEST_CASE("dates at the right margin are read with their entries, where other entries have them as well")
{
    for (const bool others : {true, false}) {
        DrawnPage page(2480, 3508);
        for (const int top : {300, 600, 900}) {
            page.text({200, top, 640, top + 30});
            if (others)
                page.text({1340, top, 1540, top + 30});
            page.text({200, top + 50, 1540, top + 180});
        }
        for (const int top : {1300, 1450}) {
            page.text({200, top, 640, top + 30});
            page.text({1340, top, 1540, top + 30});
            page.text({200, top + 50, 560, top + 80});
        }
        PageContext c(page);
        FindPhrases(c);
        decomp::DecideColumnPairs(c);
        CHECK(c.areas.size() == others);
    }
}

TEST_CASE("white between columns ends beside a few labels and their values, and goes on between names and figures")
{
    for (const bool labels : {true, false}) {
        CAPTURE(labels);
        DrawnPage page(2480, 3508);
        for (int row = 0; row < 5; ++row) {
            const int y = 300 + (labels ? 62 : 120) * row, shorter = 22 * (row * 2 % 5);
            page.text({labels ? 290 + shorter : 180, y, labels ? 400 : 400 - 2 * shorter, y + 30});
            page.text({labels ? 500 : 500 + 22 * (row % 3), y, labels ? 680 + 52 * (row % 3) : 606, y + 30});
        }
        PageContext c(page);
        FindPhrases(c);
        c.alleys = {{{400, 300, 500, 3000}, 30}};
        decomp::DecideColumnPairs(c);
        REQUIRE(c.areas.size() == 1);
        REQUIRE(c.alleys.size() == 1);
        CHECK((c.alleys[0].rect.top > 300) == labels);
    }
}

TEST_CASE("two parties with the same labels are read one after the other, cells of a table are not")
{
    for (const bool same : {true, false}) {
        DrawnPage page(2480, 3508);
        for (int row = 0; row < 4; ++row) {
            const int y = 300 + 62 * row, label = 100 + 37 * (row % 3), value = 160 + 52 * ((row + 1) % 3);
            page.text({200, y, 200 + label, y + 30});
            page.text({520, y, 520 + value, y + 30});
            page.text({1000, y, 1000 + (same ? label : value + 80), y + 30});
            page.text({1320, y, 1320 + value + 40, y + 30});
        }
        PageContext c(page);
        FindPhrases(c);
        decomp::DecideColumnPairs(c);
        CHECK(c.alleys.size() == same);
    }
}

TEST_CASE("columns stay apart when the rest of the page takes many rounds of smearing")
{
    DrawnPage page(2480, 3508);
    const int lefts[] = {200, 914, 1628}, width = 680;
    for (const int left : lefts)
        page.text({left, 300, left + width, 1900});
    for (int y = 2000; y < 3300; y += 110) // words that stand alone
        for (int x = 200 + y % 7 * 9; x < 2200; x += 190)
            page.text({x, y, x + 64, y + 30});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() > 3);
    for (int i = 0; i < 3; ++i) {
        const RECT &r = page.image.Zone(i).rect;
        CHECK(std::abs(r.left - lefts[i]) < 10);
        CHECK(std::abs(r.right - lefts[i] - width) < 10);
    }
}

TEST_CASE("a list between two paragraphs stays one table")
{
    DrawnPage page(2480, 3508);
    page.text({200, 300, 2200, 530});
    for (int line = 0; line < 6; ++line)
        for (const auto &[left, width] : {std::pair(200, 260), std::pair(900, 250), std::pair(1560, 450)})
            page.text({left, 610 + 40 * line, left + width - 30 * (line % 3), 640 + 40 * line});
    page.text({200, 910, 2200, 1140});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() == 3);
    CHECK(page.image.Zone(1).type == 't');
}

TEST_CASE("authors and the columns of an index are read one after the other, rows of a table are not")
{
    struct Case {
        const char *what;
        int lines, distance;
        std::vector<int> lefts;
        bool centred;
        int zones;
    };
    for (const Case &k :
         {Case{"authors", 4, 40, {250, 960, 1670}, true, 3}, Case{"index", 15, 40, {200, 900, 1600}, false, 3},
          Case{"table with room between its rows", 8, 90, {200, 900, 1600}, false, 1}}) {
        CAPTURE(k.what);
        DrawnPage page(2480, 3508);
        page.text({200, 200, 2200, 430});
        for (int line = 0; line < k.lines; ++line)
            for (const int left : k.lefts) {
                const int width = 500 - 70 * ((line + left / 100) % 4), x = left + (k.centred ? (500 - width) / 2 : 0);
                page.text({x, 520 + k.distance * line, x + width, 550 + k.distance * line});
            }
        page.text({200, 1300, 2200, 1900});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        REQUIRE(page.image.ZoneCount() == k.zones + 2);
        for (int i = 0; i < k.zones; ++i)
            CHECK(std::abs(page.image.Zone(i + 1).rect.left - k.lefts[size_t(i)]) < 60);
    }
}

TEST_CASE("a heading of several lines is read before the text beside it, terms with what they mean")
{
    struct Case {
        const char *what;
        std::vector<RECT> texts;
        int zones;
    };
    for (const Case &k : {Case{"heading", {{300, 600, 560, 680}, {930, 600, 2030, 830}, {930, 850, 1500, 880}}, 2},
                          Case{"terms",
                               {{300, 600, 600, 630},
                                {300, 650, 860, 680},
                                {300, 700, 870, 730},
                                {300, 750, 620, 780},
                                {930, 600, 1090, 630},
                                {930, 650, 1570, 680},
                                {930, 700, 1620, 730},
                                {930, 750, 1880, 880},
                                {930, 900, 1430, 930}},
                               1}}) {
        CAPTURE(k.what);
        DrawnPage page(2480, 3508);
        page.text({200, 200, 2200, 430});
        for (const RECT &text : k.texts)
            page.text(text);
        page.text({200, 1200, 2200, 1900});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        REQUIRE(page.image.ZoneCount() == k.zones + 2);
        CHECK((page.image.Zone(1).rect.right > 1000) == (k.zones == 1));
    }
}

TEST_CASE("an address beside the names and values of an invoice is read for itself")
{
    DrawnPage page(2480, 3508);
    for (int y = 300; y < 460; y += 40) {
        page.text({200, y, 560 - (y - 300) / 2, y + 30});
        page.text({1500, y, 1760 - (y - 300) / 2, y + 30});
        for (int x = 1830; x < 1950; x += 22)
            page.frame({x, y, x + 18, y + 30}, 4);
    }
    page.text({200, 700, 2200, 1400});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() == 3);
    CHECK(page.image.Zone(0).rect.right < 700);
    CHECK(page.image.Zone(1).rect.left > 1400);
}

TEST_CASE("an alley parts the addresses above the items of an invoice, though they are short")
{
    DrawnPage page(2480, 3508);
    const int widths[] = {260, 350, 444, 330, 260};
    for (int line = 0; line < 5; ++line)
        for (const int left : {324, 800})
            page.text({left, 576 + 45 * line, left + widths[line], 606 + 45 * line});
    for (int y = 1126; y < 1770; y += 110)
        for (const int left : {356, 692, 1393, 1817})
            page.text({left, y, left + 120, y + 30});
    PageContext c(page);
    FindPhrases(c);
    decomp::DecideColumnPairs(c);
    REQUIRE(c.alleys.size() == 1);
    CHECK(c.alleys.front().rect.right <= 800);
    CHECK(c.alleys.front().rect.bottom < 1126);
}

TEST_CASE("no alley parts only some of the columns at the foot of a letter")
{
    constexpr int COLUMNS = 4, LINES = 5, APART = 447, STEP = 40;
    for (const int longest : {14, 18}) { // letters
        CAPTURE(longest);
        DrawnPage page(2480, 3508);
        page.text({250, 1100, 2200, 1900});
        for (int cell = 0; cell < COLUMNS * LINES; ++cell)
            for (int letter = 0; letter < longest - cell * 5 % 7; ++letter) {
                const int x = 280 + cell / LINES * APART + 19 * letter + letter / 6 * 16,
                          y = 2100 + cell % LINES * STEP;
                page.frame({x, y + (letter % 6 ? 7 : 0), x + 16, y + 24}, 3);
            }
        PageContext c(page);
        FindPhrases(c);
        decomp::DecideColumnPairs(c);
        CHECK(c.alleys.size() % (COLUMNS - 1) == 0);
    }
}

TEST_CASE("an alley parts columns below the head of a page, whose rule crosses it")
{
    DrawnPage page(2480, 3508);
    for (const int left : {200, 1040}) {
        page.text({left, 300, left + 300, 330});
        for (int line = 1; line <= 40; ++line)
            page.text({left, 300 + 44 * line, left + (line % 4 ? 730 : 430), 330 + 44 * line});
    }
    page.fill({200, 336, 1770, 339});
    PageContext c(page);
    FindPhrases(c);
    decomp::DecideColumnPairs(c);
    CHECK(c.alleys.size() == 1);
}

TEST_CASE("a sender's column beside the address of a letter goes on beside its paragraphs")
{
    DrawnPage page(2480, 3508);
    for (const auto &[top, right] : {std::pair(576, 644), {639, 616}, {703, 610}, {766, 620}, {960, 541}})
        page.text({266, top, right, top + 30});
    for (const auto &[top, right] : {std::pair(452, 2116),
                                     {511, 2084},
                                     {554, 2040},
                                     {652, 2101},
                                     {696, 2050},
                                     {740, 2030},
                                     {842, 2170},
                                     {884, 2170},
                                     {982, 2150},
                                     {1026, 2170},
                                     {1070, 2100},
                                     {1114, 2080}})
        page.text({1873, top, right, top + 30});
    for (const int top : {1100, 1300, 1500})
        page.text({266, top, 1710, top + 130});
    PageContext c(page);
    FindPhrases(c);
    decomp::DecideColumnPairs(c);
    REQUIRE(c.alleys.size() == 1);
    const RECT &alley = c.alleys.front().rect;
    CHECK(alley.top < 460);
    CHECK(alley.bottom > 1600);
    CHECK(alley.left >= 1690);
}

TEST_CASE("the white between two columns ends at a headline whose second word lies in it")
{
    DrawnPage page(2480, 3508);
    PageContext c(page);
    decomp::Words left, right;
    for (int y = 300; y < 1850; y += 50) {
        left.push_back({200, y, 1000 - y % 170, y + 30});
        right.push_back({1250, y + 20, 2200 - y % 130, y + 50});
    }
    for (const int end : {1050, 900}) { // of its first word, in the white or before it
        decomp::Words words = {{200, 1900, end, 2022}, {1180, 1902, 2200, 2020}};
        words.insert(words.end(), left.begin(), left.end());
        words.insert(words.end(), right.begin(), right.end());
        c.words = decomp::PageWords(words);
        CHECK(!c.words.any_in(decomp::WhiteBetween(c, {decomp::Column(left), decomp::Column(right)})));
    }
}

TEST_CASE("the white between two addresses ends above a list whose lines have their dates at the right")
{
    DrawnPage page(2480, 3508);
    PageContext c(page);
    const decomp::Words left = {{200, 300, 640, 330}, {200, 350, 600, 380}, {200, 400, 620, 430}},
                        right = {{1700, 300, 2200, 330}, {1800, 350, 2200, 380}, {1760, 400, 2200, 430}};
    decomp::Words words = left;
    words.insert(words.end(), right.begin(), right.end());
    for (int y = 450; y < 750; y += 100)
        words.insert(words.end(), {{200, y, 560, y + 30}, {1980, y, 2200, y + 30}, {200, y + 50, 480, y + 80}});
    c.words = decomp::PageWords(words);
    CHECK(decomp::WhiteBetween(c, {decomp::Column(left), decomp::Column(right)}).bottom <= 450);
}

TEST_CASE("two addresses before the names and values of an invoice are read for themselves")
{
    DrawnPage page(2480, 3508);
    for (int y = 300; y < 460; y += 40) {
        page.text({200, y, 560 - (y - 300) / 2, y + 30});
        page.text({960, y, 1360 - (y - 300) / 2, y + 30});
        if (y < 420) {
            page.text({1700, y, 1880 - (y - 300) / 2, y + 30});
            for (int x = 1980; x < 2180; x += 22)
                page.frame({x, y, x + 18, y + 30}, 4);
        }
    }
    page.text({200, 700, 2200, 1400});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() == 4);
    const int lefts[] = {200, 960, 1700};
    for (int i = 0; i < 3; ++i)
        CHECK(std::abs(page.image.Zone(i).rect.left - lefts[i]) < 20);
}

TEST_CASE("a table across two columns of text stays whole, though white runs on through it")
{
    DrawnPage page(2480, 3508);
    for (const int top : {300, 1900}) {
        page.text({200, top, 1190, top + 1000});
        page.text({1290, top, 2280, top + 1000});
    }
    for (int y = 1360, row = 0; row < 10; ++row, y += 50)
        for (const int x : {200, 700, 1290, 1790})
            page.text({x, y, x + 180 + 40 * (row % 3), y + 30});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() == 5);
    CHECK(Contains(page.image.Zone(2).rect, {220, 1370, 1950, 1820}));
}

TEST_CASE("labels are read with their values")
{
    DrawnPage page(2480, 3508);
    page.text({300, 2000, 2180, 2600});
    for (int y = 400, line = 0; line < 5; ++line, y += 63) {
        page.text({300, y, 470 + 37 * line % 111, y + 30});
        page.text({710, y, 1100 - 53 * line % 150, y + 30});
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() == 2);
    CHECK(Contains(page.image.Zone(0).rect, {320, 410, 900, 670}));
}

TEST_CASE("labels that end where their values begin are read with them")
{
    DrawnPage page(2480, 3508);
    for (int row = 0; row < 20; ++row) {
        const int y = 400 + 56 * row, letters = 9 + 7 * row % 17, width = 22 * letters + 18 * ((letters - 1) / 5);
        page.text({832 - width, y, 832, y + 30});
        page.text({892, y, 1300 + 90 * (row % 5), y + 30});
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() == 1);
}

// A heading, and below it years and what happened then; three times, and the last section has a single row.
TEST_CASE("all sections that share the edge of their values are read row by row")
{
    DrawnPage page(2480, 3508);
    const std::vector<int> sections[] = {{500, 645, 790}, {965, 1053}, {1228}}; // tops of the labels
    for (const std::vector<int> &tops : sections) {
        page.text({264, tops[0] - 88, 480, tops[0] - 50});
        for (const int y : tops) {
            page.text({264, y, 545, y + 38});
            page.text({660, y, 2060 - y % 500, y + 38});
        }
    }
    for (const int y : {557, 702}) // values of two lines
        page.text({660, y, 1100, y + 38});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    for (const std::vector<int> &tops : sections)
        for (const int y : tops) {
            CAPTURE(y);
            bool together = false;
            for (int i = 0; i < page.image.ZoneCount(); ++i)
                together |= Contains(page.image.Zone(i).rect, {300, y + 10, 1200, y + 28});
            CHECK(together);
        }
}

TEST_CASE("a notice in a frame is read behind the text beside it, not between its paragraphs")
{
    DrawnPage page(2480, 3508);
    page.text({200, 300, 2200, 530});
    for (const int y : {620, 920, 1220})
        page.text({200, y, 1400, y + 230});
    page.frame({1500, 620, 2200, 1450}, 4);
    page.text({1540, 660, 2150, 1000});
    page.text({200, 1540, 2200, 1770});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() >= 4);
    const int notice = page.image.ZoneCount() - 2;
    for (int i = 0; i < page.image.ZoneCount(); ++i)
        CHECK((page.image.Zone(i).rect.left > 1450) == (i == notice));
}

TEST_CASE("signatures with their lines are read behind both columns above them")
{
    DrawnPage page(2480, 3508);
    page.text({150, 1300, 2330, 1430});
    page.text({150, 1584, 1492, 1914});  // notes
    page.text({1642, 1584, 2330, 1764}); // sums
    for (const int y : {1980, 2090}) {
        page.text({150, y, 470, y + 30});
        page.fill({490, y + 34, 1385, y + 38}); // to write on
        page.text({1400, y, 1497, y + 30});
        page.fill({1510, y + 34, 2330, y + 38});
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    CHECK(page.image.Zone(page.image.ZoneCount() - 1).rect.top > 1950);
}

TEST_CASE("the boxes of a diagram are read one by one, with arrows between them and shadows behind")
{
    for (const int shadow : {0, 12}) {
        CAPTURE(shadow);
        DrawnPage page(2480, 3508);
        page.text({200, 300, 2280, 530});
        for (const int left : {200, 950, 1700}) {
            const RECT box = {left, 700, left + 580, 1010};
            if (left > 200) { // the arrow from the box before
                page.fill({left - 155, 853, left - 20, 857});
                for (int i = 0; i < 20; ++i)
                    page.fill({left - 30 + i, 855 - (20 - i) / 2, left - 29 + i, 856 + (20 - i) / 2});
            }
            if (shadow)
                page.fill({left + shadow, box.top + shadow, box.right + shadow, box.bottom + shadow});
            page.frame(box, 4);
            page.text({left + 60, 770, left + 500, 950});
        }
        page.text({200, 1200, 2280, 1430});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        for (const int left : {200, 950, 1700}) {
            CAPTURE(left);
            bool isAlone = false;
            for (int i = 0; i < page.image.ZoneCount(); ++i) {
                const RECT r = page.image.Zone(i).rect;
                isAlone |= Contains(r, {left + 70, 790, left + 450, 940}) && Contains({left, 700, left + 600, 1030}, r);
            }
            CHECK(isAlone);
        }
    }
}

TEST_CASE("dust does not tie columns together")
{
    for (unsigned seed = 1; seed <= 3; ++seed) {
        CAPTURE(seed);
        DrawnPage page(2480, 3508);
        for (int y : {300, 700, 1100}) {
            page.text({200, y, 1200, y + 340});
            page.text({1270, y, 2270, y + 340});
        }
        std::minstd_rand random(seed);
        for (int i = 0; i < 2500; ++i) {
            const int x = int(random() % 2470), y = int(random() % 3500), size = 1 + int(random() % 3);
            page.fill({x, y, x + size, y + size});
        }
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        for (int i = 0; i < page.image.ZoneCount(); ++i) {
            const RECT r = page.image.Zone(i).rect;
            CHECK((r.right <= 1270 || r.left >= 1200 || Height(r) < 200));
        }
    }
}

TEST_CASE("text that nearly touches its frame keeps its first and last letters")
{
    DrawnPage page(2480, 3508);
    page.frame({200, 400, 2280, 1510}, 3);
    page.text({206, 406, 2276, 1500});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() == 1);
    CHECK(Contains(page.image.Zone(0).rect, {206, 414, 2250, 1486}));
}

TEST_CASE("the black of an inset over two columns lies in none of their zones")
{
    DrawnPage page(2480, 3508);
    const RECT inset = {950, 1400, 1530, 1900};
    page.text({200, 300, 1180, 1370});
    page.text({1300, 300, 2280, 1370});
    page.text({200, 1400, 900, 1900});
    page.text({1580, 1400, 2280, 1900});
    page.text({200, 1950, 1180, 3000});
    page.text({1300, 1950, 2280, 3000});
    page.text({1000, 1500, 1480, 1700});
    page.image.InvertRect(&inset);
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    bool own = false;
    for (int i = 0; i < page.image.ZoneCount(); ++i) {
        const RECT &r = page.image.Zone(i).rect;
        if (Contains(Widened(inset, 8), r))
            own = true;
        else
            CHECK_FALSE(Overlap(r, Widened(inset, -8)));
    }
    CHECK(own);
}

TEST_CASE("text above and below a ruling line that it touches is text")
{
    DrawnPage page(2480, 3508);
    page.text({300, 500, 2100, 1500});
    page.text({300, 1900, 2100, 2900});
    const RECT lines[] = {{300, 1530, 900, 1580}, {300, 1582, 2100, 1632}};
    for (const RECT &line : lines)
        for (int x = line.left, letter = 0; x < line.right; x += ++letter % 5 ? 38 : 70)
            page.frame({x, line.top, x + 32, line.bottom}, 5);
    page.fill({300, 1579, 2100, 1583});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    for (const RECT &line : lines) {
        bool inZone = false;
        for (int i = 0; i < page.image.ZoneCount(); ++i) {
            const RECT &r = page.image.Zone(i).rect;
            inZone |= r.top <= line.top + 8 && r.bottom >= line.bottom - 8;
        }
        CHECK(inZone);
    }
}

TEST_CASE("the shadow of the paper and the edge of the next page are no text")
{
    DrawnPage page(2480, 3508);
    page.text({200, 300, 2100, 3000});
    for (int x = 0; x < 2480; ++x)
        page.fill({x, x / 200, x + 1, x / 200 + 6 + x % 7});
    page.text({2460, 400, 2480, 2200}); // at the top only the first letter of each line is on the page
    page.text({2360, 2200, 2480, 3000});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() == 1);
    CHECK(page.image.Zone(0).rect.right <= 2110);
}

TEST_CASE("a grey stroke in the last corner of the page is looked at within the page")
{
    DrawnPage page(400, 400);
    for (int x = 340; x < 400; x += 4)
        page.fill({x, 384, x + 3, 400});
    CHECK(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
}

TEST_CASE("failures leave the zones alone")
{
    DrawnPage page(400, 400);
    const tagZONE zone{};
    page.image.InsertZone(0, &zone);
    CHECK(DecompLocate(nullptr, 0, nullptr) == ZOV_IMG_HANDLE);
    CHECK(DecompLocateTable(page.image.Handle(), -1, 0) == ZOV_PARAMETER);
    CHECK(DecompLocateTable(page.image.Handle(), 1, 0) == ZOV_PARAMETER);
    CHECK(page.image.ZoneCount() == 1);
}

TEST_CASE("progress rises to 100, and the host can stop")
{
    DrawnPage page(2480, 3508);
    draw_article(page);
    DecompSetCallback(on_progress);
    for (const int stop : {0, 3}) {
        reports = 0;
        lastPercent = 0;
        stopAfter = stop;
        CHECK(DecompLocate(page.image.Handle(), 0, nullptr) == (stop ? ZOV_STOPPED : ZOV_OK));
        CHECK((stop ? reports == stop : lastPercent == 100));
    }
    DecompSetCallback(nullptr);
}

TEST_CASE("several pages at once give what one gives alone")
{
    DrawnPage page(2480, 3508);
    draw_article(page);
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const std::string alone = zones_of(page.image);
    std::vector<std::thread> threads;
    std::atomic<int> equal{0};
    for (int t = 0; t < 4; ++t)
        threads.emplace_back([&] {
            DrawnPage copy(2480, 3508);
            draw_article(copy);
            equal += DecompLocate(copy.image.Handle(), 0, nullptr) == ZOV_OK && zones_of(copy.image) == alone;
        });
    for (std::thread &thread : threads)
        thread.join();
    CHECK(equal == 4);
}

TEST_CASE("what was found is handed out once")
{
    DrawnPage page(2480, 3508);
    draw_article(page);
    SetBeloves(1);
    DecompLocate(page.image.Handle(), 0, nullptr);
    SetBeloves(0);
    for (const bool first : {true, false}) {
        int32_t counts[5];
        RECT *segments, *lines, *boxes;
        tagZOVLINE *found, *centres;
        GetSegm(&counts[0], &segments, &counts[1], &lines, &counts[2], &boxes, &counts[3], &found, &counts[4],
                &centres);
        CHECK(counts[3] == counts[4]);
        if (!first)
            for (int count : counts)
                CHECK(count == 0);
        for (void *block : {(void *)segments, (void *)lines, (void *)boxes, (void *)found, (void *)centres})
            ZovMemFree(block);
    }
}

TEST_CASE("the words of a page that hangs askew are handed out where they stand on it")
{
    constexpr double SLOPE = .03;
    constexpr int TOP = 300, STEP = 60, HEIGHT = 30;
    DrawnPage page(2480, 3508);
    for (int line = 0; line < 40; ++line)
        for (int x = 300, letter = line; x < 2180; x += ++letter % 5 ? 22 : 40) {
            const int y = TOP + line * STEP + int(SLOPE * x);
            page.frame({x, y, x + 18, y + HEIGHT}, 4);
        }
    CImage scan;
    page.scan(scan);
    const RECT beyond = {0, 0, 20000, 20000};
    CHECK(DecompLocate(scan.Handle(), 0, &beyond) == ZOV_OK);
    SetBeloves(1);
    REQUIRE(DecompLocate(scan.Handle(), 0, nullptr) == ZOV_OK);
    SetBeloves(0);
    int32_t counts[5];
    RECT *words, *lines, *boxes;
    tagZOVLINE *found, *centres;
    GetSegm(&counts[0], &words, &counts[1], &lines, &counts[2], &boxes, &counts[3], &found, &counts[4], &centres);
    CHECK(counts[0] > 40);
    for (int i = 0; i < counts[0]; ++i) {
        const double x = (words[i].left + words[i].right) / 2., y = (words[i].top + words[i].bottom) / 2.;
        CHECK(std::abs(std::remainder(y - SLOPE * x - HEIGHT / 2 - TOP, STEP)) < 5);
    }
    for (void *block : {(void *)words, (void *)lines, (void *)boxes, (void *)found, (void *)centres})
        ZovMemFree(block);
}

TEST_CASE("a coarse page keeps close columns apart, and all answers are in its own pixels")
{
    DrawnPage page(827, 1169, 100, 100);
    const RECT columns[] = {{70, 100, 401, 900}, {416, 100, 747, 900}}; // 15 pixels between them
    for (const RECT &r : columns)
        for (int y = r.top; y < r.bottom; y += 16)
            for (int x = r.left, letter = y / 16; x + 6 <= r.right; x += ++letter % 5 ? 7 : 12)
                page.frame({x, y + (letter % 3 ? 3 : 0), x + 6, y + 10}, 1);
    const std::vector<int> xs = {70, 300, 520, 747}, ys = {950, 985, 1020, 1055};
    for (int y : ys)
        page.fill({xs.front(), y, xs.back() + 2, y + 2});
    for (int x : xs)
        page.fill({x, ys.front(), x + 2, ys.back() + 2});
    for (int x : {80, 310, 530})
        for (int y : {962, 997, 1032})
            for (int letter = 0; letter < 8; ++letter)
                page.frame({x + 7 * letter, y, x + 7 * letter + 6, y + 10}, 1);

    SetBeloves(1);
    const ZOVERR code = DecompLocate(page.image.Handle(), 0, nullptr);
    SetBeloves(0);
    REQUIRE(code == ZOV_OK);
    REQUIRE(page.image.ZoneCount() == 3);
    const auto near = [](const RECT &a, const RECT &b) {
        return Contains(Widened(a, 8), b) && Contains(Widened(b, 8), a);
    };
    CHECK(near(page.image.Zone(0).rect, columns[0]));
    CHECK(near(page.image.Zone(1).rect, columns[1]));
    CHECK(near(page.image.Zone(2).rect, {xs.front(), ys.front(), xs.back(), ys.back()}));
    REQUIRE(page.image.Zone(2).Table());
    REQUIRE(page.image.Zone(2).Table()->Cells().size() == 9);
    CHECK(near(page.image.Zone(2).Table()->Cells()[0].rect, {0, 0, 230, 35}));

    int32_t counts[5];
    RECT *segments, *lines, *boxes;
    tagZOVLINE *found, *centres;
    GetSegm(&counts[0], &segments, &counts[1], &lines, &counts[2], &boxes, &counts[3], &found, &counts[4], &centres);
    REQUIRE(counts[1] > 0);
    for (int i = 0; i < counts[1]; ++i)
        CHECK(Contains(page.image.Bounds(), lines[i]));
    for (void *block : {(void *)segments, (void *)lines, (void *)boxes, (void *)found, (void *)centres})
        ZovMemFree(block);
}
