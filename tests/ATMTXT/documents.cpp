#include <cstdio>
#include <cstring>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <unistd.h>

#include "ATMTXT/page_writer.h"
#include "flow/flow.h"
#include "lines/line_ends.h"
#include "output.h"
#include "pictures/pictures_in_text.h"
#include "reader/document_reader.h"
#include "spell.h"
#include "typesetter.h"
#include "writers.h"

namespace {

struct TemporaryName {
    std::string path = std::filesystem::temp_directory_path() / ("qvkit-test-" + std::to_string(getpid()));
    ~TemporaryName() { std::filesystem::remove(path); }
};

// Two columns whose lines arrive side by side, as from an engine that reads across the page, and a table.
struct Page {
    Typesetter text;
    atm::Page page;

    Page()
    {
        const int left = 100, right = 1300;
        text.line(0, left, 100, "Reading", 20, LETTER_STYLE_BOLD, 60);
        text.line(1, left + 40, 300, "The first words of", 10, 0, 20);
        text.line(2, right, 300, "the columns.", 10, 0, 20);
        text.line(1, left, 350, "this text are divi-", 10, 0, 20);
        text.line(2, right + 40, 350, "A new paragraph be-", 10, 0, 20);
        text.line(1, left, 400, "ded, and it goes on", 10, 0, 20);
        text.line(2, right, 400, "gins with an indent.", 10, 0, 20);
        text.line(3, 120, 1000, "Name", 10, 0, 20);
        text.line(3, 620, 1000, "1.50", 10, 0, 20);
        text.line(3, 120, 1100, "Other", 10, 0, 20);
        text.line(3, 600, 1100, "12.25", 10, 0, 20);
        page =
            text.page({zone({100, 90, 1100, 140}, 1), zone({100, 290, 500, 440}, 2), zone({1300, 290, 1720, 440}, 3),
                       zone({100, 980, 900, 1160}, 4, 't'), zone({1000, 980, 1700, 1500}, 5, 'g')},
                      {{100, 980, 500, 1070}, {500, 980, 900, 1070}, {100, 1070, 500, 1160}, {500, 1070, 900, 1160}});
    }
};

Document read_back(const std::string &file, Lines lines = Lines::FLOW)
{
    Document document;
    for (DocumentReader reader(file.c_str(), lines); reader.read_page(document);) {}
    return document;
}

// What a user gets of typed letters.
Document document_of(Typesetter text, const std::vector<atm::Zone> &zones, int language = -1, Lines lines = Lines::FLOW)
{
    atm::Page page = text.page(zones);
    std::vector<LETTER> sorted = atm::sort_page(page);
    page = text.page(zones);
    page.letters = sorted.data();
    atm::lay_out_page(page);
    const TemporaryName file;
    AtmPage header;
    header.language = language;
    REQUIRE(atm::append_to_file(file.path.c_str(), atm::page_records(page, header)) == ZOV_OK);
    return read_back(file.path, lines);
}

std::string plain_text(const Typesetter &text, const std::vector<atm::Zone> &zones, int language = -1)
{
    return write_text(document_of(text, zones, language));
}

} // namespace

TEST_CASE("letters are put into the order in which people read them")
{
    Page page;
    const std::vector<LETTER> sorted = atm::sort_page(page.page);
    CHECK(spell_out(sorted) == "Reading#The first words of|this text are divi-|ded, and it goes on#"
                               "the columns.¶A new paragraph be-|gins with an indent.#"
                               "Name#1.50#Other#12.25#");
    CHECK((sorted.back().ends & LETTER_END_PAGE) != 0);

    std::string words; // the last letter of each word
    for (const LETTER &letter : sorted) {
        char16_t c = 0;
        ChrConv2Unicode(letter.code, &c);
        if (letter.ends & LETTER_END_WORD)
            words += char(c);
    }
    CHECK(words == "getsfste,dtsne.Awhshn.e0r5");
}

TEST_CASE("rows of a table that came as text do not run on")
{
    const struct {
        const char *what;
        std::vector<const char *> lines;
        const char *text;
    } cases[] = {
        {"a ledger",
         {"Day    Account      Paid    Left", "02/6   Rent       128.40  371.60", "03/6   Ferry boy   62.15  309.45"},
         "Day Account Paid Left¶02/6 Rent 128.40 371.60¶03/6 Ferry boy 62.15 309.45#"},
        {"a timetable",
         {"07:15 08:40 11:05 14:30", "07:22 08:47 11:12 14:37"},
         "07:15 08:40 11:05 14:30¶07:22 08:47 11:12 14:37#"},
        {"pages of an index",
         {"Ships of the harbour 12, 14,", "117, 118, 206, 311, 412"},
         "Ships of the harbour 12, 14,|117, 118, 206, 311, 412#"},
        {"lines set even",
         {"THE   SHIPS   THAT   CAME   HERE", "SET   SAILS   FROM   FIVE   SEAS"},
         "THE SHIPS THAT CAME HERE|SET SAILS FROM FIVE SEAS#"},
    };
    for (const auto &[what, lines, expected] : cases) {
        CAPTURE(what);
        Typesetter text;
        for (size_t i = 0; i < lines.size(); ++i)
            text.line(0, 100, 100 + int(i) * Typesetter::LINE_STEP, lines[i]);
        atm::Page page = text.page({zone({100, 90, 800, 300}, 1)});
        CHECK(spell_out(atm::sort_page(page)) == expected);
    }
}

TEST_CASE("a table's word that touches a border stays whole")
{
    Typesetter text;
    text.line(0, 110, 100, "Radarman");
    text.line(0, 510, 100, "12.50");
    const LETTER &first = text.letters.front();
    const int border = first.left + first.width * 3 / 5;
    atm::Page page = text.page({zone({100, 80, 900, 160}, 1, 't')}, {{100, 80, border, 160}, {border, 80, 900, 160}});
    CHECK(spell_out(atm::sort_page(page)) == "Radarman|12.50#");
}

TEST_CASE("a page comes back from the result file")
{
    Page page;
    std::vector<LETTER> sorted = atm::sort_page(page.page);
    atm::Page laidOut = Page().page;
    laidOut.letters = sorted.data();
    atm::lay_out_page(laidOut);
    atm::find_table_tabs(laidOut);
    atm::adjust_text_zones(laidOut);
    const TemporaryName file;
    const std::string records = atm::page_records(laidOut, AtmPage());
    REQUIRE(atm::append_to_file(file.path.c_str(), records) == ZOV_OK);
    REQUIRE(atm::append_to_file(file.path.c_str(), records) == ZOV_OK);

    AtmReader reader(file.path.c_str());
    std::vector<LETTER> read;
    for (std::string tag = reader.GetTag(); !tag.empty(); tag = reader.GetTag()) {
        if (tag == "PDT")
            CHECK(reader.GetPage().zones == 5);
        else if (tag == "ZOV" || tag == "SHL")
            read.push_back(tag == "ZOV" ? reader.GetLetter() : reader.GetHyphen());
        else
            reader.SkipRecord();
    }
    std::erase_if(read, [](const LETTER &letter) { return letter.code == CHR_SPACE; });
    REQUIRE(read.size() == 2 * sorted.size());
    CHECK(std::memcmp(read.data(), sorted.data(), sorted.size() * sizeof(LETTER)) == 0);

    const Document document = read_back(file.path);
    REQUIRE(document.pages.size() == 2);
    CHECK(write_text({{document.pages[0]}}) == "Reading\n\n"
                                               "The first words of this text are divided, and it goes on the columns.\n"
                                               "A new paragraph begins with an indent.\n\n"
                                               "Name\t1.50\nOther\t12.25\n");
}

TEST_CASE("lines that end on purpose stay lines, others flow")
{
    struct Line {
        int x;
        const char *text;
        int size = 10;
        uint8_t style = 0;
    };
    const struct {
        const char *what;
        std::vector<Line> lines; // of a block above a column of flowing text
        const char *text;
    } cases[] = {
        {"an address",
         {{100, "Eleanor Whitcombe"}, {100, "Public Library"}, {100, "Brunswick, Maine"}},
         "Eleanor Whitcombe\nPublic Library\nBrunswick, Maine\n"},
        {"a signature on the right",
         {{1020, "R. M. Thorne"}, {900, "Boston, June 1931"}},
         "R. M. Thorne\nBoston, June 1931\n"},
        {"a conversation",
         {{140, "\"You have a letter from the"},
          {100, "harbour,\" he said."},
          {140, "\"From whom?\""},
          {140, "\"I cannot say.\""}},
         "\"You have a letter from the harbour,\" he said.\n\"From whom?\"\n\"I cannot say.\"\n"},
        {"a title in two sizes",
         {{500, "CHAPTER THREE", 16}, {460, "A letter arrives", 11}},
         "CHAPTER THREE\nA letter arrives\n"},
        {"numbered items",
         {{100, "1. Continue the sampling"}, {160, "at all stations"}, {100, "2. Publish what is found"}},
         "1. Continue the sampling at all stations\n2. Publish what is found\n"},
        {"references",
         {{100, "[3] Eleanor Whitcombe, Paul Harbour, Mary Thorne and John"},
          {160, "Ashby, Boston 1931"},
          {100, "[4] R. M. Thorne, 1932"},
          {100, "[5] Ships"}},
         "[3] Eleanor Whitcombe, Paul Harbour, Mary Thorne and John Ashby, Boston 1931\n"
         "[4] R. M. Thorne, 1932\n[5] Ships\n"},
        {"a table of contents",
         {{100, "The Harbour in Winter           1"}, {100, "Ships and Their Names          17"}},
         "The Harbour in Winter 1\nShips and Their Names 17\n"},
        {"an address with a short name and one for mail",
         {{100, "A. Lee"}, {100, "Department of Harbour Records"}, {100, "7 Mill Lane"}, {100, "post@harbour.example"}},
         "A. Lee\nDepartment of Harbour Records\n7 Mill Lane\npost@harbour.example\n"},
        {"an address with abbreviations",
         {{100, "Mostowa Elektro"},
          {100, "z. Hd. Frau Weiss"},
          {100, "c/o Baker"},
          {100, "ul. Mostowa 5"},
          {100, "tel. 22 826"}},
         "Mostowa Elektro\nz. Hd. Frau Weiss\nc/o Baker\nul. Mostowa 5\ntel. 22 826\n"},
        {"a sentence that ends with the first word of a line",
         {{100, "The owners of the mills beside the harbour feed"}, {100, "them. Please do not."}},
         "The owners of the mills beside the harbour feed them. Please do not.\n"},
        {"sums that end with their column",
         {{500, "Total without tax          4 153.15"},
          {500, "Tax 20 %                     872.16"},
          {500, "Total with tax             5 025.31"}},
         "Total without tax 4 153.15\nTax 20 % 872.16\nTotal with tax 5 025.31\n"},
        {"leaders to prices",
         {{100, "Rye bread etc. ............... 2.50"}, {100, "Tea . . . . . . . . . . . . . 1.20"}},
         "Rye bread etc. ..... 2.50\nTea ..... 1.20\n"},
        {"a heading above a small letter",
         {{100, "NAME"}, {100, "otter, an animal of clear rivers"}},
         "NAME\notter, an animal of clear rivers\n"},
        {"a hollow bullet",
         {{100, "o   upper mill on the river"}, {100, "o   lower mill"}},
         "o upper mill on the river\no lower mill\n"},
        {"numbers", {{1100, "845.50"}, {1100, "600.00"}, {1100, "312.20"}}, "845.50\n600.00\n312.20\n"},
        {"an item over several lines",
         {{100, "1. name the changes you made to"}, {160, "each of the files"}, {100, "2. keep this list"}},
         "1. name the changes you made to each of the files\n2. keep this list\n"},
        {"an index",
         {{100, "anchors, 12, 40"},
          {100, "boats, 7"},
          {100, "canals, 3, 31, 45, 60, 61,"},
          {180, "78"},
          {100, "dunes, 9"}},
         "anchors, 12, 40\nboats, 7\ncanals, 3, 31, 45, 60, 61, 78\ndunes, 9\n"},
        {"an index with leaders",
         {{100, "anchors ............. 12, 40"},
          {100, "boats .................... 7"},
          {100, "canals ............. 3, 31"}},
         "anchors ..... 12, 40\nboats ..... 7\ncanals ..... 3, 31\n"},
        {"a narrow column",
         {{100, "The tide that takes the"}, {100, "summer sand will bring"}, {100, "it back in May"}},
         "The tide that takes the summer sand will bring it back in May\n"},
    };
    const std::string column = "This column is much wider than what stands above it, so";
    for (const auto &c : cases) {
        CAPTURE(c.what);
        Typesetter text;
        RECT around{2400, 100, 0, 100};
        for (const Line &line : c.lines) {
            text.line(0, line.x, around.bottom, line.text, line.size, line.style);
            around.bottom += Typesetter::LINE_STEP;
            around.left = std::min(around.left, line.x);
            around.right = std::max(around.right, text.letters.back().left + Typesetter::WIDTH);
        }
        text.line(1, 100, 700, column);
        text.line(1, 100, 750, "that the words there had room enough.");
        CHECK(plain_text(text, {zone(around, 0), zone({100, 700, 1260, 800}, 1)}) ==
              std::string(c.text) + "\n" + column + " that the words there had room enough.\n");
    }
}

TEST_CASE("paragraphs stay whole where they look like their page, as word processors set them")
{
    struct Line {
        int x, y;
        const char *text;
        int zone = 0;
        uint8_t style = 0;
    };
    const struct {
        const char *what;
        std::vector<Line> lines;
        const char *text; // a line for each paragraph
    } cases[] = {
        {"items whose text stands behind a tab",
         {{100, 100, "1.     Two lamps"},
          {100, 150, "2.     The map of all the rivers between the old mill and"},
          {240, 200, "the harbour"},
          {100, 250, "3.     Rope"}},
         "1. Two lamps\n2. The map of all the rivers between the old mill and the harbour\n3. Rope\n"},
        {"an item that goes on with a name",
         {{100, 100, "1. Two lamps, and all of the oil in the harbour of Bath."},
          {100, 150, "2. The map of all the rivers between the old mill and"},
          {160, 200, "Boston, with a list of the bridges and of the old mills"},
          {160, 250, "beside them."}},
         "1. Two lamps, and all of the oil in the harbour of Bath.\n2. The map of all the rivers between the old mill "
         "and Boston, with a list of the bridges and of the old mills beside them.\n"},
        {"a last word that came as a block of its own",
         {{100, 100, "The ships came back in May, with all their sails torn,"},
          {100, 190, "and nobody in the harbour knew where they had been"},
          {100, 280, "lost.", 1}},
         "The ships came back in May, with all their sails torn, and nobody in the harbour knew where they had been "
         "lost.\n"},
        {"lines with a free one between them",
         {{160, 100, "The ships came back in May, when nobody waited for them."},
          {100, 200, "Boston had been told that they were lost in the storm of"},
          {100, 300, "March, and had mourned their captains and all of the men."},
          {160, 400, "Nobody asked them for a year."}},
         "The ships came back in May, when nobody waited for them. Boston had been told that they were lost in the "
         "storm of March, and had mourned their captains and all of the men.\nNobody asked them for a year.\n"},
        {"an indented text below an indented greeting",
         {{160, 100, "Madam,"},
          {160, 150, "The ships came back in May, with all their sails torn,"},
          {100, 200, "and nobody in the harbour knew where they had been lost."},
          {100, 250, "We ask for your help, as the men have been without bread"},
          {100, 300, "for weeks."}},
         "Madam,\nThe ships came back in May, with all their sails torn, and nobody in the harbour knew where they had "
         "been lost. We ask for your help, as the men have been without bread for weeks.\n"},
        {"a heading above a text that goes on with names",
         {{100, 100, "Ships", 0, LETTER_STYLE_BOLD},
          {100, 150, "The ships came back in May, with the sails all torn, to"},
          {100, 200, "Boston harbour."},
          {100, 250, "Mills", 0, LETTER_STYLE_BOLD},
          {100, 300, "The mills stood still, and all of the corn was bought by"},
          {100, 350, "Paul Mason."}},
         "Ships\nThe ships came back in May, with the sails all torn, to Boston harbour.\nMills\nThe mills stood "
         "still, and all of the corn was bought by Paul Mason.\n"},
        {"a heading above two items",
         {{100, 100, "Ships", 0, LETTER_STYLE_BOLD},
          {100, 150, "A walk along the river to the mill, with Dr Paul Mason"},
          {100, 200, "Birds of the harbour, for all children, with Ann Thorne"}},
         "Ships\nA walk along the river to the mill, with Dr Paul Mason\nBirds of the harbour, for all children, with "
         "Ann Thorne\n"},
        {"a price below a dish, both centred",
         {{100, 100, "Trout with lemon, and a green salad of our own garden"}, {580, 150, "12.50"}},
         "Trout with lemon, and a green salad of our own garden\n12.50\n"},
        {"a book whose first line ends with its title",
         {{100, 100, "Mason, P. (2011). Who owned the mills on the old river?"}, {160, 150, "Oxford: Harbour Press."}},
         "Mason, P. (2011). Who owned the mills on the old river? Oxford: Harbour Press.\n"},
    };
    for (const auto &c : cases) {
        CAPTURE(c.what);
        Typesetter text;
        std::vector<atm::Zone> zones;
        for (const Line &line : c.lines) {
            if (line.zone == int(zones.size()))
                zones.push_back(zone({100, line.y, 1260, line.y}, line.zone));
            zones.back().rect.bottom = line.y + 40;
            text.line(line.zone, line.x, line.y, line.text, 10, line.style, line.style ? 60 : 20);
        }
        const Document document = document_of(text, zones, -1, Lines::IN_PLACE);
        std::string paragraphs;
        for (const TextBlock &block : document.pages[0].blocks) {
            for (const TextParagraph &paragraph : block.paragraphs)
                paragraphs += paragraph.text() + "\n";
        }
        CHECK(paragraphs == c.text);
    }
}

TEST_CASE("a sentence below a space begins a paragraph, also where the line above is full")
{
    Typesetter text;
    const std::pair<int, const char *> lines[] = {{100, "The ships came back in May, with all their sails torn,"},
                                                  {150, "and nobody in the harbour knew where they had been lost."},
                                                  {220, "Nobody asked them for a year. Then a letter came from the"},
                                                  {270, "north, and the children read it."}};
    for (const auto &[y, line] : lines)
        text.line(0, 100, y, line);
    CHECK(plain_text(text, {zone({100, 100, 1260, 310}, 0)}) ==
          "The ships came back in May, with all their sails torn, and nobody in the harbour knew where they had been "
          "lost.\n\n"
          "Nobody asked them for a year. Then a letter came from the north, and the children read it.\n");
}

TEST_CASE("paragraphs stand as far inside their column as on the page")
{
    Typesetter text;
    const std::pair<int, const char *> lines[] = {
        {100, "This column is much wider than what stands inside it, and"},
        {100, "its lines begin at the margin."},
        {160, "A new paragraph begins with an indent, whatever it may be"},
        {100, "about, and ends here."},
        {200, "What others wrote stands further inside, with"},
        {200, "all of its lines, and ends here."},
        {100, "a)    An item of a list, with its text further inside and"},
        {220, "not below its mark."},
        {100, "b)    A short one."},
    };
    int y = 100;
    for (const auto &[x, line] : lines)
        text.line(0, x, y += Typesetter::LINE_STEP, line);
    const Document document = document_of(text, {zone({100, 100, 1260, y + 40}, 0)});
    std::string indents; // of the paragraph and of its first line
    for (const TextParagraph &p : document.pages[0].blocks[0].paragraphs)
        indents += std::to_string(p.leftIndent) + (p.item ? " item " : " ") + std::to_string(p.firstIndent) + "; ";
    CHECK(indents == "0 0; 0 288; 480 0; 576 item -576; 576 item -576; ");
}

TEST_CASE("words of a running head keep their places")
{
    Typesetter text;
    text.line(0, 100, 100, "Ships" + std::string(20, ' ') + "The Harbour" + std::string(18, ' ') + "1931");
    text.line(1, 100, 300, "This column is much wider than what stands above it, so");
    text.line(1, 100, 350, "that the words there had room enough.");
    const Document document = document_of(text, {zone({100, 100, 1260, 140}, 0), zone({100, 300, 1260, 390}, 1)});
    std::string places;
    for (const TextRun &run : document.pages[0].blocks[0].paragraphs[0].runs)
        places += run.text + std::to_string(run.place) + "; ";
    CHECK(places == "Ships 0; The 2400; Harbour 0; 1931-1; ");
}

TEST_CASE("a sentence goes on below a quotation, and not past the text of another heading")
{
    struct Case {
        const char *what, *between, *below, *text;
    };
    for (const Case &k :
         {Case{"a quotation", "Nobody sleeps", "where the harbour ends and the sea begins, as they say.",
               "The road that leads from the old mill down to the place where the harbour ends and the sea begins, as "
               "they "
               "say.\n\nNobody sleeps\n\nwith many other things that nobody had ever asked for.\n"},
          Case{"a heading", "News from Bath", "Three ships came in on Monday and were all full of tea.",
               "The road that leads from the old mill down to the place\n\nNews from Bath\n\nThree ships came in on "
               "Monday "
               "and were all full of tea.\n\nwith many other things that nobody had ever asked for.\n"}}) {
        CAPTURE(k.what);
        Typesetter text;
        text.line(0, 100, 100, "The road that leads from the");
        text.line(0, 100, 150, "old mill down to the place");
        text.line(1, 100, 300, k.between, 18);
        const std::string below = k.below;
        const size_t middle = below.find(' ', below.size() / 2);
        text.line(1, 100, 400, below.substr(0, middle));
        text.line(1, 100, 450, below.substr(middle + 1));
        text.line(2, 800, 100, "with many other things that");
        text.line(2, 800, 150, "nobody had ever asked for.");
        CHECK(plain_text(text, {zone({100, 100, 680, 190}, 0), zone({100, 300, 680, 490}, 1),
                                zone({800, 100, 1380, 190}, 2)}) == k.text);
    }
}

TEST_CASE("text beside a quotation and below it are each as wide as on the page")
{
    const std::pair<int, int> widths[] = {{30, 60}, {60, 60}, {60, 30}}; // of the upper and the lower lines, in letters
    for (const auto &[upper, lower] : widths) {
        CAPTURE(upper);
        CAPTURE(lower);
        Typesetter text;
        for (int line = 0; line < 6; ++line) {
            std::string words;
            for (const int width = line < 3 ? upper : lower; int(words.size()) < width;)
                words += "words ";
            text.line(line / 3, 100, 100 + 50 * line, words);
        }
        const int letter = Typesetter::WIDTH;
        const Document document = document_of(
            text, {zone({100, 100, 100 + upper * letter, 240}, 0), zone({100, 250, 100 + lower * letter, 390}, 1)}, -1,
            Lines::IN_PLACE);
        size_t frames = 0;
        for (const TextBlock &block : document.pages[0].blocks)
            frames += !block.paragraphs.empty();
        CHECK(frames == (upper == lower ? 1 : 2));
    }
}

TEST_CASE("the caption of a table does not go on in the text below it")
{
    Typesetter text;
    text.line(0, 200, 100, "Table 1.2: Ships");
    text.line(1, 100, 300, "many other things that nobody had");
    text.line(1, 100, 350, "ever asked for.");
    CHECK(plain_text(text, {zone({200, 100, 540, 140}, 0), zone({100, 300, 780, 390}, 1)}) ==
          "Table 1.2: Ships\n\nmany other things that nobody had ever asked for.\n");
}

TEST_CASE("hyphens that belong to a word stay when a line ends there")
{
    enum { English, German };
    REQUIRE(SpellInit() == ZOV_OK);
    Typesetter text;
    text.line(0, 100, 100, "the third-");
    text.line(0, 100, 150, "party under-");
    text.line(0, 100, 200, "standing of");
    const std::vector<atm::Zone> zones = {zone({100, 100, 350, 250}, 0)};
    CHECK(plain_text(text, zones, English) == "the third-party understanding of\n");
    CHECK(plain_text(text, zones, German) == "the thirdparty understanding of\n");
    SpellQuit();
}

TEST_CASE("an address in lines of one length stays lines, and a title of as many does not")
{
    const auto text_with = [](int size) {
        Typesetter text;
        text.line(0, 100, 100, "Mrs Susan Achterberg", size);
        text.line(0, 100, 150, "The Lodge, Kea Roads", size);
        text.line(0, 100, 200, "Truro TR3 6AX Kernow", size);
        for (int y = 100; y < 300; y += Typesetter::LINE_STEP)
            text.line(1, 520, y, "for the sharpening of sixty scythes and the mending of all");
        return plain_text(text, {zone({100, 100, 500, 230}, 0), zone({520, 100, 1680, 280}, 1)});
    };
    CHECK(text_with(10).starts_with("Mrs Susan Achterberg\nThe Lodge, Kea Roads\nTruro TR3 6AX Kernow\n"));
    CHECK(text_with(20).starts_with("Mrs Susan Achterberg The Lodge"));
}

TEST_CASE("verse whose lines are counted in the margin keeps them")
{
    const auto text_with = [](const char *second, const char *third) {
        Typesetter text;
        text.line(0, 100, 100, "the harbour lights were low that night      40");
        text.line(0, 100, 150, "throughout the town, and we who waited");
        text.line(0, 100, 200, "understood that nobody would come with");
        text.line(0, 100, 250, std::string("provisions from the ships before the        ") + second);
        text.line(0, 100, 300, "afternoon, when the tide had turned and");
        text.line(0, 100, 350, "fishermen came home past every rock and");
        text.line(0, 100, 400, std::string("lighthouse of the coast, as they had done   ") + third);
        return plain_text(text, {zone({100, 100, 1020, 430}, 0)});
    };
    const auto lines = [](const std::string &text) { return std::count(text.begin(), text.end(), '\n'); };
    CHECK(lines(text_with("43", "46")) == 7);
    CHECK(lines(text_with("12", "46")) < 7);
}

TEST_CASE("an address is not set to the right because two of its lines end at one place")
{
    Typesetter text;
    text.line(0, 100, 100, "Northern Ocean Shipping Company");
    text.line(0, 240, 150, "Harbour Container Lines.");
    text.line(0, 100, 200, "Floor 12");
    text.line(0, 100, 250, "Ocean Place");
    text.line(0, 100, 300, "Truro");
    const Document document = document_of(text, {zone({100, 100, 720, 340}, 0)});
    for (const TextParagraph &paragraph : document.pages.front().blocks.front().paragraphs)
        CHECK(paragraph.alignment != RIGHT);
}

TEST_CASE("a sender's address beside a heading keeps its lines")
{
    Typesetter text;
    text.line(0, 100, 100, "INVOICE", 18);
    text.line(1, 1100, 100, "Ashby Lamps Ltd");
    text.line(1, 1120, 150, "7 Harbour Road");
    text.line(1, 1080, 200, "Northport NP3 4Q");
    CHECK(plain_text(text, {zone({100, 100, 240, 140}, 0), zone({1080, 100, 1400, 240}, 1)}) ==
          "INVOICE\n\nAshby Lamps Ltd\n7 Harbour Road\nNorthport NP3 4Q\n");
}

TEST_CASE("text goes on in the next column, not the heading above it")
{
    Typesetter text;
    text.line(0, 100, 100, "Further information and comments that", 8);
    text.line(0, 100, 150, "were invited from the public by us", 8);
    text.line(1, 100, 250, "We invite you to write to us about the");
    text.line(1, 100, 300, "parts that you know. Name a page of the");
    text.line(2, 1500, 100, "proposal and tell us the reason for the", 9); // sizes are measured, and differ a little
    text.line(2, 1500, 150, "change, and send a copy to the harbour.", 9);
    CHECK(plain_text(text,
                     {zone({100, 100, 900, 190}, 0), zone({100, 250, 900, 340}, 1), zone({1500, 100, 2300, 190}, 2)}) ==
          "Further information and comments that were invited from the public by us\n\n"
          "We invite you to write to us about the parts that you know. Name a page of the "
          "proposal and tell us the reason for the change, and send a copy to the harbour.\n");
}

TEST_CASE("a list and the text above it keep their ways within one block")
{
    Typesetter text;
    text.line(0, 100, 100, "Please send what is named below to the harbour office");
    text.line(0, 100, 150, "Before the ship has left");
    for (int i = 0; i < 4; ++i)
        text.line(0, 100, 250 + 50 * i, i % 2 ? "A map" : "Two lamps");
    text.line(1, 100, 450, "Rope"); // came as a block of its own
    CHECK(plain_text(text, {zone({100, 100, 1260, 430}, 0), zone({100, 450, 180, 480}, 1)}) ==
          "Please send what is named below to the harbour office Before the ship has left\n\n"
          "Two lamps\nA map\nTwo lamps\nA map\nRope\n");
}

TEST_CASE("what stands behind its label in each line stays beside it")
{
    Typesetter text;
    text.line(0, 100, 100, "May to August          9 to 19");
    text.line(0, 100, 150, "September to April     10 to 16");
    text.line(0, 100, 200, "Christmas              closed");
    CHECK(plain_text(text, {zone({100, 100, 720, 240}, 0)}) ==
          "May to August 9 to 19\nSeptember to April 10 to 16\nChristmas closed\n");
}

TEST_CASE("prices that came as a column of their own stand behind the dots that lead to them")
{
    Typesetter text;
    text.line(0, 100, 100, "Rye bread .........");
    text.line(0, 100, 150, "Tea ...............");
    text.line(1, 900, 101, "2.50");
    text.line(1, 900, 151, "1.20");
    CHECK(plain_text(text, {zone({100, 100, 500, 190}, 0), zone({900, 100, 980, 190}, 1)}) ==
          "Rye bread ..... 2.50\nTea ..... 1.20\n");

    Typesetter total; // two numbers beside one line
    total.line(0, 100, 100, "Total .............");
    total.line(1, 900, 101, "12");
    total.line(1, 700, 102, "7");
    CHECK(plain_text(total, {zone({100, 100, 500, 140}, 0), zone({700, 100, 980, 140}, 1)}).starts_with("Total ....."));
}

TEST_CASE("two columns that dots join are lines of contents, no table")
{
    std::vector<TextBlock> page;
    const auto cell = [](const char *text, int left) {
        TextParagraph paragraph;
        TextLine &line = paragraph.lines.emplace_back();
        line.runs = {{{}, text}};
        line.left = left;
        line.right = left + 200;
        line.baseline = line.height = 30;
        return std::vector<TextParagraph>{paragraph};
    };
    const auto text_of_rows = [&page](std::vector<TableRow> rows) {
        page.assign(1, {});
        page[0].rows = std::move(rows);
        let_text_flow(page, -1, 300);
        Document document;
        document.pages.resize(1);
        document.pages[0].blocks = page;
        return write_text(document);
    };
    CHECK(text_of_rows({{{cell("Ropes", 100), cell("7", 900)}, {}},
                        {{cell("Knots . . . . . . . . .", 100), cell("....... 9", 900)}, {}},
                        {{cell("Sails .................", 100), cell("12", 900)}, {}}}) ==
          "Ropes 7\nKnots ..... 9\nSails ..... 12\n");
    text_of_rows({{{cell("Knots ............", 100)}, {}}, {{cell("Sails ............", 100)}, {}}});
    CHECK(page[0].rows.empty()); // also when the numbers stand in the same cells
}

TEST_CASE("the words above a table do not go on in the footer below it")
{
    REQUIRE(ChrInit() == ZOV_OK);
    const auto paragraph = [](std::initializer_list<const char *> lines) {
        TextParagraph result;
        for (const char *text : lines) {
            TextLine &line = result.lines.emplace_back();
            line.runs = {{{}, text}};
            line.runs.back().style.size = 20;
            ChrConvFromUnicode(char16_t(text[0]), &line.first);
            ChrConvFromUnicode(char16_t(text[std::strlen(text) - 1]), &line.last);
            line.right = line.firstWord = 200;
        }
        return result;
    };
    std::vector<TextBlock> page(3);
    page[0].paragraphs = {paragraph({"Accumulated other", "reserves"})};
    page[1].rows.resize(1);
    page[2].paragraphs = {paragraph({"HARBOUR REPORT 63"})};
    let_text_flow(page, -1, 300);
    CHECK(page[2].paragraphs.size() == 1);
}

TEST_CASE("the lines of a program stay lines")
{
    Typesetter text;
    int y = 100;
    for (const auto &[x, line] : {std::pair{100, "total = 0"},
                                  {100, "with open(name) as file:"},
                                  {180, "for line in file:"},
                                  {260, "total += 1"},
                                  {100, "end"}})
        text.line(0, x, y += Typesetter::LINE_STEP, line, 10, LETTER_STYLE_SERIF);
    CHECK(plain_text(text, {zone({100, 150, 660, y + 30}, 0)}) ==
          "total = 0\nwith open(name) as file:\nfor line in file:\ntotal += 1\nend\n");
}

TEST_CASE("strokes of a drawing are no text")
{
    const struct {
        const char *text;
        int size;
        bool scrap;
    } cases[] = {{"\"> & i", 90, true},
                 {"Wy NN ie MRA", 90, true},
                 {"\"> & i", 20, false},
                 {"SALE", 90, false},
                 {"3", 90, false}};
    for (const auto &c : cases) {
        CAPTURE(c.text);
        TextBlock block;
        block.paragraphs.resize(1);
        block.paragraphs[0].lines.resize(1);
        block.paragraphs[0].lines[0].runs = {{{.size = c.size}, c.text}};
        CHECK(is_scrap_of_drawing(block, 10) == c.scrap);
    }
}

TEST_CASE("numbers of a table column stand on one side")
{
    enum { Left, Right };
    std::vector<TableRow> rows;
    for (const auto &[first, alignment] : {std::pair{u'W', Left}, {u'1', Left}, {u'7', Right}, {u'3', Left}}) {
        TextParagraph paragraph;
        paragraph.alignment = alignment;
        TextLine &line = paragraph.lines.emplace_back();
        line.first = line.last = U2I(first);
        rows.push_back({{{paragraph}}, {}});
    }
    align_numbers(rows);
    std::vector<int> sides;
    for (const TableRow &row : rows)
        sides.push_back(row.cells[0][0].alignment);
    CHECK(sides == std::vector<int>{Left, Right, Right, Right});

    int right = 200; // they begin at one place, as codes of articles do
    for (TableRow &row : rows) {
        TextLine &line = row.cells[0][0].lines[0];
        line.left = 100;
        line.right = right += 40;
        line.firstWord = line.right - line.left;
        line.height = 30;
    }
    align_numbers(rows);
    for (const TableRow &row : rows)
        CHECK(row.cells[0][0].alignment == Left);
}

TEST_CASE("text that is wrapped in a table cell flows")
{
    Typesetter text;
    text.line(0, 100, 100, "Two wells ran dry in Au-");
    text.line(0, 100, 150, "gust, and the water of a");
    text.line(0, 100, 200, "third one was brown.");
    CHECK(plain_text(text, {zone({80, 90, 620, 250}, 0, 't')}) ==
          "Two wells ran dry in August, and the water of a third one was brown.\n");
}

TEST_CASE("many titles with their authors, one below the other")
{
    Typesetter text;
    std::string expected;
    int y = 100;
    for (int i = 0; i < 20; ++i) {
        text.line(0, 500, y, "A LETTER ARRIVES", 16);
        text.line(0, 460, y + Typesetter::LINE_STEP, "Eleanor Whitcombe", 11);
        expected += "A LETTER ARRIVES\nEleanor Whitcombe\n";
        y += 2 * Typesetter::LINE_STEP;
    }
    CHECK(plain_text(text, {zone({100, 100, 1260, y}, 0)}) == expected);
}

TEST_CASE("an initial is read with the first line beside it")
{
    enum { OwnLine, SecondLine, Last };
    for (int place : {OwnLine, SecondLine, Last}) { // where the engine read it
        CAPTURE(place);
        Typesetter text;
        auto initial = [&text] {
            text.line(0, 100, 300, "T", 40);
            text.letters.back().width = 100;
            text.letters.back().height = text.letters.back().baseline = 130;
        };
        if (place == OwnLine)
            initial();
        text.line(0, 220, 300, "he boat came when the");
        if (place == SecondLine) {
            initial();
            text.letters.back().ends = 0;
        }
        text.line(0, 220, 350, "fog still lay upon the");
        text.line(0, 100, 450, "water and the gulls slept.");
        if (place == Last)
            initial();
        CHECK(plain_text(text, {zone({100, 300, 660, 480}, 0)}) ==
              "The boat came when the fog still lay upon the water and the gulls slept.\n");
    }
}

TEST_CASE("damaged result files end in a status")
{
    Page page;
    std::vector<LETTER> sorted = atm::sort_page(page.page);
    page.page.letterCount = 0;
    const std::string whole = atm::page_records(page.page, AtmPage());
    const TemporaryName file;
    for (size_t length = 0; length < whole.size(); length += 7) {
        std::ofstream(file.path, std::ios::binary).write(whole.data(), std::streamsize(length));
        CHECK_THROWS_AS(read_back(file.path), AtmError);
    }
    std::ofstream(file.path) << "no result file at all";
    CHECK_THROWS_AS(read_back(file.path), AtmError);
}

TEST_CASE("weights decide what is bold")
{
    struct {
        std::vector<int> weights;
        std::string bold; // as decided
    } cases[] = {
        {{20, 20, 21, 60, 61, 20}, "...BB."},
        {{20, 20, 20, 20}, "...."},
        {{0, 0, 0}, "..."},
    };
    for (auto &c : cases) {
        std::vector<LETTER> letters(c.weights.size());
        for (size_t i = 0; i < letters.size(); ++i)
            letters[i].weight = uint8_t(c.weights[i]);
        BoldIgazit(letters.data(), int32_t(letters.size()));
        std::string bold;
        for (const LETTER &letter : letters)
            bold += letter.style & LETTER_STYLE_BOLD ? 'B' : '.';
        CHECK(bold == c.bold);
    }
}

TEST_CASE("sizes that nearly agree become one")
{
    std::vector<LETTER> letters(12);
    const int sizes[] = {10, 10, 10, 8, 9, 11, 12, 13, 20, 20, 255, 13};
    for (size_t i = 0; i < letters.size(); ++i)
        letters[i].size = uint8_t(sizes[i]);
    CharSimit(letters.data(), 12, 300);
    std::vector<int> result;
    for (const LETTER &letter : letters)
        result.push_back(letter.size);
    CHECK(result == std::vector<int>{10, 10, 10, 10, 10, 10, 10, 13, 20, 20, 255, 13});
}
