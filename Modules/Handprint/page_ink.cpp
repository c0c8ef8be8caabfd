/*
 * Separates ink from paper by shades measured in the area itself. The median is taken as paper and
 * a very dark rank as pen; two thresholds between them give the two pictures.
 */
#include "page_ink.h"

#include "zone_reader.h"

namespace handprint {
namespace {

int shade_at(Pix *grey, float share)
{
    uint32_t shade = 0;
    pixGetRankValue(grey, 1, share, &shade);
    return int(shade);
}

} // namespace

PageInk ink_of_page(CImage &page, const RECT &area, int width, int height)
{
    constexpr float PEN = 0.005f;               // share of the area
    constexpr float BLACK = 0.42f, PALE = 0.2f; // how far from the paper's shade to the pen's
    constexpr int FAINT = 30;
    PixPtr grey = made(pixConvertTo8(zones::picture_of(page, area).get(), 0));
    if (pixGetWidth(grey.get()) != width || pixGetHeight(grey.get()) != height)
        grey = made(pixScaleToSize(grey.get(), width, height));
    // Most of an area is paper, so a dark median means light ink on dark: it is turned round
    // first.
    if (shade_at(grey.get(), 0.5f) < 128)
        pixInvert(grey.get(), grey.get());
    const int paper = shade_at(grey.get(), 0.5f), pen = shade_at(grey.get(), PEN);
    if (paper - pen < FAINT)
        return {};
    const auto darker = [&](float share) {
        // With paper 230 and pen 30, BLACK sets what is darker than 146 and PALE what is darker
        // than 190.
        return made(pixThresholdToBinary(grey.get(), paper - int(share * float(paper - pen))));
    };
    return {darker(BLACK), darker(PALE)};
}

} // namespace handprint
