// Reading order of drawn-up pages: blocks go in as a reader meets them least, and come out as one reads.
#include <doctest/doctest.h>
#include <string>

#include "DECOMP/steps.h"
#include "decomp.h"
#include "drawn_page.h"
#include "img.h"
#include "zovcore.h"

using namespace decomp;

namespace {

// Feeds hand-made pages to the ordering functions and compares the order in which the blocks come
// out with the expected one. A page is a list of rectangles, each with a letter or digit for a
// name; as_blocks turns them into blocks that carry the name, and names_of or order_of reads the
// names back as a string. order_of works on the page size below, while tests that bring their own
// size or alleys call the ordering function themselves. Two tests draw their texts and run the
// stages that work on a PageContext, and the last hands over an image with zones and letters.
const OrderPage Page = {2480, 3508, 60, 75};

// A block as a test writes it down. A name may occur twice on a page for order_of if its blocks
// are expected to be dropped, as the two 'r' lines around the advertisement are. Each block that
// comes out is compared with every entry of its name, so two surviving namesakes with different
// rectangles would fail.
struct Placed {
    char name;
    RECT rect;
    // With text as the default, a row for a plain paragraph needs no more than a name and a
    // rectangle.
    char type = TEXT;
    // Not for lines alone: the framed advertisements and notices in the cases below are TEXT with
    // BOX_TOP.
    uint8_t subKind = 0;
};

// Keeps the order of the list, so a function under test receives the blocks just as the test wrote
// them. Fields that are not set here, seq among them, keep what Block itself gives them; a test
// that needs seq beforehand numbers the blocks on its own.
std::vector<Block> as_blocks(const std::vector<Placed> &page)
{
    std::vector<Block> blocks;
    for (const Placed &p : page) {
        Block b;
        b.rect = p.rect;
        b.type = p.type;
        b.subKind = p.subKind;
        b.active = LIVE;
        // The name rides in flags, so a block can be recognised after it has been moved. This
        // holds as long as the ordering functions leave flags alone; the letters and digits used
        // as names come back from uint32_t unchanged.
        b.flags = uint32_t(p.name);
        // One line for each full 50 pixels of height and one more, so even the flattest block has
        // a line. A block from 300 to 800 gets 11 lines, one from 300 to 340 gets 1.
        b.lineCount = 1 + Height(p.rect) / 50;
        blocks.push_back(b);
    }
    return blocks;
}

// Reads the vector as it stands and ignores seq. A test that calls this directly therefore demands
// that the blocks themselves were moved into reading order; numbering them would not be enough.
std::string names_of(const std::vector<Block> &blocks)
{
    std::string names;
    for (const Block &b : blocks)
        names += char(b.flags);
    return names;
}

// Runs one ordering function on a page and returns the names in reading order. Blocks that the
// function removes are missing from the string, which is how the cases state that rules, box lines
// and specks must go. As the page is fixed to Page, a function that depends on alleys or another
// size cannot be tested through here.
std::string order_of(const std::vector<Placed> &page, void (*sort)(std::vector<Block> &, const OrderPage &))
{
    std::vector<Block> blocks = as_blocks(page);
    sort(blocks, Page);
    // The sort has to be stable: blocks may share a seq, and those must keep the order in which
    // the function left them in the vector.
    std::stable_sort(blocks.begin(), blocks.end(), [](const Block &a, const Block &b) { return a.seq < b.seq; });
    std::string order;
    for (const Block &b : blocks) {
        order += char(b.flags);
        // Ordering must not change a rectangle, so each block is held against the entry of its
        // name, and entries of other names pass by the first half of the condition. The second
        // pair of parentheses is needed because doctest cannot take apart an expression with ||.
        for (const Placed &p : page)
            CHECK((uint32_t(p.name) != b.flags || SameRect(p.rect, b.rect)));
    }
    return order;
}

} // namespace

// Holds the layouts on which OrderZones and OrderInColumns must agree. A case added here has to be
// true for both; layouts tried with OrderWithFrames have their own list in the next test.
TEST_CASE("blocks are read column by column, and headings before their columns")
{
    struct Case {
        // A name that occurs in the page but not in order stands for a block that must be dropped,
        // such as 'v', 'r' and 's' in the last case.
        const char *what, *order;
        std::vector<Placed> page;
    };
    // White across the page is not enough to cut columns. In the second case with two columns,
    // both first paragraphs end at 480 and both second ones begin at 500, yet the left column is
    // read to its end at 3000 before the right one starts. A heading over both columns does cut
    // them: 'h' at 1750 lies between two pairs, so 'a' and 'b' come before it and 'c' and 'd'
    // after it.
    const Case cases[] = {
        {"paragraphs",
         "abc",
         {{'c', {200, 1600, 2280, 2000}}, {'a', {200, 300, 2280, 800}}, {'b', {230, 900, 2000, 1500}}}},
        {"two columns",
         "abcd",
         {{'c', {1290, 300, 2280, 1500}},
          {'b', {200, 1600, 1190, 3000}},
          {'d', {1290, 1600, 2280, 2900}},
          {'a', {200, 300, 1190, 1500}}}},
        {"two columns that begin with paragraphs of one height",
         "abcd",
         {{'a', {200, 300, 1190, 480}},
          {'c', {1290, 300, 2280, 480}},
          {'b', {200, 500, 1190, 3000}},
          {'d', {1290, 500, 2280, 3000}}}},
        {"an indented paragraph between short headings",
         "abcd",
         {{'a', {200, 300, 400, 340}},
          {'b', {430, 360, 2280, 900}},
          {'c', {200, 920, 380, 960}},
          {'d', {430, 980, 2280, 2000}}}},
        {"an indented paragraph close below a short heading",
         "adbce",
         {{'a', {300, 1300, 900, 1385}},
          {'d', {448, 1420, 1865, 1580}},
          {'b', {300, 1605, 425, 1645}},
          {'c', {448, 1660, 1315, 1700}},
          {'e', {300, 1730, 1015, 1870}}}},
        {"a title, two columns, a heading over both, two columns",
         "tabhcdf",
         {{'d', {1290, 1900, 2280, 3000}},
          {'c', {200, 1900, 1190, 3000}},
          {'h', {200, 1750, 2280, 1830}},
          {'b', {1290, 600, 2280, 1650}},
          {'a', {200, 600, 1190, 1650}},
          {'t', {200, 300, 2280, 400}},
          {'f', {1200, 3200, 1280, 3240}}}},
        {"three columns under a title",
         "tabcde",
         {{'e', {1640, 1500, 2280, 3000}},
          {'d', {1640, 500, 2280, 1400}},
          {'c', {920, 500, 1560, 3000}},
          {'b', {200, 1700, 840, 3000}},
          {'a', {200, 500, 840, 1600}},
          {'t', {200, 200, 2280, 400}}}},
        {"a column that goes on below the end of the next",
         "tahbc",
         {{'t', {200, 400, 2280, 480}},
          {'a', {200, 560, 1190, 1500}},
          {'c', {1290, 560, 2280, 1500}},
          {'h', {200, 1550, 600, 1600}},
          {'b', {200, 1650, 1190, 3000}}}},
        {"a few words over a headline across columns",
         "abckhd",
         {{'h', {1000, 1600, 2280, 1700}},
          {'k', {1000, 1460, 1400, 1560}},
          {'d', {1000, 1750, 2280, 3000}},
          {'a', {200, 300, 920, 3000}},
          {'b', {1000, 300, 1600, 1200}},
          {'c', {1680, 300, 2280, 1560}}}},
        {"an advertisement under two of three columns",
         "abcx",
         {{'r', {190, 1600, 1570, 1602}, BOX, BOX_TOP},
          {'r', {190, 3000, 1570, 3002}, BOX, BOX_BOTTOM},
          {'a', {200, 300, 840, 1500}},
          {'b', {920, 300, 1560, 1500}},
          {'x', {210, 1620, 1550, 2980}, TEXT, BOX_TOP},
          {'c', {1640, 300, 2280, 3000}}}},
        {"pictures and captions follow the text",
         "abgcp",
         {{'g', {200, 300, 1190, 900}, PICTURE},
          {'c', {200, 920, 1190, 980}, CAPTION},
          {'a', {200, 1100, 1190, 3000}},
          {'b', {1290, 300, 2280, 2000}},
          {'p', {1290, 2100, 2280, 3000}, PICTURE}}},
        {"rules, boxes and specks are no text",
         "ab",
         {{'v', {1230, 300, 1240, 3000}, RULE, VERTICAL_RULE},
          {'r', {200, 290, 1190, 292}, BOX, BOX_TOP},
          {'s', {500, 3100, 540, 3109}},
          {'a', {200, 300, 1190, 3000}},
          {'b', {1290, 300, 2280, 3000}}}},
    };
    for (const Case &k : cases) {
        // All cases share the same two checks, so without this a failure would not tell which page
        // it was.
        CAPTURE(k.what);
        CHECK(order_of(k.page, OrderZones) == k.order);
        CHECK(order_of(k.page, OrderInColumns) == k.order);
    }
}

// Goes through OrderWithFrames alone. Many of these pages come in pairs that look alike and must
// be read differently, so a change that mends one case should be tried against the whole list.
TEST_CASE("columns end at rules and headlines, and what interrupts them is read apart")
{
    struct Case {
        const char *what, *order;
        std::vector<Placed> page;
    };
    // Two pairs show how fine the differences are. The four courses have 50 pixels of white inside
    // a group and 300 between the groups, and the upper two are read before the lower two; the
    // lists with an even 200 between their entries are read down each column. Columns that end at
    // 1756 above notices at 1856 are read across, but the article with sections that end at 2392
    // and go on at 2468 is read down.
    const Case cases[] = {
        {"a column beside two that end on an advertisement",
         "tabcx",
         {{'t', {200, 200, 1000, 280}},
          {'a', {200, 300, 840, 3000}},
          {'b', {920, 300, 1560, 1500}},
          {'c', {1640, 300, 2280, 1500}},
          {'x', {920, 1600, 2280, 3000}, TEXT, BOX_TOP}}},
        {"a notice in a frame above the last two of three columns",
         "tabcx",
         {{'t', {200, 200, 2280, 280}},
          {'a', {200, 300, 840, 3000}},
          {'x', {920, 300, 2280, 900}, TEXT, BOX_TOP},
          {'b', {920, 960, 1560, 3000}},
          {'c', {1640, 960, 2280, 3000}}}},
        {"a firm and the word Invoice in one line, above two addresses",
         "niab",
         {{'n', {200, 200, 900, 290}},
          {'i', {1500, 190, 2280, 300}},
          {'a', {200, 380, 1100, 700}},
          {'b', {1300, 380, 2280, 700}}}},
        {"two stories under another one",
         "abcdefgh",
         {{'a', {200, 300, 840, 1500}},
          {'b', {920, 300, 1560, 1500}},
          {'c', {1640, 300, 2280, 1500}},
          {'v', {200, 1550, 2280, 1554}, RULE, HORIZONTAL_RULE},
          {'d', {200, 1600, 900, 1680}},
          {'e', {200, 1700, 680, 3000}},
          {'f', {740, 1700, 1200, 3000}},
          {'g', {1240, 1600, 1900, 1680}},
          {'h', {1240, 1700, 2280, 3000}}}},
        {"a quotation between two columns that run around it",
         "abcdq",
         {{'a', {200, 300, 1190, 1500}},
          {'b', {200, 1500, 900, 1800}},
          {'c', {1290, 300, 2280, 1500}},
          {'d', {1580, 1500, 2280, 1800}},
          {'q', {960, 1540, 1520, 1760}}}},
        {"four tables with titles under two columns, and the columns below them",
         "abtvwuxyzc",
         {{'a', {200, 300, 1190, 1400}},
          {'b', {1290, 300, 2280, 1400}},
          {'t', {200, 1500, 400, 1540}},
          {'v', {200, 1560, 640, 2100}, TABLE},
          {'w', {750, 1560, 1190, 2100}, TABLE},
          {'u', {1290, 1500, 1500, 1540}},
          {'x', {1290, 1560, 1730, 2100}, TABLE},
          {'y', {1840, 1560, 2280, 2100}, TABLE},
          {'z', {200, 2200, 1190, 3000}},
          {'c', {1290, 2200, 2280, 3000}}}},
        {"two lists of a slide, with headings that are shorter than their first points",
         "habcdwxyz",
         {{'h', {900, 100, 1600, 200}},
          {'a', {200, 400, 380, 440}},
          {'b', {200, 480, 900, 560}},
          {'c', {200, 600, 1000, 640}},
          {'d', {200, 680, 800, 720}},
          {'w', {1400, 400, 1900, 520}},
          {'x', {1400, 560, 2100, 600}},
          {'y', {1400, 640, 2100, 680}},
          {'z', {1400, 720, 2000, 760}}}},
        {"the date of a letter beside the address",
         "sdaltf",
         {{'s', {200, 200, 800, 280}},
          {'d', {1800, 400, 2280, 440}},
          {'a', {200, 500, 900, 800}},
          {'l', {200, 1000, 2280, 2600}},
          {'t', {200, 2700, 700, 2900}},
          {'f', {1200, 3300, 1280, 3340}}}},
        {"dust beside a short text that stands right of two columns",
         "abcdes",
         {{'a', {222, 474, 852, 1926}},
          {'b', {222, 1956, 852, 3300}},
          {'c', {946, 474, 1572, 2250}},
          {'d', {946, 2280, 1572, 3300}},
          {'e', {1716, 522, 2232, 1260}},
          {'s', {1668, 1272, 1704, 1320}}}},
        {"the shadow of a fold in a corner, above the end of a column",
         "abcds",
         {{'a', {140, 2121, 656, 3284}},
          {'b', {697, 2121, 1217, 3208}},
          {'c', {1260, 2120, 1777, 3368}},
          {'d', {1822, 2121, 2340, 3288}},
          {'s', {0, 3340, 184, 3508}}}},
        {"a large name and an address beside it at the head of the page",
         "nat",
         {{'n', {236, 228, 768, 296}}, {'a', {1804, 216, 2240, 360}}, {'t', {234, 502, 2069, 1797}}}},
        {"a letterhead on the right above the address",
         "hait",
         {{'a', {236, 540, 608, 684}},
          {'h', {1720, 156, 2244, 356}},
          {'i', {236, 952, 616, 1024}},
          {'t', {236, 1033, 2246, 1187}}}},
        {"two courses above two others, far apart",
         "abcdefgh",
         {{'a', {200, 500, 1000, 700}},
          {'b', {200, 750, 1000, 900}},
          {'c', {1100, 500, 1900, 700}},
          {'d', {1100, 750, 1900, 900}},
          {'e', {200, 1200, 1000, 1400}},
          {'f', {200, 1450, 1000, 1600}},
          {'g', {1100, 1200, 1900, 1400}},
          {'h', {1100, 1450, 1900, 1600}}}},
        {"a title in the middle that reaches over the second list only",
         "tabhc",
         {{'a', {248, 1920, 912, 2036}},
          {'b', {248, 2100, 636, 2212}},
          {'t', {872, 264, 1616, 360}},
          {'h', {1296, 632, 1472, 720}},
          {'c', {1291, 739, 2243, 2209}, TABLE}}},
        {"two cards above two others, each with a heading",
         "abcdefgh",
         {{'a', {200, 200, 600, 240}},
          {'b', {200, 270, 900, 520}},
          {'c', {1000, 200, 1300, 240}},
          {'d', {1000, 270, 1700, 520}},
          {'e', {200, 600, 500, 640}},
          {'f', {200, 670, 900, 920}},
          {'g', {1000, 600, 1400, 640}},
          {'h', {1000, 670, 1700, 920}}}},
        {"two lists whose entries stand far apart",
         "abcdef",
         {{'a', {200, 500, 1000, 600}},
          {'b', {200, 800, 1000, 900}},
          {'c', {200, 1100, 1000, 1200}},
          {'d', {1100, 500, 1900, 600}},
          {'e', {1100, 800, 1900, 900}},
          {'f', {1100, 1100, 1900, 1200}}}},
        {"two columns of verses with white at one height by chance",
         "abcd",
         {{'a', {150, 500, 1170, 1000}},
          {'b', {150, 1200, 1170, 1700}},
          {'c', {1260, 500, 2260, 960}},
          {'d', {1260, 1170, 2260, 1700}}}},
        {"two columns that end level above two notices",
         "abcd",
         {{'a', {212, 356, 1199, 1756}},
          {'c', {212, 1856, 1199, 2060}},
          {'b', {1281, 356, 2268, 1756}},
          {'d', {1281, 1856, 2244, 2048}}}},
        {"two columns of an article whose next sections begin at one height",
         "abcd",
         {{'a', {248, 892, 1248, 2392}},
          {'b', {244, 2468, 1248, 3016}},
          {'c', {1301, 896, 2304, 2388}},
          {'d', {1301, 2464, 2300, 3100}}}},
        {"headings of single columns, beside which a figure or another heading happens to begin level with their texts",
         "abcdefgh",
         {{'a', {236, 704, 1215, 1540}},
          {'b', {236, 1672, 1213, 2640}},
          {'c', {236, 2684, 344, 2719}},
          {'d', {236, 2757, 1215, 2975}},
          {'e', {1269, 1092, 2248, 1584}},
          {'f', {1456, 1644, 1704, 1668}},
          {'g', {1417, 1680, 2045, 2564}},
          {'h', {1269, 2744, 1684, 2784}}}},
        {"short headlines over two columns, with as much white above them as below",
         "hacidf",
         {{'h', {360, 644, 496, 676}},
          {'a', {300, 744, 1224, 1184}},
          {'c', {1325, 744, 2252, 1176}},
          {'i', {364, 1244, 452, 1276}},
          {'d', {300, 1340, 1224, 1780}},
          {'f', {1325, 1340, 2252, 1772}}}},
        {"labels of two lines, each beside its text, and headings between them",
         "abcdefghijk",
         {{'a', {200, 400, 500, 440}},
          {'b', {200, 500, 600, 600}},
          {'c', {700, 500, 2200, 600}},
          {'d', {200, 650, 500, 690}},
          {'e', {200, 750, 600, 850}},
          {'f', {700, 750, 2200, 850}},
          {'g', {200, 900, 500, 940}},
          {'h', {200, 1000, 600, 1100}},
          {'i', {700, 1000, 2200, 1100}},
          {'j', {200, 1150, 600, 1250}},
          {'k', {700, 1150, 2200, 1250}}}},
        {"three cards in columns of their own above two notices",
         "abcdefg",
         {{'a', {200, 500, 750, 700}},
          {'b', {200, 720, 500, 900}},
          {'c', {900, 500, 1450, 800}},
          {'d', {1600, 500, 2150, 700}},
          {'e', {1600, 720, 2000, 900}},
          {'f', {200, 1100, 1120, 1300}},
          {'g', {1250, 1100, 2200, 1300}}}},
        {"a sum on the right above the notes on the left",
         "asnm",
         {{'a', {200, 500, 2200, 900}},
          {'s', {1600, 940, 2200, 1160}},
          {'n', {200, 1270, 900, 1600}},
          {'m', {1300, 1270, 2100, 1600}}}},
        {"sums on the right above a note, and the sender's addresses at the foot of the page",
         "snab",
         {{'s', {1426, 1873, 2296, 2176}, TABLE},
          {'n', {192, 2252, 1444, 2308}},
          {'a', {188, 3176, 652, 3404}},
          {'b', {1664, 3172, 2036, 3332}}}},
        {"titles in the middle, and no text beside them",
         "rabcdl",
         {{'l', {240, 1020, 964, 1256}},
          {'a', {244, 284, 860, 336}},
          {'r', {1112, 240, 1448, 280}},
          {'b', {1036, 612, 1520, 672}},
          {'c', {984, 764, 1572, 828}},
          {'d', {972, 920, 1584, 980}}}},
        {"headings of three columns at the head of the page",
         "abcdef",
         {{'a', {200, 200, 500, 250}},
          {'b', {200, 290, 840, 900}},
          {'c', {920, 200, 1200, 250}},
          {'d', {920, 290, 1560, 1200}},
          {'e', {1640, 200, 1900, 250}},
          {'f', {1640, 290, 2280, 800}}}},
        {"an article in three columns above the headline of the next, words of a drawing between them",
         "abqchdef",
         {{'a', {184, 1392, 864, 2100}},
          {'b', {908, 1392, 1580, 2100}},
          {'q', {1476, 1604, 1784, 1720}},
          {'c', {1770, 1392, 2304, 1764}},
          {'h', {180, 2232, 996, 2312}},
          {'d', {180, 2384, 864, 3000}},
          {'e', {905, 2384, 1574, 3000}},
          {'f', {1625, 2384, 2297, 3000}}}},
        {"a short headline over four columns that begin level, below an article that ends so",
         "abcdhefgi",
         {{'a', {200, 300, 680, 1500}},
          {'b', {740, 300, 1220, 1500}},
          {'c', {1280, 300, 1760, 1500}},
          {'d', {1820, 300, 2300, 1490}},
          {'h', {200, 1560, 700, 1630}},
          {'e', {200, 1670, 680, 3000}},
          {'f', {740, 1670, 1220, 3000}},
          {'g', {1280, 1680, 1760, 3000}},
          {'i', {1820, 1670, 2300, 3000}}}},
        {"a headline over two of three columns, the last of which begins with a heading",
         "abchdegf",
         {{'a', {176, 486, 822, 1644}},
          {'b', {912, 484, 1560, 1652}},
          {'c', {1649, 484, 2296, 1576}},
          {'h', {176, 1716, 1196, 1765}},
          {'d', {176, 1793, 821, 2760}},
          {'e', {913, 1792, 1562, 2680}},
          {'g', {1651, 1824, 2040, 1866}},
          {'f', {1649, 1888, 2284, 2652}}}},
        {"a headline over two columns, beside which a third has ended with the article above",
         "abchde",
         {{'a', {164, 453, 808, 1464}},
          {'b', {847, 456, 1496, 1424}},
          {'c', {1512, 472, 2168, 1356}},
          {'h', {164, 1508, 1092, 1554}},
          {'d', {164, 1577, 808, 3100}},
          {'e', {847, 1576, 1484, 3112}}}},
        {"a heading in the first column of a poster, level with a text in the second",
         "tahbcde",
         {{'t', {658, 161, 1812, 293}},
          {'a', {164, 349, 1178, 947}},
          {'h', {164, 1041, 534, 1098}},
          {'b', {158, 1122, 1178, 1575}},
          {'c', {158, 1616, 1178, 1836}},
          {'d', {1286, 349, 2295, 1001}},
          {'e', {1286, 1100, 2306, 1871}}}},
        {"a headline below a ruling line, and another article beside it",
         "abghcde",
         {{'a', {140, 1500, 838, 2280}},
          {'b', {892, 1500, 1588, 2272}},
          {'g', {1642, 1500, 2340, 2076}},
          {'r', {140, 2300, 2340, 2304}, RULE, HORIZONTAL_RULE},
          {'h', {144, 2324, 1212, 2392}},
          {'c', {144, 2476, 658, 3340}},
          {'d', {706, 2476, 1220, 3340}},
          {'e', {1264, 2324, 2032, 2916}}}},
        {"an advertisement below two columns, whose frame begins with a ruling line",
         "abcx",
         {{'a', {200, 300, 900, 1500}},
          {'b', {950, 300, 1650, 1500}},
          {'c', {1700, 300, 2400, 3000}},
          {'r', {200, 1540, 1650, 1544}, RULE, HORIZONTAL_RULE},
          {'x', {200, 1540, 1650, 3000}, TEXT, BOX_TOP}}},
        {"titles of ruled tables side by side",
         "abcdefgh",
         {{'a', {264, 276, 1512, 316}},
          {'b', {337, 404, 596, 438}},
          {'c', {333, 461, 667, 911}, TABLE},
          {'d', {922, 406, 1018, 432}},
          {'e', {919, 461, 1386, 1094}, TABLE},
          {'f', {1528, 407, 1789, 434}},
          {'g', {1527, 462, 2040, 825}, TABLE},
          {'h', {260, 1104, 2188, 1224}}}},
        {"a name over a form, and a date that hangs a little higher",
         "abc",
         {{'b', {2000, 294, 2280, 334}}, {'a', {200, 300, 520, 340}}, {'c', {200, 420, 2280, 600}}}},
        {"a note below the first of two tables",
         "tabn",
         {{'t', {200, 200, 900, 260}},
          {'a', {200, 300, 1100, 900}, TABLE},
          {'b', {1300, 294, 2200, 896}, TABLE},
          {'n', {200, 930, 1000, 970}}}},
        {"headings nearer to their lists than to the title",
         "tabcd",
         {{'t', {700, 200, 1800, 300}},
          {'a', {300, 500, 700, 600}},
          {'b', {300, 720, 1100, 1400}},
          {'c', {1400, 500, 1800, 600}},
          {'d', {1400, 720, 2200, 1400}}}},
    };
    // The ruling lines 'r' and 'v' are part of the input but of none of the expected strings: they
    // may steer the order, yet must not come out as blocks.
    for (const Case &k : cases) {
        CAPTURE(k.what);
        CHECK(order_of(k.page, OrderWithFrames) == k.order);
    }
}

// Both sheets are wider than high, and their blocks are listed in the expected order already, so
// the test is that nothing is moved. Going by height alone would move them: on the first sheet 'd'
// begins at 156, above 'a' at 268.
TEST_CASE("panels of a folded sheet are read one after the other, wherever their texts stand")
{
    std::vector<Block> blocks = as_blocks({{'a', {96, 268, 320, 316}},
                                           {'b', {96, 360, 1064, 504}},
                                           {'c', {96, 900, 1012, 1100}},
                                           {'d', {1336, 156, 1704, 216}},
                                           {'e', {1336, 248, 1960, 364}},
                                           {'f', {1332, 992, 2264, 1220}}});
    // Called directly because order_of knows one page size only. The two panels lie on either side
    // of the middle at 1240: the left texts end by 1064 and the right ones begin at 1332.
    OrderInColumns(blocks, {2480, 1754, 42, 53});
    CHECK(names_of(blocks) == "abcdef");

    // The picture on the cover begins level with the last paragraph of the panel before it, which has no headline for that.
    blocks = as_blocks({{'a', {104, 684, 1062, 918}},
                        {'b', {104, 962, 966, 1145}},
                        {'c', {1276, 1040, 2200, 1280}},
                        {'d', {1276, 1324, 2232, 1472}},
                        {'e', {1276, 1516, 2176, 1608}},
                        {'f', {2580, 470, 3280, 550}},
                        {'g', {2580, 725, 3275, 785}},
                        {'p', {2776, 1512, 3108, 1896}, PICTURE}});
    // Three panels on a sheet 3508 wide: the texts span 104 to 1062, 1276 to 2232 and 2580 to
    // 3280. The picture begins at 1512 and paragraph 'e' at 1516, and this near match must not
    // join the two panels into one row.
    OrderInColumns(blocks, {3508, 2481, 60, 75});
    CHECK(names_of(blocks) == "abcdefgp");
}

TEST_CASE("no text is read before the one above it in its column")
{
    // The strip at the foot waits for the upright credit on the right, which waits for the column before it.
    const std::string order = order_of({{'a', {174, 440, 1220, 3050}},
                                        {'b', {1272, 400, 2274, 2170}},
                                        {'c', {1272, 2180, 2274, 3048}},
                                        {'u', {2364, 2472, 2394, 3048}},
                                        {'s', {174, 3066, 1068, 3216}}},
                                       OrderInColumns);
    // Needed before the comparisons below: find returns npos, the largest value, for a letter that
    // is missing, so a lost 'b' or 'c' could pass for one that comes late.
    CHECK(order.size() == 5);
    // Only the order of 'a', 'b' and 'c' is laid down. Where the credit 'u' and the strip 's' end
    // up is left open, as long as both are still there.
    CHECK(order.find('a') < order.find('b'));
    CHECK(order.find('b') < order.find('c'));
    // The second of three days' lists comes before the title, which waits for it; but its first entry stands below the title.
    CHECK(order_of({{'t', {740, 212, 2076, 312}},
                    {'a', {200, 452, 956, 544}},
                    {'b', {200, 600, 732, 700}},
                    {'c', {196, 740, 752, 840}},
                    {'d', {1846, 368, 2588, 556}},
                    {'e', {1846, 1260, 2356, 1360}}},
                   OrderInColumns) == "tabcde");
}

TEST_CASE(
    "cards begin level though those above them end at different heights; columns go on where they can, and side bars")
{
    // The upper blocks end at 360 on the left and 440 on the right, and 'd' begins at 500. With
    // below at 500 the lower two begin level and are read as a second row, "acbd". With 400 the
    // left one follows its column after 40 pixels and is level with nothing, so the columns are
    // read down. A side bar is read down even if the lower blocks are level.
    const struct {
        // Top edge of 'b', the lower block on the left; its bottom stays at 800.
        int below;
        bool sideBar;
        const char *order;
    } cases[] = {{500, false, "acbd"}, {400, false, "abcd"}, {500, true, "abcd"}};
    for (const auto &k : cases) {
        // The white lies between the left blocks, which end at 800, and the right ones, which
        // begin at 1200. The page receives the address of this vector, so it has to live until the
        // ordering call is over.
        const std::vector<Alley> alleys = {{{900, 200, 1200, 800}, 40, k.sideBar}};
        std::vector<Block> blocks = as_blocks({{'a', {200, 200, 800, 360}},
                                               {'b', {200, k.below, 800, 800}},
                                               {'c', {1200, 200, 1800, 440}},
                                               {'d', {1200, 500, 1800, 800}}});
        OrderInColumns(blocks, {2480, 3508, 60, 75, &alleys});
        CHECK(names_of(blocks) == k.order);
    }
}

TEST_CASE(
    "articles begin level below others that end at different heights, though one gutter goes on and another does not")
{
    // The first gutter runs from 645 to 2950, past the place where the lower articles begin. The
    // second ends at 2110, and its continuation begins at 2120, about 48 pixels further right. So
    // the break at 2120 shows in one gutter and not in the other.
    const std::vector<Alley> alleys = {
        {{906, 645, 928, 2950}, 40}, {{1623, 350, 1670, 2110}, 40}, {{1671, 2120, 1716, 2950}, 40}};
    // The upper columns end at 1996, 2040 and 1720, while the lower three all begin at 2120.
    // Following the long gutter down would read 'e' straight after 'b'; the expected order
    // finishes 'c' and 'd' first.
    std::vector<Block> blocks = as_blocks({{'a', {188, 360, 1456, 592}}, // headline of two columns
                                           {'b', {188, 644, 885, 1996}},
                                           {'c', {928, 644, 1623, 2040}},
                                           {'d', {1670, 332, 2388, 1720}},
                                           {'e', {188, 2120, 906, 2872}},
                                           {'f', {952, 2120, 1671, 2952}},
                                           {'g', {1716, 2120, 2436, 2884}}});
    OrderInColumns(blocks, {2480, 3508, 60, 75, &alleys});
    CHECK(names_of(blocks) == "abcdefg");
}

TEST_CASE("the last line of a column is no title of what follows the columns")
{
    // The white ends at 1047, and both columns end at 1048 with a last line: 'c', which is short
    // and begins at 1000, and 'f', which begins at 932.
    const std::vector<Alley> alleys = {{{862, 261, 1243, 1047}, 34}};
    std::vector<Block> blocks = as_blocks({{'a', {196, 392, 804, 572}},
                                           {'b', {196, 660, 862, 904}},
                                           {'c', {200, 1000, 528, 1048}},
                                           {'d', {1243, 392, 1844, 508}},
                                           {'e', {1243, 592, 1844, 836}},
                                           {'f', {1243, 932, 1680, 1048}}});
    OrderInColumns(blocks, {2480, 3508, 60, 75, &alleys});
    // 'c' has to stay with the left column and come before 'd'. Taken for a title below the
    // columns, it would be read after the right one.
    CHECK(names_of(blocks) == "abcdef");
}

TEST_CASE("titles side by side head their columns, a line along the head of the page does not")
{
    const std::vector<Alley> alleys = {{{862, 264, 1243, 1047}, 34}};
    // The two rounds differ only in where 'd' ends. At 1748 it stops 96 pixels short of 'e' and
    // 'f' and is the heading of their column, so it waits for the left column. At 1844 it is flush
    // with them, and 'a' and 'd' are read first as one line along the head of the page. The first
    // pair names the type for the list, so the second can be written with bare braces.
    for (const auto &[right, order] : {std::pair{1748, "abcdef"}, {1844, "adbcef"}}) {
        std::vector<Block> blocks = as_blocks({{'a', {196, 264, 420, 310}},
                                               {'b', {196, 399, 804, 569}},
                                               {'c', {196, 660, 862, 904}},
                                               {'d', {1243, 264, right, 310}},
                                               {'e', {1243, 399, 1844, 508}},
                                               {'f', {1243, 592, 1844, 904}}});
        OrderInColumns(blocks, {2480, 3508, 60, 75, &alleys});
        CHECK(names_of(blocks) == order);
    }
}

TEST_CASE("a column goes on after a blank line and beside a picture, but not behind the end of both columns")
{
    // The white between the columns ends at 800 together with 'c', so each variant of 'b' begins
    // below it. Whether 'b' still belongs to the left column has to be found out from what lies
    // between and beside the two.
    const std::vector<Alley> alleys = {{{1030, 416, 1108, 800}, 30}};
    // The left column ends at 788. In the first two cases the picture is far away and the gap
    // alone decides: with 'b' at 848 it is 60 pixels and the column goes on, with 948 it is 160
    // and 'c' is read first.
    const struct {
        const char *order;
        // The third and fifth cases have the same narrow 'b', 344 pixels wide. With the picture
        // right beside it, from 680 to 1400, it counts as the rest of the column; without it, 'b'
        // comes after 'c'. In the fourth case the picture from 792 to 1060 fills the gap above
        // 'b', so a distance of 312 pixels does not end the column.
        RECT below, picture;
    } cases[] = {
        {"abcp", {296, 848, 1024, 944}, {1500, 3000, 1836, 3200}},
        {"acbp", {296, 948, 1024, 1044}, {1500, 3000, 1836, 3200}},
        {"abcp", {296, 830, 640, 1500}, {680, 840, 1400, 1300}},
        {"abcp", {296, 1100, 1024, 1500}, {296, 792, 1024, 1060}},
        {"acbp", {296, 830, 640, 1500}, {1500, 3000, 1836, 3200}}, // short lines of another text
    };
    for (const auto &k : cases) {
        std::vector<Block> blocks = as_blocks(
            {{'a', {300, 416, 1030, 788}}, {'b', k.below}, {'c', {1108, 416, 1836, 800}}, {'p', k.picture, PICTURE}});
        OrderInColumns(blocks, {2480, 3508, 60, 75, &alleys});
        CHECK(names_of(blocks) == k.order);
    }
}

TEST_CASE(
    "columns go on past a heading, where the white between them begins or ends beside one of them alone, and end level")
{
    // Each page is listed in its expected order, left column first, so no expected string is
    // needed here; the check below makes one from the number of blocks.
    const struct {
        // Covers just part of the height of the columns. In the first case it begins at 1492 with
        // the heading 'b', though the right column has been running since 548. In the second it
        // ends at 2159, while the left column goes on to 2888; that end must be read before 'e' at
        // the head of the right column.
        RECT alley;
        std::vector<Placed> page;
    } cases[] = {
        {{1217, 1492, 1259, 3004}, // a chapter begins in the left column
         {{'a', {432, 848, 936, 1276}},
          {'b', {428, 1492, 596, 1552}},
          {'c', {428, 1992, 1217, 3004}},
          {'d', {1256, 548, 2048, 1252}},
          {'e', {1260, 1380, 1960, 1432}},
          {'f', {1259, 1508, 2048, 3004}}}},
        {{1220, 420, 1262, 2159}, // the right column ends early
         {{'a', {373, 420, 1220, 1073}},
          {'b', {374, 1272, 1017, 2159}},
          {'c', {372, 2280, 636, 2340}},
          {'d', {372, 2400, 1220, 2888}},
          {'e', {1262, 420, 2107, 755}},
          {'f', {1262, 846, 2107, 1847}}}},
        {{1570, 247, 1624, 3106}, // an article ends above a headline; the next one has a quotation
         {{'a', {180, 247, 848, 1101}},
          {'b', {897, 247, 1570, 1101}},
          {'c', {1624, 247, 2290, 1101}},
          {'d', {180, 1203, 1516, 1297}},
          {'e', {180, 1377, 848, 2086}},
          {'f', {897, 1377, 1570, 2086}},
          {'g', {1756, 1530, 2200, 1871}}}},
        {{1206, 640, 1276, 3050}, // the headings stand in their columns, one beside the white above the other
         {{'a', {236, 640, 1214, 2640}},
          {'b', {236, 2684, 344, 2719}},
          {'c', {236, 2753, 1214, 3050}},
          {'d', {1268, 1090, 2246, 2632}},
          {'e', {1268, 2744, 1684, 2780}},
          {'f', {1268, 2818, 2246, 3050}}}},
    };
    for (const auto &k : cases) {
        const std::vector<Alley> alleys = {{k.alley, 30}};
        std::vector<Block> blocks = as_blocks(k.page);
        OrderInColumns(blocks, {2480, 3508, 60, 75, &alleys});
        // Takes as many letters from the front as the page has blocks: six give "abcdef", seven
        // the whole literal. The constructor copies by count and does not stop at the end of the
        // literal, so a page with more than seven blocks needs a longer one.
        CHECK(names_of(blocks) == std::string("abcdefg", k.page.size()));
    }
}

TEST_CASE("words above a headline of two lines are read once")
{
    // Comparing the whole string catches a letter that comes twice as well as one that is lost.
    // The short words 'a' end 20 pixels above the first line of the headline, whose two lines are
    // 10 apart, while the text follows only after 160.
    CHECK(order_of({{'a', {200, 200, 700, 240}},
                    {'b', {200, 260, 1900, 290}},
                    {'c', {200, 300, 1900, 340}},
                    {'d', {200, 500, 2200, 2000}}},
                   OrderInColumns) == "abcd");
}

TEST_CASE("two lists with an alley between them are read one after the other, each number before its title")
{
    // The white begins at 1331, one pixel above the first row, and ends at 2900, within the last
    // row, which reaches from 2844 to 2933.
    const std::vector<Alley> alleys = {{{1051, 1331, 1288, 2900}, 30}};
    std::vector<Placed> page;
    // Five rows use up the names: numbers and titles on the left take 'a' to 'j', the right list
    // 'v' to 'z'. A sixth row would run past 'z'. The blocks go in row by row as a, b, v, c, d, w,
    // so the right list has to be moved behind the left one.
    for (int row = 0; row < 5; ++row) {
        const int top = 1332 + 378 * row;
        // The number begins 4 pixels lower than its title. Sorting by the top edge alone would put
        // the title first.
        page.push_back({char('a' + 2 * row), {164, top + 4, 236, top + 56}});
        // Each title is 60 pixels shorter than the one above it: the first touches the alley at
        // 1051, the last ends at 811. The left list thus has a ragged right edge and still has to
        // be taken for one column.
        page.push_back({char('b' + 2 * row), {390, top, 1051 - 60 * row, top + 88}});
        page.push_back({char('v' + row), {1289, top, 2057 - 80 * row, top + 89}});
    }
    std::vector<Block> blocks = as_blocks(page);
    OrderInColumns(blocks, {2480, 3508, 60, 75, &alleys});
    CHECK(names_of(blocks) == "abcdefghijvwxyz");
}

TEST_CASE("a page number of 9 pixels is text at 100 dpi, a speck at 300")
{
    // The second value is the number of blocks that must remain. Both rounds use the same two
    // blocks, so the page alone decides whether 'n', 9 pixels high, is kept.
    for (const auto &[page, text] : {std::pair(OrderPage{827, 1169, 40, 50}, 2), std::pair(Page, 1)}) {
        std::vector<Block> blocks = as_blocks({{'a', {70, 100, 750, 800}}, {'n', {400, 1000, 420, 1009}}});
        // Removes specks from the vector itself, so its size afterwards tells what was taken for
        // text.
        OrderZones(blocks, page);
        CHECK(int(blocks.size()) == text);
    }
}

// Calls OrderZones directly, because order_of demands unchanged rectangles and would reject a
// merged block.
TEST_CASE("a heading in pieces over three columns becomes one block")
{
    std::vector<Block> blocks = as_blocks({{'a', {200, 600, 840, 3000}},
                                           {'b', {920, 600, 1560, 3000}},
                                           {'c', {1640, 600, 2280, 3000}},
                                           {'1', {200, 300, 700, 380}},
                                           {'2', {920, 305, 1400, 385}},
                                           {'3', {1640, 300, 2000, 380}}});
    OrderZones(blocks, Page);
    // Three columns and one heading. It stops the test here if the number is wrong, as the next
    // line relies on a first block.
    REQUIRE(blocks.size() == 4);
    // The merged block is the union of the pieces: left and top from '1', the right edge 2000 from
    // '3', and the bottom 385 from '2', which hangs 5 pixels lower than the others. It also has to
    // come first.
    CHECK(SameRect(blocks[0].rect, {200, 300, 2000, 385}));
}

// The columns are the same in both rounds, with white from 1280 to 1700 between their halves; only
// what stands in that white changes.
TEST_CASE("columns are read to their ends behind a box that stands across them, not behind a headline")
{
    struct Case {
        const char *what, *order;
        // The box spans 800 to 1680 and so covers a part of each column; the headline spans both
        // from 200 to 2280.
        RECT across;
        // Passed on when 'x' is drawn, so that the headline differs from the columns in its
        // lettering and not just in its rectangle. The column texts are drawn with 1.
        int size;
    };
    for (const Case &example :
         {Case{"a box", "acbxd", {800, 1300, 1680, 1680}, 1}, {"a headline", "abxcd", {200, 1400, 2280, 1500}, 3}}) {
        CAPTURE(example.what);
        const std::vector<Placed> texts = {{'a', {200, 300, 1180, 1280}},
                                           {'b', {1300, 300, 2280, 1280}},
                                           {'x', example.across},
                                           {'c', {200, 1700, 1180, 3000}},
                                           {'d', {1300, 1700, 2280, 3000}}};
        // The texts have to be on the page before the context is made from it and FindPhrases
        // runs. The blocks are then entered by hand, with the same rectangles as the drawn texts.
        DrawnPage page(2480, 3508);
        for (const Placed &text : texts)
            page.text(text.rect, text.name == 'x' ? example.size : 1);
        PageContext c(page);
        FindPhrases(c);
        std::vector<Block> blocks = as_blocks(texts);
        for (Block &b : blocks) {
            // Read before the count goes up in the next line, so the numbers run from 1 to 5 in
            // the order a, b, x, c, d. For the headline this is already right and must be left
            // alone; for the box 'c' has to move up before 'b'.
            b.seq = c.blockCount + 1;
            c.blocks[c.blockCount++] = b;
        }
        ReadOnInColumns(c);
        // Copies just the first blockCount entries, as the store may be larger than the page
        // needs. The names are taken by position, so the blocks have to be moved and not only
        // renumbered.
        CHECK(names_of({c.blocks.begin(), c.blocks.begin() + c.blockCount}) == example.order);
    }
}

// Names go row by row, left before right, so "abcd" means that the cards are read across and
// "acbd" that the columns are read down.
TEST_CASE("cards of a catalogue are read row by row, columns that have pictures or white at one height are not")
{
    // What sets the cards apart: a picture over each text, ruling lines around it, or nothing but
    // the distance between the rows.
    enum Kind { PICTURES, FRAMES, WHITE };
    struct Case {
        const char *what, *order;
        Kind kind;
        int height;   // from one row to the next
        int rightTop; // of the lower card on the right, against the one on the left
        int rows;
    };
    // White at one height counts as rows of cards only if it is repeated: with the same distance
    // of 600, three rows are read across and two are read down. Pictures count if they are level;
    // raising the lower right card by 150 is enough to get columns.
    for (const Case &example : {Case{"pictures with texts", "abcd", PICTURES, 1000, 0, 2},
                                {"pictures at other heights", "acbd", PICTURES, 1000, -150, 2},
                                {"frames apart", "abcd", FRAMES, 480, 0, 2},
                                {"frames that touch", "abcd", FRAMES, 432, 0, 2},
                                {"three rows with white between them", "abcdef", WHITE, 600, 0, 3},
                                {"two columns with white at one height", "acbd", WHITE, 600, 0, 2}}) {
        CAPTURE(example.what);
        constexpr int LINES = 380;
        std::vector<Placed> texts;
        for (int row = 0; row < example.rows; ++row) {
            // rightTop takes effect below the first row only. With -150 and a height of 1000, the
            // lower left card begins at 1700 and the lower right one at 1550.
            const int left = 700 + row * example.height, right = left + (row ? example.rightTop : 0);
            // Long and short texts change sides from row to row: 380 and 130 pixels in the first,
            // 130 and 380 in the second. The cards of a row begin level but do not end so.
            texts.push_back({char('a' + 2 * row), {200, left, 1180, left + (row % 2 ? 130 : LINES)}});
            texts.push_back({char('b' + 2 * row), {1300, right, 2280, right + (row % 2 ? LINES : 130)}});
        }
        DrawnPage page(2480, 3508);
        for (const Placed &text : texts)
            page.text(text.rect);
        PageContext c(page);
        FindPhrases(c);
        std::vector<Placed> blocks = texts;
        for (const Placed &text : texts) {
            // The frame is measured from LINES and not from the bottom of the text, so both frames
            // of a row are equally high. A text at 700 gets a frame from 680 to 1100. With rows
            // 480 apart this leaves 60 pixels between frames, with 432 only 12.
            const RECT &r = text.rect, frame = {r.left - 20, r.top - 20, r.right + 20, r.top + LINES + 20};
            // The picture is 500 pixels high and ends 30 above its text. The second row at 1700
            // has its pictures from 1170 on, clear of the first texts, which end by 1080.
            if (example.kind == PICTURES)
                blocks.push_back({'p', {r.left, r.top - 530, r.right, r.top - 30}, PICTURE});
            // The first round adds the upper and left sides, the second the lower and right ones,
            // which makes four lines for each card.
            for (const bool last : {false, true}) {
                const int x = last ? frame.right : frame.left, y = last ? frame.bottom : frame.top;
                if (example.kind != FRAMES)
                    continue;
                // A line without thickness: its two ends, then the starting point once more and
                // the length.
                c.horizontalRules.push_back({frame.left, y, frame.right, y, frame.left, y, Width(frame)});
                c.verticalRules.push_back({x, frame.top, x, frame.bottom, x, frame.top, Height(frame)});
            }
        }
        for (const Block &b : as_blocks(blocks))
            c.blocks[c.blockCount++] = b;
        // All three searches run for every example, so each case also checks that the other two do
        // not spoil the order. They come before PutInReadingOrder, which has nothing but the
        // context to learn from about the cards they found.
        FindFramedCards(c);
        FindCardsWithPictures(c);
        FindCardsInWhite(c);
        PutInReadingOrder(c);
        ReadOnInColumns(c);
        std::string order = names_of({c.blocks.begin(), c.blocks.begin() + c.blockCount});
        // Takes out the pictures, all named 'p', so that the expected strings speak of texts
        // alone. The range ends at 'f', the last name in three rows; a fourth row would be lost
        // here.
        std::erase_if(order, [](char name) { return name < 'a' || name > 'f'; });
        CHECK(order == example.order);
    }
}

// Goes in through the image handle instead of a list of blocks: zones are sorted, grouped or
// dropped, and each letter must afterwards carry the new index of its zone.
TEST_CASE("zones from elsewhere take their letters along")
{
    CImage image;
    image.Create({2480, 3508}, {300, 300}, 1);
    const auto add = [&image](RECT rect, char type) {
        CZone zone;
        zone.rect = rect;
        zone.type = type;
        // Inserting at ZoneCount() appends, so the zones have the indices 0 to 5 in the order of
        // the calls below.
        image.InsertZone(image.ZoneCount(), &zone);
    };
    add({1290, 300, 2280, 3000}, '1');
    add({200, 300, 1190, 1000}, '1');
    add({200, 1000, 1190, 1500}, '1'); // goes on below the one before
    add({200, 1700, 1190, 2500}, 't');
    add({300, 1800, 1190, 2600}, '1'); // over the middle of the table
    add({2280, 300, 2400, 900}, '1');  // touches the first one, but ends higher
    auto *letters = static_cast<LETTER *>(ZovMemAlloc(0, 4 * sizeof(LETTER)));
    // The first point lies in the right column and the last in the left one. The two between them
    // begin at 1230 and 1235 and are 20 wide, so they lie wholly in the gap from 1190 to 1290.
    const POINT places[] = {{1500, 400}, {1230, 400}, {1235, 400}, {300, 400}};
    for (int i = 0; i < 4; ++i) {
        // Sets the whole letter first, so that fields not named below hold no leftovers from the
        // allocation.
        letters[i] = {};
        letters[i].left = uint16_t(places[i].x);
        letters[i].top = uint16_t(places[i].y);
        letters[i].width = letters[i].height = 20;
        letters[i].code = uint16_t('a' + i);
    }
    image.Attach(letters, 4);

    CHECK(DecompRendRayZones(image.Handle()) == 0);
    // One of six zones is gone: the one that began at 300, whose middle at 745, 2200 lies in the
    // table. No entry of lefts below has that value.
    REQUIRE(image.ZoneCount() == 5);
    const char types[] = {'1', '1', 't', '1', '1'};
    // The first two zones share group 0, since one ends at 1000 where the other begins. The zone
    // at 2280 touches its neighbour at the side only and keeps a group of its own. Groups rise but
    // need not be without gaps: no zone has 2.
    const int lefts[] = {200, 200, 200, 1290, 2280}, groups[] = {0, 0, 1, 3, 4};
    for (int i = 0; i < 5; ++i) {
        CHECK(image.Zone(i).type == types[i]);
        CHECK(image.Zone(i).rect.left == lefts[i]);
        CHECK(image.Zone(i).seq == groups[i]);
    }
    int32_t count = 0;
    // Fetched anew, since letters have been removed and the old pointer and count no longer
    // describe the text.
    letters = image.GetText(&count);
    REQUIRE(count == 2); // two lay between the columns
    CHECK(letters[0].code == 'a');
    // The right column was put in first, as zone 0, and is now zone 3; its letter has to follow.
    // The letter of the left column goes from zone 1 to 0 in the same way.
    CHECK(letters[0].zone == 3);
    CHECK(letters[1].zone == 0);
}
