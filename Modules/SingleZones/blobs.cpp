/*
 * Takes one-bit ink apart into its 8-connected pieces, cuts rectangles out of it and paints two
 * pieces into one picture, with place and pixel count kept beside the ink.
 */
#include "blobs.h"

#include <new>

namespace zones {

std::vector<Blob> find_blobs(Pix *ink)
{
    std::vector<Blob> blobs;
    Pixa *pictures = nullptr;
    Boxa *places = pixConnComp(ink, &pictures, 8);
    for (int i = 0, count = boxaGetCount(places); i < count; ++i) {
        Blob &blob = blobs.emplace_back();
        boxaGetBoxGeometry(places, i, &blob.place.left, &blob.place.top, &blob.place.width, &blob.place.height);
        // The clone shares the picture by reference count, so the ink outlives the array that is
        // destroyed below.
        blob.ink.reset(pixaGetPix(pictures, i, L_CLONE));
        pixCountPixels(blob.ink.get(), &blob.pixels, nullptr);
    }
    boxaDestroy(&places);
    pixaDestroy(&pictures);
    return blobs;
}

PixPtr clip(Pix *ink, const Place &place)
{
    Box *box = boxCreate(place.left, place.top, place.width, place.height);
    PixPtr clipped(pixClipRectangle(ink, box, nullptr));
    boxDestroy(&box);
    if (!clipped)
        throw std::bad_alloc();
    return clipped;
}

Blob join(Blob &&a, Blob &&b)
{
    Blob both{united(a.place, b.place), nullptr, a.pixels + b.pixels};
    both.ink.reset(pixCreate(both.place.width, both.place.height, 1));
    if (!both.ink)
        throw std::bad_alloc();
    // The ink is or-ed in: the two rectangles may overlap, and a plain copy of the second would
    // blank part of the first.
    for (const Blob *part : {&a, &b})
        pixRasterop(both.ink.get(), part->place.left - both.place.left, part->place.top - both.place.top,
                    part->place.width, part->place.height, PIX_SRC | PIX_DST, part->ink.get(), 0, 0);
    return both;
}

} // namespace zones
