// Page preparation beside Leptonica: an A4 page of text at 300 dpi, one thread.
//
// Binarising: local thresholds, and those for photographs, against tiled Sauvola. Despeckling: the same tests and filters on the whole page; Leptonica
// counts blocks by scaling to grey. Ruling lines: both directions, against long openings with the boxes of what is left.

#include "imgproc.h"

#include "IMG/pages.h"
#include "ImgProc/set_text.h"
#include "imgapi.h"
#include "rounds.h"
#include "zovcore.h"

namespace {

constexpr int WIDTH = 2480, HEIGHT = 3508, DPI = 300;

PixPtr own(Pix *pix) { return PixPtr(pix); }

// 1 where a pixel differs from both neighbours in a direction.
PixPtr changes(Pix *page, int dx, int dy)
{
    // Combines a copy with the page moved by (x, y), so a bit is 1 where a pixel differs from its
    // neighbour. For a row 0 1 0 0 the two moves give 0 1 1 0 and 1 1 0 0, together 0 1 0 0. Edge
    // pixels that the moved page does not cover keep their value, as if white lay outside.
    auto difference = [&](int x, int y) {
        PixPtr moved(pixCopy(nullptr, page));
        pixRasterop(moved.get(), x, y, WIDTH, HEIGHT, PIX_SRC ^ PIX_DST, page, 0, 0);
        return moved;
    };
    const PixPtr before = difference(dx, dy), after = difference(-dx, -dy);
    return own(pixAnd(nullptr, before.get(), after.get()));
}

// Only the time matters, so the maps are dropped at the end. Scaling to grey by 8 turns each block
// of 8 x 8 pixels into one value that stands for its count of black ones.
void despeckle_with_leptonica(Pix *page)
{
    const PixPtr across = changes(page, 1, 0), along = changes(page, 0, 1);
    const PixPtr ink = own(pixScaleToGray8(page));
    const PixPtr changed = own(pixScaleToGray8(across.get())), changedToo = own(pixScaleToGray8(along.get()));
    const PixPtr light = own(pixErodeBrick(nullptr, page, 2, 2)), strong = own(pixErodeBrick(nullptr, page, 3, 3));
}

// Slope, orientation and rotation of a page that may lie any way.
void straighten_with_leptonica(Pix *page)
{
    l_float32 angle = 0, confidence = 0, up = 0, left = 0;
    pixFindSkew(page, &angle, &confidence);
    pixOrientDetect(page, &up, &left, 0, 0);
    // pixFindSkew answers in degrees, pixRotate wants radians.
    own(pixRotate(page, angle * 3.14159265f / 180, L_ROTATE_AREA_MAP, L_BRING_IN_WHITE, 0, 0));
}

void rules_with_leptonica(Pix *page)
{
    // DPI / 5 is 60 pixels: the 60 x 1 brick leaves horizontal strokes of at least that length,
    // the 1 x 60 brick vertical ones.
    for (const auto &[width, height] : {std::pair{DPI / 5, 1}, {1, DPI / 5}}) {
        const PixPtr lines = own(pixOpenCompBrick(nullptr, page, width, height));
        Boxa *boxes = pixConnCompBB(lines.get(), 8);
        boxaDestroy(&boxes);
    }
}

// Eleven lines each way that meet at the corners: the last ones lie at y = 600 + 10 * 200 = 2600
// and x = 300 + 10 * 190 = 2200, just where the others end.
void draw_table(Pix *page)
{
    for (int i = 0; i <= 10; ++i) {
        pixRenderLine(page, 300, 600 + i * 200, 2200, 600 + i * 200, 3, L_SET_PIXELS);
        pixRenderLine(page, 300 + i * 190, 600, 300 + i * 190, 2600, 3, L_SET_PIXELS);
    }
}

} // namespace

int main()
{
    const PixPtr text = set_text(WIDTH, HEIGHT), scanned = scan(text.get(), 0.4);
    CImage grey, page, result;
    fill_page(grey, from_pix(scanned.get()), 8);
    const auto sauvola = [&] {
        Pix *cut = nullptr;
        // 5 x 7 tiles of about 496 x 501 pixels, with a window that reaches 8 pixels to each side;
        // only the binarised page is asked for, not the thresholds.
        pixSauvolaBinarizeTiled(scanned.get(), 8, 0.34f, 5, 7, nullptr, &cut);
        pixDestroy(&cut);
    };
    bench::compare(
        "local thresholds / tiled Sauvola", [&] { ImgConvert2BW(&grey, IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &result); },
        sauvola);
    bench::compare(
        "ImgCamera2BW / tiled Sauvola",
        [&] {
            HIMG cut = nullptr;
            ImgCamera2BW(grey.Handle(), 0, IMG_RESENH_NO, &cut);
            ImgFree(cut);
        },
        sauvola);

    Bitmap speckled = from_pix(text.get());
    // A fixed seed gives the same specks in each run; about one pixel in eight is set in 1200 of
    // the 3508 rows.
    std::mt19937 random(1);
    for (int y = 1200; y < 2400; ++y)
        for (int x = 0; x < WIDTH; ++x)
            if (random() % 8 == 0)
                speckled.set(x, y);
    const PixPtr dirty = to_pix(speckled);
    fill_page(page, from_pix(text.get()));
    bench::compare(
        "Despeckle, clean page / same filters",
        [&] {
            CImage *map = nullptr;
            Despeckle(&page, &map);
            delete map;
        },
        [&] { despeckle_with_leptonica(text.get()); });
    fill_page(page, speckled);
    bench::compare(
        "Despeckle, a third of it dirty / same filters",
        [&] {
            for (int y = 1200; y < 2400; ++y) // every round begins with the dirty page
                std::copy_n(speckled.line(y), speckled.stride, page.GetLineAddress(y));
            CImage *map = nullptr;
            Despeckle(&page, &map);
            delete map;
        },
        [&] { despeckle_with_leptonica(dirty.get()); });

    const PixPtr aslant = own(pixRotate(text.get(), 0.04f, L_ROTATE_SAMPLING, L_BRING_IN_WHITE, 0, 0));
    const Bitmap slanting = from_pix(aslant.get());
    bench::compare(
        "slope, orientation, deskewing / the same",
        [&] {
            // Filled within the round, so that each one starts from the slanting page whatever the
            // one before left in it; the copying is timed too.
            fill_page(page, slanting);
            POINT slope = {0, 0};
            ImageSkewDetect(&page, IMG_ROTATE_AUTO, &slope);
            ImageDeskew(&page, &slope, -1);
        },
        [&] { straighten_with_leptonica(aslant.get()); });

    // Draws into text itself, so the measurements on plain text have to come before it.
    draw_table(text.get());
    fill_page(page, from_pix(text.get()));
    bench::compare(
        "ruling lines / long openings",
        [&] {
            for (int vertical : {0, 1}) {
                tagZOVLINE *lines = nullptr;
                int32_t count = 0;
                ImgSearchLine(&page, nullptr, vertical, &lines, &count, DPI / 5, INT32_MAX, DPI / 5, 25);
                ZovMemFree(lines);
            }
        },
        [&] { rules_with_leptonica(text.get()); });
}
