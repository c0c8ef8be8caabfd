// The layout of a 300 dpi A4 page beside the layout analysis of libtesseract, one thread each.
//
// Pages come from the command line (1 bit) or, without any, are drawn: two columns of text around a picture.
#include <leptonica/allheaders.h>
#include <memory>
#include <tesseract/baseapi.h>
#include <vector>

#include "attached_picture.h"
#include "decomp.h"
#include "img.h"
#include "rounds.h"

namespace {

PIX *drawn_page()
{
    PIX *page = pixCreate(2480, 3508, 1);
    pixSetResolution(page, 300, 300);
    const auto fill = [&](int x, int y, int w, int h, int op) { pixRasterop(page, x, y, w, h, op, nullptr, 0, 0); };
    // Letters are hollow boxes with strokes of 4 pixels. Every fifth step is 40 instead of 22,
    // which leaves a gap of 22 instead of 4 between words. Two letters in three are 22 high
    // instead of 30, and rise keeps them on the same base line.
    for (int column = 0; column < 2; ++column)
        for (int y = 300; y < 3200; y += 50)
            for (int letter = 0, x = 200 + column * 1080; x < 1180 + column * 1080; x += ++letter % 5 ? 22 : 40) {
                const int rise = letter % 3 ? 8 : 0;
                fill(x, y + rise, 18, 30 - rise, PIX_SET);
                fill(x + 4, y + rise + 4, 10, 22 - rise, PIX_CLR);
            }
    // Clearing the larger box first leaves a white margin of 40 pixels around the picture.
    fill(700, 1300, 1000, 800, PIX_CLR);
    fill(740, 1340, 920, 720, PIX_SET);
    return page;
}

void compare_page(const char *name, PIX *page)
{
    PIX *copy = pixCopy(nullptr, page);
    pixEndianByteSwap(copy); // whole bytes in order
    {
        // Declared in an inner block so that image is gone before the Pix it is attached to is
        // destroyed.
        CImage image;
        attach(image, copy);
        tesseract::TessBaseAPI api;
        api.InitForAnalysePage();
        api.SetPageSegMode(tesseract::PSM_AUTO);
        ZOVERR code = ZOV_OK;
        bench::compare(
            name, [&] { code = DecompLocate(image.Handle(), 0, nullptr); },
            [&] {
                // Setting the image drops the results of the round before, which AnalyseLayout
                // would otherwise use again. The iterator it returns belongs to the caller.
                api.SetImage(page);
                delete api.AnalyseLayout();
            },
            5);
        std::printf("    %d zones%s\n", int(image.ZoneCount()), code ? ", FAILED" : "");
    }
    pixDestroy(&copy);
}

} // namespace

int main(int argc, char **argv)
{
    if (argc < 2) {
        PIX *page = drawn_page();
        compare_page("two columns and a picture", page);
        pixDestroy(&page);
    }
    for (int i = 1; i < argc; ++i) {
        PIX *page = pixRead(argv[i]);
        if (!page || pixGetDepth(page) != 1) {
            std::fprintf(stderr, "%s: no 1-bit image\n", argv[i]);
            return 1;
        }
        pixSetResolution(page, 300, 300);
        compare_page(argv[i], page);
        pixDestroy(&page);
    }
}
