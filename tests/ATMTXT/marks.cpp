// Marks around what may be misread, from the result file to the document.
#include <algorithm>
#include <doctest/doctest.h>
#include <filesystem>
#include <unistd.h>

#include "ATMTXT/insert_marks.h"
#include "ATMTXT/page_writer.h"
#include "imf.h"
#include "img.h"
#include "reader/document_reader.h"
#include "typesetter.h"
#include "words/placed_words.h"
#include "writers.h"

namespace {

enum { RED = 12, BLUE = 9 };

// "wrold" is no word, and its "r" may be another letter; "misspelt" goes on in the next line.
struct Result {
    std::string file = std::filesystem::temp_directory_path() / ("qvkit-marks-" + std::to_string(getpid()));

    Result()
    {
        REQUIRE(ChrInit() == ZOV_OK);
        Typesetter text;
        text.line(0, 100, 100, "Tha wrold has a lot of miss-");
        text.line(0, 100, 150, "pelt words, and some more.");
        for (const auto &[first, last] : {std::pair{0, 3}, {3, 8}, {17, 26}}) { // words, without their spaces
            for (int i = first; i < last; ++i)
                text.letters[size_t(i)].doubt = LETTER_DOUBT_WORD;
        }
        text.letters[4].doubt |= LETTER_DOUBT_SUSPECT;
        text.line(1, 100, 400, "Name");
        text.line(1, 600, 400, "1x");
        text.letters.back().code = CHR_REJECTED;
        atm::Page page = text.page({zone({100, 100, 660, 190}, 0), zone({100, 390, 900, 440}, 1, 't')},
                                   {{100, 390, 500, 440}, {500, 390, 900, 440}});
        std::vector<LETTER> sorted = atm::sort_page(page);
        page = text.page({zone({100, 100, 660, 190}, 0), zone({100, 390, 900, 440}, 1, 't')},
                         {{100, 390, 500, 440}, {500, 390, 900, 440}});
        page.letters = sorted.data();
        atm::lay_out_page(page);
        atm::find_table_tabs(page);
        REQUIRE(atm::append_to_file(file.c_str(), atm::page_records(page, AtmPage())) == ZOV_OK);
    }
    ~Result() { std::filesystem::remove(file); }

    Document document(const OUTMARK &mark) const
    {
        const MarkedResult marked(file, mark);
        REQUIRE(marked.status() == ZOV_OK);
        Document document;
        for (DocumentReader reader(marked.name().c_str()); reader.read_page(document);) {}
        return document;
    }
};

} // namespace

TEST_CASE("misread letters and words have their colours, and no others")
{
    const Result result;
    OUTMARK mark{};
    mark.Col_SuspCharacter = mark.Col_RejectionSymbol = RED;
    mark.Col_SuspWord = BLUE;
    std::string colored;
    const auto collect = [&colored](const std::vector<TextParagraph> &paragraphs) {
        for (const TextParagraph &paragraph : paragraphs) {
            for (const TextRun &run : paragraph.runs) {
                if (run.style.color)
                    colored += (run.style.color == RED ? "red " : "blue ") + run.text + "|";
            }
        }
    };
    const Document document = result.document(mark);
    for (const TextBlock &block : document.pages[0].blocks) {
        collect(block.paragraphs);
        for (const TableRow &row : block.rows)
            std::for_each(row.cells.begin(), row.cells.end(), collect);
    }
    CHECK(colored == "blue Tha|blue w|red r|blue old|blue miss|blue pelt|red \uFFFD|");

    const MarkedResult marked(result.file, mark); // for documents that look like the page
    PlacedPage page;
    REQUIRE(PlacedPages(marked.name().c_str()).read(page));
    CHECK(page.words[1].colors == std::vector<int>{BLUE, RED, BLUE, BLUE, BLUE});
    CHECK(page.words[2].colors.empty());
}

TEST_CASE("texts stand around what they mark and tear nothing apart")
{
    const Result result;
    const std::string plain = "Tha wrold has a lot of misspelt words, and some more.\n\nName\t1\uFFFD\n";
    CHECK(write_text(result.document({})) == plain);

    OUTMARK words{};
    words.texts[0] = u"?";
    words.texts[1] = u"!";
    words.texts[3] = u"<";
    words.texts[4] = u"> ";
    CHECK(write_text(result.document(words)) ==
          "<Tha>  <w?rold>  has a lot of <misspelt>  words, and some more.\n\nName\t1!\uFFFD\n");

    OUTMARK all{};
    std::fill(std::begin(all.texts), std::end(all.texts), u"~");
    std::string marked = write_text(result.document(all));
    CHECK(marked == "~\n\n~~~~Tha~ ~w~rold~ has a lot of ~miss~~pelt~ words, and some more.~~\n\n~\n\n"
                    "~~~~Name~~\t~~1~\uFFFD~~~\n\n~~\n");

    std::fill(std::begin(all.texts) + 12, std::end(all.texts), nullptr); // these have paragraphs of their own
    marked = write_text(result.document(all));
    std::erase(marked, '~');
    CHECK(marked == plain);
}

// A chart was read as two pictures and a label, a signature as a word, and a ruling line parts the page.
TEST_CASE("texts around zones and pages stay around them where the document has other blocks than the page has zones")
{
    REQUIRE(ChrInit() == ZOV_OK);
    const std::string file = std::filesystem::temp_directory_path() / ("qvkit-zones-" + std::to_string(getpid())),
                      scan = file + ".tif";
    CImage image(1);
    REQUIRE(image.Create({2400, 3300}, {300, 300}, 8));
    REQUIRE(ImfSave(scan.c_str(), FF_TIFNO, image.Handle(), 0) == ZOV_OK);
    Typesetter text;
    text.line(0, 100, 100, "Rain");
    text.line(1, 300, 500, "May");
    text.line(2, 100, 1100, "It was dry.");
    text.line(6, 100, 2100, "Ans");
    atm::Page page =
        text.page({zone({100, 100, 180, 130}, 0), zone({300, 500, 360, 530}, 1), zone({100, 1100, 320, 1130}, 2),
                   zone({100, 300, 400, 900}, 3, 'g'), zone({400, 300, 700, 900}, 4, 'g'),
                   zone({100, 1300, 700, 1900}, 5, 'g'), zone({100, 2100, 160, 2130}, 6)});
    page.drawings = {{100, 300, 700, 900}, {90, 2000, 500, 2200}};
    page.rules = {{100, 200, 2000, 204}};
    AtmPage header;
    header.file = header.original = scan;
    header.bitsPerPixel = 8;
    atm::lay_out_page(page);
    REQUIRE(atm::append_to_file(file.c_str(), atm::page_records(page, header)) == ZOV_OK);

    OUTMARK mark{};
    mark.texts[5] = u"<"; // pictures have no lines
    mark.texts[6] = u">";
    mark.texts[11] = u"[";
    mark.texts[12] = u"]";
    mark.texts[13] = u"(";
    mark.texts[14] = u")";
    const MarkedResult marked(file, mark);
    for (const auto &[lines, expected] :
         {std::pair<Lines, std::string>{Lines::FLOW,
                                        "( [<Rain> ] picture [<It was dry.> ] [] [] picture [] picture ) "},
          {Lines::IN_PLACE, "( [<Rain> ] rule picture [<It was dry.> ] [] [] picture [] picture ) "}}) {
        PagePictures pictures(scan.c_str(), 4);
        Document document;
        REQUIRE(DocumentReader(marked.name().c_str(), lines, &pictures).read_page(document));
        std::string order;
        for (const TextBlock &block : document.pages[0].blocks) {
            order += block.rule ? "rule " : block.picture ? "picture " : "";
            for (const TextParagraph &paragraph : block.paragraphs)
                order += paragraph.text() + " ";
        }
        CHECK(order == expected);
    }
    std::filesystem::remove(file);
    std::filesystem::remove(scan);
}

TEST_CASE("without a wish for marks the result file is read itself, and a damaged one gives none")
{
    const Result result;
    CHECK(MarkedResult(result.file, OUTMARK{}).name() == result.file);
    OUTMARK mark{};
    mark.Col_SuspWord = BLUE;
    std::string copy;
    {
        const MarkedResult marked(result.file, mark);
        copy = marked.name();
        CHECK(std::filesystem::exists(copy));
    }
    CHECK(!std::filesystem::exists(copy));
    std::filesystem::resize_file(result.file, std::filesystem::file_size(result.file) / 2);
    CHECK(MarkedResult(result.file, mark).status() == ZOV_TXT_RESULT_FILE);
}
