// Documents that look like their pages.
#include <algorithm>
#include <cmath>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <unistd.h>

#include "ATMTXT/drawings/drawings.h"
#include "ATMTXT/missing_ink.h"
#include "ATMTXT/page_writer.h"
#include "ATMTXT/shades.h"
#include "imf.h"
#include "img.h"
#include "imgapi.h"
#include "lines/line_ends.h"
#include "measures/line_breaks.h"
#include "places/page_places.h"
#include "reader/document_reader.h"
#include "rects.h"
#include "rules/rules.h"
#include "stamps_over_print.h"
#include "tables/cell_places.h"
#include "tables/fitted_table.h"
#include "typesetter.h"
#include "writers.h"

namespace {

constexpr int TOP = 480, MARGIN = 480; // twips; 100 pixels

struct Line {
    int zone, x, y;
    const char *text;
};

Document document_of(atm::Page &page, const AtmPage &header = {}, PagePictures *pictures = nullptr)
{
    atm::lay_out_page(page);
    const std::string file = std::filesystem::temp_directory_path() / ("qvkit-places-" + std::to_string(getpid()));
    REQUIRE(atm::append_to_file(file.c_str(), atm::page_records(page, header)) == ZOV_OK);
    Document document;
    for (DocumentReader reader(file.c_str(), Lines::IN_PLACE, pictures); reader.read_page(document);) {}
    std::filesystem::remove(file);
    return document;
}

Document document_of(const std::vector<Line> &lines, const std::vector<RECT> &zones)
{
    Typesetter text;
    for (const Line &line : lines)
        text.line(line.zone, line.x, line.y, line.text);
    std::vector<atm::Zone> all;
    for (const RECT &rect : zones)
        all.push_back(zone(rect, int(all.size())));
    atm::Page page = text.page(all);
    return document_of(page);
}

// Of a scan of the page, on which more is drawn than was read.
template <class Draw>
std::vector<RECT> missing_ink(atm::Page page, Draw draw, int bitsPerPixel = 1)
{
    page.size = {1600, 1500};
    atm::lay_out_page(page);
    HIMG image = nullptr;
    REQUIRE(ImgNew(page.size.cx, page.size.cy, 300, 300, uint16_t(bitsPerPixel), &image) == ZOV_OK);
    CImage &pixels = *CImage::CheckHandle(image);
    draw(pixels);
    std::vector<RECT> found = atm::find_missing_ink(pixels, page);
    ImgFree(image);
    return found;
}

auto blacken(const std::vector<RECT> &strokes)
{
    return [&strokes](CImage &pixels) {
        for (const RECT &stroke : strokes)
            pixels.SetRect(&stroke);
    };
}

std::string rtf_of(const Document &document)
{
    std::string all;
    write_rtf(document, RtfFor::WINDOWS, [&all](std::string_view part, int) { all += part; });
    return all;
}

// "text(space above, indent)", columns between bars.
std::string spell_out(const PlacedColumn &column)
{
    std::string all;
    for (const PlacedPart &part : column.parts) {
        if (part.paragraph)
            all += part.paragraph->text() + "(" + std::to_string(part.space) + "," + std::to_string(part.left) + ") ";
        if (part.block && part.block->rule)
            all += "----(" + std::to_string(part.space) + "," + std::to_string(part.left) + ") ";
        for (const PlacedColumn &next : part.columns)
            all += (&next == &part.columns.front() ? part.flows ? "flow| " : "| " : "") + spell_out(next) + "| ";
    }
    return all;
}

} // namespace

TEST_CASE("what stands side by side on the page does so in the document, and what is below keeps its distance")
{
    const Document document =
        document_of({{0, 100, 100, "Ellen Marsh"},
                     {0, 100, 150, "Lower Barton"},
                     {1, 1500, 100, "2 May 1931"},
                     {2, 100, 800, "Dear Harold,"},
                     {3, 300, 1000, "your parcel came."}},
                    {{100, 100, 340, 180}, {1500, 100, 1700, 130}, {100, 800, 340, 830}, {300, 1000, 640, 1030}});
    const std::string places = spell_out(place_parts(document.pages[0], {MARGIN, TOP, 11000, 15000}).text);
    CHECK(places ==
          "| Ellen Marsh\nLower Barton(0,0) | 2 May 1931(0,0) | Dear Harold,(2820,0) your parcel came.(720,960) ");
}

TEST_CASE("letters whose zone a host has deleted stay in the document")
{
    Typesetter text;
    for (int zone = 0; zone < 4; ++zone)
        text.line(zone, 300, 300 + 100 * zone, "words of zone " + std::to_string(zone));
    atm::Page page = text.page({zone({300, 300, 800, 330}, 0)});
    atm::lay_out_page(page);
    REQUIRE(page.lines.size() == 4);
    CHECK(page.lines.back().lastLetter == page.letterCount - 1);
}

TEST_CASE("a page number that is wider in the document's fonts is not broken")
{
    constexpr int TEXT_END = 7478, NATURAL = 300; // twips; the number's ink takes 278
    const Document document =
        document_of({{0, 100, 100, "The Mark"}, {1, 1500, 100, "128"}}, {{100, 100, 260, 130}, {1500, 100, 1558, 130}});
    const PlacedColumn places = place_parts(document.pages[0], {MARGIN, TOP, TEXT_END, 15000}).text;
    REQUIRE(places.parts.at(0).columns.size() == 2);
    const PlacedColumn &number = places.parts[0].columns[1];
    CHECK(number.right - number.left > NATURAL);
}

TEST_CASE("text that fills columns goes on from one to the next")
{
    std::vector<Line> lines;
    const std::vector<RECT> zones = {{100, 100, 800, 1130}, {1000, 100, 1700, 1130}};
    for (int zone : {0, 1}) {
        for (int y = 100; y <= 1100; y += Typesetter::LINE_STEP)
            lines.push_back({zone, zones[size_t(zone)].left, y, "the tide that takes the summer sand"});
    }
    Document document = document_of(lines, zones);
    PlacedColumn places = place_parts(document.pages[0], {MARGIN, TOP, 11000, 15000}).text;
    REQUIRE(places.parts.size() == 1);
    CHECK(places.parts[0].flows);
    CHECK(places.parts[0].columns.size() == 2);
    CHECK(document.pages[0].blocks[1].paragraphs.empty());

    lines.resize(lines.size() - 12); // beside a shorter text it ends where it ends
    document = document_of(lines, {zones[0], {1000, 100, 1700, 530}});
    places = place_parts(document.pages[0], {MARGIN, TOP, 11000, 15000}).text;
    REQUIRE(places.parts.size() == 1);
    CHECK_FALSE(places.parts[0].flows);
    CHECK(document.pages[0].blocks[1].paragraphs.size() == 1);
}

TEST_CASE("columns that begin far inside the margin, which a footer tells, stay at their place")
{
    for (const int left : {100, 600}) {
        std::vector<Line> lines = {{2, 100, 1400, "Page 4"}};
        for (const int column : {0, 1}) {
            for (int y = 100; y <= 1100; y += Typesetter::LINE_STEP)
                lines.push_back({column, left + 900 * column, y, "the tide that takes the summer sand"});
        }
        const std::vector<RECT> zones = {
            {left, 100, left + 700, 1130}, {left + 900, 100, left + 1600, 1130}, {100, 1400, 220, 1430}};
        const TextPage page = document_of(lines, zones).pages[0];
        CHECK(place_parts(page, {MARGIN, TOP, 11000, 15000}).text.parts.at(0).flows == (left == 100));
    }
}

TEST_CASE("columns that all have a title are texts of their own")
{
    const auto runs_through_columns = [](int titleSize) {
        Typesetter text;
        std::vector<atm::Zone> zones;
        for (const int zone : {0, 1}) {
            const int left = 100 + 900 * zone;
            text.line(2 * zone, left, 100, "High water", titleSize);
            for (int y = 150; y <= 1100; y += Typesetter::LINE_STEP)
                text.line(2 * zone + 1, left, y, "the tide that takes the summer sand");
            zones.push_back(::zone({left, 100, left + 200, 130}, 2 * zone));
            zones.push_back(::zone({left, 150, left + 700, 1130}, 2 * zone + 1));
        }
        atm::Page page = text.page(zones);
        return document_of(page).pages[0].blocks[1].text != 0;
    };
    CHECK(runs_through_columns(10));
    CHECK_FALSE(runs_through_columns(14));
}

TEST_CASE("a paragraph that begins a column stays there where the sheet has room for lines that need more of it")
{
    std::vector<Line> lines;
    for (const int zone : {0, 1})
        for (int y = 100; y <= 1100; y += Typesetter::LINE_STEP)
            lines.push_back({zone, 100 + 900 * zone, y, "the tide that takes the summer sand"});
    Document document = document_of(lines, {{100, 100, 800, 1130}, {1000, 100, 1700, 1130}});
    TextPage &page = document.pages[0];
    page.blocks[1].paragraphs = page.blocks[0].paragraphs;
    const struct {
        bool continues;
        int paperEnd; // twips
        bool begins;
    } cases[] = {{false, 15000, true}, {false, 8000, false}, {true, 15000, false}};
    for (const auto &c : cases) {
        CAPTURE(c.continues);
        CAPTURE(c.paperEnd);
        page.blocks[1].continues = c.continues;
        const PlacedColumn places = place_parts(page, {MARGIN, TOP, 11000, c.paperEnd}).text;
        REQUIRE(places.parts.at(0).columns.size() == 2);
        CHECK(places.parts[0].columns[1].begins == c.begins);
    }
}

TEST_CASE("no letters are higher than their lines")
{
    Typesetter text;
    for (const int y : {100, 132, 164, 196}) // 7.7 points from line to line
        text.line(0, 100, y, "the tide that takes the summer sand", 12);
    atm::Page page = text.page({zone({100, 100, 800, 230}, 0)});
    CHECK(document_of(page).pages[0].blocks[0].paragraphs[0].size() == 7);
}

TEST_CASE("frames with arrows between them are drawn behind their words, and columns beside a panel stay cells")
{
    Typesetter text;
    for (int zone : {0, 1}) {
        for (int y = 1000; y <= 2100; y += Typesetter::LINE_STEP)
            text.line(zone, 100 + 900 * zone, y, "the tide that takes the summer sand");
    }
    text.line(2, 140, 340, "Order");
    text.line(2, 840, 340, "Send");
    atm::Page page =
        text.page({zone({100, 1000, 800, 2130}, 0), zone({1000, 1000, 1700, 2130}, 1), zone({140, 340, 920, 370}, 2)});
    for (const int x : {100, 800}) {
        const RECT frame{x, 300, x + 300, 410};
        page.rules.insert(page.rules.end(), {{frame.left, frame.top, frame.right, frame.top + 4},
                                             {frame.left, frame.bottom, frame.right, frame.bottom + 4},
                                             {frame.left, frame.top, frame.left + 4, frame.bottom},
                                             {frame.right, frame.top, frame.right + 4, frame.bottom}});
    }
    page.rules.push_back({400, 355, 800, 359}); // the arrow
    const auto flows = [](const TextPage &placed) {
        const PlacedColumn places = place_parts(placed, {MARGIN, TOP, 11000, 15000}).text;
        return std::any_of(places.parts.begin(), places.parts.end(), [](const PlacedPart &part) { return part.flows; });
    };
    const TextPage drawn = document_of(page).pages[0];
    CHECK(drawn.panels.size() == page.rules.size());
    CHECK(flows(drawn));
    page.shades = {{{100, 500, 900, 700}, 0xDDDDDD}};
    CHECK_FALSE(flows(document_of(page).pages[0])); // else the panel would be drawn over its text
}

TEST_CASE("a quotation across the space between columns goes into one of them")
{
    std::vector<Line> lines = {{2, 780, 800, "Nobody slept"}};
    const std::vector<RECT> zones = {{100, 100, 800, 1630}, {1000, 100, 1700, 1430}, {780, 800, 1060, 830}};
    for (int zone : {0, 1}) {
        for (int y = 100; y < zones[size_t(zone)].bottom; y += Typesetter::LINE_STEP)
            lines.push_back({zone, zones[size_t(zone)].left, y, "the tide that takes the summer sand"});
    }
    const TextPage page = document_of(lines, zones).pages[0];
    const PlacedColumn places = place_parts(page, {MARGIN, TOP, 11000, 15000}).text;
    REQUIRE(places.parts.size() == 1);
    CHECK(places.parts[0].columns.size() == 2);
}

TEST_CASE("text that got lower than on its page moves together before it needs another sheet")
{
    std::vector<Line> lines;
    const std::vector<RECT> zones = {{100, 100, 800, 1630}, {300, 1300, 1000, 2830}}; // one runs into the other
    for (int zone : {0, 1}) {
        const RECT &rect = zones[size_t(zone)];
        for (int y = rect.top; y < rect.bottom; y += Typesetter::LINE_STEP)
            lines.push_back({zone, rect.left, y, "the tide that takes the summer sand"});
    }
    const TextPage page = document_of(lines, zones).pages[0];
    const int end = place_parts(page, {MARGIN, TOP, 11000, 20000}).end, bottom = end * 19 / 20;
    CHECK(place_parts(page, {MARGIN, TOP, 11000, bottom}, Squeeze::LINES).end <= bottom);
    const int higher = end * 17 / 20; // closer lines alone are not enough
    CHECK(place_parts(page, {MARGIN, TOP, 11000, higher}, Squeeze::LINES).end > higher);
    CHECK(place_parts(page, {MARGIN, TOP, 11000, higher}).end <= higher);
}

TEST_CASE("a word wider than its column gets smaller letters rather than being broken")
{
    const Document document = document_of({{0, 100, 100, "Wheelwrights"}}, {{100, 100, 340, 130}});
    const auto size = [&](int width) {
        return place_parts(document.pages[0], {MARGIN, TOP, MARGIN + width, 15000}).text.parts.at(0).letterSize;
    };
    CHECK(size(1300) == 100);
    CHECK(size(900) < 100);
    CHECK(size(200) == 100); // nobody could read it
}

TEST_CASE("letters are set as wide as the number of lines needs it")
{
    TextParagraph paragraph;
    paragraph.runs = {
        {{}, "nnnnn nnnnn nnnnn nnnnn"}}; // 23 letters of 10 points: 2500 and 250 twips for words and spaces
    const LineBreaks breaks(paragraph);
    CHECK(breaks.lines(2200, 0, 100) == 1);
    CHECK(breaks.lines(2100, 0, 100) == 2);
    CHECK(breaks.fitting_width(1, 2100, 0, 100) == 97);
    CHECK(breaks.fitting_width(1, 1500, 0, 100) == 100); // too far away
}

TEST_CASE("the letters of a narrow title do not cover each other in a web page")
{
    Document document = document_of({{0, 100, 100, "the tide"}}, {{100, 100, 300, 130}});
    document.pages[0].blocks[0].paragraphs[0].place.letterWidth = 60;
    std::string html;
    write_html(document, HtmlLevel::HTML_4, [&html](std::string_view part, int) { html += part; });
    const size_t spacing = html.find("letter-spacing: ");
    REQUIRE(spacing != html.npos);
    CHECK(std::stod(html.substr(spacing + 16)) >= -0.06);
}

TEST_CASE("text a little smaller than the document's keeps its size, and takes no more room where its size was misread")
{
    Typesetter text;
    std::vector<atm::Zone> zones;
    for (const int size : {15, 15, 14, 13}) {
        const int number = int(zones.size()), top = 100 + 400 * number;
        text.line(number, 100, top, "The tide takes the sand.", size);
        zones.push_back(zone({100, top, 580, top + 30}, number));
    }
    atm::Page page = text.page(zones);
    std::vector<std::string> styles; // size and width of the letters
    const std::string rtf = rtf_of(document_of(page));
    for (size_t at = rtf.find("{\\fs"); at != rtf.npos; at = rtf.find("{\\fs", at + 1))
        if (const std::string style = rtf.substr(at + 1, rtf.find(' ', at) - at - 1); style != "\\fs2")
            styles.push_back(style);
    REQUIRE(styles.size() == 4);
    CHECK(styles[2] == styles[0]);
    CHECK(styles[3].starts_with("\\fs26"));
}

TEST_CASE("a word that the page divided is whole, and may be divided again")
{
    const Document document =
        document_of({{0, 100, 100, "the tide that takes the sum-"}, {0, 100, 150, "mer sand, and more of it"}},
                    {{100, 100, 680, 180}});
    const TextParagraph &paragraph = document.pages[0].blocks[0].paragraphs[0];
    CHECK(paragraph.text() == "the tide that takes the summer sand, and more of it");
    CHECK(rtf_of(document).find("sum\\-mer") != std::string::npos);
    std::string html;
    write_html(document, HtmlLevel::HTML_4, [&html](std::string_view part, int) { html += part; });
    CHECK(html.find("sum\u00ADmer sand") != std::string::npos);
    CHECK(html.find("<title>the tide that takes the summer sand") != std::string::npos);
    TextParagraph word; // of 300, 50, 300, 200, 50 and 200 twips, and 67 for a hyphen
    word.runs = {{{}, std::string("nnn nnn") + DIVISION + "nn nn"}};
    CHECK(LineBreaks(word).lines(720, 0, 100) == 2);
    CHECK(LineBreaks(word).lines(700, 0, 100) == 3);
}

TEST_CASE("what stands at the foot of the paper stays there, and text above it does not push it away")
{
    const Document document =
        document_of({{0, 100, 100, "Dear Harold,"}, {1, 100, 3200, "Ellen Marsh, 7 Mill Lane"}, {2, 1500, 3200, "12"}},
                    {{100, 100, 340, 130}, {100, 3200, 580, 3230}, {1500, 3200, 1540, 3230}});
    const PagePlaces page = place_parts(document.pages[0], {MARGIN, TOP, 11000, 15800});
    CHECK(page.text.parts.size() == 1);
    REQUIRE(page.foot.size() == 2);
    CHECK(page.foot[1].column.left == 1500 * 1440 / 300);
    CHECK(page.foot[1].top == 3200 * 1440 / 300);
}

TEST_CASE("a line ends behind a hyphen, but not behind a minus")
{
    TextParagraph paragraph;
    paragraph.runs = {{{}, "-12"}};
    CHECK(LineBreaks(paragraph).widest_word() == 266); // 333 and twice 500 thousandths of ten points
    paragraph.runs = {{{}, "n-n"}};
    CHECK(LineBreaks(paragraph).widest_word() == 166);
}

TEST_CASE("ruling lines are there to be written on, to underline words, or to part the text")
{
    Typesetter text;
    text.line(0, 100, 100, "Name              Born");
    text.line(0, 100, 300, "Title", 10, LETTER_STYLE_UNDERLINED);
    text.line(0, 100, 400, "below it");
    text.line(0, 100, 450, "words", 10, LETTER_STYLE_UNDERLINED);
    atm::Page page = text.page({zone({100, 100, 540, 480}, 0)});
    page.rules = {{190, 132, 440, 134}, {560, 132, 800, 134}, {100, 335, 900, 337}, {100, 485, 200, 487}};
    const Document document = document_of(page);
    CHECK(spell_out(place_parts(document.pages[0], {MARGIN, TOP, 11000, 15000}).text) ==
          "Name _____ Born _____(0,0) Title(720,0) ----(0,0) below it\nwords(240,0) ");
    const std::vector<TextBlock> &blocks = document.pages[0].blocks;
    CHECK_FALSE(blocks.front().paragraphs.back().runs.front().style.underlined);
    CHECK(blocks.back().paragraphs.back().runs.back().style.underlined);
    const std::vector<TextRun> &line = blocks.front().paragraphs.front().runs;
    CHECK(line[1].place == 340 * 1440 / 300); // of the first blank's end, from the margin
}

TEST_CASE("a line to write on stays behind the words of its cell, but no line between rows does")
{
    const auto rtf_with = [](const RECT &rule) {
        Typesetter text;
        text.line(0, 120, 1000, "Smoker");
        text.line(0, 820, 1000, "Asthma");
        text.line(0, 120, 1060, "Name");
        text.line(0, 820, 1060, "Date");
        atm::Page page =
            text.page({zone({100, 990, 1500, 1110}, 0, 't')},
                      {{100, 990, 800, 1050}, {800, 990, 1500, 1050}, {100, 1050, 800, 1110}, {800, 1050, 1500, 1110}});
        std::vector<LETTER> sorted = atm::sort_page(page);
        page.letters = sorted.data();
        page.rules = {rule};
        return rtf_of(document_of(page));
    };
    CHECK(rtf_with({220, 1090, 700, 1092}).find("Name ____") != std::string::npos);
    CHECK(rtf_with({220, 1090, 900, 1092}).find("__") == std::string::npos);
    CHECK(rtf_with({260, 1048, 700, 1050}).find("__") == std::string::npos);
}

TEST_CASE("lines between rows that broke up in the scan are whole again, and the one above a sum stays short")
{
    constexpr int BOTTOM = ATM_RULE_BOTTOM;
    const auto table = [](std::vector<std::vector<int>> rules) {
        std::vector<TableRow> rows;
        for (const std::vector<int> &row : rules)
            rows.push_back({{{}, {}, {}}, {1000, 1000, 1000}, row});
        mend_row_lines(rows);
        return rows;
    };
    std::vector<TableRow> rows = table({{0, BOTTOM, 0}, {BOTTOM, 0, BOTTOM}, {0, 0, BOTTOM}, {0, 0, 0}});
    for (size_t row : {0, 1, 2})
        CHECK(std::ranges::all_of(rows[row].rules, [](int rules) { return (rules & BOTTOM) != 0; }));
    CHECK(rows[3].rules == std::vector<int>{2, 2, 2});
    rows = table({{0, 0, 0}, {0, 0, BOTTOM}, {0, 0, 0}});
    CHECK(rows[1].rules == std::vector<int>{0, 0, BOTTOM});
}

TEST_CASE("boxes around text are tables to fill in, and one around everything is the page's frame")
{
    const std::vector<RECT> box = {{90, 80, 1090, 83},  {90, 177, 1090, 180}, {90, 280, 1090, 283}, {90, 80, 93, 283},
                                   {590, 80, 593, 283}, {887, 80, 890, 283},  {1087, 80, 1090, 283}};
    Typesetter text;
    text.line(0, 100, 100, "Place                   | Signature    | No");
    text.line(1, 100, 500, "below it");
    atm::Page page = text.page({zone({100, 100, 960, 130}, 0), zone({100, 500, 260, 530}, 1)});
    page.rules = box;
    const Document document = document_of(page);
    const auto table =
        std::ranges::find_if(document.pages[0].blocks, [](const TextBlock &b) { return !b.rows.empty(); });
    REQUIRE(table != document.pages[0].blocks.end());
    REQUIRE(table->rows.size() == 2);
    REQUIRE(table->rows[0].cells.size() == 3);
    REQUIRE(table->rows[0].cells[1].size() == 1);
    CHECK(table->rows[0].cells[0][0].text() == "Place ");
    CHECK(table->rows[0].cells[1][0].text() == "Signature ");
    CHECK(table->rows[0].cells[2][0].text() == "No");
    CHECK(table->rows[1].cells[1].empty());
    CHECK(table->rows[0].rules == std::vector<int>{ATM_RULES_ALL, ATM_RULES_ALL, ATM_RULES_ALL});
    CHECK(std::abs(table->rows[0].height - 97 * 1440 / 300) < 10);

    page = text.page({zone({100, 100, 960, 130}, 0), zone({100, 500, 260, 530}, 1)});
    page.rules = {{50, 50, 2000, 53}, {50, 3000, 2000, 3003}, {50, 50, 53, 3003}, {1997, 50, 2000, 3003}};
    CHECK(document_of(page).pages[0].frame.bottom > 2990);
}

TEST_CASE("names below each other stay lines, and a small date beside a title stays small")
{
    Typesetter text;
    text.line(0, 100, 100, "The Harbour", 24);
    text.letters.back().ends = 0;
    text.line(0, 900, 100, "May 1931", 10);
    text.letters[10].spaces = 1;
    text.line(1, 100, 300, "Mrs Achterberg");
    text.line(1, 100, 350, "The Lodge Road");
    text.line(1, 100, 400, "Truro TR3");
    atm::Page page = text.page({zone({100, 100, 1060, 130}, 0), zone({100, 300, 380, 430}, 1)});
    const std::vector<TextBlock> blocks = document_of(page).pages[0].blocks;
    CHECK(blocks[1].paragraphs[0].text() == "Mrs Achterberg\nThe Lodge Road\nTruro TR3");
    const std::vector<TextRun> &title = blocks[0].paragraphs[0].runs;
    CHECK(title.front().style.size == 24);
    CHECK(title.back().style.size == 10);
}

TEST_CASE("text on a dark picture is written on it in white, and no longer part of it")
{
    const std::string scan =
        std::filesystem::temp_directory_path() / ("qvkit-dark-" + std::to_string(getpid()) + ".tif");
    HIMG image = nullptr;
    REQUIRE(ImgNew(2400, 3300, 200, 200, 8, &image) == ZOV_OK); // its host knows better
    CImage &dark = *CImage::CheckHandle(image);
    {
        const BitmapLock lock(&dark);
        const auto isWhite = [](int x, int y) {
            return (y >= 108 && y < 145 && (x >= 500 || x % 3)) || // strokes of letters, with tails to the next line
                   (y >= 800 && y < 900);                          // the paper below a photograph
        };
        for (int y = 0; y < 3300; ++y)
            for (int x = 0; x < 2400; ++x)
                dark.GetLineAddress(y)[x] = isWhite(x, y) ? 250 : 20;
    }
    REQUIRE(ImfSave(scan.c_str(), FF_TIFNO, image, 0) == ZOV_OK);
    ImgFree(image);

    Typesetter text;
    text.line(0, 100, 100, "white on black");
    text.line(0, 100, 160, "in two lines");
    text.line(6, 100, 810, "below it");
    text.line(1, 1500, 100, "beside it");
    text.line(4, 1500, 1100, "Lamp");
    const size_t readWell = text.letters.size();
    text.line(3, 100, 700, "Dry the Qull");
    text.line(5, 1500, 1200, "Ada Holm"); // in no dictionary
    for (size_t i = readWell; i < text.letters.size(); ++i)
        text.letters[i].doubt = LETTER_DOUBT_WORD;
    atm::Page page = text.page({zone({100, 100, 380, 190}, 0), zone({1500, 100, 1680, 130}, 1),
                                zone({50, 50, 800, 900}, 2, 'g'), zone({100, 700, 340, 730}, 3),
                                zone({1500, 1100, 1580, 1130}, 4), zone({1500, 1200, 1660, 1230}, 5)});
    page.add_zone(zone({100, 810, 260, 840}, 6), {});
    page.drawings = {{1400, 1000, 2000, 1300}, {100, 300, 700, 600}}; // the other one is seen in its picture
    page.textsOnDrawings = {{1500, 1200, 1660, 1230}};
    AtmPage header;
    header.file = header.original = scan;
    header.bitsPerPixel = 8;
    PagePictures pictures(scan.c_str(), 4);
    const std::vector<TextBlock> blocks = document_of(page, header, &pictures).pages[0].blocks;
    const auto picture = std::ranges::find_if(blocks, [](const TextBlock &block) { return block.behind; });
    REQUIRE(picture != blocks.end());
    CHECK(std::ranges::count_if(blocks, [](const TextBlock &block) { return bool(block.picture); }) == 2);
    CHECK(std::ranges::any_of(blocks, [](const TextBlock &block) {
        return block.paragraphs.size() == 1 && block.paragraphs[0].text() == "Ada Holm";
    }));
    for (const TextBlock &block : blocks) {
        for (const TextParagraph &paragraph : block.paragraphs) {
            CHECK(paragraph.runs[0].style.color == (paragraph.text().ends_with(" it") ? 0 : 15));
            CHECK(paragraph.text() != "Dry the Qull"); // the picture shows what was printed
            CHECK(paragraph.text() != "Lamp");         // and the drawing its labels
        }
    }
    const Picture shown = picture->picture();
    CHECK(shown.widthTwips == PixelsToTwips(shown.width, header.resolution));
    std::ofstream(scan) << shown.file;
    REQUIRE(ImfLoadPage(scan.c_str(), 0, &image) == ZOV_OK);
    {
        CImage &cut = *CImage::CheckHandle(image);
        const BitmapLock lock(&cut);
        CHECK(cut.GetLineAddress(65)[100 * cut.BitsPerPixel() / 8] < 60);   // where the text was
        CHECK(cut.GetLineAddress(65)[600 * cut.BitsPerPixel() / 8] > 200);  // white that is no text
        CHECK(cut.GetLineAddress(747)[100 * cut.BitsPerPixel() / 8] < 60);  // the photograph, to its end
        CHECK(cut.GetLineAddress(770)[100 * cut.BitsPerPixel() / 8] > 200); // no part of it below its name
    }
    ImgFree(image);
    std::filesystem::remove(scan);
}

TEST_CASE("a stamp stands behind the text that it was put on, and its words are part of its picture")
{
    const std::string scan =
        std::filesystem::temp_directory_path() / ("qvkit-stamp-" + std::to_string(getpid()) + ".tif");
    CImage image(1);
    REQUIRE(image.Create({2400, 3300}, {300, 300}, 8));
    {
        const BitmapLock lock(&image);
        const auto isPrint = [](int x, int y) { return x % 20 < 6 && y % 50 < 30; }; // strokes of letters
        const auto isStamp = [](int x, int y) {
            return std::min(x - 600, y - 700) % 40 < 10 && Contains({600, 700, 1000, 1100}, {x, y, x, y});
        };
        for (int y = 0; y < 3300; ++y)
            for (int x = 0; x < 2400; ++x)
                image.GetLineAddress(y)[x] = Contains({140, 600, 1400, 1200}, {x, y, x, y}) && isPrint(x, y) ? 20
                                             : isStamp(x, y)                                                 ? 120
                                                                                                             : 240;
    }
    REQUIRE(ImfSave(scan.c_str(), FF_TIFNO, image.Handle(), 0) == ZOV_OK);
    const auto stamps = stamps_over_print(&image);
    REQUIRE((stamps && stamps->size() == 1));

    const RECT place = stamps->front().place;
    Typesetter text;
    text.line(0, 140, 800, "what was printed there");
    text.line(1, place.left + 50, 900, "PAID");
    atm::Page page = text.page({zone({140, 600, 1400, 1200}, 0), zone(place, 1)});
    page.stamps = {place};
    AtmPage header;
    header.file = header.original = scan;
    header.bitsPerPixel = 8;
    PagePictures pictures(scan.c_str(), 4);
    const std::vector<TextBlock> blocks = document_of(page, header, &pictures).pages[0].blocks;
    REQUIRE(blocks.size() == 2);
    const auto stamp = std::ranges::find_if(blocks, [](const TextBlock &block) { return bool(block.picture); });
    REQUIRE(stamp != blocks.end());
    CHECK(stamp->behind);
    CHECK(!stamp->picture().file.empty());
    CHECK(document_of(page, header).pages[0].blocks.size() == 2); // without pictures the words stay

    Typesetter map; // nothing was read from the stamp, and its lines cross a name
    map.line(0, place.left + 50, 900, "Banbury");
    for (LETTER &letter : map.letters)
        letter.doubt = LETTER_DOUBT_WORD;
    atm::Page named = map.page({zone({place.left + 50, 900, place.left + 200, 930}, 0), zone(place, 1)});
    named.stamps = {place};
    const std::vector<TextBlock> around = document_of(named, header, &pictures).pages[0].blocks;
    CHECK(std::ranges::count_if(around, [](const TextBlock &block) { return bool(block.picture); }) == 1);
    CHECK(std::ranges::count_if(around, [](const TextBlock &block) { return !block.paragraphs.empty(); }) == 1);
    std::filesystem::remove(scan);
}

TEST_CASE("the shades that text stands on are found, but no light that falls off across the page")
{
    const RECT bar{300, 300, 1500, 400};
    const struct {
        std::string what;
        int paper, ground, print, fall; // grey levels, the last from the page's left side to its right
        int desk;                       // to be seen around the page, pixels
        bool shaded;
        int gap = 0; // to the next fields of a form, pixels
    } cases[] = {{"pale", 246, 231, 20, 0, 0, true},
                 {"a field between others of a form", 246, 210, 20, 0, 0, true, 12},
                 {"dark", 246, 40, 230, 0, 0, true},
                 {"white print on grey", 246, 150, 240, 0, 0, true},
                 {"black print on the same", 246, 150, 20, 0, 0, true},
                 {"none", 246, 246, 20, 0, 0, false},
                 {"a lamp on one side", 240, 240, 20, 60, 0, false},
                 {"a lamp on one side of a dark desk", 240, 240, 20, 60, 90, false}};
    Typesetter text;
    text.line(0, 1700, 900, "on paper");
    text.line(1, 340, 330, "on a bar");
    atm::Page page = text.page({zone({1700, 900, 1860, 930}, 0), zone({340, 330, 500, 360}, 1)});
    atm::lay_out_page(page);
    for (const auto &c : cases) {
        CAPTURE(c.what);
        HIMG image = nullptr;
        REQUIRE(ImgNew(2400, 1200, 300, 300, 8, &image) == ZOV_OK);
        CImage &pixels = *CImage::CheckHandle(image);
        {
            const BitmapLock lock(&pixels);
            for (int y = 0; y < 1200; ++y) {
                for (int x = 0; x < 2400; ++x) {
                    const auto lies_in = [x, y](const RECT &r) { return Contains(r, {x, y, x + 1, y + 1}); };
                    const bool inBar =
                        lies_in(bar) || (c.gap && lies_in({bar.left, 200, 1600, 500}) && !lies_in(Widened(bar, c.gap)));
                    const bool stroke = y >= 330 && y < 360 && x >= 340 && x < 500 && x % 10 < 4;
                    const bool onDesk = std::min({x, y, 2399 - x, 1199 - y}) < c.desk;
                    const int level = stroke ? c.print : inBar ? c.ground : onDesk ? 70 : c.paper;
                    pixels.GetLineAddress(y)[x] = uint8_t(level - c.fall * (2400 - x) / 2400);
                }
            }
        }
        const std::vector<atm::Shade> shades = atm::find_shades(pixels, page);
        ImgFree(image);
        REQUIRE(shades.size() == size_t(c.shaded));
        if (c.shaded) {
            CHECK(Contains(Widened(bar, 3), shades[0].rect));
            CHECK(Contains(Widened(shades[0].rect, 3), bar));
            CHECK(int(shades[0].color & 255) == c.ground * 255 / c.paper);
            CHECK(shades[0].lightPrint == (c.print > c.ground));
        }
    }
}

TEST_CASE(
    "paper is no shade where the light on it is uneven, nor is the ground of a slide, and the panel of an article is")
{
    const RECT rect{300, 300, 1500, 1100}; // darker than all around it
    Typesetter text;
    text.line(0, 1700, 100, "on paper");
    for (int line = 0; line < 12; ++line)
        text.line(1, 340, 330 + line * 60, "the tide that takes the summer sand");
    atm::Page page = text.page({zone({1700, 100, 1860, 130}, 0), zone({340, 330, 1100, 1080}, 1)});
    atm::lay_out_page(page);
    for (const int shadow : {0, 50}) { // grey levels, of every other patch
        CAPTURE(shadow);
        HIMG image = nullptr;
        REQUIRE(ImgNew(2400, 1200, 300, 300, 8, &image) == ZOV_OK);
        CImage &pixels = *CImage::CheckHandle(image);
        {
            const BitmapLock lock(&pixels);
            for (int y = 0; y < 1200; ++y) {
                for (int x = 0; x < 2400; ++x) {
                    const bool inside = x >= rect.left && x < rect.right && y >= rect.top && y < rect.bottom;
                    pixels.GetLineAddress(y)[x] = uint8_t(inside ? 200 - shadow * ((x / 240 + y / 120) % 2) : 240);
                }
            }
        }
        const size_t shades = atm::find_shades(pixels, page).size();
        pixels.SetInversion(1); // the same in white print, on a white margin
        const size_t ofSlide = atm::find_shades(pixels, page).size();
        ImgFree(image);
        CHECK(shades == size_t(shadow == 0));
        CHECK(ofSlide == 0);
    }
}

TEST_CASE("a drawing among the text is found with its labels, but no text whose strokes nobody explains")
{
    const struct {
        const char *what;
        const char *label;
        bool curve;
        bool found;
        int leftOut = 0; // pixels from line to line below it, where a host wants nothing but the word
    } cases[] = {
        {"a curve with a word on it", "Lamp", true, true},
        {"a curve that text runs through", "the lamp that stood on the table in the hall of her house", true, false},
        {"nothing but a ruling line", "Lamp", false, false},
        {"a curve on a page of which a word is wanted", "Lamp", true, false, 50},
        {"the same where the lines nearly touch", "Lamp", true, false, 36}};
    for (const auto &c : cases) {
        CAPTURE(c.what);
        Typesetter text;
        text.line(0, 640, 500, c.label);
        atm::Page page = text.page({zone({640, 500, 800, 530}, 0)});
        page.size = {2400, 1200};
        page.rules = {{300, 900, 900, 904}};
        atm::lay_out_page(page);
        HIMG image = nullptr;
        REQUIRE(ImgNew(2400, 1200, 300, 300, 1, &image) == ZOV_OK);
        CImage &pixels = *CImage::CheckHandle(image);
        {
            const BitmapLock lock(&pixels);
            const auto set = [&](int x, int y) { pixels.GetLineAddress(y)[x / 8] |= uint8_t(0x80 >> x % 8); };
            for (int i = 0; i < 600; ++i) {
                for (int thick = 0; thick < 4; ++thick) {
                    set(300 + i, 900 + thick);
                    if (c.curve)
                        set(500 + i, 400 + thick + i * (600 - i) / 450);
                }
                for (int y = 960; c.leftOut && i % 10 < 4 && y < 1160; ++y) {
                    if (y % c.leftOut < 30)
                        set(300 + i, y);
                }
            }
        }
        const std::vector<RECT> drawings = atm::find_drawings(pixels, page).places;
        ImgFree(image);
        REQUIRE(drawings.size() == size_t(c.found));
        if (c.found) {
            CHECK(Contains(drawings[0], {500, 400, 1100, 600}));
            CHECK(Contains({480, 380, 1120, 624}, drawings[0]));
        }
    }
}

TEST_CASE("print that nobody could read and a small emblem are found, but no hole, dashed line or what cannot be seen")
{
    const RECT word{500, 500, 800, 530}, hole{1200, 500, 1260, 560}, dashes{500, 700, 1100, 704},
        ghost{500, 900, 800, 930}, emblem{340, 100, 455, 215};
    Typesetter text;
    text.line(0, 340, 300, "read well");
    atm::Page page = text.page({zone({340, 300, 500, 330}, 0), zone(Widened(word, 10), 1), zone(Widened(hole, 60), 2),
                                zone(Widened(dashes, 10), 3), zone(Widened(ghost, 10), 4)});
    atm::lay_out_page(page);
    HIMG image = nullptr;
    REQUIRE(ImgNew(2400, 1200, 300, 300, 8, &image) == ZOV_OK);
    CImage &pixels = *CImage::CheckHandle(image);
    {
        const BitmapLock lock(&pixels);
        for (int y = 0; y < 1200; ++y) {
            for (int x = 0; x < 2400; ++x) {
                const auto isOn = [&](const RECT &rect) { return Contains(rect, {x, y, x + 1, y + 1}); };
                const bool isStroke = x % 10 < 4, isRead = isOn({340, 300, 500, 330});
                pixels.GetLineAddress(y)[x] =
                    isOn(hole) || (isStroke && (isRead || isOn(word) || isOn(dashes) || isOn(emblem))) ? 20
                    : isStroke && isOn(ghost)                                                          ? 225
                                                                                                       : 246;
            }
        }
    }
    const std::vector<RECT> found = atm::find_missing_ink(pixels, page);
    ImgFree(image);
    REQUIRE(found.size() == 2);
    for (int i = 0; i < 2; ++i) {
        const RECT &place = i == 0 ? emblem : word;
        CHECK(Contains(Widened(place, 10), found[size_t(i)]));
        CHECK(Contains(Widened(found[size_t(i)], 10), place));
    }
}

TEST_CASE("a drawing that reaches around texts is cut into pictures that hold none, and edges of the scan are none")
{
    Typesetter text;
    for (int y = 100; y < 900; y += 50)
        text.line(0, 100, y, "running text in a column");
    // A post beside the text stands on a ground below it.
    const RECT post{1020, 500, 1200, 1000}, ground{100, 1000, 1300, 1200}, edge{0, 1300, 1600, 1500};
    const auto draw = [&](CImage &pixels) {
        const BitmapLock lock(&pixels);
        for (int y = 0; y < 1500; ++y) {
            for (int x = 0; x < 1600; ++x) {
                const auto isOn = [&](const RECT &rect) { return Contains(rect, {x, y, x + 1, y + 1}); };
                if (isOn(edge) || ((isOn(post) || isOn(ground)) && (x + y) % 12 < 6))
                    pixels.GetLineAddress(y)[x / 8] |= uint8_t(0x80 >> x % 8);
            }
        }
    };
    const std::vector<RECT> found = missing_ink(text.page({zone({100, 60, 800, 880}, 0)}), draw);
    REQUIRE(found.size() == 2);
    CHECK(Contains(found[0], ground));
    CHECK(found[0].top > 860);
    CHECK(Contains(Widened(post, 16), found[1]));
}

TEST_CASE("frames of cards cut no slices out of the photographs in them, and a corner of one is no picture")
{
    constexpr int ROWS = 5, WIDTH = 400, HEIGHT = 250; // of cards that touch each other
    Typesetter text;
    std::vector<atm::Zone> zones;
    std::vector<RECT> photographs, strokes{{1100, 100, 1400, 108}, {1392, 100, 1400, 600}};
    for (int i = 0; i < 2 * ROWS; ++i) {
        const int x = 100 + i % 2 * WIDTH, y = 100 + i / 2 * HEIGHT, right = x + WIDTH, bottom = y + HEIGHT;
        strokes.insert(strokes.end(), {{x, y, right, y + 8},
                                       {x, bottom - 8, right, bottom},
                                       {x, y, x + 8, bottom},
                                       {right - 8, y, right, bottom}});
        text.line(i, x + 150, y + 190, "Apples");
        zones.push_back(zone({x + 150, y + 190, x + 260, y + 230}, i));
        photographs.push_back({x + 30, y + 30, right - 30, y + 160});
    }
    for (const RECT &photograph : photographs)
        zones.push_back(zone(photograph, int(zones.size()), 'g'));
    CHECK(missing_ink(text.page(zones), blacken(strokes)).empty());
}

TEST_CASE("the thick frame around a text is no picture")
{
    Typesetter text;
    text.line(0, 640, 320, "awarded to");
    const std::vector<RECT> sides{
        {96, 96, 1504, 136}, {96, 1360, 1504, 1400}, {96, 96, 136, 1400}, {1464, 96, 1504, 1400}};
    CHECK(missing_ink(text.page({zone({640, 320, 840, 360}, 0)}), blacken(sides)).empty());
}

TEST_CASE("an oval around a headline is all there, though it reaches around it as the frame of a page does")
{
    constexpr int X = 800, Y = 400, WIDE = 600, HIGH = 240; // its middle, and half of its sides
    Typesetter text;
    text.line(0, 600, 385, "Summer is here again");
    for (int y = 900; y < 1400; y += 50)
        text.line(1, 100, y, "all that the summer has for those who stay at home in the town");
    const auto draw = [](CImage &pixels) {
        const BitmapLock lock(&pixels);
        for (int y = 0; y < pixels.Height(); ++y)
            for (int x = 0; x < pixels.Width(); ++x) {
                const double out = std::hypot(double(x - X) / WIDE, double(y - Y) / HIGH);
                pixels.GetLineAddress(y)[x] = out > .94 && out < 1 ? 20 : 246;
            }
    };
    RECT all{};
    const std::vector<atm::Zone> zones = {zone({600, 385, 1000, 415}, 0), zone({100, 900, 1400, 1380}, 1)};
    for (const RECT &part : missing_ink(text.page(zones), draw, 8)) {
        CHECK(!Overlap(part, {600, 385, 1000, 415}));
        all = Hull(all, part);
    }
    CHECK(Contains(all, {X - WIDE + 30, Y - HIGH + 30, X + WIDE - 30, Y + HIGH - 30}));
}

TEST_CASE("text that is white on its bar stays so and keeps its ground, and the rows of a table have their shades")
{
    constexpr int DARK = 0x222222, PALE = 0xDDDDDD, GREY = 0x999999, WHITE = 15;
    Typesetter text;
    text.line(0, 140, 130, "a heading");
    text.line(0, 140, 230, "and text below");
    text.line(1, 120, 1000, "Name");
    text.line(1, 120, 1100, "Other");
    text.line(2, 1000, 3200, "12");
    atm::Page page = text.page(
        {zone({100, 100, 900, 280}, 0), zone({100, 980, 900, 1160}, 1, 't'), zone({1000, 3200, 1040, 3230}, 2)},
        {{100, 980, 900, 1070}, {100, 1070, 900, 1160}});
    page.shades = {{{100, 100, 900, 190}, DARK}, {{100, 1070, 900, 1160}, PALE}, {{980, 3180, 1060, 3250}, GREY, true}};
    const Document document = document_of(page);
    const std::vector<TextBlock> &blocks = document.pages[0].blocks;
    REQUIRE(blocks.size() == 4);
    CHECK(blocks[0].paragraphs[0].runs[0].style.color == WHITE);
    CHECK(blocks[0].paragraphs[0].runs[0].style.ground == DARK);
    CHECK(blocks[1].paragraphs[0].runs[0].style.ground == NO_SHADE);
    CHECK(blocks[2].rows[0].shades == std::vector<int>{NO_SHADE});
    CHECK(blocks[2].rows[1].shades == std::vector<int>{PALE});
    CHECK(blocks[3].paragraphs[0].runs[0].style.color == WHITE);
    const std::string rtf = rtf_of(document);
    for (const std::string part : {"\\red34\\green34\\blue34;\\red221\\green221\\blue221;", "\\cf15\\chcbpat16",
                                   "\\clcbpat17\\cellx", "{\\sn fillColor}{\\sv 2236962}"}) {
        CAPTURE(part);
        CHECK(rtf.find(part) != std::string::npos);
    }
    CHECK(rtf.find("{\\shp{") < rtf.find("\\phpg\\pvpg")); // else the bar would cover its text
}

TEST_CASE("a bar between texts of its column moves with them, and no text goes on behind it")
{
    Typesetter text;
    text.line(0, 100, 100, "the doors of the station were closed to all of");
    text.line(0, 110, 200, "The storm");
    text.line(0, 100, 300, "those who came to see it on that morning again");
    atm::Page page = text.page({zone({100, 100, 1020, 330}, 0)});
    page.shades = {{{100, 180, 1020, 250}, 0x222222}};
    const Document document = document_of(page);
    const PagePlaces places = place_parts(document.pages[0], {MARGIN, TOP, 11000, 15000});
    CHECK(places.panels.empty());
    REQUIRE(places.text.parts.size() == 3);
    CHECK(places.text.parts[1].panel == &document.pages[0].panels[0]);
    CHECK(places.text.parts[1].columns[0].parts[0].paragraph->text() == "The storm");
    const std::string rtf = rtf_of(document);
    CHECK(rtf.find("\\trrh336\\trleft0\\clcbpat16") != std::string::npos);
    CHECK(rtf.find("{\\shp{") == std::string::npos);

    Typesetter form; // its lines are short
    form.line(0, 100, 100, "Smoker");
    form.line(1, 110, 200, "Consent");
    form.line(2, 100, 300, "I agree");
    page = form.page({zone({100, 100, 220, 130}, 0), zone({110, 200, 250, 230}, 1), zone({100, 300, 240, 330}, 2)});
    page.shades = {{{100, 180, 1020, 250}, 0x222222}};
    CHECK(place_parts(document_of(page).pages[0], {MARGIN, TOP, 11000, 15000}).panels.empty());
}

TEST_CASE("what is below a picture stays there when the picture shrinks to the margins")
{
    Document document = document_of({{0, 200, 1200, "below it"}}, {{200, 1200, 400, 1230}});
    TextPage &page = document.pages[0];
    page.paper = {11904, 16838};
    page.margins = {600, 600, 600, 600};
    TextBlock picture;
    picture.rect = {0, 125, 2480, 1125};
    picture.picture = [] { return Picture{"x", false, 2480, 1000, 11904, 4800}; };
    page.blocks.insert(page.blocks.begin(), picture);
    CHECK(rtf_of(document).find("\\pichgoal4316\n78}\\par\n\\pard\\plain\\ql\\sl-484") != std::string::npos);
    page.blocks.pop_back(); // an empty space below it would be another sheet
    CHECK(rtf_of(document).ends_with("\\pichgoal4316\n78}\\par\n}\n"));
}

TEST_CASE("a scan that was cut around its text is one sheet, and so is one with narrow rows")
{
    const auto number_behind = [](const std::string &rtf, const std::string &name) {
        const size_t at = rtf.find(name);
        REQUIRE(at != rtf.npos);
        return std::stoi(rtf.substr(at + name.size()));
    };
    Document document = document_of({{0, 20, 30, "up to its edges"}}, {{20, 30, 320, 60}});
    document.pages[0].paper = {1680, 480};
    document.pages[0].margins = {96, 144, 96, 144};
    const std::string cut = rtf_of(document);
    CHECK(number_behind(cut, "\\margl") == 96);
    CHECK(number_behind(cut, "\\margb") <= 144);
    CHECK(number_behind(cut, "\\paperh") > 480); // letters of another font may need more
    document.pages[0].margins = {};
    CHECK(number_behind(rtf_of(document), "\\margl") == 0); // else nothing of it would be seen

    Typesetter text;
    text.line(0, 120, 1005, "typed");
    text.line(0, 120, 1045, "rows");
    atm::Page page =
        text.page({zone({100, 1000, 540, 1080}, 0, 't')}, {{100, 1000, 540, 1040}, {100, 1040, 540, 1080}});
    std::vector<LETTER> sorted = atm::sort_page(page);
    page.letters = sorted.data();
    const std::string typed = rtf_of(document_of(page));
    constexpr int SINGLE = 240, LINE = 230; // twips, of letters of 10 points
    const int step = number_behind(typed.substr(typed.find("\\intbl")), "\\sl");
    CHECK(step > SINGLE / 2);
    CHECK(step * LINE / SINGLE <= number_behind(typed, "\\trrh"));

    Typesetter low; // at the foot of its rows
    low.line(0, 120, 1020, "many");
    low.line(0, 120, 1075, "rows");
    page = low.page({zone({100, 1000, 540, 1110}, 0, 't')}, {{100, 1000, 540, 1055}, {100, 1055, 540, 1110}});
    sorted = atm::sort_page(page);
    page.letters = sorted.data();
    const std::string many = rtf_of(document_of(page));
    CHECK(number_behind(many.substr(many.find("\\intbl")), "\\sb") + LINE <= number_behind(many, "\\trrh"));
}

TEST_CASE("in a document of several pages the panels of each stand in a header, which the next page does not share")
{
    Document document = document_of({{0, 100, 100, "a heading"}}, {{100, 100, 280, 130}});
    document.pages.resize(3, document.pages[0]);
    document.pages[1].panels = {{{100, 100, 900, 190}, 0x222222}};
    const std::string rtf = rtf_of(document);
    const size_t header = rtf.find("{\\header"), panel = rtf.find("{\\shp{"), next = rtf.find("{\\header", header + 1);
    REQUIRE(next != rtf.npos);
    CHECK(header < panel);
    CHECK(panel < next);
    CHECK(rtf.find("{\\shp{", next) == rtf.npos);
}

TEST_CASE("a damaged file may tell letters of no size")
{
    Typesetter text;
    text.line(0, 100, 100, "of no size", 0);
    atm::Page page = text.page({zone({100, 100, 300, 130}, 0)});
    CHECK(rtf_of(document_of(page)).find("of no size") != std::string::npos);
}

TEST_CASE("a panel without a word on it is a pale picture")
{
    for (const char *read : {"=. | ae", "Open daily"}) {
        CAPTURE(read);
        Typesetter text;
        text.line(0, 140, 130, read);
        atm::Page page = text.page({zone({100, 100, 900, 700}, 0)});
        page.shades = {{{100, 100, 900, 700}, 0xD4D4D4}};
        PagePictures pictures("", 4);
        const Document document = document_of(page, {}, &pictures);
        CHECK((document.pages[0].blocks[0].picture != nullptr) == (read[0] == '='));
        CHECK(document.pages[0].panels.size() == size_t(read[0] == 'O'));
    }
}

TEST_CASE("the pictures of a list stand in their cells; one beside the text of its cell keeps its place")
{
    Typesetter text;
    text.line(0, 620, 110, "Lamp");
    text.line(0, 320, 520, "Clock");
    text.letters.back().ends |= LETTER_END_CELL;
    for (size_t i = 0; i < text.letters.size(); ++i)
        text.letters[i].cell = i < 4 ? 1 : 2;
    atm::Page page =
        text.page({zone({100, 100, 1100, 900}, 0, 't')},
                  {{100, 100, 600, 500}, {600, 100, 1100, 500}, {100, 500, 600, 900}, {600, 500, 1100, 900}});
    for (const RECT &picture : {RECT{120, 120, 420, 420}, RECT{700, 200, 1000, 480}, RECT{110, 510, 310, 800}})
        page.add_zone(zone(picture, int(page.zones.size()), 'g'), {});
    PagePictures pictures("", 4);
    const Document document = document_of(page, {}, &pictures);
    const std::vector<TextBlock> &blocks = document.pages[0].blocks;
    REQUIRE(blocks.size() == 2);
    const TextBlock &list = blocks[blocks[0].rows.empty()], &beside = blocks[!blocks[0].rows.empty()];
    CHECK(beside.behind);
    CHECK(beside.rect.top == 510);
    REQUIRE(list.rows.size() == 2);
    const auto &cells = list.rows[0].cells;
    REQUIRE(cells[0].size() == 1);
    CHECK(cells[0][0].picture);
    CHECK(cells[0][0].leftIndent == 96);
    REQUIRE(cells[1].size() == 2);
    CHECK(cells[1][0].text() == "Lamp");
    CHECK(cells[1][1].picture);
    CHECK(list.rows[1].cells[0][0].text() == "Clock");
}

TEST_CASE("the letters of wide print stay narrow enough for a number in a narrow column")
{
    TextParagraph number;
    number.runs = {{{}, "11.12"}};
    number.place.lines = 1;
    number.place.letterWidth = 110;
    TextBlock list;
    list.rows = {{{{number}}, {200}, {}}};
    const FittedTable table(list);
    const int width = table.edges(list.rows[0])[0];
    CHECK(LineBreaks(number).widest_word() * table.letter_width(number, width) / 100 <
          width - 2 * FittedTable::CELL_GAP);
}

TEST_CASE("a line of narrow print stays one line in its cell, and a table grows with lines that it can't keep")
{
    TextParagraph label;
    label.runs = {{{}, "City, town or post office, state, and code"}};
    label.place.lines = 1;
    const int usual = LineBreaks(label).longest_line() + 2 * FittedTable::CELL_GAP + 100;
    const auto height_at = [&](int letterWidth) {
        TextParagraph text; // most of the table
        for (int i = 0; i < 100; ++i)
            text.runs.push_back({{}, "words "});
        text.place.lines = 1;
        TextBlock form;
        label.place.letterWidth = letterWidth;
        form.rows = {{{{label}}, {usual * 3 / 4}, {}, {}, 240}, {{{text}}, {usual * 3 / 4}, {}, {}, 240}};
        return FittedTable(form).height(form.rows[0]);
    };
    CHECK(height_at(70) == 240);
    CHECK(height_at(100) > 300);
}

TEST_CASE("cells whose letters get the document's size take no more room than on the page")
{
    TextParagraph text, label;
    text.runs = {{{.size = 10}, "the tide that takes the summer sand"}};
    label.runs = {{{.size = 9}, "Last name"}};
    label.place.lines = 1;
    Document document;
    document.inPlaces = true;
    TextPage &page = document.pages.emplace_back();
    page.resolution = 300;
    page.blocks.resize(2);
    page.blocks[0] = {.rect = {100, 100, 900, 130}, .paragraphs = {text}};
    page.blocks[1] = {.rect = {100, 300, 900, 400}, .rows = {{{{label}}, {3000}, {}, {}, 480}}};
    CHECK(rtf_of(document).find("\\fs20\\charscalex90 Last name") != std::string::npos);
}

TEST_CASE("lines in the middle stay apart where one is bold and the next is not")
{
    for (const bool bold : {false, true}) {
        TextParagraph dish;
        dish.alignment = CENTRE;
        dish.lines.resize(2);
        dish.lines[0].runs = {{{}, "with a salad of the season"}};
        dish.lines[1].runs = {{{.bold = bold}, "Rice pudding"}};
        dish.lines[0].left = 100, dish.lines[0].right = 900;
        dish.lines[1].left = 300, dish.lines[1].right = 700, dish.lines[1].firstWord = 150;
        check_alignment(dish, {0, 1000});
        CHECK(dish.lines[0].kept == bold);
    }
}

TEST_CASE("a date beside hanging text begins an entry")
{
    const Document document = document_of({{0, 100, 100, "2016-2019           Cook"},
                                           {0, 500, 150, "The sand is gone with the tide of"},
                                           {0, 500, 200, "summer, and nobody sees the sea."},
                                           {0, 100, 250, "2008-2011           Baker"},
                                           {0, 500, 300, "The tide is high."}},
                                          {{100, 100, 1200, 330}});
    const std::vector<TextParagraph> &entries = document.pages[0].blocks.at(0).paragraphs;
    CHECK(std::ranges::any_of(entries, [](const TextParagraph &entry) { return entry.text().starts_with("2008"); }));
}

TEST_CASE("a page number in small letters is no end of the sentence above it")
{
    const Document document = document_of({{0, 100, 100, "the tide that takes the summer sand of independent"},
                                           {0, 100, 150, "and of other states"},
                                           {1, 500, 400, "ii"}},
                                          {{100, 100, 1100, 180}, {500, 400, 540, 430}});
    CHECK(document.pages[0].blocks[1].paragraphs.size() == 1);
}

TEST_CASE("text that comes near to the foot of the paper does not run around it")
{
    const auto rtf_with = [](int bottom) {
        std::vector<Line> lines = {{1, 1000, 3200, "12"}};
        for (int y = bottom; y > 1000; y -= Typesetter::LINE_STEP)
            lines.insert(lines.begin(), {0, 100, y, "the tide that takes the summer sand"});
        return rtf_of(document_of(lines, {{100, 1000, 800, bottom + 30}, {1000, 3200, 1040, 3230}}));
    };
    CHECK(rtf_with(2800).find("\\shptxt") == std::string::npos);
    CHECK(rtf_with(3130).find("\\shptxt") != std::string::npos);
}

TEST_CASE("cells that end at one place stand on the right, as far from the next column as on the page")
{
    enum { LEFT_SIDE, RIGHT_SIDE };
    std::vector<TableRow> rows;
    for (const int width : {160, 40, 90, 60}) { // the first is the head
        TableRow row;
        for (const auto &[left, right] : {std::pair{100, 100 + width}, {700 - width, 700}}) {
            TextParagraph paragraph;
            TextLine &line = paragraph.lines.emplace_back();
            line.left = left;
            line.right = right;
            line.height = 30;
            paragraph.place.lines = 1;
            paragraph.place.left = left;
            paragraph.place.right = right;
            row.cells.push_back({paragraph});
        }
        row.widths = {400, 350};
        rows.push_back(row);
    }
    align_columns(rows);
    for (const TableRow &row : rows) {
        CHECK(row.cells[0][0].alignment == LEFT_SIDE);
        CHECK(row.cells[1][0].alignment == RIGHT_SIDE);
    }
    CHECK(spaces_in_columns(rows, 80) == std::vector<CellSpaces>{{20, 0}, {0, 130}});
}

TEST_CASE("a number that fills its narrow column has no indent that would break it")
{
    Typesetter text;
    text.line(0, 120, 1000, "Ivy Cross");
    text.line(0, 480, 1000, "50");
    atm::Page page = text.page({zone({100, 980, 540, 1070}, 0, 't')}, {{100, 980, 400, 1070}, {400, 980, 540, 1070}});
    const std::string rtf = rtf_of(document_of(page)); // 672 twips, of which the number needs 200 and 140 around it
    const size_t indent = rtf.find("\\ql\\li", rtf.find("Ivy Cross"));
    CHECK((indent == rtf.npos || std::stoi(rtf.substr(indent + 6)) < 672 - 340 - 340 / 8));
}

TEST_CASE("a line in the next column is not there to be written on behind a text that fills its own")
{
    Typesetter text;
    for (int y = 100; y <= 1600; y += Typesetter::LINE_STEP)
        text.line(0, 100, y, "the tide that takes the summer sand");
    atm::Page page = text.page({zone({100, 100, 800, 1630}, 0)});
    page.rules = {{1000, 132, 1700, 134}};
    const std::vector<TextBlock> blocks = document_of(page).pages[0].blocks;
    CHECK(std::ranges::all_of(blocks, [](const TextBlock &block) { return block.rule || block.rect.right <= 800; }));
}

TEST_CASE("a line that runs through several columns leaves them whole, and lines around articles make no form of them")
{
    const std::vector<RECT> zones = {{100, 100, 800, 1630}, {1000, 100, 1700, 1630}};
    Typesetter text;
    for (int zone : {0, 1}) {
        for (int y = 100; y <= 1600; y += Typesetter::LINE_STEP)
            text.line(zone, zones[size_t(zone)].left, y, "the tide that takes the summer sand");
    }
    text.line(2, 100, 2000, "below it");
    const std::vector<atm::Zone> all = {zone(zones[0], 0), zone(zones[1], 1), zone({100, 2000, 260, 2030}, 2)};
    atm::Page page = text.page(all);
    page.rules = {{90, 188, 1710, 191}};
    CHECK(document_of(page).pages[0].blocks.size() == 3);
    page = text.page(all);
    page.rules = {
        {90, 80, 1710, 83}, {90, 1700, 1710, 1703}, {90, 80, 93, 1703}, {900, 80, 903, 1703}, {1707, 80, 1710, 1703}};
    const std::vector<TextBlock> blocks = document_of(page).pages[0].blocks;
    CHECK(std::ranges::all_of(blocks, [](const TextBlock &block) { return block.rows.empty(); }));
}
