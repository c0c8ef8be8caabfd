// The last steps on small block tables, at 300 dpi.
#include <doctest/doctest.h>
#include <string>

#include "DECOMP/steps.h"

using namespace decomp;

namespace {

// A context with a page of 2400 by 3500 pixels, 8 by about 11.7 inches at 300 dpi, and helpers to
// fill it and print it as one string.
struct Blocks : Context {
    Blocks() { pageWidth = 2400, pageHeight = 3500; }

    // Numbers the block by its place in the table and returns it, so that a case can set further
    // fields in the same statement.
    Block &add(RECT r, char type = TEXT)
    {
        const int i = AddZoneBlock(*this, r);
        blocks[i].type = type;
        blocks[i].seq = i + 1;
        return blocks[i];
    }
    // Every block as number, type and rectangle.
    std::string text() const
    {
        std::string all;
        for (int i = 0; i < blockCount; ++i) {
            const RECT &r = blocks[i].rect;
            // Number and type stand together without a space: "10 0 0 500 500" is block 1 of type
            // 0 with the rectangle 0, 0, 500, 500.
            all += std::to_string(blocks[i].seq) + blocks[i].type;
            for (int v : {r.left, r.top, r.right, r.bottom})
                all += ' ' + std::to_string(v);
            all += i + 1 < blockCount ? ", " : "";
        }
        return all;
    }
};

} // namespace

TEST_CASE("the final clean-up resolves what overlaps")
{
    struct Case {
        const char *what;
        // A plain function pointer, so the lambdas below cannot capture anything.
        void (*fill)(Blocks &);
        const char *result;
    };
    for (const Case &k :
         {Case{"removed and empty blocks go",
               [](Blocks &b) {
                   // The second block has no width. Once it is gone, the third comes back as
                   // number 2, so a number in the result need not be the one given by add.
                   b.add({0, 0, 500, 500}), b.add({600, 0, 600, 500}), b.add({0, 700, 500, 900});
               },
               "10 0 0 500 500, 20 0 700 500 900"},
          Case{"a caption inside text goes",
               [](Blocks &b) {
                   b.add({0, 0, 1000, 1000}), b.add({100, 100, 300, 200}, CAPTION).passFlags = 1;
               },
               "10 0 0 1000 1000"},
          Case{"a caption at the edge of text is carved out of it",
               [](Blocks &b) {
                   // They share rows 900 to 1000. The text gives them up and the caption keeps its
                   // full height.
                   b.add({0, 0, 1000, 1000}), b.add({0, 900, 1000, 1100}, CAPTION).passFlags = 1;
               },
               "10 0 0 1000 900, 2c 0 900 1000 1100"},
          Case{"text below a headline that reaches into its column stays, known by its lines or not",
               [](Blocks &b) {
                   // The headline covers columns 700 to 1000 of the top 100 rows. What remains of
                   // the column is a piece beside it, which holds the one line, and a piece below
                   // it without any; both stay and keep number 1.
                   Block &column = b.add({0, 0, 1000, 1000});
                   b.lines.push_back({0, 0, 0, {0, 20, 600, 60}, 0, 0});
                   column.lineCount = 1;
                   b.add({700, 0, 1600, 100}, SPANNING).passFlags = 1;
               },
               "10 0 0 700 100, 10 0 100 1000 1000, 2k 700 0 1600 100"},
          Case{"a picture ends where text begins",
               [](Blocks &b) {
                   // Against text it is the picture that yields: it loses rows 800 to 1000, and
                   // the text stays whole.
                   b.add({0, 0, 1000, 1000}, PICTURE), b.add({0, 800, 1000, 1200});
               },
               "1g 0 0 1000 800, 20 0 800 1000 1200"},
          Case{"a picture loses the side that text reaches into",
               [](Blocks &b) {
                   // The text touches only rows 300 to 700, but the picture gives up columns 900
                   // to 1000 over its whole height and so remains one rectangle.
                   b.add({0, 0, 1000, 1000}, PICTURE), b.add({900, 300, 1500, 700});
               },
               "1g 0 0 900 1000, 20 900 300 1500 700"},
          Case{"text in its middle leaves a picture around it",
               [](Blocks &b) {
                   // Four pieces remain, above, left, right and below. All carry number 1 and
                   // stand before the text.
                   b.add({0, 0, 1000, 1000}, PICTURE), b.add({400, 400, 600, 600});
               },
               "1g 0 0 1000 400, 1g 0 400 400 600, 1g 600 400 1000 600, 1g 0 600 1000 1000, 20 400 400 600 600"},
          Case{"a picture that text cuts to shreds goes",
               [](Blocks &b) {
                   // With two holes the picture is dropped whole instead of being split further;
                   // the texts keep their numbers 2 and 3.
                   b.add({0, 0, 2000, 2000}, PICTURE);
                   b.add({400, 400, 600, 600}), b.add({1400, 1400, 1600, 1600});
               },
               "20 400 400 600 600, 30 1400 1400 1600 1600"},
          Case{"text that goes on beside a picture stays one group",
               [](Blocks &b) {
                   // The lower text starts at row 500, where the upper one ends, and takes over
                   // its number 1. The shared number marks the group, and the picture becomes 2.
                   b.add({0, 0, 1000, 500}), b.add({300, 500, 1000, 900}), b.add({0, 520, 280, 900}, PICTURE);
               },
               "10 0 0 1000 500, 10 300 500 1000 900, 2g 0 520 280 900"},
          Case{"columns whose edges touch stay two where an alley parts them",
               [](Blocks &b) {
                   // The columns meet at 600, and the alley covers 580 to 600 over their full
                   // height. They stay two rectangles, though the shared number puts them in one
                   // group.
                   b.lines.assign(2, {});
                   for (const int left : {0, 600})
                       b.add({left, 0, left + 600, 1000}).lineCount = 2;
                   b.alleys.push_back({{580, 0, 600, 1000}, 30});
               },
               "10 0 0 600 1000, 10 600 0 1200 1000"}}) {
        CAPTURE(k.what);
        Blocks blocks;
        k.fill(blocks);
        FinalBlockCleanup(blocks);
        CHECK(blocks.text() == k.result);
    }
}

TEST_CASE("pictures are widened to the column beside them")
{
    struct Case {
        const char *what;
        // How far the picture starts to the right of the column's edge at 300. A gap of 60 is
        // closed, one of 120 is left as it is.
        int inset;
        bool inTheWay;
        int left;
        bool inList = false; // with two more below it, each in its row
    };
    for (const Case &k : {Case{"a little", 60, false, 300}, Case{"too far", 120, false, 420},
                          Case{"text between", 60, true, 360}, Case{"a photograph of a list", 60, false, 360, true}}) {
        CAPTURE(k.what);
        Blocks blocks;
        blocks.add({300 + k.inset, 100, 900, 600}, PICTURE);
        blocks.add({300, 650, 900, 1500});
        // This block lies within the strip from 300 to 360 that the picture would have to cover.
        if (k.inTheWay)
            blocks.add({310, 200, 340, 300});
        // Three photographs at rows 100, 700 and 1300, the first of them identical to the picture
        // at an inset of 60. As part of such a list the picture keeps its left edge of 360.
        for (int row = 0; row < 3 && k.inList; ++row)
            blocks.photographs.push_back({360, 100 + 600 * row, 900, 600 + 600 * row});
        ExtendPictures(blocks);
        // Index 0 is the picture because it is added first. Only its left edge may move.
        CHECK(blocks.blocks[0].rect.left == k.left);
        CHECK(blocks.blocks[0].rect.right == 900);
    }
}
