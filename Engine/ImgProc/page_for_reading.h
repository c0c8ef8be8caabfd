// What makes a page ready to be read, for the rooms that keep its black-and-white image and look at it.
//
// These are the steps in their order. Each leaves a page alone that does not need it. ZovPreprocessImg changes the page itself
// (IMG/page/preprocess.cpp):
//
//     streaks of dust in a feeder, rings of cups       cleaning/streaks.cpp, coffee_rings.cpp
//     a negative                                       white_print/inversion.cpp
//     upright and straight                             turning/skew.cpp, deskew.cpp
//
// The layout sees a black-and-white image of it (plain() in IMG/page/recognition_image.cpp):
//
//     without the halos of sharpened pictures, stamps,
//       watermarks and the dots of tints                  overprint/even_page.cpp
//     cut by local thresholds; pale print, patterned      black_white/binarise.cpp, sides_of_sheet.cpp
//       paper and what shows through have their own
//     dots of needle printers become strokes, on grey     dots/needle_words.cpp, join_dots.cpp
//       pages before they are cut
//     screens of a page that came in black and white      dots/screens.cpp
//     dust                                                cleaning/dust.cpp
//
// Letters are read from that image once more is done to it (recognition() there):
//
//     specks; thin strokes of a page that came so         cleaning/filters.cpp, thin_strokes.cpp
//     zones with thresholds of their own                  IMG/page/zone_binarisation.cpp
//     white print on dark boxes and bars                  white_print/dark_boxes.cpp, inversion.cpp
#pragma once

#include <memory>
#include <vector>

#include "img.h"

// Pages whose print is hardly darker than their paper: small parts of them do not show it, so the whole page tells.
struct PageLook {
    bool faint = false; // it was cut a little darker, because the layout needs the white between the columns
    // The pattern of its paper or the print of its other side was left out, which parts of the page do not show either.
    bool patterned = false;
    bool thinStrokes = false; // hardly wider than a pixel: it was cut nearer to its paper, as its parts have to be
};

// ImgConvert2BW with local thresholds. A page that lost the dots of its tints is tinted: its paler print is no pattern.
ZOVERR convert_and_judge(CImage *page, uint16_t brightness, int32_t enhancement, CImage *out, PageLook &look,
                         bool isTinted);
// without_overprint(), but for those of needle printers: they stay as they are.
std::shared_ptr<CImage> with_open_dots(CImage *page);
// Whether without_overprint() takes dots out of the page, not only stamps and watermarks.
bool is_tinted_by_dots(CImage *page);
// A part of a page on plain paper: pale rules between the rows of a table are no pattern.
ZOVERR convert_part(CImage *part, uint16_t brightness, int32_t enhancement, CImage *out);
// The negative of white print on a shade: nothing shows through there.
ZOVERR convert_negative(CImage *negative, uint16_t brightness, int32_t enhancement, CImage *out);
constexpr uint16_t NEAR_PAPER = 75; // brightness at which faint letters and thin strokes come out whole
// A part of a faint page, to be read: letters worn in places come out whole, and somewhat bolder than the layout likes them.
ZOVERR convert_faint_part(CImage *part, int32_t enhancement, CImage *out);

// Shaded boxes and tinted paper of a 1-bit page are drawn with dots: print on them becomes black on white, or white on
// solid black. Photographs and other pages stay as they are.
ZOVERR ClearScreens(CImage *image);

// The letters of needle printers are rows of dots that often do not touch. On a black-and-white page of such print they
// become strokes, which finding and reading text need; `joined` says so. Other pages stay as they are.
ZOVERR JoinDots(CImage *image, bool &joined);
// The same for each word by itself, so that it may stand beside common print. The page has to claim its true resolution.
ZOVERR JoinDotsOfWords(CImage *image);

// Takes the specks out of a 1-bit page that is covered with them; other pages stay as they are.
ZOVERR ClearDust(CImage *image);

// Makes the strokes of a 1-bit page bolder that was scanned too light, so that their pieces meet again; other pages stay as they
// are.
ZOVERR ThickenThinStrokes(CImage *image);

// A thin line exactly along the scan, or across it, in pixels: its places across, and how far it reaches.
struct ScanLine {
    bool lying; // from left to right
    int first, end;
    int from, to;

    int length() const { return to - from; }
};

// Takes out the lines that dust in a scanner's feeder draws over a sheet, and mends the letters that they cut. Before a page is
// turned: they are as straight as the scan. `doubtful` may be streaks, or rules.
ZOVERR ClearStreaks(CImage *image, std::vector<ScanLine> &doubtful);
// The same once the slope of the print is known: rules slope with it.
ZOVERR ClearLevelStreaks(CImage *image, const POINT &slope, const std::vector<ScanLine> &doubtful);

// Takes the rings of cups out of the paper of a grey or coloured page, where they run through print.
ZOVERR ClearRings(CImage *image);
